#include "mpi/channel_client.h"

#include <cstring>

#include "board/door.h"
#include "mpi/region.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/memory/pmem.h"

namespace mv {

constexpr u32 LENGTH = Mpi_channel_client::QUEUE_LENGTH;

static u8* slot(const Mpi_channel_client& c, u32 message) {
    return c.queue + message % LENGTH * c.buffer_size;
}

// In the message interrupt's thread. It alone counts `arrived`, the service's thread alone counts `taken`.
static int mpi_channel_client_callback(Mpi_channel* channel) {
    auto& client = *static_cast<Mpi_channel_client*>(channel->m_user_data);
    const bool full = client.arrived - client.taken == LENGTH;
    u8 dropped;
    u8* const place = full ? &dropped : slot(client, client.arrived);
    const u32 size = full ? sizeof dropped : client.buffer_size;
    const int length = mpi_shm_get(channel->m_recv_handle, place, size, 0, &channel->m_lock);
    if (length <= 0) return length;
    if (full) {
        kprintf("%s: channel[%d] is full, message dropped\n", __func__, channel->m_channel_no);
        return length;
    }
    client.lengths[client.arrived++ % LENGTH] = length;
    procure_signal_one(&client.wait);
    return length;
}

int mpi_channel_client_open(Mpi_channel_client* client, u32 number, u32 size, void* buffer) {
    *client = {};
    procure_object_init(&client->wait, 0);
    client->buffer_size = size;
    client->buffer = static_cast<u8*>(buffer);
    const u32 queue = pmem_alloc(u32(page_up(LENGTH * size)), PAGE_BYTES);
    client->queue = to_pointer<u8>(queue);
    client->channel = mpi_create_channel_user(number, size, mpi_channel_client_callback, client);
    if (client->channel) return 0;
    pmem_free(queue, u32(page_up(LENGTH * size)));
    return -1;
}

static int take_message(Mpi_channel_client* client) {
    client->received = client->lengths[client->taken % LENGTH];
    std::memcpy(client->buffer, slot(*client, client->taken), u32(client->received));
    ++client->taken;
    return client->received;
}

int mpi_channel_client_wait(Mpi_channel_client* client) {
    procure_one(&client->wait, "procure");
    return take_message(client);
}

int mpi_channel_client_wait_for(Mpi_channel_client* client, u32 ms) {
    timeout_t limit;
    timeout_in_ms(&limit, ms);
    return procure_until(&client->wait, &limit, "procure") ? take_message(client) : -1;
}

int mpi_channel_client_send(Mpi_channel_client* client, u32 length, const void* data) {
    return mpi_shm_send_with_lock(client->channel, data, length);
}

}  // namespace mv

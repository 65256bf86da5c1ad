#include "mpi/sample_shm.h"

#include <cstring>

#include "lib/util/number.h"
#include "mpi/channel_client.h"
#include "mpi/precondition.h"
#include "zyk/kthread.h"

namespace mv {

constexpr u32 SAMPLE_CHANNEL = 1, SAMPLE_LENGTH = 4096;

static struct {
    Mpi_channel_client client;
    kthread_t thread;
    u8 buffer[SAMPLE_LENGTH];
} sample;

int sample_shm_send_data(const void* data, u32 length, Mpi_channel* pchannel) {
    return mpi_send_checked(__func__, "int sample_shm_send_data(void*, unsigned int, Mpi_channel*)", pchannel,
                            data, length);
}

int sample_shm_send_message(const char* text) {
    return sample_shm_send_data(text, u32(std::strlen(text)) + 1, sample.client.channel);
}

u32 sample_shm_thread_func(void* data) {
    require(data, "data", "int sample_shm_thread_func(void*)");
    auto* const client = static_cast<Mpi_channel_client*>(data);
    for (;;) {
        const int length = mpi_channel_client_wait(client);
        // Room for the end of a text is kept, so the last byte of the longest message is not sent back.
        sample_shm_send_data(client->buffer, min(u32(length), SAMPLE_LENGTH - 1), client->channel);
    }
}

void sample_shm_init() {
    if (mpi_channel_client_open(&sample.client, SAMPLE_CHANNEL, SAMPLE_LENGTH, sample.buffer) != 0) return;
    kthread_create(&sample.thread, "sample shm", 18, sample_shm_thread_func, &sample.client);
}

}  // namespace mv

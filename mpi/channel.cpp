#include "mpi/channel.h"

#include "mpi/precondition.h"
#include "mpi/region.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/timebase.h"

namespace mv {

static Mpi_channel channels[MPI_CHANNELS];

void mpi_channel_table_clear() {
    for (Mpi_channel& channel : channels) channel = {};
}

// ---- Creation

struct channel_kind {
    const char* creator;
    u32 slot;  // that core 0 writes; core 1 writes the one before it
    int (*listen)(Mpi_channel* channel);
    int (*ignore)(Mpi_channel* channel);
};
static constexpr channel_kind first_kind{"mpi_create_channel", 1, message_int_reg, message_int_unreg};
static constexpr channel_kind second_kind{"mpi_create_channel2", 3, message2_int_reg, message2_int_unreg};

// Opens both regions; on failure none is left open.
static const char* open_regions(Mpi_channel* channel, u32 size) {
    channel->m_send_length = channel->m_recv_length = size;
    channel->m_send_handle = mpi_shm_open(channel->m_send_name, &channel->m_send_length);
    if (channel->m_send_handle < 0) return "sending";
    channel->m_recv_handle = mpi_shm_open(channel->m_recv_name, &channel->m_recv_length);
    if (channel->m_recv_handle >= 0) return nullptr;
    mpi_shm_close(channel->m_send_handle);
    return "receiving";
}

static Mpi_channel* create(const channel_kind& kind, u32 number, u32 size, mpi_channel_callback callback,
                           void* user, void* user2) {
    if (size == 0 || !callback || number >= MPI_CHANNELS) return nullptr;
    Mpi_channel* const channel = &channels[number];
    if (channel->m_send_length || channel->m_recv_length) return nullptr;
    if (Mpi_mutex_init(&channel->m_lock, mpi_this_program->channel_lock + number) != 0) {
        kprintf("%s: can not init lock for mpi channel[%d]\n", kind.creator, number);
        *channel = {};
        return nullptr;
    }
    const u32 core = mpi_core();
    constexpr u32 size_of_name = sizeof channel->m_send_name;
    ksnprintf(channel->m_send_name, size_of_name, "_mpi_channel_%d_%s", number, core == 0 ? "up" : "down");
    ksnprintf(channel->m_recv_name, size_of_name, "_mpi_channel_%d_%s", number, core == 0 ? "down" : "up");
    if (const char* failed = open_regions(channel, size)) {
        kprintf("%s: failed open share memory for %s\n", kind.creator, failed);
        Mpi_mutex_destroy(&channel->m_lock);
        *channel = {};
        return nullptr;
    }
    channel->m_channel_no = number;
    channel->m_msg_slot = kind.slot - core;
    channel->m_callback = callback;
    channel->m_user_data = user;
    channel->m_user_data2 = user2;
    kind.listen(channel);  // last: a message may be waiting
    return channel;
}

static int destroy(const channel_kind& kind, Mpi_channel* channel) {
    if (!channel) return -1;
    kind.ignore(channel);
    mpi_shm_close(channel->m_send_handle);
    mpi_shm_close(channel->m_recv_handle);
    Mpi_mutex_destroy(&channel->m_lock);
    *channel = {};
    return 0;
}

Mpi_channel* mpi_create_channel(u32 number, u32 size, mpi_channel_callback callback) {
    return create(first_kind, number, size, callback, nullptr, nullptr);
}
Mpi_channel* mpi_create_channel_user(u32 number, u32 size, mpi_channel_callback callback, void* user) {
    return create(first_kind, number, size, callback, user, nullptr);
}
Mpi_channel* mpi_create_channel2(u32 number, u32 size, mpi_channel_callback callback) {
    return create(second_kind, number, size, callback, nullptr, nullptr);
}
Mpi_channel* mpi_create_channel2_user(u32 number, u32 size, mpi_channel_callback callback, void* user,
                                      void* user2) {
    return create(second_kind, number, size, callback, user, user2);
}
int mpi_destroy_channel(Mpi_channel* channel) { return destroy(first_kind, channel); }
int mpi_destroy_channel2(Mpi_channel* channel) { return destroy(second_kind, channel); }

// ---- Sending

static bool register_is_full(u32 slot) { return message_status() >> slot & 1; }

static int send_when_free(Mpi_channel* channel, const void* data, u32 length) {
    constexpr const char* name = "mpi_shm_send_with_lock";
    constexpr int PATIENCE_MS = 50;
    constexpr u32 ROUNDS_PER_MS = 800'000;
    const u32 slot = channel->m_msg_slot;
    if (slot >= MESSAGE_SLOTS) {
        kprintf("%s: message slot[%d] too big, should be less than 4\n", name, slot);
        return -1;
    }
    for (int ms = 0; ms < PATIENCE_MS; ++ms) {
        if (!register_is_full(slot) && !mpi_shm_unread(channel->m_send_handle)) break;
        kthread_self() ? void(sleep_ms(1)) : delay_iterations(ROUNDS_PER_MS);
    }
    if (register_is_full(slot)) {
        kprintf("%s: Failed to send data over channel[%d], interrupt not cleared\n", name,
                channel->m_channel_no);
        return -1;
    }
    // A message that was announced and is still not read is overwritten, or its reader would block the
    // channel.
    const int sent = mpi_shm_send(channel->m_send_handle, data, length, &channel->m_lock);
    if (sent > 0) message_write(slot, u32(channel->m_send_handle));
    return sent;
}

int mpi_shm_send_with_lock(Mpi_channel* channel, const void* data, u32 length) {
    if (!kthread_self()) return send_when_free(channel, data, length);  // there is no other sender
    const mutex_guard one_sender(&mpi_send_mutex);
    return send_when_free(channel, data, length);
}

bool mpi_message_fits(const char* sender, const Mpi_channel* channel, u32 length) {
    if (length <= channel->m_send_length) return true;
    kprintf("%s: message over size[%d > %d]\n", sender, length, channel->m_send_length);
    return false;
}

int mpi_send_checked(const char* sender, const char* function, Mpi_channel* pchannel, const void* data,
                     u32 length) {
    require(pchannel, "pchannel", function);
    require(pchannel->m_send_handle >= 0, "shm_handle >= 0", function);
    require(pchannel->m_send_length, "pchannel->m_send_length", function);
    return mpi_message_fits(sender, pchannel, length) ? mpi_shm_send_with_lock(pchannel, data, length) : -1;
}

int mpi_channel_send(Mpi_channel* channel, const void* data, u32 length) {
    require(channel, "channel");
    require(channel->m_send_handle >= 0, "shm_handle >= 0");
    require(channel->m_send_length, "channel->m_send_length");
    if (!mpi_message_fits("mpi_channel_send", channel, length)) return -1;
    return mpi_shm_send_with_lock(channel, data, length);
}

}  // namespace mv

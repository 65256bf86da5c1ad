// The channel that every core opens as it attaches to the pools.
#include <cstring>

#include "lib/util/text.h"
#include "mpi/channel.h"
#include "mpi/precondition.h"
#include "mpi/region.h"
#include "zyk/kprintf.h"

namespace mv {

Mpi_channel s_mpi_default_channel;
static Mpi_channel& channel = s_mpi_default_channel;

constexpr u32 DEFAULT_LENGTH = 4096;

static bool open_region(const char* name, s32* handle, u32* length, const char* use) {
    *length = DEFAULT_LENGTH;
    *handle = mpi_shm_open(name, length);
    if (*handle >= 0) return true;
    *length = 0;
    kprintf("%s: failed open share memory for %s\n", "mpi_default_channel_init", use);
    return false;
}

int mpi_default_channel_print() {
    char text[1024] = "";
    const int length = mpi_shm_interrupt_get(text, sizeof text - 1);
    if (length > 0) kprintf("received message[%d]:\n\t%s\n", length, text);
    return length;
}

static int mpi_default_channel_callback_func(Mpi_channel* data) {
    require(data == &channel, "data==&s_mpi_default_channel");
    kprintf("%s: receive data[%p]\n", __func__, data);
    return mpi_default_channel_print();
}

int mpi_default_channel_init() {
    channel = {};
    if (Mpi_mutex_init(&channel.m_lock, mpi_this_program->channel_lock) != 0) {
        kprintf("%s: can not init lock for mpi default channel\n", "mpi_default_channel_init");
        return -1;
    }
    const u32 core = mpi_core();
    strrcpy(channel.m_send_name, core == 0 ? "mpi_default_channel_down" : "mpi_default_channel_up", 32);
    strrcpy(channel.m_recv_name, core == 0 ? "mpi_default_channel_up" : "mpi_default_channel_down", 32);
    if (open_region(channel.m_send_name, &channel.m_send_handle, &channel.m_send_length, "sending") &&
        open_region(channel.m_recv_name, &channel.m_recv_handle, &channel.m_recv_length, "receiving"))
        channel.m_msg_slot = 1 - core;
    if (mpi_this_program->plain && channel.m_recv_length) {
        channel.m_callback = mpi_default_channel_callback_func;
        message_int_reg(&channel);
    }
    return 0;
}

int mpi_shm_interrupt_get(void* buffer, u32 size) {
    require(channel.m_recv_handle >= 0, "shm_handle >= 0");
    require(channel.m_recv_length, "s_mpi_default_channel.m_recv_length");
    return mpi_shm_get(channel.m_recv_handle, buffer, size, 0, &channel.m_lock);
}

int mpi_shm_interrupt_send(const void* data, u32 length) {
    require(channel.m_send_handle >= 0, "shm_handle >= 0");
    require(channel.m_send_length, "s_mpi_default_channel.m_send_length");
    if (!mpi_message_fits("mpi_shm_interrupt_send", &channel, length)) return -1;
    return mpi_shm_send_with_lock(&channel, data, length);
}

int shm_send_text(const char* text) { return mpi_shm_interrupt_send(text, u32(std::strlen(text)) + 1); }

int mpi_shm_send_message(const char* text) {
    constexpr const char* name = "mpi_shm_send_message";
    const u32 length = u32(std::strlen(text)) + 1;
    kprintf("%s: message[%s]\n", name, text);
    if (!mpi_message_fits(name, &channel, length)) return 0;
    if (!mpi_this_program->plain) return mpi_shm_send_with_lock(&channel, text, length);
    require(channel.m_send_handle >= 0, "shm_handle >= 0");
    const int sent = mpi_shm_send(channel.m_send_handle, text, length, &channel.m_lock);
    if (sent > 0) message_write(channel.m_msg_slot, u32(channel.m_send_handle));
    return sent;
}

}  // namespace mv

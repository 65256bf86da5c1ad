#include "mpi/services/xfer_shm.h"

#include <cstring>

#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/trace.h"
#include "mpi/channel_client.h"
#include "mpi/precondition.h"
#include "sw/fpga_reg_if.h"
#include "zyk/kthread.h"

namespace mv {

constexpr u32 CHANNEL_BYTES = 4096;

struct XferChannel {
    u32 number;
    const char* thread;
    u32 trace;
    const char* trace_name;
};
static constexpr XferChannel channels[] = {
    {3, "xfer shm", 19, "XFER SHM"},
    {6, "xfer2 shm", 20, "XFER2 SHM"},
};

static struct XferService {
    const XferChannel* channel;
    Mpi_channel_client client;
    kthread_t thread;
    u8 buffer[CHANNEL_BYTES];
} services[2];

int xfer_shm_send_data(const void* data, u32 length, Mpi_channel* pchannel) {
    return mpi_send_checked(__func__, "int xfer_shm_send_data(void*, unsigned int, Mpi_channel*)", pchannel,
                            data, length);
}

int xfer_shm_send_text(const char* text) {
    return xfer_shm_send_data(text, u32(std::strlen(text)) + 1, services[0].client.channel);
}

// ---- A message, which becomes its own reply

enum : u32 { KIND = 0, STATUS = 12, SIZE = 16 };  // offsets of its words
enum : u32 { IS_READ = 20, INDEX = 24, LOW = 28, HIGH = 32, BANK = 36, END = 40 };
enum : u32 { REGISTER_ACCESS, PING, REPLY };

static bool access_register(u8* message, u32 length) {
    const hw_reg r = {load_be32(message + BANK), load_be32(message + INDEX)};
    if (length < END || !fpga_has(r)) return false;
    if (load_be32(message + IS_READ)) {
        const u64 value = fpga_read(r);
        store_be32(message + LOW, u32(value));
        store_be32(message + HIGH, u32(value >> 32));
        store_be32(message + SIZE, 32);
    } else {
        fpga_write(r, u64(load_be32(message + HIGH)) << 32 | load_be32(message + LOW));
    }
    return true;
}

static void serve(u8* message, u32 length, Mpi_channel* channel) {
    const u32 kind = load_be32(message + KIND);
    const bool done =
        kind == REGISTER_ACCESS ? access_register(message, length) : kind == PING && length >= 4;
    if (!done) return;
    store_be32(message + STATUS, 0);
    store_be32(message + KIND, REPLY);
    xfer_shm_send_data(message, length, channel);
}

// ---- The services

u32 xfer_shm_thread_func(void* data) {
    require(data, "data", "int xfer_shm_thread_func(void*)");
    auto& [channel, client, thread, buffer] = *static_cast<XferService*>(data);
    trace_name(channel->trace, channel->trace_name);
    for (;;) {
        const u32 length = min(u32(mpi_channel_client_wait(&client)), CHANNEL_BYTES - 1);
        trace_begin(channel->trace, 1);
        serve(buffer, length, client.channel);
        trace_end(channel->trace, 1);
    }
}

static void start(u32 n) {
    XferService& s = services[n];
    s.channel = &channels[n];
    if (!s.client.channel &&
        mpi_channel_client_open(&s.client, s.channel->number, CHANNEL_BYTES, s.buffer) == 0)
        kthread_create(&s.thread, s.channel->thread, 18, xfer_shm_thread_func, &s);
}

void xfer_shm_init() { start(0); }
void xfer2_shm_init() { start(1); }

}  // namespace mv

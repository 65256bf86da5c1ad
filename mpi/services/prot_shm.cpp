#include "mpi/services/prot_shm.h"

#include <cstring>
#include <iterator>

#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/trace.h"
#include "lib/util/unicode/utf8.h"
#include "libmv/protocols/gpo_mgr.h"
#include "libmv/protocols/readers/umd_readers.h"
#include "libmv/protocols/time/global_timers.h"
#include "libvisin/nielsen/nielsen_shm_handler.h"
#include "mpi/channel_client.h"
#include "mpi/services/file_ops_handler.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/timebase.h"

namespace mv {

// ---- Handlers

class UmdPacketHandler final : public ProtShmHandler {
  public:
    u8 handle(ProtShmPacket& packet) override {
        enum : u8 { CONFIGURATION, DATA };
        if (packet.argument == CONFIGURATION && packet.arrived >= READERS / 2)
            for (u32 n = 0; n < READERS; ++n) configure(n, packet.data[n / 2]);
        if (packet.argument == DATA && packet.arrived >= DATA_HEADER) receive(packet);
        return 0;
    }

  private:
    static constexpr u32 READERS = std::size(umd_reader_protocols), DATA_HEADER = 4;

    void configure(u32 n, u8 protocol) {
        umd_reader_protocols[n] = protocol;
        if (protocol == UMD_PROTOCOL_IMAGE_VIDEO) umd_image_video_init(&_imageVideo[n], 0, n);
        if (protocol == UMD_PROTOCOL_TSL31 || protocol == UMD_PROTOCOL_TSL40)
            umd_binary_init(&_tsl[n], protocol, n);
        if (protocol == UMD_PROTOCOL_TSL50) umd_tsl5_init(&_tsl5[n], n);
    }

    void receive(const ProtShmPacket& packet) {
        const u32 n = packet.data[0],
                  count = min<u32>(load_be16(packet.data + 2), packet.arrived - DATA_HEADER);
        const u8* const bytes = packet.data + DATA_HEADER;
        if (packet.print) {
            char text[4096] = {};
            std::memcpy(text, bytes, min<u32>(count, sizeof text - 1));
            kprintf("UMD RECV[%d][", n);
            utf8_print(text);
            puts("]");
        }
        if (n >= READERS) return (void)kprintf("Invalid umd data on reader %d with protocol %d.\n", n, -1);
        const u8 protocol = umd_reader_protocols[n];
        if (protocol == UMD_PROTOCOL_IMAGE_VIDEO) umd_feed_bytes(&_imageVideo[n], count, bytes);
        if (protocol == UMD_PROTOCOL_TSL31 || protocol == UMD_PROTOCOL_TSL40)
            umd_binary_dispatch(&_tsl[n], count, bytes);
        if (protocol == UMD_PROTOCOL_TSL50) umd_tsl5_process(&_tsl5[n], count, bytes);
    }

    VgpiState _imageVideo[READERS];
    TslReader _tsl[READERS];
    Tsl5Reader _tsl5[READERS];
};

struct GlobalTimerPacketHandler final : ProtShmHandler {
    u8 handle(ProtShmPacket& packet) override {
        static_assert(GLOBAL_TIMERS_BYTES <= ProtShmPacket::ZEROS);
        global_timers_set(packet.data);
        return 0;
    }
};

struct GpoPacketHandler final : ProtShmHandler {
    u8 handle(ProtShmPacket& packet) override {
        store_be32(packet.reply, GPOMgr::getVgpoBits());
        packet.replyLength = 4;
        return 0;
    }
};

struct NielsenPacketHandler final : ProtShmHandler, private NielsenShmHandler {
    void init() override { resetAll(); }
    u8 handle(ProtShmPacket& p) override {
        return receive(p.argument, p.length, p.data, p.replyLength, p.print);
    }
};

// ---- The service

constexpr u32 CHANNEL_BYTES = 65'535, HEADER = 4;

static Mpi_channel_client client;
static u8 request[CHANNEL_BYTES + HEADER + ProtShmPacket::ZEROS];
static bool printing, profiling;
static struct {
    u8 type;
    ProtShmHandler* handler;
} handlers[5];
static u32 handler_count;

void prot_shm_set_print(bool on) { printing = on; }
void prot_shm_set_profile(bool on) { profiling = on; }

void prot_shm_register_handler(u8 type, ProtShmHandler* handler) {
    if (handler_count == std::size(handlers)) return;
    handler->init();
    handlers[handler_count++] = {type, handler};
}

static ProtShmHandler* handler_of(u8 type) {
    for (u32 i = 0; i < handler_count; ++i)
        if (handlers[i].type == type) return handlers[i].handler;
    return nullptr;
}

static void serve(u32 received) {
    static u8 reply[HEADER + ProtShmPacket::REPLY_BYTES];
    const u32 start = tb_now_ms32();
    ProtShmHandler* const handler = handler_of(request[0]);
    if (!handler) return (void)puts("Error: unhandled protocol shm packet!");
    std::memset(request + received, 0, HEADER + ProtShmPacket::ZEROS);
    const u16 arrived = u16(max(received, HEADER) - HEADER), length = min(load_be16(request + 2), arrived);
    ProtShmPacket packet = {request[1], request + HEADER, arrived, length, printing, reply + HEADER};
    reply[0] = request[0];
    reply[1] = handler->handle(packet);
    store_be16(reply + 2, packet.replyLength);
    if (profiling) kprintf("Protocol Time: %ums\n", tb_now_ms32() - start);
    mpi_channel_client_send(&client, HEADER + packet.replyLength, reply);
}

u32 prot_shm_thread_func(void*) {
    constexpr u32 TRACE = 14;
    for (;;) {
        const int received = mpi_channel_client_wait(&client);
        trace_name(TRACE, "Protocol");
        trace_begin(TRACE, 1);
        serve(u32(received));
        trace_end(TRACE, 1);
    }
}

void prot_shm_init(int priority) {
    static UmdPacketHandler umd;
    static FileOpsHandler files;
    static GlobalTimerPacketHandler timers;
    static GpoPacketHandler gpo;
    static NielsenPacketHandler nielsen;
    static kthread_t thread;
    if (mpi_channel_client_open(&client, 1, CHANNEL_BYTES, request) != 0)
        return (void)puts("Protocol SHM Error: failed to init protocol interface.");
    ProtShmHandler* const by_type[] = {&umd, &files, &timers, &gpo, &nielsen};
    for (u8 type = 0; type < std::size(by_type); ++type) prot_shm_register_handler(type, by_type[type]);
    kthread_create_stack(&thread, "prot_shm", priority, prot_shm_thread_func, nullptr, 262'144);
}

}  // namespace mv

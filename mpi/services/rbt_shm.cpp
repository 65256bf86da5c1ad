#include "mpi/services/rbt_shm.h"

#include <cstring>
#include <string_view>

#include "bsp/board_support.h"
#include "bsp/time/rtc.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "lib/util/trace.h"
#include "libmv/protocols/time/sntp_time.h"
#include "mpi/channel_client.h"
#include "mpi/precondition.h"
#include "sw/app/init_main.h"
#include "sw/leddm/leddm.h"
#include "sw/netcfg.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/timebase.h"

namespace mv {

constexpr u32 CHANNEL_BYTES = 4096;

static Mpi_mutex reboot_lock;
static bool reboot_lock_bound;

int rbt_shm_send_data(const void* data, u32 length, Mpi_channel* pchannel) {
    return mpi_send_checked(__func__, "int rbt_shm_send_data(void*, unsigned int, Mpi_channel*)", pchannel,
                            data, length);
}

// Nothing on this core gives the lock back.
static void prepare_upgrade() {
    static bool taken;
    if (!reboot_lock_bound) return;
    taken ? (void)Mpi_try_lock(&reboot_lock) : Mpi_lock(&reboot_lock);
    taken = true;
}

static void set_port_addresses(const char* message) {
    for (const u32 port : {0, 1}) {
        char address[16];
        strrcpy(address, message + 8 + 16 * port, sizeof address);
        netcfg_set_ip_text(address, port);
    }
}

// ---- The time

static void print_date(const char* before, const tm& t, const char* after) {
    kprintf("%s%04u/%02u/%02u %02u:%02u:%02u%s\n", before, t.tm_year + 1900, t.tm_mon + 1, t.tm_mday,
            t.tm_hour, t.tm_min, t.tm_sec, after);
}

static void print_time_taken(u64 peers_time) {
    u32 hour, minute, second, fraction;
    sntp_get_time_of_day(&hour, &minute, &second, &fraction);
    kprintf("sntp time received rtc: %llu  %02u:%02u:%02u.%02u \n", peers_time, hour, minute, second,
            fraction);
    s64 now;
    tm date;
    sntp_get_time(&now);
    print_date("sntp date: ", *time_to_tm64(&now, &date), "");
}

// The chip tells whole seconds, so its time is exact when they change.
static void take_time(u64 peers_time) {
    constexpr u32 PATIENCE_MS = 2000;
    tm before, at, after;
    rtc_get_time(board_clock, &before);
    const u32 start = tb_now_ms32();
    do {
        if (tb_now_ms32() - start >= PATIENCE_MS) return (void)puts("SNTP Error: the clock stands still!");
        sleep_ms(3);
        rtc_get_time(board_clock, &at);
    } while (at.tm_sec == before.tm_sec);
    rtc_get_time(board_clock, &after);

    if (u32(at.tm_mon) > 11 || u32(at.tm_mday - 1) > 30 || u32(at.tm_hour) > 23 || u32(at.tm_min) > 59 ||
        u32(at.tm_sec) > 59)
        return (void)kprintf("SNTP Error: invalid time value %02u:%02u:%02u!\n", at.tm_hour, at.tm_min,
                             at.tm_sec);
    const u64 b = u32(tm_to_time(&before)), a = u32(tm_to_time(&at)), f = u32(tm_to_time(&after));
    if (b > a || a > f || f - b > 1)
        return (void)puts("SNTP Error: time outside of before and after values!");
    if (sntp_time_debug) {
        print_date("RTC[", at, "]");
        kprintf("SNTP[%llu]\n", a);
    }
    sntp_set_time(a);
    if (sntp_time_debug) print_time_taken(peers_time);
}

// ---- Messages

static void serve(Mpi_channel_client& client, u32 length) {
    const char* const message = reinterpret_cast<char*>(client.buffer);
    const std::string_view command = message;
    const auto send_back = [&] { rbt_shm_send_data(message, length, client.channel); };
    if (command == "REBOOT") {
        puts("reboot card");
        board_reset2();
    } else if (command == "PREPUP") {
        puts("prepare upgrade");
        send_back();
        prepare_upgrade();
    } else if (command == "NVERASE") {
        u8 switches[4];
        store_be32(switches, check_dip_nv_erase());
        rbt_shm_send_data(switches, sizeof switches, client.channel);
    } else if (command.starts_with("PORTIP")) {
        set_port_addresses(message);
        send_back();
    } else if (command == "NVERASE_DONE") {
        puts("\n\tPlease Flip dip switches to normal position!!!");
        puts("\n\tPlease power cycle hardware!!!");
        leddm_reboot_needed = 1;
        send_back();
    } else {
        send_back();
        take_time(load_be64(message));
    }
}

u32 rbt_shm_thread_func(void* data) {
    constexpr u32 TRACE = 18;
    require(data, "data", "int rbt_shm_thread_func(void*)");
    auto& client = *static_cast<Mpi_channel_client*>(data);
    for (;;) {
        const u32 length = min(u32(mpi_channel_client_wait(&client)), CHANNEL_BYTES - 1);
        trace_name(TRACE, "RBT SHM");
        trace_begin(TRACE, 1);
        std::memset(client.buffer + length, 0, CHANNEL_BYTES - length);
        serve(client, length);
        trace_end(TRACE, 1);
    }
}

void rbt_shm_init() {
    static Mpi_channel_client client;
    static u8 buffer[CHANNEL_BYTES];
    static kthread_t thread;
    reboot_lock_bound = Mpi_mutex_init(&reboot_lock, MPI_LOCK_REBOOT) == 0;
    if (!reboot_lock_bound) kprintf("%s: can not init memory lock\n", __func__);
    if (mpi_channel_client_open(&client, 4, CHANNEL_BYTES, buffer) == 0)
        kthread_create(&thread, "rbt shm", 18, rbt_shm_thread_func, &client);
}

}  // namespace mv

/*
 * Brings the network stack up and runs its thread. netproc_init takes the net lock through
 * net_init, attaches the ports and hands the lock's token to net_start, which releases it and
 * starts the thread. From then on the thread waits for a queued frame or one of two timers and
 * calls the handlers of the interfaces, ARP, IP and TCP.
 */
#include "net/netproc.h"

#include "bsp/boot_env.h"
#include "lib/util/number.h"
#include "net/ether/arp.h"
#include "net/etsec/etsec.h"
#include "net/ifmgr.h"
#include "net/ip/reassembly.h"
#include "net/ip/route.h"
#include "net/net_config.h"
#include "net/net_lock.h"
#include "net/services/bootp.h"
#include "net/tcp/socket_record.h"
#include "net/tcp/tcp.h"
#include "net/udp.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

// ---- The thread

static procure_object wakeup;

void netproc_wakeup() { procure_signal_one(&wakeup); }

static void rearm(timeout_t* timer, u32 hz) {
    timeout_complete(timer);
    timeout_in_hz(timer, hz);
}

static u32 netproc_main(void*) {
    constexpr u32 SLOW_HZ = 2, FAST_HZ = 10;
    static timeout_t slow, fast;
    kprintf("networking started\n");
    timeout_in_hz(&slow, SLOW_HZ);
    timeout_in_hz(&fast, FAST_HZ);
    for (;;) {
        // procure returns the index of the event that ended the wait. The net lock is taken here
        // for input only; a timer handler that needs it must take it itself.
        procure_object* events[] = {&wakeup, timeout_event(&slow), timeout_event(&fast)};
        const procure_object* const event = events[procure(3, events, "p1:netproc")];
        if (event == &wakeup) {
            const net_guard guard;
            Ifmgr::instance().Input();
        } else if (event == timeout_event(&slow)) {
            // Armed before the handlers run, so the time they take doesn't add to the 500 ms.
            rearm(&slow, SLOW_HZ);
            Ifmgr::instance().Slowtimo();
            arp_timer();
            ip_slowtimo();
            tcp_slowtimo();
        } else {
            rearm(&fast, FAST_HZ);
            tcp_fasttimo();
        }
    }
    return 0;
}

// ---- The start

s32 net_init(u32 interfaces) {
    kprintf("net_init\n");
    // The net lock outlives this call, the ARP lock doesn't: its guard ends with the return.
    const s32 token = net_lock(__FILE__, __LINE__);
    const arp_guard guard;
    kprintf("networking starting\n");
    procure_object_init(&wakeup, 0);
    mbuf_init();
    Ifmgr::instance().Init(interfaces);
    return token;
}

// The protocols are set up before the lock goes, and the thread comes last, so it finds them
// ready.
void net_start(int thread_priority, s32 token) {
    socket_init();
    udp_init();
    tcp_init();
    net_unlock(__FILE__, __LINE__, token);
    Ifmgr::instance().In_init();
    Routemgr::instance().Start(get_gateway());
    // Static, as the thread goes on using it after the return.
    static kthread_t thread;
    kthread_create(&thread, "net", thread_priority, netproc_main, nullptr);
}

static u32 port_count(u32 first_unit) {
    const char* const text = boot_getenv("NPORTS");
    const u32 count = text ? strtoul(text, nullptr, 10) : 2;
    if (count > S_MAX_IF) kprintf("netproc_init: NPORTS is %u, using %u\n", count, S_MAX_IF);
    return first_unit > count ? first_unit + 1 : count;
}

// Attaches a port and gives it the settings that are stored for it, or no address.
static ether_softc* attach(u32 unit, int interrupt_priority, net_settings_t* settings) {
    const arp_guard guard;
    ether_softc* const port = etsec_setup(unit, interrupt_priority);
    if (!port) return nullptr;
    // Anything but a whole record gives address 0, which has_fixed_address refuses, so the
    // management port turns to BOOTP.
    if (net_settings_recall(settings, unit) != NET_SETTINGS_SIZE)
        *settings = {{}, 0, 0xFFFFFF00, 0, BROADCAST_ADDRESS, 0};
    set_if_address(port, settings->address, settings->mask);
    port->broadcast = settings->broadcast;
    return port;
}

static bool has_fixed_address(const net_settings_t& settings) {
    return !(settings.flags & 1) && settings.address && settings.address != BROADCAST_ADDRESS;
}

void netproc_init(int thread_priority, int interrupt_priority, bool keep_alive, bool use_bootp,
                  u32 first_unit) {
    // 15 s at the 2 Hz of the slow timer.
    constexpr u32 KEEP_ALIVE_TICKS = 30;
    const s32 token = net_init(port_count(first_unit));
    for (u32 unit = first_unit; unit < Ifmgr::max_interfaces; ++unit) {
        net_settings_t settings;
        ether_softc* const port = attach(unit, interrupt_priority, &settings);
        // Without a port the settings were never filled in.
        if (!port) continue;
        const bool management_port = unit == enet_port(), fixed = has_fixed_address(settings);
        if (management_port && fixed) set_gateway(settings.gateway);
        if (management_port && (use_bootp || !fixed)) set_bootp(true);
        if (keep_alive) port->keep_alive_ticks = KEEP_ALIVE_TICKS;
        Ifmgr::instance().Init_add_if(unit, port, management_port);
    }
    net_start(thread_priority, token);
    ether_set_rx_enable(true);
    // Last, because the answer reaches bootp only when reception is on and the thread takes
    // frames.
    if (get_bootp()) bootp();
}

}  // namespace mv

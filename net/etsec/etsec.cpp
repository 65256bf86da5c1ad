#include <assert.h>

#include <cstring>

#include "bsp/boot_env.h"
#include "net/etsec/etsec_private.h"
#include "net/netutil.h"
#include "zyk/interrupts/extintr_pic.h"
#include "zyk/kprintf.h"

namespace mv {

using namespace etsec;

constexpr u32 CONTROLLERS = 4;

static etsec_softc ports[CONTROLLERS];
static u32 attached;

etsec_softc* etsec::port_of(u32 unit) {
    assert(unit < attached);
    return &ports[unit];
}
u32 etsec::port_count() { return attached; }

static void error_interrupt(void* argument) {
    etsec_softc* const port = static_cast<etsec_softc*>(argument);
    const u32 raised = read(port, IEVENT), ours = raised & ~(TX_EVENTS | RX_EVENTS | BSY);
    write(port, IEVENT, ours);
    if (ours & ~(MII_EVENTS | STOP_EVENTS)) kprintf("etsec@%p: error event %08x\n", port, raised);
    const u32 events = ours & port->interrupt_mask;
    if (events & MII_EVENTS) mii_interrupt(port, events & MII_EVENTS);
    if (events & STOP_EVENTS) link_event(port, events & STOP_EVENTS);
}

void etsec_slowtick(ether_softc* ether) {
    etsec_softc* const port = static_cast<etsec_softc*>(ether);
    refill_if_up(port);
    link_event(port, 0);
}

static int etsec_control(ether_softc*, u32, void*) { return 0; }

static void controller_init(etsec_softc* port, const int (&sources)[3], int priority) {
    constexpr u32 TBI_ADDRESS = 0x1C, MII_RESET = 0x80000007, MII_CLOCK = 5;
    constexpr intr_handler_t handlers[] = {tx_interrupt, rx_interrupt, error_interrupt};
    mac_reset(port);
    write(port, TBIPA, TBI_ADDRESS + port->unit);
    write(port, MIIMCFG, MII_RESET);
    write(port, MIIMCFG, MII_CLOCK);
    write(port, IEVENT, ALL_BITS);
    enable_events(port, MII_EVENTS, true);
    for (u32 i = 0; i < 3; ++i) port->vectors[i] = intr_establish(sources[i], priority, handlers[i], port);
    for (const int vector : port->vectors) intr_enable(vector);
}

etsec_softc* etsec_attach(u32 registers, const int (&sources)[3], int interrupt_priority, const u8* mac,
                          bool rgmii_delay, int phy, int config_phy) {
    static constexpr ether_ops ops = {etsec_start, etsec_slowtick, etsec_control, etsec_rx_pause};
    if (attached == CONTROLLERS) {
        kprintf("etsec: unsupported unit @ 0x%x\n", registers);
        return nullptr;
    }
    etsec_softc* const port = &ports[attached];
    ether_softc_init(port);
    port->unit = attached++;
    port->ops = &ops;
    port->registers = registers;
    for (kmutex_t* mutex : {&port->link_lock, &port->mii_lock, &port->tx.lock, &port->rx.lock})
        mutex_init(mutex);
    std::memcpy(port->hwaddr, mac, MAC_SIZE);
    port->phy = phy < 0 ? port->unit : u32(phy);
    port->config_phy = config_phy < 0 ? port->phy : u32(config_phy);
    controller_init(port, sources, interrupt_priority);
    phy_init(port, rgmii_delay);
    return port;
}

etsec_softc* etsec_setup(u32 unit, int interrupt_priority) {
    static constexpr struct {
        const char* mac_key;
        u32 registers;
        int sources[3];  // transmit, receive, error
    } controllers[CONTROLLERS] = {
        {"MAC0", 0xE0024000, {33, 34, 38}},
        {"MAC1", 0xE0025000, {39, 40, 44}},
        {"MAC2", 0xE0026000, {35, 36, 37}},
        {"MAC3", 0xE0027000, {41, 42, 43}},
    };
    assert(unit < CONTROLLERS);
    const auto& controller = controllers[unit];
    const char* text = boot_getenv(controller.mac_key);
    if (!text && unit == 0) text = boot_getenv("MAC");
    if (!text) {
        kprintf("etsec: no MAC%d\n", unit);
        return nullptr;
    }
    kprintf("etsec: init MAC%d %s\n", unit, text);
    u8 mac[MAC_SIZE];
    if (ether_aton(text, mac) < 0) return nullptr;
    return etsec_attach(controller.registers, controller.sources, interrupt_priority, mac, false, int(unit),
                        int(unit));
}

}  // namespace mv

/*
 * Applies and reports the network's addresses and writes them to the settings store. Address, mask
 * and broadcast live in the interface that Ifmgr has for a unit, while the gateway and the BOOTP
 * flag are kept here, shared by all units. net_set_config() puts settings in force through the
 * setters and then stores them, or without settings stores what each interface has.
 */
#include "net/net_config.h"

#include <cstring>

#include "bsp/boot_env.h"
#include "lib/util/number.h"
#include "net/ifmgr.h"
#include "net/ip/route.h"
#include "net/net_lock.h"
#include "zyk/kprintf.h"

namespace mv {

static u32 default_gateway;
static bool uses_bootp;

static u32 unit_number(u32 unit) { return unit == DEFAULT_UNIT ? Ifmgr::instance().default_unit() : unit; }
static ether_softc* interface_of(u32 unit) { return Ifmgr::instance().Get(unit_number(unit)); }

// Without the ENET variable, or with text that doesn't start with a number, this is port 0.
u32 enet_port() {
    const char* port = boot_getenv("ENET");
    return port ? strtoul(port, nullptr, 10) : 0;
}

u32 net_if_count() {
    u32 count = 0;
    for (u32 unit = 0; unit < S_MAX_IF; ++unit) count += interface_of(unit) != nullptr;
    return count;
}

void get_hwaddr(u8* buffer, u32 length, u32 unit) {
    if (Ifmgr::instance().Get_hwaddr(unit_number(unit), buffer, length) != IF_OK)
        std::memset(buffer, 0, length);
}

void set_address(u32 address, u32 mask, u32 unit) {
    const net_guard guard;
    ether_softc* interface = interface_of(unit);
    // Unit 0 falls back to unit 1. The test is on the unit as passed, so DEFAULT_UNIT gets no
    // fallback even when it resolves to 0.
    if (!interface && unit == 0) interface = interface_of(1);
    if (interface)
        set_if_address(interface, address, mask);
    else
        kprintf("cannot set_address for unit %d, no such unit\n", unit_number(unit));
}

void get_address(u32* address, u32* mask, u32 unit) {
    const ether_softc* interface = interface_of(unit);
    if (!interface) {
        kprintf("cannot get_address for unit %d, no such unit\n", unit_number(unit));
        // Neither output is written here, so a caller has to preset them if it reads them
        // regardless.
        return;
    }
    if (address) *address = interface->address;
    if (mask) *mask = interface->subnet_mask;
}

void set_broadcast(u32 address, u32 unit) {
    const net_guard guard;
    if (ether_softc* interface = interface_of(unit)) interface->broadcast = address;
}

u32 get_broadcast(u32 unit) {
    const ether_softc* interface = interface_of(unit);
    return interface ? interface->broadcast : 0xFFFFFFFF;
}

void set_gateway(u32 address) {
    const net_guard guard;
    // Kept even if Set_default() finds no interface for it, so get_gateway() and a later store
    // still have it.
    default_gateway = address;
    Routemgr::instance().Set_default(address);
}
u32 get_gateway() { return default_gateway; }
void set_bootp(bool on) { uses_bootp = on; }
bool get_bootp() { return uses_bootp; }

void get_interface_config(net_settings_t* settings, u32 unit) {
    get_address(&settings->address, &settings->mask, unit);
    settings->gateway = default_gateway;
    settings->broadcast = get_broadcast(unit);
    settings->flags = uses_bootp;
}

static int store_interfaces() {
    int result = 0;
    for (u32 unit = 0; unit < S_MAX_IF; ++unit) {
        if (!interface_of(unit)) continue;
        net_settings_t settings;
        // get_interface_config() doesn't set the reserved bytes, which are stored too, so they get
        // a fixed value here.
        std::memset(&settings, 0xFF, sizeof settings);
        get_interface_config(&settings, unit);
        if (const int error = net_settings_store(&settings, unit)) {
            kprintf("nvcfg_store: error %d for unit %d\n", error, unit);
            result = error;
        }
    }
    return result;
}

int net_set_config(const net_settings_t* settings) {
    if (!settings) return store_interfaces();
    set_address(settings->address, settings->mask, DEFAULT_UNIT);
    set_broadcast(settings->broadcast, DEFAULT_UNIT);
    set_gateway(settings->gateway);
    set_bootp(settings->flags & 1);
    // The settings are already in force here and stay so when storing fails.
    const int result = net_settings_store(settings, enet_port());
    if (result) kprintf("nvcfg_store: %d\n", result);
    return result;
}

void net_settings_clear() { net_settings_delete(0); }

}  // namespace mv

#include "net/ifmgr.h"

#include <assert.h>

#include <cstring>

#include "lib/util/number.h"
#include "net/ip/ip.h"
#include "net/ip/reassembly.h"
#include "zyk/kprintf.h"

namespace mv {

Ifmgr& Ifmgr::instance() {
    static constinit Ifmgr manager;
    return manager;
}

if_result Ifmgr::Init(u32 interfaces) {
    *this = {};
    max_interfaces = min(interfaces, S_MAX_IF);
    ip_reassembly_init();
    return IF_OK;
}

if_result Ifmgr::Init_add_if(u32 unit, ether_softc* port, bool management_port) {
    assert(unit < S_MAX_IF);
    _interfaces[unit] = {.if_softc = port,
                         .if_unit = u16(unit),
                         .if_flags = IF_UP | IF_MULTICAST,
                         .if_type = IF_TYPE_ETHERNET,
                         .if_metric = 0,
                         .if_mtu = 1500,
                         .if_accept_all = false,
                         .if_address = {}};
    port->interface = &_interfaces[unit];
    _count = max(_count, unit + 1);
    if (management_port) _default_unit = unit;
    return IF_OK;
}

void Ifmgr::In_init() {
    for (u32 unit = 0; unit < _count; ++unit) {
        if (!_interfaces[unit].if_softc) kprintf("Ifmgr::In_init no hardware for if %d\n", unit);
        if (Get(unit) && Get(unit)->address_set) ip_init(&_interfaces[unit]);
    }
}

// ---- By unit

bool Ifmgr::Is_ethif(const ifnet* interface) {
    const u8 type = interface->if_type;
    return type == IF_TYPE_ETHERNET || type == IF_TYPE_FAST_ETHERNET || type == IF_TYPE_GIGABIT_ETHERNET;
}

ether_softc* Ifmgr::Get(u32 unit) const {
    return unit < S_MAX_IF && Is_ethif(&_interfaces[unit]) ? _interfaces[unit].if_softc : nullptr;
}

if_result Ifmgr::Get_hwaddr(u32 unit, u8* buffer, u32 length) const {
    if (!buffer || !length || unit >= S_MAX_IF) return IF_BAD_ARGUMENT;
    if (!Get(unit)) return IF_NOT_ETHERNET;
    std::memcpy(buffer, Get(unit)->hwaddr, min(length, MAC_SIZE));
    return IF_OK;
}

if_result Ifmgr::Get_address(net_settings_t* settings, u32 unit) const {
    if (!settings || unit >= S_MAX_IF) return IF_BAD_ARGUMENT;
    if (!Get(unit)) return IF_NOT_ETHERNET;
    settings->address = Get(unit)->address;
    settings->mask = Get(unit)->subnet_mask;
    return IF_OK;
}

void Ifmgr::Input() {
    for (u32 unit = 0; unit < _count; ++unit) {
        if (!Get(unit)) continue;
        while (mbuf* const m = ether_rx_dequeue(Get(unit))) ether_input(m);
    }
}

void Ifmgr::Slowtimo() {
    for (const ifnet& interface : _interfaces)
        if (interface.if_softc) ether_driver_slowtimo(interface.if_softc);
}

// ---- By address

template <class Test>
ifnet* Ifmgr::find(Test test) const {
    for (u32 unit = 0; unit < _count; ++unit) {
        const ether_softc* const port = Get(unit);
        if (port && test(*port)) return port->interface;
    }
    return nullptr;
}

bool Ifmgr::Is_local_addr(u32 address, u32* unit) const {
    const ifnet* const found = find([&](const ether_softc& port) { return port.address == address; });
    if (found && unit) *unit = found->if_unit;
    return found;
}

bool Ifmgr::Is_on_link(u32 address, u32 unit) const {
    if (address == BROADCAST_ADDRESS) return true;
    const ether_softc* const port = Get(unit);
    return port && port->address && same_network(address, port->address, port->subnet_mask);
}

bool Ifmgr::Find_on_link(u32 address, u32* unit) const {
    const auto reaches = [&](const ether_softc& port) {
        return Is_on_link(address, port.interface->if_unit);
    };
    const ether_softc* const first = Get_default();
    const ifnet* const found = first && reaches(*first) ? first->interface : find(reaches);
    *unit = found ? found->if_unit : 0;
    return found;
}

ifnet* Ifmgr::Find_if(u32 address) {
    return find(
        [&](const ether_softc& port) { return same_network(address, port.address, port.subnet_mask); });
}

bool Ifmgr::Is_net_broadcast(u32 address) const {
    return find([&](const ether_softc& port) { return means_network(address, port.address, port.net_mask); });
}

bool Ifmgr::Is_subnet_broadcast(u32 address) const {
    return find(
        [&](const ether_softc& port) { return means_network(address, port.address, port.subnet_mask); });
}

bool Ifmgr::Is_broadcast(u32 address) const {
    return address == BROADCAST_ADDRESS ||
           find([&](const ether_softc& port) { return address == port.subnet_broadcast; });
}

bool Ifmgr::Is_for_many(u32 address) const {
    if (is_multicast(address) || address == BROADCAST_ADDRESS) return true;
    return !Is_local_addr(address) && (Is_net_broadcast(address) || Is_subnet_broadcast(address));
}

}  // namespace mv

#include "net/ifmgr.h"

#include "zyk/libc/assert.h"

namespace mv {

static u32 class_mask(u32 address) {
    const u32 first = address >> 24;
    return first < 128 ? 0xFF000000 : first < 192 ? 0xFFFF0000 : 0xFFFFFF00;
}

void set_if_address(ether_softc* interface, u32 address, u32 mask) {
    interface->address = address;
    interface->subnet_mask = mask;
    interface->broadcast = address | ~class_mask(address);
}

Ifmgr& Ifmgr::instance() {
    static constinit Ifmgr manager;
    return manager;
}

void Ifmgr::Init_add_if(u32 unit, ether_softc* interface, bool management_port) {
    assert(unit < S_MAX_IF);
    _interfaces[unit] = interface;
    if (management_port) _default_unit = unit;
}

}  // namespace mv

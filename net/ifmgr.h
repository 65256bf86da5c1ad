// The Ethernet interfaces of the network stack, by unit. Nothing attaches one while the stack is idle: every
// lookup then finds none. Changes need the net lock; an interface that was added stays.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 S_MAX_IF = 4;

struct ether_softc {
    u8 hwaddr[6];
    u32 address;  // 0: none
    u32 subnet_mask;
    u32 broadcast;
};
void set_if_address(ether_softc* interface, u32 address, u32 mask);

class Ifmgr {
  public:
    static Ifmgr& instance();

    // The management port's interface becomes the default one.
    void Init_add_if(u32 unit, ether_softc* interface, bool management_port);
    ether_softc* Get(u32 unit) const { return unit < S_MAX_IF ? _interfaces[unit] : nullptr; }
    ether_softc* Get_default() const { return Get(_default_unit); }
    u32 default_unit() const { return _default_unit; }

  private:
    ether_softc* _interfaces[S_MAX_IF] = {};
    u32 _default_unit = 0;
};

}  // namespace mv

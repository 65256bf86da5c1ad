// The interfaces of the network stack, by unit. Nothing attaches one while the stack is idle: every lookup
// then finds none. Changes need the net lock; an interface that was added stays.
#pragma once
#include "net/ether/ether.h"
#include "net/net_settings.h"

namespace mv {

constexpr u32 S_MAX_IF = 4;

enum : u16 { IF_UP = 0x0001, IF_MULTICAST = 0x8000 };
enum : u8 { IF_TYPE_ETHERNET = 6, IF_TYPE_FAST_ETHERNET = 62, IF_TYPE_GIGABIT_ETHERNET = 117 };
enum if_result { IF_OK = 1, IF_BAD_ARGUMENT, IF_NOT_ETHERNET };

struct ifaddr {
    ifnet* ifa_ifp;
};

struct ifnet {
    ether_softc* if_softc;  // null: no hardware
    u16 if_unit;
    u16 if_flags;
    u8 if_type;
    u32 if_metric;
    u32 if_mtu;
    bool if_accept_all;  // datagrams for any destination
    ifaddr if_address;
};

class Ifmgr {
  public:
    static Ifmgr& instance();
    static inline u32 max_interfaces = 0;

    if_result Init(u32 interfaces);
    // The management port's interface becomes the default one.
    if_result Init_add_if(u32 unit, ether_softc* port, bool management_port);
    void In_init();

    static bool Is_ethif(const ifnet* interface);
    ether_softc* Get(u32 unit) const;
    ether_softc* Get_default() const { return Get(_default_unit); }
    ifnet* Get_ifnet(u32 unit) { return unit < S_MAX_IF ? &_interfaces[unit] : nullptr; }
    u32 default_unit() const { return _default_unit; }
    if_result Get_hwaddr(u32 unit, u8* buffer, u32 length) const;
    if_result Get_address(net_settings_t* settings, u32 unit) const;  // address and mask

    // For the network thread.
    void Input();
    void Slowtimo();

    bool Is_local_addr(u32 address, u32* unit = nullptr) const;
    bool Is_on_link(u32 address, u32 unit) const;
    bool Find_on_link(u32 address, u32* unit) const;  // the default unit first; unit 0 when there is none
    ifnet* Find_if(u32 address);                      // the first whose subnet holds it
    ifnet* Find_if(const sockaddr_in* address) { return Find_if(address->address); }
    // Of any interface. The first two count the network's own address as well, the last 255.255.255.255.
    bool Is_net_broadcast(u32 address) const;
    bool Is_subnet_broadcast(u32 address) const;
    bool Is_broadcast(u32 address) const;
    bool Is_for_many(u32 address) const;  // any of these, or multicast

  private:
    template <class Test>
    ifnet* find(Test test) const;  // the first Ethernet interface whose port passes

    ifnet _interfaces[S_MAX_IF] = {};
    u32 _default_unit = 0;
    u32 _count = 1;  // one more than the highest unit
};

}  // namespace mv

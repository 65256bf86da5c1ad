// The routes to what is on no local subnet: 30 slots, of which the first that matches counts, and the default
// route. The calls take the net lock themselves.
#pragma once
#include "net/address.h"
#include "net/net_settings.h"

namespace mv {

struct ifnet;

enum : u32 { ROUTE_UP = 0x1, ROUTE_GATEWAY = 0x2, ROUTE_STATIC = 0x800, ROUTE_DEFAULT = 0x10000 };
enum route_result { ROUTE_OK = 1, ROUTE_REFUSED, ROUTE_NOT_FOUND, ROUTE_MULTICAST, ROUTE_TABLE_FULL };

struct rtentry {
    u32 rt_destination, rt_mask;
    u32 rt_gateway;  // 0: straight to the interface
    ifnet* rt_ifp;   // null: the slot is free
    u32 rt_use;
    u32 rt_flags;
};

// What a sender keeps of its last lookup; all zero at first. It points into the table.
struct route {
    rtentry* ro_rt;
    sockaddr_in ro_dst;
};

class Routemgr {
  public:
    static constexpr u32 FIRST_FREE_SLOT = 31;
    static Routemgr& instance();

    route_result Start(u32 gateway);  // the default route, if any, and the stored ones
    route_result Recall();
    route_result Lookup(route* cache);

    // A mask of 0 is that of the destination's class.
    route_result Add(u32 gateway, u32 destination, u32 mask, u32 slot);
    route_result Add(ifnet* interface, u32 destination, u32 mask);
    void Add_fixed();
    route_result Set_default(u32 gateway);
    route_result Change_gateway(u32 old_gateway, u32 new_gateway);  // to 0: deletes those routes
    route_result Delete(u32 entry);
    route_result Delete(rtentry*) { return ROUTE_OK; }  // a sender is done with it; it stays in the table

    bool Is_empty_slot(u32 slot) const;
    route_result Find_free_slot(u32* slot) const;
    void Print() const;
    void Print(u32 slot) const;

  private:
    Routemgr();
    route_result enter(rtentry entry, u32 slot);
    void recall(u32 entry);

    static constexpr u32 DEFAULT_SLOT = MAX_ROUTE_NUMBER;  // the last, whose mask matches everything
    rtentry _routes[DEFAULT_SLOT + 1] = {};
};

}  // namespace mv

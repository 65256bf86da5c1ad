/*
 * Chooses the route for an outgoing address from a fixed table, and fills that table. A slot is in
 * use while its rt_ifp is set, and the default route has an extra slot at the end, where a scan
 * comes to it last. Both Add() calls build an entry that enter() completes and writes, while
 * Set_default() writes the last slot itself. Start() sets the default route and then passes the
 * stored records through recall() to Add().
 */
#include "net/ip/route.h"

#include <assert.h>

#include "net/ifmgr.h"
#include "net/net_lock.h"
#include "net/netutil.h"
#include "zyk/kprintf.h"

namespace mv {

constexpr u32 S_AF_MAX = MAX_ROUTE_NUMBER;
constexpr u32 DIRECT = ROUTE_UP | ROUTE_STATIC, INDIRECT = DIRECT | ROUTE_GATEWAY;

Routemgr::Routemgr() { kprintf("Routemgr: constructor...done\n"); }

Routemgr& Routemgr::instance() {
    static Routemgr manager;
    return manager;
}

// Answers from the cache when it can, and otherwise scans the table and leaves the result in
// ro_rt. A cached route is reused without comparing ro_dst, so a sender with a new destination
// must clear ro_rt first.
route_result Routemgr::Lookup(route* cache) {
    const sockaddr_in& to = cache->ro_dst;
    if (!to.length && !to.family && !to.port && !to.address) return ROUTE_REFUSED;
    if (cache->ro_rt && cache->ro_rt->rt_ifp && (cache->ro_rt->rt_flags & ROUTE_UP)) return ROUTE_OK;
    if (is_multicast(to.address)) return ROUTE_MULTICAST;
    const net_guard guard;
    cache->ro_rt = nullptr;
    // Slot order decides, not the longest mask: if slot 0 covers a network and slot 5 a part of
    // it, an address in that part still gets slot 0.
    for (rtentry& entry : _routes) {
        if (!entry.rt_ifp || !same_network(to.address, entry.rt_destination, entry.rt_mask)) continue;
        cache->ro_rt = &entry;
        return ROUTE_OK;
    }
    return ROUTE_NOT_FOUND;
}

// ---- Slots

bool Routemgr::Is_empty_slot(u32 slot) const {
    // clang-format off
    assert(slot<MAX_ROUTE_NUMBER);
    // clang-format on
    return !_routes[slot].rt_ifp;
}

// Yields the lowest free slot and leaves *slot alone when there is none. The answer holds only
// while the caller keeps the net lock, as enter() does.
route_result Routemgr::Find_free_slot(u32* slot) const {
    for (u32 i = 0; i < MAX_ROUTE_NUMBER; ++i) {
        if (!Is_empty_slot(i)) continue;
        *slot = i;
        return ROUTE_OK;
    }
    return ROUTE_TABLE_FULL;
}

route_result Routemgr::Delete(u32 entry) {
    // clang-format off
    assert(entry<S_AF_MAX);
    // clang-format on
    const net_guard guard;
    // The null rt_ifp frees the slot, and with ROUTE_UP gone a sender's cached pointer to it no
    // longer passes the test in Lookup().
    _routes[entry] = {};
    return ROUTE_OK;
}

// ---- Changes

route_result Routemgr::enter(rtentry entry, u32 slot) {
    if (entry.rt_mask && !entry.rt_destination) return ROUTE_REFUSED;
    const net_guard guard;
    // FIRST_FREE_SLOT is 31, past the 30 slots and the default one, so it can't be mistaken for a
    // real slot.
    if (slot == FIRST_FREE_SLOT && Find_free_slot(&slot) != ROUTE_OK) {
        puts("route add: route table full");
        return ROUTE_TABLE_FULL;
    }
    if (slot >= MAX_ROUTE_NUMBER) return ROUTE_REFUSED;
    if (entry.rt_destination && !entry.rt_mask) entry.rt_mask = class_mask(entry.rt_destination);
    if (!entry.rt_ifp) entry.rt_ifp = Ifmgr::instance().Find_if(entry.rt_gateway);
    if (!entry.rt_ifp) {
        puts(" Route add: can not find matching interface");
        return ROUTE_REFUSED;
    }
    _routes[slot] = entry;
    return ROUTE_OK;
}

route_result Routemgr::Add(u32 gateway, u32 destination, u32 mask, u32 slot) {
    return gateway ? enter({destination, mask, gateway, nullptr, 1, INDIRECT}, slot) : ROUTE_REFUSED;
}

route_result Routemgr::Add(ifnet* interface, u32 destination, u32 mask) {
    if (!interface || !interface->if_softc || !destination) return ROUTE_REFUSED;
    return enter({destination, mask, 0, interface, 1, DIRECT}, FIRST_FREE_SLOT);
}

void Routemgr::Add_fixed() {
    const char *destination = "192.168.10.0", *mask = "255.255.255.0", *gateway = "192.168.11.1";
    kprintf("hard coding route: dst[%s],mask[%s],gw[%s]\n", destination, mask, gateway);
    Add(inet_addr(gateway), inet_addr(destination), inet_addr(mask), FIRST_FREE_SLOT);
}

route_result Routemgr::Set_default(u32 gateway) {
    puts(" Routemgr: set default gateway ");
    if (!gateway) return ROUTE_REFUSED;
    const net_guard guard;
    ifnet* const interface = Ifmgr::instance().Find_if(gateway);
    if (!interface) {
        puts("Routemgr: add gw, no matching interface");
        return ROUTE_REFUSED;
    }
    _routes[DEFAULT_SLOT] = {0, 0, gateway, interface, 1, INDIRECT | ROUTE_DEFAULT};
    kprintf(" route-add: set default gateway(%s), interface[%d]\n", inet_ntoa(gateway), interface->if_unit);
    return ROUTE_OK;
}

route_result Routemgr::Change_gateway(u32 old_gateway, u32 new_gateway) {
    // Direct routes and free slots have gateway 0, so a search for 0 would match them all.
    if (!old_gateway) return ROUTE_NOT_FOUND;
    if (old_gateway == new_gateway) return ROUTE_REFUSED;
    const net_guard guard;
    route_result result = ROUTE_NOT_FOUND;
    // Runs on after a match, as several routes may share the gateway, and covers the default slot
    // too.
    for (rtentry& entry : _routes) {
        if (entry.rt_gateway != old_gateway) continue;
        entry.rt_gateway = new_gateway;
        if (!new_gateway) entry = {};
        result = ROUTE_OK;
    }
    return result;
}

// ---- The stored routes

void Routemgr::recall(u32 entry) {
    nvcfg_route_t stored;
    const int length = recall_route_settings(&stored, entry);
    if (length < 0) return;
    // recall_route_settings() fills the record only at the full length, so at another length
    // `stored` holds nothing usable.
    if (length != ROUTE_SETTINGS_SIZE) {
        kprintf("Error: failed to restore route entry #%d(nv returns wrong length %d)\n", entry, length);
        return;
    }
    if (!stored.destination && !stored.mask && !stored.gateway) return;
    // The record number isn't the slot: with record 0 empty and record 1 in use, the latter lands
    // in slot 0 of an empty table.
    if (Add(stored.gateway, stored.destination, stored.mask, FIRST_FREE_SLOT) == ROUTE_OK)
        kprintf("Retrieved route(#%d): ", entry);
    else
        kprintf("Error: can not add route entry #%d\n   ", entry);
    kprintf("dst(%s),mask(%s),gw(%s)\n", inet_ntoa(stored.destination), inet_ntoa(stored.mask),
            inet_ntoa(stored.gateway));
}

route_result Routemgr::Recall() {
    puts(" Retrieving route table from NV memory...");
    for (u32 entry = 0; entry < MAX_ROUTE_NUMBER; ++entry) recall(entry);
    return ROUTE_OK;
}

route_result Routemgr::Start(u32 gateway) {
    if (gateway) Set_default(gateway);
    return Recall();
}

// ---- On the console

static void print_columns(const rtentry& entry) {
    kprintf("%s\t%s\t%s\t%d\t\n", inet_ntoa(entry.rt_destination), inet_ntoa(entry.rt_mask),
            inet_ntoa(entry.rt_gateway), entry.rt_ifp->if_unit);
}

void Routemgr::Print(u32 slot) const {
    const bool empty = Is_empty_slot(slot);
    kprintf("rt[%d]:", slot);
    if (empty)
        puts("          (empty)");
    else
        print_columns(_routes[slot]);
}

void Routemgr::Print() const {
    puts("========================== route table =========================");
    puts("entry  destination       net mask         gateway    interface  Vlan ID");
    u32 total = 0;
    // Shown on its own because Print(slot) asserts a slot below MAX_ROUTE_NUMBER, which is the
    // default one's index.
    if (const rtentry& fallback = _routes[DEFAULT_SLOT]; fallback.rt_ifp) {
        kprintf("default:");
        print_columns(fallback);
        ++total;
    }
    for (u32 slot = 0; slot < MAX_ROUTE_NUMBER; ++slot) {
        if (Is_empty_slot(slot)) continue;
        Print(slot);
        ++total;
    }
    kprintf("Total routes: %d\n", total);
}

}  // namespace mv

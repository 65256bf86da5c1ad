/*
 * Converts network, route and SNMP settings to and from their records in the settings store. Port
 * and route records are big-endian words in the order of the two member tables, with the reserved
 * bytes in front for a port, while the SNMP record passes through as raw bytes. Port and route
 * recalls return the length from nv_recall() and fill the structure only when that is the full
 * size, so callers must check it.
 */
#include "net/net_settings.h"

#include <assert.h>

#include <cstring>

#include "fs/settings/nv_ids.h"
#include "fs/settings/nvcfg.h"
#include "lib/util/bytes.h"
#include "net/net_config.h"
#include "zyk/kprintf.h"

namespace mv {

// The order here is the layout of the stored record; changing it would misread records that are
// already stored.
constexpr u32 net_settings_t::*settings_words[] = {&net_settings_t::address, &net_settings_t::mask,
                                                   &net_settings_t::gateway, &net_settings_t::broadcast,
                                                   &net_settings_t::flags};
constexpr u32 nvcfg_route_t::*route_words[] = {&nvcfg_route_t::destination, &nvcfg_route_t::mask,
                                               &nvcfg_route_t::gateway};
constexpr u32 RESERVED_SIZE = sizeof(net_settings_t::reserved);

static int store(u16 id, const u8* record, u32 size) {
    return nv_store(id, record, int(size), 20'000, 60'000);
}

// Word i lies at byte 4 * i, high byte first: 0x0A000001 is stored as 0A 00 00 01 whatever the
// processor's byte order.
template <class T, u32 N>
static void store_words(u8* record, const T* from, u32 T::*const (&words)[N]) {
    for (u32 i = 0; i < N; ++i) store_be32(record + 4 * i, from->*words[i]);
}
template <class T, u32 N>
static void load_words(T* to, const u8* record, u32 T::*const (&words)[N]) {
    for (u32 i = 0; i < N; ++i) to->*words[i] = load_be32(record + 4 * i);
}

// ---- Ports

static int recall_settings(net_settings_t* settings, u16 id) {
    u8 record[NET_SETTINGS_SIZE];
    const int length = nv_recall(id, record, sizeof record);
    if (length == sizeof record) {
        std::memcpy(settings->reserved, record, RESERVED_SIZE);
        load_words(settings, record + RESERVED_SIZE, settings_words);
    }
    return length;
}

int net_settings_read(net_settings_t* settings, u32 port) {
    const int length = recall_settings(settings, NV.ports[port]);
    // The old location is tried only for the management port, and only on a negative length: a
    // record of the wrong size doesn't lead there.
    return length < 0 && port == enet_port() ? recall_settings(settings, NV.old_network) : length;
}

int net_settings_recall(net_settings_t* settings, u32 port) {
    int length = recall_settings(settings, NV.ports[port]);
    if (length < 0 && port == enet_port()) {
        length = recall_settings(settings, NV.old_network);
        kprintf("net_settings: %s legacy nv location for port %d, length %d\n", length < 0 ? "no" : "found",
                port, length);
    }
    if (length < 0)
        kprintf("net_settings: no preset found for port %d %p\n", port, settings);
    else
        kprintf("net_settings: preset found for port %d %p, len %d\n", port, settings, length);
    return length;
}

int net_settings_recall_default(net_settings_t* settings) {
    const int length = recall_settings(settings, NV.old_network);
    kprintf("net_settings: %sdefault preset found %p\n", length < 0 ? "no " : "", settings);
    return length;
}

int net_settings_store(const net_settings_t* settings, u32 port) {
    u8 record[NET_SETTINGS_SIZE];
    // Reserved bytes go back as they came, so reading and storing again keeps them.
    std::memcpy(record, settings->reserved, RESERVED_SIZE);
    store_words(record + RESERVED_SIZE, settings, settings_words);
    return store(NV.ports[port], record, sizeof record);
}

// A record in the old location stays, so the management port can still recall that one afterwards.
int net_settings_delete(u32 port) { return nv_delete(NV.ports[port], 20'000, 60'000); }

// ---- Routes

static u16 route_id(u32 entry) {
    // clang-format off
    assert(entry<MAX_ROUTE_NUMBER);
    // clang-format on
    return NV.routes[entry];
}

int recall_route_settings(nvcfg_route_t* route, u32 entry) {
    u8 record[ROUTE_SETTINGS_SIZE];
    const int length = nv_recall(route_id(entry), record, sizeof record);
    if (length == sizeof record) load_words(route, record, route_words);
    return length;
}

// Changes the stored record only; the route table takes it up at the next Routemgr::Recall().
int commit_route_settings(const nvcfg_route_t* route, u32 entry) {
    u8 record[ROUTE_SETTINGS_SIZE];
    store_words(record, route, route_words);
    return store(route_id(entry), record, sizeof record);
}

// ---- SNMP

int snmp_settings_recall(u8* settings) {
    // The buffer must have room for SNMP_SETTINGS_SIZE bytes. Only a negative length is reported
    // here; a short record shows in the returned length alone.
    const int length = nv_recall(NV.snmp, settings, SNMP_SETTINGS_SIZE);
    if (length < 0) kprintf("no preset found - SNMP Pkt %p\n", settings);
    return length;
}
int snmp_settings_store(const u8* settings) { return store(NV.snmp, settings, SNMP_SETTINGS_SIZE); }

}  // namespace mv

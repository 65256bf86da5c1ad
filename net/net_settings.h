// The stored network settings: a record for each Ethernet port, static routes and the SNMP preset. Reads
// return the bytes that were there, or -1: a record counts only when it is whole. What is stored reaches the
// flash within a minute.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct net_settings_t {
    u8 reserved[16];
    u32 address;  // 0: none
    u32 mask;
    u32 gateway;  // 0: none
    u32 broadcast;
    u32 flags;  // bit 0: the address comes from a BOOTP server
};

struct nvcfg_route_t {
    u32 destination;
    u32 mask;  // 0: the one of the destination's class
    u32 gateway;
};

constexpr u32 MAX_ROUTE_NUMBER = 30;
constexpr int NET_SETTINGS_SIZE = 36, ROUTE_SETTINGS_SIZE = 12;  // of the stored records
constexpr u32 SNMP_SETTINGS_SIZE = 20;

int net_settings_recall(net_settings_t* settings, u32 port);  // says on the console what it found
int net_settings_read(net_settings_t* settings, u32 port);    // doesn't
int net_settings_recall_default(net_settings_t* settings);    // where they once were
int net_settings_store(const net_settings_t* settings, u32 port);
int net_settings_delete(u32 port);

int recall_route_settings(nvcfg_route_t* route, u32 entry);
int commit_route_settings(const nvcfg_route_t* route, u32 entry);

int snmp_settings_recall(u8* settings);
int snmp_settings_store(const u8* settings);

}  // namespace mv

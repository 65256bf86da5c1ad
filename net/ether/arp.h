// ARP (RFC 826), with one table for all ports. A datagram for a neighbour that is not known yet waits in the
// table for the answer, up to a second; a later one takes its place. At most 32 wait at once.
#pragma once
#include "net/ether/ether.h"

namespace mv {

enum arp_operation : u16 { ARP_REQUEST = 1, ARP_REPLY = 2 };
enum : u16 { ARP_OUTSTANDING = 1, ARP_RESOLVED = 2 };

struct arpentry {
    u32 ae_address;
    u8 ae_mac[MAC_SIZE];
    u16 ae_flags;
    s32 ae_timer;  // slow ticks that it has left; 0: free, -1: just made
    mbuf* ae_m;    // waits for the answer
};

arpentry* arp_lookup(u32 address, bool create);  // under the ARP lock
int arp_delete(u32 address);                     // 1, or 0 for the address 0
void arp_timer();                                // every 1/2 s

// True, with the neighbour's MAC. Otherwise the packet is ARP's now: it is sent later, or dropped.
bool arpresolve(mbuf* m, u32 next_hop, u8* mac);
void arp_input(mbuf* m);  // without its Ethernet header

// Nothing is sent when no buffer is free.
void arp_output(ether_softc* port, const u8* destination, arp_operation operation, const u8* sender_mac,
                u32 sender, const u8* target_mac, u32 target);
void arp_request(u32 address, ether_softc* port);  // null: the default port
void arp_announce(ether_softc* port, const u8* destination, const u8* target_mac, u32 target);

}  // namespace mv

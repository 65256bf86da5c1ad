// IPv4 for a host: it forwards nothing, cuts nothing into fragments, and of ICMP answers the echo alone. All
// calls need the net lock. A datagram's header lies at its m_data.
#pragma once
#include "lib/util/bytes.h"
#include "net/mbuf.h"

namespace mv {

struct route;

enum : u32 {          // where the header's fields are
    IPH_VERSION = 0,  // and the header's length in words
    IPH_SERVICE = 1,
    IPH_LENGTH = 2,
    IPH_ID = 4,
    IPH_FRAGMENT = 6,
    IPH_TTL = 8,
    IPH_PROTOCOL = 9,
    IPH_CHECKSUM = 10,
    IPH_SOURCE = 12,
    IPH_DESTINATION = 16,
};
constexpr u32 IP_HEADER_SIZE = 20;  // without options
enum : u16 { FRAGMENT_FORBIDDEN = 0x4000, FRAGMENT_MORE = 0x2000, FRAGMENT_OFFSET = 0x1FFF };
enum : u8 { PROTOCOL_ICMP = 1, PROTOCOL_TCP = 6, PROTOCOL_UDP = 17 };
constexpr u8 DEFAULT_TIME_TO_LIVE = 64;

inline u32 ip_header_length(const u8* ip) { return (ip[IPH_VERSION] & 0xFu) * 4; }
inline u32 ip_source(const u8* ip) { return load_be32(ip + IPH_SOURCE); }
inline u32 ip_destination(const u8* ip) { return load_be32(ip + IPH_DESTINATION); }

void ip_init(ifnet* interface);

// Fills all that ip_output wants of the header, for a datagram of m_len bytes. Source 0: the interface's.
void ip_fill_header(mbuf* m, u8 protocol, u32 source, u32 destination);
// Sends a datagram in one buffer; one for a group needs its mh_if. One for 127.0.0.1 is received before this
// returns. `cache`, if any, keeps the route to one destination. Returns 0 or a net_error.
int ip_output(mbuf* m, route* cache = nullptr);

// The protocols get a datagram with a sound header, whose m_pktlen is its total length. Only UDP gets chains.
void ip_input(mbuf* m);
void ip_stripoptions(mbuf* m);
void icmp_input(mbuf* m, u32 header_length);

}  // namespace mv

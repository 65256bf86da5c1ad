// A TCP segment on the wire: its header read into numbers and written from them, its checksum and its
// options. Nothing here knows of connections.
#pragma once
#include "net/mbuf.h"

namespace mv {

// Sequence numbers go round.
constexpr bool seq_before(u32 a, u32 b) { return s32(a - b) < 0; }
constexpr u32 seq_latest(u32 a, u32 b) { return seq_before(a, b) ? b : a; }

enum : u8 {
    FLAG_FIN = 0x01,
    FLAG_SYN = 0x02,
    FLAG_RST = 0x04,
    FLAG_PUSH = 0x08,
    FLAG_ACK = 0x10,
    FLAG_URG = 0x20
};

struct tcp_header {
    u32 source, destination;
    u16 source_port, destination_port;
    u32 seq = 0, ack = 0;
    u8 flags = 0;
    u16 window = 0, urgent = 0;
};

// One that has come. The data and the options lie in its buffer.
struct tcp_segment : tcp_header {
    const u8* data;
    u32 length;
    bool has_mss, has_scale;  // only with SYN
    u16 mss;
    u8 scale;
    bool has_timestamp;  // only without SYN, as the one option, behind two that do nothing
    u32 timestamp, echo;

    bool has(u8 flag) const { return flags & flag; }
};
bool tcp_parse(mbuf* datagram, tcp_segment* segment);  // false: it is not sound

// A buffer for a segment's data, with room for its headers in front; null: none is free.
mbuf* tcp_get_buffer();
void tcp_clear_buffer(mbuf* m);  // makes any other into one
// Puts the headers before the data, with the option if `mss` is not 0, and sends it. Returns as ip_output.
int tcp_send(mbuf* m, const tcp_header& header, u16 mss = 0);

}  // namespace mv

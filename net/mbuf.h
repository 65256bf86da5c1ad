// The buffers that all packets live in, from one pool. Any thread may take and free them; a function that is
// handed a packet owns it from then on. Before mbuf_init the pool is empty.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct ether_softc;
struct ifnet;

constexpr u32 MBUF_COUNT = 256, MBUF_DATA_SIZE = 2016;
constexpr u32 LINK_HEADER_RESERVE = 16;  // what the builder of a datagram leaves free in front of it

enum : u16 {
    M_PKTHDR = 4,          // received, or looped back: m_pktlen is valid
    M_MORE_FRAGMENTS = 8,  // of a fragment that waits for the others
    M_LAST_SEGMENT = 16,   // of a TCP segment that waits for earlier ones: it has the FIN
};

struct mbuf {
    mbuf* m_next;     // the same packet goes on there
    mbuf* m_nextpkt;  // the next one in a queue
    s32 m_len;        // bytes from m_data on
    u8* m_data;
    u16 m_offset;  // of a waiting fragment in its datagram
    u16 m_flags;
    u32 m_pktlen;  // of the whole chain
    ether_softc* m_rcv_softc;
    ifnet* mh_if;  // where it came in or goes out; null on its way to 127.0.0.1
    alignas(32) u8 m_area[MBUF_DATA_SIZE];
};

// Packets, first in first out. Its owner guards it.
class mbuf_queue {
  public:
    void push(mbuf* m);
    mbuf* pop();  // null: empty
    u32 count() const { return _count; }

  private:
    mbuf* _head = nullptr;
    mbuf* _last = nullptr;
    u32 _count = 0;
};

void mbuf_init();
void mbuf_sync();  // waits until nobody is taking or freeing
u32 mbuf_free_count();

mbuf* m_get(u32 spare = 0);  // an empty one, or null when only `spare` are left
// One with so many bytes behind the link header's reserve; null: none is free, or they don't fit.
mbuf* m_get_packet(u32 length);
void m_freem(mbuf* m);  // the whole chain, or nothing

inline u8* mtod(const mbuf* m) { return m->m_data; }
mbuf* dtom(const void* inside);
void m_adj(mbuf* m, s32 n);     // takes bytes off this one buffer: off its front, or with n < 0 off its end
u8* m_prepend(mbuf* m, u32 n);  // grows it at the front, where the room must be; returns the new m_data
void m_cat(mbuf* m, mbuf* n);
u32 m_count(const mbuf* m);                                        // buffers in the chain
void m_copydata(const mbuf* m, u32 offset, u32 length, void* to);  // no further than the chain goes
void m_dump(const char* label, const mbuf* m);

// The sum of RFC 1071, not complemented: 0xFFFF over what is sound.
u16 in_cksum(const void* data, u32 length);
// Fills the checksum field that lies at `field` within the data.
void in_cksum_store(u8* data, u32 length, u32 field);

}  // namespace mv

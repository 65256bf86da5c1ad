// One page of teletext, as far as its packets have come.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 WST_PACKET_BYTES = 42;
using WstPacket = u8[WST_PACKET_BYTES];  // it begins with its address: the row << 3 | the magazine

// A page id is magazine << 24 | tens << 20 | units << 16 | subcode. Magazine 8 is 0.
constexpr u32 wst_page_id(u32 page) { return (page & 0x7FF) << 16; }  // of 0x888, say
constexpr bool wst_same_page(u32 a, u32 b) { return a >> 16 == b >> 16; }
// Of the six nibbles that begin a header or make a link, without magazine and control bits.
constexpr u32 wst_page_id(const u8* n) {
    return u32(n[1] << 20 | n[0] << 16 | (n[5] & 3) << 12 | n[4] << 8 | (n[3] & 7) << 4 | n[2]);
}

// Returns the errors, see wst_codes.h.
u32 wst_decode_nibbles(const u8* bytes, u32 count, u8* nibbles);

struct WstPage {
    static constexpr u32 ROWS = 25, COLUMNS = 40, HEADER_NIBBLES = 8, LINKS = 6, NO_LINK = 0x80000000;

    u32 decodePacket(u32 address, const WstPacket& packet);  // returns the errors
    bool endsBefore(const WstPacket& packet) const;          // it is a header in its magazine
    bool isBoxed() const { return header[5] & 0xC; }         // a newsflash or subtitles: C5 or C6

    u8 pageCoding;
    u8 magazine;
    u8 header[HEADER_NIBBLES];  // units, tens, S1, S2 with C4, S3, S4 with C5 and C6, C7 to C10, C11 to C14
    u8 text[ROWS][COLUMNS];     // of 7 bits
    u32 links[LINKS];           // page ids
    u32 enhancements[16][13];   // the triplets of packets 26
    u8 nationalOptionShown, nationalOptionNext;  // as of the last row
    u8 nationalOption[2];                        // as of the last header
};

int resetPage(WstPage& page);  // text, links and coding; returns 0
u32 packHeaderPageId(const WstPage& page);

}  // namespace mv

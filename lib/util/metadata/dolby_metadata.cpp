/*
 * Unpacks two blocks of checksummed segments from a byte buffer into records, and can rewrite the
 * dialogue levels in place. Each block is found by its own sync pair; its header ends in the id of
 * the first segment, and from there stream_segment steps through the chain. Parsing copies a
 * segment's payload into a buffer of fixed size and reads bit fields from it by the tables of
 * places. Rewriting uses the same places and steps, then renews the checksum.
 */
#include "lib/util/metadata/dolby_metadata.h"

#include <cstring>

#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

// The position in this table is also the number of the block in DolbyMetadata.
constexpr u8 sync_pairs[2][2] = {{0xCF, 0xFC}, {0x3F, 0xF3}};
constexpr u32 HEADER = 8;  // the last byte is the id of the first segment
// One less than DolbyBlock has room for, and as many as dolby_metadata_set_dialnorm gets values.
constexpr u32 MAX_SEGMENTS = 11;

// Where a number lies in a payload: its first bit, counted from the top of byte 0, and its width.
struct place {
    u8 start, width;

    // For dialnorm_place, bits 23 to 27, this is (23 + 5 + 7) / 8 = 4 bytes; the short form needs
    // 3.
    constexpr u32 bytes() const { return (start + width + 7) / 8; }  // of the payload up to its end
};
constexpr place dialnorm_place = {23, 5}, short_dialnorm_place = {17, 5};

using P = DolbyProgram;
// Bits 47 to 76 have two meanings, depending on the form of the segment; a row says in which form
// it holds.
enum form : u8 { BOTH, XBSI, NO_XBSI };
constexpr struct {
    u16 P::*field;
    place at;
    form in;
} program_fields[] = {
    // clang-format off
    {&P::program,       {0, 5},         BOTH},
    {&P::bsmod,         {10, 3},        BOTH},
    {&P::acmod,         {13, 3},        BOTH},
    {&P::cmixlev,       {16, 2},        BOTH},
    {&P::surmixlev,     {18, 2},        BOTH},
    {&P::dsurmod,       {20, 2},        BOTH},
    {&P::lfeon,         {22, 1},        BOTH},
    {&P::dialnorm,      dialnorm_place, BOTH},
    {&P::langcode,      {28, 1},        BOTH},
    {&P::langcod,       {29, 8},        BOTH},
    {&P::audprodie,     {37, 1},        BOTH},
    {&P::mixlevel,      {38, 5},        BOTH},
    {&P::roomtyp,       {43, 2},        BOTH},
    {&P::cprtb,         {45, 1},        BOTH},
    {&P::origbs,        {46, 1},        BOTH},
    {&P::xbsi1e,        {47, 1},        XBSI},
    {&P::dmixmod,       {48, 2},        XBSI},
    {&P::ltrtcmixlev,   {50, 3},        XBSI},
    {&P::ltrtsurmixlev, {53, 3},        XBSI},
    {&P::lorocmixlev,   {56, 3},        XBSI},
    {&P::lorosurmixlev, {59, 3},        XBSI},
    {&P::xbsi2e,        {62, 1},        XBSI},
    {&P::dsurexmod,     {63, 2},        XBSI},
    {&P::dheadphonmod,  {65, 2},        XBSI},
    {&P::adconvtyp,     {67, 1},        XBSI},
    {&P::timecod1e,     {47, 1},        NO_XBSI},
    {&P::timecod1,      {48, 14},       NO_XBSI},
    {&P::timecod2e,     {62, 1},        NO_XBSI},
    {&P::timecod2,      {63, 14},       NO_XBSI},
    {&P::hpfon,         {77, 1},        BOTH},
    {&P::bwlpfon,       {78, 1},        BOTH},
    {&P::lfelpfon,      {79, 1},        BOTH},
    {&P::sur90on,       {80, 1},        BOTH},
    {&P::suratton,      {81, 1},        BOTH},
    {&P::rfpremphon,    {82, 1},        BOTH},
    {&P::compre,        {83, 1},        BOTH},
    {&P::compr,         {84, 8},        BOTH},
    {&P::dynrnge,       {92, 1},        BOTH},
    {&P::dynrng1,       {93, 8},        BOTH},
    {&P::dynrng2,       {101, 8},       BOTH},
    {&P::dynrng3,       {109, 8},       BOTH},
    {&P::dynrng4,       {117, 8},       BOTH},
    // clang-format on
};
// The position is the index in the output, so dialnorm has to stay at 4. The last field ends at
// bit 62, within the 8 bytes that callers must provide.
constexpr place short_fields[12] = {
    {0, 5},  {10, 3}, {13, 3}, {16, 1}, short_dialnorm_place, {22, 1}, {23, 8}, {30, 1},
    {31, 8}, {39, 8}, {47, 8}, {55, 8},
};

// Takes the highest bit first and may cross bytes: {6, 4} on 0x02 0x80 collects 1, 0, 1, 0 and
// gives 10. The width may be at most 32.
u32 read(const u8* payload, place at) {
    u32 value = 0;
    for (u32 bit = at.start; bit < u32(at.start + at.width); ++bit) {
        value = value << 1 | (payload[bit / 8] >> (7 - bit % 8) & 1);
    }
    return value;
}

// Goes backwards from the last bit, which takes the lowest bit of the value; bits of the value
// above the width are never reached.
void write(u8* payload, place at, u32 value) {
    for (u32 bit = at.start + at.width; bit-- > at.start; value >>= 1)
        set_field(payload[bit / 8], 7 - bit % 8, 1, u8(value));
}

// A segment of the stream: id, size n, n bytes of payload, checksum.
template <class Byte>
struct stream_segment {
    Byte* start;

    u8 id() const { return start[0]; }
    u8 size() const { return start[1]; }
    Byte* payload() const { return start + 2; }
    Byte& checksum() const { return payload()[size()]; }
    stream_segment next() const { return {payload() + size() + 1}; }

    // Whether there is one and all of it lies before `end`.
    bool exists(const u8* end) const { return end - start > 2 && id() && end - payload() > size(); }
    // Size, payload and checksum add up to 0 modulo 256; the id isn't covered. Size 2 with payload
    // 0x10 0x20 sums to 0x32, so the checksum is 0xCE.
    u8 right_checksum() const {
        u32 sum = size();
        for (u32 i = 0; i < size(); ++i) sum += payload()[i];
        return u8(-sum);
    }
    bool valid() const { return checksum() == right_checksum(); }
};

// The block's header; null when it isn't there or not all of it.
template <class Byte>
Byte* find_header(Byte* buffer, u32 length, const u8 (&sync)[2]) {
    // Written as i + 1 < length so that a length of 0 doesn't wrap. The first pair decides: with
    // fewer than 8 bytes behind it, the search doesn't go on.
    for (u32 i = 0; i + 1 < length; ++i) {
        if (buffer[i] == sync[0] && buffer[i + 1] == sync[1]) {
            return length - (i + 2) >= HEADER ? buffer + i + 2 : nullptr;
        }
    }
    return nullptr;
}

void unpack(stream_segment<const u8> from, DolbySegment* to) {
    // The full 16 bytes also let the readers below take any field without a look at the size.
    u8 payload[16] = {};  // what a short segment lacks counts as 0
    memcpy(payload, from.payload(), min<u32>(from.size(), sizeof payload));
    switch (from.id()) {
        case 1:
            to->config.timeCode1 = read(payload, {22, 32});
            // Segment 1 begins with the same two fields as segment 2, so it goes on there.
            to->config.timeCode2 = read(payload, {54, 32});
            [[fallthrough]];
        case 2:
            to->config.programConfig = u16(read(payload, {0, 6}));
            to->config.frameRateCode = u16(read(payload, {6, 4}));
            break;
        case 3:
        case 5:
            dolby_metadata_parse_segment(payload, from.id() == 3, &to->program);
            break;
        case 4:
        case 6:
            dolby_metadata_parse_short(payload, to->short_program);
            break;
    }
}

void parse_block(const u8* header, const u8* end, DolbyBlock* block) {
    // Without a header these zeros are all that is written; the other members keep their old
    // contents.
    block->version = block->segmentCount = 0;
    if (!header) return;
    block->version = read(header, {0, 4});
    block->headerA = read(header, {4, 8});
    block->headerB = read(header, {12, 16});
    block->headerC = read(header, {28, 16});

    stream_segment<const u8> from = {header + HEADER - 1};
    DolbySegment* to = block->segments;
    to->id = from.id();
    while (from.exists(end)) {
        to->size = from.size();
        // A segment with a wrong checksum still takes its place in the list, with id and size.
        if (from.valid()) unpack(from, to);
        if (++block->segmentCount == MAX_SEGMENTS) {
            kprintf("WARNING exceeded max number of dolby metadata segments (%u)\n", MAX_SEGMENTS + 1);
            return;
        }
        from = from.next();
        // When the chain ends exactly at the buffer's end, there is no further id byte to read.
        if (from.start == end) return;
        (++to)->id = from.id();
    }
}

}  // namespace

void dolby_metadata_parse(const u8* buffer, u32 length, DolbyMetadata* output) {
    for (u32 k = 0; k < 2; ++k) {
        parse_block(find_header(buffer, length, sync_pairs[k]), buffer + length, &output->blocks[k]);
    }
}

void dolby_metadata_parse_segment(const u8 payload[16], bool xbsi, DolbyProgram* fields) {
    fields->xbsi = xbsi;
    for (const auto& row : program_fields) {
        // Rows of the other form are skipped, and their fields stay as they were.
        if (row.in != (xbsi ? NO_XBSI : XBSI)) fields->*row.field = u16(read(payload, row.at));
    }
}

void dolby_metadata_parse_short(const u8 payload[8], u16 fields[12]) {
    for (u32 i = 0; i < 12; ++i) fields[i] = u16(read(payload, short_fields[i]));
}

void dolby_metadata_set_dialnorm(u8* buffer, u32 length, const u8 values[11]) {
    for (const auto& sync : sync_pairs) {
        u8* header = find_header(buffer, length, sync);
        if (!header) continue;
        // Counted anew for each block, so both blocks take their levels from values[0] on.
        u32 programs = 0;
        for (stream_segment<u8> s = {header + HEADER - 1}; s.exists(buffer + length); s = s.next()) {
            if (s.id() < 3 || s.id() > 6) continue;
            if (programs == MAX_SEGMENTS) break;
            // The value is used up before the checks below, so a segment that is skipped doesn't
            // shift the values of those behind it.
            const u8 value = values[programs++];
            // Of the ids 3 to 6, the odd ones have the long form.
            const place at = s.id() & 1 ? dialnorm_place : short_dialnorm_place;
            // A new checksum would make a damaged segment look valid, so such a one is left alone.
            // In one that is too short, the write would hit the checksum or the bytes behind it.
            if (!value || !s.valid() || s.size() < at.bytes()) continue;
            write(s.payload(), at, value);
            s.checksum() = s.right_checksum();
        }
    }
}

}  // namespace mv

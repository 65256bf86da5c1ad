/*
 * Holds the last codes of one input and decides how long they count. Stores place each code by the
 * index or line that its packet names and note the time, apart from AMOL, whose blocks are stamped
 * separately. A poll drops what is too old and hands over, once, what has arrived since the
 * previous poll. The status packet then gets copies of what is enabled and whose source is still
 * alive.
 */
#include "libvisin/nielsen/nielsen_data.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <utility>

namespace mv::visin {
namespace {

constexpr u32 BLOCK_A = 0, LAST_OF_BLOCK_B = 3;
constexpr u32 SUB_RECORDS = 4, SUB_RECORD_WORDS = 4;  // in a record of block B
constexpr u8 NO_BLOCK = 0xFF, NO_MARKER = 16;
constexpr s32 NO_CODE = -1;

// Past all records for a line that has none.
u32 record_index(const NielsenAmolRecord& record) {
    // The order here is the order of the records in both blocks. The last pair gives 4, which is
    // outside block A with its four records but inside block B with five; an unknown pair gives 5
    // and fits neither.
    static constexpr struct { u8 kind, subKind; } lines[] = {{20, 0}, {20, 1}, {22, 0}, {22, 1}, {21, 1}};
    u32 n = 0;
    while (n < std::size(lines) && (lines[n].kind != record.kind || lines[n].subKind != record.subKind)) ++n;
    return n;
}

u8& marker_of(amol_a_status_t& record) { return record.bytes[1]; }
u8& marker_of(amol_b_status_t& record) { return record.bytes[1]; }

}  // namespace

void NielsenData::disable() {
    _audioEnabled = _videoEnabled = false;
    // With the stamp at 0 the source counts as late at the next poll, once the uptime is above the
    // limit.
    _naesSource.stamp = 0;
    clearNaes();
    clearAmol();
}

// ---- Codes in the sound

template <u32 N>
bool NielsenData::Codes<N>::store(u32 index, const NielsenCodeEntry& entry, u32 now) {
    // The index comes from the packet. A bad one is refused before anything changes, so it doesn't
    // renew the stamp either.
    if (index >= N) return false;
    entries[index] = entry;
    stamp = now;
    return seen = true;
}

template <u32 N>
u8 NielsenData::Codes<N>::next() {
    // Gives the present position and steps on, for three entries 0, 1, 2, 0. Clearing the codes
    // starts again at 0.
    return u8(std::exchange(shown, (shown + 1) % N));
}

bool NielsenData::storeNaes(const NielsenCodeEntry& entry, u32 now) {
    return _naes.store(entry.indexA, entry, now);
}
bool NielsenData::storeWatermark(const NielsenCodeEntry& entry, u32 now) {
    // Watermarks are placed by their second index; the first goes into the status packet as the
    // type.
    return _watermark.store(entry.indexB, entry, now);
}

// ---- Codes in the picture

amol_a_status_t* NielsenData::placeInBlockA(const NielsenAmolRecord& record) {
    const u32 n = record_index(record);
    return record.block == BLOCK_A && n < std::size(_blockA) ? &_blockA[n] : nullptr;
}

amol_b_status_t* NielsenData::placeInBlockB(const NielsenAmolRecord& record) {
    const u32 n = record_index(record);
    const bool inBlockB = record.block != BLOCK_A && record.block <= LAST_OF_BLOCK_B;
    return inBlockB && n < std::size(_blockB) ? &_blockB[n] : nullptr;
}

void NielsenData::stampAmol(u32 block, u32 now) {
    // A new Source also drops the stale mark. Blocks 1 to 3 share one stamp, and a higher number
    // changes nothing.
    if (block <= LAST_OF_BLOCK_B) (block == BLOCK_A ? _blockASource : _blockBSource) = {.stamp = now};
}

bool NielsenData::storeAmol(const NielsenAmolRecord& r) {
    if (amol_a_status_t* a = placeInBlockA(r)) {
        *a = {{r.kind, r.subKind, r.subIndex, r.block},
              {r.code, r.time, r.word4},
              {r.half36, r.half38},
              {r.byte3, r.marker}};
        return _amolSeen = true;
    }
    amol_b_status_t* b = placeInBlockB(r);
    // A record of block B arrives in four parts, counted from 1. The check keeps the copy below
    // within the 16 data words.
    if (!b || r.subIndex < 1 || r.subIndex > SUB_RECORDS) return false;
    // Kind 20, subkind 1, part 2 of block 1 give 0x14010201. Header, code and time are those of
    // the latest part, while the data of the other parts stays.
    b->header = u32(r.kind) << 24 | r.subKind << 16 | r.subIndex << 8 | r.block;
    b->code = s32(r.code);
    b->time = r.time;
    b->bytes[0] = r.byte3;
    marker_of(*b) = r.marker;
    // Part 3 starts at word 8.
    memcpy(&b->data[(r.subIndex - 1) * SUB_RECORD_WORDS], r.subRecord, sizeof r.subRecord);
    return _amolSeen = true;
}

bool NielsenData::setAmolMarker(const NielsenAmolRecord& record) {
    amol_a_status_t* a = placeInBlockA(record);
    amol_b_status_t* b = placeInBlockB(record);
    // The block number decides, so at most one of the two places exists.
    if (a || b) (a ? marker_of(*a) : marker_of(*b)) = record.marker;
    return a || b;
}

void NielsenData::syncAmol(const NielsenSyncRecord& sync) {
    for (u32 n = 0; n < std::size(_blockB); ++n) {
        auto& data = _blockB[n].data;
        // Zeroes the parts beyond the number that the sender reports: 2 keeps words 0 to 7 and
        // clears 8 to 15. From 4 on there is nothing to clear, and the start would lie at or past
        // the end.
        if (sync.subRecords[n] < SUB_RECORDS)
            std::fill(data + sync.subRecords[n] * SUB_RECORD_WORDS, std::end(data), 0);
    }
}

void NielsenData::clearBlockA() {
    for (amol_a_status_t& record : _blockA) {
        record = {};
        // Stored records have block 0 here, so 0xFF can't be taken for one.
        record.header[3] = NO_BLOCK;
        marker_of(record) = NO_MARKER;
    }
}

void NielsenData::clearBlockB() {
    for (amol_b_status_t& record : _blockB) {
        record = {};
        record.code = NO_CODE;
        marker_of(record) = NO_MARKER;
    }
}

// The constructor relies on this for the first values of both blocks and of the seen flag, which
// have no initialisers.
void NielsenData::clearAmol() {
    clearBlockA();
    clearBlockB();
    _amolSeen = false;
}

// ---- For the faults and the status packet

// A stamp may be younger than `now`: the collector reads the clock before it has the lock.
static bool is_late(u32 now, u32 stamp, u32 limit) { return now > stamp && now - stamp > limit; }

// The limit itself is still in time: at 100 with a limit of 30, a stamp of 70 passes and 69 is
// late. The stale mark stays until a new stamp replaces the Source.
bool NielsenData::Source::timesOut(u32 now, u32 limit) {
    const bool late = is_late(now, stamp, limit);
    stale |= late;
    return late;
}

NielsenData::Poll NielsenData::poll(u32 now, const Limits& limits) {
    // Dropping comes before the result is built, because it also resets the seen flag: a NAES code
    // or watermark that is already too old is not reported as new.
    if (_naesSource.timesOut(now, limits.naesSource) || is_late(now, _naes.stamp, limits.naesCode))
        clearNaes();
    if (_blockASource.timesOut(now, limits.amolSource)) clearBlockA();
    if (_blockBSource.timesOut(now, limits.amolSource)) clearBlockB();
    if (is_late(now, _watermark.stamp, limits.watermark)) clearWatermark();
    // AMOL is stale only when both blocks are. The exchanges consume the flags, so a second caller
    // would miss what the first one took.
    return {.naesStale = _naesSource.stale,
            .amolStale = _blockASource.stale && _blockBSource.stale,
            .naesSeen = std::exchange(_naes.seen, false),
            .amolSeen = std::exchange(_amolSeen, false),
            .watermarkSeen = std::exchange(_watermark.seen, false),
            .mismatches = std::exchange(_mismatches, {})};
}

void NielsenData::updateStatusPkt(input_status_t& pkt) {
    // The packet arrives zeroed, so a block that isn't shown needs only its marks for no code.
    pkt.amolAValid = _videoEnabled && !_blockASource.stale;
    pkt.amolBValid = _videoEnabled && !_blockBSource.stale;
    if (pkt.amolAValid)
        memcpy(pkt.amolA, _blockA, sizeof pkt.amolA);
    else
        for (amol_a_status_t& record : pkt.amolA) record.header[3] = NO_BLOCK;
    if (pkt.amolBValid)
        memcpy(pkt.amolB, _blockB, sizeof pkt.amolB);
    else
        for (amol_b_status_t& record : pkt.amolB) record.code = NO_CODE;

    // Both positions move on with each packet, even while the audio codes are disabled.
    const u8 a = _naes.next(), b = _watermark.next();
    if (!_audioEnabled) return;
    const NielsenCodeEntry &naes = _naes.entries[a], &mark = _watermark.entries[b];
    if (!_naesSource.stale) pkt.naes = {naes.value, s16(naes.code), true, a};
    pkt.watermark = {mark.value, s16(mark.code), true, b, mark.indexA};
}

}  // namespace mv::visin

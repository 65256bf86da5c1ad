/*
 * Keeps recently used sectors in 64 entries so that repeated reads need not go to the card. An
 * entry in use is in two lists at once: a hash chain that finds it by block number, and an order
 * of use that tells which one to give up next. A read searches the chain, fetches on a miss and
 * copies from the entry; a write goes to the card first and then updates only blocks already held.
 * cache_init must run before all else, since zeroed chain heads would name entry 0.
 */
#include "fs/ata/local_bus/block_cache.h"

#include <assert.h>

#include <algorithm>
#include <cstring>

namespace mv::local_ata {

constexpr u16 BLOCKS = 64, HEAD = BLOCKS, TAIL = BLOCKS + 1, INVALID_ENTRY = 0xFFFF;
constexpr u32 BUCKETS = 128, HOLDS_BLOCK = 1;

struct cache_tag {
    u16 lru_prev = INVALID_ENTRY, lru_next = INVALID_ENTRY;  // from HEAD, the next to go, to TAIL
    u16 hash_next = INVALID_ENTRY;
    u32 block = 0;
    u32 flags = 0;
};

static cache_tag tag[BLOCKS + 2];
static u16 hash_heads[BUCKETS];
static u8 data[BLOCKS][SECTOR_BYTES];
static u16 hand;  // the last of the entries after HEAD that were read with keep_old
static struct { u32 cache_reads, physical_reads, writes; } statistics;

// ---- The order of use

static void lru_insert(u16 k, u16 after) {
    assert(tag[k].lru_prev == INVALID_ENTRY);
    assert(tag[k].lru_next == INVALID_ENTRY);
    // HEAD and TAIL are entries of the same array, so an empty list needs no special case. `after`
    // may be HEAD but not TAIL, which has no next.
    const u16 before = tag[after].lru_next;
    tag[k].lru_prev = after;
    tag[k].lru_next = before;
    tag[after].lru_next = tag[before].lru_prev = k;
}

static void lru_remove(u16 k) {
    assert(tag[k].lru_prev != INVALID_ENTRY);
    assert(tag[k].lru_next != INVALID_ENTRY);
    // Steps back while the links are still intact, and reaches HEAD when no such entry is left.
    if (hand == k) hand = tag[k].lru_prev;
    tag[tag[k].lru_prev].lru_next = tag[k].lru_next;
    tag[tag[k].lru_next].lru_prev = tag[k].lru_prev;
    tag[k].lru_prev = tag[k].lru_next = INVALID_ENTRY;
}

static u16 lru_remhead() {
    const u16 k = tag[HEAD].lru_next;
    assert(k != TAIL);
    lru_remove(k);
    return k;
}

// The removal must come first: if k is the newest entry, TAIL's neighbour would otherwise be k
// itself.
static void lru_renew(u16 k) {
    lru_remove(k);
    lru_insert(k, tag[TAIL].lru_prev);
}

// ---- Finding a block

// The link of its chain that holds the block's entry, or the chain's end.
static u16& link_to(u32 block) {
    // Blocks 5 and 133 share chain 5. Returning the link by reference lets release() unlink an
    // entry by assignment, at the head or further down.
    u16* link = &hash_heads[block % BUCKETS];
    while (*link != INVALID_ENTRY && tag[*link].block != block) link = &tag[*link].hash_next;
    return *link;
}

static void release(u16 k) {  // an entry that has left the order of use
    if (u16& link = link_to(tag[k].block); link == k)
        link = tag[k].hash_next;
    else
        say(ERRORS, "block %u not found in hash chain (tag %u)\n", tag[k].block, k);
    tag[k] = {};
}

static u16 free_entry() {
    for (u16 k = 0; k < BLOCKS; ++k)
        if (!(tag[k].flags & HOLDS_BLOCK)) return k;
    const u16 k = lru_remhead();
    release(k);
    return k;
}

static int fetch(const ata_device* dev, u32 block, bool keep_old) {
    const u16 k = free_entry();
    ++statistics.physical_reads;
    if (const int result = ata_read(dev, block, data[k], 1)) return result;
    u16& head = hash_heads[block % BUCKETS];
    // Tagged only after a successful read. Until then the entry is in neither list and counts as
    // free, so a failure needs no undoing.
    tag[k] = {.hash_next = head, .block = block, .flags = HOLDS_BLOCK};
    head = k;
    // With a and b in the list, fetching x and then y with keep_old gives x, y, a, b and leaves
    // hand at y.
    lru_insert(k, keep_old ? hand : tag[TAIL].lru_prev);
    if (keep_old) hand = k;
    return 0;
}

// ---- For its user

void cache_init() {
    std::ranges::fill(hash_heads, INVALID_ENTRY);
    std::ranges::fill(tag, cache_tag{});
    tag[HEAD].lru_next = TAIL;
    tag[TAIL].lru_prev = hand = HEAD;
    statistics = {};
    read_timing = insl_timing = {};
}

int cache_read(const ata_device* dev, u32 block, void* buffer, u32 count, bool keep_old) {
    for (u8* to = static_cast<u8*>(buffer); count; --count, ++block, to += SECTOR_BYTES) {
        // A hit moves to the recent end even with keep_old.
        if (const u16 k = link_to(block); k != INVALID_ENTRY)
            lru_renew(k);
        else if (const int result = fetch(dev, block, keep_old))
            return result;
        std::memcpy(to, data[link_to(block)], SECTOR_BYTES);
        ++statistics.cache_reads;
    }
    return 0;
}

int cache_write(const ata_device* dev, u32 block, const void* buffer, u32 count) {
    // Counts calls, not sectors.
    ++statistics.writes;
    const int result = ata_write(dev, block, buffer, count);
    for (u32 i = 0; i < count; ++i) {
        const u16 k = link_to(block + i);
        if (k == INVALID_ENTRY) continue;
        if (result) {  // the card may have the old bytes or the new
            lru_remove(k);
            release(k);
        } else {
            std::memcpy(data[k], static_cast<const u8*>(buffer) + i * SECTOR_BYTES, SECTOR_BYTES);
            lru_renew(k);
        }
    }
    return result;
}

void cache_statistics() {
    report_read_timing();
    say(ERRORS, "%u cache reads, %u physical reads, %u writes\n", statistics.cache_reads,
        statistics.physical_reads, statistics.writes);
}

}  // namespace mv::local_ata

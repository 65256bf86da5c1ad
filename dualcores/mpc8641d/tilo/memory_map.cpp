/*
 * Holds the memory segments that the monitor's device tree reports and a list of the regions in
 * use, linked through their users' own records. Claiming checks a given range, while allocating
 * takes the first gap that fits. Both look up the neighbour with place_of and insert with link_in,
 * which keeps the list sorted and without overlaps. memory_map_init has to run first, as it
 * empties the list and fills in the segments.
 */
#include "dualcores/mpc8641d/tilo/memory_map.h"

#include <cstring>
#include <span>

#include "dualcores/mpc8641d/tilo/monitor.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "zyk/kernel.h"

namespace tilo {

MemoryMap memory_map;

static std::span<space_t> segments() { return {memory_map.segments, memory_map.segment_count}; }
// The first address past the segment, cut at 4 GiB because a region holds 32-bit addresses.
static u64 limit_of(const space_t& segment) { return min(space_end(&segment) + 1, u64(1) << 32); }

static void add_segments(u32 node) {
    char type[64 + 1] = "";
    // Reads at most 64 of the 65 bytes, so the text ends in a NUL whatever the property holds.
    if (monitor_getprop_buf(node, "device_type", type, 64) <= 0 || std::strcmp(type, "memory")) return;
    const int length = monitor_getproplen(node, "reg");
    // Each entry is a 32-bit address and a 32-bit size, so 16 bytes give two segments. A negative
    // length or an incomplete last entry adds none.
    for (int at = 0; at + 8 <= length && memory_map.segment_count < MemoryMap::MAX_SEGMENTS; at += 8) {
        u8 cells[8] = {};
        monitor_getprop(node, "reg", u32(at), cells, sizeof cells);
        space_reserve(&memory_map.segments[memory_map.segment_count++], "main", load_be32(cells),
                      load_be32(cells + 4), &memory_map.root);
    }
}

void memory_map_init() {
    MemoryMap& map = memory_map = {};
    map.root = {.name = "root", .base = 0, .size = u64(1) << 36};
    space_set_root(&map.root);
    if (const u32 root = monitor_finddevice("/")) {
        for (u32 node = monitor_child(root); node; node = monitor_peer(node)) add_segments(node);
        // Static, because the list keeps pointing to this record after the return.
        static mem_region loader;
        loader = {nullptr, LOADER_BASE, LOADER_END};
        mem_claim(&loader);
    }
    space_reserve(&map.immr, "immr", 0xE0000000, 0x100000, &map.root);
    space_reserve(&map.lbc, "lbc", 0xE0100000, 0x1FF00000, &map.root);
    // Prepared before boot and cpld are reserved inside it. It reaches from the end of immr to 4
    // GiB.
    space_init(&map.lbc);
    space_reserve(&map.boot, "boot", 0xF0000000, 0x10000000, &map.lbc);
    space_reserve(&map.cpld, "cpld", 0xE0100000, 0x8000, &map.lbc);
    space_dump_all();
}

static bool holds_environment(u32 start, u32 end) {
    if (!boot_envp) return false;
    char** last = boot_envp;
    while (*last) ++last;
    // The closing null pointer counts as part of the array.
    return start < u64(to_address(last)) + sizeof *last && end >= to_address(boot_envp);
}

bool mem_holds_loader(u32 start, u32 end) {
    return (start <= LOADER_END && end >= LOADER_BASE) || holds_environment(start, end);
}

static int failed(const char* message) {
    puts(message);
    return -1;
}

static void print_region(const char* deed, const mem_region* region) {
    kprintf("%-5s %08x TO %08x (%u BYTES)\n", deed, region->start, region->end, region->bytes());
}

// The link to the first claimed region that does not end below an address.
static mem_region** place_of(u64 address) {
    // Returning the link instead of the record lets link_in insert at the head, in the middle and
    // at the end alike.
    mem_region** place = &memory_map.claimed;
    while (*place && (*place)->end < address) place = &(*place)->next;
    return place;
}

static int link_in(mem_region* region, const char* deed) {
    mem_region** place = place_of(region->start);
    region->next = *place;
    *place = region;
    print_region(deed, region);
    return 0;
}

int mem_claim(mem_region* region) {
    bool inside = false;
    // The region has to fit into a single segment; two that adjoin are not joined.
    for (const space_t& segment : segments())
        inside |= segment.base <= region->start && region->end < limit_of(segment);
    if (!inside || region->end < region->start) return failed("CLAIM FAILED: NOT IN A VALID MEMORY SEGMENT");
    // As the list is sorted, this neighbour is the only one to test. With 0x1000 to 0x1FFF
    // claimed, a region from 0x1800 to 0x2800 finds it and is refused.
    const mem_region* next = *place_of(region->start);
    if ((next && region->end >= next->start) || holds_environment(region->start, region->end))
        return failed("CLAIM FAILED: MEMORY ALREADY CLAIMED");
    return link_in(region, "CLAIM");
}

// The alignment must be a power of two, since align_up works with a mask.
int mem_alloc(mem_region* region, u32 size, u32 alignment) {
    for (const space_t& segment : segments()) {
        u64 start = align_up(segment.base, alignment);
        // Hops over each region in the way. If one ends at 0x0E135A37, the next try with alignment
        // 16 is 0x0E135A40. The sums have 64 bits and cannot wrap at 4 GiB.
        for (const mem_region* next; (next = *place_of(start)) && next->start < start + size;)
            start = align_up(u64(next->end) + 1, alignment);
        // A size of 0 is refused, as its last byte would lie before its first.
        if (!size || start + size > limit_of(segment)) continue;
        region->start = u32(start);
        region->end = u32(start + size - 1);
        return link_in(region, "ALLOC");
    }
    return failed("ALLOC FAILED: NO SPACE AVAILABLE");
}

void mem_release(mem_region* region) {
    // Looks for the record itself, not its addresses, so a copy of it cannot be released.
    mem_region** place = &memory_map.claimed;
    while (*place && *place != region) place = &(*place)->next;
    if (!*place) return void(puts("FREE FAILED: REGION NOT IN ALLOCATED LIST"));
    *place = region->next;
    region->next = reinterpret_cast<mem_region*>(uintptr_t(0xFFFFFFFF));
    print_region("FREE", region);
}

}  // namespace tilo

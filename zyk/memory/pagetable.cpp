/*
 * Maintains the PowerPC hashed page table. A page, known by VSID and offset, may have its entry in
 * the eight slots of its primary group or in those of the secondary one, whose number is the
 * complement. pte_insert takes a free slot or evicts an entry; removal goes through the hash, or
 * scans the table when just the physical address is known. Both end in invalidate, which reports
 * the entry to the segment's callback.
 */
#include "zyk/memory/pagetable.h"

#include "board/door.h"
#include "zyk/kprintf.h"
#include "zyk/memory/pmem.h"

namespace mv {

struct pte_group {
    pte entries[8];
};
static pte_group* table;
static u32 hash_mask;  // number of groups - 1
static bool in_use;    // an entry was written since the table was cleared

static struct {
    u32 vsid;
    void* argument;
    pte_callback callback;
} segment_table[16];
static u32 last_vsid;

void page_table_init(u32 address, u32 bytes) {
    // 64 KB give mask 0 and 1024 groups; 4 MB give 0x3F and 65536. SDR1 holds address and mask in
    // one word, so the address must be a multiple of the size.
    const u32 htabmask = (bytes - 1) >> 16;
    table = to_pointer<pte_group>(address);
    hash_mask = htabmask << 10 | 0x3FF;
    cache_zero(table, bytes);
    in_use = false;
    spr_write(SPR_SDR1, address | htabmask);
}

u32 vsid_install(u32 segment, pte_callback callback, void* argument) {
    segment_table[segment] = {++last_vsid, argument, callback};
    return last_vsid;
}

static u32 vsid_of(const pte& e) { return e.first >> 7 & 0xFFFFFF; }
// The vsid may be a whole segment register and the offset a full address: the masks here and in
// primary_group drop the upper bits. VSID 5 and offset 0x403000 give 0x281 beside PTE_VALID, and
// group 0x406 in a 4 MB table.
static u32 first_word(u32 vsid, u32 offset) {
    return PTE_VALID | (vsid & 0xFFFFFF) << 7 | (offset >> 22 & 0x3F);
}
static u32 primary_group(u32 vsid, u32 offset) { return ((offset >> 12 & 0xFFFF) ^ vsid) & hash_mask; }

// The page number, and above its low 32 bits one bit in X and three in XPN.
static u32 physical_bits(u64 physical) {
    const u32 high = physical >> 32;
    // For 0x380001000, high is 3: its lowest bit becomes 4 and the next one 0x200, together
    // 0x80001204.
    return page_down(u32(physical)) | (high & 1) << 2 | (high & 0xE) << 8;
}

// The offset of an entry's page: the entry holds its top six bits, the hash gives the others back.
static u32 offset_of(const pte* e) {
    const u32 group = (e - table->entries) / 8;
    // Ten bits of the hash are enough, as they join the entry's six. Group 0x406 with VSID 5 and
    // top bits 1 gives 0x403000 again.
    const u32 hash = e->first & PTE_SECONDARY ? group ^ hash_mask : group;
    return (e->first & 0x3F) << 22 | ((hash ^ vsid_of(*e)) & 0x3FF) << 12;
}

static void invalidate(pte* e) {
    // Read before the word is cleared. The sync has to precede the tlbie, or the old entry could
    // get into the TLB again. The callback still finds the second word, with its referenced and
    // changed bits.
    const u32 vsid = vsid_of(*e), offset = offset_of(e);
    e->first = 0;
    sync();
    tlbie(offset);
    eieio();
    for (const auto& s : segment_table)
        if (s.callback && s.vsid == vsid) s.callback(s.argument, e);
}

// The valid bit comes last, so that the processor never sees half an entry.
static void write_entry(pte* e, u32 first, u32 second) {
    in_use = true;
    e->second = second;
    sync();
    e->first = first;
}

static bool write_free_entry(pte_group& group, u32 first, u32 second) {
    for (pte& e : group.entries) {
        if (e.first & PTE_VALID) continue;
        write_entry(&e, first, second);
        return true;
    }
    return false;
}

void pte_insert(u32 vsid, u32 offset, u64 physical, u32 flags) {
    const u32 group = primary_group(vsid, offset), first = first_word(vsid, offset);
    const u32 second = physical_bits(physical) | flags;
    if (write_free_entry(table[group], first, second)) return;
    if (write_free_entry(table[group ^ hash_mask], first | PTE_SECONDARY, second)) return;
    // Both groups are full, so the time base picks one of the eight primary slots. The evicted
    // page faults in again at its next use.
    pte* victim = &table[group].entries[spr_read(SPR_TBL) & 7];
    invalidate(victim);
    write_entry(victim, first, second);
}

template <class F>
static void for_entries_of(u32 vsid, u32 offset, F action) {
    if (!in_use) return;  // a search would only touch its memory for the first time
    const u32 group = primary_group(vsid, offset), first = first_word(vsid, offset);
    for (pte& e : table[group].entries)
        if (e.first == first) action(&e);
    for (pte& e : table[group ^ hash_mask].entries)
        if (e.first == (first | PTE_SECONDARY)) action(&e);
}

void pte_remove(u32 vsid, u32 offset, u64 physical) {
    for_entries_of(vsid, offset, [=](pte* e) {
        // An entry that leads to another physical page stays.
        if ((e->second & PTE_PHYSICAL) == physical_bits(physical)) invalidate(e);
    });
}

void pte_remove_address(u32 address) {
    for_entries_of(segment_table[address >> 28].vsid, address, invalidate);
}

void pte_remove_physical(u64 physical) {
    // The hash knows nothing of physical addresses, so each slot is looked at: 524288 in a 4 MB
    // table.
    for (u32 group = 0; group <= hash_mask; ++group)
        for (pte& e : table[group].entries)
            if (e.first & PTE_VALID && (e.second & PTE_PHYSICAL) == physical_bits(physical)) invalidate(&e);
}

void pte_clear_used(u32 vsid, u32 offset) {
    for_entries_of(vsid, offset, [=](pte* e) {
        // The entry stays valid and no callback runs; dropping the TLB's copy makes the processor
        // record the next use anew.
        e->second &= ~(PTE_REFERENCED | PTE_CHANGED);
        sync();
        tlbie(offset);
        eieio();
    });
}

static void dump_entry(u32 group, u32 slot, const pte& e) {
    auto first = [&](u32 bit, char letter) { return e.first & bit ? letter : '-'; };
    auto second = [&](u32 bit, char letter) { return e.second & bit ? letter : '-'; };
    // The last two digits are the protection bits: 10 for MM_READ_WRITE, 11 for MM_READ_ONLY.
    kprintf("%05x.%x %08x %08x %c %c %c%c%c%c %c %c %c%c\n", group, slot, e.first, e.second,  //
            first(PTE_VALID, 'V'), first(PTE_SECONDARY, 'H'), second(PTE_REFERENCED, 'R'),
            second(PTE_CHANGED, 'C'), second(0x40, 'W'), second(0x20, 'I'), second(0x10, 'M'), second(8, 'G'),
            e.second & 2 ? '1' : '0', e.second & 1 ? '1' : '0');
}

void page_table_dump() {
    kprintf("page table:\n");
    for (u32 group = 0; group <= hash_mask; ++group) {
        if (group % 256 == 0) kprintf("%05x\n", group);
        for (u32 slot = 0; slot < 8; ++slot)
            if (table[group].entries[slot].first & PTE_VALID)
                dump_entry(group, slot, table[group].entries[slot]);
    }
}

}  // namespace mv

// Address translation through the firmware's page table, with a small cache in front, and the device accesses
// that go through it.
#include <cstring>

#include "board/bus.h"
#include "board/cpu.h"
#include "board/cpu_state.h"

namespace board {

using namespace door;

// The bits combine: a store to an address without translation reports 0x42000000, a store to a
// read-only page 0x0A000000.
constexpr uint32_t DSISR_NO_TRANSLATION = 0x40000000, DSISR_PROTECTION = 0x08000000, DSISR_STORE = 0x02000000,
                   DSISR_WATCH = 0x00400000;
constexpr uint32_t PTE_VALID = 0x80000000, PTE_H = 0x40, PTE_REFERENCED = 0x100, PTE_CHANGED = 0x80;

namespace {
// The key holds the mode beside the page number, so an entry filled with translation off does not
// answer once it is on.
struct CachedPage {
    uint32_t key = 0;  // page number, translation on or off, valid; 0: empty
    bool writable = false;
    uint64_t physical = 0;
    Window window{nullptr, 1, 0, 0};  // of the device used last; empty
};
}  // namespace

static CachedPage cached_pages[256];
static uint32_t segments[16];

// PTE_VALID keeps even the key of page 0 apart from the 0 of an empty slot. With MSR[DR] set,
// 0xF0001234 gives 0x801F0001.
static uint32_t key_of(uint32_t address) { return PTE_VALID | (msr & MSR_DR ? 0x100000 : 0) | address >> 12; }
// An address has one possible slot, so a new page replaces the old. The segment is not mixed in:
// 0x10003000 and 0x20003000 compete for slot 3.
static CachedPage& slot_of(uint32_t address) { return cached_pages[(address >> 12 ^ address >> 20) & 0xFF]; }

void cpu_forget_windows() {
    for (CachedPage& page : cached_pages) page = {};
}

static CachedPage& fill(uint32_t address, uint64_t physical, bool writable) {
    CachedPage& page = slot_of(address);
    page = {key_of(address), writable, physical & ~uint64_t(0xFFF), {nullptr, 1, 0, 0}};
    return page;
}

// Bits 9 to 11 and bit 2 of the word extend the address to 36 bits: 0x80000204 gives page
// 0x3'80000000.
static uint64_t physical_of(uint32_t pte_word1) {
    const uint64_t high = (pte_word1 >> 8 & 0xE) | (pte_word1 >> 2 & 1);
    return high << 32 | (pte_word1 & 0xFFFFF000);
}
static bool writable_by(uint32_t pte_word1) { return (pte_word1 & 3) != 3; }

struct Hashes {
    uint32_t compare;
    uint32_t group[2];  // addresses of the primary and the secondary group
};
static Hashes hashes_of(uint32_t address) {
    const uint32_t vsid = segments[address >> 28] & 0xFFFFFF, page = address >> 12 & 0xFFFF;
    // A group has eight entries of two words, hence the 64. With SDR1 0x00FE0000, VSID 5 and
    // address 0x3000 the hash is 6, and the groups are at 0x00FE0180 and 0x00FEFE40.
    const uint32_t table = cpu_spr[SPR_SDR1] & 0xFFFF0000, mask = (cpu_spr[SPR_SDR1] & 0x1FFF) << 10 | 0x3FF;
    const uint32_t hash = vsid ^ page;
    return {PTE_VALID | vsid << 7 | page >> 10, {table + (hash & mask) * 64, table + (~hash & mask) * 64}};
}

// The hardware's walk through the page table.
static CachedPage* walk(uint32_t address) {
    const Hashes hashes = hashes_of(address);
    for (int secondary = 0; secondary < 2; ++secondary) {
        auto* entry = to_pointer<uint32_t>(hashes.group[secondary]);
        for (int i = 0; i < 8; ++i, entry += 2) {
            // The whole word must match: valid bit, VSID, page index, and PTE_H in the secondary
            // group only.
            if (entry[0] != (hashes.compare | (secondary ? PTE_H : 0))) continue;
            // A load marks a writable page as changed too, because a later store hits the cached
            // page and does not come back to the table.
            entry[1] |= PTE_REFERENCED | (writable_by(entry[1]) ? PTE_CHANGED : 0);
            return &fill(address, physical_of(entry[1]), writable_by(entry[1]));
        }
    }
    return nullptr;
}

static void storage_exception(uint32_t address, uint32_t cause, exception_frame& frame) {
    cpu_spr[SPR_DSISR] = cause;
    cpu_spr[SPR_DAR] = address;
    cpu_raise(0x300, frame);
}

// The firmware searches the table itself while HID0[STEN] is set.
static void software_search(uint32_t address, bool store, exception_frame& frame) {
    const Hashes hashes = hashes_of(address);
    // The handler gets the missed address, the word to look for and where both groups begin. A
    // page that it passes to tlb_load is in its slot when translate_slowly looks again.
    cpu_spr[SPR_DMISS] = address;
    cpu_spr[SPR_DCMP] = hashes.compare;
    cpu_spr[SPR_HASH1] = hashes.group[0];
    cpu_spr[SPR_HASH2] = hashes.group[1];
    cpu_raise(store ? 0x1200 : 0x1100, frame);
}

static exception_frame frame_here() {
    exception_frame frame{};
    frame.back_chain = uint32_t(uintptr_t(__builtin_frame_address(0)));
    frame.srr0 = uint32_t(uintptr_t(__builtin_return_address(0)));
    return frame;
}

// Returns only with a page that permits the access. Each round looks into the slot afresh, since a
// handler may have filled or cleared it; if it returns without a remedy, the exception is raised
// again.
static CachedPage& translate_slowly(uint32_t address, bool store) {
    for (;;) {
        CachedPage* page = &slot_of(address);
        if (page->key != key_of(address)) {
            // Until the page table is there the loader's block translations hold: addresses are equal.
            if (!(msr & MSR_DR) || !cpu_spr[SPR_SDR1]) return fill(address, address, true);
            page = cpu_spr[SPR_HID0] & HID0_STEN ? nullptr : walk(address);
        }
        if (page && (page->writable || !store)) return *page;
        exception_frame frame = frame_here();
        if (page) {
            storage_exception(address, DSISR_PROTECTION | DSISR_STORE, frame);
        } else if (cpu_spr[SPR_HID0] & HID0_STEN) {
            software_search(address, store, frame);
        } else {
            storage_exception(address, DSISR_NO_TRANSLATION | (store ? DSISR_STORE : 0), frame);
        }
    }
}

static inline CachedPage& translate(uint32_t address, bool store) {
    CachedPage& page = slot_of(address);
    // A store to a read-only page fails this test although the key fits, so that the slow path
    // raises the protection exception.
    if (page.key == key_of(address) && (page.writable || !store)) [[likely]]
        return page;
    return translate_slowly(address, store);
}

// The data breakpoint: bits 0 and 1 watch loads and stores to the doubleword, bit 2 is MSR[DR].
static bool watched(uint32_t address, bool store) {
    const uint32_t dabr = cpu_spr[SPR_DABR];
    // DABR 0x1006 thus watches stores to 0x1000 through 0x1007 while translation is on.
    return (dabr & (store ? 2 : 1)) && ((dabr ^ address) & ~7u) == 0 && !(dabr & 4) == !(msr & MSR_DR);
}

// Raises the exception with the instruction that the access would be: r3 the value, r4 the address. The
// handler performs it and steps over it, or the access is tried again.
static uint32_t watch(uint32_t address, unsigned size, bool store, uint32_t value) {
    static const uint32_t loads[] = {34, 40, 32}, stores[] = {38, 44, 36};  // lbz lhz lwz, stb sth stw
    static uint32_t instruction;
    // The shift turns sizes 1, 2 and 4 into indices 0, 1 and 2. A store of four bytes becomes
    // 0x90640000, stw r3,0(r4).
    instruction = (store ? stores : loads)[size >> 1] << 26 | 3 << 21 | 4 << 16;
    exception_frame frame = frame_here();
    frame.gpr[3] = value;
    frame.gpr[4] = address;
    // A changed srr0 is the sign that the handler has performed the access; r3 then holds what a
    // load fetched.
    const uint32_t here = frame.srr0 = to_address(&instruction);
    while (frame.srr0 == here) storage_exception(address, DSISR_WATCH | (store ? DSISR_STORE : 0), frame);
    return frame.gpr[3];
}

struct Target {
    Device* device;
    uint64_t offset;
};
static inline Target target_of(uint32_t address, bool store) {
    CachedPage& page = translate(address, store);
    const uint64_t physical = page.physical | (address & 0xFFF);
    // One page may hold several devices, so the window is checked against the full address. A
    // newly found one stays in the cache slot for the next access.
    if (physical < page.window.low || physical >= page.window.high) page.window = bus_find(physical);
    return {page.window.device, physical - page.window.base};
}

template <class T>
static inline T load(uint32_t address) {
    T value;
    // Accesses of eight bytes are not watched, as watch has instructions only for one, two and
    // four.
    if (sizeof(T) < 8 && cpu_spr[SPR_DABR] && watched(address, false)) [[unlikely]] {
        value = T(watch(address, sizeof(T), false, 0));
    } else {
        const Target target = target_of(address, false);
        value = T(target.device->read(target.offset, sizeof(T)));
    }
    cpu_pass(ACCESS_TICKS);
    return value;
}

template <class T>
static inline void store(uint32_t address, T value) {
    if (sizeof(T) < 8 && cpu_spr[SPR_DABR] && watched(address, true)) [[unlikely]] {
        watch(address, sizeof(T), true, uint32_t(value));
    } else {
        const Target target = target_of(address, true);
        target.device->write(target.offset, sizeof(T), value);
    }
    cpu_pass(ACCESS_TICKS);
}

// on_fault jumps here with the arguments in registers instead of calling. The loop has no way out:
// when a handler returns, the next exception follows.
void cpu_wild_access(uint64_t address, uint64_t instruction, uint64_t frame_pointer) {
    // A traceback shows the access as the call that led here.
    static_cast<uint64_t*>(__builtin_frame_address(0))[1] = instruction;
    exception_frame frame{};
    frame.back_chain = uint32_t(frame_pointer);
    frame.srr0 = uint32_t(instruction);
    const bool windows = address >= 0x80000000 && address >> 32 == 0;
    // 0xE0000000 is first reported as untranslated and afterwards as a protection fault; 0x10 is a
    // protection fault from the start.
    for (uint32_t cause = windows ? DSISR_NO_TRANSLATION : DSISR_PROTECTION;; cause = DSISR_PROTECTION) {
        if (address != instruction) {
            storage_exception(uint32_t(address), cause, frame);
        } else {  // a jump to nowhere
            frame.srr1 = cause;
            cpu_raise(0x400, frame);
        }
    }
}

}  // namespace board

namespace door {

using namespace board;

uint8_t io_read8(uint32_t address) { return load<uint8_t>(address); }
uint16_t io_read16(uint32_t address) { return load<uint16_t>(address); }
uint32_t io_read32(uint32_t address) { return load<uint32_t>(address); }
uint64_t io_read64(uint32_t address) { return load<uint64_t>(address); }
void io_write8(uint32_t address, uint8_t value) { store(address, value); }
void io_write16(uint32_t address, uint16_t value) { store(address, value); }
void io_write32(uint32_t address, uint32_t value) { store(address, value); }
void io_write64(uint32_t address, uint64_t value) { store(address, value); }

void tlbie(uint32_t address) {
    // The comparison leaves out the top four address bits and the mode, so tlbie(0x10003000) also
    // drops a cached 0x20003000.
    for (CachedPage& page : cached_pages)
        if ((page.key & 0xFFFF) == (address >> 12 & 0xFFFF)) page = {};
}

void tlb_load(uint32_t address, uint32_t pte_word1) {
    CachedPage& page = fill(address, physical_of(pte_word1), writable_by(pte_word1));
    // fill makes the key from the present MSR. The added bit lets the page serve translated
    // accesses even if this runs with translation off.
    page.key |= 0x100000;
}

uint32_t segment_read(uint32_t segment) { return segments[segment & 15]; }

void segment_write(uint32_t segment, uint32_t value) {
    segments[segment & 15] = value;
    // Keys do not contain the VSID, so pages cached under the old value would go on answering.
    cpu_forget_windows();
}

}  // namespace door

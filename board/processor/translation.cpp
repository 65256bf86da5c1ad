// Address translation through the firmware's page table, with a small cache in front, and the device accesses
// that go through it.
#include <bit>

#include "board/processor/bus.h"
#include "board/processor/cpu.h"
#include "board/processor/cpu_state.h"

namespace board {

using namespace door;

constexpr uint32_t PTE_VALID = 0x80000000, PTE_H = 0x40, PTE_REFERENCED = 0x100, PTE_CHANGED = 0x80;

namespace {
struct CachedPage {
    uint32_t key = 0;  // page number, translation on or off, valid; 0: empty
    bool writable = false;
    uint64_t physical = 0;
    Window window{nullptr, 1, 0, 0};  // of the device used last; empty
};
}  // namespace

static CachedPage cached_pages[256];
static uint32_t segments[16];

constexpr uint32_t IN_USE = 0x80000000, TRANSLATED = 0x100000;
static uint32_t key_of(uint32_t address) { return IN_USE | (msr & MSR_DR ? TRANSLATED : 0) | address >> 12; }
static CachedPage& slot_of(uint32_t address) { return cached_pages[(address >> 12 ^ address >> 20) & 0xFF]; }

void cpu_forget_windows() {
    for (CachedPage& page : cached_pages) page = {};
}

static uint64_t physical_of(uint32_t pte_word1) {
    const uint64_t high = (pte_word1 >> 8 & 0xE) | (pte_word1 >> 2 & 1);
    return high << 32 | (pte_word1 & 0xFFFFF000);
}
static bool read_only(uint32_t pte_word1) { return (pte_word1 & 3) == 3; }

constexpr uint32_t BLOCK_VALID = 2, BLOCK_READ_WRITE = 2;
static uint32_t block_offsets(const uint32_t* block) { return (block[0] & 0x1FFFC) << 15 | 0x1FFFF; }

static CachedPage& fill(uint32_t address, uint64_t physical, bool writable) {
    CachedPage& page = slot_of(address);
    page = {key_of(address), writable, physical & ~uint64_t(0xFFF), {nullptr, 1, 0, 0}};
    return page;
}

// Until a page is marked as changed it is kept as read-only,
// so that its first store looks for the entry again.
static CachedPage& fill_from(uint32_t address, uint32_t pte_word1) {
    return fill(address, physical_of(pte_word1), (pte_word1 & PTE_CHANGED) && !read_only(pte_word1));
}

struct Hashes {
    uint32_t compare;
    uint32_t group[2];  // addresses of the primary and the secondary group
};
static Hashes hashes_of(uint32_t address) {
    const uint32_t vsid = segments[address >> 28] & 0xFFFFFF, page = address >> 12 & 0xFFFF;
    const uint32_t table = cpu_spr[SPR_SDR1] & 0xFFFF0000, mask = (cpu_spr[SPR_SDR1] & 0x1FFF) << 10 | 0x3FF;
    const uint32_t hash = vsid ^ page;
    return {PTE_VALID | vsid << 7 | page >> 10, {table + (hash & mask) * 64, table + (~hash & mask) * 64}};
}

// The hardware's search of the page table: the second word of the entry, or null.
static uint32_t* search(uint32_t address) {
    const Hashes hashes = hashes_of(address);
    for (int secondary = 0; secondary < 2; ++secondary) {
        auto* entry = to_pointer<uint32_t>(hashes.group[secondary]);
        for (int i = 0; i < 8; ++i, entry += 2)
            if (entry[0] == (hashes.compare | (secondary ? PTE_H : 0))) return &entry[1];
    }
    return nullptr;
}

// The firmware searches the table itself while HID0[STEN] is set, and loads what it finds.
static void software_search(uint32_t address, bool store, exception_frame& frame) {
    const Hashes hashes = hashes_of(address);
    cpu_spr[SPR_DMISS] = address;
    cpu_spr[SPR_DCMP] = hashes.compare;
    cpu_spr[SPR_HASH1] = hashes.group[0];
    cpu_spr[SPR_HASH2] = hashes.group[1];
    cpu_raise(store ? 0x1200 : 0x1100, frame);
}

void cpu_storage_exception(uint32_t address, uint32_t cause, exception_frame& frame) {
    cpu_spr[SPR_DSISR] = cause;
    cpu_spr[SPR_DAR] = address;
    cpu_raise(0x300, frame);
}

// A block translation covers 128 KB or more and comes before the page table: its upper and its lower word.
static const uint32_t* block_of(uint32_t address) {
    for (uint32_t number : {536, 538, 540, 542, 568, 570, 572, 574}) {
        const uint32_t* block = &cpu_spr[number];
        if ((block[0] & BLOCK_VALID) && !((block[0] ^ address) & ~block_offsets(block))) return block;
    }
    return nullptr;
}

// The state of the firmware that made a door call, seen
// from the stack frame of a function that the call entered.
static exception_frame interrupted(const void* callee) {
    const auto* door_call = *static_cast<const uintptr_t* const*>(callee);
    exception_frame frame{};
    frame.back_chain = uint32_t(door_call[0]);
    frame.srr0 = uint32_t(door_call[1]);
    return frame;
}

[[gnu::noinline]] static CachedPage& translate_slowly(uint32_t address, bool store) {
    exception_frame frame = interrupted(__builtin_frame_address(0));
    for (;;) {
        if (!(msr & MSR_DR)) return fill(address, address, true);
        if (const uint32_t* block = block_of(address)) {
            const uint32_t access = block[1] & 3, offsets = block_offsets(block);
            if (access == BLOCK_READ_WRITE || (access && !store))
                return fill(address, (block[1] & ~offsets) | (address & offsets), access == BLOCK_READ_WRITE);
            cpu_storage_exception(address, DSISR_PROTECTION | (store ? DSISR_STORE : 0), frame);
            continue;
        }
        // Until the page table is there the boot monitor's translations hold: addresses are equal.
        if (!cpu_spr[SPR_SDR1]) return fill(address, address, true);
        CachedPage& page = slot_of(address);
        if (page.key == key_of(address) && (page.writable || !store)) return page;
        if (cpu_spr[SPR_HID0] & HID0_STEN) {
            software_search(address, store, frame);
        } else if (uint32_t* word1 = search(address); !word1) {
            cpu_storage_exception(address, DSISR_NO_TRANSLATION | (store ? DSISR_STORE : 0), frame);
        } else if (store && read_only(*word1)) {
            cpu_storage_exception(address, DSISR_PROTECTION | DSISR_STORE, frame);
        } else {
            *word1 |= PTE_REFERENCED | (store ? PTE_CHANGED : 0);
            fill_from(address, *word1);
        }
    }
}

[[gnu::always_inline]] static inline CachedPage& translate(uint32_t address, bool store) {
    CachedPage& page = slot_of(address);
    if (page.key == key_of(address) && (page.writable || !store)) [[likely]]
        return page;
    return translate_slowly(address, store);
}

// The data breakpoint: bits 0 and 1 watch loads and stores to the doubleword, bit 2 is MSR[DR].
static bool watched(uint32_t address, bool store) {
    const uint32_t dabr = cpu_spr[SPR_DABR];
    return (dabr & (store ? 2 : 1)) && ((dabr ^ address) & ~7u) == 0 && !(dabr & 4) == !(msr & MSR_DR);
}

// Raises the breakpoint's exception with the instruction that the access would be: r3 the value, r4 the
// address. True when the handler has performed it and stepped over it.
[[gnu::noinline]] static bool watch(uint32_t address, unsigned size, bool store, uint32_t& value) {
    // by size: lbz lhz lwz lfd, stb sth stw stfd
    static constexpr uint32_t loads[] = {34, 40, 32, 50}, stores[] = {38, 44, 36, 54};
    static uint32_t instruction;
    exception_frame frame = interrupted(__builtin_frame_address(0));
    const uint32_t here = frame.srr0 = to_address(&instruction);
    while (watched(address, store)) {  // the handler's own accesses come through here, too
        instruction = (store ? stores : loads)[std::countr_zero(size)] << 26 | 3 << 21 | 4 << 16;
        frame.gpr[3] = value;
        frame.gpr[4] = address;
        cpu_storage_exception(address, DSISR_WATCH | (store ? DSISR_STORE : 0), frame);
        value = frame.gpr[3];
        if (frame.srr0 != here) return true;
    }
    return false;
}

// Doublewords pass through the floating-point unit, which takes them at multiples of 4 only.
[[gnu::noinline]] static void misaligned(uint32_t address) {
    exception_frame frame = interrupted(__builtin_frame_address(0));
    cpu_spr[SPR_DAR] = address;
    cpu_raise(0x600, frame);
}

struct Target {
    Device* device;
    uint64_t offset;
};
[[gnu::always_inline]] static inline Target target_of(uint32_t address, bool store) {
    CachedPage& page = translate(address, store);
    const uint64_t physical = page.physical | (address & 0xFFF);
    if (physical < page.window.low || physical >= page.window.high) page.window = bus_find(physical);
    return {page.window.device, physical - page.window.base};
}

template <class T>
[[gnu::always_inline]] static inline T load(uint32_t address) {
    if (sizeof(T) == 8 && address % 4) [[unlikely]]
        misaligned(address);
    uint32_t logged = 0;
    T value;
    if (cpu_spr[SPR_DABR] && watch(address, sizeof(T), false, logged)) [[unlikely]] {
        value = T(logged);
    } else {
        const Target target = target_of(address, false);
        const CardAct act;
        value = T(target.device->read(target.offset, sizeof(T)));
    }
    cpu_pass(ACCESS_TICKS);
    return value;
}

template <class T>
[[gnu::always_inline]] static inline void store(uint32_t address, T value) {
    if (sizeof(T) == 8 && address % 4) [[unlikely]]
        misaligned(address);
    auto logged = uint32_t(value);
    if (!cpu_spr[SPR_DABR] || !watch(address, sizeof(T), true, logged)) [[likely]] {
        const Target target = target_of(address, true);
        const CardAct act;
        target.device->write(target.offset, sizeof(T), value);
    }
    cpu_pass(ACCESS_TICKS);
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
    for (CachedPage& page : cached_pages)
        if ((page.key & 0xFFFF) == (address >> 12 & 0xFFFF)) page = {};
}

void tlb_load(uint32_t address, uint32_t pte_word1) { fill_from(address, pte_word1).key |= TRANSLATED; }

uint32_t segment_read(uint32_t segment) { return segments[segment & 15]; }

void segment_write(uint32_t segment, uint32_t value) {
    segments[segment & 15] = value;
    cpu_forget_windows();
}

}  // namespace door

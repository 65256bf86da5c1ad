// The card's memory: one array at a fixed place below 2 GiB is the firmware's page memory, and physical
// addresses there reach it, the program and its statics.
#include "board/processor/memory.h"

#include <link.h>
#include <sys/mman.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "board/door.h"
#include "board/processor/bus.h"

constexpr uint32_t PAGE_MEMORY = 0x20000000, PAGE_MEMORY_END = 0x7FFF0000;
// The # in the section name makes the assembler ignore the flags that the compiler adds behind it.
// With @nobits the array of 1.5 GiB less 64 KiB takes no room in the program file.
[[gnu::section(".board_ram,\"aw\",@nobits#")]] static uint8_t board_ram[PAGE_MEMORY_END - PAGE_MEMORY];
// The host's heap begins behind the program's last byte: there, where no 32-bit address reaches it.
[[gnu::section(".heap_start,\"aw\",@nobits#"), gnu::used]] static uint8_t heap_start;

extern "C" const ElfW(Ehdr) __ehdr_start;

namespace board {

namespace {

// Finds the program's extent from its own ELF headers. p_vaddr serves as an address without a load
// offset, so the program must be linked to a fixed place. Segments that end above PAGE_MEMORY are
// left out.
struct Image {
    uintptr_t start = uintptr_t(&__ehdr_start);
    uintptr_t readonly_end = 0, end = 0;
    Image() {
        auto* segment = reinterpret_cast<const ElfW(Phdr)*>(start + __ehdr_start.e_phoff);
        for (int i = 0; i < __ehdr_start.e_phnum; ++i, ++segment) {
            const uintptr_t segment_end = segment->p_vaddr + segment->p_memsz;
            if (segment->p_type != PT_LOAD || segment_end > PAGE_MEMORY) continue;
            if (!(segment->p_flags & PF_W) && segment_end > readonly_end) readonly_end = segment_end;
            if (segment_end > end) end = segment_end;
        }
    }
};

const Image& image() {
    static const Image found;
    return found;
}

// The whole range must lie in one of the two areas; a range that is partly outside is refused.
bool backed(uint64_t address, uint64_t size) {
    return (address >= image().start && address + size <= image().end) ||
           (address >= PAGE_MEMORY && address + size <= PAGE_MEMORY_END);
}

class Memory : public Device {
    // A dump of memory reads between variables, too.
    [[gnu::no_sanitize("address")]] uint64_t read(uint64_t address, unsigned size) override {
        const auto* from = reinterpret_cast<const uint8_t*>(address);
        // The lowest address goes in last, so the value has the host's byte order: bytes 34 12
        // read as 0x1234. Outside the backed ranges it stays 0.
        uint64_t value = 0;
        if (backed(address, size))
            for (unsigned i = size; i-- > 0;) value = value << 8 | from[i];
        return value;
    }
    // Writes that start below readonly_end or leave the backed ranges are dropped without an
    // error.
    void write(uint64_t address, unsigned size, uint64_t value) override {
        if (backed(address, size) && address >= image().readonly_end)
            std::memcpy(reinterpret_cast<void*>(address), &value, size);
    }
};

}  // namespace

Device& memory() {
    static auto* device = new Memory;
    return *device;
}

uint8_t* memory_at(uint64_t address, uint64_t size) {
    return backed(address, size) ? reinterpret_cast<uint8_t*>(address) : nullptr;
}

}  // namespace board

namespace door {

uint32_t image_readonly_end() { return uint32_t(board::image().readonly_end); }
uint32_t image_end() { return to_address(board_ram); }

// Whole pages of page memory and of the shared window go back to the host, which hands out zeros.
static bool give_back(uintptr_t first, uintptr_t last) {
    // MADV_DONTNEED gives zeros for private memory, but shared pages would come back with their
    // old contents; MADV_REMOVE frees those contents too.
    const bool shared = first > UINT32_MAX;
    if (last <= first || (!shared && (first < PAGE_MEMORY || last > PAGE_MEMORY_END))) return false;
    return madvise(reinterpret_cast<void*>(first), last - first, shared ? MADV_REMOVE : MADV_DONTNEED) == 0;
}

void cache_zero(void* start, uint32_t bytes) {
    const auto from = uintptr_t(start), to = from + bytes;
    // For start 0x20000F00 and 0x2200 bytes, first is 0x20001000 and last 0x20003000: two pages
    // are given back, and 0x100 bytes at each end are cleared by hand. Without a whole page
    // inside, give_back refuses and memset clears everything.
    const uintptr_t first = (from + 4095) & ~uintptr_t(4095), last = to & ~uintptr_t(4095);
    if (!give_back(first, last)) {
        std::memset(start, 0, bytes);
        return;
    }
    std::memset(start, 0, first - from);
    std::memset(reinterpret_cast<void*>(last), 0, to - last);
}

uint32_t to_address_far(const void* pointer) {
    const uint64_t address = board::bus_address_of(pointer);
    if (address == board::NO_ADDRESS) {
        std::fprintf(stderr, "the card has no address for the host pointer %p\n", pointer);
        std::abort();
    }
    return uint32_t(address);
}

uint64_t address_to_print(const void* pointer) {
    const uint64_t address = board::bus_address_of(pointer);
    return address == board::NO_ADDRESS ? uintptr_t(pointer) : address;
}

void* to_pointer_far(uint32_t address) {
    const board::Window window = board::bus_find(address);
    uint8_t* memory = window.device->memory();
    // Devices without memory to use in place, such as plain registers, give null.
    return memory ? memory + (address - window.base) : nullptr;
}

}  // namespace door

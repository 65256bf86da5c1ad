#include "bsp/spartan.h"

#include "board/door.h"
#include "bsp/space.h"
#include "zyk/kprintf.h"
#include "zyk/panic.h"

namespace mv {

// Chip select 4 of the local bus
enum : u32 { BASE_REGISTER = 0xE0005020, OPTION_REGISTER = 0xE0005024 };
enum : u32 { PORT_32_BITS_VALID = 0x1801, OPTIONS = 0xFFFFEEF2, WINDOW_BYTES = 4 * SPARTAN_WORDS };

static u32 words;

void spartan_map(space_t* space) {
    static space_t segment;
    if (space_alloc(&segment, "spartan", WINDOW_BYTES, WINDOW_BYTES, space))
        panic("unable to map sp7170 spartan");
    words = u32(space_base(&segment));
    const u32 base = words | PORT_32_BITS_VALID;
    kprintf("sp7170 spartan at 0x%08x: BR=%08x OR=%08x\n", words, base, OPTIONS);
    io_write32(OPTION_REGISTER, OPTIONS);
    io_write32(BASE_REGISTER, base);
}

u32 spartan_address(u32 word) { return words + 4 * word; }

u32 spartan_read(u32 word) { return io_read32(spartan_address(word)); }

void spartan_write(u32 word, u32 value) { io_write32(spartan_address(word), value); }

}  // namespace mv

#include "mpi/debug_tools.h"

#include <cstring>

#include "board/door.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "zyk/kprintf.h"

namespace mv {

static char printable(u32 byte) { return is_printable(int(byte)) ? char(byte) : '.'; }

void mem_dump(u32 start, u32 end) {
    constexpr u32 ROW = 32, KB = 1024;
    for (u32 at = start; at < end;) {
        kprintf("%08X:", at - start);
        const u32 bytes = min(ROW, end - at);
        for (u32 i = 0; i < bytes; ++i) kprintf("%s%02X", i % 4 ? "" : " ", io_read8(at + i));
        at += bytes;
        kprintf(" [%08X]\n", at);
        if (at - start > 2 * KB) at += (end - at) / KB * KB;
    }
}

static u32 read_unit(u32 address, u32 unit) {
    if (unit == 4) return io_read32(address);
    return unit == 2 ? io_read16(address) : io_read8(address);
}

int mem_display(u32 address, u32 from, u32 unit, s32 count, u32 per_line) {
    constexpr u32 MOST = 64;
    unit = clamp<u32>(unit, 1, MOST);
    const u32 digits = unit == 4 ? 8 : unit == 2 ? 4 : 2;
    if (per_line > MOST / unit) per_line = MOST / unit;
    if (per_line == 0) per_line = max<u32>(16 / unit, 1);

    while (count > 0) {
        const u32 units = min(per_line, u32(count));
        char text[MOST + 1] = "";
        u32 length = 0;
        kprintf("%08lx:", address);
        for (u32 i = 0; i < units; ++i) {
            const u32 value = read_unit(from + i * unit, unit);
            kprintf(" %0*x", digits, value);
            for (u32 shift = digits * 4; shift; text[length++] = printable(value >> shift & 0xFF)) shift -= 8;
        }
        puts("    ");
        puts(text);
        address += units * unit;
        from += units * unit;
        count -= s32(units);
    }
    return 0;
}

int do_mem_display(u32 flag, int argc, const char* const* argv) {
    static u32 next = 0, count = 64, unit = 1;
    if (!(flag & 1)) {
        const int suffix = size_suffix(argv[0], 1);
        if (suffix < 0) return 1;
        unit = u32(suffix);
        if (argc > 1 && !parse_address(argv[1], &next)) return 1;
        if (argc > 2) count = parse_number(argv[2], nullptr, 16);
    }
    mem_display(next, next, unit, s32(count), 16 / unit);
    next += unit * count;
    return 0;
}

void hex_dump(const void* buffer, u32 length) {
    constexpr u32 ROW = 16;
    const auto* bytes = static_cast<const u8*>(buffer);
    for (u32 row = 0; row < length; row += ROW) {
        const u32 end = min(row + ROW, length);
        kprintf("  %04x:  ", row);
        for (u32 i = row; i < end; ++i) kprintf("%02x ", bytes[i]);
        kprintf("\n  %04x:  ", row);
        for (u32 i = row; i < end; ++i) kprintf(" %c ", printable(bytes[i]));
        kprintf("\n");
    }
}

u32 parse_number(const char* text, const char** end, u32 base) {
    if (text[0] == '0' && text[1] == 'x' && digit_value(text[2]) < 16) {
        base = 16;
        text += 2;
    } else if (base == 0) {
        base = text[0] == '0' ? 8 : 10;
    }
    u32 value = 0;
    for (; digit_value(*text) < min<u32>(base, 16); ++text) value = value * base + digit_value(*text);
    if (end) *end = text;
    return value;
}

bool parse_address(const char* text, u32* address) {
    const char* end;
    const u32 value = parse_number(text, &end, 16);
    if (end - text > 8 + s64(std::strspn(text, "0x"))) {
        kprintf("%s: an address has 32 bits\n", text);
        return false;
    }
    *address = value;
    return true;
}

int size_suffix(const char* name, int otherwise) {
    const size_t length = std::strlen(name);
    if (length < 3 || name[length - 2] != '.') return otherwise;
    const char letter = name[length - 1];
    return letter == 'l' ? 4 : letter == 'w' ? 2 : letter == 'b' ? 1 : letter == 's' ? -2 : -1;
}

int duart_init(u32 port) {
    enum : u32 { DATA, INTERRUPTS, FIFO, LINE, MODEM };  // the first three are others while the divisor shows
    enum : u32 { DIVISOR_LOW = DATA, DIVISOR_HIGH = INTERRUPTS, ALTERNATE = FIFO };
    const u32 uart = 0xE0004500 + 0x100 * port;
    const u8 format = io_read8(uart + LINE) & 0x7F;
    const struct {
        u32 reg;
        u8 value;
    } writes[] = {
        {LINE, format},     {FIFO, 1},         {MODEM, 2},     {LINE, u8(format | 0x80)}, {ALTERNATE, 0},
        {DIVISOR_LOW, 217}, {DIVISOR_HIGH, 0}, {LINE, format}, {INTERRUPTS, 1},
    };
    for (const auto& w : writes) io_write8(uart + w.reg, w.value);
    return 0;
}

}  // namespace mv

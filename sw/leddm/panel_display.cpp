#include "sw/leddm/panel_display.h"

#include <cstring>

#include "bsp/spartan.h"

namespace mv {

// From the blank on. Bit 5 * x + y is the dot x from the left and y from the top.
// clang-format off
static constexpr u32 glyphs[] = {
    0x0000000, 0x0005C00, 0x0018060, 0x0AFABEA, 0x09AFEB0, 0x19D2973, 0x1445AAA, 0x0001D60,
    0x008B800, 0x0003A20, 0x1577DD5, 0x0427C84, 0x0003AC0, 0x0421084, 0x0006300, 0x0111110,
    0x0E9D72E, 0x0087E40, 0x12AD731, 0x0AAD6B1, 0x04F94C4, 0x09AD6B7, 0x08AD6CC, 0x0119721,
    0x0AAD6AA, 0x066D6A2, 0x0006F60, 0x00036A0, 0x008A080, 0x0A5294A, 0x0022A20, 0x022A622,
    0x06ADE2E, 0x1C314DC, 0x0AAD7F1, 0x118C62E, 0x0E8C7F1, 0x11AD6BF, 0x01294BF, 0x1DAC62E,
    0x1F2109F, 0x008FE20, 0x0F84208, 0x118A89F, 0x108421F, 0x1F1105F, 0x1F4105F, 0x0E8C62E,
    0x02294BF, 0x107562E, 0x02AB4BF, 0x09AD6B2, 0x010FC21, 0x0F8420F, 0x0744107, 0x1F4111F,
    0x1151151, 0x0117041, 0x119D731, 0x118FC00, 0x1041041, 0x0007E31, 0x0410444, 0x1084210,
    0x0002CE0, 0x1074A4C, 0x08A529F, 0x1294A4C, 0x1FA5288, 0x04B5ACC, 0x00D4A48, 0x1AD4A4C,
    0x182111F, 0x0087680, 0x0074A08, 0x00A511F, 0x0087E20, 0x1C1105C, 0x1C1089E, 0x0C94A4C,
    0x045295E, 0x1E52944, 0x021111E, 0x0255200, 0x00449E2, 0x107420E, 0x0644106, 0x1E4111E,
    0x0093192, 0x0222292, 0x0095B52, 0x008EC80, 0x0006C00, 0x0026E20, 0x0220822, 0x1F8C631,
};
// clang-format on
constexpr u32 UNKNOWN_GLYPH = 0x0AAAAAA;

constexpr u32 CHARACTERS = 8, SIDE = 5;  // dots of a character, each way

// A character's lines of dots follow each other along the display's columns. The left half has the upper
// addresses.
static void set_dot(u32 column, u32 row, bool lit) {
    constexpr u32 DOTS = 64, HALF = CHARACTERS * SIDE / 2;
    const u32 address = column < HALF ? 32 + column : column - HALF;
    spartan_write(DOTS, address << 16 | row << 8 | (lit ? 0xFF : 0));
}

void panel_display_char(u32 position, u8 code) {
    const u32 glyph = code >= ' ' && code < 128 ? glyphs[code - ' '] : UNKNOWN_GLYPH;
    for (u32 y = 0; y < SIDE; ++y)
        for (u32 x = 0; x < SIDE; ++x) set_dot(position * SIDE + y, x, glyph >> (SIDE * x + y) & 1);
}

void panel_display_clear() { leddm_show_text("", 0); }

void leddm_show_text(const char* text, u32 offset) {
    const u32 length = u32(std::strlen(text));
    for (u32 i = 0; i < CHARACTERS; ++i)
        panel_display_char(i, offset + i < length ? u8(text[offset + i]) : ' ');
}

}  // namespace mv

/*
 * Works out from a copy of a record what its display shows: the colour code that two tallies pick,
 * and the character in each cell of a line. umd_line_render walks the cells and sends those that
 * name a field through the record's char_map to umd_field_char. Each call works on its own copy,
 * so a write to the store cannot change a result halfway.
 */
#include "libmv/protocols/umd_render.h"

#include <assert.h>

#include <iterator>

#include "lib/util/number.h"

namespace mv {

umd_pcol_color_t umd_get_color(u32 display_id, u32 line, bool a, bool b, umd_tally_mode_t mode) {
    constexpr u32 MAX_UMD_ID = UMD_IDS, CODES = 4;
    constexpr umd_tally_cond_t ANY = UMD_ALWAYS, OFF = UMD_IF_OFF, ON = UMD_IF_ON;
    // For each mode, when each of the colour's codes shows. The first that holds wins.
    static constexpr struct {
        umd_tally_cond_t a, b;
    } MODES[][CODES] = {
        // clang-format off
        {{ON, ANY},  {OFF, ANY}, {ANY, ANY}, {ANY, ANY}},
        {{ANY, ON},  {ANY, OFF}, {ANY, ANY}, {ANY, ANY}},
        {{ON, ON},   {OFF, ON},  {ON, OFF},  {OFF, OFF}},
        {{ON, ON},   {ON, OFF},  {OFF, ON},  {OFF, OFF}},
        {{OFF, ANY}, {ON, ANY},  {ANY, ANY}, {ANY, ANY}},
        {{ANY, OFF}, {ANY, ON},  {ANY, ANY}, {ANY, ANY}},
        {{OFF, OFF}, {ON, OFF},  {OFF, ON},  {ON, ON}},
        {{OFF, OFF}, {OFF, ON},  {ON, OFF},  {ON, ON}},
        // clang-format on
    };
    assert(display_id < MAX_UMD_ID);
    if (line >= UMD_LINES || mode >= std::size(MODES)) return 0;
    UmdRecord record;
    umd_record_get(display_id, &record, true);
    // Code k lies in bits 2k and 2k + 1. In mode 2 with a on and b off, the first two entries fail
    // and the third holds, so k is 2 and a colour of 0xE4 gives 0xE4 >> 4 & 3 = 2.
    for (u32 k = 0; k < CODES; ++k)
        if (umd_tally_cond_match(MODES[mode][k].a, a) && umd_tally_cond_match(MODES[mode][k].b, b))
            return record.color[line] >> 2 * k & 3;
    return 0;
}

u8 umd_field_char(u32 code, const UmdFieldContext& context, u32 id) {
    // Runs of codes that show one word of the context after the other.
    static constexpr struct {
        u8 first, last, word;
        bool zero_is_space;
    } RUNS[] = {
        // clang-format off
        {1, 8, 0, false},
        {9, 9, 0, true},
        {10, 10, 1, false},
        {13, 36, 8, false},
        {37, 43, 0, true},
        {44, 50, 8, true},
        {51, 57, 16, true},
        {58, 64, 24, true},
        // clang-format on
    };
    const auto or_space = [](u32 value) { return u8(value ? value : ' '); };
    for (const auto& run : RUNS) {
        if (code < run.first || code > run.last) continue;
        // A run's word belongs to its first code. Code 15 reads word 8 + 15 - 13 = 10, and code 36
        // reads word 31, the last of the context.
        const u32 value = context[run.word + code - run.first];
        return run.zero_is_space ? or_space(value) : u8(value);
    }
    const bool morning = u8(context[0]) <= 12;
    switch (code) {
        // clang-format off
        case 11: return morning ? 'A' : 'P';
        case 12: return morning ? 'a' : 'p';
        case 65: return u8(id / 100);
        case 66: return u8(id / 10);
        case 67: return u8(id % 10);
        case 68: return or_space(id / 100);
        case 69: return or_space(id / 10);
        // A map entry of 0, as a cleared record has, ends here too, so its field is blank.
        default: return ' ';
            // clang-format on
    }
}

int umd_line_render(u32* out, u32 maximum, const UmdFieldContext& context, u32 id, u32 line) {
    UmdRecord record;
    // Ended before the checks, so that a failed call leaves an empty text.
    out[0] = 0;
    if (line >= UMD_LINES || umd_record_get(id, &record, true) != 0) return -1;
    const UmdRecord::Line& cells = record.line(line);
    u32 n = 0;
    // Cells 1 to 31 index the map from 0, hence the - 1. A 0 ends the text and never gets there.
    for (; n < min(maximum, UMD_LINE_CELLS) && cells[n]; ++n)
        out[n] = cells[n] > UMD_FIELD_CELLS ? cells[n]
                                            : umd_field_char(record.char_map[cells[n] - 1], context, id);
    out[n] = 0;
    return int(n);
}

}  // namespace mv

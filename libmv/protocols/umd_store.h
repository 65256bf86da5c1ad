// The under-monitor displays: 4096 records of three lines of text, their colours and tallies. Writers build a
// partial update and apply it to the ids that they select.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 UMD_IDS = 4096, UMD_LINE_CELLS = 32;

// Of arrays of three, one for each line. A colour has four codes of 2 bits.
struct UmdRecord {
    u32 flash_period, tally_flash_period;
    u32 color[3], color2[3];
    u32 tm_value[4], tm_hour[4], tm_min[4], sec[4], msec[4], tm_type[4];
    u32 reserved[36];
    u32 char_map[31];
    u32 umd_line0[UMD_LINE_CELLS], umd_line1[UMD_LINE_CELLS], umd_line2[UMD_LINE_CELLS];  // code points
    u32 justification[3];
    u32 line_length;  // of the text written last
    u32 tally[4];
};
static_assert(sizeof(UmdRecord) == 812);

struct UmdUpdate {
    u8 line_select[3];
    s32 flash_period, tally_flash_period;
    char text[256];  // UTF-8
    u32 text_length;
    s32 color, color2;
    s32 justification[3];
    s32 tm_value[4], tm_hour[4], tm_min[4], sec[4], msec[4];
    u8 tm_select[4];
    s32 tm_type[4];
    s32 char_map[31];
    u32 char_map_count;
    s32 tally[4];
};

// 0, or 1 when there is no such id or, unless forced, nothing new in its record.
int umd_record_get(u32 id, UmdRecord* record, bool force);

void umd_update_clear_flags(UmdUpdate* update);   // no line is selected
void umd_update_init(UmdUpdate* update);          // all else stays as it is
void umd_select_set(u32 id, u8 value, u8* mask);  // a mask has a byte for each id
void umd_apply_update(const UmdUpdate* update, u32 unused, const u8* mask);

}  // namespace mv

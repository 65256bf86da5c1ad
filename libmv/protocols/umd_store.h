// The under-monitor displays: 4096 records of three lines of text, their colours and tallies. Writers build a
// partial update and apply it to the ids that they select; readers copy a record. Any thread may call, before
// umd_store_init too. An id that does not exist is ignored.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 UMD_IDS = 4096, UMD_LINES = 3, UMD_LINE_CELLS = 32, UMD_TIME_SLOTS = 4, UMD_TALLIES = 4;
constexpr u32 UMD_FIELD_CELLS = 31;  // the cells 1 to 31 are no characters: the map names a field for each
constexpr s32 UMD_UNCHANGED = -1;

// A colour has four codes of 2 bits. A tally is 0 until it is set, then 1 for off and 2 to 7 for its colours.
struct UmdRecord {
    using Line = u32[UMD_LINE_CELLS];  // code points, and zeros behind them

    u32 flash_period, tally_flash_period;
    u32 color[UMD_LINES], color2[UMD_LINES];
    u32 tm_value[UMD_TIME_SLOTS], tm_hour[UMD_TIME_SLOTS], tm_min[UMD_TIME_SLOTS];
    u32 sec[UMD_TIME_SLOTS], msec[UMD_TIME_SLOTS], tm_type[UMD_TIME_SLOTS];
    u32 reserved[36];
    u32 char_map[UMD_FIELD_CELLS];
    Line umd_line0, umd_line1, umd_line2;
    u32 justification[UMD_LINES];
    u32 line_length;  // of the text written last, unless that was UTF-8 and filled its line
    u32 tally[UMD_TALLIES];

    Line& line(u32 n) { return n == 0 ? umd_line0 : n == 1 ? umd_line1 : umd_line2; }
    const Line& line(u32 n) const { return const_cast<UmdRecord*>(this)->line(n); }
};
static_assert(sizeof(UmdRecord) == 812);  // the other core gets it word by word

// An update without its text. A selected line always gets the text, so a length of 0 clears it.
struct UmdUpdateFields {
    u8 line_select[UMD_LINES];
    // From here to the justification: for the selected lines, or UMD_UNCHANGED.
    s32 flash_period;  // of the tallies too
    s32 tally_flash_period;
    s32 color, color2;
    s32 justification[UMD_LINES];  // the first line's is stored even when that is not selected
    u32 text_length;
    u8 tm_select[UMD_TIME_SLOTS];  // 1 selects
    s32 tm_value[UMD_TIME_SLOTS], tm_hour[UMD_TIME_SLOTS], tm_min[UMD_TIME_SLOTS];
    s32 sec[UMD_TIME_SLOTS], msec[UMD_TIME_SLOTS], tm_type[UMD_TIME_SLOTS];
    s32 char_map[UMD_FIELD_CELLS];
    u32 char_map_count;
    s32 tally[UMD_TALLIES];  // 0: unchanged
};
struct UmdUpdate : UmdUpdateFields {
    char text[256];  // UTF-8
};
struct UmdUpdateUtf32 : UmdUpdateFields {
    UmdRecord::Line text;
};

inline void umd_store_init() {}  // the store is ready from the beginning
void umd_store_clear();

// ---- Writing
void umd_update_clear_flags(UmdUpdateFields* update);  // no line is selected
void umd_update_init(UmdUpdateFields* update);         // nothing changes; the selected lines stay selected
inline void umd_update_utf32_init(UmdUpdateUtf32* update) { umd_update_init(update); }
void umd_update_zero(UmdUpdateFields* update);  // zeros, but the flash periods are unchanged

inline void umd_select_set(u32 id, u8 value, u8* mask) { mask[id] = value; }  // a mask has a byte for each id
void umd_apply_update(const UmdUpdate* update, u32 unused, const u8* mask);
void umd_apply_update_utf32(const UmdUpdateUtf32* update, u32 unused, const u8* mask);
void umd_apply_update_one(const UmdUpdate* update, u32 id);
void umd_apply_update_utf32_one(const UmdUpdateUtf32* update, u32 id);
void umd_char_map_default(u32 id);

// ---- Reading
// 0, or 1 when there is no such id. Unless forced, it reads only a pending record, and services it.
int umd_record_get(u32 id, UmdRecord* record, bool force);
u32 umd_get_tally(u32 id, u32 k);
void umd_record_touch(u32 unused, u32 id);  // waits for a write that is under way
// Replaces the update's text, but not its length, with the low bytes of a line. Returns their number.
u32 umd_record_text_to_update(u32 id, u32 line, UmdUpdate* update);

// ---- A record is pending at the start and after each write, until it is serviced.
bool umd_needs_service(u32 display_id);  // must exist
void umd_mark_pending(u32 id);
void umd_mark_serviced(u32 id);
void umd_snapshot_counters();
void umd_mark_serviced_all(bool only_unchanged);  // since the snapshot

void umd_record_dump(u32 id);
void umd_pending_dump();

}  // namespace mv

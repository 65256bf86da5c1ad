/*
 * Keeps the displays' records and, apart from them, a flag for each that says whether a reader
 * still has to fetch it. An update's text is converted once to a LineText, then written record by
 * record under record_lock; if anything selected was written, the record is marked pending under
 * flag_lock. Readers go the other way: they clear the flag first and copy the record after. That
 * opposite order is what keeps a write from being missed, though the two locks are never held
 * together.
 */
#include "libmv/protocols/umd_store.h"

#include <assert.h>

#include <algorithm>
#include <cstring>

#include "lib/util/number.h"
#include "lib/util/unicode/utf8.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"

namespace mv {

// Nobody holds both locks at once.
static ready_mutex record_lock, flag_lock;
static UmdRecord records[UMD_IDS];
// All zeros at the start, which makes every record pending. The counter updates goes up with each
// mark, and seen holds its value at the last snapshot.
static struct Flags {
    u32 updates, seen;
    bool serviced;
} flags[UMD_IDS];

// The character maps become 0 as well, so a field cell written later shows a space until an update
// or umd_char_map_default fills its map.
void umd_store_clear() {
    mutex_guard guard(&record_lock);
    memset(records, 0, sizeof records);
}

// ---- Pending and serviced

bool umd_needs_service(u32 display_id) {
    constexpr u32 NUM_DISPLAY = UMD_IDS;
    assert(display_id < NUM_DISPLAY);
    mutex_guard guard(&flag_lock);
    return !flags[display_id].serviced;
}

void umd_mark_pending(u32 id) {
    if (id >= UMD_IDS) return;
    mutex_guard guard(&flag_lock);
    ++flags[id].updates;
    flags[id].serviced = false;
}

// Returns whether it was pending.
static bool service(u32 id) {
    mutex_guard guard(&flag_lock);
    const bool was_pending = !flags[id].serviced;
    flags[id].serviced = true;
    return was_pending;
}

void umd_mark_serviced(u32 id) {
    if (id < UMD_IDS) service(id);
}

void umd_snapshot_counters() {
    mutex_guard guard(&flag_lock);
    for (Flags& f : flags) f.seen = f.updates;
}

// Lets a reader service what it has seen without losing later writes. If updates was 5 at the
// snapshot and a write has made it 6, seen is still 5 and the record stays pending.
void umd_mark_serviced_all(bool only_unchanged) {
    mutex_guard guard(&flag_lock);
    for (Flags& f : flags)
        if (!only_unchanged || f.updates == f.seen) f.serviced = true;
}

// ---- Writing

void umd_update_clear_flags(UmdUpdateFields* update) { memset(update->line_select, 0, UMD_LINES); }

// Zero is a value for colours and justifications, not a sign for unchanged: applied after this,
// the update sets the first line's justification to 0 even if no line is selected.
void umd_update_zero(UmdUpdateFields* update) {
    *update = {};
    update->flash_period = update->tally_flash_period = UMD_UNCHANGED;
}

// Built in a local because the line selection has to outlive the zeroing. Text length, time
// selection, map count and tallies stay 0, which already means that nothing is written for them.
// The text behind the fields is not touched.
void umd_update_init(UmdUpdateFields* update) {
    UmdUpdateFields u;
    umd_update_zero(&u);
    memcpy(u.line_select, update->line_select, UMD_LINES);
    u.color = u.color2 = UMD_UNCHANGED;
    std::fill_n(u.justification, UMD_LINES, UMD_UNCHANGED);
    for (s32* slots : {u.tm_value, u.tm_hour, u.tm_min, u.sec, u.msec, u.tm_type})
        std::fill_n(slots, UMD_TIME_SLOTS, UMD_UNCHANGED);
    *update = u;
}

// The text of either kind of update, as it goes into a record.
struct LineText {
    UmdRecord::Line cells = {};
    s32 length = UMD_UNCHANGED;  // for line_length

    explicit LineText(const UmdUpdate& update) {
        if (!update.text_length) return;
        constexpr u32 LONGEST = sizeof update.text;
        u_int32 all[LONGEST];
        // A character takes at least one byte, so 256 cells hold whatever 256 bytes encode. Only
        // the first 32 are kept; with 32 or more the length stays UMD_UNCHANGED and the record
        // keeps its old line_length.
        const int count = utf8_to_utf32(update.text, int(min(update.text_length, LONGEST)), all, LONGEST);
        memcpy(cells, all, sizeof cells);
        if (u32(count) < UMD_LINE_CELLS) length = count;
    }
    explicit LineText(const UmdUpdateUtf32& update) : length(s32(min(update.text_length, UMD_LINE_CELLS))) {
        std::copy_n(update.text, length, cells);
    }
};

static void store(u32& field, s32 value) {
    if (value != UMD_UNCHANGED) field = u32(value);
}
static void store_period(u32& field, s32 value) { store(field, min(value, 255)); }
// UMD_UNCHANGED has to be let through before the limits apply: -1 leaves the colour alone, while
// -2 and 300 both become 255.
static void store_color(u32& field, s32 value) {
    store(field, value < UMD_UNCHANGED ? 255 : min(value, 255));
}

static void write_line(UmdRecord& r, u32 line, const UmdUpdateFields& u, const LineText& text) {
    store_period(r.flash_period, u.flash_period);
    // The general period goes in first and the tallies' own, if given, replaces it. With 10 and
    // UMD_UNCHANGED both fields become 10; with 10 and 20 they become 10 and 20. The other order
    // would lose the 20.
    store_period(r.tally_flash_period, u.flash_period);
    store_period(r.tally_flash_period, u.tally_flash_period);
    store(r.justification[line], u.justification[line]);
    store_color(r.color[line], u.color);
    store_color(r.color2[line], u.color2);
    memcpy(r.line(line), text.cells, sizeof text.cells);
    store(r.line_length, text.length);
}

// The values go in as they are, without the test for UMD_UNCHANGED that store makes, so whoever
// selects a slot fills in all six.
static void write_time_slot(UmdRecord& r, u32 slot, const UmdUpdateFields& u) {
    r.tm_value[slot] = u32(u.tm_value[slot]);
    r.tm_hour[slot] = u32(u.tm_hour[slot]);
    r.tm_min[slot] = u32(u.tm_min[slot]);
    r.sec[slot] = u32(u.sec[slot]);
    r.msec[slot] = u32(u.msec[slot]);
    r.tm_type[slot] = u32(u.tm_type[slot]);
}

// Returns whether the record is pending now.
static bool write_record(UmdRecord& r, const UmdUpdateFields& u, const LineText& text) {
    // Held for the whole update, so that a reader's copy has all of it or none.
    mutex_guard guard(&record_lock);
    bool written = u.char_map_count != 0;
    std::copy_n(u.char_map, min(u.char_map_count, UMD_FIELD_CELLS), r.char_map);
    store(r.justification[0], u.justification[0]);
    for (u32 line = 0; line < UMD_LINES; ++line) {
        if (!u.line_select[line]) continue;
        write_line(r, line, u, text);
        written = true;
    }
    for (u32 slot = 0; slot < UMD_TIME_SLOTS; ++slot) {
        if (u.tm_select[slot] != 1) continue;
        write_time_slot(r, slot, u);
        written = true;
    }
    for (u32 k = 0; k < UMD_TALLIES; ++k) {
        if (!u.tally[k]) continue;
        r.tally[k] = u32(u.tally[k]);
        written = true;
    }
    return written;
}

// The mark comes after the write. Were it first, a reader could service the record, copy the old
// content and never learn of the new. This way the worst case is that a reader fetches the same
// content twice.
static void apply(const UmdUpdateFields& update, const LineText& text, u32 id) {
    if (id < UMD_IDS && write_record(records[id], update, text)) umd_mark_pending(id);
}

// The lock is taken anew for each id, so other threads can read or write between two records of
// one update.
static void apply_selected(const UmdUpdateFields& update, const LineText& text, const u8* mask) {
    for (u32 id = 0; id < UMD_IDS; ++id)
        if (mask[id]) apply(update, text, id);
}

void umd_apply_update_one(const UmdUpdate* update, u32 id) { apply(*update, LineText(*update), id); }
void umd_apply_update_utf32_one(const UmdUpdateUtf32* update, u32 id) {
    apply(*update, LineText(*update), id);
}
void umd_apply_update(const UmdUpdate* update, u32, const u8* mask) {
    apply_selected(*update, LineText(*update), mask);
}
void umd_apply_update_utf32(const UmdUpdateUtf32* update, u32, const u8* mask) {
    apply_selected(*update, LineText(*update), mask);
}

// Cells 1 to 20 get the codes 1 to 20, cells 21 to 24 the codes 25 to 28, cells 25 to 28 the codes
// 33 to 36, and the last three the codes 65 to 67, which umd_field_char derives from the id.
void umd_char_map_default(u32 id) {
    static constexpr u32 DEFAULTS[UMD_FIELD_CELLS] = {1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11,
                                                      12, 13, 14, 15, 16, 17, 18, 19, 20, 25, 26,
                                                      27, 28, 33, 34, 35, 36, 65, 66, 67};
    if (id >= UMD_IDS) return;
    mutex_guard guard(&record_lock);
    memcpy(records[id].char_map, DEFAULTS, sizeof DEFAULTS);
}

// ---- Reading

// The record is serviced before it is copied: a write that comes in between leaves it pending.
int umd_record_get(u32 id, UmdRecord* record, bool force) {
    // The result is also 1 when the record is not pending, and then the caller's copy is not
    // written. A forced read skips service and so leaves the flag alone.
    if (id >= UMD_IDS || (!force && !service(id))) return 1;
    mutex_guard guard(&record_lock);
    *record = records[id];
    return 0;
}

// A missing id or tally gives 0, just like a tally that was never set.
u32 umd_get_tally(u32 id, u32 k) { return id < UMD_IDS && k < UMD_TALLIES ? records[id].tally[k] : 0; }

void umd_record_touch(u32, u32 id) {
    // The guard lives only to the end of this statement: the lock is taken and given up at once.
    // All records share it, so a write to any other id is waited for as well.
    if (id < UMD_IDS) mutex_guard guard(&record_lock);
}

u32 umd_record_text_to_update(u32 id, u32 line, UmdUpdate* update) {
    if (id >= UMD_IDS || line >= UMD_LINES) return 0;
    memset(update->text, 0, sizeof update->text);
    mutex_guard guard(&record_lock);
    // LineText never gives a length above 32, so the copy stays inside the line, and zeros from
    // the memset remain behind it for strlen.
    std::copy_n(records[id].line(line), records[id].line_length, update->text);
    return u32(strlen(update->text));
}

void umd_record_dump(u32 id) {
    UmdRecord r;
    if (umd_record_get(id, &r, true) != 0) {
        kprintf("err: displayID is invalid - 0x%x\n", id);
        return;
    }
    kprintf("--- displayID %d: ---\n", id);
    for (u32 line = 0; line < UMD_LINES; ++line) {
        kprintf("display_info.umd_line%d: ", line);
        ustr_print(UMD_LINE_CELLS, r.line(line));
        putchar('\n');
    }
    kprintf("display_info.flash_period: %d\n", r.flash_period);
    kprintf("display_info.tally_flash_period: %d\n", r.tally_flash_period);
    kprintf("display_info.justification: %d\n", r.justification[0]);
    kprintf("display_info.color: %d\n", r.color[0]);
    for (u32 slot = 0; slot < UMD_TIME_SLOTS; ++slot) {
        // A type of 0 counts as an unused slot.
        if (!r.tm_type[slot]) continue;
        kprintf("display_info.tm_hour[%d]: %d\n", slot, r.tm_hour[slot]);
        kprintf("display_info.tm_min[%d]: %d\n", slot, r.tm_min[slot]);
        kprintf("display_info.sec[%d]: %d\n", slot, r.sec[slot]);
        kprintf("display_info.msec[%d]: %d\n", slot, r.msec[slot]);
        kprintf("display_info.tm_type[%d]: %d\n", slot, r.tm_type[slot]);
    }
}

// The dump forces its reads, so the records stay pending and a second call shows them again.
void umd_pending_dump() {
    for (u32 id = 0; id < UMD_IDS; ++id)
        if (umd_needs_service(id)) umd_record_dump(id);
}

}  // namespace mv

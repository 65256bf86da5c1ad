/*
 * Holds all names and ids in one table under one mutex. Setters change the live namesets,
 * names_snapshot copies these as a whole, and the nameset getters read the copy without the lock.
 * Input names are stored as UTF-32 with a length and converted on the way in and out. names_init
 * must run first, as input_count is 0 until then and the input names are refused.
 */
#include "libmv/protocols/names.h"

#include <cstring>

#include "bsp/serial/held_prints.h"
#include "lib/util/number.h"
#include "lib/util/unicode/utf8.h"
#include "libvisin/faults/fault_names.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

using Name = char[NAME_LENGTH];

struct Nameset {
    Name name, sources[NAMES_PER_SET], dests[NAMES_PER_SET];
};

struct Input {
    u16 umd_ids[NAME_LEVELS], vgpi_ids[NAME_LEVELS];
    u32 length;
    u_int32 name[NAME_LENGTH];
};

struct NamesetTable {
    u32 input_count;
    // The mutex guards live. The snapshot is written under it too but read without it, so writer
    // and readers must be the same thread.
    Nameset live[NUM_NAMESETS], snapshot[NUM_NAMESETS];
    Input inputs[MAX_VID_INPUTS];
};

ready_mutex lock;
NamesetTable table;

}  // namespace

void names_init() {
    mutex_guard guard(&lock);
    table.input_count = min<u32>(cardinfo_num_video_inputs(), MAX_VID_INPUTS);
    // Fills the live sets alone: until the first names_snapshot the getters give empty names.
    for (u32 n = 0; n < NUM_NAMESETS; ++n) {
        Nameset& set = table.live[n] = {};
        ksnprintf(set.name, NAME_LENGTH, "Nameset %d", n + 1);
        for (u32 i = 0; i < NAMES_PER_SET; ++i) {
            ksnprintf(set.sources[i], NAME_LENGTH, "Source %d", i + 1);
            ksnprintf(set.dests[i], NAME_LENGTH, "Dest. %d", i + 1);
        }
    }
    for (u32 i = 0; i < MAX_VID_INPUTS; ++i) {
        Input& input = table.inputs[i] = {};
        // Ids count on from level to level. With 16 inputs, input 2 has the ids 3, 19 and 35.
        for (u32 level = 0; level < NAME_LEVELS; ++level)
            input.umd_ids[level] = input.vgpi_ids[level] = u16(i + 1 + level * table.input_count);
    }
}

// ---- Inputs' names

bool input_name_set(u32 input, const char* utf8) {
    if (input >= table.input_count) return false;
    mutex_guard guard(&lock);
    Input& in = table.inputs[input];
    // The array isn't cleared first, so the length decides which characters count.
    in.length = u32(utf8_to_utf32(utf8, int(strlen(utf8)), in.name, NAME_LENGTH));
    return true;
}

bool input_name_get(u32 input, u32* length, u_int32* name) {
    if (input >= table.input_count) return false;
    mutex_guard guard(&lock);
    *length = table.inputs[input].length;
    memcpy(name, table.inputs[input].name, sizeof(Input::name));
    return true;
}

bool input_name_get_utf8(u32 input, u32 size, char* name) {
    u32 length;
    u_int32 characters[NAME_LENGTH];
    if (!input_name_get(input, &length, characters)) return false;
    // The conversion works on a copy, outside the lock. One byte is kept back for the terminator;
    // a size of 0 writes nothing and still returns true.
    if (size) name[utf32_to_utf8(characters, int(length), name, int(size - 1))] = 0;
    return true;
}

void input_names_dump() {
    // Declared before the guard, so it ends after the mutex has been released.
    const held_prints page;
    mutex_guard guard(&lock);
    for (u32 i = 0; i < table.input_count; ++i) {
        kprintf("Input %d: ", i + 1);
        print_chars(table.inputs[i].length, table.inputs[i].name);
        putchar('\n');
    }
}

void fault_names_dump() {
    for (const fault_name_t& name : fault_name_table) {
        if (!name.length) continue;
        ustr_print(FAULT_NAME_LENGTH, name.text);
        putchar('\n');
    }
}

// ---- Inputs' ids

using Ids = u16 (Input::*)[NAME_LEVELS];

// The member pointer picks the UMD or the VGPI ids. The bound is the table's size and not
// input_count, so inputs that the card lacks have ids as well.
static u16 get_id(Ids ids, u32 input, u32 level) {
    mutex_guard guard(&lock);
    return input < MAX_VID_INPUTS && level < NAME_LEVELS ? (table.inputs[input].*ids)[level] : 0;
}

static void set_id(Ids ids, u32 input, u32 level, u16 id) {
    mutex_guard guard(&lock);
    if (input < MAX_VID_INPUTS && level < NAME_LEVELS) (table.inputs[input].*ids)[level] = id;
}

u16 names_get_umd_id(u32 input, u32 level) { return get_id(&Input::umd_ids, input, level); }
u16 names_get_vgpi_id(u32 input, u32 level) { return get_id(&Input::vgpi_ids, input, level); }
void names_set_umd_id(u32 input, u32 level, u16 id) { set_id(&Input::umd_ids, input, level, id); }
void names_set_vgpi_id(u32 input, u32 level, u16 id) { set_id(&Input::vgpi_ids, input, level, id); }

// ---- Namesets

static void copy_name(Name& to, const char* from) {
    // Zeros go in first, so nothing of a longer old name remains. A source of 32 characters or
    // more fills the array and is cut there without a terminator; the index is tested before the
    // character, since a stored name may lack one too.
    memset(to, 0, NAME_LENGTH);
    for (u32 i = 0; i < NAME_LENGTH && from[i]; ++i) to[i] = from[i];
}

static void set_name(Name& to, const char* from) {
    mutex_guard guard(&lock);
    copy_name(to, from);
}

// The default index lets a set be checked by itself.
static bool exists(u32 set, u32 index = 0) { return set < NUM_NAMESETS && index < NAMES_PER_SET; }

void nameset_set_name(u32 set, const char* name) {
    if (exists(set)) set_name(table.live[set].name, name);
}
void nameset_set_source_name(u32 set, u32 source, const char* name) {
    if (exists(set, source)) set_name(table.live[set].sources[source], name);
}
void nameset_set_dest_name(u32 set, u32 dest, const char* name) {
    if (exists(set, dest)) set_name(table.live[set].dests[dest], name);
}

void names_snapshot() {
    mutex_guard guard(&lock);
    // One lock for all 8 * 73 * 32 = 18688 bytes, so the copy can't hold half of a name that is
    // being set.
    memcpy(table.snapshot, table.live, sizeof table.live);
}

constexpr char UNASSIGNED[] = "unassigned";

void nameset_get_name(u32 set, Name& name) {
    copy_name(name, exists(set) ? table.snapshot[set].name : UNASSIGNED);
}
void nameset_get_source_name(u32 set, u32 source, Name& name) {
    copy_name(name, exists(set, source) ? table.snapshot[set].sources[source] : UNASSIGNED);
}
void nameset_get_dest_name(u32 set, u32 dest, Name& name) {
    copy_name(name, exists(set, dest) ? table.snapshot[set].dests[dest] : UNASSIGNED);
}

}  // namespace mv

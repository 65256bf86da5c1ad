// What things are called: the inputs' names, the UMD and the VGPI that belong to an input at each of three
// levels, and eight sets of names for sources and destinations. Any thread may call. All numbers count from
// 0, and a setter ignores those that are out of range.
#pragma once
#include "lib/util/unicode/ustr.h"

namespace mv {

constexpr u32 NAME_LENGTH = 32;  // a name of this length has no terminator
constexpr u32 NUM_NAMESETS = 8, NAMES_PER_SET = 36, NAME_LEVELS = 3;

void names_init();

// ---- Inputs' names. False, and nothing is written, when the card has no such input.
bool input_name_set(u32 input, const char* utf8);
bool input_name_get(u32 input, u32* length, u_int32* name);  // fills NAME_LENGTH characters
bool input_name_get_utf8(u32 input, u32 size, char* name);   // always terminated
void input_names_dump();
void fault_names_dump();

// ---- Inputs' ids, 0 when input or level is out of range. A VGPI id counts from 1.
u16 names_get_umd_id(u32 input, u32 level);
u16 names_get_vgpi_id(u32 input, u32 level);
void names_set_umd_id(u32 input, u32 level, u16 id);
void names_set_vgpi_id(u32 input, u32 level, u16 id);

// ---- Namesets
void nameset_set_name(u32 set, const char* name);
void nameset_set_source_name(u32 set, u32 source, const char* name);
void nameset_set_dest_name(u32 set, u32 dest, const char* name);

// For the thread "render" alone: the getters read its last snapshot. Out of range they give "unassigned".
void names_snapshot();
void nameset_get_name(u32 set, char (&name)[NAME_LENGTH]);
void nameset_get_source_name(u32 set, u32 source, char (&name)[NAME_LENGTH]);
void nameset_get_dest_name(u32 set, u32 dest, char (&name)[NAME_LENGTH]);

}  // namespace mv

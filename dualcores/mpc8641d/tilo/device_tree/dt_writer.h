// Writes a flattened device tree into a cleared buffer, and prints one. The structure grows from the front
// and the names from the back; the writer's user sees to it that they do not meet.
#pragma once
#include <initializer_list>
#include <span>

#include "bsp/space.h"
#include "dualcores/mpc8641d/tilo/tilo.h"

namespace tilo {

void dt_init(u8* blob, u32 size);
void dt_begin_node(u8* blob, const char* name);
void dt_end_node(u8* blob);
void dt_end(u8* blob);
void dt_finish_struct(u8* blob);  // from here on only the reserve map is written
void dt_add_reserve(u8* blob, u64 address, u64 size);
void dt_end_reserve(u8* blob);

void dt_add_property(u8* blob, const char* name, const void* value, u32 length);
void dt_add_property_integer(u8* blob, const char* name, u32 cell);
void dt_add_property_integers(u8* blob, const char* name, std::span<const u32> cells);
void dt_add_property_string(u8* blob, const char* name, const char* text);
void dt_add_property_strings(u8* blob, const char* name, std::initializer_list<const char*> texts);
void dt_add_property_bytes(u8* blob, const char* name, std::span<const u8> bytes);
// `count` entries of a + b cells each.
void dt_add_property_tuples(u8* blob, const char* name, u32 a, u32 b, u32 count, const u32* cells);
u32 dt_add_phandle(u8* blob);  // 4, 8, 12 ... for as long as the loader runs
u32 dt_find_add_string(u8* blob, const char* name);

// An address and a size, each in the last of its cells.
void cells_set(u32* cells, u32 address, u32 size, u32 address_cells, u32 size_cells);
void space_cells(const space_t* node, u32* cells, u32 address_cells, u32 size_cells);

void dt_dump(const u8* blob);

}  // namespace tilo

// For a developer at a command line: memory and registers as they are, and a serial line set up by hand. What
// is displayed is read once, with accesses of the unit's width.
#pragma once
#include "lib/util/types.h"

namespace mv {

void mem_dump(u32 start, u32 end);  // only the first 2 KB and the last one
// Units of 4, 2 or 1 bytes, shown as numbers and as characters; `address` is what the rows are labelled with.
int mem_display(u32 address, u32 from, u32 unit, s32 count, u32 per_line);
// The command "md": md.l ADDRESS COUNT, in hexadecimal. Bit 0 of the flag shows what follows the last time.
int do_mem_display(u32 flag, int argc, const char* const* argv);
void hex_dump(const void* buffer, u32 length);

u32 parse_number(const char* text, const char** end, u32 base);
bool parse_address(const char* text, u32* address);  // hexadecimal; false: it was refused, with a message
// The width that a command's name asks for, as in md.w: 4, 2 or 1; -2 for ".s", -1 for any other letter.
int size_suffix(const char* name, int otherwise);

int duart_init(u32 port);  // 115200 baud, the line format stays as it is

}  // namespace mv

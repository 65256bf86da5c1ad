// Small values on the console, mostly for dumps. A prefix or suffix may be null.
#pragma once
#include "lib/util/types.h"

namespace mv {

void print_quad(const u8* bytes, const char* prefix, const char* suffix);   // "[10 0 0 1]"
void print_pair(const s32* words, const char* prefix, const char* suffix);  // "[1920 1080]"
// The lowest n bits, the highest first. Prefix and suffix are lines of their own.
void print_bits(u32 mask, u32 n, const char* prefix, const char* suffix);
// "0A, FF", or "none".
void print_bytes_hex(u32 count, const u8* bytes, const char* prefix, const char* suffix);
void print_hex_list(u32 count, const u8* bytes);  // "[0A,FF]" and a line end
void print_signed_fixed2(double x);               // "+1.05"

// The first and the last line of a box of asterisks. Without a title there is no first line.
void print_box_title(const char* title);
void print_box_end();

}  // namespace mv

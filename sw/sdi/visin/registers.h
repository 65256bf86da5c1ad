// How the files of the input layer reach the registers of an input; nobody else needs this. Many of these
// registers mean one thing when read and another when written, and an input that the card lacks is a panic.
#pragma once
#include <assert.h>

#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/sdi/visin_counts.h"

namespace mv::visin {

u32 bank_of(u32 src);
hw_reg reg_of(u32 src, u32 r);
hw_reg reg_in_bank_of(u32 src, u32 r);  // the same, whose panic names the bank

constexpr u32 bits(u64 value, u32 shift, u32 width) { return u32(value >> shift & ((u64(1) << width) - 1)); }

// ---- Many registers at once, by DMA. False: it failed.
constexpr u64 UNREAD = ~u64(0);  // what is left where a transfer has not come
[[nodiscard]] bool read_block(hw_reg first, u64* block, u32 count);  // align the block to 32 bytes
[[nodiscard]] bool read_24_bit_words(hw_reg first, u32* words, u32 count);

}  // namespace mv::visin

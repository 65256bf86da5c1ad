// What the log looks like in the flash, big-endian. The header and each record begin with a word of ones and
// a state word, which goes from being written to complete to deleted as pairs of its bits are cleared.
//
//     header       ones, state | version A, version B
//     directory    ones, state | name of 16 bytes | allocation id (16 bits), ones
//     allocation   ones, state | id, number of blocks (16 bits each), size | block ids, four a group | zeros
#pragma once
#include "fs/sffs/region.h"
#include "lib/util/number.h"

namespace mv::sffs {

constexpr u32 ONES = 0xFFFFFFFF;

// The pair that each stage clears, and all the bits that are left then.
constexpr u32 BEGUN_BITS = 0xC0000000, COMPLETE_BITS = 0x30000000, DELETED_BITS = 0x0C000000;
constexpr u32 STAGE_BITS = BEGUN_BITS | COMPLETE_BITS | DELETED_BITS;
enum stage_t : u32 { BEING_WRITTEN = COMPLETE_BITS | DELETED_BITS, COMPLETE = DELETED_BITS, DELETED = 0 };
enum recordType_t : u32 { HEADER = 0x03FFFFCF, DIRECTORY = 0x03FFFFFC, ALLOCATION = 0x03FFFFF3 };

constexpr u64 firstGroup(recordType_t type, stage_t stage) { return u64(ONES) << 32 | u32(type) | stage; }

constexpr u64 VERSION = 1;  // A and B as one group; of a log of version 0 no record can be read
constexpr u32 HEADER_SIZE = 16, DIR_RECORD_SIZE = 32, FAT_FIXED_SIZE = 16;
constexpr u32 FATRecordSize(u32 num) { return FAT_FIXED_SIZE + round_up(2 * num, GROUP) + GROUP; }

}  // namespace mv::sffs

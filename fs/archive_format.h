// What the archive's readers share: where things stand in its headers. Numbers are big-endian.
#pragma once
#include "lib/util/bytes.h"

namespace mv {

enum : u32 {
    DIRECTORY_COUNT = 107,
    DIRECTORY_CRC = 108,
    DIRECTORY_BYTES = 112,

    ENTRY_NAME = 0,
    ENTRY_NAME_BYTES = 52,
    ENTRY_SIZE = 52,
    ENTRY_DATA_CRC = 56,
    ENTRY_CRC = 112,
    ENTRY_BYTES = 116,
};

constexpr u16 ARCHIVE_CRC_START = 0xFFFF;
u16 archive_crc(const u8* data, u32 n, u16 crc = ARCHIVE_CRC_START);

// A header's sum covers the bytes before it and two zeros: the upper half of the word in which it stands.
inline u16 directory_crc(const u8* directory) { return archive_crc(directory, DIRECTORY_CRC + 2); }
inline u16 entry_crc(const u8* entry) { return archive_crc(entry, ENTRY_CRC + 2); }

}  // namespace mv

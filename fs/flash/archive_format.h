// What the archive's readers share: its headers, as bytes and decoded.
#pragma once
#include "lib/util/bytes.h"

namespace mv {

enum : u32 {  // where things stand; numbers are big-endian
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

struct comp_header_t {  // of the directory
    u8 entries;
    u32 crc;
};
comp_header_t comp_header(const u8* directory);

struct comp_entry_t {
    char filename[ENTRY_NAME_BYTES + 1];
    u32 size;     // of the data behind the header
    u32 filecrc;  // over the data
    u32 crc;
};
comp_entry_t comp_entry(const u8* entry);

}  // namespace mv

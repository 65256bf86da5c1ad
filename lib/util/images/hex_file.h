// Firmware images for other chips, kept as Intel-hex text. Addresses count from the first record's segment.
#pragma once
#include "lib/util/types.h"

namespace mv {

class EStreamBuf;

struct hex_record {
    u8 count;     // of the data bytes
    u16 address;  // within the segment
    s32 type;
    u8 data[255];
};
int hex_read_record(EStreamBuf* stream, hex_record* record);  // 1, or 0 for a damaged one

// Fills in what the file holds. False, with a message on the console, when any of it is unfit: the image is
// of no use then.
bool parse_hex_file(const char* path, int size, u8* image);

}  // namespace mv

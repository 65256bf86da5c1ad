#include "lib/util/images/hex_file.h"

#include <cstring>

#include "fs/streams/file_stream.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {

enum hex_type : s32 { HEX_DATA, HEX_END, HEX_SEGMENT, HEX_START };

constexpr char DAMAGED[] = "Error: Damaged or unknown record in hex file";

// Adds the bytes to the sum.
static bool read_bytes(EStreamBuf* stream, u8* bytes, u32 n, u8* sum) {
    for (u32 i = 0; i < n; ++i) {
        const u32 high = digit_value(char(stream->sbumpc())), low = digit_value(char(stream->sbumpc()));
        if (high > 15 || low > 15) return false;
        bytes[i] = u8(high << 4 | low);
        *sum = u8(*sum + bytes[i]);
    }
    return true;
}

int hex_read_record(EStreamBuf* stream, hex_record* record) {
    u8 header[4], checksum, sum = 0;
    stream->sbumpc();  // the colon
    if (!read_bytes(stream, header, sizeof header, &sum)) return 0;
    record->count = header[0];
    record->address = load_be16(header + 1);
    record->type = header[3];
    if (record->type == HEX_END) return 1;
    if (!read_bytes(stream, record->data, record->count, &sum) || !read_bytes(stream, &checksum, 1, &sum))
        return 0;
    for (int c = stream->sgetc(); c != ':' && c != -1; c = stream->sgetc()) stream->sbumpc();
    return sum == 0;
}

static bool read_segment(const hex_record& record, s32* base) {
    *base = load_be16(record.data) * 16;
    return record.type == HEX_SEGMENT && record.count >= 2;
}

// Returns what is wrong with the file, or null.
static const char* read_image(EStreamBuf* file, int size, u8* image) {
    hex_record r = {};
    s32 origin, base;
    if (!hex_read_record(file, &r) || !read_segment(r, &origin))
        return "Error: Expected segment address on first line of hex file";
    base = origin;
    while (file->sgetc() != -1) {
        if (!hex_read_record(file, &r)) return DAMAGED;
        if (r.type == HEX_END) return nullptr;
        if (r.type == HEX_START) continue;
        if (r.type == HEX_DATA) {
            const s32 offset = base - origin + r.address;
            if (offset < 0 || offset + r.count > size) return "Error: Hex file buffer overflow!";
            std::memcpy(image + offset, r.data, r.count);
        } else if (!read_segment(r, &base)) {
            return DAMAGED;
        }
    }
    return nullptr;
}

bool parse_hex_file(const char* path, int size, u8* image) {
    u8 buffer[512];
    EFileBuf file;
    file.setbuf(buffer, sizeof buffer);
    if (file.open(path, 'r') < 0) {
        kprintf("Error: Unable to open hex file %s\n", path);
        return false;
    }
    const char* error = read_image(&file, size, image);
    if (error) puts(error);
    return !error;
}

}  // namespace mv

// Files on their way into a converter's RAM and flash, and their CRC.
#include <assert.h>

#include <cstring>

#include "fs/streams/file_stream.h"
#include "lib/util/digests/crc16.h"
#include "lib/util/images/hex_file.h"
#include "lib/util/number.h"
#include "libmv/dp/gprobe/gprobe_interface.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- The CRC

constexpr u16 CRC_START = 0x1021;

u16 GProbeInterface::crc16_update(u8 byte, u16 crc) { return u16(crc << 8) ^ crc16_table[crc >> 8 ^ byte]; }

u16 GProbeInterface::crc16(const u8* buffer, u32 length) {
    u16 crc = CRC_START;
    for (u32 i = 0; i < length; ++i) crc = crc16_update(buffer[i], crc);
    return crc;
}

u16 GProbeInterface::crc16_stream(EStreamBuf* stream, u32 count) {
    u16 crc = CRC_START;
    for (; count > 0 && stream->sgetc() != -1; --count) crc = crc16_update(u8(stream->sbumpc()), crc);
    return crc;
}

bool GProbeInterface::check_file_crc(const char* path, u32 count, u16 expected, u16* file_crc) {
    assert(file_crc);
    u8 buffer[512];
    EFileBuf file;
    file.setbuf(buffer, sizeof buffer);
    if (file.open(path, 'r') < 0) return false;
    *file_crc = crc16_stream(&file, count);
    return *file_crc == expected;
}

// ---- Uploads

static bool open(EFileBuf& file, const char* path) {
    if (file.open(path, 'r') == 0) return true;
    kprintf("\n*  ERROR! Failed to open file %s\n", path);
    return false;
}

bool GProbeInterface::read_ram_image(const char* path, u32 size, bool is_hex) {
    std::memset(_image, 0, size);
    if (is_hex) {
        if (parse_hex_file(path, int(size), _image)) return true;
        kprintf("\n*  ERROR! Unable to parse hex file %s\n", path);
        return false;
    }
    EFileBuf file;
    if (!open(file, path)) return false;
    file.xsgetn(_image, size);
    return true;
}

bool GProbeInterface::upload_to_ram(const char* path, u32 ram_address, u32 size, bool is_hex) {
    constexpr u32 CHUNK = 248, ATTEMPTS = 4;
    assert(size <= MAX_RAM_IMAGE);
    if (!read_ram_image(path, size, is_hex)) return false;
    for (u32 offset = 0; offset < size; offset += CHUNK) {
        u32 failures = 0;
        while (!send_command(RAM_WRITE, _image + offset, min(CHUNK, size - offset), ram_address + offset))
            if (++failures == ATTEMPTS) return false;
    }
    delay_ms(50);
    return true;
}

bool GProbeInterface::upload_binary(const char* path, u32 flash_address, u32 size, u32 chunk) {
    constexpr u32 ATTEMPTS = 7, CHUNKS_A_DOT = 32;
    assert(chunk > 0 && chunk <= MAX_FLASH_CHUNK);
    kprintf("\n*  Begin uploading binary");
    EFileBuf file;
    if (!open(file, path)) return false;
    for (u32 offset = 0, chunks = 1; offset < size; ++chunks) {
        const u32 length = file.xsgetn(_image, min(chunk, size - offset));
        if (length == 0) break;
        for (u32 attempt = 1; !send_command(FLASH_WRITE, _image, length, flash_address + offset); ++attempt) {
            putchar('!');
            if (attempt < ATTEMPTS) continue;
            puts("\n*  Binary file upload failed, retry amount exceeded !");
            return false;
        }
        offset += length;
        if (chunks % CHUNKS_A_DOT == 0) putchar('.');
    }
    puts("done");
    return true;
}

}  // namespace mv

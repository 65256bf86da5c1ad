// The archive read through a descriptor.
#include <cstring>

#include "fs/flash/archive.h"
#include "fs/flash/archive_format.h"
#include "fs/flash/flash.h"
#include "lib/util/number.h"
#include "lib/util/text.h"

namespace mv {

// A short read at the end of the flash counts as a failure, like the -1 of a closed descriptor.
static bool read(int d, void* buffer, u32 n) { return bf_read(d, buffer, n) == int(n); }

// Returns the number of entries and stops before the first one.
static u32 read_directory(int d, u32 archive) {
    u8 directory[DIRECTORY_BYTES];
    bf_seek(d, archive);
    if (!read(d, directory, sizeof directory)) return 0;
    const comp_header_t header = comp_header(directory);
    // Yields 0 for a damaged directory and for an empty one alike. On success the position is at
    // the first entry's header.
    return directory_crc(directory) == header.crc ? header.entries : 0;
}

struct package_entry : comp_entry_t {
    u32 data;  // where it begins
};

// Stops before its data, which lies within the flash.
static bool read_entry(int d, package_entry* e) {
    u8 header[ENTRY_BYTES];
    if (!read(d, header, sizeof header)) return false;
    *e = {comp_entry(header), u32(bf_tell(d))};
    // The header was read whole, so data is not beyond the flash size and the subtraction can't
    // wrap, whereas e->data + e->size could.
    return entry_crc(header) == e->crc && e->size <= u32(bf_size(d)) - e->data;
}

static bool read_entry_of(int d, u32 archive, u32 data, package_entry* e) {
    // The header stands right before its data. If data is below ENTRY_BYTES, the seek position
    // wraps far past the end of the flash, and reading the header fails.
    return read_directory(d, archive) && bf_seek(d, data - ENTRY_BYTES) == 0 && read_entry(d, e);
}

static bool data_good(int d, const package_entry& e) {
    u8 piece[256];
    // The sum is carried from piece to piece. For an entry without data it stays at this start
    // value, which filecrc must then equal.
    u16 crc = ARCHIVE_CRC_START;
    for (u32 left = e.size, count; left; left -= count) {
        count = min<u32>(left, sizeof piece);
        if (!read(d, piece, count)) return false;
        crc = archive_crc(piece, count, crc);
    }
    return crc == e.filecrc;
}

// The next entry with its data: where they begin, or 0.
static u32 read_whole_entry(int d) {
    package_entry e;
    return read_entry(d, &e) && data_good(d, e) ? e.data : 0;
}

u32 package_find_entry(int d, u32 archive, const char* name, u32* size) {
    package_entry e;
    // A damaged header ends the search, since its size can't be relied on to find the next one.
    for (u32 left = read_directory(d, archive); left && read_entry(d, &e); --left) {
        // A name that fills its whole field has no end there and is nobody's.
        if (std::memchr(e.filename, 0, ENTRY_NAME_BYTES) && !std::strcmp(e.filename, name)) {
            // Only the entry that was asked for has its data checked. If that fails, the search
            // does not go on to another of the same name, and *size is left alone.
            if (!data_good(d, e)) return 0;
            *size = e.size;
            return e.data;
        }
        bf_seek(d, e.data + e.size);
    }
    return 0;
}

u32 flash_archive_find(const char* name, u32* size) {
    const int d = bf_open(name);
    // Needs no check of d: with -1 the directory can't be read, and the result is 0.
    const u32 data = package_find_entry(d, ARCHIVE_OFFSET, name, size);
    bf_close(d);
    return data;
}

u32 package_verify_first(int d, u32 archive) { return read_directory(d, archive) ? read_whole_entry(d) : 0; }

// Expects a data offset from an earlier call. Data at 0x1000 with a size of 0x200 puts the next
// header at 0x1200 and its data at 0x1274. The directory's count is not consulted: the walk ends
// with 0 where no good entry follows.
u32 package_verify_next(int d, u32 archive, u32 data) {
    package_entry e;
    if (!read_entry_of(d, archive, data, &e)) return 0;
    bf_seek(d, e.data + e.size);
    return read_whole_entry(d);
}

// Checks the directory and the entry's header, but does not read the data.
u32 package_entry_size(int d, u32 archive, u32 data) {
    package_entry e;
    return read_entry_of(d, archive, data, &e) ? e.size : 0;
}

char* package_entry_name(int d, u32 archive, u32 data, char* buffer, u32 size) {
    package_entry e;
    const bool found = read_entry_of(d, archive, data, &e);
    // Gives an empty name when the entry is not found, and passes on a size of at most 52, however
    // large the buffer is.
    strrcpy(buffer, found ? e.filename : "", min<u32>(size, ENTRY_NAME_BYTES));
    return buffer;
}

}  // namespace mv

#include "fs/flash/archive.h"

#include <cstring>

#include "board/door.h"
#include "bsp/board_support.h"
#include "fs/flash/archive_format.h"
#include "fs/flash/nor.h"
#include "lib/util/digests/crc16.h"
#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {

const archive_reader comp_archive("comp", "", "", 0xF0000000 + ARCHIVE_OFFSET);
archive_reader bflf_archive("bflf", "bflf: ", "bflf ", 0);

u16 archive_crc(const u8* data, u32 n, u16 crc) {
    for (; n; --n) crc = u16(crc16_table[crc >> 8] ^ (crc << 8 | *data++));
    return crc;
}

// How many bytes of the flash there are from a place on.
static u32 bytes_from(const u8* place) {
    const u8 *start = nor_map(0, 0), *end = start + nor.size;
    return nor.size && place >= start && place < end ? u32(end - place) : 0;
}

comp_header_t comp_header(const u8* directory) {
    return {directory[DIRECTORY_COUNT], load_be32(directory + DIRECTORY_CRC)};
}

comp_entry_t comp_entry(const u8* entry) {
    comp_entry_t e = {
        {}, load_be32(entry + ENTRY_SIZE), load_be32(entry + ENTRY_DATA_CRC), load_be32(entry + ENTRY_CRC)};
    std::memcpy(e.filename, entry + ENTRY_NAME, ENTRY_NAME_BYTES);
    return e;
}

static const u8* data_of(const u8* entry) { return entry + ENTRY_BYTES; }
static const u8* after(const u8* entry) { return data_of(entry) + load_be32(entry + ENTRY_SIZE); }

bool archive_reader::directory_good(const u8* directory) const {
    if (bytes_from(directory) < DIRECTORY_BYTES) return false;
    const u32 crc = directory_crc(directory), stored = comp_header(directory).crc;
    if (crc != stored) kprintf("%sch=%p ck=%08lx ch->crc=%08lx\n", _directory_text, directory, crc, stored);
    return crc == stored;
}

bool archive_reader::sum_good(const u8* entry, const char* field, u32 crc, u32 stored) const {
    if (crc == stored) return true;
    kprintf("%ssch->filename=%s\n", _entry_text, comp_entry(entry).filename);
    kprintf("%ssch=%p, ck=%08lx sch->%s=%08lx\n", _entry_text, entry, crc, field, stored);
    return false;
}

// An entry whose file would reach beyond the flash is as bad as one with a wrong sum.
bool archive_reader::entry_good(const u8* entry) const {
    const u32 room = bytes_from(entry);
    if (room < ENTRY_BYTES) return false;
    const comp_entry_t e = comp_entry(entry);
    return sum_good(entry, "crc", entry_crc(entry), e.crc) && e.size <= room - ENTRY_BYTES;
}

bool archive_reader::data_good(const u8* entry) const {
    const comp_entry_t e = comp_entry(entry);
    return sum_good(entry, "filecrc", archive_crc(data_of(entry), e.size), e.filecrc);
}

const u8* archive_reader::directory() const {
    const u8* found = _base ? to_pointer<const u8>(_base) : nullptr;
    return found && directory_good(found) ? found : nullptr;
}

const u8* archive_reader::find(const char* name, u32* size) const {
    if (!_base) kprintf("%s WARNING not initialized\n", _name);
    const u8* archive = directory();
    if (!archive) return nullptr;
    const u8* entry = archive + DIRECTORY_BYTES;
    for (u32 left = comp_header(archive).entries; left; --left, entry = after(entry)) {
        if (!entry_good(entry)) return nullptr;
        const comp_entry_t e = comp_entry(entry);
        if (std::strncmp(e.filename, name, ENTRY_NAME_BYTES)) continue;
        if (!data_good(entry)) return nullptr;
        *size = e.size;
        return data_of(entry);
    }
    return nullptr;
}

const u8* archive_reader::first_entry() const {
    const u8* archive = directory();
    return archive && entry_good(archive + DIRECTORY_BYTES) ? archive + DIRECTORY_BYTES : nullptr;
}

const u8* archive_reader::next_entry(const u8* entry) const {
    do {
        entry = after(entry);
        if (!entry_good(entry)) return nullptr;
    } while (!data_good(entry));
    return entry;
}

int archive_reader::verify(u32 base) const {
    const u8* archive = to_pointer<const u8>(base ? base : _base);
    if (!directory_good(archive)) return 0;
    const u8* entry = archive + DIRECTORY_BYTES;
    for (u32 left = comp_header(archive).entries; left; --left, entry = after(entry)) {
        bsp_watchdog_strobe();
        if (!entry_good(entry) || !data_good(entry)) return 0;
    }
    return 1;
}

int archive_reader::open(comp_handle_t* file, const char* name) const {
    *file = {};
    file->data = find(name, &file->size);
    return file->data ? 0 : -1;
}

int archive_reader::read(const comp_handle_t* file, u32 offset, void* buffer, u32 count) const {
    if (offset >= file->size || count == 0) return 0;
    count = min(count, file->size - offset);
    const u8* from = file->data + offset;
    for (;;) {
        std::memcpy(buffer, from, count);
        sync();
        cache_flush(from, count);
        sync();
        if (!std::memcmp(buffer, from, count)) return int(count);
        kprintf("%s read failed. memory compare doesn't match\n", _name);
    }
}

}  // namespace mv

/*
 * Turns the bytes that fatfs_read and fatfs_write move into 32-byte directory entries and matches
 * them with names. Lookups run through directory_cursor, which gathers long-name parts until it
 * meets the entry they belong to; fatfs_walk_path repeats this for each component and points the
 * same record at the next directory. Attaching a record anew drops what its buffer holds, so
 * fatfs_dir_add and fatfs_dir_delete flush at their end, while after a bare fatfs_write_entry the
 * caller must do so.
 */
#include "fs/fat/directory.h"

#include <cstring>

#include "bsp/time/calendar.h"
#include "bsp/time/tod.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/quotient.h"

namespace mv {

// Forgets the remembered place in the chain and the buffer, without writing it, so a dirty record
// must be flushed before. next_open stays as it was.
void fatfs_attach(fatfs_file* f, u32 first, u32 size, u32 parent, u32 entry) {
    f->first = first;
    f->size = size;
    f->parent = parent;
    f->entry = entry;
    f->chain_cluster = 0;
    f->buffer_state = 0;
    f->changed = false;
}

void fatfs_attach_directory(fatfs_file* dir, u32 first) {
    fatfs_attach(dir, first, DIRECTORY_SIZE, NO_PARENT, 0);
}

u32 fatfs_root(const fatfs_volume* fs) { return fs->type == FAT32 ? fs->RootClus : FIXED_ROOT; }

// ---- Entries

int fatfs_read_entry(fatfs_volume* fs, fatfs_file* dir, u32 index, directory_entry* e, int* err) {
    // At the end of a directory the read is short and may leave err as it was. Callers that must
    // tell the end from a failure pass an int set to 0.
    return fatfs_read(fs, dir, index * sizeof *e, e, sizeof *e, err) == sizeof *e ? 0 : -1;
}

int fatfs_write_entry(fatfs_volume* fs, fatfs_file* dir, u32 index, const directory_entry& e, int* err) {
    return fatfs_write(fs, dir, index * sizeof e, &e, sizeof e, err) == sizeof e ? 0 : -1;
}

u32 entry_cluster(const fatfs_volume* fs, const directory_entry& e) {
    const u32 high = fs->type == FAT32 ? load_le16(e.bytes + 20) : 0;  // others keep something else there
    const u32 cluster = high << 16 | load_le16(e.bytes + 26);
    return !cluster || valid_link(fs, cluster) ? cluster : 1;
}

void set_entry_cluster(directory_entry* e, u32 cluster) {
    store_le16(e->bytes + 20, u16(cluster >> 16));
    store_le16(e->bytes + 26, u16(cluster));
}

void set_entry_created(directory_entry* e) {
    tod_time now;
    get_timeofday(&now);
    tm t;
    time_to_tm(&now.seconds, &t);
    store_le16(e->bytes + 14, u16(t.tm_hour << 11 | t.tm_min << 5 | t.tm_sec / 2));
    // The date counts years from 1980, tm_year from 1900; an earlier year becomes 1980. 5 March
    // 2024 has tm_year 124 and tm_mon 2: 44 << 9 | 3 << 5 | 5 = 0x5865.
    store_le16(e->bytes + 16, u16(max(t.tm_year - 80, 0) << 9 | (t.tm_mon + 1) << 5 | t.tm_mday));
}

directory_entry new_entry(u8 attribute, u32 cluster) {
    directory_entry e = {};
    e.bytes[11] = attribute;
    set_entry_created(&e);
    store_le16(e.bytes + 22, 0x0841);
    store_le16(e.bytes + 24, 0x2D46);
    set_entry_cluster(&e, cluster);
    return e;
}

bool directory_cursor::next(fatfs_volume* fs, fatfs_file* dir) {
    full.drop();
    while (index < MOST_ENTRIES) {
        if (fatfs_read_entry(fs, dir, index, &entry, &error) < 0 || entry.is_end()) return false;
        ++index;
        if (entry.is_deleted()) continue;
        if (entry.is_long_name())
            full.add(entry);
        else if (entry.is_label())
            full.drop();
        else
            return true;
    }
    return false;
}

// ---- Names

int fatfs_dir_find(fatfs_volume* fs, fatfs_file* dir, const char* name, directory_entry* e, int* err) {
    const u32 length = component_length(name);
    directory_cursor at;
    while (at.next(fs, dir)) {
        if (!entry_matches(at.entry, at.full, name, length)) continue;
        *e = at.entry;
        return int(at.index) - 1;
    }
    // fatfs_create and fatfs_mkdir rely on this difference: they add an entry after NET_NO_FILE
    // alone, not after a failed read.
    return fail(err, at.error ? net_error(at.error) : NET_NO_FILE);
}

const char* fatfs_walk_path(fatfs_volume* fs, fatfs_file* dir, const char* path, int* err) {
    fatfs_attach_directory(dir, fatfs_root(fs));
    while (const char* const slash = strchr(path, '/')) {
        directory_entry e;
        if (fatfs_dir_find(fs, dir, path, &e, err) < 0) return nullptr;
        const u32 first = entry_cluster(fs, e);
        // Without a valid first cluster, entries added later would go to a new chain that no entry
        // names.
        if (!e.is_directory() || !valid_link(fs, first)) {
            fail(err, NET_NOT_A_DIRECTORY);
            return nullptr;
        }
        fatfs_attach_directory(dir, first);
        path = slash + 1;
    }
    return path;
}

static bool short_name_taken(fatfs_volume* fs, fatfs_file* dir, const u8* short_name, int* error) {
    directory_cursor at;
    while (at.next(fs, dir)) {
        if (memcmp(at.entry.bytes, short_name, 11) == 0) return true;
    }
    *error = at.error;
    return false;
}

// ---- New entries

// The first of `count` neighbouring free entries, or -1. `at_end`: they replace the end of the directory.
static int find_place(fatfs_volume* fs, fatfs_file* dir, u32 count, bool* at_end, int* err) {
    const u32 most = dir->first == FIXED_ROOT ? fs->RootEntCnt : MOST_ENTRIES;
    u32 start = 0;
    // start moves behind each entry in use, so start to i - 1 are free. With count 3, entries 0
    // and 2 in use and the rest deleted, start becomes 3, and i = 6 ends the search.
    for (u32 i = 0; start + count <= most; ++i) {
        if (i == start + count) return int(start);
        directory_entry e;
        int error = 0;
        *at_end = fatfs_read_entry(fs, dir, i, &e, &error) < 0 || e.is_end();
        if (error) return fail(err, net_error(error));
        if (*at_end) return int(start);
        if (!e.is_deleted()) start = i + 1;
    }
    return fail(err, NET_NO_SPACE);
}

// Written from the last entry to the first, a card that is pulled meanwhile never shows half a directory.
static int write_entries(fatfs_volume* fs, fatfs_file* dir, u32 index, const directory_entry& e,
                         const char* name, u32 length, bool at_end, int* err) {
    directory_entry next;
    int error = 0;
    // The new entries cover the old end marker, and leftovers behind it would come to life. So a
    // new end is set there first, while the old one still hides it.
    const bool goes_on = at_end && fatfs_read_entry(fs, dir, index + 1, &next, &error) == 0 && !next.is_end();
    if (error) return fail(err, net_error(error));
    if (goes_on && fatfs_write_entry(fs, dir, index + 1, {}, err) < 0) return -1;
    if (fatfs_write_entry(fs, dir, index, e, err) < 0) return -1;
    const u8 checksum = short_name_checksum(e.bytes);
    for (u32 part = 1; (part - 1) * LONG_PART < length; ++part) {
        if (fatfs_write_entry(fs, dir, index - part, long_name_part(name, length, part, checksum), err) < 0)
            return -1;
    }
    return fatfs_flush(fs, dir, err);
}

int fatfs_dir_add(fatfs_volume* fs, fatfs_file* dir, const char* name, directory_entry* e, u8 attribute,
                  u32 cluster, int* err) {
    const u32 length = u32(strlen(name));
    if (length > LONGEST_NAME) return fail(err, NET_NAME_TOO_LONG);

    *e = new_entry(attribute | 0x20, cluster);
    const bool exact = short_name_of(name, length, e->bytes);
    if (e->bytes[0] == ' ') return fail(err, NET_INVALID_PARAMETER);  // nothing but dots and spaces
    int error = 0;
    // A failed scan counts as "not taken", which also ends the loop below; error then stops the
    // call before anything is written.
    if (!exact || short_name_taken(fs, dir, e->bytes, &error)) {
        u32 n = 1;
        do short_name_number(e->bytes, n);
        while (short_name_taken(fs, dir, e->bytes, &error) && ++n <= 32768);
    }
    if (error) return fail(err, net_error(error));

    const u32 parts = quotient_up<u32>(length, LONG_PART);
    bool at_end;
    const int place = find_place(fs, dir, parts + 1, &at_end, err);
    if (place < 0) return -1;
    // The long-name parts come first: a name of 20 characters needs two of 13, so with place 5
    // they take 5 and 6, and the 8.3 entry takes 7.
    const u32 index = u32(place) + parts;
    return write_entries(fs, dir, index, *e, name, length, at_end, err) < 0 ? -2 : int(index);
}

int fatfs_dir_delete(fatfs_volume* fs, fatfs_file* dir, u32 index, int* err) {
    directory_entry e;
    if (fatfs_read_entry(fs, dir, index, &e, err) < 0) return -1;
    // Goes from the 8.3 entry back over its long-name parts until another kind of entry turns up.
    // At entry 0, index-- yields 0 and ends the loop before the wrapped index is used.
    do {
        e.bytes[0] = 0xE5;
        if (fatfs_write_entry(fs, dir, index, e, err) < 0) return -1;
    } while (index-- && fatfs_read_entry(fs, dir, index, &e, err) == 0 && e.is_long_name() &&
             !e.is_deleted());
    return fatfs_flush(fs, dir, err);
}

}  // namespace mv

// Files and directories by path. A file that is removed or made anew while it is open loses its entry at
// once; its clusters are free when the last of those who had it open has closed it.
#include <cstring>

#include "bsp/time/calendar.h"
#include "fs/fat/directory.h"
#include "lib/util/bytes.h"
#include "zyk/kthread.h"

namespace mv {

// ---- Open files

static void unlink_open(fatfs_volume* fs, const fatfs_file* f) {
    // Looks for the record's address and reads next_open only if it is found, so a record that was
    // never linked may be passed, as link_open does.
    fatfs_file** at = &fs->open_files;
    while (*at && *at != f) at = &(*at)->next_open;
    if (*at) *at = f->next_open;
}

static void link_open(fatfs_volume* fs, fatfs_file* f) {
    // A record opened again without a close would otherwise become its own successor, and walks
    // through the list would not end.
    unlink_open(fs, f);
    f->next_open = fs->open_files;
    fs->open_files = f;
}

// An open file's chain belongs to its handles; the entry can do without it.
static bool is_open(const fatfs_volume* fs, u32 directory, u32 entry) {
    const fatfs_file* f = fs->open_files;
    while (f && !(f->parent == directory && f->entry == entry)) f = f->next_open;
    return f;
}

// Cuts every handle off from the entry, whose place may soon belong to another file. NO_PARENT
// tells fatfs_close not to write there and to free the chain with the last handle.
static void forget_entry(fatfs_volume* fs, u32 directory, u32 entry) {
    for (fatfs_file* f = fs->open_files; f; f = f->next_open) {
        if (f->parent == directory && f->entry == entry) f->parent = NO_PARENT;
    }
}

static bool is_chain_open(const fatfs_volume* fs, u32 first) {
    const fatfs_file* f = fs->open_files;
    while (f && f->first != first) f = f->next_open;
    return f;
}

// ---- Files

int fatfs_open(fatfs_volume* fs, fatfs_file* f, const char* path, int* err) {
    kthread_stack_check();
    // This one record serves each call on the volume, so what is still needed from it, such as
    // dir->first, must be copied before it is attached elsewhere.
    fatfs_file* const dir = &fs->directory;
    const char* const name = fatfs_walk_path(fs, dir, path, err);
    directory_entry e;
    const int index = name ? fatfs_dir_find(fs, dir, name, &e, err) : -1;
    if (index < 0) return -1;
    if (!e.is_file()) return fail(err, NET_IS_A_DIRECTORY);
    fatfs_attach(f, entry_cluster(fs, e), entry_size(e), dir->first, u32(index));
    link_open(fs, f);
    return 0;
}

// Empties an existing file. It keeps its clusters for what will be written, unless it is still open.
static int renew(fatfs_volume* fs, fatfs_file* dir, u32 index, directory_entry* e, int* err) {
    if (!e->is_file()) return fail(err, NET_IS_A_DIRECTORY);
    const bool open = is_open(fs, dir->first, index);
    // For an open file the entry lets go of the chain, which the old handles go on using.
    // Otherwise a valid chain and even the old size stay in the entry; fatfs_create sees to the
    // size.
    if (open || !valid_link(fs, entry_cluster(fs, *e))) {
        set_entry_cluster(e, 0);
        set_entry_size(e, 0);
    }
    set_entry_created(e);
    if (fatfs_write_entry(fs, dir, index, *e, err) < 0 || fatfs_flush(fs, dir, err) < 0) return -1;
    forget_entry(fs, dir->first, index);
    return 0;
}

int fatfs_create(fatfs_volume* fs, fatfs_file* f, const char* path, int* err) {
    kthread_stack_check();
    fatfs_file* const dir = &fs->directory;
    const char* const name = fatfs_walk_path(fs, dir, path, err);
    if (!name) return -1;
    directory_entry e;
    // The reason is kept apart from err: a missing name is no failure here, and err may be null.
    int why = 0;
    int index = fatfs_dir_find(fs, dir, name, &e, &why);
    if (index >= 0) {
        if (renew(fs, dir, u32(index), &e, err) < 0) return -1;
    } else {
        if (why != NET_NO_FILE) return fail(err, net_error(why));
        index = fatfs_dir_add(fs, dir, name, &e, 0, 0, err);
        if (index < 0) return -1;
    }
    fatfs_attach(f, entry_cluster(fs, e), 0, dir->first, u32(index));
    // A reused entry may still hold its old size, say 5000. Marking the file as changed makes
    // fatfs_close store 0 even if nothing is written.
    f->changed = entry_size(e) != 0;
    link_open(fs, f);
    return 0;
}

static int update_entry(fatfs_volume* fs, const fatfs_file* f, int* err) {
    fatfs_file* const dir = &fs->directory;
    fatfs_attach_directory(dir, f->parent);
    directory_entry e;
    // The entry is read first because its name, attribute and times must survive; only cluster and
    // size are replaced.
    if (fatfs_read_entry(fs, dir, f->entry, &e, err) < 0) return -2;
    set_entry_cluster(&e, f->first);
    set_entry_size(&e, f->size);
    if (fatfs_write_entry(fs, dir, f->entry, e, err) < 0) return -2;
    return fatfs_flush(fs, dir, err);
}

// The entry comes last, so it never leads to clusters that the table on the medium has as free.
int fatfs_close(fatfs_volume* fs, fatfs_file* f, int* err) {
    kthread_stack_check();
    // Must come before is_chain_open, which would otherwise find this very handle and keep the
    // clusters from being freed.
    unlink_open(fs, f);
    if (f->parent == NO_PARENT) {
        if (!is_chain_open(fs, f->first)) fatfs_free_chain(fs, f->first, err);
        return fatfs_flush_table(fs, err);
    }
    const int data = fatfs_flush(fs, f, err);
    const int table = fatfs_flush_table(fs, err);
    // A failed flush of the data does not hold back the entry, a failed table does. The first
    // failure of the three is the one returned.
    const int entry = f->changed && table == 0 ? update_entry(fs, f, err) : 0;
    return data ? data : table ? table : entry;
}

int fatfs_remove(fatfs_volume* fs, const char* path, int* err) {
    kthread_stack_check();
    fatfs_file* const dir = &fs->directory;
    const char* const name = fatfs_walk_path(fs, dir, path, err);
    directory_entry e;
    const int index = name ? fatfs_dir_find(fs, dir, name, &e, err) : -1;
    if (index < 0) return -1;
    // Both are saved now because the check for an empty directory attaches dir to the directory
    // that is to go.
    const u32 first = entry_cluster(fs, e), parent = dir->first;
    if (e.is_directory()) {
        fatfs_attach_directory(dir, first);
        directory_cursor at;
        while (at.next(fs, dir)) {
            if (!at.entry.is_dots()) return fail(err, NET_IS_A_DIRECTORY);
        }
        // A directory that could not be read to its end must not pass for an empty one.
        if (at.error) return fail(err, net_error(at.error));
        fatfs_attach_directory(dir, parent);
    }
    // The entry is off the medium before its clusters are freed, so an interruption can leave lost
    // clusters but no entry that leads to free ones.
    if (fatfs_dir_delete(fs, dir, u32(index), err) < 0) return -1;
    forget_entry(fs, parent, u32(index));
    if (!is_chain_open(fs, first)) fatfs_free_chain(fs, first, err);
    return fatfs_flush_table(fs, err) < 0 ? -1 : 0;
}

// ---- Directories

// A cluster with "." and "..", or 0. The second entry goes first: writing it allocates the cluster that the
// first one names.
static u32 new_directory(fatfs_volume* fs, fatfs_file* dir, u32 parent, int* err) {
    fatfs_attach_directory(dir, 0);
    bool written = true;
    for (u32 dots = 2; dots && written; --dots) {
        // ".." has cluster 0 when the parent is the root, on FAT32 too. dir->first is already set
        // for ".", as the write of ".." came before.
        directory_entry e = new_entry(0x10, dots == 1 ? dir->first : parent == fatfs_root(fs) ? 0 : parent);
        memset(e.bytes, ' ', 11);
        memset(e.bytes, '.', dots);
        written = fatfs_write_entry(fs, dir, dots - 1, e, err) == 0;
    }
    // Contents and table reach the medium before the caller adds an entry that names this cluster.
    if (written && fatfs_flush(fs, dir, err) == 0 && fatfs_flush_table(fs, err) == 0) return dir->first;
    fatfs_free_chain(fs, dir->first, err);
    return 0;
}

int fatfs_mkdir(fatfs_volume* fs, const char* path, int* err) {
    kthread_stack_check();
    fatfs_file* const dir = &fs->directory;
    const char* const name = fatfs_walk_path(fs, dir, path, err);
    if (!name) return -1;
    directory_entry e;
    int why = 0;
    if (fatfs_dir_find(fs, dir, name, &e, &why) >= 0) return fail(err, NET_FILE_EXISTS);
    if (why != NET_NO_FILE) return fail(err, net_error(why));

    const u32 parent = dir->first;
    const u32 cluster = new_directory(fs, dir, parent, err);
    if (!cluster) return -1;
    fatfs_attach_directory(dir, parent);
    const int index = fatfs_dir_add(fs, dir, name, &e, 0x10, cluster, err);
    // After -2 the entry may already be on the medium, so the cluster must stay allocated.
    if (index == -1) fatfs_free_chain(fs, cluster, err);
    return fatfs_flush_table(fs, err) < 0 || index < 0 ? -1 : 0;
}

int fatfs_opendir(fatfs_volume* fs, fatfs_file* dir, const char* path, int* err) {
    // The last component is ignored: "a/b" lists a, "a/b/" lists b, and a path without '/' lists
    // the root.
    return fatfs_walk_path(fs, dir, path, err) ? 0 : -1;
}

static u32 seconds_of(u16 date, u16 time) {
    // A date of 0 means none was stored. Otherwise this undoes the packing of set_entry_created:
    // 0x5865 gives day 5, tm_mon 2 and tm_year 124.
    if (!date) return 0;
    const tm t = {time % 32 * 2,
                  time >> 5 & 63,
                  time >> 11,
                  date & 31,
                  (date >> 5 & 15) - 1,
                  80 + (date >> 9),
                  0,
                  0,
                  0};
    return u32(tm_to_time(&t));
}

int fatfs_readdir(fatfs_volume* fs, fatfs_file* dir, u32 position, fatfs_dirent* entry, int* err) {
    const u32 start = position / sizeof(directory_entry);
    directory_cursor at;
    at.index = start;
    do {
        // In a do loop, continue jumps to the condition, so entries that are no files are passed
        // over.
        if (at.next(fs, dir)) continue;
        if (at.error) fail(err, net_error(at.error));
        // The end and a failure both return 0; only err tells them apart.
        return 0;
    } while (!at.entry.is_file());

    const u8* const e = at.entry.bytes;
    entry_name(at.entry, at.full, entry->name);
    entry->size = entry_size(at.entry);
    entry->creation_time = load_le16(e + 14);
    entry->creation_date = load_le16(e + 16);
    entry->access_date = load_le16(e + 18);
    entry->created = seconds_of(entry->creation_date, entry->creation_time);
    entry->accessed = seconds_of(entry->access_date, 0);
    // Counts the skipped entries and long-name parts as well. From position 64, entry 2, with the
    // file's 8.3 entry at 5, index ends at 6 and the result is 4 * 32 = 128.
    return int((at.index - start) * sizeof(directory_entry));
}

// Listing only reads, and fatfs_opendir does not link the record into open_files, so there is
// nothing to write or undo.
int fatfs_closedir(fatfs_volume*, fatfs_file*, int*) { return 0; }

}  // namespace mv

// The archive of named files in the boot flash: a directory header, then each file behind a header of its
// own, all with checksums. Whatever is damaged makes a call fail with null, 0 or -1. No reader takes the
// flash lock for the whole of a call, and the comp and bflf ones never do: a caller that holds it uses them.
#pragma once
#include "fs/devfile/devfile.h"

namespace mv {

constexpr u32 ARCHIVE_OFFSET = 0x40000;  // in the flash

// ---- In place, where an entry is known by the address of its header.
class archive_reader {
  public:
    constexpr archive_reader(const char* name, const char* directory_text, const char* entry_text, u32 base)
        : _name(name), _directory_text(directory_text), _entry_text(entry_text), _base(base) {}
    void set_base(u32 address) { _base = address; }

    const u8* find(const char* name, u32* size) const;  // the file's data
    const u8* first_entry() const;
    const u8* next_entry(const u8* entry) const;  // passes over damaged files
    int verify(u32 base) const;                   // 1: all is good; base 0: of its own archive

    int open(comp_handle_t* file, const char* name) const;
    int read(const comp_handle_t* file, u32 offset, void* buffer, u32 count) const;

  private:
    const u8* directory() const;
    bool directory_good(const u8* directory) const;
    bool entry_good(const u8* entry) const;
    bool data_good(const u8* entry) const;
    bool sum_good(const u8* entry, const char* field, u32 crc, u32 stored) const;

    const char *_name, *_directory_text, *_entry_text;  // what its messages begin with
    u32 _base;                                          // 0: not known yet
};
extern const archive_reader comp_archive;
extern archive_reader bflf_archive;

inline const u8* comp_find(const char* name, u32* size) { return comp_archive.find(name, size); }
inline const u8* comp_first_entry() { return comp_archive.first_entry(); }
inline const u8* comp_next_entry(const u8* entry) { return comp_archive.next_entry(entry); }
inline int comp_verify(u32 base = 0) { return comp_archive.verify(base); }

inline void bflf_set_base(u32 flash_base, u32 offset) { bflf_archive.set_base(flash_base + offset); }
inline const u8* bflf_find(const char* name, u32* size) { return bflf_archive.find(name, size); }
inline const u8* bflf_first_entry() { return bflf_archive.first_entry(); }
inline const u8* bflf_next_entry(const u8* entry) { return bflf_archive.next_entry(entry); }
inline int bflf_verify(u32 base = 0) { return bflf_archive.verify(base); }
inline int bflf_open(comp_handle_t* file, const char* name) { return bflf_archive.open(file, name); }
inline int bflf_read(const comp_handle_t* file, u32 offset, void* buffer, u32 count) {
    return bflf_archive.read(file, offset, buffer, count);
}
inline int bflf_size(const comp_handle_t* file) { return int(file->size); }
inline int bflf_close(comp_handle_t* file) {
    *file = {};
    return 0;
}

// ---- Through an open descriptor (fs/flash/flash.h), in an archive that begins at a byte offset of it.
// Entries are known by the offset of their data.
u32 package_find_entry(int d, u32 archive, const char* name, u32* size);
u32 flash_archive_find(const char* name, u32* size);  // the same with a descriptor of its own
u32 package_verify_first(int d, u32 archive);
u32 package_verify_next(int d, u32 archive, u32 data);
u32 package_entry_size(int d, u32 archive, u32 data);
char* package_entry_name(int d, u32 archive, u32 data, char* buffer, u32 size);  // "" when it fails

}  // namespace mv

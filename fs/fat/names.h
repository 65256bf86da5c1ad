// Names in directories: the 8.3 name that each entry has, and the long name in the entries before it. Names
// are at most 24 characters long; a longer one that another system wrote counts by its 8.3 name only.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 LONGEST_NAME = 24;
constexpr u32 LONG_PART = 13;  // characters in one long-name entry

struct directory_entry {
    u8 bytes[32];

    bool is_end() const { return bytes[0] == 0; }
    bool is_deleted() const { return bytes[0] == 0xE5; }
    bool is_long_name() const { return (bytes[11] & 0x3F) == 0x0F; }
    bool is_label() const { return !is_long_name() && (bytes[11] & 0x18) == 0x08; }
    bool is_directory() const { return (bytes[11] & 0x18) == 0x10; }
    bool is_file() const { return (bytes[11] & 0x18) == 0; }
    bool is_dots() const { return bytes[0] == '.'; }  // "." and "..", which only directories have
};

// The length of the first component of a path.
u32 component_length(const char* path);

u8 short_name_checksum(const u8* short_name);  // 11 characters, as in the entry

// The long name in front of an 8.3 entry, part by part as the directory holds it.
class long_name {
  public:
    void drop() { _parts = 0; }
    void add(const directory_entry& part);
    // Its length when it is whole, belongs to the 8.3 entry and is short enough; else 0.
    u32 length(const directory_entry& entry) const;
    u16 operator[](u32 i) const { return _text[i]; }

  private:
    u16 _text[2 * LONG_PART];
    u8 _parts = 0;  // 0: none
    u8 _missing = 0;
    u8 _checksum = 0;
};

// Part `ordinal`, counted from 1, of a name's long-name entries.
directory_entry long_name_part(const char* name, u32 length, u32 ordinal, u8 checksum);

// Letters match in either case.
bool entry_matches(const directory_entry& entry, const long_name& long_name, const char* name, u32 length);
void entry_name(const directory_entry& entry, const long_name& long_name, char* text);  // up to 24 characters

// Makes the 11 characters of an 8.3 name; false when characters had to be replaced.
bool short_name_of(const char* name, u32 length, u8* short_name);
void short_name_number(u8* short_name, u32 n);  // ends it in "~n"

}  // namespace mv

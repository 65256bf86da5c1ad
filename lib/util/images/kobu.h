// What the running image says about itself: its version, from a table of keys and values that stands behind
// the image in the flash archive, and what was compiled in. Filled once at the start and only read from then
// on.
#pragma once
#include "fs/devfile/devfile.h"

namespace mv {

struct kobu_info {
    u32 major, minor, point, rcnum;
    char versionText[256];
};

int kobu_init(const char* image_name);          // 0, or less than 0 when it has no such table
int kobu_set_default(const kobu_info* record);  // for an image without one

const char* kobu_get_version();
const char* kobu_get_branch();
const char* kobu_get_date();
const char* kobu_get_builder();
u32 kobu_get_build();
u32 kobu_get_major();
u32 kobu_get_minor();
u32 kobu_get_point();
u32 kobu_get_rcnum();

// Boxes on the console; without a title their first line is left out.
void kobu_print_banner(const char* title);
void kobu_print_version_build(const char* title);
void kobu_print_version(const char* title);
void kobu_print_details(const char* title);

// ---- The table of any image in the archive. Keys and values have buffers of 256 bytes.
struct kobu_reader {
    comp_handle_t file;
    u32 tableStart, tableEnd, pos;
};
int kobu_open(kobu_reader* r, const char* image_name);
int kobu_next(kobu_reader* r, char* key, char* value);  // 0, -2 at the end, -1 when the table is damaged
char* kobu_find(kobu_reader* r, const char* key, char* value);  // from here on; the value, or null
int kobu_close(kobu_reader* r);
// The same as a file: from its start or its end.
int kobu_file_open(kobu_reader* r, const char* image_name, const char* mode);
int kobu_file_read(kobu_reader* r, void* buffer, u32 n);
int kobu_file_seek(kobu_reader* r, s32 offset, int whence);
int kobu_file_text(kobu_reader* r, char* text);
int kobu_make_entry(char* key, char* value);  // nothing is written: -1

}  // namespace mv

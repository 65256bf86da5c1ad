#include "lib/util/images/kobu.h"

#include <cstring>

#include "fs/flash/archive.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/print.h"
#include "lib/util/text.h"
#include "net/pstring.h"
#include "zyk/kprintf.h"

namespace mv {

constexpr u32 BUILD_NUMBER = 1;
constexpr char BRANCH[] = "unknown", DATE[] = "Mon Jun 08 2020 15:18:19", BUILDER[] = "dummy";

static kobu_info info = {0, 0, 0, 0, "KOBU NOT INIT'D"};
static bool initialised;

struct number_key {
    const char* key;
    u32 kobu_info::*field;
};
static constexpr number_key number_keys[] = {
    {"TRVX_MAJOR", &kobu_info::major},
    {"TRVX_MINOR", &kobu_info::minor},
    {"TRVX_POINT", &kobu_info::point},
    {"TRVX_RCNUM", &kobu_info::rcnum},
};

int kobu_init(const char* image_name) {
    kobu_reader r;
    const int result = kobu_open(&r, image_name);
    if (result < 0) {
        kprintf("kobu_init: could not open '%s'(%d)\n", image_name, result);
        return result;
    }
    char key[256], value[256];
    while (kobu_next(&r, key, value) == 0) {
        for (const number_key& n : number_keys)
            if (!std::strcmp(key, n.key)) info.*n.field = strtoul(value, nullptr, 10);
        if (!std::strcmp(key, "TRVX_TXTVER")) strrcpy(info.versionText, value, sizeof info.versionText);
    }
    kobu_close(&r);
    initialised = true;
    return 0;
}

int kobu_set_default(const kobu_info* record) {
    if (initialised || !record) return 0;
    info = *record;
    if (!info.versionText[0])
        ksnprintf(info.versionText, sizeof info.versionText, "%u.%u.%udev%u", info.major, info.minor,
                  info.point, BUILD_NUMBER);
    kprintf("kobu_set_default: Using default revision '%s'\n", info.versionText);
    return 0;
}

const char* kobu_get_version() { return info.versionText; }
const char* kobu_get_branch() { return BRANCH; }
const char* kobu_get_date() { return DATE; }
const char* kobu_get_builder() { return BUILDER; }
u32 kobu_get_build() { return BUILD_NUMBER; }
u32 kobu_get_major() { return info.major; }
u32 kobu_get_minor() { return info.minor; }
u32 kobu_get_point() { return info.point; }
u32 kobu_get_rcnum() { return info.rcnum; }

// ---- Boxes

static void print_origin() {
    kprintf("*\tBranch:  %-32s *\n", BRANCH);
    kprintf("*\tDate:    %-32s *\n", DATE);
    kprintf("*\tBuilder: %-32s *\n", BUILDER);
}

void kobu_print_banner(const char* title) {
    print_box_title(title);
    kprintf("*\tVersion: %-32s *\n", info.versionText);
    kprintf("*\tBuild:   %-32d *\n", BUILD_NUMBER);
    print_origin();
    print_box_end();
}

void kobu_print_version_build(const char* title) {
    print_box_title(title);
    kprintf("*\tVersion: %-32s %-8d*\n", info.versionText, BUILD_NUMBER);
    print_box_end();
}

void kobu_print_version(const char* title) {
    print_box_title(title);
    kprintf("*\tVersion: %-30s*\n", info.versionText);
    print_box_end();
}

void kobu_print_details(const char* title) {
    print_box_title(title);
    puts("*\tMultiviewer card firmware                 *");
    print_origin();
    kprintf("*\tBuild    %-32d *\n", BUILD_NUMBER);
    print_box_end();
}

// ---- The table. The image's last 16 bytes say where it begins; it ends with them.

constexpr u32 TRAILER_BYTES = 16;
constexpr char TAG[8] = "kqr1.0";

static int find_table(kobu_reader* r) {
    u8 trailer[TRAILER_BYTES];
    if (kobu_file_seek(r, -s32(TRAILER_BYTES), 2) < 0) return -11;
    r->tableEnd = r->pos;
    if (kobu_file_read(r, trailer, TRAILER_BYTES) != int(TRAILER_BYTES)) return -12;
    if (std::memcmp(trailer + 8, TAG, sizeof TAG)) return -13;
    r->tableStart = load_be32(trailer);
    return kobu_file_seek(r, s32(r->tableStart), 0) < 0 ? -11 : 0;
}

int kobu_open(kobu_reader* r, const char* image_name) {
    if (kobu_file_open(r, image_name, "r") < 0) return -10;
    const int result = find_table(r);
    if (result < 0) kobu_close(r);
    return result;
}

int kobu_next(kobu_reader* r, char* key, char* value) {
    if (r->pos >= r->tableEnd) return -2;
    return kobu_file_text(r, key) < 0 || kobu_file_text(r, value) < 0 ? -1 : 0;
}

char* kobu_find(kobu_reader* r, const char* key, char* value) {
    char found[256];
    while (kobu_next(r, found, value) == 0)
        if (!std::strcmp(found, key)) return value;
    return nullptr;
}

int kobu_close(kobu_reader* r) {
    if (!r->file.data) return -1;
    bflf_close(&r->file);
    return 0;
}

int kobu_file_open(kobu_reader* r, const char* image_name, const char* mode) {
    *r = {};
    if (std::strcmp(mode, "r") || bflf_open(&r->file, image_name) < 0) return -1;
    r->tableEnd = r->file.size;
    return 0;
}

int kobu_file_read(kobu_reader* r, void* buffer, u32 n) {
    const int count = bflf_read(&r->file, r->pos, buffer, n);
    r->pos += u32(count);
    return count;
}

int kobu_file_seek(kobu_reader* r, s32 offset, int whence) {
    if (whence != 0 && whence != 2) return -1;
    const s64 position = s64(offset) + (whence == 2 ? bflf_size(&r->file) : 0);
    if (position < 0) return -1;
    r->pos = u32(position);
    return 0;
}

int kobu_file_text(kobu_reader* r, char* text) {
    u8 length;
    if (kobu_file_read(r, &length, 1) != 1 || length > 127 || r->pos + length > r->tableEnd) return -1;
    if (kobu_file_read(r, text, length) != length) return -1;
    text[length] = 0;
    return 0;
}

int kobu_make_entry(char* key, char* value) {
    pstring_from_cstr(key);
    pstring_from_cstr(value);
    return -1;
}

}  // namespace mv

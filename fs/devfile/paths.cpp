#include "fs/devfile/paths.h"

#include <cstring>

#include "fs/streams/file_stream.h"
#include "lib/util/text.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- Texts

static bool is_separator(char c) { return c == '/' || c == '\\'; }

// Up to the last separator and with it.
static u32 directory_length(const char* path) {
    u32 length = u32(strlen(path));
    while (length && !is_separator(path[length - 1])) --length;
    return length;
}

void path_use_slashes(char* path) {
    for (; *path; ++path) {
        if (*path == '\\') *path = '/';
    }
}

bool path_no_slash(const char* path) { return !*path || path[strlen(path) - 1] != '/'; }

void path_add_slash(char* path) {
    const u32 length = u32(strlen(path));
    if (!length || !strchr("/:", path[length - 1])) strcpy(path + length, "/");
}

void path_strip_slash(char* path) {
    if (!path_no_slash(path)) path[strlen(path) - 1] = 0;
}

const char* path_basename(const char* path) {
    const u32 directory = directory_length(path);
    return directory && !path[directory] ? nullptr : path + directory;
}

const char* path_dirname(const char* path, char* out, u32 length) {
    const u32 directory = directory_length(path);
    ksnprintf(out, length, "%.*s", directory, path);
    return directory ? out : nullptr;
}

bool path_to_directory(char* out, u32 length, const char* path) {
    if (strrcpy(out, path, length) + 1 >= length) return false;
    path_use_slashes(out);
    path_add_slash(out);
    return true;
}

// ---- Directories

bool path_dir_exists(const char* path) {
    char directory[128];
    card_devfile_t f;
    if (!path_to_directory(directory, sizeof directory, path) || devfile_opendir(&f, directory) < 0)
        return false;
    devfile_closedir(&f);
    return true;
}

int path_mkdir(const char* path) {
    char directory[128];
    if (!path_to_directory(directory, sizeof directory, path)) return -1;
    path_strip_slash(directory);
    card_devfile_t f;
    return devfile_mkdir(&f, directory);
}

int path_mkdirs(const char* path) {
    int result = 0;
    for (u32 i = 0; path[i]; ++i) {
        if (!is_separator(path[i])) continue;
        char directory[128];
        const bool fits = ksnprintf(directory, sizeof directory, "%.*s", i + 1, path) < int(sizeof directory);
        if (!fits || (!path_dir_exists(directory) && path_mkdir(directory) < 0)) result = -1;
    }
    return result;
}

}  // namespace mv

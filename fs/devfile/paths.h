// Device paths ("cf:fonts/a.bin") taken apart, and the directories that they lead through. '\' is as good as
// '/' except where only '/' is named.
#pragma once
#include "lib/util/types.h"

namespace mv {

void path_use_slashes(char* path);  // for every '\'
void path_add_slash(char* path);    // needs room for it; none is added to a '/' or ':' at the end
void path_strip_slash(char* path);
bool path_no_slash(const char* path);                               // at its end
const char* path_basename(const char* path);                        // null when the path ends in a separator
const char* path_dirname(const char* path, char* out, u32 length);  // with its separator; null without one

bool path_dir_exists(const char* path);
int path_mkdir(const char* path);   // the last directory of it
int path_mkdirs(const char* path);  // every directory up to the last separator

// The path with '/' for '\' and, as what names a directory's content does, one at its end. False when it
// doesn't fit.
bool path_to_directory(char* out, u32 length, const char* path);

}  // namespace mv

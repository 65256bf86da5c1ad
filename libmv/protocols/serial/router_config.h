// The routers' configuration files: lines of tokens between spaces. Double quotes group, "#" ends a line.
// There is one line buffer, so one thread reads at a time.
#pragma once
#include "fs/devfile/devfile.h"

namespace mv {

using ConfigToken = char[256];

// Calls `take` for each line of two tokens and complains of the others. 0, or -1 without the file.
s32 config_read_pairs(const char* caller, const char* path,
                      void (*take)(const char* first, const char* second));

u32 config_read_line(devfile_t* file, u32 position);   // returns its bytes with the line end; 0: no more
u32 config_split_line(ConfigToken* tokens, u32 most);  // stores so many, but counts all
void print_line();
// The file's first tokens, whatever their lines.
u32 config_read_tokens(devfile_t* file, ConfigToken* tokens, u32 most);

}  // namespace mv

// Loads an executable from the boot monitor's files and starts it on this core, with its arguments and its
// environment on a new stack. These calls return only when nothing was started. Vectors end with a null.
#pragma once
#include "dualcores/mpc8641d/tilo/tilo.h"

namespace tilo {

// 0 when the file does not open, negative for every other failure.
int load_elf(const char* path, const char* const* argv, const char* const* envp, u32 device_tree);
int run_elf(const char* path, const char* const* argv, u32 device_tree);  // with the loader's environment
int start_program(u32 entry, const char* const* argv, const char* const* envp, u32 device_tree);

}  // namespace tilo

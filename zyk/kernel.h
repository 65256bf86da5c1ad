// The kernel's start, from the program's entry point to the first thread.
#pragma once
#include "lib/util/types.h"

namespace mv {

// What the loader hands over; kept for later readers.
extern char** boot_envp;
extern void* boot_auxv;
extern void* boot_device_tree;

[[noreturn]] void entry(int argc, char** argv, char** envp, void* auxv, void* device_tree);
int main(int argc, char** argv, char** envp);

void kernel_init(u32 timebase_hz, u32 memory_bytes);
void kernel_init_range(u32 timebase_hz, u32 base, u32 size, u32 page_memory_end);
void kernel_init_size(u32 timebase_hz, u32 size, u32 page_memory_end);
void kernel_start();  // returns only when no thread is ready

}  // namespace mv

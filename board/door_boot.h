// The part of the door that only the boot loader uses: it hands its core over to other code. The machine's
// state stays as it is.
#pragma once
#include <cstdint>

namespace door {

// Switches to `stack`, pushes a frame without a back chain and calls the entry point with five arguments.
void enter_program(uint32_t argc, uint32_t argv, uint32_t envp, uint32_t auxv, uint32_t device_tree,
                   uint32_t entry, uint32_t stack);
// Calls it on the caller's stack as ePAPR asks: (device tree, 0, 0, magic, mapped bytes, 0, 0).
void enter_kernel(uint32_t entry, uint32_t device_tree, uint32_t magic, uint32_t mapped_bytes);
// Returns from an interrupt to the boot ROM's reset vector, with nothing but MSR[IP] set.
[[noreturn]] void enter_monitor();

}  // namespace door

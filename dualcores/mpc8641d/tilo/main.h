// The loader's start on each core, up to the system that it boots or the command line.
#pragma once
#include "dualcores/mpc8641d/tilo/tilo.h"

namespace tilo {

[[noreturn]] void entry(int argc, char** argv, char** envp, void* auxv);  // called by the boot monitor

// Its steps.
void take_over(char** envp, void* auxv);  // the code shared with the runtime is the loader's from here on
void tilo_start();                        // console, banner, memory map, configuration
void core_bring_up();                     // windows, memory test, the shared memory, the other core
int autoboot(int seconds);                // 1: a key has stopped it, and is still to be read

void memory_test(u64 length);  // halts after its last pass when it has found a fault

}  // namespace tilo

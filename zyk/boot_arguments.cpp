// What a program was started with. Kept apart from `entry`, or the loader would link the whole runtime.
#include "zyk/kernel.h"

namespace mv {

char** boot_envp;
void* boot_auxv;
void* boot_device_tree;

}  // namespace mv

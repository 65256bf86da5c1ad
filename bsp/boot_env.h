// The environment that the loader read from the flash and handed over. Null when there is no such variable.
#pragma once
#include "lib/util/types.h"

namespace mv {

const char* boot_getenv(const char* name);
char* boot_getenv_copy(const char* name, char* buffer, u32 size);

}  // namespace mv

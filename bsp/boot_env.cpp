/*
 * Looks up variables in the loader's list of name=value strings, either in place or as a copy.
 */
#include "bsp/boot_env.h"

#include <cstring>

#include "lib/util/text.h"
#include "zyk/kernel.h"

namespace mv {

const char* boot_getenv(const char* name) {
    const size_t length = std::strlen(name);
    // The test for the equals sign keeps a name from matching a longer one: MEM does not find
    // MEMSIZE=1.
    for (char** entry = boot_envp; entry && *entry; ++entry)
        if (!std::strncmp(*entry, name, length) && (*entry)[length] == '=') return *entry + length + 1;
    return nullptr;
}

char* boot_getenv_copy(const char* name, char* buffer, u32 size) {
    const char* value = boot_getenv(name);
    if (!value) return nullptr;
    strrcpy(buffer, value, size);
    return buffer;
}

}  // namespace mv

#include "zyk/kprintf.h"

#include <cstring>

#include "bsp/serial/console.h"

namespace mv {

int vkprintf(const char* f, format_args args) {
    return format_to([](void*, const char* piece, u32 length) { console_write(piece, length); }, nullptr, f,
                     args);
}

int puts(const char* text) {
    console_write(text, u32(strlen(text)));
    return putchar('\n');
}

int putchar(int c) {
    const char character = char(c);
    console_write(&character, 1);
    return c;
}

}  // namespace mv

#include "net/pstring.h"

#include <cstring>

namespace mv {

int pstring_from_cstr(char* text) {
    const size_t length = std::strlen(text);
    if (length > 255) return -1;
    std::memmove(text + 1, text, length + 1);
    text[0] = char(length);
    return 0;
}

}  // namespace mv

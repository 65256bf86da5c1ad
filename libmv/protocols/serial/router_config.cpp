#include "libmv/protocols/serial/router_config.h"

#include <cstring>

#include "fs/streams/file_stream.h"
#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {

static char line[256 + 1];

u32 config_read_line(devfile_t* file, u32 position) {
    u32 length = u32(max(devfile_read(file, position, line, sizeof line - 1), 0));
    if (const void* end = memchr(line, '\n', length)) length = u32(static_cast<const char*>(end) - line) + 1;
    u32 text = length;
    while (text && (line[text - 1] == '\n' || line[text - 1] == '\r')) --text;
    line[text] = 0;
    return length;
}

u32 config_split_line(ConfigToken* tokens, u32 most) {
    u32 count = 0;
    for (const char* c = line;; ++count) {
        while (*c == ' ') ++c;
        if (!*c || *c == '#') return count;
        u32 length = 0;
        for (bool quoted = false; *c && *c != '#' && (quoted || *c != ' '); ++c) {
            if (*c == '"')
                quoted = !quoted;
            else if (count < most && length + 1 < sizeof(ConfigToken))
                tokens[count][length++] = *c;
        }
        if (count < most) tokens[count][length] = 0;
    }
}

void print_line() { kprintf("%s: %s\n", "print_line", line); }

u32 config_read_tokens(devfile_t* file, ConfigToken* tokens, u32 most) {
    u32 count = 0, length = 0;
    for (u32 position = 0; count < most; ++position) {
        char c = ' ';
        const int got = devfile_read(file, position, &c, 1);
        if (got < 0) puts("Error Reading file");
        if (got > 0 && c != '\n' && c != '\r' && c != ' ') {
            if (length + 1 < sizeof(ConfigToken)) tokens[count][length++] = c;
        } else if (length) {
            tokens[count++][length] = 0;
            length = 0;
        }
        if (got <= 0) break;
    }
    return count;
}

s32 config_read_pairs(const char* caller, const char* path, void (*take)(const char*, const char*)) {
    card_devfile_t file;
    if (const int error = devfile_open(&file, path, 'r'); error < 0) {
        kprintf("%s: %s: error %d\n", caller, path, error);
        return -1;
    }
    for (u32 position = 0; const u32 length = config_read_line(&file, position); position += length) {
        ConfigToken tokens[2];
        if (const u32 count = config_split_line(tokens, 2); count == 2)
            take(tokens[0], tokens[1]);
        else
            kprintf("Invalid number of tokens %d\n", count);
    }
    devfile_close(&file);
    return 0;
}

}  // namespace mv

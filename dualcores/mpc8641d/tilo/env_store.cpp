#include "dualcores/mpc8641d/tilo/env_store.h"

#include <cstring>

#include "fs/flash/flash.h"
#include "lib/util/number.h"

namespace tilo {

constexpr u32 FLASH = 0xFFF00000, TOP = 0x1FFFF, BYTES = 0x10000;
constexpr u8 ERASED = 0xFF;

// Places count downward from the top. Beyond the store everything reads as erased.
static u8 byte_at(u32 place) { return place < BYTES ? *memory_at(FLASH + TOP - place) : ERASED; }
static void program(u32 place, u8 value) { flash_program_byte(TOP - place, value); }

namespace {
struct Record {
    u32 start, separator, end;  // `separator` is `end` when there is none

    explicit Record(u32 place) : start(place), separator(place) {
        auto ends = [](u8 c) { return c == 0 || c == ERASED; };
        for (u8 c; !ends(c = byte_at(separator)) && c != ENV_VALID && c != ENV_CANCELLED;) ++separator;
        for (end = separator; !ends(byte_at(end));) ++end;
    }
    bool complete() const { return byte_at(end) == 0; }
    Record next() const { return Record(end + 1); }
    u8 kind() const { return byte_at(separator); }
    bool has_name(const char* name) const {
        const u32 length = u32(std::strlen(name));
        if (separator == end || separator - start != length) return false;
        for (u32 i = 0; i < length; ++i)
            if (byte_at(start + i) != u8(name[i])) return false;
        return true;
    }
    bool shares_name(const Record& other) const {
        for (u32 i = 0; i <= separator - start; ++i)
            if (byte_at(start + i) != byte_at(other.start + i)) return false;
        return true;
    }
};
}  // namespace

static char* copy_text(char* to, u32 from, u32 length) {
    for (u32 i = 0; i < length; ++i) to[i] = char(byte_at(from + i));
    to[length] = 0;
    return to;
}

// ---- Reading

char* env_get_into(const char* name, char* buffer, u32 size) {
    char* result = nullptr;
    for (Record r(0); size && r.complete(); r = r.next()) {
        if (!r.has_name(name)) continue;
        const u32 value = r.separator + 1;
        result = r.kind() == ENV_VALID ? copy_text(buffer, value, min(r.end - value, size - 1)) : nullptr;
    }
    return result;
}

const char* env_get_into_or(const char* name, char* buffer, u32 size, const char* otherwise) {
    return env_get_into(name, buffer, size) ? buffer : otherwise;
}
const char* env_get_or(const char* name, const char* otherwise) {
    static char buffer[256];
    return env_get_into_or(name, buffer, sizeof buffer, otherwise);
}
const char* env_get(const char* name) { return env_get_or(name, nullptr); }

u32 env_get_number(u32 index) {
    const char* text = env_get_or("C", "");
    for (; index && *text; ++text) index -= *text == ',';
    u32 number = 0;
    for (; digit_value(*text) < 10; ++text) number = number * 10 + digit_value(*text);
    return number;
}

// Each name is listed where it first appears, with its latest valid record.
u32 env_list(char** entries, u32 first, u32 capacity, char* buffer, u32 size) {
    u32 index = first, collected = first, used = 0;
    for (Record r(0); r.complete() && collected < capacity; r = r.next()) {
        if (r.kind() != ENV_VALID) continue;
        Record earliest(0), latest = r;
        while (!r.shares_name(earliest)) earliest = earliest.next();
        if (earliest.start != r.start) continue;
        for (Record later = r.next(); later.complete(); later = later.next())
            if (r.shares_name(later)) latest = later;
        ++collected;
        const u32 length = latest.end - latest.start;
        if (used + length + 1 >= size) continue;
        entries[index++] = copy_text(buffer + used, latest.start, length);
        used += length + 1;
    }
    return index;
}

// ---- Writing

static int append(const char* name, const char* value) {
    Record last(0);
    while (last.complete()) last = last.next();
    const bool interrupted = last.end != last.start;
    u32 place = last.end + interrupted;
    if (place + std::strlen(name) + std::strlen(value) + 2 > BYTES) return -1;
    if (last.separator != last.end) program(last.separator, 0);
    if (interrupted) program(last.end, 0);
    for (const char* text : {name, "=", value})
        while (*text) program(place++, u8(*text++));
    program(place, 0);
    return 0;
}

int env_write(const char* name, const char* value, u8 separator) {
    if (separator == ENV_VALID) return append(name, value ? value : "");
    for (Record r(0); r.complete(); r = r.next())
        if (r.has_name(name) && r.kind() == ENV_VALID) program(r.separator, ENV_CANCELLED);
    return 0;
}

int env_set(const char* name, const char* value) { return env_write(name, value, ENV_VALID); }

}  // namespace tilo

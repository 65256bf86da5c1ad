#include "fs/fat/names.h"

#include <cstring>

#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/text.h"

namespace mv {

u32 component_length(const char* path) { return u32(strcspn(path, "/")); }

u8 short_name_checksum(const u8* short_name) {
    u8 sum = 0;
    for (u32 i = 0; i < 11; ++i) sum = u8((sum >> 1) + (sum << 7) + short_name[i]);
    return sum;
}

// ---- Long names

constexpr u8 character_offsets[LONG_PART] = {1, 3, 5, 7, 9, 14, 16, 18, 20, 22, 24, 28, 30};
constexpr u8 LAST_PART = 0x40;  // which comes first

void long_name::add(const directory_entry& part) {
    const u8 ordinal = part.bytes[0] & 0x3F;
    if (part.bytes[0] & LAST_PART) {
        _parts = _missing = ordinal;
        _checksum = part.bytes[13];
    }
    if (!_parts || ordinal != _missing || ordinal == 0 || part.bytes[13] != _checksum) return drop();
    --_missing;
    if (ordinal > 2) return;  // too long a name
    for (u32 i = 0; i < LONG_PART; ++i)
        _text[(ordinal - 1) * LONG_PART + i] = load_le16(part.bytes + character_offsets[i]);
}

u32 long_name::length(const directory_entry& entry) const {
    if (_parts < 1 || _parts > 2 || _missing || _checksum != short_name_checksum(entry.bytes)) return 0;
    u32 n = 0;
    while (n < _parts * LONG_PART && _text[n]) ++n;
    return n <= LONGEST_NAME ? n : 0;
}

directory_entry long_name_part(const char* name, u32 length, u32 ordinal, u8 checksum) {
    directory_entry e = {};
    const u32 start = (ordinal - 1) * LONG_PART;
    e.bytes[0] = u8(ordinal | (start + LONG_PART >= length ? LAST_PART : 0));
    e.bytes[11] = 0x0F;
    e.bytes[13] = checksum;
    for (u32 i = 0; i < LONG_PART; ++i) {
        const u32 at = start + i;
        store_le16(e.bytes + character_offsets[i], at < length ? u8(name[at]) : at == length ? 0 : 0xFFFF);
    }
    return e;
}

// ---- 8.3 names

static u8 short_character(const directory_entry& e, u32 i) {
    return i == 0 && e.bytes[0] == 0x05 ? 0xE5 : e.bytes[i];
}

// Whether the text fills `width` characters of the entry from `at` on, padded with spaces.
static bool field_matches(const directory_entry& e, u32 at, u32 width, const char* text, u32 length) {
    if (length > width) return false;
    for (u32 i = 0; i < width; ++i) {
        if (short_character(e, at + i) != (i < length ? ascii_upper(u8(text[i])) : ' ')) return false;
    }
    return true;
}

bool entry_matches(const directory_entry& e, const long_name& full, const char* name, u32 length) {
    if (const u32 full_length = full.length(e)) {
        if (full_length != length) return false;
        for (u32 i = 0; i < length; ++i) {
            if (full[i] >= 0x80 || ascii_upper(u8(full[i])) != ascii_upper(u8(name[i]))) return false;
        }
        return true;
    }
    const void* const dot = memchr(name, '.', length);
    const u32 base = dot ? u32(static_cast<const char*>(dot) - name) : length;
    const u32 extension = min(base + 1, length);
    return length && field_matches(e, 0, 8, name, base) &&
           field_matches(e, 8, 3, name + extension, length - extension);
}

static char* copy_field(const directory_entry& e, u32 at, u32 width, char* text) {
    while (width && e.bytes[at + width - 1] == ' ') --width;
    for (u32 i = 0; i < width; ++i) *text++ = char(short_character(e, at + i));
    return text;
}

void entry_name(const directory_entry& e, const long_name& full, char* text) {
    const u32 length = full.length(e);
    u32 copied = 0;
    while (copied < length && full[copied] < 0x100) {
        text[copied] = char(full[copied]);
        ++copied;
    }
    if (!length || copied < length) {
        char* end = copy_field(e, 0, 8, text);
        *end = '.';
        char* const extension = copy_field(e, 8, 3, end + 1);
        copied = u32((extension > end + 1 ? extension : end) - text);
    }
    text[copied] = 0;
}

static bool allowed(u8 c) { return c >= 0x80 || digit_value(char(c)) < 36 || strchr("$%'-_@~`!(){}^#&", c); }

bool short_name_of(const char* name, u32 length, u8* short_name) {
    memset(short_name, ' ', 11);
    u32 i = 0;
    while (i < length && (name[i] == ' ' || name[i] == '.')) ++i;
    bool exact = true;
    auto take = [&](u32 at, u32 width) {
        for (const u32 end = at + width; i < length && name[i] != '.'; ++i) {
            const u8 c = u8(name[i]);
            if (c == ' ' || at == end) continue;
            short_name[at++] = allowed(c) ? ascii_upper(c) : '_';
            exact &= allowed(c);
        }
    };
    take(0, 8);
    u32 dot = length;
    while (dot > i && name[dot - 1] != '.') --dot;  // behind the last one
    if (dot > i) {
        i = dot;
        take(8, 3);
    }
    if (short_name[0] == 0xE5) short_name[0] = 0x05;
    return exact;
}

void short_name_number(u8* short_name, u32 n) {
    u8* at = short_name + 8;
    for (; n; n /= 10) *--at = u8('0' + n % 10);
    *--at = '~';
}

}  // namespace mv

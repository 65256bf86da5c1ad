/*
 * Converts between UTF-8 and 32-bit characters, and copies and prints UTF-8 by whole characters.
 * One table of forms serves the encoder, the decoder and the length check. The decoder takes each
 * form in the table, while utf8_length also refuses what other programs would; printing asks it
 * first how many bytes to decode.
 */
#include "lib/util/unicode/utf8.h"

#include <cstring>

#include "lib/util/number.h"
#include "lib/util/text.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

// One row for each length of a sequence: its first byte is `lead` and the top bits of the character.
struct utf8_form {
    u8 mask, lead;
    u_int32 last;  // the last character of this length
};
// A byte fits a row when its masked bits equal the lead: 0xE2 & 0xF0 is 0xE0, so three bytes. The
// last row must end at 0xFFFFFFFF, or the search in utf32_char_to_utf8 could run off the table.
constexpr utf8_form forms[] = {
    // clang-format off
    {0x80, 0x00, 0x7F},
    {0xE0, 0xC0, 0x7FF},
    {0xF0, 0xE0, 0xFFFF},
    {0xF8, 0xF0, 0x1FFFFF},
    {0xFC, 0xF8, 0x3FFFFFF},
    {0xFE, 0xFC, 0xFFFFFFFF},
    // clang-format on
};
constexpr int LONGEST = 6;

}  // namespace

int utf8_to_utf32(const char* bytes, int count, u_int32* out, int capacity) {
    int produced = 0;
    int pending = 0;
    u_int32 character = 0;
    for (int i = 0; i < count; ++i) {
        // An exact fit isn't reported, since the loop ends before it gets here again.
        if (produced >= capacity) {
            puts("REACHED MAXIMUM UTF32 DEC CAPACITY");
            break;
        }
        const u8 byte = u8(bytes[i]);
        if (pending) {
            if ((byte & 0xC0) != 0x80) break;
            // Each further byte adds six bits: 0xE2 0x82 0xAC goes from 2 to 0x82 to 0x20AC.
            character = character << 6 | (byte & 0x3F);
            if (--pending == 0) out[produced++] = character;
            continue;
        }
        int length = 1;
        while (length <= LONGEST && (byte & forms[length - 1].mask) != forms[length - 1].lead) ++length;
        if (length > LONGEST) continue;  // no byte that begins a character
        character = byte & ~forms[length - 1].mask;
        pending = length - 1;
        if (!pending) out[produced++] = character;
    }
    for (int i = produced; i < capacity; ++i) out[i] = 0;
    return produced;
}

u32 utf8_character_start(const char* text, u32 at) {
    while (at && (text[at] & 0xC0) == 0x80) --at;
    return at;
}

u32 utf8_length(const char* text, u32 count) {
    if (count && !(text[0] & 0x80)) return 1;
    // The forms of five and six bytes aren't tried, nor one longer than count, so these end in 0.
    for (u32 length = 2; length <= min<u32>(count, 4); ++length) {
        const utf8_form& form = forms[length - 1];
        if ((text[0] & form.mask) != form.lead) continue;
        u32 character = u8(text[0]) & ~form.mask;
        for (u32 i = 1; i < length; ++i) {
            if ((text[i] & 0xC0) != 0x80) return 0;
            character = character << 6 | (text[i] & 0x3F);
        }
        const bool surrogate = character >> 11 == 0xD800 >> 11;
        // A value that a shorter form could hold is refused: 0xC1 0x81 would be 0x41, which needs
        // one byte.
        return character > forms[length - 2].last && character <= 0x10FFFF && !surrogate ? length : 0;
    }
    return 0;
}

void utf8_copy(char* to, const char* from, u32 size) {
    if (size == 0) return;
    const u32 length = u32(strnlen(from, size));
    // The byte at size - 1 must make way for the terminator, and its whole character goes with it.
    // With size 4, two letters and a three-byte character leave the two letters.
    strrcpy(to, from, (length < size ? length : utf8_character_start(from, size - 1)) + 1);
}

void utf8_append(char* to, const char* from, u32 size) {
    const u32 used = u32(strnlen(to, size));
    utf8_copy(to + used, from, size - used);
}

int utf32_char_to_utf8(u_int32 character, char* out) {
    int length = 1;
    while (character > forms[length - 1].last) ++length;
    if (out) {
        // Filled from the end, as the low six bits belong to the last byte; what remains goes into
        // the first.
        for (int i = length - 1; i > 0; --i, character >>= 6) out[i] = char(0x80 | (character & 0x3F));
        out[0] = char(forms[length - 1].lead | character);
    }
    return length;
}

void utf8_print(const char* text) {
    for (u32 length; *text; text += length) {
        u_int32 character;
        // At least 1, so that the loop moves on past a broken byte.
        length = max(utf8_length(text, u32(strnlen(text, 4))), 1u);
        utf8_to_utf32(text, int(length), &character, 1);  // 0 for a byte that belongs to none
        print_chars(1, &character);
    }
}

int utf32_to_utf8(const u_int32* characters, int count, char* out, int size) {
    if (size <= 0) return 0;
    memset(out, 0, u32(size));
    int produced = 0;
    for (int i = 0; i < count; ++i) {
        char encoded[LONGEST];
        const int length = utf32_char_to_utf8(characters[i], encoded);
        const int fitting = min(length, size - produced);
        memcpy(out + produced, encoded, u32(fitting));
        produced += fitting;
        if (fitting < length) {
            puts("REACHED MAXIMUM UTF8 ENC CAPACITY");
            break;
        }
    }
    return produced;
}

}  // namespace mv

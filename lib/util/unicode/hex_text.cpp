/*
 * Turns characters into a marker and groups of hexadecimal digits, and back. Both writers clear
 * the output, then add one group at a time with the bounded append, so a short buffer cuts the
 * text off. The reader looks for the marker first; without it, each byte is a character.
 */
#include "lib/util/unicode/hex_text.h"

#include <cstring>

#include "lib/util/format.h"
#include "lib/util/number.h"
#include "lib/util/text.h"

namespace mv {
namespace {

constexpr char marker[] = "<u32>";
constexpr u32 MARKER_LENGTH = sizeof marker - 1;

// What the reader takes of a marked text.
constexpr u32 MAX_TEXT = 255;
constexpr int MAX_GROUPS = 33;
constexpr u32 MAX_DIGITS = 15;

void begin(char* output, u32 size) {
    memset(output, 0, size);
    strrcpy(output, marker, size);
}

void append(u_int32 character, char* output, u32 size) {
    char group[MAX_DIGITS + 1];
    // 0x41 becomes "0041 ". Eight digits, the space and the 0 take 10 of the 16 bytes.
    ksnprintf(group, sizeof group, "%04lx ", character);
    strrcat(output, group, size);
}

int plain_to_ustr(const char* text, u_int32* output, int maximum) {
    int length = 0;
    for (; text[length]; ++length) {
        if (length < maximum) output[length] = u_int32(s8(text[length]));
    }
    return length;
}

}  // namespace

void ustr_to_hex_text(const u_int32* characters, int count, char* output, u32 size) {
    begin(output, size);
    for (int i = 0; i < count; ++i) append(characters[i], output, size);
}

void ascii_to_hex_text(const char* text, int count, char* output, u32 size) {
    begin(output, size);
    for (int i = 0; i < count && text[i]; ++i) append(u_int32(s8(text[i])), output, size);
}

int hex_text_to_ustr(const char* text, u_int32* output, int maximum) {
    if (strncmp(text, marker, MARKER_LENGTH) != 0) return plain_to_ustr(text, output, maximum);
    // Measured before the marker is skipped, so the limit includes it.
    const char* end = text + strnlen(text, MAX_TEXT);
    text += MARKER_LENGTH;
    for (int groups = 0;; ++groups) {
        while (text < end && *text == ' ') ++text;
        // Spaces at the end lead here too and don't count as a group.
        if (text == end || groups == MAX_GROUPS) return groups;
        char group[MAX_DIGITS + 1];
        u32 length = 0;
        for (; text < end && *text != ' '; ++text) {
            // Further digits are passed over, so an overlong group is still one character.
            if (length < MAX_DIGITS) group[length++] = *text;
        }
        group[length] = 0;
        if (groups < maximum) output[groups] = strtoul(group, nullptr, 16);
    }
}

}  // namespace mv

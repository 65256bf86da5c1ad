/*
 * Turns the characters that getChar delivers into one token at a time. nextToken skips white
 * space, lets scan choose a scanner by the first character, and terminates the text which that
 * scanner has stored. The scanners share the token's buffer and stored, its length so far, so each
 * call overwrites what the last one returned. A refused character or an overlong text gives a
 * JSON_INVALID token, printed with the line and column counted on the way.
 */
#include "json/json_lexer.h"

#include <cstring>

#include "lib/util/number.h"
#include "lib/util/text.h"
#include "lib/util/unicode/utf8.h"
#include "zyk/kprintf.h"

namespace mv {

// store still writes the byte at index 95 but then reports the text as too long, so an accepted
// token has 95 bytes at most.
constexpr u32 TOO_LONG = 96;

const char* json_token_name(u32 id) {
    // clang-format off
    static const char* const names[] = {
        "{", "}", "[", "]", ":", ",",
        "numeric literal", "string", "boolean true", "boolean false", "null",
        "End of file", "Invalid token", "Num tokens"};
    // clang-format on
    return id <= JSON_NUM_TOKENS ? names[id] : nullptr;
}

u32 json_text_to_u32(const json_token_t* token, u32* out, u32 n) {
    u32 count = 0;
    for (; count < n && token->text[count]; ++count) out[count] = u32(s8(token->text[count]));
    return count;
}

json_token_t* JsonLexer::nextToken() {
    stored = 0;
    token.id = scan(skipSpace());
    // An overlong text is cut at index 95 or a little before, where a UTF-8 character starts, so
    // that messages don't show half of one.
    token.text[stored < TOO_LONG ? stored : utf8_character_start(token.text, TOO_LONG - 1)] = 0;
    return &token;
}

int JsonLexer::skipSpace() {
    for (;;) {
        const int c = getChar();
        if (c == '\n') {
            ++line;
            column = 0;
        } else if (c == ' ' || c == '\t' || c == '\v' || c == '\f') {
            ++column;
        } else if (c != '\r') {
            return c;
        }
    }
}

// False when the text has become too long.
bool JsonLexer::store(int c) {
    token.text[stored++] = char(c);
    return stored < TOO_LONG;
}

u32 JsonLexer::refuse(int c) {
    if (stored < TOO_LONG) {
        kprintf("JSON Lex error. Unrecognized token. Line %d:%d '%c(%02x)'.\n", line, column, c, c);
    } else {
        kprintf("JSON Lex error. Token exceeded maximum allowed length %d. Line %d:%d '%c(%02x)'.\n",
                TOO_LONG, line, column, c, c);
    }
    return JSON_INVALID;
}

u32 JsonLexer::scan(int c) {
    switch (c) {
        case '"':
            return scanString();
        case 'n':
            return scanWord("null", JSON_NULL);
        case 't':
            return scanWord("true", JSON_TRUE);
        case 'f':
            return scanWord("false", JSON_FALSE);
    }
    if (c == '-' || is_digit(c)) return scanNumber(c);
    if (c < 0) return JSON_END_OF_FILE;
    // The names of these six ids are the characters themselves, so the loop depends on the order
    // of both the enum and the table.
    for (u32 id = JSON_OBJECT; id <= JSON_COMMA; ++id) {
        if (c != *json_token_name(id)) continue;
        ++column;
        store(c);
        return id;
    }
    return refuse(c);
}

u32 JsonLexer::scanWord(const char* word, u32 id) {
    for (const char* rest = word + 1; *rest; ++rest) {
        const int c = getChar();
        if (c != *rest) return refuse(c);
    }
    // The column moves on only when the whole word has matched; a refused word is reported with
    // the column before it.
    column += u32(strlen(word));
    while (id != JSON_NULL && *word) store(*word++);
    return id;
}

u32 JsonLexer::scanNumber(int c) {
    // The part only moves forward, which permits one fraction and one exponent. In 1.5e-3 the
    // point starts FRACTION and the e starts EXPONENT, the only part that takes a sign. In 1.2.3
    // the second point ends the number.
    enum { INTEGER, FRACTION, EXPONENT } part = INTEGER;
    for (;;) {
        do {
            if (!store(c)) return refuse(c);
            c = getChar();
        } while (is_digit(c));

        if (c == '.' && part < FRACTION) {
            part = FRACTION;
        } else if ((c == 'e' || c == 'E') && part < EXPONENT) {
            part = EXPONENT;
        } else {
            break;
        }
        if (!store(c)) return refuse(c);
        c = getChar();
        if (part == EXPONENT && (c == '+' || c == '-')) {
            if (!store(c)) return refuse(c);
            c = getChar();
        }
        if (!is_digit(c)) return refuse(c);
    }
    ungetChar();
    column += stored;
    return JSON_NUMBER;
}

// What a letter behind a backslash stands for; 0 when both are dropped.
static int unescaped(int letter) {
    for (const char* e = "\"\"\\\\//n\nt\tr\rb\bf\fv\v"; *e; e += 2) {
        if (letter == *e) return e[1];
    }
    return 0;
}

u32 JsonLexer::scanString() {
    firstHalf = 0;
    u32 raw = 2;  // the length as written, with the quotes
    for (int c; (c = getChar()) != '"'; ++raw) {
        if (c == '\\') {
            c = getChar();
            ++raw;
            if (c == 'u') {
                if (scanCodeUnit() == JSON_INVALID) return JSON_INVALID;
                raw += 4;
                continue;
            }
            c = unescaped(c);
            if (!c) continue;
        }
        if (!store(c)) return refuse(c);
    }
    column += raw;
    return JSON_STRING;
}

// The four digits behind \u. Half of a surrogate pair stands in the text as U+FFFD, until the second takes
// the place of the first.
u32 JsonLexer::scanCodeUnit() {
    u32 unit = 0;
    int c = 0;
    for (u32 i = 0; i < 4; ++i) {
        c = getChar();
        const u32 digit = digit_value(char(c));
        if (digit > 15) return refuse(c);
        unit = unit << 4 | digit;
    }
    const u32 half = unit & 0xFC00, before = firstHalf;
    firstHalf = half == 0xD800 ? unit : 0;
    // Two halves join only if no text was stored between them. For D83D and DE00, the first leaves
    // U+FFFD in the text; the second gives 0x10000 + (0x3D << 10 | 0x200) = 0x1F600 and takes back
    // the three bytes of U+FFFD.
    if (half == 0xDC00 && before && stored == firstHalfEnd) {
        unit = 0x10000 + ((before & 0x3FF) << 10 | (unit & 0x3FF));
        stored -= 3;
    } else if (half == 0xD800 || half == 0xDC00) {
        unit = REPLACEMENT_CHARACTER;
    }
    // At most 95 bytes are stored before this, so four more make 99 and fit the buffer of 100
    // before the length is tested.
    firstHalfEnd = stored += u32(utf32_char_to_utf8(unit, token.text + stored));
    return stored < TOO_LONG ? u32(JSON_STRING) : refuse(c);
}

}  // namespace mv

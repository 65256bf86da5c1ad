/*
 * Cuts text into tokens by table: the first character decides the token's id, and the id decides
 * which kinds of character may follow. qosl_lex first skips white space and comments, then copies
 * the token's text and looks a word up among the keywords. The position passed along also holds
 * the state inside a comment, so a comment can run across pieces of text. qosl_lex_string does the
 * same for a text in memory and keeps its own cursor.
 */
#include "qosl/lexer.h"

#include <cstring>
#include <iterator>

#include "lib/util/format.h"

namespace mv {
namespace {

// clang-format off
constexpr token_t TOKENS[] = {
    {QOSL_IDENTIFIER, "identifier"},
    {QOSL_NUMBER, "numeric literal"},
    {QOSL_HEX, "hexidecimal literal"},
    {QOSL_STRING, "string"},
    {QOSL_SCRIPT_ARGUMENT, "script argument"},
    {QOSL_GLOBAL_VAR, "global var"},
    {QOSL_END_OF_FILE, "End of file"},
    {QOSL_UNKNOWN, "Unknown token"},
    {QOSL_NUM_TOKENS, "Num tokens"},
    {QOSL_ARRAY_OPEN, "["},
    {QOSL_ARRAY_CLOSE, "]"},
    {QOSL_ASSIGN, "="},
    {QOSL_COMMA, ","},
    {QOSL_BODY_OPEN, "{"},
    {QOSL_BODY_CLOSE, "}"},
    {QOSL_LIST_OPEN, "("},
    {QOSL_LIST_CLOSE, ")"},
    {QOSL_BEGIN, "begin"},
    {QOSL_END, "end"},
    {QOSL_OBJECT, "object"},
    {QOSL_OBJECT, "obj"},
    {QOSL_OBJECT, "data"},
    {QOSL_CMD, "cmd"},
};
// clang-format on
constexpr const token_t *PUNCTUATION = TOKENS + 9, *KEYWORDS = TOKENS + 17;

enum : u8 {
    SPACE = 1,
    DIGIT = 2,
    LETTER = 4,
    UNDERSCORE = 8,
    UNQUOTED = 16,
    WORD = DIGIT | LETTER | UNDERSCORE
};

struct character {
    u8 kinds;
    u8 begins;  // the id of the token that begins with it
};

struct character_table {
    character of[256] = {};

    constexpr character_table() {
        for (character& c : of) c = {UNQUOTED, QOSL_UNKNOWN};
        for (char c : {' ', '\t', '\n', '\v', '\f', '\r'}) of[u8(c)].kinds |= SPACE;
        for (u8 c = '0'; c <= '9'; ++c) of[c] = {UNQUOTED | DIGIT, QOSL_NUMBER};
        for (u8 c = 'A'; c <= 'Z'; ++c) of[c] = of[c + 'a' - 'A'] = {UNQUOTED | LETTER, QOSL_IDENTIFIER};
        of['_'].kinds |= UNDERSCORE;
        // The minus sign is no DIGIT, so it can only lead: 1-2 is read as 1 and -2.
        of['-'].begins = QOSL_NUMBER;
        of['&'].begins = QOSL_HEX;
        of['$'].begins = QOSL_SCRIPT_ARGUMENT;
        of['@'].begins = QOSL_GLOBAL_VAR;
        of['"'] = {0, QOSL_STRING};
        // The bounds are fixed offsets into TOKENS, nine names and then eight signs, so an entry
        // added before the keywords must move them.
        for (const token_t* t = PUNCTUATION; t != KEYWORDS; ++t) of[u8(t->text[0])].begins = u8(t->id);
    }
    constexpr const character& operator[](char c) const { return of[u8(c)]; }
};
constexpr character_table CHARACTERS;

// What may follow the first character of a token.
constexpr u8 kinds_within(u32 id) {
    switch (id) {
        case QOSL_IDENTIFIER:
        case QOSL_GLOBAL_VAR:
            return WORD;
        case QOSL_NUMBER:
            return DIGIT;
        case QOSL_HEX:
        case QOSL_SCRIPT_ARGUMENT:
            return LETTER | DIGIT;
        case QOSL_STRING:
            return UNQUOTED;
        default:
            return 0;
    }
}

u32 keyword_or_identifier(const char* text) {
    for (const token_t* t = KEYWORDS; t != std::end(TOKENS); ++t) {
        if (t->text[0] == text[0] && !strcmp(t->text, text)) return t->id;
    }
    return QOSL_IDENTIFIER;
}

void describe_unknown(const qosl_position& at, char c, token_t* token) {
    ksnprintf(token->text, sizeof token->text, "lex error line %d:%d '%c(%02x)'\n", at.line, at.column, c, c);
}

}  // namespace

const char* qosl_token_name(int id) {
    for (const token_t& t : TOKENS) {
        if (int(t.id) == id) return t.text;
    }
    return nullptr;
}

const char* qosl_skip(qosl_position& at, const char* text, const char* end) {
    for (; text != end; ++text) {
        const char c = *text;
        // A zero byte breaks off a comment and is then returned, to become QOSL_UNKNOWN in
        // qosl_lex.
        if (!c) at.place = at.CODE;
        switch (at.place) {
            case at.CODE:
                if (c == '#') {
                    at.place = at.COMMENT_OPENED;
                } else if (!(CHARACTERS[c].kinds & SPACE)) {
                    return text;
                }
                break;
            case at.COMMENT_OPENED:
                at.place = c == '!' ? at.BLOCK_COMMENT : at.LINE_COMMENT;
                [[fallthrough]];
            case at.LINE_COMMENT:
                if (c == '\n') at.place = at.CODE;
                break;
            case at.BLOCK_COMMENT:
                if (c == '!') at.place = at.BLOCK_COMMENT_ENDS;
                break;
            case at.BLOCK_COMMENT_ENDS:
                if (c == '#') at.place = at.CODE;
                break;
        }
        ++at.column;
        if (c == '\n') {
            ++at.line;
            at.column = 0;
        }
    }
    return end;
}

// A word that reaches the end of the text counts as complete, so a caller that reads in pieces has
// to offer QOSL_LONGEST_TOKEN characters as long as there are that many.
int qosl_lex(qosl_position& at, const char* text, u32 length, token_t* token) {
    const char* const end = text + length;
    const char* const start = qosl_skip(at, text, end);
    token->id = start == end ? u32(QOSL_END_OF_FILE) : CHARACTERS[*start].begins;
    token->text[0] = 0;
    if (token->id == QOSL_END_OF_FILE) return int(length);
    if (token->id == QOSL_UNKNOWN) {
        describe_unknown(at, *start, token);
        return -1;
    }

    const u8 within = kinds_within(token->id);
    const char* p = start;
    char* to = token->text;
    char* const full = token->text + sizeof token->text - 1;
    // $1 becomes 1 and &1F becomes 1F, while @door keeps its sign.
    if (token->id == QOSL_STRING || token->id == QOSL_HEX || token->id == QOSL_SCRIPT_ARGUMENT) {
        ++p;  // only a mark
    } else {
        *to++ = *p++;
    }
    while (p != end && CHARACTERS[*p].kinds & within && to != full) *to++ = *p++;
    *to = 0;

    const bool is_string = token->id == QOSL_STRING;
    // Short of the end, the copying stopped either at a character that doesn't belong, which is
    // the proper end, or because the text was full while one that does belong still follows.
    if (p == end ? is_string : CHARACTERS[*p].kinds & within) {  // not closed, or too long
        token->id = QOSL_UNKNOWN;
        return -1;
    }
    if (token->id == QOSL_IDENTIFIER) token->id = keyword_or_identifier(token->text);
    p += is_string;
    // For "ab" behind two spaces the column moves by 4 here, as qosl_skip has counted the spaces,
    // and the result is 6.
    at.column += u32(p - start);
    return int(p - text);
}

int qosl_lex_string(qosl_string& state, const char* text, token_t* token) {
    if (!state.source) {
        state.source = state.cursor = text;
        state.end = text + strlen(text);
    }
    if (text != state.source) return -1;
    // qosl_lex would move the position over white space but return no count for it after a fault.
    // Skipping first keeps cursor and position together.
    state.cursor = qosl_skip(state, state.cursor, state.end);
    const int consumed = qosl_lex(state, state.cursor, u32(state.end - state.cursor), token);
    if (consumed < 0) return -1;
    state.cursor += consumed;
    // The text a = 1 gives 4, 2 and 0: the last token comes with 0 already.
    return int(state.end - state.cursor);
}

}  // namespace mv

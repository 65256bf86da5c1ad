// Cuts the text of the object language into tokens. Positions are counted from 0.
#pragma once
#include "qosl/token.h"

namespace mv {

struct qosl_position {
    u32 line = 0;
    u32 column = 0;
    enum : u8 { CODE, COMMENT_OPENED, LINE_COMMENT, BLOCK_COMMENT, BLOCK_COMMENT_ENDS } place = CODE;
};

constexpr u32 QOSL_LONGEST_TOKEN = 257;  // a text of 255 characters in quotes

// Returns the first character from `text` on that is neither white space nor part of a comment. A comment
// that goes on behind `end` is continued by the next call.
const char* qosl_skip(qosl_position& at, const char* text, const char* end);

// Skips and reads one token; returns the characters consumed. -1: there is no token, its id is QOSL_UNKNOWN
// and its text shows why.
int qosl_lex(qosl_position& at, const char* text, u32 length, token_t* token);

struct qosl_string : qosl_position {
    const char* source = nullptr;
    const char* cursor = nullptr;
    const char* end = nullptr;
};

// Reads a whole text in memory, token by token: the first call says which, the others must repeat it. Returns
// the characters left, or -1 for a fault or another text.
int qosl_lex_string(qosl_string& state, const char* text, token_t* token);

}  // namespace mv

// The tokens of the object language. Name tables of handlers are made of the same records, with ids of their
// own.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct token_t {
    u32 id;
    char text[256];
};

enum qosl_id : u32 {
    QOSL_BEGIN,
    QOSL_END,
    QOSL_OBJECT,
    QOSL_CMD,
    QOSL_ARRAY_OPEN,
    QOSL_ARRAY_CLOSE,
    QOSL_BODY_OPEN,
    QOSL_BODY_CLOSE,
    QOSL_LIST_OPEN,
    QOSL_LIST_CLOSE,
    QOSL_IDENTIFIER,
    QOSL_NUMBER,
    QOSL_STRING,
    QOSL_ASSIGN,
    QOSL_COMMA,
    QOSL_HEX,
    QOSL_SCRIPT_ARGUMENT,
    QOSL_GLOBAL_VAR,
    QOSL_END_OF_FILE,
    QOSL_UNKNOWN,
    QOSL_NUM_TOKENS,
};

const char* qosl_token_name(int id);  // as error messages give it; null when there is none

}  // namespace mv

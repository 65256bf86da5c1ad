// The languages that services name by their ISO 639-2 codes.
#pragma once

namespace mv {

struct language_t {
    char code[4];     // the terminology code
    char codeB[4];    // the bibliographic code
    char country[4];  // of its flag; mostly empty
    char name[24];
};

int language_count();
const language_t* language_table();

// The first language with exactly this text, or null.
const language_t* language_by_code(const char* text);
const language_t* language_by_code_b(const char* text);
const language_t* language_by_country(const char* text);

}  // namespace mv

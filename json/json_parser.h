// Reads one JSON document from a lexer and hands it to a JsonSemantics, call by call; no tree is built.
// Errors are printed, and copied into the caller's buffer when there is one.
#pragma once
#include <initializer_list>

#include "json/json_semantic.h"

namespace mv {

class JsonParser {
  public:
    JsonParser(JsonLexer* input, JsonSemantics* handler, u32 textSize = 0, char* text = nullptr)
        : lexer(input), semantics(handler), errorSize(textSize), errorText(text) {}

    JsonLexer* lexer;
    JsonSemantics* semantics;
    json_token_t* token = nullptr;
    s32 result = 0;
    u8 error = 0;
    u32 errorSize;
    char* errorText;

    int parse();  // 0, or -1 after an error

  private:
    // Where a rule begins, the current token is the first of what it reads; where it ends, the last.
    void read() { token = lexer->nextToken(); }
    void expect(u32 id);
    void members();
    void pair();
    void container();
    void elements();

    void fail(std::initializer_list<u32> expected);
    void stop(const char* text);
};

}  // namespace mv

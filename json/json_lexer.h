// Splits a JSON text into tokens, taken from a stream or from a string. There is one token at a time: who
// needs it after the next one is read copies it.
#pragma once
#include "fs/streams/stream_buf.h"
#include "lib/util/types.h"

namespace mv {

enum json_id_t : u32 {
    JSON_OBJECT,
    JSON_OBJECT_END,
    JSON_ARRAY,
    JSON_ARRAY_END,
    JSON_COLON,
    JSON_COMMA,
    JSON_NUMBER,
    JSON_STRING,
    JSON_TRUE,
    JSON_FALSE,
    JSON_NULL,
    JSON_END_OF_FILE,
    JSON_INVALID,
    JSON_NUM_TOKENS
};

// The tables of known names consist of these too; their ids are the table's own.
struct json_token_t {
    u32 id;
    char text[100];  // 95 characters at most when read: the rest is room for the last one's UTF-8
};

constexpr bool json_is_scalar(u32 id) { return id >= JSON_NUMBER && id <= JSON_NULL; }
const char* json_token_name(u32 id);  // as in error messages; null for other ids

// Widens each character with its sign, n at most; returns how many. UTF-8 is not decoded.
u32 json_text_to_u32(const json_token_t* token, u32* out, u32 n);

class JsonLexer {
  public:
    u32 line = 1;
    u32 column = 0;
    json_token_t token = {};

    virtual json_token_t* nextToken();
    virtual int getChar() { return -1; }  // -1 at the end
    virtual void ungetChar() {}

  protected:
    ~JsonLexer() = default;

  private:
    u32 stored = 0;                       // characters of the token's text so far
    u32 firstHalf = 0, firstHalfEnd = 0;  // of a surrogate pair: not 0 right behind it

    int skipSpace();
    bool store(int c);
    u32 refuse(int c);
    u32 scan(int c);
    u32 scanWord(const char* word, u32 id);
    u32 scanNumber(int c);
    u32 scanString();
    u32 scanCodeUnit();
};

class JsonStreamInput final : public JsonLexer {
  public:
    explicit JsonStreamInput(EStreamBuf* from) : stream(from) {}

    int lastChar = -1;
    EStreamBuf* stream;

    int getChar() override { return lastChar = stream->sbumpc(); }
    void ungetChar() override { stream->sputbackc(u8(lastChar)); }
};

// Ends at a NUL, too, and at a byte of 0x80 or more outside the strings.
class JsonStringInput final : public JsonLexer {
  public:
    JsonStringInput(const char* from, u32 size) : length(size), text(from) {}

    u32 length;
    u32 position = 0;
    const char* text;

    int getChar() override { return position == length || !text[position] ? -1 : s8(text[position++]); }
    void ungetChar() override { --position; }
};

}  // namespace mv

// Writes a JSON document member by member into a stream, and frames JSON-RPC messages. The caller pairs
// begins and ends; what the stream does not take is lost.
#pragma once
#include <span>

#include "json/json_lexer.h"

namespace mv {

struct json_member_t {
    const char *name, *value;
};

class JsonWriter {
  public:
    JsonWriter(EStreamBuf* stream, bool withoutLayout) : out(stream), compact(withoutLayout) {}

    EStreamBuf* out;
    u8 compact;    // neither line feeds nor indentation
    u8 terse = 0;  // for layouts that would not fit: without the empty lists of faults
    u32 depth = 0;
    u8 hasElement = 0;                         // the open container holds one already
    std::span<const json_member_t> leftOut{};  // these members are not written

    void beginDocument();
    void endDocument();
    void terminate() { out->sputc(0); }

    // Without a name, or with an empty one, for containers in an array.
    void beginObject(const char* name = nullptr) { begin(name, '{'); }
    void endObject() { end('}'); }
    void beginArray(const char* name = nullptr) { begin(name, '['); }
    void endArray() { end(']'); }

    // These two end after 1,024 bytes of text. A null text is an empty one. What is no UTF-8 becomes U+FFFD.
    void writeString(const char* name, const char* text);
    void writeWideString(const char* name, u32 count, const u32* characters);
    void writeInt(const char* name, int value);
    void writeUInt(const char* name, u32 value);
    void writeUIntUnlessDefault(const char* name, u32 value, u32 usual);
    void writeBool(const char* name, u32 flag) { write(name, flag ? "true" : "false"); }
    void writeNull(const char* name) { write(name, "null"); }
    void writeTokenValue(const char* name, const json_token_t* value);  // a number loses its fraction

    void writeArrayNull() { writeNull(nullptr); }
    void writeArrayInt(int value) { writeInt(nullptr, value); }
    void writeArrayUInt(u32 value) { writeUInt(nullptr, value); }
    void writeArrayString(const char* text);
    void writeArrayWideString(u32 count, const u32* characters);
    void writeArrayToken(const json_token_t* value);  // numbers and strings, nothing else

    void writeRaw(const char* text);
    void writeData(u32 length, const void* data) { out->xsputn(data, length); }

    // A message ends with a line end, and with a NUL behind it when the stream's buffer has room.
    void beginRpcRequest(int id, const char* method);
    void beginRpcReply(int id);
    void beginRpcNotification(const char* method);
    void endRpcMessage();
    void endRpcRequest() { endRpcMessage(); }
    void endRpcBuffer() { endRpcMessage(); }

    // The steps of which the others consist.
    void nextElement();
    void writeNewline();
    void writeKey(const char* name);
    void writeEscaped(const char* text, u32 length);

  private:
    bool leavesOut(const char* name, const char* value) const;
    void begin(const char* name, char bracket);
    void end(char bracket);
    void element(const char* name);
    void write(const char* name, const char* value);
    void quote(const char* text, u32 length);
};

// Writes compactly into memory.
class JsonBufferWriter final : public JsonWriter {
  public:
    JsonBufferWriter(u32 bytes, char* memory);
    void restart();

    u32 size;
    char* buffer;
    EMemBuf mem;
};

}  // namespace mv

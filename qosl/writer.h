// Writes texts of the object language into a stream. Names, types and values go out as they are, so a text
// that is to be read as a string needs its quotes: writeString adds them. The language has no way to write a
// quote inside a string, and reads 255 characters of one at most. `newline` ends the piece's line.
#pragma once
#include "lib/util/types.h"

namespace mv {

class EStreamBuf;

// All operations return 0; the stream knows what it could not take.
class QoslWriter {
  public:
    virtual void setStream(EStreamBuf* stream) { _stream = stream; }
    virtual int beginObject(const char* keyword, const char* type, const char* name, bool newline);
    virtual int beginObjectNumbered(const char* keyword, const char* type, u32 number, bool newline);
    virtual int writeAssign(const char* name, const char* value, bool newline);
    virtual int writeString(const char* name, const char* text, bool newline);
    virtual int writeUInt(const char* name, u32 value, bool newline);
    virtual int writeInt(const char* name, int value, bool newline);
    virtual int beginArray(const char* name);
    virtual int beginNestedArray();
    virtual int writeElement(const char* text);
    virtual int writeElementInt(int value);
    virtual int writeElementUInt(u32 value);
    virtual int endNestedArray();
    virtual int endArray(bool newline);
    virtual int endObject(bool newline);

    virtual void onBeginObject(const char*, const char*, const char*) {}  // keyword, type, name
    virtual void onEndObject() {}

    int writeText(const char* text, u32 length);  // as it is
    int writeNewline();

  private:
    void put(const char* text);  // null: nothing
    void finish(const char* text, bool newline);

    EStreamBuf* _stream = nullptr;
    bool _hasElement = false;  // the array being written
};

}  // namespace mv

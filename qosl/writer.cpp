#include "qosl/writer.h"

#include <cstring>

#include "fs/streams/stream_buf.h"
#include "lib/util/format.h"
#include "lib/util/text.h"

namespace mv {

int QoslWriter::writeText(const char* text, u32 length) {
    _stream->xsputn(text, length);
    return 0;
}

int QoslWriter::writeNewline() {
    _stream->sputc('\n');
    return 0;
}

void QoslWriter::put(const char* text) {
    if (text) writeText(text, u32(strlen(text)));
}

void QoslWriter::finish(const char* text, bool newline) {
    put(text);
    if (newline) writeNewline();
}

int QoslWriter::beginObject(const char* keyword, const char* type, const char* name, bool newline) {
    put(keyword);
    put(" ");
    put(type);
    put("(");
    put(name);
    finish(") {", newline);
    onBeginObject(keyword, type, name);
    return 0;
}

int QoslWriter::beginObjectNumbered(const char* keyword, const char* type, u32 number, bool newline) {
    return beginObject(keyword, type, number_text(number), newline);
}

int QoslWriter::writeAssign(const char* name, const char* value, bool newline) {
    put(name);
    put("=");
    finish(value, newline);
    return 0;
}

int QoslWriter::writeString(const char* name, const char* text, bool newline) {
    char value[1024];
    ksnprintf(value, sizeof value, "\"%.1021s\"", text ? text : "");
    // A quote inside would end the string there.
    for (char* c = value + 1; c[1]; ++c) {
        if (*c == '"') *c = '\'';
    }
    return writeAssign(name, value, newline);
}

int QoslWriter::writeUInt(const char* name, u32 value, bool newline) {
    return writeAssign(name, number_text(value), newline);
}

int QoslWriter::writeInt(const char* name, int value, bool newline) {
    return writeAssign(name, number_text(value), newline);
}

int QoslWriter::beginArray(const char* name) {
    put(name);
    put("=[");
    _hasElement = false;
    return 0;
}

int QoslWriter::beginNestedArray() {
    put(_hasElement ? ",[" : "[");
    _hasElement = false;
    return 0;
}

int QoslWriter::writeElement(const char* text) {
    if (_hasElement) put(",");
    put(text);
    _hasElement = true;
    return 0;
}

int QoslWriter::writeElementInt(int value) { return writeElement(number_text(value)); }

int QoslWriter::writeElementUInt(u32 value) { return writeElement(number_text(value)); }

int QoslWriter::endNestedArray() {
    put("]");
    _hasElement = true;
    return 0;
}

int QoslWriter::endArray(bool newline) {
    finish("]", newline);
    return 0;
}

int QoslWriter::endObject(bool newline) {
    finish("}", newline);
    onEndObject();
    return 0;
}

}  // namespace mv

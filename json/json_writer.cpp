/*
 * Produces JSON text straight into the stream, with only depth and hasElement to tell where
 * commas, line feeds and indentation belong. Members and elements pass through nextElement, which
 * updates both. beginDocument has to come first, since it resets them; begin clears hasElement for
 * the new container, and end sets it for the surrounding one.
 */
#include "json/json_writer.h"

#include <algorithm>
#include <cstring>

#include "lib/util/format.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "lib/util/unicode/utf8.h"

namespace mv {

constexpr u32 TEXT_LIMIT = 1024;

void JsonWriter::beginDocument() {
    depth = 0;
    hasElement = 0;
    out->sputc('{');
}

void JsonWriter::endDocument() { writeRaw(compact ? "}" : "\n}"); }

void JsonWriter::begin(const char* name, char bracket) {
    const bool named = name && *name;
    element(named ? name : nullptr);
    // The bracket of a named container goes on a line of its own below the key; without a name,
    // element has just started that line.
    if (named) writeNewline();
    out->sputc(u8(bracket));
    hasElement = 0;
}

void JsonWriter::end(char bracket) {
    // Depth grew with the container's first element, not with its bracket. An empty container has
    // nothing to take back and closes at once, as [].
    if (hasElement) {
        --depth;
        writeNewline();
    }
    out->sputc(u8(bracket));
    hasElement = 1;
}

void JsonWriter::nextElement() {
    if (hasElement) {
        out->sputc(',');
    } else {
        hasElement = 1;
        ++depth;
    }
    writeNewline();
}

void JsonWriter::writeNewline() {
    if (compact) return;
    out->sputc('\n');
    for (u32 i = 0; i < depth; ++i) writeRaw("    ");
}

void JsonWriter::writeKey(const char* name) {
    quote(name, u32(strlen(name)));
    out->sputc(':');
}

// Array elements have no name.
void JsonWriter::element(const char* name) {
    nextElement();
    if (name) writeKey(name);
}

bool JsonWriter::leavesOut(const char* name, const char* value) const {
    // The value is compared before quoting, so an entry with the value true covers the boolean as
    // well as the string.
    return name && std::ranges::any_of(leftOut, [&](const json_member_t& member) {
               return !strcmp(member.name, name) && !strcmp(member.value, value);
           });
}

void JsonWriter::write(const char* name, const char* value) {
    // This test has to come before element, or a member left out would still leave its comma.
    if (leavesOut(name, value)) return;
    element(name);
    writeRaw(value);
}

void JsonWriter::writeRaw(const char* text) { writeData(u32(strlen(text)), text); }

void JsonWriter::quote(const char* text, u32 length) {
    out->sputc('"');
    writeEscaped(text, length);
    out->sputc('"');
}

// The letter behind the backslash; 0 for what stands for itself.
static char escape_letter(char c) {
    switch (c) {
        case '"':
        case '\\':
            return c;
        case '\b':
            return 'b';
        case '\f':
            return 'f';
        case '\n':
            return 'n';
        case '\r':
            return 'r';
        case '\t':
            return 't';
    }
    // Without the cast, a byte of 0x80 or more could be negative and pass for a control character.
    return u8(c) < ' ' ? 'u' : 0;
}

void JsonWriter::writeEscaped(const char* text, u32 length) {
    const char* const end = text + length;
    while (text < end) {
        const char* const plain = text;
        // Collects the longest run that needs no change, to be written in one go. Where
        // utf8_length gives 0, the run ends at a byte that becomes U+FFFD below, and the scan goes
        // on with the next byte.
        for (u32 n; text < end && !escape_letter(*text) && (n = utf8_length(text, u32(end - text)));)
            text += n;
        writeData(u32(text - plain), plain);
        if (text == end) return;
        char escape[8] = {'\\', escape_letter(*text)};
        if (escape[1] == 'u') ksnprintf(escape + 2, 5, "%04x", *text);
        writeRaw(escape[1] ? escape : "\uFFFD");
        ++text;
    }
}

void JsonWriter::writeString(const char* name, const char* text) {
    if (!text) text = "";
    if (leavesOut(name, text)) return;
    u32 length = u32(strnlen(text, TEXT_LIMIT));
    // A longer text also gives 1,024 here. A last byte that needs an escape, or is a slash, is
    // dropped; otherwise the cut moves back to where a character starts. The limit counts bytes
    // before escaping, so the output can be longer.
    if (length == TEXT_LIMIT) {
        const char last = text[length - 1];
        length = escape_letter(last) || last == '/' ? length - 1 : utf8_character_start(text, length);
    }
    element(name);
    quote(text, length);
}

void JsonWriter::writeArrayString(const char* text) {
    // Unlike writeString, this neither cuts the text nor looks at leftOut.
    element(nullptr);
    quote(text ? text : "", text ? u32(strlen(text)) : 0);
}

static void narrow(const u32* characters, u32 count, char (&text)[TEXT_LIMIT]) {
    const u32 length = u32(utf32_to_utf8(characters, int(count), text, TEXT_LIMIT));
    // A full buffer has no room for the terminator, so the last character gives way to it.
    if (length == TEXT_LIMIT) text[utf8_character_start(text, length - 1)] = 0;
}

void JsonWriter::writeWideString(const char* name, u32 count, const u32* characters) {
    char text[TEXT_LIMIT];
    narrow(characters, count, text);
    writeString(name, text);
}

void JsonWriter::writeArrayWideString(u32 count, const u32* characters) {
    char text[TEXT_LIMIT];
    narrow(characters, count, text);
    writeArrayString(text);
}

void JsonWriter::writeInt(const char* name, int value) { write(name, number_text(value)); }

void JsonWriter::writeUInt(const char* name, u32 value) { write(name, number_text(value)); }

void JsonWriter::writeUIntUnlessDefault(const char* name, u32 value, u32 usual) {
    if (value != usual) writeUInt(name, value);
}

void JsonWriter::writeTokenValue(const char* name, const json_token_t* value) {
    switch (value->id) {
        case JSON_NUMBER:
            return writeInt(name, strtol(value->text, nullptr, 10));
        case JSON_STRING:
            return writeString(name, value->text);
        case JSON_TRUE:
        case JSON_FALSE:
            return writeBool(name, value->id == JSON_TRUE);
        case JSON_NULL:
            return writeNull(name);
    }
}

void JsonWriter::writeArrayToken(const json_token_t* value) {
    // Other tokens leave no trace, not even a comma.
    if (value->id == JSON_NUMBER || value->id == JSON_STRING) writeTokenValue(nullptr, value);
}

void JsonWriter::beginRpcRequest(int id, const char* method) {
    beginRpcReply(id);
    writeString("method", method);
}

void JsonWriter::beginRpcReply(int id) {
    beginDocument();
    writeInt("id", id);
}

void JsonWriter::beginRpcNotification(const char* method) {
    beginDocument();
    writeNull("id");
    writeString("method", method);
}

void JsonWriter::endRpcMessage() {
    endDocument();
    writeRaw("\r\n");
    // pptr stays where it is, so the NUL does not count as part of the message.
    if (out->pptr < out->epptr) *out->pptr = 0;
}

JsonBufferWriter::JsonBufferWriter(u32 bytes, char* memory)
    : JsonWriter(&mem, true), size(bytes), buffer(memory) {
    // The base class is built before mem and has only kept its address; this is the first point
    // where mem can be opened.
    restart();
}

void JsonBufferWriter::restart() {
    mem.attach(buffer, size);
    mem.open('w');
}

}  // namespace mv

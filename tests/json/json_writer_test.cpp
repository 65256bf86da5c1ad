/*
 * Checks the text that JsonWriter and JsonBufferWriter leave in a buffer against literals, against
 * what jq reads in it, and by parsing it again. Many cases go through document(), which opens and
 * closes a document in the shared buffer around a callback and returns the bytes written. The
 * round trip joins parser and writer: Copier passes the calls of a parse on to a writer, and
 * parsing the outcome must give JsonCalls the same string as the source did.
 */
#include "json/json_writer.h"

#include <cstring>
#include <string>

#include "tests/json/json_calls.h"
#include "tests/support/card_test.h"
#include "tests/support/host.h"

namespace mv {
namespace {

// Shared by document() and the round trip, which attach a new stream at its front for each text,
// so a text has to be copied out before the next one is written.
char memory[4096];

// What `write` puts into a document of its own.
template <class Write>
std::string document(bool compact, Write write) {
    EMemBuf stream;
    stream.attach(memory, sizeof memory);
    JsonWriter w(&stream, compact);
    w.beginDocument();
    write(w);
    w.endDocument();
    // The distance between the two pointers is the number of bytes written, so the text needs no
    // terminating zero and older bytes behind it stay out.
    return {memory, size_t(stream.pptr - stream.pbase)};
}

// What jq makes of a text.
std::string jq(const std::string& filter, const std::string& text) {
    // -j prints strings raw and without a newline, so the output can be compared byte for byte.
    // The filter stands in single quotes for the shell and therefore must not contain any.
    return host("jq -j '" + filter + "'", text);
}

void write_reply(JsonWriter& w) {
    w.writeInt("id", 7);
    w.beginObject("result");
    w.writeString("name", "a");
    w.beginArray("list");
    w.writeArrayInt(1);
    w.writeArrayInt(2);
    w.endArray();
    // An empty name leaves out the quotes and the colon, so just {} appears.
    w.beginObject("");
    w.endObject();
    w.endObject();
}

TEST(JsonWriterTest, LaysTheDocumentOut) {
    // An empty document still breaks the line between its braces, unlike the empty object inside
    // the reply below.
    EXPECT_EQ(document(false, [](JsonWriter&) {}), "{\n}");
    EXPECT_EQ(document(true, write_reply), R"({"id":7,"result":{"name":"a","list":[1,2],{}}})");
    EXPECT_EQ(document(false, write_reply), R"({
    "id":7,
    "result":
    {
        "name":"a",
        "list":
        [
            1,
            2
        ],
        {}
    }
})");
}

TEST(JsonWriterTest, WritesEachKindOfValue) {
    const json_token_t tokens[] = {{JSON_NUMBER, "-12.5"}, {JSON_STRING, "a\"b"}, {JSON_TRUE, "true"},
                                   {JSON_FALSE, "false"},  {JSON_NULL, ""},       {JSON_END_OF_FILE, ""}};
    // A zero ends the text before the given count: 4 yields three characters. 0x1F600 needs more
    // than 16 bits, so the elements are whole code points.
    const u32 wide[] = {0xE9, 0x20AC, 0x1F600, 0};
    const std::string text = document(true, [&](JsonWriter& w) {
        w.writeInt("int", -1);
        w.writeUInt("uint", 0xFFFFFFFF);
        // A value equal to its default is left out together with its name and comma, while 4
        // against 3 is written.
        w.writeUIntUnlessDefault("same", 3, 3);
        w.writeUIntUnlessDefault("other", 4, 3);
        w.writeBool("bool", 2);
        w.writeNull("null");
        w.writeString("none", nullptr);
        w.writeWideString("wide", 4, wide);
        // The number token comes out as -12, its fraction cut off. The null token's text is empty
        // and still gives null, so the id decides, and the end-of-file token adds nothing, not
        // even its name.
        for (const json_token_t& t : tokens) w.writeTokenValue("token", &t);
        w.beginArray("array");
        w.writeArrayNull();
        w.writeArrayUInt(0x80000000);
        w.writeArrayWideString(2, wide);
        for (const json_token_t& t : tokens) w.writeArrayToken(&t);
        w.endArray();
    });
    EXPECT_EQ(text, R"({"int":-1,"uint":4294967295,"other":4,"bool":true,"null":null,"none":"","wide":"é€😀",)"
                    R"("token":-12,"token":"a\"b","token":true,"token":false,"token":null,)"
                    R"("array":[null,2147483648,"é€",-12,"a\"b"]})");
}

TEST(JsonWriterTest, OthersReadItsTexts) {
    std::string text = "\u00E9\u20AC\U0001F600";
    // Appends each ASCII character from 0x7F down to 1, which brings in the quote, the backslash
    // and the control characters that need escapes. Zero stops the loop, as it would end the C
    // string.
    for (char c = 0x7F; c; --c) text += c;
    const std::string written = document(false, [&](JsonWriter& w) {
        w.beginObject(text.c_str());
        w.writeString("value", text.c_str());
        w.beginArray("list");
        w.writeArrayString(text.c_str());
        w.endArray();
        w.endObject();
    });
    // The same text goes out as a name, a member's value and an array's element, and each is read
    // back separately.
    EXPECT_EQ(jq("keys[0]", written), text);
    EXPECT_EQ(jq(".[].value", written), text);
    EXPECT_EQ(jq(".[].list[0]", written), text);
}

TEST(JsonWriterTest, WhatIsNoUtf8IsReplaced) {
    // Each byte that belongs to no valid sequence becomes one U+FFFD, so the cut E2 82 gives two
    // and the surrogate ED A0 BD three. The last row holds limits that must pass: U+0080, U+FFFF
    // and U+10FFFF.
    const char* const cases[][2] = {
        {"Z\xFCrich", "Z\uFFFDrich"},
        {"cut\xE2\x82", "cut\uFFFD\uFFFD"},
        {"\xED\xA0\xBD", "\uFFFD\uFFFD\uFFFD"},                                // half a surrogate pair
        {"\xC0\xAF\xF4\x90\x80\x80", "\uFFFD\uFFFD\uFFFD\uFFFD\uFFFD\uFFFD"},  // too long, too high
        {"\xC2\x80\xEF\xBF\xBF\xF4\x8F\xBF\xBF", "\u0080\uFFFF\U0010FFFF"},
    };
    for (const auto& [text, written] : cases)
        EXPECT_EQ(document(true, [&](JsonWriter& w) { w.writeString("a", text); }),
                  "{\"a\":\"" + std::string(written) + "\"}");
}

TEST(JsonWriterTest, MembersEndAfter1024Bytes) {
    // After 1022 bytes there is room for two more, counted as written. In "b\n" the b leaves one
    // byte, too few for the two of the escape, so the newline is dropped; the euro sign needs
    // three and is dropped whole.
    const std::string a(1022, 'a');
    const struct {
        std::string text, written;
    } cases[] = {
        {a + "bcd", a + "bc"},         {a + "b\n", a + "b"},  // the last byte needs no escape
        {a + "b/d", a + "b"},          {a + "\n\n", a + "\\n"},
        {a + "\u00E9d", a + "\u00E9"}, {a + "\u20AC", a},  // the last character is whole
    };
    for (const auto& c : cases) {
        EXPECT_EQ(document(true, [&](JsonWriter& w) { w.writeString("a", c.text.c_str()); }),
                  "{\"a\":\"" + c.written + "\"}");
    }
    // Strings in an array are not held to the 1024 bytes. The callback leaves the array open, and
    // endDocument adds the document's brace alone.
    EXPECT_EQ(document(true,
                       [](JsonWriter& w) {
                           w.beginArray("a");
                           w.writeArrayString(std::string(1500, 'a').c_str());
                       }),
              "{\"a\":[\"" + std::string(1500, 'a') + "\"}");
}

struct JsonWriterOnCard : CardTest {};

TEST_F(JsonWriterOnCard, WideTextsEndWithAWholeCharacter) {
    std::string written;
    run([&] {
        u32 wide[400];
        for (u32& c : wide) c = 0x20AC;
        wide[0] = 'a';
        written = document(true, [&](JsonWriter& w) { w.writeWideString("a", 400, wide); });
    });
    // The single quotes replace double ones just to get the frame's length. One byte for the a and
    // 340 euro signs of three bytes make 1021; another sign would reach 1024 and is left out.
    EXPECT_EQ(written.size(), strlen("{'a':''}") + 1 + 340 * 3);
    // jq counts characters and not bytes: 1 + 340.
    EXPECT_EQ(jq(".a | length", written), "341");
}

// Writes down again what it is told.
struct Copier : JsonSemantics {
    // The writer is borrowed and has to outlive the copier.
    explicit Copier(JsonWriter* writer) : w(writer) {}
    JsonWriter* w;

    void startDocument() override { w->beginDocument(); }
    void endDocument(int) override { w->endDocument(); }
    // The number is ignored because the token's id and text already tell the writer what to put
    // down.
    void onPair(const json_token_t* name, const json_token_t* v, u32) override {
        w->writeTokenValue(name->text, v);
    }
    void onArrayValue(const json_token_t* v) override { w->writeArrayToken(v); }
    void onObjectBegin(const json_context_t* c) override { w->beginObject(c->name); }
    void onObjectEnd(const json_context_t*) override { w->endObject(); }
    void onArrayBegin(const json_context_t* c) override { w->beginArray(c->name); }
    void onArrayEnd(const json_context_t*) override { w->endArray(); }
};

template <class Handler>
void parse(const std::string& text, Handler& handler) {
    JsonStringInput input(text.data(), u32(text.size()));
    EXPECT_EQ(JsonParser(&input, &handler).parse(), 0) << text;
}

TEST_F(JsonWriterOnCard, WhatItWritesIsReadAsTheSameCalls) {
    // The numbers are whole, since the writer would cut a fraction off and the copy's calls would
    // then differ.
    const std::string text =
        R"({"a \"\\\/\u001f":"\u00e9\n","b":[1,"\"\t",[2,{}],{"c":true,"d":[]}],"e":{"f":null,"g":{}},"h":-7})";
    run([&] {
        JsonCalls original;
        parse(text, original);
        for (bool compact : {false, true}) {
            EMemBuf stream;
            stream.attach(memory, sizeof memory);
            JsonWriter w(&stream, compact);
            Copier copier(&w);
            parse(text, copier);
            JsonCalls copy;
            parse({memory, size_t(stream.pptr - stream.pbase)}, copy);
            EXPECT_EQ(copy.calls, original.calls);
        }
    });
}

TEST(JsonWriterTest, FramesMessages) {
    const std::string message = "{\"id\":null,\"method\":\"update\",\"x\":1}\r\n";
    // Room for the terminating zero too, for the message exactly, and for one byte less, which
    // costs the final line feed.
    for (size_t room : {message.size() + 1, message.size(), message.size() - 1}) {
        std::string buffer(message.size() + 2, '#');
        JsonBufferWriter w(u32(room), buffer.data());
        w.beginRpcNotification("update");
        w.writeInt("x", 1);
        w.endRpcMessage();
        // The # behind the room must survive. With a byte to spare the zero takes the place of the
        // first one, which gives the message, 0 and #.
        std::string expected = message.substr(0, room) + "##";
        if (room > message.size()) expected[message.size()] = 0;
        EXPECT_EQ(buffer.substr(0, expected.size()), expected.substr(0, buffer.size()));
        EXPECT_EQ(w.mem.pptr - w.mem.pbase, std::min(room, message.size()));
    }
}

}  // namespace
}  // namespace mv

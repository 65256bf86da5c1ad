/*
 * Writes scripts with QoslWriter and compares them in two ways: as exact text, and as the calls
 * that CallLog gets when it reads the text back. The second way shows that the writer's output
 * means the same to the reader.
 */
#include "qosl/writer.h"

#include "tests/qosl/call_log.h"
#include "tests/support/card_test.h"

namespace mv {
namespace {

using QoslWriterTest = CardTest;

TEST_F(QoslWriterTest, WritesWhatTheReaderReads) {
    run([] {
        const std::string text = written([](QoslWriter& w) {
            w.beginObjectNumbered("object", "Stream", 3, true);
            w.writeUInt("width", 4000000000, true);
            w.writeInt("offset", -5, true);
            w.writeString("label", "main", true);
            w.beginArray("pos");
            w.writeElementInt(-1);
            w.writeElementUInt(2);
            w.beginNestedArray();
            w.beginNestedArray();
            // writeElement() adds no quotes, so the caller supplies them. Inside them a comma or
            // bracket must not end the element.
            w.writeElement("\"a,]\"");
            w.endNestedArray();
            w.endNestedArray();
            w.writeElement("&ff");
            w.endArray(false);
            w.beginObject("obj", "Empty", nullptr, false);
            w.endObject(false);
            // The length of 1 limits the output to the first character. The reader passes over the
            // line's lone # without a call.
            w.writeText("#!", 1);
            w.writeNewline();
            w.endObject(true);
        });
        EXPECT_EQ(text,
                  "object Stream(3) {\nwidth=4000000000\noffset=-5\nlabel=\"main\"\n"
                  "pos=[-1,2,[[\"a,]\"]],&ff]obj Empty() {}#\n}\n");
        EXPECT_EQ(CallLog().of(text),
                  "Stream(3){ width=4000000000 offset=-5 label='main' "
                  "pos[ 0:-1 1:2 [ [ 2.0.0:'a,]' ] ] 3:&ff ] Empty(){ } } 0");
    });
}

TEST_F(QoslWriterTest, AStringStaysOneString) {
    run([] {
        const std::string two = written([](QoslWriter& w) {
            w.writeString("a", "5\" x=\"6", true);
            w.writeString("b", nullptr, true);
        });
        EXPECT_EQ(CallLog().of(two), "a='5' x='6' b='' 0");
        // A long string is cut to 1021 characters but still gets its closing quote.
        const std::string x(2000, 'x');
        EXPECT_EQ(written([&](QoslWriter& w) { w.writeString("name", x.c_str(), false); }),
                  "name=\"" + std::string(1021, 'x') + "\"");
    });
}

}  // namespace
}  // namespace mv

/*
 * Feeds texts to the XML parser and compares the calls that its handler receives, in order, and
 * the result code. The handler writes each call into one string. Random texts then check that the
 * depth stays within its limit.
 */
#include "lib/util/xml.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/support/random_texts.h"

namespace mv {
namespace {

struct Calls : XmlHandler {
    std::string calls;
    void startElement(u32 level) override { calls += std::to_string(level) + "<" + currentElement() + " "; }
    void endElement() override { calls += std::string(currentElement()) + "> "; }
    void characters(const char* text) override { calls += "'" + std::string(text) + "' "; }
};

u32 parse(const char* text, u32 length, Calls& handler) {
    // The input must be set up with handler, text and length before parsing starts.
    xml_parser parser;
    xml_input_init(&parser.input, &handler, text, length);
    return xml_parse(&parser);
}

TEST(Xml, ReportsElementsAndText) {
    const std::string name(31, 'n'), nine = "<a><b><c><d><e><f><g><h><i>";
    // Result 1 means that elements are still open. Eight levels are reported; the ninth is
    // followed in silence, so only h closes. A name may have 31 characters, attributes included. A
    // zero byte ends the text early, so its closing tag is not seen.
    const struct {
        std::string text;
        u32 result;
        std::string calls;
    } cases[] = {
        {"", 0, ""},
        {"<a>\n\t<b> x y </b></a>", 0, "0<a 1<b 'x y ' b> a> "},
        {"<a>", 1, "0<a "},
        {"</a>", 0, ""},  // closes nothing
        {"<a></b></a>", 0, "0<a a> "},
        {"x<a></a>y", 0, "0<a a> "},  // only text within an element counts
        {nine + "</i></h>", 1, "0<a 1<b 2<c 3<d 4<e 5<f 6<g 7<h h> "},
        {"<" + name + ">", 1, "0<" + name + " "},
        {"<" + name + "n>", XML_TOKEN_TOO_LONG, ""},
        {"<a b=1>", 1, "0<a b=1 "},
        {"<a/>", XML_INCORRECT_CONTEXT, ""},
        {"<<", XML_INCORRECT_CONTEXT, ""},
        {"<a>b/c", XML_INCORRECT_CONTEXT, "0<a 'b' "},
        {"<>", XML_INCORRECT_CONTEXT, ""},
        {std::string("<a>\0</a>", 8), 1, "0<a "},
    };
    for (const auto& c : cases) {
        Calls handler;
        EXPECT_EQ(parse(c.text.data(), u32(c.text.size()), handler), c.result) << c.text;
        EXPECT_EQ(handler.calls, c.calls) << c.text;
    }
    EXPECT_STREQ(xml_error_text(XML_TOKEN_TOO_LONG), "token too long");
    EXPECT_STREQ(xml_error_text(6), "unknown error");
}

TEST(Xml, SurvivesRandomTexts) {
    u32 complete = 0;
    read_random_texts({"<get><monitor>\n<id>17</id><level>-20 dB</level>\n</monitor></get>"},
                      [&](const char* text, u32 length) {
                          Calls handler;
                          complete += parse(text, length, handler) == XML_OK;
                          ASSERT_LE(handler.depth, u32(XML_MAX_DEPTH));
                      });
    // Some texts must parse to the end, or the test would show only early refusals.
    EXPECT_GT(complete, 100u);
}

}  // namespace
}  // namespace mv

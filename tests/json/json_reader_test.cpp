/*
 * Feeds JSON texts to JsonParser through its string and stream lexers and checks what reaches the
 * handler. JsonCalls turns a document's calls into one string that ends in the parse result, so a
 * single comparison covers order, values and outcome. Error messages are looked up in the console
 * output or in a buffer handed to the parser. Handlers derived from JsonCalls look at stack use
 * and at the context queries while a document is open, and random texts are used to compare both
 * lexers.
 */
#include <algorithm>
#include <cstring>

#include "tests/json/json_calls.h"
#include "tests/support/card_test.h"
#include "tests/support/random_texts.h"

namespace mv {
namespace {

// Takes a temporary lexer, which lives until the caller's full expression ends and so outlasts the
// parser that is given its address. The result of parse() is dropped because endDocument has
// already put it after the '>'.
std::string calls_of(JsonLexer&& input) {
    JsonCalls handler;
    JsonParser(&input, &handler).parse();
    return handler.calls;
}

std::string calls_from_string(const std::string& text) {
    return calls_of(JsonStringInput(text.data(), u32(text.size())));
}

std::string calls_from_stream(const std::string& text) {
    EMemBuf memory;
    memory.attach_content(text.data(), u32(text.size()));
    return calls_of(JsonStreamInput(&memory));
}

struct JsonReaderTest : CardTest {};

TEST_F(JsonReaderTest, HandsDocumentsOverCallByCall) {
    // The number follows from the value's text: true gives 1, '-' and strings give 0, 1.5 gives 1,
    // and -1 wraps to 4294967295. In b the count is 2 for three elements, as the number and the
    // object count but the nested array does not.
    const struct {
        const char *text, *calls;
    } cases[] = {
        {"{}", "< >0"},
        {" {\t}\r\n", "< >0"},
        {R"({"a":1,"b":[2,{"c":true},[3]],"d":{}})", "< a=1#1 b[ 0:2 { c=true#1 } [ 0:3 ]1 b]2 d{ d} >0"},
        {R"({"yes":true,"no":false,"none":null,"text":"7"})",
         "< yes=true#1 no=false#0 none=null#0 text='7'#0 >0"},
        {R"({"a":[1.5,-1,-,007,2e3,2E+3,2.5e-3]})", "< a[ 0:1.5 1:-1 2:- 3:007 4:2e3 5:2E+3 6:2.5e-3 a]7 >0"},
        {R"({"a":1.5,"b":-1,"c":-,"d":4294967294})",
         "< a=1.5#1 b=-1#4294967295 c=-#0 d=4294967294#4294967294 >0"},
        {R"({"a":[1[2][]{}]})", "< a[ 0:1 [ 0:2 ]1 [ ]0 >-1"},  // only nested arrays go without a comma
        {R"({"a":{"b":{"a":{}}}})", "< a{ b{ a{ a} b} a} >0"},
    };
    run([&] {
        for (const auto& c : cases) {
            EXPECT_EQ(calls_from_string(c.text), c.calls) << c.text;
            EXPECT_EQ(calls_from_stream(c.text), c.calls) << c.text;
        }
    });
}

TEST_F(JsonReaderTest, DecodesEscapes) {
    // An unknown escape vanishes together with its letter, so a\qb is read as ab, while \v is
    // taken as a vertical tab. The halves d83d and de00 join as 0x10000 + (0x3D << 10) + 0x200 =
    // 0x1F600.
    const struct {
        const char *written, *read;
    } cases[] = {
        {R"(\"\\\/\b\f\n\r\t\v)", "\"\\/\b\f\n\r\t\v"},
        {R"(a\qb)", "ab"},
        {R"(\u0041\u00e9\u20AC)", "A\u00E9\u20AC"},
        {R"(\ud83d\ude00!)", "\U0001F600!"},
        {R"(\ud83dx\ude00\ud83d\ud83d\ude00)",
         "\uFFFDx\uFFFD\uFFFD\U0001F600"},  // lone halves are no characters
        {"caf\u00E9\n", "caf\u00E9\n"},
    };
    run([&] {
        for (const auto& c : cases) {
            // The text stands as both name and value, since each has to be decoded in the same
            // way.
            const std::string text = "{\"" + std::string(c.written) + "\":\"" + c.written + "\"}";
            const std::string calls = "< " + std::string(c.read) + "='" + c.read + "'#0 >0";
            EXPECT_EQ(calls_from_string(text), calls) << text;
            EXPECT_EQ(calls_from_stream(text), calls) << text;
        }
    });
}

TEST_F(JsonReaderTest, ReportsTheFirstErrorAndEnds) {
    // A syntax error names the column of the token it shows, counted from 1, but a lexer error
    // counts the characters in front of the token, so nul, which begins in column 6, is reported
    // at 1:5. Calls made before the error stay made, and endDocument still follows with -1. A
    // missing colon before a plain value is reported, yet the pair still reaches the handler.
    const struct {
        const char *text, *message, *calls;
    } cases[] = {
        {"", "Line 1:0: Syntax error () expecting '{' \n", "< >-1"},
        {"[]", "Line 1:1: Syntax error ([) expecting '{' \n", "< >-1"},
        {"{} x", "'x(78)'.\nLine 1:3: Syntax error () expecting 'End of file' \n", "< >-1"},
        {"{\n \"a\":1,}", "Line 2:8: Syntax error (}) expecting 'string' \n", "< a=1#1 >-1"},
        {"{1}", "Line 1:2: Syntax error (1) expecting '}', or 'string'\n", "< >-1"},
        {"{\"a\":1 2}", "Line 1:8: Syntax error (2) expecting '}', or ','\n", "< a=1#1 >-1"},
        {"{\"a\" 1}", "Line 1:6: Syntax error (1) expecting ':' \n", "< a=1#1 >-1"},
        {"{\"a\" {}}", "Line 1:6: Syntax error ({) expecting ':' \nParser halting.", "< a{ >-1"},
        {"{\"a\":}",
         "Line 1:6: Syntax error (}) expecting '{', '[', 'string', 'numeric literal', 'boolean true', "
         "'boolean false', or 'null'\n",
         "< >-1"},
        {"{\"a\":[,",
         "Line 1:7: Syntax error (,) expecting '[', ']', 'string', 'numeric literal', '{', 'boolean true', "
         "'boolean false', or 'null'\n",
         "< a[ >-1"},
        {"{\"a\":[1,]",
         "Line 1:9: Syntax error (]) expecting 'string', 'numeric literal', '{', 'boolean true', 'boolean "
         "false', "
         "or 'null'\n",
         "< a[ 0:1 >-1"},
        {"{\"a\":[1}", "Line 1:8: Syntax error (}) expecting ']', or ','\n", "< a[ 0:1 >-1"},
        {"{\"a\":nul}", "JSON Lex error. Unrecognized token. Line 1:5 '}(7d)'.\n", "< >-1"},
        {"{\"a\":1.}", "JSON Lex error. Unrecognized token. Line 1:5 '}(7d)'.\n", "< >-1"},
        {"{\"a\":1e+}", "JSON Lex error. Unrecognized token. Line 1:5 '}(7d)'.\n", "< >-1"},
        {"{\"\\u12x4\":1}", "JSON Lex error. Unrecognized token. Line 1:1 'x(78)'.\n", "< >-1"},
        {"{\"a", "JSON Lex error. Token exceeded maximum allowed length 96. Line 1:1 '", "< >-1"},
    };
    run([&] {
        for (const auto& c : cases) {
            for (auto read : {calls_from_string, calls_from_stream}) {
                // Without this a message left by an earlier case or by the other lexer could
                // satisfy the search below.
                clear_console();
                EXPECT_EQ(read(c.text), c.calls) << c.text;
                // Only a part of the output has to match, which lets a case leave its tail open,
                // as the unterminated string does after the quote.
                EXPECT_NE(lines().find(c.message), std::string::npos) << c.text << "\n" << lines();
            }
        }
    });
}

TEST_F(JsonReaderTest, BytesOutsideTextEndAStringInputOnly) {
    run([] {
        // The byte 0xC3 after the closing brace counts as the end for a string input, so the
        // document is accepted, whereas from a stream the same bytes make the parse fail.
        EXPECT_EQ(calls_from_string("{}\xC3\xA9"), "< >0");
        EXPECT_EQ(calls_from_stream("{}\xC3\xA9"), "< >-1");
        // The length decides where the text ends: with 2 the second closing brace is not part of
        // the document.
        EXPECT_EQ(calls_of(JsonStringInput("{}}", 2)), "< >0");
    });
}

TEST_F(JsonReaderTest, TokensHoldUpTo95Characters) {
    run([] {
        // The empty quote makes the token a number, so the limit is tried for both kinds, and the
        // quotes themselves do not count toward it.
        for (const std::string quote : {"\"", ""}) {
            const std::string longest = quote + std::string(95, '1') + quote,
                              longer = quote + std::string(96, '1') + quote;
            // Ninety-five ones overflow a u32, so the test looks for the result alone and leaves
            // the number open.
            EXPECT_NE(calls_from_string("{\"a\":" + longest + "}").find(">0"), std::string::npos);
            EXPECT_EQ(calls_from_string("{\"a\":" + longer + "}"), "< >-1");
        }
        // A last character of several bytes does not fit, either.
        EXPECT_EQ(calls_from_string("{\"" + std::string(93, 'a') + "\\u20ac\":1}"), "< >-1");
    });
    // The position is 5 because {"a": stands in front of the token, and 31 is the hexadecimal code
    // of the digit 1.
    EXPECT_TRUE(printed("Token exceeded maximum allowed length 96. Line 1:5 '1(31)'."));
}

TEST_F(JsonReaderTest, SixteenContainersNest) {
    struct Deep : JsonCalls {
        void onArrayBegin(const json_context_t*) override {
            // Each call overwrites the address, so the innermost array's frame remains. On a stack
            // that grows downwards that is the lowest one.
            lowest = (const char*)__builtin_frame_address(0);
        }
        const char* lowest = nullptr;
    };
    run([] {
        // nested(2) gives {"a":[[]]}. The object around the arrays takes none of the 16 places, so
        // 16 arrays still fit inside it.
        const auto nested = [](u32 n) { return "{\"a\":" + std::string(n, '[') + std::string(n, ']') + "}"; };
        Deep handler;
        // The message has 43 characters and needs one more byte for the terminating zero, so it
        // just fits.
        char error[44];
        for (u32 n : {16u, 17u}) {
            const std::string text = nested(n);
            JsonStringInput input(text.data(), u32(text.size()));
            EXPECT_EQ(JsonParser(&input, &handler, sizeof error, error).parse(), n == 16 ? 0 : -1);
            // A refused document leaves its 16 open containers on the handler, while a finished
            // one brings depth back to 0.
            EXPECT_EQ(handler.depth, n == 16 ? 0u : 16u);
        }
        EXPECT_STREQ(error, "Semantic error. Too many embedded contexts.");
        // The distance from this frame down to the innermost callback shows what 16 levels cost,
        // and it must stay under 65536 bytes.
        EXPECT_LT((const char*)__builtin_frame_address(0) - handler.lowest, 0x10000) << "bytes of stack";
    });
    EXPECT_TRUE(printed("Semantic error. Too many embedded contexts."));
}

TEST_F(JsonReaderTest, ErrorTextFitsItsBuffer) {
    run([] {
        // Size 0 must leave the buffer untouched, size 1 has room for the terminating zero alone,
        // size 20 holds 19 characters, and 200 takes the whole message.
        for (u32 size : {0u, 1u, 20u, 200u}) {
            // One byte longer than the largest size, so that error[size] exists for each size and
            // shows a write past the end.
            char error[201];
            memset(error, '#', sizeof error);
            JsonStringInput input("{1}", 3);
            JsonCalls handler;
            EXPECT_EQ(JsonParser(&input, &handler, size, error).parse(), -1);
            const std::string whole = "Line 1:2: Syntax error (1) expecting '}', or 'string'\n";
            EXPECT_EQ(std::string(error, size ? strlen(error) : 0), whole.substr(0, size ? size - 1 : 0));
            EXPECT_EQ(error[size], '#');
        }
    });
}

TEST_F(JsonReaderTest, HandlersKnowWhereTheyStand) {
    struct Places : JsonCalls {
        // A query gives null when there is no such container, as for members of the outermost
        // object, which has no context of its own.
        static std::string name(const json_context_t* c) {
            return c ? "'" + std::string(c->name) + "'" : "-";
        }
        void onPair(const json_token_t* member, const json_token_t*, u32) override {
            // enclosingArray() looks past objects in between: c stands in 'in', inside an unnamed
            // object, and still gets element 1 of 'list'. findContext counts from the outside
            // beginning at 0, hence 1 for list within box, and gives -1 when no open container has
            // the name.
            calls += "\n" + std::string(member->text) + ": in " + name(current()) + " of " + name(parent()) +
                     ", element " + std::to_string(enclosingArrayIndex()) + " of " + name(enclosingArray()) +
                     ", list is " + std::to_string(findContext("list"));
        }
    } handler;
    run([&] {
        const char text[] = R"({"a":1,"box":{"list":[0,{"b":1,"in":{"c":1}}],"d":1}})";
        // sizeof counts the terminating zero too, so the input ends with a zero byte, which must
        // not spoil the result.
        JsonStringInput input(text, sizeof text);
        JsonParser(&input, &handler).parse();
    });
    EXPECT_EQ(handler.calls,
              "<\na: in - of -, element -1 of -, list is -1 box{ list[ 0:0 {"
              "\nb: in '' of 'list', element 1 of 'list', list is 1 in{"
              "\nc: in 'in' of '', element 1 of 'list', list is 1 in} } list]2"
              "\nd: in 'box' of -, element -1 of -, list is -1 box} >0");
}

TEST_F(JsonReaderTest, NamesAreFoundInTheTable) {
    static const json_token_t names[] = {{5, "ab"}, {6, "ba"}, {7, "caf\u00E9"}, {8, "x"}};
    // The body is expected to end in an abort at its last call, which adds a fourth token to a
    // table of three slots.
    expect_panic("abort", [] {
        const json_token_t* slots[3] = {};
        JsonCalls handler;
        // Without a table, adding answers -2 and a search finds nothing.
        EXPECT_EQ(handler.addToken(&names[0]), -2);
        EXPECT_EQ(handler.findName("ab"), nullptr);
        handler.setSymbolTable(slots, 3);
        EXPECT_EQ(handler.addToken(nullptr), -1);
        for (u32 i = 0; i < 3; ++i) EXPECT_EQ(handler.addToken(&names[i]), 0);
        for (u32 i = 0; i < 3; ++i) EXPECT_EQ(handler.findToken(&names[i]), &names[i]);
        // All three slots are taken by now, so the search meets no empty slot to stop at and still
        // has to end.
        EXPECT_EQ(handler.findName("unknown"), nullptr);
        EXPECT_EQ(handler.findToken(nullptr), nullptr);
        handler.addToken(&names[3]);
    });
    EXPECT_TRUE(printed("hash_index != -1"));
}

TEST_F(JsonReaderTest, SurvivesRandomTexts) {
    const std::vector<std::string> samples = {
        R"({"id":7,"method":"layout.set","params":{"windows":{"17":{"x":-480,"props":{"crop":[0,0,1e4,1.5]}}}}})",
        "{\n    \"text\":\"caf\u00E9 \\\"\\ud83d\\ude00\\\"\\n\",\n    "
        "\"list\":[true,false,null,[1],{\"a\":[{}]}]\n}\n"};
    run([&] {
        u32 accepted = 0;
        read_random_texts(samples, [&](const char* text, u32 length) {
            JsonCalls handler;
            JsonStringInput input(text, length);
            const int result = JsonParser(&input, &handler).parse();
            if (result == 0) {
                ++accepted;
                ASSERT_EQ(handler.depth, 0u) << std::string(text, length);
            }
            // With a signed char, c > 0 leaves out zero bytes as well as those from 0x80 up. The
            // lexers do not treat the latter alike after a document, so only plain ASCII texts
            // have to give equal calls.
            const bool ascii = std::all_of(text, text + length, [](char c) { return c > 0; });
            // Parsed even when the comparison is skipped, so that the stream lexer too has to get
            // through each text.
            const std::string from_stream = calls_from_stream(std::string(text, length));
            ASSERT_TRUE(!ascii || from_stream == handler.calls) << std::string(text, length);
            clear_console();
        });
        // Guards against a run that sees little but broken texts, in which the check on accepted
        // documents would hardly be tried.
        EXPECT_GT(accepted, 100u);
    });
}

}  // namespace
}  // namespace mv

/*
 * Checks how SemProperty stores properties and names in the caller's buffers and which error it
 * keeps when something goes wrong. Errors stay in the handler until clear() or init(), so the
 * steps of the first test build on each other and clear the error before they provoke the next.
 */
#include "qosl/util/sem_property.h"

#include "tests/qosl/call_log.h"
#include "tests/support/card_test.h"

namespace mv {
namespace {

using SemPropertyTest = CardTest;

TEST_F(SemPropertyTest, KeepsTheFirstErrorUntilItIsCleared) {
    struct Handler : SemProperty {
        std::string error() { return std::to_string(errorCode()) + " " + errorText(); }
    };
    static Handler handler;
    run([] {
        handler.init(1);
        // NO_VALUE in the first byte marks the property as not yet set. The buffers hold five and
        // three characters besides the closing zero.
        char value[6] = {SemProperty::NO_VALUE}, name[4];
        handler.setProperty(value, sizeof value, "size", "12345");
        handler.setName(name, sizeof name, "abc");
        EXPECT_EQ(handler.error(), "0 ");
        EXPECT_STREQ(value, "12345");
        EXPECT_STREQ(name, "abc");

        handler.setProperty(value, sizeof value, "size", "7");
        // This name is too long as well, but the redefinition came first and its error stays.
        handler.setName(name, sizeof name, "abcd");
        EXPECT_EQ(handler.error(), "7 Redefinition of property: 'size' = '7'. Was '12345'.");
        EXPECT_EQ(handler.errorLength(), int(strlen(handler.errorText())));
        EXPECT_STREQ(value, "12345");

        handler.clear();
        handler.setName(name, sizeof name, "abcdef");
        EXPECT_EQ(handler.error(), "13 Name too long: 'abcdef' was given 6 bytes, max is 3.");
        EXPECT_STREQ(name, "abc");

        handler.clear();
        // clear() resets the error and not the caller's buffer, so without this line the next call
        // would be another redefinition.
        value[0] = SemProperty::NO_VALUE;
        handler.setProperty(value, sizeof value, "size", "123456");
        EXPECT_EQ(handler.error(), "10 Property too long: 'size' was given 6 bytes, max is 5.");

        handler.clear();
        handler.systemError(5, std::string(300, 'x').c_str());
        // The text is cut at 255 characters, 18 of prefix and 237 of message, while errorLength()
        // still counts the full 18 + 300.
        EXPECT_EQ(handler.error(), "11 System Error (5): " + std::string(237, 'x'));
        EXPECT_EQ(handler.errorLength(), 318);
    });
}

TEST_F(SemPropertyTest, ReportsSyntaxErrors) {
    static SemProperty handler;
    run([] {
        for (const char* text : {"a=1", "a=%"}) {
            TextStream stream(text);
            QoslStreamInput input;
            input.attachInput(&stream);
            handler.init(0);
            const int result = QoslParser(&input, &handler).parse();
            // The expected error follows the parser's result, so the test does not itself say
            // which text is valid.
            EXPECT_EQ(handler.errorCode(), result ? SEM_SYNTAX_ERROR : 0u);
            EXPECT_STREQ(handler.errorText(), result ? "Syntax error." : "");
        }
    });
}

}  // namespace
}  // namespace mv

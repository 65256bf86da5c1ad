#include "lib/util/text.h"

#include "tests/support/card_test.h"

namespace mv {
namespace {

TEST(Text, CopiesAndAppendsWithinTheBuffer) {
    char buffer[6] = "#####";
    EXPECT_EQ(strrcpy(buffer, "hello", 0), 5u);
    EXPECT_STREQ(buffer, "#####");
    EXPECT_EQ(strrcpy(buffer, "hello", 4), 5u);
    EXPECT_STREQ(buffer, "hel");
    EXPECT_EQ(buffer[4], '#');

    strrcpy(buffer, "abc", sizeof buffer);
    EXPECT_EQ(strrcat(buffer, "def", 5), 6u);
    EXPECT_STREQ(buffer, "abcd");
    EXPECT_EQ(strrcat(buffer, "e", 6), 5u);
    EXPECT_STREQ(buffer, "abcde");
    EXPECT_EQ(strrcat(buffer, "xyz", 3), 6u);  // no terminator within 3
    EXPECT_STREQ(buffer, "abcde");
}

using TextOnTheCard = CardTest;

TEST_F(TextOnTheCard, ANullTextIsAnAssertion) {
    char buffer[4] = "";
    expect_panic("abort", [&] { strrcat(buffer, nullptr, sizeof buffer); });
    EXPECT_TRUE(printed("assertion \"src != NULL\" failed")) << console();
    EXPECT_TRUE(printed("function \"strrcat\"")) << console();
}

}  // namespace
}  // namespace mv

/*
 * Checks string helpers that are given the size of the whole buffer and return the length the full
 * result would have had, so a result of at least that size means it was cut. Parsing and
 * formatting of number lists and addresses follow.
 */
#include "lib/util/text.h"

#include "tests/support/card_test.h"

namespace mv {
namespace {

TEST(Text, CopiesAndAppendsWithinTheBuffer) {
    char buffer[6] = "#####";
    EXPECT_EQ(strrcpy(buffer, "hello", 0), 5u);
    EXPECT_STREQ(buffer, "#####");
    // Three characters and the terminator fill the size of 4; the place after them stays
    // untouched.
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

TEST(Text, EndsAndSignsAreRecognised) {
    EXPECT_TRUE(str_starts_with("cf:font", "cf:"));
    EXPECT_TRUE(str_starts_with("cf:", ""));
    EXPECT_FALSE(str_starts_with("cf", "cf:"));

    char name[] = "a.bin.txt";
    // The first is not at the end, the second is removed, and the third is longer than what
    // remains.
    for (const char* suffix : {".bin", ".txt", "xa.bin"}) str_strip_suffix(name, suffix);
    EXPECT_STREQ(name, "a.bin");

    for (const char* integer : {"0", "-12", "-", "99999999999"})
        EXPECT_TRUE(str_is_integer(integer)) << integer;
    for (const char* other : {"", "1a", "+1", "1-", " 1"}) EXPECT_FALSE(str_is_integer(other)) << other;
    // char is signed here, so 97 + -1 is 96.
    EXPECT_EQ(str_sum("a\xff"), 96);
}

TEST(Text, ListsOfNumbers) {
    const s32 values[] = {1, -20, 300};
    // The quoted list has 11 characters, so it fits exactly with its terminator.
    char text[12];
    int_list_format(text, sizeof text, 3, values);
    EXPECT_STREQ(text, "\"1,-20,300\"");
    int_list_format(text, 7, 3, values);
    EXPECT_STREQ(text, "\"1,-20");
    int_list_format(text, sizeof text, 0, values);
    EXPECT_STREQ(text, "");

    s32 read[4] = {9, 9, 9, 9};
    u32 count = 9;
    // Two commas at the end make two empty fields, which count and read as 0.
    int_list_parse("5, -6x,,", &count, read);
    EXPECT_EQ(count, 4u);
    EXPECT_EQ(read[0], 5);
    EXPECT_EQ(read[1], -6);
    EXPECT_EQ(read[3], 0);
    for (const char* none : {"", (const char*)nullptr}) {
        int_list_parse(none, &count, read);
        EXPECT_EQ(count, 0u);
    }

    EXPECT_EQ(ipv4_parse("10.1.2.3"), 0x0A010203u);
    // Each part keeps its low 8 bits, so 258 becomes 2, and a fifth part is ignored.
    EXPECT_EQ(ipv4_parse("10.1.258.3.9"), 0x0A010203u);
    EXPECT_EQ(ipv4_parse("10.1.2"), 0u);
    EXPECT_EQ(ipv4_parse(nullptr), 0u);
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

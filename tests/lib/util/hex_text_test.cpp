/*
 * Converts characters to marked hex text and back, checking sizes and limits on both ways. The
 * mark "<u32>" tells hex groups from plain text, which is read as one character a byte.
 */
#include "lib/util/unicode/hex_text.h"

#include <gtest/gtest.h>

#include <string>

namespace mv {
namespace {

TEST(HexText, WritesAGroupForEachCharacter) {
    char text[32];
    const u_int32 characters[] = {'A', 0x20AC, 0x1F600};
    ustr_to_hex_text(characters, 3, text, sizeof text);
    EXPECT_STREQ(text, "<u32>0041 20ac 1f600 ");
    ustr_to_hex_text(characters, 3, text, 9);
    // Nine bytes hold the mark, three digits and the terminator, so a group may be cut in the
    // middle.
    EXPECT_STREQ(text, "<u32>004");
    EXPECT_STREQ(text + 9, " 20ac 1f600 ") << "only the given size is cleared";
    // A char is extended with its sign, so 0xE9 becomes ffffffe9. The length of 2 keeps the z out.
    ascii_to_hex_text("a\xE9z", 2, text, sizeof text);
    EXPECT_STREQ(text, "<u32>0061 ffffffe9 ");
    // The text ends at its terminator, even if the given length goes on.
    ascii_to_hex_text("a", 9, text, sizeof text);
    EXPECT_STREQ(text, "<u32>0061 ");
}

TEST(HexText, ReadsMarkedAndPlainText) {
    const std::string zeros(14, '0');
    const struct {
        std::string text;
        int result;
        std::u32string stored;  // of 3 at most
    } cases[] = {
        {"<u32>0041 20ac ", 2, U"A\x20AC"},
        {"<u32>  41   zz 42 43", 4, std::u32string(U"A\0B", 3)},
        {"<u32>" + zeros + "41 42", 2, std::u32string(U"\4B", 2)},  // 15 digits of a group count
        {"<u32>", 0, U""},
        {"abc", 3, U"abc"},
        {"hello", 5, U"hel"},
        {"\xE9", 1, U"\xFFFFFFE9"},
        {"<u32", 4, U"<u3"},
    };
    // The result counts the characters read, also those beyond the 3 that are stored: "hello"
    // gives 5 and stores "hel". A group that is not hex, such as "zz", takes a place as 0.
    for (const auto& c : cases) {
        u_int32 out[4] = {9, 9, 9, 9};
        EXPECT_EQ(hex_text_to_ustr(c.text.c_str(), out, 3), c.result) << c.text;
        EXPECT_EQ(std::u32string(out, out + c.stored.size()), c.stored) << c.text;
        // The first element not stored must keep its 9, so no terminator is added either.
        EXPECT_EQ(out[c.stored.size()], 9u) << c.text;
    }
}

TEST(HexText, TakesNoMoreThanItsLimits) {
    std::string text = "<u32>";
    for (int i = 0; i < 60; ++i) text += "1 ";
    // The 60 groups take just 125 characters, so it is the limit of 33 groups that ends the count.
    EXPECT_EQ(hex_text_to_ustr(text.c_str(), nullptr, 0), 33);
    // Ten characters a group: 25 fit whole into the first 255 characters.
    text = "<u32>";
    for (int i = 0; i < 40; ++i) text += "000000041 ";
    u_int32 out[33];
    // The mark and 25 groups are 5 + 250 = 255 characters.
    EXPECT_EQ(hex_text_to_ustr(text.c_str(), out, 33), 25);
    EXPECT_EQ(out[24], 0x41u);
}

}  // namespace
}  // namespace mv

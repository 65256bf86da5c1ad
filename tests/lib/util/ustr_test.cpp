/*
 * Checks strings of 32-bit characters: copying, comparing, converting, trimming and printing. The
 * copies go into an array of marks, so a missing terminator, zero filling and a write too far can
 * be told apart.
 */
#include "lib/util/unicode/ustr.h"

#include "tests/support/card_test.h"

namespace mv {
namespace {

using Text = std::u32string;

// Marked places, to see what a function leaves alone.
struct Places {
    u_int32 at[8];
    Places() {
        for (u_int32& c : at) c = '#';
    }
    // The count is given, so zeros are kept in the result instead of ending it.
    Text first(int n) const { return Text(at, at + n); }
};

u_int32 abc[] = {'a', 'b', 'c', 0};

TEST(Ustr, CopiesAsFarAsAsked) {
    Places to;
    EXPECT_EQ(ustrcpy(to.at, abc), to.at);
    EXPECT_EQ(to.first(5), Text(U"abc\0#", 5));

    to = Places();
    // A short count leaves no terminator; a long one fills up with zeros, here three after three
    // characters.
    ustrncpy(to.at, abc, 2);
    EXPECT_EQ(to.first(3), U"ab#");
    ustrncpy(to.at, abc, 6);
    EXPECT_EQ(to.first(7), Text(U"abc\0\0\0#", 7));

    to = Places();
    // The smaller of room and length is copied and returned. A negative length gives -1 and writes
    // nothing.
    EXPECT_EQ(u32_array_copy(to.at, 2, abc, 4), 2);
    EXPECT_EQ(u32_array_copy(to.at, 8, abc, -1), -1);
    EXPECT_EQ(to.first(3), U"ab#");
}

TEST(Ustr, Compares) {
    u_int32 abd[] = {'a', 'b', 'd', 0}, ab[] = {'a', 'b', 0}, high[] = {0xFFFFFFE9, 0};
    EXPECT_EQ(ustrcmp(abc, abc), 0);
    EXPECT_EQ(ustrcmp(abc, abd), -1);
    EXPECT_EQ(ustrcmp(abc, ab), 'c');
    // 0xFFFFFFE9 counts as -23, which is less than 97.
    EXPECT_LT(ustrcmp(high, abc), 0) << "the difference is signed";
    EXPECT_EQ(ustrncmp(abc, abd, 2), 0);
    EXPECT_EQ(ustrncmp(abc, abd, 3), -1);
    EXPECT_EQ(ustrncmp(ab, ab, 9), 0) << "not past the end";
    // Equal arrays give 0 and different ones -1, so the result must not be read as a truth value.
    EXPECT_EQ(u32_array_equal(abc, 3, abd, 3), -1);
    EXPECT_EQ(u32_array_equal(abc, 2, abd, 2), 0);
    EXPECT_EQ(u32_array_equal(abc, 2, abc, 3), -1);
    EXPECT_EQ(u32_array_length(abc, 2), 2);
    EXPECT_EQ(u32_array_length(abc, 9), 3);
    // A limit of 0 means no limit.
    EXPECT_EQ(u32_array_length(abc, 0), 3);
}

TEST(Ustr, WidensAndNarrows) {
    Places to;
    // The byte E9 is a negative char and is widened with its sign.
    ascii_to_ustr(to.at, "a\xE9");
    EXPECT_EQ(to.first(4), Text(U"a\xFFFFFFE9\0#", 4));
    to = Places();
    ascii_to_ustrn(to.at, "abc", 0);
    ascii_to_ustrn(to.at, "abc", -1);
    EXPECT_EQ(to.at[0], u_int32('#'));
    ascii_to_ustrn(to.at, "abc", 2);
    EXPECT_EQ(to.first(3), U"ab#");
    // Unlike ustrncpy, this stops after one terminator and leaves the rest.
    ascii_to_ustrn(to.at, "xyz", 7);
    EXPECT_EQ(to.first(5), Text(U"xyz\0#", 5));

    char text[5] = "####";
    u_int32 wide[] = {'a', 0x120AC, 0};
    // Only the low byte is kept, so 0x120AC becomes AC.
    EXPECT_STREQ(ustrn_to_ascii(text, wide, 5), "a\xAC");
    EXPECT_STREQ(ustrn_to_ascii(text, abc, 3), "ab");
    EXPECT_STREQ(ustrn_to_ascii(text, abc, 1), "");
    EXPECT_TRUE(ustr_is_ascii(wide, 1));
    EXPECT_FALSE(ustr_is_ascii(wide, 2));
}

TEST(Ustr, TrimsSpaces) {
    // The size limits what is read, and a terminator is added only if the result is shorter: four
    // places of "  abcd" give "ab" and a zero, three of "abcdef" fill the size and get none.
    const struct {
        const char32_t* text;
        int size;
        Text result;  // with the place after it
    } cases[] = {
        {U"  ab  ", 7, Text(U"ab\0", 3)}, {U"   ", 7, Text(U"\0", 1)},      {U"a b", 7, Text(U"a b\0", 4)},
        {U"  abcd", 4, Text(U"ab\0", 3)}, {U"abcdef", 3, Text(U"abc#", 4)}, {U"", 0, Text(U"#", 1)},
    };
    for (const auto& c : cases) {
        Places to;
        ustr_trim_copy(to.at, reinterpret_cast<const u_int32*>(c.text), c.size);
        EXPECT_EQ(to.first(int(c.result.size())), c.result);
    }
}

using UstrOnTheCard = CardTest;

TEST_F(UstrOnTheCard, PrintsOnTheConsole) {
    run([] {
        clear_console();
        // Control characters and values that are no character print as a question mark, and the
        // zero ends the text before the c.
        const u_int32 text[] = {'a', 0x4E1B, 0x1F600, 0x1B, 0x9B, 0xFFFFFFE9, 0, 'c'};
        ustr_print(8, text);
        print_chars(2, text);
        ustr_dump(abc);
    });
    EXPECT_EQ(lines(), "a\u4E1B\U0001F600???a\u4E1B00000061 00000062 00000063 \n");
}

TEST_F(UstrOnTheCard, ABufferWithoutRoomIsAnAssertion) {
    expect_panic("abort", [] {
        char text[1];
        ustrn_to_ascii(text, abc, 0);
    });
    EXPECT_TRUE(printed("assertion \"len > 0\" failed")) << console();
    EXPECT_TRUE(printed("function \"char* ustrn_to_ascii(char*, const u_int32*, int)\"")) << console();
}

}  // namespace
}  // namespace mv

/*
 * Compares the UTF-8 conversions with iconv over the whole Unicode range, then checks what iconv
 * cannot judge: longer sequences, broken input and full outputs. Sizes count bytes on one side and
 * characters on the other, and each conversion returns how many it wrote.
 */
#include "lib/util/unicode/utf8.h"

#include <iconv.h>

#include "tests/support/card_test.h"

namespace mv {
namespace {

TEST(Utf8, AgreesWithIconvOnEveryCharacter) {
    std::u32string characters;
    for (char32_t c = 1; c < 0x110000; ++c) {
        // Surrogates are left out because iconv refuses them.
        if (c < 0xD800 || c > 0xDFFF) characters += c;
    }
    // Four bytes are the most that a character below 0x110000 needs; the rest is cut off after the
    // conversion.
    std::string expected(4 * characters.size(), 0);
    const iconv_t converter = iconv_open("UTF-8", "UTF-32LE");
    char *from = reinterpret_cast<char*>(characters.data()), *to = expected.data();
    size_t from_size = 4 * characters.size(), to_size = expected.size();
    ASSERT_EQ(iconv(converter, &from, &from_size, &to, &to_size), 0u);
    iconv_close(converter);
    // iconv lowers to_size by what it writes, so what remains is the unused end.
    expected.resize(expected.size() - to_size);

    const int count = int(characters.size()), size = int(expected.size());
    const auto* wide = reinterpret_cast<const u_int32*>(characters.data());
    std::string bytes(expected.size(), '#');
    EXPECT_EQ(utf32_to_utf8(wide, count, bytes.data(), size), size);
    // Comparing outside the macro keeps a failure from printing megabytes of text.
    EXPECT_TRUE(bytes == expected);
    std::u32string decoded(characters.size(), '#');
    EXPECT_EQ(utf8_to_utf32(bytes.data(), size, reinterpret_cast<u_int32*>(decoded.data()), count), count);
    EXPECT_TRUE(decoded == characters);
}

TEST(Utf8, FiveAndSixBytesCarryTheLargestCodePoints) {
    // Four bytes carry 21 bits, five 26 and six 31, so the cases lie on both sides of each limit.
    const struct {
        u_int32 character;
        std::string bytes;
    } cases[] = {{0x1FFFFF, "\xF7\xBF\xBF\xBF"},
                 {0x200000, "\xF8\x88\x80\x80\x80"},
                 {0x3FFFFFF, "\xFB\xBF\xBF\xBF\xBF"},
                 {0x4000000, "\xFC\x84\x80\x80\x80\x80"},
                 {0x7FFFFFFF, "\xFD\xBF\xBF\xBF\xBF\xBF"}};
    for (const auto& c : cases) {
        char bytes[6];
        const int length = utf32_char_to_utf8(c.character, bytes);
        EXPECT_EQ(std::string(bytes, size_t(length)), c.bytes);
        // With a null output only the length is worked out.
        EXPECT_EQ(utf32_char_to_utf8(c.character, nullptr), length);
        u_int32 back[2];
        EXPECT_EQ(utf8_to_utf32(bytes, length, back, 2), 1);
        EXPECT_EQ(back[0], c.character);
    }
}

TEST(Utf8, BrokenBytesEndTheTextOrAreSkipped) {
    // A byte that cannot begin a sequence is skipped, but a broken sequence ends the text, even
    // with good letters after it. C1 81 holds the bits of 0x41 and so decodes to A.
    const struct {
        std::string bytes;
        std::u32string result;
    } cases[] = {
        {"\x80\xFE\xFF"
         "a",
         U"a"},  // nothing begins so
        {"a\xC3"
         "Ab",
         U"a"},                                // a sequence is broken off
        {"a\xE2\x82", U"a"},                   // the text ends too early
        {"\xC1\x81\xED\xA0\x80", U"A\xD800"},  // overlong and a surrogate: as they are
    };
    for (const auto& c : cases) {
        // An exact copy on the heap, so that reading past it is seen.
        const std::vector<char> bytes(c.bytes.begin(), c.bytes.end());
        // The nines show that the unused places are set to 0.
        u_int32 out[4] = {9, 9, 9, 9};
        const int count = utf8_to_utf32(bytes.data(), int(bytes.size()), out, 4);
        EXPECT_EQ(std::u32string(out, out + count), c.result);
        for (int i = count; i < 4; ++i) EXPECT_EQ(out[i], 0u);
    }
}

using Utf8OnTheCard = CardTest;

TEST_F(Utf8OnTheCard, AFullOutputIsReported) {
    run([] {
        clear_console();
        u_int32 wide[3] = {9, 9, 9};
        // An output filled exactly is no error; the message comes only when a character is left
        // over.
        EXPECT_EQ(utf8_to_utf32("ab", 2, wide, 2), 2);
        EXPECT_EQ(lines(), "");
        EXPECT_EQ(utf8_to_utf32("xyz", 3, wide, 2), 2);
        EXPECT_EQ(wide[1], u_int32('y'));
        EXPECT_EQ(wide[2], 9u);

        char bytes[3] = "##";
        const u_int32 characters[] = {0xE9, 'a'};
        // The character takes two bytes but there is room for one, which is written and counted,
        // so a full output can end within a sequence.
        EXPECT_EQ(utf32_to_utf8(characters, 2, bytes, 1), 1);
        EXPECT_STREQ(bytes, "\xC3#");
    });
    EXPECT_EQ(lines(), "REACHED MAXIMUM UTF32 DEC CAPACITY\nREACHED MAXIMUM UTF8 ENC CAPACITY\n");
}

}  // namespace
}  // namespace mv

#include "libvisout/src/text/bidi.h"

#include <gtest/gtest.h>
#include <unicode/ubidi.h>

#include <random>
#include <string>

namespace mv {
namespace {

// ICU has the whole algorithm, but it needs a heap.
std::u16string ordered_by_icu(const std::u16string& line) {
    UErrorCode status = U_ZERO_ERROR;
    UBiDi* const bidi = ubidi_open();
    ubidi_setPara(bidi, line.data(), s32(line.size()), 1, nullptr, &status);
    std::u16string result(line.size() + 1, 0);
    result.resize(ubidi_writeReordered(bidi, result.data(), s32(result.size()),
                                       UBIDI_DO_MIRRORING | UBIDI_REMOVE_BIDI_CONTROLS, &status));
    ubidi_close(bidi);
    EXPECT_TRUE(U_SUCCESS(status));
    std::erase(result, u'\u061C');  // which it has left
    return result;
}

std::u16string ordered(const std::u16string& line) {
    std::vector<u32> codes(line.begin(), line.end());
    codes.resize(order_line(codes.data(), u32(codes.size())));
    return {codes.begin(), codes.end()};
}

std::string hex(const std::u16string& text) {
    std::string digits;
    for (const char16_t unit : text) {
        char code[8];
        std::snprintf(code, sizeof code, "%04X ", unit);
        digits += code;
    }
    return digits;
}

TEST(Bidi, OrdersMixedLinesAsIcuDoes) {
    // Letters of three scripts, some with a mark, both kinds of digits, what stands in names beside them, and
    // what steers the order. Marks stand on letters alone, since ICU lets go of those on a bracket.
    const std::u16string letters = u"ABcאבגبتث", digits = u"0123\u0661\u0662\u06F3",
                         others = u"    .,:/+-#$%&!()[]{}<>\u2329\u3009\t", names = letters + digits + others,
                         steering =
                             u"\u200E\u200F\u061C\u202A\u202B\u202C\u202D\u202E\u2066\u2067\u2068\u2069";
    std::minstd_rand random;
    const auto one_of = [&](const std::u16string& alphabet) { return alphabet[random() % alphabet.size()]; };
    for (u32 round = 0; round < 100'000; ++round) {
        std::u16string line;
        for (u32 length = random() % (round % 100 ? 16 : MAX_BIDI_LENGTH); line.size() < length;) {
            line += one_of(round % 2 && random() % 2 ? steering : names);
            if (letters.find(line.back()) != letters.npos && random() % 8 == 0)
                line += one_of(u"\u0301\u05B8");
        }
        ASSERT_EQ(hex(ordered(line)), hex(ordered_by_icu(line))) << "of " << hex(line);
    }
}

}  // namespace
}  // namespace mv

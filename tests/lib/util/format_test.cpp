/*
 * Compares the card's ksnprintf() with the host's snprintf() where the two should agree, on random
 * formats and on difficult real numbers. Where the card differs on purpose, in argument widths,
 * pointers and conversions that do not fit, the expected text is written out. The helpers ours()
 * and host() run a format through either one, and print() takes its format as a format_text.
 */
#include "lib/util/format.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <limits>
#include <random>
#include <string>

namespace mv {
namespace {

template <class... A>
std::string ours(const std::string& f, A... a) {
    char buffer[2000];
    const int length = ksnprintf(buffer, sizeof buffer, runtime_format{f.c_str()}, a...);
    // The length returned must be that of the text, which holds as long as the text fits in the
    // buffer.
    EXPECT_EQ(size_t(length), strlen(buffer)) << f;
    return buffer;
}

template <class... A>
std::string host(const std::string& f, A... a) {
    char buffer[2000];
    snprintf(buffer, sizeof buffer, f.c_str(), a...);
    return buffer;
}

TEST(Format, PrintsWhatTheHostPrints) {
    // The seed is fixed, so a failing format comes up again in the next run.
    std::mt19937_64 random(1);
    auto pick = [&](auto... choices) {
        const std::common_type_t<decltype(choices)...> all[] = {choices...};
        return all[random() % sizeof...(choices)];
    };
    for (int round = 0; round < 20000; ++round) {
        std::string f = "%";
        for (char flag : {'-', '0', '+', ' ', '#'}) {
            if (random() % 4 == 0) f += flag;
        }
        if (random() % 2) f += std::to_string(1 + random() % 30);
        if (random() % 3 == 0) f += "." + std::to_string(random() % 25);
        // The random shift gives small numbers as good a chance as large ones. Without it, nearly
        // all values would have some 19 digits.
        const u64 value = random() >> random() % 64;
        double real;
        // The same bits read as a double reach infinities, NaNs and tiny numbers that ordinary
        // arithmetic would seldom give.
        memcpy(&real, &value, sizeof real);
        const std::string text(random() % 20, 'x');
        const std::string number = f + pick('d', 'i', 'u', 'x', 'X', 'o');
        // Puts the length before the same conversion letter, so that "%5d" becomes "%5lld".
        const std::string wide = f + "ll" + number.back();

        ASSERT_EQ(ours(number, u32(value)), host(number, u32(value))) << number;
        ASSERT_EQ(ours(number, s32(value)), host(number, s32(value))) << number;
        ASSERT_EQ(ours(wide, value), host(wide, value)) << wide;
        ASSERT_EQ(ours(f + "s", text.c_str()), host(f + "s", text.c_str())) << f;
        // Eighths are exact in binary and so give true ties, such as 0.125 to two places. Most
        // thousandths are not exact and must be rounded by their real binary value.
        for (double v : {real, double(value), s32(value) / 8.0, s32(value) / 1000.0}) {
            ASSERT_EQ(ours(f + "f", v), host(f + "f", v)) << f << "f of " << v;
        }
    }
}

TEST(Format, RealNumbersAtTheEdges) {
    using limits = std::numeric_limits<double>;
    // 0.5, 1.5 and 2.5 are ties for "%.0f", and 999.9995 is at the edge of a carry into a fourth
    // digit before the point.
    for (double v : {0.0, -0.0, 0.5, 1.5, 2.5, 0.125, 0.375, 999.9995, 1e22, limits::max(),
                     limits::denorm_min(), limits::infinity(), -limits::infinity(), limits::quiet_NaN()}) {
        for (const char* f : {"%f", "%.0f", "%#.0f", "%.2f", "%+08.3f", "%-12.1f|", "%012.30f"}) {
            EXPECT_EQ(ours(f, v), host(f, v)) << f << " of " << v;
        }
    }
}

template <class... A>
std::string print(format_text<A...> f, A... a) {
    char buffer[100];
    ksnprintf(buffer, sizeof buffer, runtime_format{f.text}, a...);
    return buffer;
}

TEST(Format, EveryArgumentHasItsOwnWidth) {
    const u64 wide = 0x123456789ABCDEF0;
    // The argument's type sets the width, not the length letters: a u64 prints whole under "%x",
    // and a u32 is read as 32 bits under "%qx".
    EXPECT_EQ(print("%lx %x %qx", wide, wide, u32(wide)), "123456789abcdef0 123456789abcdef0 9abcdef0");
    EXPECT_EQ(print("%010qx %08lx", 0x1F0000000ull, 0xFFu), "01f0000000 000000ff");
    EXPECT_EQ(print("%d %d %u", u8(200), u32(-1), s64(-1)), "200 -1 18446744073709551615");
    // A char counts as unsigned, so 0xFE is 254, while an s16 of -2 is widened with its sign to 32
    // bits.
    EXPECT_EQ(print("%02x %d %04X", char(0xFE), char(0xFE), s16(-2)), "fe 254 FFFFFFFE");
    enum class colour : u8 { RED = 7 };
    EXPECT_EQ(print("%d %u %.1f", colour::RED, true, 0.25f), "7 1 0.2");
}

TEST(Format, PointersPrintAsTheCardsCLibraryDoes) {
    void* const pointer = reinterpret_cast<void*>(0x1234ABC0);
    // Null prints as 0x0, and the width counts the 0x: ten characters are padded to twelve.
    EXPECT_EQ(print("%p|%p|%12p|%-12p|", pointer, nullptr, pointer, pointer),
              "0x1234abc0|0x0|  0x1234abc0|0x1234abc0  |");
    EXPECT_EQ(print("%p", 0xE0004500u), "0xe0004500");
    void* const wild = reinterpret_cast<void*>(0x7B5A12345678);  // a message about it must come out
    EXPECT_EQ(print("%p", wild), "0x7b5a12345678");
}

TEST(Format, TextIsNeverReadPastItsPrecision) {
    char* const name = new char[16];  // the sanitizer watches its end
    // No terminator is copied, so the precision of 16 is all that stops the read.
    memcpy(name, "sixteen letters!", 16);
    EXPECT_EQ(print("[%.16s] [%-18.16s] [%*.*s]", name, name, 5, 3, name),
              "[sixteen letters!] [sixteen letters!  ] [  six]");
    delete[] name;
    EXPECT_EQ(print("%s %.3s", (const char*)nullptr, (const u8*)"abcdef"), "(null) abc");
}

TEST(Format, ConversionsThatDoNotFitPrintAsTheyStand) {
    EXPECT_EQ(ours("%d %s %08lx", 1), "1 %s %08lx");
    // A misfit still uses up its argument. Otherwise "%d" would take the 1 that "%s" left and
    // print it.
    EXPECT_EQ(ours("%s %d %f %p", 1, "text", 2, 3.0), "%s %d %f %p");
    // The star needs a whole number. When it gets something else, the conversion stands as a
    // whole, and its value is used up with it.
    EXPECT_EQ(ours("%*d|%.*s|", "wide", 5, 2.0, "text"), "%*d|%.*s|");
    EXPECT_EQ(ours("100% y%y %", 1, 2), "100% y%y %");
}

TEST(Format, CutsToTheBufferAndTellsTheWholeLength) {
    char buffer[8] = "#######";
    // Four characters and the terminator fill the 5 bytes, and the bytes after them keep their old
    // contents. The result counts the uncut text, 3 + 1 + 5 = 9.
    EXPECT_EQ(ksnprintf(buffer, 5, "%s-%d", "abc", 12345), 9);
    EXPECT_EQ(std::string(buffer, 8), std::string("abc-\0##\0", 8));
    // With size 0 nothing is written, so a null buffer will do for measuring.
    EXPECT_EQ(ksnprintf(nullptr, 0, "%20d", 1), 20);
}

}  // namespace
}  // namespace mv

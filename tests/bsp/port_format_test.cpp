/*
 * Runs the formatter with a callback that collects its characters in one shared string, then
 * compares the finished texts with the wanted ones. The helper clears that string at each call and
 * returns a copy, so a table can hold many results before the first check runs. The last test
 * covers the functions that write numbers into small buffers of the caller.
 */
#include "bsp/serial/port_format.h"

#include <gtest/gtest.h>

#include <string>

namespace mv {

static std::string printed;

template <class... A>
static std::string formatted(const char* f, A... a) {
    printed.clear();
    // The extra element keeps the array from having no elements when a call passes no arguments;
    // sizeof...(a) leaves it out of the count.
    const format_arg packed[] = {a..., format_arg(0)};
    port_format(3, f, {packed, sizeof...(a)}, [](int port, u8 c) {
        EXPECT_EQ(port, 3);
        printed += char(c);
    });
    return printed;
}

TEST(PortFormat, Conversions) {
    const std::string long_text(100, 'x');
    // A plain %x takes the low 16 bits, so 0xABCD1234 prints as 1234, while %lx prints all eight
    // digits.
    const struct {
        std::string printed, wanted;
    } cases[] = {
        {formatted("a%%b%d,%u", -42, 1023), "a%b-42,1023"},
        {formatted("%u %d", 99999, 0), "99999 0"},
        {formatted("%d %u", INT32_MIN, u64(0x7'0000'0001)), "-2147483648 1"},
        {formatted("%x %lx %X", 0xABCD1234, 0xABCD1234, 0xABCD1234), "1234 abcd1234 abcd1234"},
        {formatted("%x %02x 0x%08X", 0x10000, u8(0x80), 0xBEEF), "0 80 0x0000beef"},
        // the sign stands before zeros and behind blanks
        {formatted("%5d|%05d|%-5d|", -42, -42, -42), "  -42|-0042|-42  |"},
        {formatted("%2d|%.2u|%5.1d|", -12345, 6789, -42), "-12345|67|   -4|"},
        {formatted("%.2s|%5s|%05s|%-5s|", "text", "ab", "ab", "ab"), "te|   ab|   ab|ab   |"},
        {formatted("%*d|%-*.*s|", 4, 7, 5, 1, "ab"), "   7|a    |"},
        {formatted("%c%c%03c", 'a', 0, 'b'), "a  b"},
        // a width or precision above 80 counts as none
        {formatted("%81d|%.81s|%80s", 1, "ab", long_text.c_str()), "1|ab|" + std::string(81, 'x')},
        {formatted("%*d|%.*s", -3, 1, -1, "ab"), "1|ab"},
        // what is no conversion prints as itself; one that is cut off, as its sign
        {formatted("%y%5q%0-d", 1), "yq-d"},
        {formatted("%d%", 1), "1%"},
        {formatted("%-08l"), "%"},
        // missing arguments
        {formatted("%d %s.", 1), "1 ."},
        {formatted("%s.", (const char*)nullptr), "."},
    };
    for (const auto& c : cases) EXPECT_EQ(c.printed, c.wanted);
}

TEST(PortFormat, NumbersAsText) {
    // Each buffer has room for the longest text expected and its ending zero: five, eight and four
    // digits.
    char decimal[6], hex[9], hex16[5];
    decimal_text(decimal, 99'999);
    hex_text(hex, 0xABCD0012);
    hex16_text(hex16, 0xABCD0012);
    EXPECT_EQ(std::string(decimal) + " " + hex + " " + hex16, "99999 abcd0012 12");
    // The low 16 bits of 0x10000 are zero, which still prints one digit.
    hex16_text(hex16, 0x10000);
    EXPECT_STREQ(hex16, "0");
}

}  // namespace mv

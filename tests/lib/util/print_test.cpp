/*
 * Prints through the helpers inside run() and then compares the whole console text, so separators,
 * line ends and the order of the calls all count.
 */
#include "lib/util/print.h"

#include "lib/util/log/debug.h"
#include "tests/support/card_test.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

using PrintTest = CardTest;

TEST_F(PrintTest, SmallValuesAsLines) {
    run([&] {
        clear_console();
        const u8 bytes[] = {10, 0, 255, 1};
        const s32 words[] = {1920, -1};
        print_quad(bytes, "from ", nullptr);
        puts("");
        print_pair(words, "", "\n");
        // A label gets a line of its own and a null one prints nothing. The width keeps leading
        // zeros: 1 in two bits is 01.
        print_bits(0b1101, 4, "bits", "");
        print_bits(1, 2, nullptr, nullptr);
        puts("");
        print_bytes_hex(3, bytes, "<", ">\n");
        print_bytes_hex(0, bytes, "<", ">\n");
        print_hex_list(3, bytes);
        // Zero gets a plus sign and -12.345 rounds to -12.35. A value too large stops at
        // 4294967295 hundredths, the largest 32-bit number, hence 42949672.95.
        for (double x : {1.05, -0.5, 0.0, -12.345, 1e300}) {
            print_signed_fixed2(x);
            putchar(' ');
        }
        puts("");
    });
    EXPECT_EQ(lines(),
              "from [10 0 255 1]\n"
              "[1920 -1]\n"
              "bits\n1101\n01\n"
              "<0A, 00, FF>\n"
              "<none>\n"
              "[0A,00,FF]\n"
              "+1.05 -0.50 +0.00 -12.35 +42949672.95 \n");
}

TEST_F(PrintTest, TheTraceIsOffUntilItIsSwitchedOn) {
    run([] {
        trace_printf("one %d\n", 1);
        trace_on();
        trace_printf("two %d\n", 2);
        trace_off();
        trace_printf("three %d\n", 3);
    });
    EXPECT_FALSE(printed("one 1"));
    EXPECT_TRUE(printed("two 2")) << console();
    EXPECT_FALSE(printed("three 3"));
}

TEST_F(PrintTest, ACrashOnPurposeEndsInAPanic) {
    expect_panic("panic[test]: dsi", [] { debug_crash(); });
    EXPECT_TRUE(printed("\ncrash")) << console();
}

}  // namespace
}  // namespace mv

/*
 * Checks the way of a character through the console: line feeds become \r\n with the \n held back,
 * a copy goes to the capture buffer while that is on, and the text leaves through the UART or a
 * device set in its place. The last test lets two threads print at once and demands that the page
 * of one stays in one piece.
 */
#include "bsp/serial/console.h"

#include <cstring>

#include "board/chips/duart.h"
#include "bsp/serial/late_prints.h"
#include "bsp/serial/uart.h"
#include "tests/support/card_test.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

class Console : public CardTest {};

TEST_F(Console, HoldsALineFeedBackUntilTheNextCharacter) {
    const board::End end = end_of_boot([] {  // works before the kernel does
        // Each \n sends its \r at once and its own \n with the next character, so the second one
        // is still missing from "a\r\nb\r".
        console_write("a\nb\n", 4);
        EXPECT_EQ(console(), "a\r\nb\r");
        // First releases the \n held since the write above, then sends its own \r, although the
        // call is another one.
        console_putc_port('\n', 3);
        EXPECT_EQ(console(), "a\r\nb\r\n\r");
        // The divisor can be read only while the access bit is set, which is why the line control
        // reads 0x87 below and not 0x07.
        uart_write(0, UART_LINE_CONTROL, uart_read(0, UART_LINE_CONTROL) | UART_DIVISOR_ACCESS);
        EXPECT_EQ(uart_read(0, UART_DIVISOR_LOW), 217);  // 115,200 baud
        EXPECT_EQ(uart_read(0, UART_DIVISOR_HIGH), 0);
        EXPECT_EQ(uart_read(0, UART_LINE_CONTROL), 0x87);
    });
    EXPECT_EQ(end, board::End::FINISHED);
}

TEST_F(Console, CapturesWhatItPrintsUntilTheBufferIsFull) {
    run([] {
        // The last byte stays free for the zero that ends the text.
        constexpr u32 LIMIT = sizeof console_capture - 1;
        console_putc('x');
        console_capture_on = 1;
        console_write("a\nb", 3);
        EXPECT_STREQ(console_capture, "a\r\nb");

        // Fills the buffer behind the console's back up to one free place. That 'z' lands there
        // shows that the end is found from the text itself.
        memset(console_capture, 'y', LIMIT - 1);
        console_putc('z');
        EXPECT_EQ(strlen(console_capture), LIMIT);
        EXPECT_EQ(console_capture[LIMIT - 1], 'z');
        EXPECT_EQ(console_capture_on, 1u);
        // Capturing stops with the first character that finds no room, not with the one that takes
        // the last place.
        console_putc('!');
        EXPECT_EQ(strlen(console_capture), LIMIT);
        EXPECT_EQ(console_capture_on, 0u);

        console_capture[0] = 0;  // cleared: takes text again once it is switched on
        console_putc('n');
        EXPECT_STREQ(console_capture, "");
        console_capture_on = 1;
        console_putc('m');
        EXPECT_STREQ(console_capture, "m");
        EXPECT_TRUE(printed("z!nm"));
    });
}

static std::string device_text;

TEST_F(Console, ChangesItsDevice) {
    run([] {
        static const console_device device = {[](s32, char c) { device_text += c; },
                                              [](s32) { device_text += "closed"; }};
        console_putc('x');
        clear_console();
        console_set_device(&device);
        // The device gets "hi\r" but not the \n, which was still waiting for a next character when
        // the device was taken away.
        console_write("hi\n", 3);
        console_set_device(nullptr);  // prints nothing
        console_putc('x');
        EXPECT_EQ(device_text, "hi\rclosed");
        EXPECT_EQ(console(), "");
    });
}

TEST_F(Console, WhatIsPrintedLaterDoesNotCutAPage) {
    constexpr int LINES = 1000;  // which take two seconds
    std::string page, report;
    for (int i = 0; i < LINES; ++i) page += "A line of a page\n";
    for (int i = 0; i < 40; ++i) report += "A line of a report\n";
    run([&] {
        board::duart_take_time();
        late_prints::start(31);
        clear_console();
        start_thread("menu", 31, [&] {
            for (int i = 0; i < LINES; ++i) {
                puts("A line of a page");
                // True for 16 of the 1000 lines, which makes 640 ms of gaps where the report could
                // break into the page.
                if (i % 64 == 0) sleep_ms(40);  // others have the processor
            }
        });
        start_thread("wall", 20, [&] {
            const late_prints printed_later;
            kprintf("%s", report.c_str());
        });
        sleep_s(4);
        EXPECT_PRED_FORMAT2(testing::IsSubstring, page, lines());
        // The sum of both sizes shows that putting the report off neither lost nor doubled any of
        // it.
        EXPECT_EQ(lines().size(), page.size() + report.size());
    });
}

}  // namespace mv

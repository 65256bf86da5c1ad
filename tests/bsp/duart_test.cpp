/*
 * Checks the driver of the two serial channels through the ports that they serve, 6 for the first
 * and 7 for the second. Keys typed on the board reach a port's ring by interrupt while the test
 * sleeps, and the test then empties the ring. Other tests change a channel's line settings and
 * compare the chip's registers, or move the console to the second channel.
 */
#include "bsp/serial/duart.h"

#include "board/chips/duart.h"
#include "bsp/serial/uart.h"
#include "tests/support/serial_test.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

class Duart : public SerialTest {
  protected:
    // Empties the port's ring without waiting, so keys that are still on their way are missed:
    // callers sleep first.
    static std::string received(int port) {
        std::string text;
        while (serial_port_rx_count(port)) text += char(serial_port_getc(port));
        return text;
    }
};

TEST_F(Duart, BothChannelsServeTheirPort) {
    run_started([] {
        type("menu");
        board::duart_type(1, "other");
        sleep_ms(1);
        EXPECT_EQ(received(6), "menu");
        EXPECT_EQ(received(7), "other");

        static std::string other;
        board::duart_output(1, [](char c) { other += c; });
        clear_console();
        port_write(6, "\b \b", 3);
        port_printf(7, "%s %d", "port", 7);
        // Each channel shows just its own port's text, and the backspaces pass unchanged.
        EXPECT_EQ(console(), "\b \b");
        EXPECT_EQ(other, "port 7");
    });
}

TEST_F(Duart, KeysBeyondTheRingAreLostAndThePortGoesOn) {
    run_started([] {
        type(std::string(1500, 'k'));
        sleep_ms(1);
        // The ring keeps 1023 of the 1500 keys, and the other 477 are gone for good.
        EXPECT_EQ(received(6), std::string(1023, 'k'));
        // A disabled port delivers nothing, but what is typed meanwhile waits and arrives once it
        // is enabled again.
        serial_port_set_enable(6, 0);
        type("off");
        sleep_ms(1);
        EXPECT_EQ(received(6), "");
        serial_port_set_enable(6, 1);
        sleep_ms(1);
        EXPECT_EQ(received(6), "off");
    });
}

TEST_F(Duart, LineSettings) {
    struct setting {
        int rate, bits, parity;
        u8 line_control;
        // The input clock of about 400 MHz divided by 16 times the rate: 400,000,000 / (16 *
        // 38,400) gives 651.
        u32 divisor;
    };
    static constexpr setting before = {115'200, 3, 0, 0x07, 217};
    // clang-format off
    static constexpr setting cases[] = {
        {115'200, 3, 1, 0x0F,  217},
        { 38'400, 1, 0, 0x03,  651},
        {  9'600, 2, 4, 0x0F, 2604},
        {  4'800, 3, 1, before.line_control, before.divisor},  // refused, as are the next ones
        {      0, 3, 1, before.line_control, before.divisor},
        {     -1, 3, 1, before.line_control, before.divisor},
    };
    // clang-format on
    run_started([] {
        for (const setting& s : cases) {
            // Goes back to known settings in each round, so that a refused case shows the values
            // of `before` and not those of the case above it.
            duart_setup(&duarts[1], 0, before.rate, before.bits, before.parity);
            // The result is 1 for refused settings too, so only the registers tell the two apart.
            EXPECT_EQ(duart_setup(&duarts[1], 0, s.rate, s.bits, s.parity), 1);
            EXPECT_EQ(uart_read(1, UART_LINE_CONTROL), s.line_control) << s.rate;
            uart_write(1, UART_LINE_CONTROL, s.line_control | UART_DIVISOR_ACCESS);
            // The divisor is split over two byte registers: 2604 is 0x0A2C, read as 0x2C and 0x0A.
            EXPECT_EQ(uart_read(1, UART_DIVISOR_LOW) | uart_read(1, UART_DIVISOR_HIGH) << 8, s.divisor);
        }
        EXPECT_TRUE(printed("duart_setup. unit: 1, rate: 4800, d: 5208 return due to rate too small\r"));
    });
}

TEST_F(Duart, PortZeroTakesTheConsoleAlong) {
    run([] {
        static std::string other;
        board::duart_output(1, [](char c) { other += c; });
        duart_attach(1, 0);
        // Cleared after the move, so that the empty console at the end speaks of "after" alone.
        clear_console();
        puts("after");
        EXPECT_NE(other.find("register driver\r\n"),
                  other.npos);  // waited in the port until it had its driver
        EXPECT_NE(other.find("after\r"), other.npos);
        EXPECT_EQ(console(), "");
    });
}

}  // namespace mv

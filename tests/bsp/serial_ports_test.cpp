/*
 * Drives the serial ports from both ends without real hardware: bytes are put in as if received,
 * and what waits to be sent is taken out of the transmit ring. Most ports have no driver, so their
 * output stays in the ring until a test reads it, and each reading empties it for the next check.
 * One test installs a driver of callbacks that record their calls. The others cover opening,
 * tracing between ports, printed state, port numbers outside the table and waking a waiting
 * thread.
 */
#include "bsp/serial/serial_ports.h"

#include <vector>

#include "tests/support/serial_test.h"
#include "zyk/kthread.h"

namespace mv {

class SerialPorts : public SerialTest {
  protected:
    // What waits to be sent; line ends as '|'.
    static std::string sent(int port) {
        // Taking the bytes out empties the ring, so each call returns what came since the last
        // one.
        std::string text;
        while (serial_port_tx_count(port)) text += char(serial_port_tx_getc(port));
        for (char& c : text) c = c == '\r' ? '|' : c;
        return text;
    }
    static void receive(int port, const std::string& bytes) {
        serial_port_rx_write(port, bytes.data(), u32(bytes.size()));
    }
};

TEST_F(SerialPorts, ARingHolds1023BytesInOrder) {
    run_started([] {
        // Both counters wrap at 256 alike, so they stay in step over the 3069 bytes of three
        // rounds.
        u8 in = 0, out = 0;  // count on beyond the ring's end
        // Each round fills and empties the ring, and the next one starts where it stopped.
        for (int round = 0; round < 3; ++round) {
            for (int i = 0; i < 1023; ++i) serial_port_rx_putc(2, in++);
            EXPECT_EQ(serial_port_rx_full(2), 1);
            EXPECT_EQ(serial_port_rx_free(2), 0);
            serial_port_rx_putc(2, 0xEE);  // dropped
            ASSERT_EQ(serial_port_rx_count(2), 1023);
            for (int i = 0; i < 1023; ++i) ASSERT_EQ(serial_port_getc(2), out++);
        }
        EXPECT_EQ(serial_port_rx_count(2), 0);
        serial_port_getc(2);  // on an empty ring it moves nothing
        EXPECT_EQ(serial_port_rx_count(2), 0);
        EXPECT_EQ(serial_port_rx_free(2), 1023);

        // without a driver the transmit ring keeps the first bytes
        const std::string text = "first" + std::string(1100, 'x');
        // Of 1105 bytes the first 1023 stay and the last 82 are lost.
        port_write(2, text.data(), u32(text.size()));
        EXPECT_EQ(serial_port_tx_full(2), 1);
        EXPECT_EQ(sent(2), text.substr(0, 1023));
    });
}

TEST_F(SerialPorts, DropWhatArrivesBeforeTheyAreOpen) {
    // Uses run and takes the opening steps one by one, to receive bytes between them.
    run([] {
        serial_ports_init();
        serial_ports_enable(1);
        // Enabling is not enough: the port stays closed until the defaults give it a protocol.
        receive(3, "closed");
        serial_ports_apply_defaults();
        receive(3, "open");
        EXPECT_EQ(serial_port_rx_count(3), 4);
        serial_ports_enable(0);
        // Disabling refuses new bytes but keeps the four that already wait.
        receive(3, "disabled");
        EXPECT_EQ(serial_port_rx_count(3), 4);
        EXPECT_TRUE(printed("port = 3 comMode = 0 baud = 9 bits = 3 parity = 0\r\nPORT 3 = protocol 3\r"));
        EXPECT_FALSE(printed("port = 8 "));  // no serial line
        EXPECT_EQ(serial_port_get_protocol(8), 3);
        EXPECT_EQ(serial_port_get_protocol(9), 0);
        EXPECT_EQ(serial_port_get_protocol(10), 0);
        // The log also goes to port 0, which has no driver here, so it can be read from its ring.
        const std::string log = sent(0);
        // The text starts with the opening of port 0 itself; what was printed earlier found the
        // port closed.
        EXPECT_EQ(log.substr(0, 19), "PORT 0 = protocol 3");
        // Ports 9 and 10 are set up last, after port 14, and with protocol 0.
        EXPECT_NE(log.find("PORT 14 = protocol 3|PORT 9 = protocol 0|PORT 10 = protocol 0|"), log.npos);
    });
}

// The driver's callbacks have no captures, so they record their calls in this shared list.
static std::vector<std::string> calls;
template <class... A>
static int called(const char* name, A... a) {
    std::string text = name;
    ((text += " " + std::to_string(a)), ...);
    calls.push_back(text);
    // A value that the ports would not return by themselves, to show that the driver's answer is
    // passed on.
    return 7;
}

TEST_F(SerialPorts, AskTheirDriver) {
    run_started([] {
        // The context pointer given here has to come back in the callbacks; the one for sending
        // checks it.
        serial_port_set_driver(
            4, &serial_ports[4],
            [](void*, int mode, int rate, int bits, int parity) {
                return called("line", mode, rate, bits, parity);
            },
            [](void*, int on) { called("enable", on); },
            [](void*, int type) { return called("query", type); },
            [](void* ctx) {
                EXPECT_EQ(ctx, &serial_ports[4]);
                called("tx", serial_port_tx_count(4));
            },
            [](void*, int port) { called("dump", port); });
        // Rate number 6 reaches the driver as 19200, while mode, bits and parity arrive unchanged.
        EXPECT_EQ(serial_port_set_line(4, 5, 6, 3, 4), 7);
        serial_port_set_line(4, 5, 10, 2, 1);  // anything out of range: 38400, 1, 0
        serial_port_set_line(4, 5, 9, 4, 1);
        serial_port_set_line(4, 5, 9, 2, 5);
        serial_port_set_line(4, 5, -1, 2, 1);
        EXPECT_EQ(serial_port_query(4), 7);
        // The driver takes no bytes out, so the count grows from 2 to 3. The empty write doesn't
        // call it, and serial_port_start_tx calls it again with the same 3.
        port_write(4, "ab", 2);
        port_write(4, "", 0);
        port_putc(4, 'c');
        serial_port_start_tx(4);
        serial_port_set_enable(4, 0);
        // Port 4 is described on port 5, so its driver is told to dump to 5.
        port_log(5, 4);
        // The whole list is compared, so a call too many fails as well as a missing one.
        EXPECT_EQ(calls, (std::vector<std::string>{"line 5 19200 3 4", "line 5 38400 1 0", "line 5 38400 1 0",
                                                   "line 5 38400 1 0", "line 5 38400 1 0", "query 2", "tx 2",
                                                   "tx 3", "tx 3", "enable 0", "dump 5"}));
        // The settings are printed as they were asked for, before the fallback replaces them.
        EXPECT_TRUE(printed("port = 4 comMode = 5 baud = 10 bits = 2 parity = 1\r"));

        EXPECT_EQ(serial_port_set_line(5, 0, 9, 3, 0), 1);  // no driver
        EXPECT_EQ(serial_port_query(5), 0);
    });
}

TEST_F(SerialPorts, TraceTheirTraffic) {
    run_started([] {
        // Traffic of port 1 is written as text to port 2.
        port_watch(1, 2, PORT_WATCH_IN | PORT_WATCH_OUT);
        EXPECT_EQ(sent(2), "Port watch: 1(QL-1) In=ON Out=ON|");
        receive(1, "\x80z");
        // An empty receive still leaves a trace line, an empty write leaves none.
        receive(1, "");
        port_write(1, "ab", 2);
        port_write(1, "", 0);
        EXPECT_EQ(sent(2), " QL-1 <- 80 7a| QL-1 <-| QL-1 -> 61 62|");

        port_watch(2, 1, PORT_WATCH_OUT);  // two ports that trace into each other
        // Drops the announcement and the bytes written earlier, so that only the next trace is
        // left.
        sent(1);
        // One byte makes one line: trace text is not traced itself, or the two ports would feed
        // each other without end.
        port_putc(2, 'a');
        EXPECT_EQ(sent(1), " COM2 -> 61|");

        port_watch(0, 3, PORT_WATCH_IN | PORT_WATCH_OUT);  // the log can't be traced as it is written
        EXPECT_EQ(sent(3), "Port watch: 0(COM1) In=ON Out=OFF|");
        // The request for output is refused in the flags too, not just in the announcement.
        EXPECT_EQ(serial_ports[0].watch_flags, PORT_WATCH_IN);
    });
}

TEST_F(SerialPorts, PrintTheirState) {
    run_started([] {
        // Type 0 marks a port that isn't there; listing, log and printing all go by it.
        serial_port_uart_types[12] = 0;
        serial_ports_list(1);
        EXPECT_EQ(sent(1),
                  "COM1: protocol 3|QL-1: protocol 3|COM2: protocol 3|QL-2: protocol 3|COM3: protocol 3|"
                  "COM4: protocol 3|COM5: protocol 3|COM6: protocol 3|ETH : protocol 3|UDPL: protocol 0|"
                  "UDPC: protocol 0|TELNET1: protocol 3|TELNET2: not fitted|TELNET3: protocol 3|"
                  "TELNET4: protocol 3|");
        port_log(1, 12);
        EXPECT_EQ(sent(1), "|Port 12(TELNET2) log| Not present.|");

        receive(8, "abc");
        port_log(1, 8);
        char wanted[400];
        // In an empty ring get and put are equal; the three received bytes move put three ahead.
        const u32 in = to_address(serial_ports[8].rx.data), out = to_address(serial_ports[8].tx.data);
        snprintf(wanted, sizeof wanted,
                 "|Port 8(ETH ) log| Present, uart type 3.|"
                 " In buffer:|  buf  : 0x%08x|  get  : 0x%08x|  put  : 0x%08x|  count: 3|"
                 " Out buffer:|  buf  : 0x%08x|  get  : 0x%08x|  put  : 0x%08x|  count: 0|",
                 in, in, in + 3, out, out, out);
        EXPECT_EQ(sent(1), wanted);

        port_printf(12, "%d", 1);
        EXPECT_EQ(console(), "port_printf: error, port(12) out of range!\r");
        port_printf_quiet(12, "%d", 1);
        // A port beyond the fitted one, to show that the log's own printing reports no error.
        serial_log_port = 13;
        serial_log_printf("%d", 1);
        serial_log_port = 0;
        serial_log_printf("%d", 1);
        // The same single message as before: neither the quiet call nor the log printing added
        // one.
        EXPECT_EQ(console(), "port_printf: error, port(12) out of range!\r");
        EXPECT_EQ(serial_port_tx_count(12), 0);
    });
}

TEST_F(SerialPorts, NumbersBeyondTheTableNameAClosedPort) {
    run_started([] {
        // The table ends at 14, so these are the nearest numbers outside it and the two extremes.
        for (const int port : {-1, 15, INT32_MAX, INT32_MIN}) {
            serial_port_set_protocol(port, 3);
            serial_port_set_driver(port, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
            receive(port, "ab");
            port_write(port, "ab", 2);
            serial_port_set_user_word(port, 5);
            serial_port_set_countdown(port, 5);
            port_watch(port, 1, 3);
            port_log(1, port);
            // Neither this wait nor the flush may block, since nothing would ever make room on
            // such a port.
            serial_port_tx_wait_room(port, 1023);
            serial_port_tx_flush(port);
            EXPECT_EQ(serial_port_type(port), 0);
            EXPECT_EQ(serial_port_query(port), 0);
            EXPECT_EQ(serial_port_get_protocol(port), -1);
            EXPECT_EQ(serial_port_get_user_word(port), 0u);
            EXPECT_EQ(serial_port_count_down(port), 1);
            EXPECT_EQ(serial_port_rx_count(port), 0);
            EXPECT_EQ(serial_port_tx_count(port), 0);
            // Returns at once with -1 instead of waiting for bytes that can't come.
            EXPECT_EQ(serial_port_wait_rx(port), -1);
            clear_console();
            port_printf(port, "x");
            EXPECT_EQ(console(), "port_printf: error, port(" + std::to_string(port) + ") out of range!\r");
        }
        // Neither the watch nor the log of such a port wrote anything to port 1.
        EXPECT_EQ(sent(1), "");
    });
}

static u32 wait_for_bytes(void*) {
    serial_port_wait_rx(11);
    // Becomes the thread's exit value, so the test can see how many bytes it found on waking.
    return serial_port_rx_count(11);
}

TEST_F(SerialPorts, WakeWhoWaitsForBytes) {
    run_started([] {
        static kthread_t reader;
        kthread_create(&reader, "reader", 20, wait_for_bytes, nullptr);
        // The byte is stored, but the reader sleeps on.
        receive(11, "a");  // nobody asked to be woken
        EXPECT_EQ(reader.state, KTHREAD_BLOCKED);
        EXPECT_STREQ(reader.reason, "procure");
        serial_port_set_rx_wake(11, 1);
        // With waking turned on, the reader runs to its end before the next line. It finds 3
        // bytes, the earlier one and these two.
        receive(11, "bc");
        EXPECT_EQ(reader.state, KTHREAD_EXITED);
        EXPECT_EQ(reader.exit_value, 3u);
    });
}

TEST_F(SerialPorts, DrainingTheLogEndsWithoutADriver) {
    run_started([] {
        serial_log_printf("text that nobody sends");
        // Has to return although the ring never empties; the text stays there for the check below.
        serial_log_drain();
        EXPECT_EQ(sent(0), "text that nobody sends");
    });
}

}  // namespace mv

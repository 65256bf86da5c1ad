/*
 * Tests how incoming streams are programmed, which of several streams with the same address owns
 * it, and how a stream changes between its two ports. Settings go in through the input_ip
 * functions, received rates are put into simulated registers, and the results are read from
 * register writes, console text and getters. The ownership rule is checked against a simple model
 * and once more while another thread changes the streams.
 */
#include "lib/input/input_ip.h"

#include <random>

#include "board/fpga/fpga.h"
#include "tests/support/hardware_test.h"
#include "tests/support/hold_up.h"
#include "tests/support/started_card.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {

// Of bank 0's first group of streams, which arrive on its ports 0 and 1.
static void set_rate(u32 stream, u32 port, u64 rate) {
    // Stream 2 on port 1 is found at 0x200CD + 0x800 + 2 = 0x208CF.
    board::fpga_registers(0).show(0x200CD + 0x800 * port + stream, rate);
}

TEST_F(HardwareTest, AFlowIsProgrammedWhenItChanges) {
    run_ready([] {
        // The calls run in order and share their state. The flow word holds the address in its low
        // 32 bits and the UDP port above it, and goes to two places 0x1000 apart. Repeating the
        // port that is already set writes nothing, and neither do the five invalid calls after it,
        // each of which prints one line.
        expect_writes({
            {[] { input_ip_stream_set_addr(1, 0, 0xEF000001); },
             "0:0x20000=0x101000000000000 0:0x21000=0x101000000000000"},
            {[] { input_ip_vid_set_source(1, 0, true, 0xEF000001, 0x1234); },
             "0:0x20000=0x1011234ef000001 0:0x21000=0x1011234ef000001"},
            {[] { input_ip_stream_set_udp_port(1, 0, 0x1234); }, ""},
            {[] { input_ip_stream_set_udp_port(1, 0, 65536); }, ""},
            {[] { input_ip_stream_set_addr(36, 0, 1); }, ""},
            {[] { input_ip_stream_set_addr(1, 2, 1); }, ""},
            {[] { input_ip_stream_set_audio_addr(1, 4, 0, 1); }, ""},
            {[] { input_ip_stream_set_port_select(1, 3); }, ""},
        });
        EXPECT_EQ(lines(),
                  "Invalid Port Number on stream 1\nInvalid stream ID\nInvalid Data Port(enet)\n"
                  "Invalid Group ID\nInvalid data port select option\n");
        EXPECT_EQ(input_ip_stream_get_udp_port(1, 0), 0x1234u);
    });
}

TEST_F(HardwareTest, TheLowestEnabledFlowOfAGroupOwnsItsAddress) {
    run_ready([] {
        for (u32 stream = 0; stream < 6; ++stream) set_rate(stream, 0, 100 + stream);
        // The fixed seed makes each run the same. Only three addresses are used, so that streams
        // often share one.
        std::mt19937 random(1);
        bool enabled[12] = {};
        u32 address[12] = {};
        for (u32 round = 0; round < 2000; ++round) {
            const u32 changed = random() % 12;
            if (random() % 2)
                input_ip_stream_set_enable(changed, enabled[changed] = random() % 3);
            else
                input_ip_stream_set_addr(changed, 0, address[changed] = random() % 3);
            const u32 stream = random() % 12;
            if (!enabled[stream]) continue;
            // Ownership stays within a group of six: for stream 8 the search starts at 6. It ends
            // at the stream itself at the latest, because that one is enabled. Streams from 6 on
            // were given no rate, hence the 0 below.
            u32 owner = stream / 6 * 6;
            while (!enabled[owner] || address[owner] != address[stream]) ++owner;
            ASSERT_EQ(input_ip_vid_find_owner(stream, 0), owner == stream ? -1 : int(owner));
            ASSERT_EQ(input_ip_mgr_get_xge_strm_rx_rate(stream, 0), stream < 6 ? 100 + int(owner) : 0);
        }
    });
}

// The less urgent thread loses the processor at any branch of its search.
TEST_F(HardwareTest, AFlowThatIsDisabledWhileItsOwnerIsSoughtOwnsItself) {
    run_ready([] {
        static constexpr u32 BRANCHES = 60;
        static u32 round = 0;
        start_thread("reader", 27, [] {
            for (; round < BRANCHES; ++round) {
                input_ip_stream_set_enable(1, true);
                // Counts down at each branch and holds the reader up at the one numbered round, so
                // sixty rounds try sixty places for the other thread to disable the stream.
                hold_up("reader", 3, [branches = round]() mutable { return branches-- == 0; });
                input_ip_mgr_get_xge_strm_rx_rate(1, 0);
            }
        });
        // There is no other check: a search that never ended would keep round below the limit and
        // the test from finishing.
        for (; round < BRANCHES; sleep_ms(1)) input_ip_stream_set_enable(1, false);
    });
}

TEST_F(StartedCard, AnAutomaticStreamLeavesThePortWhoseRateFalls) {
    start([] {
        // Returns the port in use after the rates have taken effect. Stream 2 has bit 2 in
        // register 55, so port 1 shows there as 4.
        const auto port_with = [](u64 rate0, u64 rate1) {
            set_rate(2, 0, rate0);
            set_rate(2, 1, rate1);
            sleep_s(3);  // a pass of the card status thread, which asks all modules
            EXPECT_EQ(board::fpga_registers(0).written(55), input_ip_stream_get_port_select(2) << 2);
            return input_ip_stream_get_port_select(2);
        };
        input_ip_stream_set_addr(2, 1, 0xEF000002);
        EXPECT_EQ(port_with(0, 1000), 0u) << "as requested";
        // The value is a choice and not a port number: 0 lets the card choose, and 1 fixes port 0,
        // as the last check shows. The card leaves a port only when its rate is below nine tenths
        // of the other's, so 900 against 1000 stays and 899 moves.
        input_ip_stream_set_port_select(2, 0);
        EXPECT_EQ(port_with(900, 1000), 0u);
        EXPECT_EQ(port_with(899, 1000), 1u);
        EXPECT_EQ(input_ip_stream_get_active_addr(2), 0xEF000002);
        EXPECT_EQ(port_with(1000, 900), 1u);
        input_ip_stream_set_port_select(2, 1);
        EXPECT_EQ(port_with(0, 1000), 0u);
    });
}

}  // namespace mv

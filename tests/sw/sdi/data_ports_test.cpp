/*
 * Checks the 10G data ports: addresses, stream sources, error counters and rates. The default card
 * has 24 ports, 12 a bank, and each port has a register block of 0x800 starting at 0x20000, so
 * port 13 is block 1 of bank 1. A stream is received on two ports, so its settings are written
 * twice and its counters are added up. Other products change the grouping or have no ports at all.
 */
#include "sw/sdi/data_ports.h"

#include "board/fpga/fpga.h"
#include "tests/support/hardware_test.h"

namespace mv {

using DataPorts = HardwareTest;

TEST_F(DataPorts, AreWrittenOnTheirBank) {
    run_ready([] {
        // A new host address first withdraws the old one with 2 in the top byte, then sets the new
        // one with 1; repeating the same address skips the withdrawal. Input 7 is number 1 of
        // group 1, whose blocks are 4 to 7; network 1 uses blocks 5 and 7, hence 0x22800 and
        // 0x23800. The stream value packs the number in the group, the UDP port (5004 = 0x138c)
        // and the address. Register 55 keeps one bit per input, so switching input 20 off leaves
        // that of 35 set.
        expect_writes({
            {[] { hw_set_xge_host_ip_addr(0x0A000001, 13); },
             "1:0x20801=0x200000000000000 1:0x20801=0x10000000a000001"},
            {[] { hw_set_xge_host_ip_addr(0x0A000001, 13); }, "1:0x20801=0x10000000a000001"},
            {[] { hw_set_xge_host_ip_addr(0x0A000002, 13); },
             "1:0x20801=0x20000000a000001 1:0x20801=0x10000000a000002"},
            {[] { hw_set_xge_host_ip_addr(1, 24); }, ""},
            {[] { hw_clear_rx_link_errors(11); }, "0:0x25806=1 0:0x25806=0"},
            {[] { hw_xge_mgt_rxreset(14); }, "1:29=2 1:30=0x4000000000140042 1:0x140042=2"},
            // Groups of six inputs use four ports each; an input's stream is on two of them.
            {[] { hw_set_xge_vid_strm_src(7, 1, 0xEF010203, 5004); },
             "0:0x22800=0x101138cef010203 0:0x23800=0x101138cef010203"},
            {[] { hw_set_xge_vid_strm_src(35, 0, 1, 0xFFFF); },
             "1:0x24000=0x105ffff00000001 1:0x25000=0x105ffff00000001"},
            {[] { hw_clear_rtp_error_cnt(20, 1); }, "1:0x20809=0x202 1:0x21809=0x202"},
            {[] { hw_set_input_data_port(20, true); }, "1:55=4"},
            {[] { hw_set_input_data_port(35, true); }, "1:55=0x20004"},
            {[] { hw_set_input_data_port(17, true); }, "0:55=0x20000"},
            {[] { hw_set_input_data_port(20, false); }, "1:55=0x20000"},
        });
    });
}

TEST_F(DataPorts, OfCardsWithFewInputsHaveSmallerGroups) {
    card.product = 6;  // 4 inputs and 8 ports a bank
    run_ready([] {
        EXPECT_EQ(writes([] { hw_set_xge_vid_strm_src(5, 0, 1, 2); }),
                  "1:0x22000=0x101000200000001 1:0x23000=0x101000200000001");
        board::fpga_registers(1).show(0x220CE, 7);
        EXPECT_EQ(hw_get_xge_strm_rx_rate(5, 5, 0), 7);
        EXPECT_EQ(writes([] { hw_clear_rtp_error_cnt(5, 0); }), "1:0x22009=0x201 1:0x23009=0x201");
    });
}

TEST_F(DataPorts, ReceiveAStreamTwiceEvenWhereTheyAreTwo) {
    card.product = 2;
    run_ready([] {
        EXPECT_EQ(writes([] { hw_set_xge_vid_strm_src(31, 1, 1, 2); }),
                  "0:0x20800=0x101000200000001 0:0x21800=0x101000200000001");
    });
}

TEST_F(DataPorts, OfACardWithoutThemAreDown) {
    card.product = 8;
    run_ready([] {
        // Queries must answer zero and commands must write nothing here, so callers needn't ask
        // first whether the card has ports.
        EXPECT_FALSE(hw_is_xge_link_up(0));
        EXPECT_EQ(hw_get_rx_link_errors(0) + hw_get_rtp_error_cnt(0, 0), 0u);
        EXPECT_EQ(hw_get_xge_total_tx_rate(0) + hw_get_xge_strm_rx_rate(0, 0, 0), 0);
        EXPECT_EQ(writes([] {
                      hw_xge_mgt_rxreset(0);
                      hw_set_xge_vid_strm_src(0, 0, 1, 1);
                      hw_clear_rtp_error_cnt(0, 0);
                  }),
                  "");
    });
}

TEST_F(DataPorts, CountTheErrorsOfTheirLinks) {
    run_ready([] {
        board::RuleRegisters& bank = board::fpga_registers(1);
        EXPECT_TRUE(hw_is_xge_link_up(13));
        // Block 1 of bank 1 is port 13 alone, so port 12 stays up.
        bank.show(0x20800, 4);
        EXPECT_FALSE(hw_is_xge_link_up(13));
        EXPECT_TRUE(hw_is_xge_link_up(12));
        bank.show(0x20801, 0xFFFF'0100'0010'0001);
        bank.show(0x20802, 0xFFFF'FFFF'FFFF'0002);
        // Six 16-bit counters are added: four from 0x20801 and the lower two from 0x20802. The
        // upper half of the latter is filled with ones to show that it is ignored.
        EXPECT_EQ(hw_get_rx_link_errors(13), 1u + 0x10 + 0x100 + 0xFFFF + 2 + 0xFFFF);
        hw_clear_rx_link_errors(13);
        EXPECT_EQ(hw_get_rx_link_errors(13), 0u);
    });
}

TEST_F(DataPorts, TellTheirRates) {
    run_ready([] {
        board::RuleRegisters& bank = board::fpga_registers(0);
        // Each register shows its own block and number, so a returned rate tells where it was
        // read: 0x2C7 is register C7 of block 2.
        for (u32 block = 0; block < 12; ++block)
            for (u32 reg = 0xC7; reg <= 0xD2; ++reg) bank.show(0x20000 | block << 11 | reg, block << 8 | reg);
        // Ports 2, 3, 6, 7 and 8 have no transmit rate, and ports 4 and 5 use blocks 2 and 3.
        const int total_tx[] = {0x0C7, 0x1C7, 0, 0, 0x2C7, 0x3C7, 0, 0, 0};
        for (u32 port = 0; port < 9; ++port)
            EXPECT_EQ(hw_get_xge_total_tx_rate(port), total_tx[port]) << port;
        EXPECT_EQ(hw_get_xge_total_rx_rate(11), 0xBC8);
        EXPECT_EQ(hw_get_xge_total_rx_rate(24), 0);
        // The sum of both receiving ports, blocks 5 and 7.
        EXPECT_EQ(hw_get_xge_strm_rx_rate(7, 35, 1), 0x5CE + 0x7CE);
        EXPECT_EQ(hw_get_xge_strm_tx_rate(1, 1), 0x1CA);
    });
}

TEST_F(DataPorts, AreAskedForTheErrorsOfAStream) {
    run_ready([] {
        board::RuleRegisters& bank = board::fpga_registers(0);
        bank.show(0x22007, 3);
        bank.show(0x23007, 4);
        // The count has to be requested first: 0x102 asks for input 2 of the group, where a clear
        // would write 0x202. Then 3 and 4 are read from the two ports and added.
        EXPECT_EQ(writes([] { EXPECT_EQ(hw_get_rtp_error_cnt(8, 0), 7u); }),
                  "0:0x22009=0x102 0:0x23009=0x102");
        // Bit 48 marks a port as busy, so only the other port's 4 is counted.
        bank.show(0x22007, u64(1) << 48 | 3);
        EXPECT_EQ(hw_get_rtp_error_cnt(8, 0), 4u) << "a port that stays busy has no answer";
    });
}

TEST_F(DataPorts, AreOnTwoNetworks) {
    expect_panic("abort", [] {
        make_ready();
        hw_get_rtp_error_cnt(0, 2);
    });
    EXPECT_TRUE(printed("assertion \"enet < 2\" failed"));
}

}  // namespace mv

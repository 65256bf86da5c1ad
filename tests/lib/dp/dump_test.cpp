/*
 * Checks the text of the DisplayPort transmitter's register and sink dumps. Each test plants bytes
 * in the DPCD of sink 0, lets one dump method print, and looks for pieces of its output in their
 * order. Planted bytes stay for the rest of a test, so a later dump also sees those of an earlier
 * one.
 */
#include "tests/lib/dp/dp_test.h"

namespace mv {
namespace {

class Dump : public DpTest {
  protected:
    // Takes the dump as a pointer to member, so one helper serves all of them. The console is
    // cleared just before the call, and what is returned begins with the dump's own text.
    static std::string shown(void (AlteraDPTx::*dump)(), std::map<uint32_t, uint8_t> bytes = {}) {
        dp(0).trained = false;
        for (const auto& [address, byte] : bytes) dp_sink(0).dpcd[address] = byte;
        clear_console();
        (dp(0).*dump)();
        return lines();
    }
    static void expect_in_order(const std::string& text, std::initializer_list<std::string> pieces) {
        size_t at = 0;
        // The search goes on from the start of the last match, not from its end, so neighbouring
        // pieces may overlap and text between them is ignored.
        for (const std::string& piece : pieces)
            ASSERT_NE(at = text.find(piece, at), std::string::npos) << piece << " in\n" << text;
    }
};

TEST_F(Dump, ShowsTheTransmitterAndItsLink) {
    run_linked([] {
        expect_in_order(
            shown(&AlteraDPTx::dump_registers),
            {"DPTX Control Register=0xc2880080 \tLink Rate=0x14  Lane Count=0x4\nDPTX Status=0x4 \tHPD "
             "Level=1\n",
             "HTOTAL=2200 \tVTOTAL=1125\nDPTX HsyncPolarity=0 \tHsyncWidth=44 \tHsyncStart=192 "
             "\tHWidth=1920\n",
             "VHeight=1080 \tVsyncStart=41 \tVsyncWidth=5\n", "Encoding=0x0 \tBPC=0x1\n",
             "LinkRate=0x14\tLinkCount=0x84", "SYM_LOCKED=0x77", "LANE2=1\t ADJUST_REQUEST_LANE3=1\n"});
        // In 0xC1 bit 7 is the count's bit 6 and bit 6 is CP_READY, so the count is 64 + 1 = 65.
        // 0x06 holds swing 2 in its low two bits and pre-emphasis 1 above them. The 0x80 in 0x211
        // marks lane 0's error count as valid; lane 1 has no such mark and prints -1.
        expect_in_order(
            shown(&AlteraDPTx::dump_link_status,
                  {{0x200, 0xC1}, {0x206, 0x06}, {0x210, 5}, {0x211, 0x80}, {0x212, 5}, {0x219, 0x14}}),
            {"-- SINK_COUNT                     = 65\n-- CP_READY                       = 1\n",
             "-- LANE3_STATUS                   = 7\n", "LANE0 (P,V)     = (1,2)\n",
             "LANE0       = 5\n-- SYMBOL_ERROR_COUNT_LANE1       = -1\n",
             "TEST_LINK_RATE                 = 0x14\n"});
    });
}

TEST_F(Dump, DecodesTheSinksCapabilities) {
    run_linked([] {
        // A buffer byte of 3 means (3 + 1) * 32 = 128 bytes a lane, and bit 2 of 0xA ties the
        // second port to the first.
        expect_in_order(
            shown(&AlteraDPTx::dump_receiver_capabilities, {{1, 0x0A}, {3, 0x40}, {9, 3}, {0xA, 4}}),
            {"-- DP Receiver Capabilities --\n-- DPCD Revision 1.2\n-- MAX Link Rate = 2.7 Gbps/Lane\n",
             "Request is not supported\n-- Link Training TPS3 is supported\n",
             "transactions are not required",
             "Ports = 1\n-- Downstream device does not have a downstream-facing port (DFP)\n-- Receiver does "
             "not",
             "DFP0 is main\n-- DFP0 BUFFER_SIZE = 128 bytes/lane\n", "DFP1 is secondary"});
        EXPECT_EQ(shown(&AlteraDPTx::print_max_link_rate, {{1, 0x0B}}), "-- MAX Link Rate = Unknown\n");
        // Bit 4 of the 0x15 gives each port four bytes, so port 1 begins at 0x84, and its 25 means
        // 25 * 8 = 200 MP/s.
        expect_in_order(
            shown(&AlteraDPTx::dump_downstream_ports,
                  {{5, 0x15}, {0x80, 0x0B}, {0x81, 240}, {0x82, 3}, {0x83, 0x10}, {0x84, 1}, {0x85, 25}}),
            {"type 2:DVI, HDMI or DP++\n", "DFP0_TYPE = 3 : HDMI\n--   DFP0_HPD = 1\n", "Rate = 96 Mbps\n",
             "Component 16 bpc",
             "to 4:2:2 = 0\n--   YCbCr 4:4:4 to 4:2:0 = 1\n--   DFP1_TYPE = 1 : Analog VGA",
             "Rate = 200 MP/s", " 8 bpc"});
        // Without bit 4 each port has one byte, and 0x81 now describes port 1. Port 0 still reads
        // the 0x0B planted above, hence its HPD of 1.
        EXPECT_TRUE(shown(&AlteraDPTx::dump_downstream_ports, {{5, 1}, {0x81, 5}})
                        .ends_with("DFP0_HPD = 1\n--   DFP1_TYPE = 5 : Unknown\n--   DFP1_HPD = 0\n"));
    });
}

TEST_F(Dump, ShowsTheOldByteWhenTheSinkIsSilent) {
    run_linked([] {
        // Leaves the link rate byte, 0x14, as the last one read. When the sink then falls silent,
        // that byte is printed as revision 1.4, though the sink itself reports 1.2.
        shown(&AlteraDPTx::print_max_link_rate);
        dp_sink(0).answer = [](u32) { return DpSink::SILENCE; };
        EXPECT_TRUE(shown(&AlteraDPTx::print_dpcd_revision).ends_with("attempts!!\n-- DPCD Revision 1.4\n"));
    });
}

}  // namespace
}  // namespace mv

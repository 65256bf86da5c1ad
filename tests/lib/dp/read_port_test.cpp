/*
 * Checks which registers of an output's read port the settings reach and what the getters return
 * for them. Most tests use output 3, capture the writes that one call makes, and compare them or
 * the registers afterwards. HDR settings build on each other: the chosen gamut decides whether the
 * colours set by the caller or preset ones are sent, so the order of the calls matters.
 */
#include "tests/lib/dp/dp_test.h"

namespace mv {
namespace {

using ReadPort = DpTest;
u64 reg(u32 n) { return board::fpga_output_register(1, 1, 0x200 + n); }  // of output 3

TEST_F(ReadPort, WritesEachAttributeToItsRegisters) {
    // clang-format off
    static constexpr const char* expected[RPORT_ATTRIBUTES] = {
        "13=9", "00=1 01=9", "02=9 04=7", "03=9 05=7", "06=9", "07=9", "08=0 09=9", "0a=9", "0b=9",
        "0c=9", "0d=0 0e=7 0f=9 10=0", "11=9", "12=9", "14=0", "22=9 23=7", "24=9 25=7", "26=9",
        nullptr, nullptr, nullptr, "15=9"};
    // clang-format on
    run_linked([] {
        for (u32 attribute = 0; attribute < RPORT_ATTRIBUTES; ++attribute) {
            if (!expected[attribute]) continue;
            std::string written = writes([&] { dp(3).dp_rport_config(attribute, 9, 7); });
            // Strips the module and the upper address digits, so that 1:0xc213=9 becomes 13=9.
            for (size_t at; (at = written.find("1:0xc2")) != std::string::npos;) written.erase(at, 6);
            EXPECT_EQ(written, expected[attribute]);
            EXPECT_EQ(dp(3).get_dp_rport_config(attribute), 9u);
        }
        // The results fit (length - 1) / 128, rounded down: 1920 / 128 gives 15 and 1919 / 128
        // gives 14.
        dp(3).dp_rport_config(RPORT_LINE_LENGTH, 1921);
        EXPECT_EQ(reg(20), 15u);
        dp(3).dp_rport_config(RPORT_LINE_LENGTH, 1920);
        EXPECT_EQ(reg(20), 14u);
        board::fpga_registers(1).show(0xC201, 5);
        EXPECT_EQ(dp(3).get_dp_rport_config(RPORT_RESYNC_COUNT), 5u);
        EXPECT_EQ(dp(3).get_dp_rport_config(RPORT_FIFO_LEVEL), 0x200u);
        dp(3).map_audio_channel(2, 13);
        EXPECT_EQ(reg(39), 0x000D0002u);
    });
}

TEST_F(ReadPort, SendsAndKeepsHdrMetadata) {
    // The inputs are partly wider than their fields: 0x10001 is cut to 1 and joined with 2 in the
    // upper half to 0x20001. The gamut row has to stay first, since 2 is the one gamut in which
    // the later colour rows reach their registers.
    static constexpr struct {
        u32 attribute, first, second, reg, word;
    } cases[] = {
        {HDR_GAMUT, 2, 0, 25, 0},
        {HDR_ENABLE, 3, 0, 32, 1},
        {HDR_EOTF, 10, 0, 23, 2},
        {HDR_DESCRIPTOR_ID, 9, 0, 24, 1},
        {HDR_RED, 0x10001, 2, 27, 0x20001},
        {HDR_GREEN, 3, 4, 25, 0x40003},
        {HDR_BLUE, 5, 6, 26, 0x60005},
        {HDR_WHITE_POINT, 7, 8, 28, 0x80007},
        {HDR_MAX_LUMINANCE, 0x103E8, 0, 29, 1000},
        {HDR_MIN_LUMINANCE, 50, 0, 30, 50},
        {HDR_LIGHT_LEVELS, 0x400, 0x190, 31, 0x1900400},
    };
    run_linked([] {
        for (const auto& c : cases) {
            const std::string written =
                writes([&] { dp(3).dp_hdr_metadata_config(c.attribute, c.first, c.second); });
            EXPECT_LT(written.find("=0xc2880087"), written.find("1:0xc2")) << "idle first: " << written;
            EXPECT_TRUE(dp_sink(3).gets_video());
            EXPECT_EQ(reg(c.reg), c.word) << c.attribute;
            // The 99s have to be overwritten even where an attribute has a single value, since
            // second counts as the upper half below.
            u32 first = 99, second = 99;
            dp(3).get_dp_hdr_metadata_config(c.attribute, &first, &second);
            EXPECT_EQ(first | second << 16, c.attribute == HDR_GAMUT ? 2 : c.word) << c.attribute;
        }
        dp(3).disable_hdr_metadata();
        EXPECT_EQ(reg(32), 0u);
        dp(3).author_hdr_metadata();
        EXPECT_EQ(reg(22), 0x1A01'481B8700u);
        EXPECT_EQ(reg(32), 1u);
        EXPECT_EQ(board::fpga_modules(1).written(0x31 << 16 | 46), 0x2001u) << "8 bits of RGB, to an MC290";
    });
}

TEST_F(ReadPort, SendsCustomColoursOnlyInTheCustomGamut) {
    run_linked([] {
        const auto expect_colours = [](u32 gamut, std::vector<double> xy) {
            dp(3).dp_hdr_metadata_config(HDR_GAMUT, gamut);
            dp(3).dp_hdr_metadata_config(HDR_GREEN, 5000, 10000);
            // Two coordinates share a register, the even one in the lower half, in units of
            // 1/50000: 0.170 is sent as 8500. The order is green, blue, red, white.
            for (u32 i = 0; i < 8; ++i)
                EXPECT_NEAR(u16(reg(25 + i / 2) >> i % 2 * 16), xy[i] * 50000, 0.01) << gamut << i;
        };
        expect_colours(0, {0.170, 0.797, 0.131, 0.046, 0.708, 0.292, 0.3127, 0.3290});
        expect_colours(1, {0.265, 0.690, 0.150, 0.060, 0.680, 0.320, 0.3127, 0.3290});
        expect_colours(3, {0.265, 0.690, 0.150, 0.060, 0.680, 0.320, 0.3127, 0.3290});
        // Only green was ever set, so the rest is 0; the presets sent before have not replaced the
        // stored colours.
        expect_colours(2, {0.1, 0.2, 0, 0, 0, 0, 0, 0});
    });
}

TEST_F(ReadPort, OfAnOutputThatTheCardLacksTakesSettingsAndWritesNothing) {
    card.product = 10;
    run_linked([] { EXPECT_EQ(writes([] { dp(2).dp_hdr_metadata_config(HDR_ENABLE, 1); }), ""); });
}

TEST_F(ReadPort, HasNoOtherHdrAttribute) {
    expect_panic("abort", [] {
        make_ready();
        dp(0).dp_hdr_metadata_config(12, 0);
    });
    EXPECT_TRUE(printed("ERROR: Invalid DP HDR Metadata attribute provided!"));
}

}  // namespace
}  // namespace mv

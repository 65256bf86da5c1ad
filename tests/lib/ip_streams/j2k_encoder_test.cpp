/*
 * Tests the encoder's configuration in two layers. The J2KCore tests run the calculations on a
 * core that records register writes, and check how a picture is cut into tiles and how the bytes
 * are shared among them. The EncoderMonitor tests start the whole encoder service on a simulated
 * card, change settings or cause a stall, and count how often the encoder is set up again within
 * some seconds.
 */
#include "lib/j2k/encoder/j2k_encoder.h"

#include <map>

#include "board/fpga/fpga.h"
#include "board/fpga/outputs/fpga_encoders.h"
#include "lib/j2k/encoder/j2kenc_cfg.h"
#include "libvisout/wall/display_wall_sys.h"
#include "tests/support/hardware_test.h"
#include "zyk/clock.h"

namespace mv {

// Stands between the calculation and the hardware: it keeps all values written to an offset in
// their order and answers each read with 0.
struct RecordingCore final : J2KEncCfg {
    RecordingCore() : J2KEncCfg(333'333, 32) {}
    void write_reg(u32 offset, u32 value) override { written[offset].push_back(value); }
    u32 read_reg(u32) override { return 0; }
    void set_latency_ticks(u32 t) override { ticks = t; }
    void set_tiling(u32, u32, u32, u32) override {}

    // Offset 16 receives pairs of words, a parameter's address and then its value, each in the low
    // 16 bits. The address is unit << 13 | number, so number 11 of unit 7 is 0xE00B. The first
    // match is returned, and -1 if there is none.
    int parameter(u32 unit, u32 number) {
        const std::vector<u32>& words = written[16];
        for (size_t i = 0; i < words.size(); i += 2)
            if (u16(words[i]) == (unit << 13 | number)) return u16(words[i + 1]);
        return -1;
    }
    std::map<u32, std::vector<u32>> written;
    u32 ticks = 0;
};

TEST(J2KCore, CutsEachFormatForEachLatency) {
    // Tiles, their height, the last one's in each field, levels.
    const std::pair<const char*, const char*> rows[] = {
        {"1080i59.94", "1 540 540/540 5, 2 272 268/268 5, 3 184 172/172 4, 5 112 92/92 3"},
        {"1080i50", "1 540 540/540 5, 2 272 268/268 5, 3 184 172/172 4, 5 112 92/92 3"},
        {"1080p50", "1 1080 1080/0 5, 2 544 536/0 5, 3 360 360/0 5, 5 216 216/0 4"},
        {"720p50", "1 720 720/0 5, 2 360 360/0 5, 3 240 240/0 4, 5 144 144/0 4"},
        {"625i50", "1 305 305/305 5, 2 160 145/145 4, 3 104 97/97 3, 5 64 49/49 3"},
        {"525i59.94", "1 254 254/253 4, 2 128 126/125 4, 3 88 78/77 3, 5 56 30/29 2"},
    };
    RecordingCore core;
    for (const auto& [format, expected] : rows) {
        ASSERT_TRUE(core.set_format(format));
        std::ostringstream found;
        // In this order the modes give one, two, three and five tiles.
        for (const char* mode : {"normal", "medium", "low", "ULL"}) {
            ASSERT_TRUE(core.set_latency_mode(mode));
            const J2KEncCfg::Tiling& t = core.calc_tiling();
            found << ", " << int(t.tiles) << " " << t.height << " " << t.last_height[0] << "/"
                  << t.last_height[1] << " " << int(t.n_decomp_levels);
        }
        EXPECT_EQ(found.str().substr(2), expected) << format;
    }
    // Names are matched exactly, including their case, and a format needs its rate.
    EXPECT_FALSE(core.set_latency_mode("ull"));
    EXPECT_FALSE(core.set_format("1080i"));
    core.set_format("625i50");
    const auto cap = core.calc_tiling().real_time_middle_mode_cap;
    EXPECT_EQ(std::pair(cap.num(), cap.den()), std::pair(u64(1877), u64(2048)));
}

TEST(J2KCore, SendsRatesAndWeights) {
    RecordingCore core;
    core.set_format("1080i59.94");
    core.set_weight_set(1);
    core.config();
    EXPECT_EQ(core.ticks, 5863u);
    for (const auto& [number, value] :
         {std::pair{11, 5}, {12, 19298}, {13, 4143}, {21, 2350}, {0, 1920}, {128, 2}})
        EXPECT_EQ(core.parameter(7, number), value) << number;
    ASSERT_EQ(core.written[16].size(), 2 * 412u);
    for (u32 i = 0; i < 2 * 412; ++i)
        ASSERT_EQ(core.written[16][i] >> 16, (i % 2 ? 0x7F00 : 0x7000) + i % 255);
    ASSERT_EQ(core.written[264].size(), 768u);
    EXPECT_EQ(core.written[264][0], 0x00001E4Fu);
    EXPECT_EQ(core.written[264][1], 0x000491F7u);

    // parameter returns the first match, so the values of the first config have to go before the
    // second one.
    core.written.clear();
    core.set_latency_mode("low");  // three tiles of 184, 184 and 172 lines share a field's 346,978 bytes
    core.config();
    // A byte count is split over two parameters. The 5 and 19298 checked above are 5 * 65536 +
    // 19298 = 346,978; the tiles' shares may miss that sum by 2 through rounding.
    const auto bytes = [&](u32 unit) { return core.parameter(unit, 11) << 16 | core.parameter(unit, 12); };
    EXPECT_NEAR(bytes(0) + bytes(1) + bytes(2), 346'978, 2);
    EXPECT_EQ(core.parameter(3, 1), 172);
    EXPECT_EQ(core.parameter(1, 15), 2);
}

class EncoderMonitor : public HardwareTest {
  protected:
    static void update(DisplayWallSys& wall) {
        // The wall is updated with its canvas mutex held.
        const mutex_guard canvases(wall.canvasMutex());
        wall.update();
    }
    static void start_with(so_res_t raster) {
        // The wall needs its raster before the encoder service starts. A bit rate alone does not
        // turn the encoder on; the latency mode set last completes the settings.
        DisplayWallSys& wall = DisplayWallSys::instance();
        wall.init(4);
        wall.setResolution(raster, 1);
        update(wall);
        j2k_encoder_init();
        j2k_encoder_set_ts_bit_rate(1, 200'000);
        sleep_s(1);
        EXPECT_FALSE(is_on()) << "it has no latency mode yet";
        j2k_encoder_set_latency_mode(1, 7);
    }
    static u64 written(u32 reg) { return board::fpga_registers(1).written(0x28000 + reg); }
    static bool is_on() { return written(0x305); }
    // Clears the console first, so only updates from the given time count.
    static int updates_within(u32 seconds) {
        clear_console();
        sleep_s(seconds);
        return int(times_printed("Update Encoder [1]!"));
    }
};

TEST_F(EncoderMonitor, FollowsSettingsAndRepairsAStall) {
    run_ready([] {
        EXPECT_EQ(j2k_encoder_get_video_bit_rate(1), 30'000u);
        start_with(8);
        // Exactly one: the new settings are applied once and not with each pass of the monitor.
        EXPECT_EQ(updates_within(20), 1);
        EXPECT_TRUE(j2k_encoder_is_running(1));
        EXPECT_FALSE(j2k_encoder_is_running(0));
        EXPECT_EQ(written(0x300), 0x00140003u);
        EXPECT_EQ(written(0x31A), 15u << 8);
        // Five tiles of 112 lines, as the table for 1080i has for its lowest latency.
        EXPECT_EQ(written(0x308), 5u << 20 | 112);
        EXPECT_EQ(written(0x307), 12u);

        j2k_encoder_set_latency_mode(1, 0);
        EXPECT_EQ(updates_within(20), 1);
        EXPECT_EQ(written(0x307), 4u);

        board::encoder_stall(1, 0);
        // Bit 10 is the one reported as a sync error below; the other flag printed there stays 0.
        board::fpga_registers(1).show(0x28301, 1 << 10);
        EXPECT_EQ(updates_within(25), 1);
        EXPECT_TRUE(printed("Encoder[1] Stalled!!!"));
        EXPECT_TRUE(printed("ts mux sync err : 1") && printed("ipx rshift almostfull: 0"));
        EXPECT_EQ(j2k_encoder_get_stall_count(1), 1u);
        EXPECT_TRUE(j2k_encoder_is_running(1));

        j2k_encoder_set_stop_all(true);
        EXPECT_EQ(updates_within(15), 0);
        EXPECT_FALSE(is_on());
        // Releasing this one encoder is enough to start it after all were stopped.
        j2k_encoder_set_stop(1, false);
        EXPECT_EQ(updates_within(15), 1);
    });
}

TEST_F(EncoderMonitor, LeavesAnEncoderStoppedWhoseRasterItCannotTake) {
    run_ready([] {
        start_with(1);
        EXPECT_EQ(updates_within(15), 0);
        EXPECT_EQ(written(0x306), 1u);
        // The encoder recovers once the wall has a raster it can take; the wall is updated first,
        // so that the check after it sees the new one.
        DisplayWallSys::instance().setResolution(16, 1);
        update(DisplayWallSys::instance());
        j2k_encoder_check_resolution();
        EXPECT_EQ(updates_within(15), 1);
        EXPECT_EQ(written(0x31A), 28u << 8);
    });
}

}  // namespace mv

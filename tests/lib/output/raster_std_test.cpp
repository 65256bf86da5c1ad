/*
 * Checks the tables of rasters and frame rates by themselves, without a card. The tests cover the
 * order that picture, syncs and totals keep within an entry, well-known sizes, editing through a
 * copy that is written back, and the answers for indexes and values outside the tables.
 */
#include "sw/standards/raster_std.h"

#include <gtest/gtest.h>

namespace mv {

TEST(Rasters, AreTimingsThatADisplayCanShow) {
    for (u32 i = 0; i < RASTERS; ++i) {
        const RasterStd& r = raster_std_entry(i);
        SCOPED_TRACE(r.name);
        EXPECT_LT(r.aspl, r.hsync_start);
        EXPECT_LT(r.hsync_start, r.hsync_stop);
        EXPECT_LT(r.hsync_stop, r.tspl);
        // Runs once for a progressive raster and twice for an interlaced one, which has its own
        // numbers for each field.
        for (u32 field = 0; field <= r.interlaced; ++field) {
            EXPECT_LT(r.alpf[field], r.vsync_start[field]);
            EXPECT_LT(r.vsync_stop[field], r.tlpf[field]);
            EXPECT_LT(r.vsync_h_pos[field], r.tspl);
        }
        // Neither remainder can be negative, so a sum of 0 means that both widths make whole
        // clocks.
        EXPECT_EQ(r.tspl % r.pixels_per_clock + r.aspl % r.pixels_per_clock, 0);
    }
}

TEST(Rasters, HaveTheirWellKnownNumbers) {
    const struct {
        u32 index;
        const char* name;
        u32 samples, lines, width, height, pixels_per_clock;
    } cases[] = {
        {0, "xga", 1344, 806, 1024, 768, 1},        {5, "720p60", 1650, 750, 1280, 720, 1},
        {8, "1080i60", 2200, 1125, 1920, 1080, 1},  {12, "576p", 864, 625, 720, 576, 1},
        {16, "1080p60", 2200, 1125, 1920, 1080, 2}, {17, "1080p50", 2640, 1125, 1920, 1080, 2},
        {21, "wuxga", 2200, 1250, 1920, 1200, 2},   {35, "1080i50", 2640, 1125, 1920, 1080, 1},
        {52, "2160p60", 4400, 2250, 3840, 2160, 4}, {61, "wqhd", 2720, 1481, 2560, 1440, 2},
    };
    for (const auto& c : cases) {
        const RasterStd& r = raster_std_entry(c.index);
        EXPECT_STREQ(r.name, c.name);
        EXPECT_EQ(r.tspl, c.samples) << c.name;
        // Lines are stored by field and have to be added: the 1125 of 1080i60 cannot be two equal
        // halves.
        EXPECT_EQ(r.tlpf[0] + r.tlpf[1], c.lines) << c.name;
        EXPECT_EQ(r.aspl, c.width) << c.name;
        EXPECT_EQ(r.alpf[0] + r.alpf[1], c.height) << c.name;
        EXPECT_EQ(r.pixels_per_clock, c.pixels_per_clock) << c.name;
    }
}

TEST(Rasters, CanBeEdited) {
    RasterStd r;
    raster_std_get(16, r);
    r.hsync_start = 2000;
    raster_std_set(16, r);
    EXPECT_EQ(raster_std_entry(16).hsync_start, 2000);
    // An index past the end must be ignored. Reading there gives entry 0, and had the write landed
    // there too, the name would be 1080p60.
    raster_std_set(RASTERS, r);
    EXPECT_STREQ(raster_std_entry(RASTERS).name, "xga");
}

TEST(FrameRates, AreFoundByIndexAndValue) {
    for (u32 i = 0; i < FRAME_RATES; ++i) EXPECT_EQ(frame_rate_index(frame_rate_value(i)), i);
    EXPECT_STREQ(frame_rate_name(4), "47.95 Hz");
    EXPECT_EQ(frame_rate_name(FRAME_RATES), nullptr);
    // An unknown value gives the count, one past the last index.
    EXPECT_EQ(frame_rate_index(2400), FRAME_RATES);
}

}  // namespace mv

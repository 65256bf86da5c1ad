/*
 * Checks the tables that describe video standards and input formats. The vidStd functions turn a
 * standard's number into its name, size, rate, aspect and line numbers, the inputStd functions do
 * the like for an input format, and inputStdOfVidStd leads from the first numbering to the second.
 * Some tests compare with literal values, others compare the tables with each other, so a changed
 * entry may need its counterpart changed too.
 */
#include <gtest/gtest.h>

#include <tuple>

#include "lib/util/metadata/metadata_text.h"
#include "libvisin/standards/input_standard.h"
#include "sw/standards/video_standard.h"
#include "tools/patterns.h"

namespace mv {
namespace {

std::string size_of(u32 standard) {
    u32 width = 0, height = 0;
    vidStdGetActiveSize(standard, &width, &height);
    return std::to_string(width) + "x" + std::to_string(height);
}

// Heights are those of one field, so 1080i/50 is 1920x540. Blanks at the end of a name count,
// since the strings are compared exactly. Index 73 and VIDSTD_NONE must answer just as index 0
// does.
TEST(VideoStandards, HaveTheirWellKnownShapes) {
    const struct {
        u32 index;
        const char *name, *size;
        u32 rate, aspect_num, aspect_den;
    } cases[] = {
        {0, "525/NTSC", "720x240", 60, 4, 3},           {1, "625/PAL ", "720x288", 50, 4, 3},
        {4, "1080i/50", "1920x540", 50, 16, 9},         {5, "1080p/24sF", "1920x540", 48, 16, 9},
        {16, "SXGA ", "1280x1024", 60, 5, 4},           {25, "WUXGA ", "1920x1200", 30, 8, 5},
        {32, "960x600 ", "800x600", 60, 8, 5},          {48, "1080p/60(W) ", "1080x1920", 60, 9, 16},
        {53, "525/NTSC(CMP)", "716x240", 60, 4, 3},     {63, "2160p/50 2SI", "1920x1080", 50, 16, 9},
        {65, "2048x1080/50", "2048x1080", 50, 17, 9},   {69, "2160p/50", "3840x2160", 50, 16, 9},
        {72, "720p/25 ", "1280x720", 25, 16, 9},        {73, "525/NTSC", "720x240", 60, 4, 3},
        {VIDSTD_NONE, "525/NTSC", "720x240", 60, 4, 3},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.index);
        // The call gets no buffer size, so the array must hold the longest name and its
        // terminator: "525/NTSC(CMP)" needs 14 bytes.
        char name[16];
        vidStdGetName(c.index, name);
        EXPECT_STREQ(name, c.name);
        EXPECT_EQ(size_of(c.index), c.size);
        EXPECT_EQ(vidStdGetRate(c.index), c.rate);
        EXPECT_EQ(vidStdGetAspectNum(c.index), c.aspect_num);
        EXPECT_EQ(vidStdGetAspectDen(c.index), c.aspect_den);
    }
    // With one pointer null nothing may be stored: the 7 must survive, although standard 0 is 720
    // wide.
    u32 width = 7;
    vidStdGetActiveSize(0, &width, nullptr);
    EXPECT_EQ(width, 7u);
}

TEST(VideoStandards, NumberTheirLinesAsTheSignalsDo) {
    using Lines = std::vector<u32>;
    // Active lines are inclusive: 21 to 260 gives the 240 lines of a 525 field, and 41 to 1120 the
    // 1080 of a progressive picture. Progressive standards have 0 for what belongs to a second
    // field.
    const std::pair<u32, Lines> cases[] = {
        {VIDSTD_525, {4, 266, 5, 21, 260, 284, 523, 3, 265}},
        {VIDSTD_625, {1, 313, 2, 22, 309, 335, 622, 625, 312}},
        {VIDSTD_1080P50B, {1, 564, 562, 20, 559, 583, 1122, 1125, 563}},
        {VIDSTD_1080P60, {1, 0, 0, 41, 1120, 0, 0, 1125, 0}},
        {VIDSTD_720P50, {1, 0, 0, 25, 744, 0, 0, 750, 0}},
    };
    for (const auto& [n, lines] : cases) {
        EXPECT_EQ((Lines{vidStdGetFieldStart(n, 2), vidStdGetFieldStart(n, 3), vidStdGetTimingLine8(n),
                         vidStdGetActiveStartF1(n), vidStdGetActiveEndF1(n), vidStdGetActiveStartF2(n),
                         vidStdGetActiveEndF2(n), vidStdGetTimingLine14(n), vidStdGetTimingLine15(n)}),
                  lines);
    }
}

TEST(VideoStandards, LieWithinTheirRasters) {
    std::vector<u32> linked;
    for (u32 n = 0; n < VIDSTD_COUNT; ++n) {
        const vidstd_entry_t& e = vidStdEntry(n);
        for (const vidstd_timing_t& t : {e.coded, e.picture}) {
            EXPECT_LT(t.activeSamples, t.totalSamples) << n;
            // The interlaced flag serves as an index: it picks the second field's range, the one
            // that ends lowest, or the first range when there is no second field.
            EXPECT_LT(t.active[e.interlaced].last, t.totalLines) << n;
        }
        if (vidStdIsLink(n)) linked.push_back(n);
    }
    // The loop climbs through the standards, so the expected list has to stay in ascending order.
    EXPECT_EQ(linked, (std::vector<u32>{24, 25, 58, 59, 68, 69}));
}

// Where standards share a timing, one particular entry has to win, so the order of the table
// matters. The line count must match exactly, while the total may differ if ignore_total is set.
// SD is looked up with 1440 samples and its own line counts: 289 finds 625, although the active
// height is 288.
TEST(VideoStandards, AreFoundByTheirTiming) {
    const struct {
        u32 samples, total, lines, rate;
        bool ignore_total;
        u32 found;
    } cases[] = {
        {1920, 2640, 540, 50, false, VIDSTD_1080I50},   // before level B
        {1920, 2200, 1080, 60, false, VIDSTD_1080P60},  // before 2SI
        {1920, 2640, 1080, 25, false, VIDSTD_1080P25},
        {1920, 2640, 541, 50, false, VIDSTD_NONE},
        {1920, 2641, 540, 50, false, VIDSTD_NONE},
        {1920, 2641, 540, 50, true, VIDSTD_1080I50},
        {1440, 1728, 288, 50, false, VIDSTD_NONE},
        {1440, 1728, 289, 50, false, VIDSTD_625},
        {1440, 1716, 242, 60, false, VIDSTD_525},
        {1440, 1716, 243, 60, false, VIDSTD_NONE},
        {1280, 3960, 720, 25, false, 72},
    };
    for (const auto& c : cases)
        EXPECT_EQ(vidStdFindByTiming(c.samples, c.total, c.lines, c.rate, c.ignore_total), c.found)
            << &c - cases;
}

// Three tables tell the rate of a format: its name, its video standard and the label of its status code.
TEST(InputStandards, AgreeWithTheirRastersAndLabels) {
    // Takes the number after the first slash, so "1080p/23.98 (HD-SDI)" gives 23.98; a text
    // without one gives 0.
    const auto rate_in = [](const std::string& text) {
        const auto rates = tools::found(text, "/([0-9.]+)", 1);
        return rates.empty() ? 0.0 : std::stod(rates[0]);
    };
    ASSERT_EQ(inputStdCount(), 85u);
    // Formats 0 and 1, which the composite standards lead to, are left out.
    for (u32 n = 2; n < inputStdCount(); ++n) {
        SCOPED_TRACE(inputStdGetName(n));
        const u32 standard = inputStdGetVidStd(n);
        const double named = rate_in(inputStdGetName(n)),
                     label = rate_in(video_standard_text(inputStdGetCode(n)));
        // A segmented standard counts two segments per picture, so 48 is halved to 24 before it
        // meets the label. The tolerance lets 59.94 pass for 60.
        EXPECT_NEAR(label, vidStdGetRate(standard) / (vidStdIsSegmented(standard) ? 2 : 1), 0.1);
        EXPECT_TRUE(!named || named == label) << label;
        // The way back must end at the same format, so no two formats in this loop may share both
        // a standard and the fractional flag.
        EXPECT_EQ(inputStdOfVidStd(standard, label != int(label)), n);
    }
}

// A standard with a single format gives it for both flags; 255 means that there is none.
TEST(InputStandards, AnswerForEveryVideoStandard) {
    const std::tuple<u32, u32, u32> cases[] = {
        {VIDSTD_525, 2, 2},
        {VIDSTD_625, 3, 3},
        {VIDSTD_1080P24, 80, 81},
        {VIDSTD_525_COMPOSITE, 0, 0},
        {VIDSTD_625_COMPOSITE, 1, 1},
        {44, 255, 255},
        {47, 255, 255},
        {56, 255, 255},
        {73, 0, 0},
        {74, 255, 255},
        {VIDSTD_NONE, 255, 255},
    };
    for (const auto& [standard, whole, fractional] : cases) {
        EXPECT_EQ(inputStdOfVidStd(standard, false), whole) << standard;
        EXPECT_EQ(inputStdOfVidStd(standard, true), fractional) << standard;
    }
}

// Index 85, one past the last format, and u32(-1) both get the 525i answers, whereas 255 has a
// name and code of its own.
TEST(InputStandards, AnswerForEveryIndex) {
    const struct {
        u32 index;
        const char* name;
        u32 code, rate_class, height;
        bool hd;
    } cases[] = {
        {3, "625i/50 (SDI)", 6, 1, 288, false},
        {4, "1080i/59.94 (HD-SDI)", 7, 2, 540, true},
        {20, "1080p/50/B (HD-SDI)", 21, 5, 540, true},
        {21, "XGA/60 (graphics)", 32, 3, 768, true},
        {81, "1080p/23.98 (HD-SDI)", 23, 3, 1080, true},
        {84, "720p/25 (HD-SDI)", 87, 3, 720, true},
        {85, "525i/59.94 (NTSC)", 14, 0, 240, false},
        {255, "Unknown Format", 16, 0, 240, false},
        {u32(-1), "525i/59.94 (NTSC)", 14, 0, 240, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.index);
        u32 width, height;
        inputStdGetActiveSize(c.index, &width, &height);
        EXPECT_STREQ(inputStdGetName(c.index), c.name);
        EXPECT_EQ(inputStdGetCode(c.index), c.code);
        EXPECT_EQ(inputStdGetRateClass(c.index), c.rate_class);
        EXPECT_EQ(height, c.height);
        EXPECT_EQ(inputStdIsHdVideo(c.index), c.hd);
    }
}

}  // namespace
}  // namespace mv

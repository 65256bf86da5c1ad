#include <cmath>

#include "layout/drivers/audio_levels.h"
#include "layout/drivers/dolby_table.h"
#include "layout/objects/meters/level_bar.h"
#include "layout/objects/meters/sur_sound_obj.h"
#include "layout/objects/table_obj.h"
#include "libmv/protocols/wsr_data.h"
#include "tests/layout/drivers/driver_test.h"

namespace mv {
namespace {

// Level, peak, warning and error in percent.
using Percent = std::array<long, 4>;
Percent percent(const MeterValues& v) {
    return {std::lround(v.level * 100), std::lround(v.peak * 100), std::lround(v.warn * 100),
            std::lround(v.err * 100)};
}

// Channel n has the level n % and a peak 20 % above; the marks of pair n are at 60 + n and 80 + n %.
void sound(input_status_t& status) {
    const auto of = [](u32 percent) { return u16(percent * 65535 / 100); };
    for (u32 n = 0; n < 8; ++n)
        status.meters[n] = {
            0, of(80 + n), of(60 + n), {}, {of(2 * n), of(2 * n + 1)}, {of(2 * n + 20), of(2 * n + 21)}};
    status.phases[0] = {255, {65535, 65535}};  // where a ninth pair would be
}

TEST_F(DriverTest, BarsShowTheirChannelsOfTheInput) {
    run([] {
        DriverParams params = with_channels({3, 14, 16});
        params.levels[CRITICAL] = list_of({{TRIGGER_AUDIO, audioFaultIndex("tooloud")}, fault("vid_loss")});
        params.levels[MINOR] = list_of({{TRIGGER_AUDIO, 0}, {TRIGGER_AUDIO, 1}}, TRIGGER_AND);
        LevelBar* const bars = bound<LevelBar>(DRIVER_LVL_BAR_PLINK, params, window(1, 0));
        frame(sound);
        EXPECT_EQ(bars->getChannels(), 3u);
        EXPECT_EQ(text(bars->getChannel(1).name), "15");
        EXPECT_EQ(percent(bars->getChannel(0).values), (Percent{3, 23, 61, 81}));
        EXPECT_EQ(percent(bars->getChannel(1).values), (Percent{14, 34, 67, 87}));
        EXPECT_EQ(bars->getChannel(2).values, MeterValues{});

        const auto states = [=](std::vector<u32> faults) {
            frame_with_faults(faults);
            return std::vector{bars->getChannel(0).state, bars->getChannel(1).state,
                               bars->getChannel(2).state};
        };
        EXPECT_EQ(states({51, 35, 134, 136}), (std::vector<u32>{CRITICAL, MINOR, LevelBar::STATE_NONE}));
        EXPECT_EQ(states({50, 52, 167}), std::vector<u32>(3, LevelBar::STATE_NONE));

        params.hasLabels = true;
        params.labels[0] = {1, {'L'}};
        params.channelCount = 1;
        bind(bars, DRIVER_LVL_BAR_PLINK, params);
        EXPECT_EQ(bars->getChannels(), 1u);
        EXPECT_EQ(text(bars->getChannel(0).name), "L");
    });
}

TEST(AudioFaults, BelongToAChannelOrToItsPair) {
    const struct {
        u32 bit;
        const char* name;
        u32 channels;  // a bit for each
    } cases[] = {{39, "audioloss", 1 << 7},  {128, "audioloss", 1 << 8}, {41, "tooquiet", 1 << 1},
                 {143, "tooquiet", 1 << 15}, {51, "tooloud", 1 << 3},    {146, "tooloud", 1 << 10},
                 {57, "phaserev", 3 << 2},   {152, "phaserev", 3 << 8},  {63, "mono", 3 << 6},
                 {159, "mono", 3 << 14},     {64, "comprloss", 3},       {122, "comprloss", 3 << 10},
                 {171, "loudover", 1 << 7},  {172, "loudlow", 1},        {242, "loudover", 1 << 15},
                 {243, "loudlow", 1 << 8}};
    for (const auto& [bit, name, channels] : cases) {
        input_status_t status = {};
        status.faults.setBit(bit / 32, bit % 32, true);
        for (u32 channel = 0; channel < 24; ++channel)
            EXPECT_EQ(audioFaults(status, channel), (channels >> channel & 1) << audioFaultIndex(name))
                << bit << " on " << channel;
    }
}

TEST_F(DriverTest, BarsShowMonitoredLevelsInDecibels) {
    run([] {
        wsr_data.values[2 * 256 + 5] = {30, 0, 255};
        wsr_data.values[2 * 256 + 255] = {70, 60, 0};
        for (u32 source : {2, 8}) {
            DriverParams params = with_channels({5, 255, 256});
            params.index = source;
            const LevelBar* const bars = bound<LevelBar>(DRIVER_LVL_BAR_WSR, params);
            frame();
            for (u32 i = 0; i < 3; ++i) {
                const bool sounds = source == 2 && i == 0;
                EXPECT_EQ(bars->getChannel(i).values, (sounds ? MeterValues{0.5, 1} : MeterValues{})) << i;
                EXPECT_EQ(bars->getChannel(i).state, LevelBar::STATE_NONE);
            }
        }
    });
}

TEST_F(DriverTest, DemoBarsMoveByTheClockNotByThePasses) {
    run([] {
        DataDriverMgr::registerAll();  // the pattern begins here
        const LevelBar* const bars = bound<LevelBar>(DRIVER_LVL_BAR_DEMO, with_channels({9, 9, 9, 9, 9, 9}));
        EXPECT_EQ(text(bars->getChannel(5).name), "6");
        const auto levels_after = [=](u32 ms) {
            sleep_ms(ms);
            frame();
            std::vector<long> levels;
            for (u32 i = 0; i < 6; ++i) levels.push_back(percent(bars->getChannel(i).values)[0]);
            return levels;
        };
        EXPECT_EQ(levels_after(25), (std::vector<long>{0, 20, 40, 60, 80, 0}));
        EXPECT_EQ(levels_after(55), (std::vector<long>{4, 24, 44, 64, 84, 4}));
        EXPECT_EQ(percent(bars->getChannel(4).values)[1], 94);
        const std::vector<long> later = levels_after(280);
        EXPECT_EQ(later[0], 20);
        EXPECT_NEAR(later[4], 82, 2);  // it turned at 90, or one step later
    });
}

TEST_F(DriverTest, SurroundShowsChannelsOrADolbyStream) {
    run([] {
        SurSoundObj* const display = bound<SurSoundObj>(
            DRIVER_SUR_SOUND, with_channels({1, 0, 16, 3, 4, 5, 6, 15, 8, 9}), window(1, 0));
        frame(sound);
        EXPECT_EQ(percent(display->getChannelValues(0)), (Percent{1, 21, 60, 80}));
        EXPECT_EQ(display->getChannelValues(2), MeterValues{});
        EXPECT_EQ(percent(display->getChannelValues(7)), (Percent{15, 35, 67, 87}));

        DriverParams params;
        params.dataSrc = DATA_SRC_DOLBY2;
        bind(display, DRIVER_SUR_SOUND, params);
        const u32 seven_one = ssModeFromName("7.1");
        const auto stream = [=](input_status_t& status) {
            status.dolbyMeters[1] = {0, 204, 153, {}, {0, 0, 0, 0, 0, 51, 0, 102}, {0, 0, 0, 0, 0, 255}};
            status.dolbyProgramConfig[1] = seven_one;
        };
        frame(stream);
        EXPECT_EQ(display->getProgramConfig(), seven_one);
        EXPECT_EQ(percent(display->getChannelValues(5)), (Percent{20, 100, 60, 80}));
        EXPECT_EQ(percent(display->getChannelValues(7))[0], 40);

        bind(display, DRIVER_SUR_SOUND, {});
        EXPECT_EQ(display->getProgramConfig(), SurSoundObj::CONFIG_5_1);
    });
}

TEST_F(DriverTest, MetersAreSilentWithoutASource) {
    run([] {
        VideoDisplay* const video = window(1, 0);
        DriverParams params = with_channels({0, 1});
        params.win = 7;
        params.levels[CRITICAL] = list_of({{TRIGGER_AUDIO, audioFaultIndex("tooloud")}});
        LevelBar* const bars = bound<LevelBar>(DRIVER_LVL_BAR_PLINK, params, video);
        SurSoundObj* const surround = bound<SurSoundObj>(DRIVER_SUR_SOUND, params, video);
        const auto is_silent = [=] {
            return bars->getChannel(1).values == MeterValues{} &&
                   bars->getChannel(1).state == LevelBar::STATE_NONE &&
                   surround->getChannelValues(1) == MeterValues{};
        };
        frame([](input_status_t& status) {
            sound(status);
            status.faults.setBit(1, 17, true);
        });
        EXPECT_FALSE(is_silent());
        EXPECT_EQ(bars->getChannel(1).state, CRITICAL);
        video->setSource(VideoDisplay::NO_SOURCE, false);
        frame();
        EXPECT_TRUE(is_silent());

        video->setSource(0, false);
        frame(sound);
        EXPECT_FALSE(is_silent());
        add<LabelObj>(7, {});  // no window, and yet the one that they name
        DataDriverMgr::validateAll();
        frame(sound);
        EXPECT_TRUE(is_silent());
        EXPECT_EQ(text(bars->getChannel(1).name), "2");
    });
}

TEST_F(DriverTest, TheDolbyTableCollectsOneProgrammeAfterTheOther) {
    run([] {
        TableObj* const table = bound<TableObj>(DRIVER_DOLBY_METADATA);
        const auto row = [=](u32 n) {
            std::string cells;
            for (u32 column = 0; column < 5; ++column) cells += text(table->getCell(column, n)) + "|";
            return cells;
        };
        DolbyTable filler;
        const auto carry = [&](u8 programs, u8 number, u32 fields) {
            filler.fill(*table, fields, {programs, 0, {}, 0x80 | 19, 3, {u8((number - 1) << 3)}});
        };
        carry(0x12, 7, 0b1001);
        EXPECT_EQ(row(0), "Prog Conf|2+2||Frame Rate|25Hz|");
        EXPECT_EQ(row(2), "Program||7|||");
        EXPECT_TRUE(row(3).starts_with("Dial Norm||")) << row(3);
        carry(0x02, 6, 1);
        carry(0x22, 5, 1);
        carry(0xF2, 4, 1);
        EXPECT_EQ(row(2) + row(3),
                  "Program|6|7|||"
                  "|||||");
        carry(0, 0, 1);
        EXPECT_EQ(row(0) + row(2), "||||||||||");
        carry(0x02, 6, 1);
        EXPECT_EQ(row(2), "Program|6||||");
    });
}

}  // namespace
}  // namespace mv

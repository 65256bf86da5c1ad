// A running card, through its own interrupts and threads: what happens to a signal, and which faults follow.
#include <map>
#include <set>

#include "board/fpga/ancillary/input_contents.h"
#include "board/fpga/fpga.h"
#include "board/fpga/inputs/input_signal.h"
#include "lib/util/metadata/metadata_text.h"
#include "libvisin/pages/vid_pg_mgr.h"
#include "libvisin/visin_init.h"
#include "sw/cardinfo.h"
#include "sw/sdi/input_hardware.h"
#include "sw/sdi/input_table.h"
#include "sw/sdi/visin_counts.h"
#include "sw/sources/vidcfg.h"
#include "tests/support/started_card.h"
#include "tests/support/video/fault_log.h"
#include "zyk/clock.h"

namespace mv {
namespace {

constexpr auto LOSS = FAULT_VIDEO_LOSS, CHANGE = FAULT_VIDEO_TYPE_CHANGE, FROZEN = FAULT_VIDEO_FROZEN,
               BLACK = FAULT_VIDEO_BLACK;

// Callers count inputs from 0, the signal commands from 1.
void signal_of(u32 input, const std::string& words) {
    ASSERT_TRUE(board::input_signal_set(std::to_string(input + 1) + " " + words));
}

// Reads back what the code under test last put in an input's register, after mapping the input to
// its bank and index.
u64 written(u32 input, u32 reg) {
    const hw_reg r = hw_in_reg(input, reg);
    return board::fpga_registers(r.bank).written(r.index);
}

// The faults that a test answers for completely: the log is given these beside the expected
// events, so that an unexpected one among them can be noticed too.
std::vector<visin_fault_id_t> picture_and_sound() {
    std::vector<visin_fault_id_t> ids = {LOSS, CHANGE, FROZEN, BLACK};
    for (const fault_group& group : {FAULT_AUDIO_LOSS, FAULT_AUDIO_TOO_QUIET, FAULT_AUDIO_TOO_LOUD})
        for (u32 channel = 0; channel < group.size; ++channel) ids.push_back(group[channel]);
    for (u32 pair = 0; pair < FAULT_NON_PCM_CHANGE.size; ++pair) ids.push_back(FAULT_NON_PCM_CHANGE[pair]);
    return ids;
}

class Signals : public StartedCard {
  protected:
    // All inputs have 1080i50 with one channel, but for what `words` say of this one.
    void start_with(u32 input, const std::string& words, Body body) {
        // The order matters: the command for all inputs would overwrite the words for this one.
        // The faults of the starting signal settle before the body runs, so the tests see only
        // what they cause themselves.
        board::input_signal_set("all on 1080i50 moving audio=-26");
        signal_of(input, words);
        EXPECT_EQ(start([&] {
                      settle_faults();
                      body();
                  }),
                  board::End::FINISHED);
    }
};

// One signal's course as data. Times are in milliseconds from the start of the log, `before` is
// the signal during the start, and each step changes only what its words name. Faults that are not
// listed as expected should not change.
struct Story {
    struct Step {
        u32 time;
        const char* words;
    };
    const char* name;
    u32 product, input;
    const char* before;
    std::vector<Step> steps;
    u32 end;
    std::vector<FaultLog::Expected> expected;
    // Does nothing unless a story gives its own, so most of them leave it out and run with the
    // default waits and holds.
    void (*settings)(IFaultMgr&) = [](IFaultMgr&) {};
};
// GoogleTest uses this to show a story by its name instead of by its bytes.
void PrintTo(const Story& story, std::ostream* out) { *out << story.name; }

// clang-format off
const Story stories[] = {
    {"Flickers", 5, 18, "on", {{0, "off"}, {1000, "on"}, {2000, "off"}, {3000, "on"}, {4000, "off"},
                               {5000, "on"}, {6000, "off"}, {7000, "on"}}, 8000,
     {{LOSS, RISES, 0, 100}, {FAULT_AUDIO_LOSS[0], RISES, 0, 200}}},
    {"Frozen41Frames", 5, 0, "1080p59.94", {{0, "frozen"}, {682, "moving"}}, 1000, {}},
    {"Frozen43Frames", 5, 35, "1080p59.94", {{0, "frozen"}, {718, "moving"}}, 4000,
     {{FROZEN, RISES, 680, 715}, {FROZEN, FALLS, 3718, 3770}}},
    {"Frozen41InterlacedFrames", 10, 7, "on", {{0, "frozen"}, {1638, "moving"}}, 2000, {}},
    {"Frozen43InterlacedFrames", 10, 7, "on", {{0, "frozen"}, {1720, "moving"}}, 2000,
     {{FROZEN, RISES, 1640, 1695}}},
    {"Black", 5, 17, "720p50", {{0, "black"}}, 1000,
     {{BLACK, RISES, 820, 855}, {FROZEN, RISES, 820, 855}}},
    {"FrozenAndPulled", 5, 3, "720p50", {{0, "frozen"}, {500, "off"}}, 1500,
     {{LOSS, RISES, 500, 600}, {FAULT_AUDIO_LOSS[0], RISES, 500, 700}}},
    {"StandardTakenBack", 5, 20, "on", {{0, "720p50"}, {300, "1080i50"}}, 2000, {}},
    {"StandardChangedAgainWhileTheAlarmStands", 5, 20, "on", {{0, "720p50"}, {3000, "1080i50"}, {5900, "720p50"}},
     9500, {{CHANGE, RISES, 580, 660}, {CHANGE, FALLS, 8900, 9050}}},
    {"Levels", 10, 15, "audio=-26,-26,-26,-26",
     {{0, "audio=-70,0,-26"}, {500, "audio=-26,-26,-26,-26"}}, 4000,
     {{FAULT_AUDIO_TOO_QUIET[0], RISES, 0, 200}, {FAULT_AUDIO_TOO_QUIET[0], FALLS, 3500, 3700},
      {FAULT_AUDIO_TOO_LOUD[1], RISES, 0, 200}, {FAULT_AUDIO_TOO_LOUD[1], FALLS, 3500, 3700},
      {FAULT_AUDIO_LOSS[3], RISES, 0, 100}, {FAULT_AUDIO_LOSS[3], FALLS, 3500, 3600}}},
    {"LevelsOfUpperChannels", 5, 30, "audio=-9,-9,-9,-9,-9,-9,-9,-9,-9,-9,-9",
     {{0, "audio=-9,-9,-9,-9,-9,-9,-9,-9,0,-70"}}, 500,
     {{FAULT_AUDIO_TOO_LOUD[8], RISES, 0, 200}, {FAULT_AUDIO_TOO_QUIET[9], RISES, 0, 200},
      {FAULT_AUDIO_LOSS[10], RISES, 0, 100}}},
    {"TooLoudEndsWithTheVideo", 5, 9, "audio=0", {{0, "off"}}, 3500,
     {{LOSS, RISES, 0, 100}, {FAULT_AUDIO_LOSS[0], RISES, 0, 200},
      {FAULT_AUDIO_TOO_LOUD[0], FALLS, 3000, 3300}}},
    {"OtherWaitsAndHolds", 5, 25, "720p50", {{0, "frozen audio=none"}, {1000, "moving audio=-26"}}, 2500,
     {{FROZEN, RISES, 180, 215}, {FROZEN, FALLS, 1500, 1555},
      {FAULT_AUDIO_LOSS[0], RISES, 700, 800}, {FAULT_AUDIO_LOSS[0], FALLS, 2200, 2300}},
     [](IFaultMgr& faults) {
         // The wait for a frozen picture counts frames, the hold milliseconds: 10 frames of 720p50
         // are 200 ms, while the picture that moves again at 1000 ends the fault at 1500. By
         // default the wait is about 42 frames, which is why 41 frozen frames pass and 43 do not.
         faults.setWait(FROZEN, 10);
         faults.setHold(FROZEN, 500);
         // For sound both are milliseconds: the loss rises at 700 and, with sound back at 1000,
         // falls at 1000 + 1200 = 2200.
         faults.setWait(FAULT_AUDIO_LOSS[0], 700);
         faults.setHold(FAULT_AUDIO_LOSS[0], 1200);
     }},
};
// clang-format on

class Stories : public Signals, public testing::WithParamInterface<Story> {};

// The expected times follow from the waits and from a default hold of 3000 ms. In "Flickers" the
// signal is never back for longer than 1000 ms, so the loss rises once and stands to the end.
TEST_P(Stories, RaiseTheirFaultsInTime) {
    const Story& story = GetParam();
    card.product = story.product;
    start_with(story.input, story.before, [&] {
        // Must come before the first step, or the fault would already be timed with the old
        // values.
        story.settings(*visinit_get_fault_mgr(story.input));
        sleep_ms(50);  // a count of frames starts from the wait that the last frame saw
        FaultLog log;
        for (const Story::Step& step : story.steps) {
            // The log has to be read up to the step's time before the signal changes, which also
            // places the change at that time.
            log.watch_until(step.time);
            signal_of(story.input, step.words);
        }
        log.watch_until(story.end);
        log.expect(story.input, story.expected, picture_and_sound());
    });
}
INSTANTIATE_TEST_SUITE_P(, Stories, testing::ValuesIn(stories));

TEST_F(Signals, LossEndsThreeSecondsAfterTheReceiverHasFoundTheSignal) {
    constexpr u32 INPUT = 19;
    start_with(INPUT, "on", [] {
        FaultLog log;
        signal_of(INPUT, "off");
        log.watch_until(1000);
        EXPECT_FALSE(status_of(INPUT).videoPresent);
        EXPECT_EQ(status_of(INPUT).videoStandard, 16);
        signal_of(INPUT, "on");
        while (!status_of(INPUT).videoPresent && log.now() < 4000) log.watch_until(log.now() + 10);
        // The receiver needs a while to find the signal, so the falls are timed from the moment
        // the status shows it, not from the command.
        const u32 found = log.now();
        // Goes past 3100, the latest time allowed for the last fall.
        log.watch_until(found + 3200);
        log.expect(INPUT,
                   {{LOSS, RISES, 0, 100},
                    {FAULT_AUDIO_LOSS[0], RISES, 0, 200},
                    {LOSS, FALLS, found + 2990, found + 3080},
                    {FAULT_AUDIO_LOSS[0], FALLS, found + 2990, found + 3100}},
                   picture_and_sound());
    });
}

TEST_F(Signals, AnotherStandardIsReportedOnceAndProgrammed) {
    // The timeouts are written in clock cycles, 125 to the microsecond.
    constexpr u32 INPUT = 22, MAX_TIMEOUT = 3, CUTOFF_TIMEOUT = 6, ANC_TIMING = 0x21, CYCLES_PER_US = 125;
    start_with(INPUT, "on", [] {
        EXPECT_STREQ(video_standard_text(status_of(INPUT).videoStandard), "1080i/50");
        // 42000 us is the 40 ms of a 1080i50 frame and 5 % more; 720p50, with frames of 20 ms,
        // gets 21000 below.
        EXPECT_EQ(written(INPUT, MAX_TIMEOUT), 42000 * CYCLES_PER_US);
        EXPECT_EQ(written(INPUT, CUTOFF_TIMEOUT), 10500 * CYCLES_PER_US);
        // Set to the standard that comes next, so the mismatch that stands at first ends about
        // 3000 ms after the change, while the change itself raises its own fault.
        video_input(INPUT).setExpectedStandard(11);

        FaultLog log;
        signal_of(INPUT, "720p50");
        log.watch_until(4500);
        // The change is raised once and falls after its hold although the signal stays at 720p50,
        // since the new standard then counts as the usual one.
        log.expect(INPUT,
                   {{CHANGE, RISES, 580, 660},
                    {CHANGE, FALLS, 3600, 3720},
                    {FAULT_VIDEO_TYPE_MISMATCH, FALLS, 3000, 3120}},
                   picture_and_sound());
        EXPECT_STREQ(video_standard_text(status_of(INPUT).videoStandard), "720p/50");
        EXPECT_EQ(vidcfg_get_raster_standard(INPUT), VIDSTD_720P50);
        EXPECT_EQ(written(INPUT, MAX_TIMEOUT), 21000 * CYCLES_PER_US);
        EXPECT_EQ(written(INPUT, CUTOFF_TIMEOUT), 10500 * CYCLES_PER_US);

        // Two numbers share the register, the second from bit 9 upwards. Both depend on the rate,
        // so 59.94 Hz gives another pair for the same picture size.
        EXPECT_EQ(written(INPUT, ANC_TIMING), 4 | 11 << 9);
        signal_of(INPUT, "720p59.94");
        // Longer than the 660 ms that a change of standard may take to be noticed.
        sleep_ms(1000);
        EXPECT_EQ(written(INPUT, ANC_TIMING), 91 | 250 << 9);
    });
}

TEST_F(Signals, EachFieldTurnsThePageAndMovesTheWindowOfStandardDefinition) {
    constexpr u32 INPUT = 4, WINDOW = 0x13, LINES = 0xFFFFF;
    start_with(INPUT, "625i50", [] {
        std::set<u32> pages;
        for (u32 n = 0; n < 12; ++n) {
            // One field of 625i50, so each round meets the next field, and twelve rounds are
            // enough to see each page.
            sleep_ms(20);
            // The window is programmed ahead, so it belongs to the field opposite to the current
            // one.
            const u32 before = vidStdGetFieldStart(VIDSTD_625, video_input(INPUT).getField() ^ 1) - 1;
            // The first line is in the low ten bits, the last in the ten above. They are counted
            // from the line before the field starts, from 10 to 21 lines after it.
            EXPECT_EQ(written(INPUT, WINDOW) & LINES, (before + 21) << 10 | (before + 10));
            pages.insert(video_input(INPUT).getPageMgr().getCurWritePage());
        }
        // The write page must go round through all pages of the input, not just alternate between
        // two.
        EXPECT_EQ(pages.size(), VISIN_NUM_INPUT_PAGES_PER_VID);
        EXPECT_TRUE(video_input(INPUT + 1).isDecoderOff());
    });
}

TEST_F(Signals, AToneStandsAtItsLevelInThePacket) {
    start_with(33, "audio=-60,-60,-20", [] {
        const audio_meter_status_t meter = status_of(33).meters[1];
        // The third channel is the first of the second pair. The bar runs from -60 to 0 dB, so -20
        // stands at (60 - 20) / 60 = 2/3 of full scale. The fourth channel has no sound and stays
        // at 0.
        EXPECT_EQ(meter.barB[0], 65535 * 2 / 3);
        EXPECT_EQ(meter.barA[0], 65535 * 2 / 3);
        EXPECT_EQ(meter.barB[1], 0);
    });
}

// No signal is set here, so the expected faults belong to the signals a new card starts with. They
// are compared each second, so a fault that comes and goes is likely to be caught as well.
TEST_F(StartedCard, WatchesANewCardsSignalsForAMinute) {
    EXPECT_EQ(
        start([] {
            const auto standing = [](u32 input) {
                std::string ids;
                for (const auto id : {LOSS, CHANGE, FROZEN, BLACK})
                    if (video_input(input).getFaultState(id)) ids += std::to_string(id) + " ";
                return ids;
            };
            // Inputs that are expected to have faults, with the fault numbers in the form that
            // standing() makes; all other inputs must have none of the four.
            const std::map<u32, std::string> faulty = {{13, "9 "}, {14, "9 13 "}, {15, "2 "}};
            std::map<visin_fault_id_t, u32> rises;  // on the first input; seconds of uptime
            // Static, so that the hook can use it without a capture and it still exists when the
            // hook is called after the body has ended.
            static u32 turns[MAX_VID_INPUTS];       // of "ivisr_lp", which looks for coded sound in each
            board::on_register_write = [](const board::RuleRegisters& registers, u32 index, u64) {
                constexpr u32 BURST_CONTROL = 0x1D;
                // An index below the first input register wraps to a huge number and then fails
                // the test of `local`.
                const u32 r = index - board::FIRST_INPUT_REGISTER, local = r / board::INPUT_REGISTERS;
                // Compares addresses because another set of registers may carry the same number.
                if (&registers == &board::fpga_registers(registers.number) &&
                    local < cardinfo_inputs_per_bank() && r % board::INPUT_REGISTERS == BURST_CONTROL)
                    ++turns[registers.number * cardinfo_inputs_per_bank() + local];
            };
            for (u32 second = 0; second < 60; ++second) {
                std::ranges::fill(turns, 0);
                sleep_s(1);
                for (u32 input = 0; input < MAX_VID_INPUTS; ++input) {
                    ASSERT_EQ(standing(input), faulty.count(input) ? faulty.at(input) : "")
                        << input << " at " << second;
                    const board::InputSignal& signal = board::input_signal(input);
                    // One turn for each field; one less is allowed because the second need not
                    // begin on a field boundary.
                    ASSERT_GE(turns[input], signal.on ? signal.format->field_rate - 1 : 0) << input;
                }
                for (const auto id : {FAULT_CC_WAVEFORM_LOSS, FAULT_708_SERVICE_LOSS[15], FAULT_WSS_LOSS})
                    if (video_input(0).getFaultState(id)) rises.emplace(id, second);
            }
            EXPECT_FALSE(printed("false in")) << console();
            // Compared as differences, so the time that the start-up takes does not matter.
            EXPECT_NEAR(rises[FAULT_WSS_LOSS] - rises[FAULT_708_SERVICE_LOSS[15]], 30, 1);
            EXPECT_NEAR(rises[FAULT_708_SERVICE_LOSS[15]] - rises[FAULT_CC_WAVEFORM_LOSS], 14, 1.5);
            for (const u32 input : {0, 1, 16, 17}) {
                EXPECT_EQ(video_input(input).getFaultState(FAULT_VIDEO_TYPE_MISMATCH), input != 17);
                EXPECT_EQ(video_input(input).getFaultState(FAULT_MOTION), true);
            }
            EXPECT_FALSE(video_input(13).getFaultState(FAULT_MOTION));
            EXPECT_FALSE(video_input(15).getFaultState(FAULT_MOTION));
            EXPECT_STREQ(video_input(1).getStandardName(), "1080p/59.94 (HD-SDI)");
        }),
        board::End::FINISHED);
}

TEST_F(StartedCard, HasObjectsForItsOwnInputsOnly) {
    card.product = 10;
    start([] {
        const u32 inputs = visinit_num_video_inputs();
        // Makes sure that the card has fewer inputs than the tables have room for, so that asking
        // for number `inputs` below stays within them.
        ASSERT_LT(inputs, MAX_VID_INPUTS);
        EXPECT_EQ(status_of(inputs - 1).input, inputs - 1);
        EXPECT_TRUE(visinit_get_fault_mgr(inputs - 1)->isRegistered(LOSS));
        EXPECT_EQ(visin_input_table()->get(inputs), nullptr);
        EXPECT_EQ(visinit_get_fault_mgr(inputs), nullptr);
    });
}

}  // namespace
}  // namespace mv

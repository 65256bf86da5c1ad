// Every format that a signal can have, side by side on one wall.
#include "board/fpga/inputs/input_signal.h"
#include "tests/support/controlled_card.h"
#include "tests/support/video/fault_log.h"
#include "tests/support/video/shown_input.h"

namespace mv {
namespace {

// The signal is the name by which the board is told to send it, and name is what the card must
// report for it. A narrow format fills only the middle of its window.
struct Format {
    const char* signal;
    u32 type;  // as desiredVideoType
    const char* name;
    bool narrow = false;
};
// The row decides the input: row n is sent to input n, counted from 0, which is shown in window n
// + 1.
constexpr Format formats[] = {
    {"525i59.94", 2, "525i/59.94 (SDI)", true},
    {"625i50", 3, "625i/50 (SDI)", true},
    {"720p60", 7, "720p/60 (HD-SDI)"},
    {"720p59.94", 6, "720p/59.94 (HD-SDI)"},
    {"720p50", 11, "720p/50 (HD-SDI)"},
    {"720p30", 83, "720p/30 (HD-SDI)"},
    {"720p29.97", 82, "720p/29.97 (HD-SDI)"},
    {"720p25", 84, "720p/25 (HD-SDI)"},
    {"1080i60", 5, "1080i/60 (HD-SDI)"},
    {"1080i59.94", 4, "1080i/59.94 (HD-SDI)"},
    {"1080i50", 8, "1080i/50 (HD-SDI)"},
    {"1080sf24", 10, "1080p/24sF (HD-SDI)"},
    {"1080sf23.98", 9, "1080p/23.98sF (HD-SDI)"},
    {"1080p30", 12, "1080p/30 (HD-SDI)"},
    {"1080p29.97", 13, "1080p/29.97 (HD-SDI)"},
    {"1080p25", 14, "1080p/25 (HD-SDI)"},
    {"1080p24", 80, "1080p/24 (HD-SDI)"},
    {"1080p23.98", 81, "1080p/23.98 (HD-SDI)"},
    {"1080p60", 15, "1080p/60 (HD-SDI)"},
    {"1080p59.94", 16, "1080p/59.94 (HD-SDI)"},
    {"1080p50", 17, "1080p/50 (HD-SDI)"},
    {"1080p60b", 18, "1080p/60/B (HD-SDI)"},
    {"1080p59.94b", 19, "1080p/59.94/B (HD-SDI)"},
    {"1080p50b", 20, "1080p/50/B (HD-SDI)"},
};

// The ids come out in ascending order, so the lists of two inputs can be compared as they are.
std::vector<u32> alarms_of(u32 input) {
    std::vector<u32> standing;
    for (u32 id = 0; id < MAX_FAULTS; ++id)
        if (video_input(input).getFaultState(visin_fault_id_t(id))) standing.push_back(id);
    return standing;
}

TEST_F(ControlledCard, TreatsEveryFormatAlike) {
    // A format that the board can send but the table lacks, or the reverse, ends the test here.
    ASSERT_EQ(std::size(formats), board::signal_formats().size());
    constexpr u32 COLUMNS = 6;
    // Six columns of 192 make the wall 1152 wide, and 24 formats fill four rows of 108. A height
    // of 108 at 4:3 gives the narrow width of 144.
    constexpr s32 WIDTH = 192, HEIGHT = 108, NARROW = 144;
    std::string windows;
    // The common settings come first for all inputs, so that nothing but the format differs
    // between them; the loop then switches on only the inputs that have a row.
    board::input_signal_set("all off moving audio=-26,-26 captions=on teletext=on timecode=on afd=10");
    for (u32 n = 0; n < std::size(formats); ++n) {
        const std::string number = std::to_string(n + 1);
        board::input_signal_set(number + " on " + formats[n].signal);
        // Signals and layout sources count from 1, whereas the set and get commands below count
        // inputs from 0.
        windows += (n ? ",'" : "'") + number + "':{'type':'video','src':" + number +
                   ",'theme':{'bdr_width':0},'x':" + std::to_string(n % COLUMNS * WIDTH) +
                   ",'y':" + std::to_string(n / COLUMNS * HEIGHT) + ",'width':" + std::to_string(WIDTH) +
                   ",'height':" + std::to_string(HEIGHT) + "}";
    }
    start([&] {
        for (u32 n = 0; n < std::size(formats); ++n) {
            const std::string input = std::to_string(n);
            // The expected type is the one that is really sent, so a mismatch alarm would mean
            // that the card has mistaken the format.
            EXPECT_EQ(talk({"set", "desiredVideoType", input, std::to_string(formats[n].type)}), "");
            EXPECT_EQ(talk({"set", "aspectRatioControl", input, "1"}), "");
        }
        show(windows);
        sleep_ms(65'000);  // longer than any alarm waits
        // Input 0 is the measure: the alarms need not be absent, but must be the same for each
        // format.
        const std::vector<u32> alarms = alarms_of(0);
        const board::Picture picture = wall();
        for (u32 n = 0; n < std::size(formats); ++n) {
            const Format& format = formats[n];
            SCOPED_TRACE(format.signal);
            EXPECT_EQ(alarms_of(n), alarms);
            EXPECT_FALSE(video_input(n).getFaultState(FAULT_VIDEO_TYPE_MISMATCH));
            EXPECT_EQ(talk({"get", "videoResolution", std::to_string(n)}), std::string(format.name) + "\n");
            const s32 width = format.narrow ? NARROW : WIDTH;
            // Row 1 is narrow and in the second column: its picture begins at 192 + 24 = 216 and
            // is 144 wide.
            const Rect place = {s32(n % COLUMNS) * WIDTH + (WIDTH - width) / 2, s32(n / COLUMNS) * HEIGHT,
                                width, HEIGHT};
            EXPECT_TRUE(shows_input(picture, place, n));
        }
        // This input has no row in the table and has been off since the start; a missing signal
        // must not count as a wrong type.
        EXPECT_FALSE(video_input(35).getFaultState(FAULT_VIDEO_TYPE_MISMATCH)) << "it never had a signal";
    });
}

}  // namespace
}  // namespace mv

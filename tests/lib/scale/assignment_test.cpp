// How large the inputs' pages are made, and which scaler gets which stream.
#include <algorithm>

#include "board/fpga/rule_registers.h"
#include "lib/scale/uc_scaler.h"
#include "sw/sources/input_scaler.h"
#include "tests/lib/scale/scalers_test.h"

namespace mv {
namespace {

using Assignment = ScalersTest;
using Sides = std::pair<u32, u32>;

TEST_F(Assignment, AnInputIsShrunkToWhatItsWindowsNeed) {
    // Without windows a page is a quarter of the signal each way, as 1920 by 1080 gives 480 by
    // 270. Two windows get the larger of each side, but three get the mean: (640 + 640 + 1920) / 3
    // = 1066. Crops count in ten-thousandths, so half the width and a quarter of the height turn
    // 480 by 270 into 960 by 1080. A crop without width, or starting beyond 10000, is ignored as a
    // whole. The 720p signal limits its page but not its hint, and blur shrinks only the page.
    const struct {
        const char* signal;
        std::vector<Request> windows;
        Sides page, hint;
        bool blur = false;
    } cases[] = {
        {"1080p50", {}, {480, 270}, {480, 270}},
        {"625i50", {}, {180, 144}, {480, 270}},
        {"1080i50", {{.width = 960, .height = 540}}, {960, 540}, {960, 540}},
        {"720p50", {{.width = 2048, .height = 1200}}, {1280, 720}, {1920, 1080}},
        {"1080p50",
         {{.width = 960, .height = 600}, {.width = 1920, .height = 300}},
         {1920, 600},
         {1920, 600}},
        {"1080p50",
         {{.width = 640}, {.width = 640, .height = 271}, {.width = 1920}},
         {1066, 270},
         {1066, 270}},
        {"1080p50", {{.crop = {0, 0, 5000, 2500}}}, {960, 1080}, {960, 1080}},
        {"1080p50", {{.width = 600, .crop = {0, 0, 0, 5000}}}, {600, 270}, {600, 270}},
        {"1080p50", {{.width = 600, .crop = {12000, 0, 500, 500}}}, {600, 270}, {600, 270}},
        {"1080i50", {{.width = 960, .height = 540}}, {32, 32}, {960, 540}, true},
    };
    std::string signals;
    // Signals are numbered from 1 here, while the functions below count inputs from 0.
    for (const auto& c : cases) signals += std::to_string(&c - cases + 1) + " on " + c.signal + "\n";
    start_with(signals, [&](ScaledWindows& wall) {
        for (u32 input = 0; input < std::size(cases); ++input) {
            input_blur_set(input, cases[input].blur);
            for (Request request : cases[input].windows) {
                request.input = input;
                wall.open(request);
            }
        }
        wall.frames(SETTLE);
        for (u32 input = 0; input < std::size(cases); ++input) {
            EXPECT_EQ(Sides(input_scaled_length(input, 5), input_scaled_lines(input, 5)), cases[input].page)
                << input;
            EXPECT_EQ(Sides(input_width_hint(input, 5), input_height_hint(input, 5)), cases[input].hint)
                << input;
        }
        // There is no such input: the call must do nothing and print nothing.
        input_blur_set(36, true);
        EXPECT_FALSE(input_blur_get(36));
        EXPECT_EQ(lines(), "");
    });
}

TEST_F(Assignment, TheHeaviestGoFirstAndScalersTakeTurns) {
    start_with("", [](ScaledWindows& wall) {
        wall.open({.input = 0, .width = 100, .height = 100});  // reads 480 by 270
        wall.open({.input = 1, .width = 100, .height = 100});
        for (u32 input = 2; input < 7; ++input) wall.open({.input = input, .width = 1920, .height = 1080});
        wall.frames(SETTLE);

        // The full-size streams 2 to 6 are placed before the small ones. Streams 0 and 2 share
        // mask 1 and are told apart by their ids, 1 and 0. Stream 6 finds no room and gets mask 0,
        // yet the lighter streams 0 and 1 are still placed after it.
        const u32 masks[] = {1, 2, 1, 2, 4, 8, 0}, pipelines[] = {1, 1, 0, 0, 0, 0};
        for (u32 lsid = 0; lsid < 7; ++lsid)
            EXPECT_EQ(uc_scaler_get_lsid_scaler_mask(lsid), masks[lsid]) << lsid;
        for (u32 lsid = 0; lsid < 6; ++lsid) EXPECT_EQ(uc_scaler_get_lsid_id(lsid), pipelines[lsid]) << lsid;
        EXPECT_EQ(uc_scaler_get_scaler_stream(1), 2u);
        // A scaler starts with 3'133'333, as the unused scaler 4 shows. A page of 1920 by 1080
        // takes 2'073'600 and leaves 1'059'733, from which a small page of 480 by 270 is taken as
        // well.
        EXPECT_EQ(uc_scaler_get_scaler_bw(1), 1'059'733u - 480 * 270);
        EXPECT_EQ(uc_scaler_get_scaler_bw(4), 3'133'333u);

        const std::string report =
            "uc_scaler_assign: stream 6 failed to be assigned!\n\tLSID 6 x 1920 y 1080 w 2073600\n";
        // The failure lasts through these frames but must be reported once.
        wall.frames(300);
        EXPECT_EQ(lines(), report);
        // Closing a large window makes room for stream 6. Being placed also renews its report, so
        // the same text appears when the window opened below pushes it out again.
        wall.close(*std::next(wall.all().begin(), 2));
        wall.frames(SETTLE);
        EXPECT_NE(uc_scaler_get_lsid_scaler_mask(6), 0u);
        clear_console();
        wall.open({.input = 2, .width = 1920, .height = 1080});
        wall.frames(SETTLE);
        EXPECT_EQ(lines(), report) << "it had been placed again";
    });
}

// Gathers the indices of the registers that are written in a bank's scaler slots.
std::vector<u32> slot_writes;
// The slots' registers run from 0x18000 to 0x1FFFF, whose indices all give 3 when shifted by 15.
void note_slot_write(const board::RuleRegisters&, u32 index, u64) {
    if (index >> 15 == 3) slot_writes.push_back(index);
}
// The hook is in place for a single frame, so writes made between two calls are not gathered.
std::vector<u32> writes_of_a_frame(ScaledWindows& wall) {
    slot_writes.clear();
    board::on_register_write = note_slot_write;
    wall.frames(1);
    board::on_register_write = nullptr;
    return slot_writes;
}

TEST_F(Assignment, AFrameWithoutChangesWritesLittleAndOneBankHasNoMultiplexer) {
    card.product = 10;
    start_with("", [](ScaledWindows& wall) {
        wall.open({});
        const std::vector<u32> first = writes_of_a_frame(wall);
        // Six slots of 1 << 11 registers end at 0x1B000, and a card with one bank must not write
        // beyond them. This first frame sets the new window up; the next one shows what remains
        // when nothing changes.
        EXPECT_LT(*std::ranges::max_element(first), 0x18000u + (6 << 11));
        // Both addresses, the OSD's switch, the list, its length and the kick; then the idle scalers'
        // lengths.
        EXPECT_EQ(writes_of_a_frame(wall),
                  (std::vector<u32>{0x1802B, 0x1802A, 0x18029, 0x18031, 0x18004, 0x18005, 0x18804, 0x19004,
                                    0x19804, 0x1A004, 0x1A804}));
    });
}

TEST_F(Assignment, AStreamWaitsInSilenceForItsInputsFirstPage) {
    start_with("", [](ScaledWindows& wall) {
        const u32 lsid = wall.open({}).lsid;
        // Clearing the counters makes the input look as if it had no finished page yet. The direct
        // call then assigns the streams before another frame can pass.
        input_counters_clear();
        uc_scaler_assign(0);
        EXPECT_EQ(uc_scaler_lsid_current_entry(lsid), UC_SCALER_NO_PAGE);
        wall.frames(60);
        EXPECT_LT(uc_scaler_lsid_current_entry(lsid), 2u);
        EXPECT_EQ(lines(), "");
    });
}

}  // namespace
}  // namespace mv

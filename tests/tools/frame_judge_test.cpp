// Some seconds for each product. For longer, and with other seeds:
//     SEED=7 SECONDS=60 ./test tools -R LeftAlone
#include "tools/soak/frame_judge.h"

#include <cstdlib>

#include "board/fpga/outputs/output_picture.h"
#include "sw/cardinfo.h"
#include "tests/support/controlled_card.h"
#include "tools/side_by_side.h"
#include "tools/soak/dice.h"
#include "tools/soak/documents.h"
#include "tools/soak/hold_ups.h"

namespace mv {
namespace {

using tools::Members;

// A value that is no number counts as 0, as atoi has it.
unsigned from_environment(const char* name, unsigned usual) {
    const char* const value = std::getenv(name);
    return value ? unsigned(std::atoi(value)) : usual;
}

// Random changes on all outputs around windows that stay as they are.
class Operator {
  public:
    Operator(tools::Peer& peer, uint64_t seed) : _peer(peer), _dice(seed) {}

    // The output's edge cuts the last ones, and the input's name in their captions.
    void open_still_windows() {
        for (const int output : {1, 2})
            for (const int n : {0, 1, 2})
                open(output, STILL + n, {200 + 460 * n, 240, 320, 180}, output + 2 * n);
    }
    // One random request. Window numbers stay below 10, so the still ones, from 50 on, are never
    // addressed. Whole layouts go only to outputs above 2, since on the first two they would
    // replace the still windows. A refused request ends the act and counts for nothing.
    void act() try {
        const int output = _dice.between(1, _outputs), window = _dice.between(1, output > 2 ? 9 : 4);
        if (output > 2 && _dice.one_in(4))  // often the one that is there: then nothing may flicker
            return void(
                tools::talk(_peer, {"layout", std::to_string(output), _dice.of({"2x2", "3x3", "3x3"})}));
        switch (_dice.below(4)) {
            case 0:
                return ask("delete.output.layout.window", on(output, window));
            case 1:
                return ask("set.output.layout.window.input",
                           on(output, window).number("input_id", any_input()));
            case 2:
                return ask("set.output.layout.window",
                           on(output, window).raw("window", video(any_place(), any_input())));
            case 3:
                return open(output, window, any_place(), any_input());
        }
    } catch (const tools::RpcError&) {  // there is no such window, or already one
    }

  private:
    static constexpr int STILL = 50;

    static Members on(int output, int window) {
        return Members().number("output_id", output).number("window_id", window);
    }
    std::string video(const Rect& r, int input) {
        Members window;
        window.text("type", "video")
            .number("x", r.x)
            .number("y", r.y)
            .number("width", r.w)
            .number("height", r.h);
        return window.number("src", input).raw("props", R"({"show_captions":true})").json();
    }
    void open(int output, int window, const Rect& place, int input) {
        ask("create.output.layout.window", on(output, window).raw("window", video(place, input)));
    }
    void ask(const std::string& method, const Members& params) {
        tools::rpc_result(_peer, method, params.json());
    }
    // Half of the time one of the first four, which the still windows show too: the same input is
    // then often opened, closed or scaled elsewhere while it has to stay as it is there.
    int any_input() { return _dice.between(1, _dice.one_in(2) ? 4 : int(cardinfo_num_video_inputs())); }
    // Above or below the windows that stay.
    Rect any_place() {
        const int width = 4 * _dice.between(10, 100), height = _dice.between(30, 220);
        return {_dice.between(0, 1280 - width) & ~3, _dice.of({0, 440}) + _dice.between(0, 220 - height),
                width, height};
    }

    tools::Peer& _peer;
    tools::Dice _dice;
    const int _outputs = int(cardinfo_num_video_outputs());
};

class Frames : public ControlledCard, public testing::WithParamInterface<unsigned> {
  protected:
    // Lets the operator work for the given seconds while a judge watches the outputs beside the
    // firmware. Product and input signals have to be set before the start.
    void judge_changes(bool hold_threads_up) {
        const uint64_t seed = from_environment("SEED", 1);
        const unsigned seconds = from_environment("SECONDS", 4);
        // 100 s for the usual 4 seconds.
        const unsigned patience = 60 + 10 * seconds;
        alarm(patience);
        card.product = GetParam();
        board::input_signal_set("all on moving captions=on");
        start([&] {
            alarm(patience);
            // Static, like the findings, because the functions handed over below capture nothing.
            static tools::FrameJudge judge;
            static tools::HoldUps hold_ups(seed);
            judge.forgives_new_streams = hold_threads_up;
            if (hold_threads_up)
                board::cpu_on_branch([](uint32_t left) { return hold_ups.at_branch(left); });
            static std::vector<std::string> findings;
            new tools::SideBySide([] {
                judge.watch([](const tools::Findings& wrong) {
                    const std::string time = std::to_string(board::clock_now / board::TICKS_PER_MS) + " ms: ";
                    for (const std::string& finding : wrong) findings.push_back(time + finding);
                });
            });
            // This command counts inputs from 0, while the operator's requests count them from 1.
            for (u32 input = 0; input < cardinfo_num_video_inputs(); ++input)
                talk({"set", "captionDecodeService", std::to_string(input), "1"});
            Operator operator_(peer(), seed);
            operator_.open_still_windows();
            // The still windows get a second to appear before the changes begin.
            sleep_ms(1000);
            for (const u64 end = uptime_ms() + 1000 * seconds; uptime_ms() < end;) {
                operator_.act();
                // Pauses of 0 to 59 ms come from dice of their own, so what the operator draws
                // depends on the seed alone.
                sleep_ms(tools::Dice(uptime_ms()).below(60));
            }
            // More than 800 in the usual 4 seconds. Without this, a judge that saw nothing would
            // pass for one that found nothing wrong.
            EXPECT_GT(judge.judged, 4 * 50 * seconds);
            EXPECT_EQ(findings.size(), 0u);
            // The line above gives their number; the first 30 are enough to read.
            for (size_t n = 0; n < std::min<size_t>(findings.size(), 30); ++n) ADD_FAILURE() << findings[n];
            EXPECT_FALSE(printed("failed to be assigned"));
        });
    }
};

TEST_P(Frames, ShowWindowsThatAreLeftAloneAsTheyAre) { judge_changes(false); }
TEST_P(Frames, ShowWindowsThatAreLeftAloneAlsoWhileThreadsAreHeldUp) { judge_changes(true); }
INSTANTIATE_TEST_SUITE_P(Product, Frames, testing::Values(5, 8, 10));

}  // namespace
}  // namespace mv

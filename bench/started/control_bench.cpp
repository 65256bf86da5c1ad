// From what the other core sends to the picture that shows it, in card time. The aims are three passes of the
// renderer for the 4 x 4 layout, 60 ms, which the host's time should stay below too, and two for a tally.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>

#include "board/fpga/outputs/output_picture.h"
#include "board/processor/clock.h"
#include "layout/layout_mgr.h"
#include "tools/talk.h"
#include "zyk/clock.h"

namespace mv {
namespace {

void layout_from_the_other_core(benchmark::State& state) {
    tools::Peer peer(board::core_link(), [] { sleep_ms(1); });
    u64 ticks = 0;
    for (auto _ : state) {
        state.PauseTiming();
        LayoutMgr::clearDisplay(0);
        sleep_ms(203);
        const auto last_row = [] {  // a line through its windows
            const board::Picture picture = board::output_picture(0);
            std::array<board::Rgb, 1280> line;
            for (unsigned x = 0; x < line.size(); ++x) line[x] = picture.at(x, 650);
            return line;
        };
        const auto empty = last_row();
        const u64 start = board::clock_now;
        state.ResumeTiming();
        tools::talk(peer, {"layout", "1", "4x4"});
        for (bool shown = false; !shown;) {
            sleep_ms(2);
            state.PauseTiming();
            shown = last_row() != empty;
            state.ResumeTiming();
        }
        ticks += board::clock_now - start;
    }
    state.counters["card_ms"] = double(ticks) / board::TICKS_PER_MS / double(state.iterations());
    LayoutMgr::clearDisplay(0);
}
BENCHMARK(layout_from_the_other_core)->Unit(benchmark::kMillisecond)->Iterations(10);

// Counted from before the message is sent, and at every phase of the renderer.
void tally_from_the_other_core(benchmark::State& state) {
    tools::Peer peer(board::core_link(), [] { sleep_ms(1); });
    tools::talk(peer, {"layout", "1", "2x2"});
    const auto is_lit = [] {
        const auto pixels = board::output_picture(0).pixels;
        return std::ranges::count(pixels, board::Rgb{0xFF, 0x20, 0x28}) > 300;
    };
    u64 ticks = 0, longest = 0;
    for (u32 phase = 0; auto _ : state) {
        tools::talk(peer, {"tally", "1", "off"});
        sleep_ms(200 + phase++);
        if (is_lit()) state.SkipWithError("the tally stays on");
        const u64 start = board::clock_now;
        tools::talk(peer, {"tally", "1", "red"});
        while (!is_lit()) sleep_ms(1);
        ticks += board::clock_now - start;
        longest = std::max(longest, board::clock_now - start);
    }
    state.counters["card_ms"] = double(ticks) / board::TICKS_PER_MS / double(state.iterations());
    state.counters["longest_card_ms"] = double(longest) / board::TICKS_PER_MS;
    LayoutMgr::clearDisplay(0);
}
BENCHMARK(tally_from_the_other_core)->Unit(benchmark::kMillisecond)->Iterations(20);

}  // namespace
}  // namespace mv

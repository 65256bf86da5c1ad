// From sending the 4 x 4 layout to the picture that shows it. The aim is three passes of the renderer, 60 ms
// of card time, and the host's time should stay below that too.
#include <benchmark/benchmark.h>

#include <array>

#include "board/fpga/output_picture.h"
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

}  // namespace
}  // namespace mv

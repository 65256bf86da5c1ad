// The 4 x 4 layout. A pass in which all bars move aims at a tenth of the renderer's 20 ms, and loading it at
// less than those 20 ms.
#include <benchmark/benchmark.h>

#include "board/fpga/inputs/input_signal.h"
#include "layout/layout_mgr.h"
#include "layout/objects/meters/level_bar.h"
#include "layout/renderer.h"
#include "tests/support/host.h"
#include "zyk/clock.h"

namespace mv {
namespace {

// The file is read at the first call only. Later calls cost setLayout alone, whose result is
// negative on an error.
int load_4x4() {
    static const std::string text = host("cat " + source_path("tools/new-card/archive/layout_4x4.json"));
    return LayoutMgr::setLayout(0, text.data(), text.size(), SCALE_FIT, nullptr, 0);
}

void layout_load(benchmark::State& state) {
    // Reads the file before the timing starts.
    load_4x4();
    for (auto _ : state)
        if (load_4x4() < 0) state.SkipWithError("the layout has an error");
    LayoutMgr::clearDisplay(0);
}
BENCHMARK(layout_load)->Unit(benchmark::kMillisecond);

void layout_pass_with_moving_bars(benchmark::State& state) {
    // With the renderer paused, the passes are those called here. The 50 ms let one that is under
    // way come to its end.
    setRenderPaused(true);
    sleep_ms(50);
    load_4x4();
    framePass();
    // A reference, so it shows the new level after each pass, but only while this layout stays
    // loaded.
    const MeterMarks& last = objectAs<LevelBar>(LayoutMgr::findObject(0, 1604))->getChannel(0).marks;
    for (bool loud = true; auto _ : state) {
        state.PauseTiming();
        // The flip comes first: the first pass gets -24,-20, the second -10,-14, so the level
        // differs each time.
        board::input_signal_set((loud = !loud) ? "all audio=-10,-14" : "all audio=-24,-20");
        sleep_ms(100);
        const s32 before = last.level;
        state.ResumeTiming();
        framePass();
        if (last.level == before) state.SkipWithError("a bar stands still");
    }
    LayoutMgr::clearDisplay(0);
    setRenderPaused(false);
}
BENCHMARK(layout_pass_with_moving_bars)->Unit(benchmark::kMillisecond)->Iterations(100);

}  // namespace
}  // namespace mv

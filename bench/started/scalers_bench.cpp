// An output frame of the whole card with a stream in each of its 72 pipelines, the virtual card's share
// included. The frame lasts 16.7 ms; the aims are a tenth of that without changes, and half when all change.
#include <benchmark/benchmark.h>

#include "tests/support/video/scaled_windows.h"

namespace mv {
namespace {

ScaledWindows::Request request_of(u32 n, s32 wider) {
    return {.display = n % 4, .input = n / 2, .width = 480 + wider, .height = 270};
}

void frame_with_72_streams(benchmark::State& state, bool all_change) {
    ScaledWindows wall;
    for (u32 n = 0; n < 72; ++n) wall.open(request_of(n, 0));
    wall.frames(30);
    s32 wider = 0;
    for (auto _ : state) {
        if (all_change) {
            wider = (wider + 4) % 64;
            for (u32 n = 0; auto& window : wall.all()) wall.move(window, request_of(n++, wider));
        }
        wall.frames(1);
    }
    // A change of size deals the pipelines out anew in up to three frames. In each of them a window may show
    // the stream that has taken its old pipeline.
    wall.frames(5);
    for (const auto& window : wall.all()) {
        if (wall.source(window).input != window.input) state.SkipWithError("a window lacks its picture");
    }
    while (!wall.all().empty()) wall.close(wall.all().front());
}
BENCHMARK_CAPTURE(frame_with_72_streams, without_changes, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(frame_with_72_streams, all_change, true)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace mv

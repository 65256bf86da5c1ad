// The readers run at the renderer's priority. The aim for each of these is one frame of the card, 16 ms.
#include <benchmark/benchmark.h>

#include "libmv/protocols/readers/umd_readers.h"

namespace mv {
namespace {

void tsl50_broadcast_to_all_displays(benchmark::State& state) {
    static constexpr u8 PACKET[] = "\x1A\0\0\0\0\0\xFF\xFF\x15\0\x10\0STUDIO 1 ON AIR ";
    Tsl5Reader reader;
    for (auto _ : state) umd_tsl5_process(&reader, sizeof PACKET - 1, PACKET);
    if (umd_get_tally(UMD_IDS - 1, 0) != 2) state.SkipWithError("it has not arrived");
}
BENCHMARK(tsl50_broadcast_to_all_displays)->Unit(benchmark::kMillisecond);

void thousand_tsl31_messages(benchmark::State& state) {
    u8 message[] = "\x80\x02STUDIO 1 ON AIR ";
    TslReader reader;
    umd_binary_init(&reader, UMD_PROTOCOL_TSL31, 0);
    for (auto _ : state)
        for (int i = 0; i < 1000; ++i, ++message[0]) umd_binary_dispatch(&reader, TSL31_BYTES, message);
    if (umd_get_tally(255, 0) != 1 || umd_get_tally(255, 1) != 2)
        state.SkipWithError("they have not arrived");
}
BENCHMARK(thousand_tsl31_messages)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace mv

// What the whole running card costs the host while it watches 36 live inputs: 50 ms for a second of its time
// are 5 % of a core. It is a program of its own, run for a shorter and a longer time to leave its start out.
#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "bench/children.h"
#include "board/host/card_folder.h"
#include "tests/support/host.h"

namespace mv {
namespace {

double cost_of(const std::string& folder, int seconds) {
    const double before = children_seconds();
    host(build_path("card") + " --fast --card " + folder + " --seconds " + std::to_string(seconds) +
         "; [ $? = 1 ]");  // its time was up
    return children_seconds() - before;
}

void second_of_a_card_with_36_inputs(benchmark::State& state, const char* signals) {
    constexpr int START = 20, MEASURED = 60;
    const std::string folder = new_folder();
    board::card_folder_make(folder);
    std::ofstream(folder + "/inputs") << signals << "\n";
    for (auto _ : state)
        state.SetIterationTime((cost_of(folder, START + MEASURED) - cost_of(folder, START)) / MEASURED);
    std::filesystem::remove_all(folder);
}
BENCHMARK_CAPTURE(second_of_a_card_with_36_inputs, progressive,
                  "all on 1080p59.94 moving audio=-26,-26,-26,-26")
    ->UseManualTime()
    ->Iterations(3)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(second_of_a_card_with_36_inputs, with_captions_and_time_code,
                  "all on 1080p59.94 moving audio=-26,-26,-26,-26 captions=on timecode=on")
    ->UseManualTime()
    ->Iterations(3)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace mv

// The boot loader. What it adds to a --fast start is the difference between the two programs' starts, taken
// behind the pools, which `card` alone has to make itself. "core" is the share of a host core at the prompt.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "bench/children.h"
#include "board/host/card_folder.h"
#include "tests/support/host.h"

namespace mv {
namespace {

struct NewCard {
    NewCard() { board::card_folder_make(folder); }
    ~NewCard() { std::filesystem::remove_all(folder); }
    double cost_of(const char* program, const std::string& options) const {
        const double before = children_seconds();
        host(build_path(program) + " --bare --card " + folder + " " + options);
        return children_seconds() - before;
    }
    const std::string folder = new_folder();
};

void fast_start(benchmark::State& state, const char* program) {
    const NewCard card;
    for (auto _ : state) card.cost_of(program, "--fast --stop-at ' Date: '");
}
BENCHMARK_CAPTURE(fast_start, card, "card")->UseRealTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(fast_start, loader, "loader")->UseRealTime()->Iterations(5)->Unit(benchmark::kMillisecond);

void loader_at_its_prompt(benchmark::State& state) {
    constexpr int START = 1, MEASURED = 5;
    const NewCard card;
    auto waiting = [&](int seconds) {
        return card.cost_of("loader", "--prompt --seconds " + std::to_string(seconds) + "; [ $? = 1 ]");
    };
    for (auto _ : state) state.counters["core"] = (waiting(START + MEASURED) - waiting(START)) / MEASURED;
}
BENCHMARK(loader_at_its_prompt)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
}  // namespace mv

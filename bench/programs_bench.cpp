// The loader and the runtime as ./run starts them, on a new card: 36 inputs and, unless it is bare, four
// walls. "core" is the share of a host core, taken as what a longer run costs more than a shorter one.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <chrono>
#include <filesystem>
#include <fstream>

#include "board/host/card_folder.h"
#include "tests/support/host.h"

namespace mv {
namespace {

// The processor time of the programs that have ended.
double children_seconds() {
    rusage used;
    getrusage(RUSAGE_CHILDREN, &used);
    return double(used.ru_utime.tv_sec + used.ru_stime.tv_sec) +
           double(used.ru_utime.tv_usec + used.ru_stime.tv_usec) / 1e6;
}

struct NewCard {
    NewCard() { board::card_folder_make(folder); }
    ~NewCard() { std::filesystem::remove_all(folder); }
    std::string command(const char* program, const std::string& options) const {
        return build_path(program) + " --card " + folder + " " + options;
    }
    double cost_of(const char* program, int card_seconds, const std::string& options) const {
        const double before = children_seconds();
        host(command(program, options + " --seconds " + std::to_string(card_seconds) + "; [ $? = 1 ]"));
        return children_seconds() - before;
    }
    double cost_of_a_second(const char* program, int from, int to, const std::string& options) const {
        return (cost_of(program, to, options) - cost_of(program, from, options)) / (to - from);
    }
    std::string start_fast() const {  // returns its process id
        return host(command("loader", "--fast >/dev/null 2>&1 </dev/null & printf $!"));
    }
    const std::string folder = new_folder();
};

// What the loader adds is the difference between the two, taken behind the pools, which `card` has to make
// itself.
void fast_start(benchmark::State& state, const char* program) {
    const NewCard card;
    for (auto _ : state) host(card.command(program, "--bare --fast --stop-at ' Date: '"));
}
BENCHMARK_CAPTURE(fast_start, card, "card")->UseRealTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(fast_start, loader, "loader")->UseRealTime()->Iterations(5)->Unit(benchmark::kMillisecond);

// Until ./look has brought the first picture with the wall that is sent last, and its red tally.
void fast_start_to_four_walls(benchmark::State& state) {
    const NewCard card;
    const std::string picture = card.folder + "/wall.png";
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        const std::string process = card.start_fast();
        std::chrono::duration<double> taken;
        for (int no_wall = 1; no_wall;) {
            host(build_path("look") + " " + card.folder + " 4 " + picture, "", &no_wall);
            taken = std::chrono::steady_clock::now() - start;
            if (!no_wall)
                host("pngtopnm " + picture + " | ppmhist | grep -E '^ *255 +32 +40\\b'", "", &no_wall);
            if (taken.count() > 30) {
                no_wall = 0;
                state.SkipWithError("there is no wall");
            }
        }
        state.SetIterationTime(taken.count());
        host("kill " + process + "; sleep 0.2");
    }
}
BENCHMARK(fast_start_to_four_walls)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

void loader_at_its_prompt(benchmark::State& state) {
    const NewCard card;
    for (auto _ : state) state.counters["core"] = card.cost_of_a_second("loader", 1, 31, "--prompt");
}
BENCHMARK(loader_at_its_prompt)->Iterations(1)->Unit(benchmark::kSecond);

void four_walls_paced(benchmark::State& state) {
    const NewCard card;
    for (auto _ : state) state.counters["core"] = card.cost_of_a_second("loader", 15, 35, "");
}
BENCHMARK(four_walls_paced)->Iterations(1)->Unit(benchmark::kSecond);

void four_walls_fast(benchmark::State& state) {
    const NewCard card;
    for (auto _ : state)
        state.counters["times_the_card"] = 1 / card.cost_of_a_second("loader", 20, 200, "--fast");
    const std::string process = card.start_fast();
    const std::string peak =
        host("sleep 5; awk '/VmHWM/ {print $2}' /proc/" + process + "/status; kill " + process);
    state.counters["resident_MB"] = std::stod(peak) / 1024;
}
BENCHMARK(four_walls_fast)->Iterations(1)->Unit(benchmark::kSecond);

// 50 ms are 5 % of a core.
void second_of_a_card_with_36_inputs(benchmark::State& state, const char* signals) {
    const NewCard card;
    std::ofstream(card.folder + "/inputs") << signals << "\n";
    for (auto _ : state) state.SetIterationTime(card.cost_of_a_second("card", 20, 80, "--fast"));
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

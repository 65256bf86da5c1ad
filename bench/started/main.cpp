// These benchmarks run on a card with 36 live inputs, twelve scalers and four displays, after its whole
// start.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "board/fpga/inputs/input_signal.h"
#include "board/host/card_folder.h"
#include "tests/support/host.h"
#include "tests/support/started_card.h"

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
    const board::CardOptions card = {.folder = mv::new_folder(), .product = 8, .time_limit = 0};
    board::card_folder_make(card.folder);
    board::input_signal_set("all on 1080p59.94 moving");
    const board::End end = mv::run_on_kernel(card, [] {
        mv::start_firmware();
        benchmark::RunSpecifiedBenchmarks();
    });
    std::filesystem::remove_all(card.folder);
    return end != board::End::FINISHED;
}

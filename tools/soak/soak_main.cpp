// The program `soak`: the runtime on a new card, under the driver of soak.h.
#include <unistd.h>

#include <cstring>
#include <ctime>
#include <filesystem>

#include "board/host/card_folder.h"
#include "board/host/code_place.h"
#include "tools/soak/soak.h"
#include "zyk/kernel.h"

using namespace board;

// As for the tests: the firmware has no heap, and its locals must stay on its low stacks.
extern "C" const char* __asan_default_options() { return "detect_leaks=0:detect_stack_use_after_return=0"; }
extern "C" const char* __ubsan_default_options() { return "print_stacktrace=1"; }

// Runs as the card's program inside card_run(), so the hooks that soak_begin() installs must be in
// place before it.
static void power_up(void*) {
    mv::entry(1, card_low_copy(std::vector<std::string>{"runtime"}),
              card_low_copy(card_environment(card_options())), nullptr, nullptr);
}

static void print(const tools::SoakOptions& options, const tools::SoakReport& report) {
    unsigned actions = 0;
    if (!report.findings.empty())
        std::printf("The end of the console:\n%s\n\n", with_code_places(report.console).c_str());
    for (const auto& [name, count] : report.actions) {
        std::printf("%8u done %7u refused  %s\n", count.done, count.refused, name.c_str());
        actions += count.done + count.refused;
    }
    for (const std::string& finding : report.findings) std::printf("FOUND at %s\n", finding.c_str());
    std::printf(
        "seed %lu: %u actions in %u rounds, %zu findings, %u fields missed in a row, fingerprint %016lx, "
        "%u s of the card in %ld s\n",
        options.seed, actions, report.rounds, report.findings.size(), report.most_missed, report.fingerprint,
        report.seconds, std::clock() / CLOCKS_PER_SEC);
}

int main(int argc, char** argv) {
    // Four arguments count as verbose just when the last is the flag. With any other fourth word
    // verbose stays false, argc differs from 3 + 0, and the usage is printed.
    tools::SoakOptions options = {.verbose = argc == 4 && !std::strcmp(argv[3], "--verbose")};
    // The range is tested in the positive and then negated, so that "nan", which sscanf accepts,
    // is refused too.
    if (argc != 3 + options.verbose || !std::sscanf(argv[1], "%lu", &options.seed) ||
        !std::sscanf(argv[2], "%lf", &options.seconds) || !(options.seconds > 0 && options.seconds < 1e9)) {
        std::puts(
            "soak SEED SECONDS [--verbose]: does everything at once to a new card for so much of its time.");
        return 64;
    }
    // The process number keeps soaks that run at the same time out of each other's folders.
    const std::string folder = std::filesystem::temp_directory_path() / ("soak-" + std::to_string(getpid()));
    card_folder_take(folder, true);
    // A reference to the driver's own report, which keeps changing during the run. soak_ended()
    // may still add findings, so printing comes after it.
    const tools::SoakReport& report = tools::soak_begin(folder, options);
    tools::soak_ended(card_run({.folder = folder, .time_limit = 0}, power_up, nullptr));
    print(options, report);
    if (report.findings.empty()) std::filesystem::remove_all(folder);
    std::fflush(nullptr);
    // _Exit runs no destructors and flushes no streams, hence the fflush before it. The status is
    // 1 with findings and 0 without.
    _Exit(!report.findings.empty());
}

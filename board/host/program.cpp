#include "board/host/program.h"

#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <map>

#include "board/fpga/fpga_design.h"
#include "board/host/card_folder.h"
#include "board/host/terminal.h"

namespace board {

void leave(int code) {
    std::fflush(nullptr);
    _Exit(code);  // the firmware's statics and the card are never destroyed
}

void refuse(const std::string& why) {
    std::fprintf(stderr, "%s\n", why.c_str());
    leave(64);
}

static unsigned number(const char* text) {
    char* end;
    const unsigned long value = std::strtoul(text, &end, 0);
    if (end == text || *end || value > 0xFFFFFFFF) refuse("Not a number: " + std::string(text));
    return unsigned(value);
}

static uint64_t card_time(const char* seconds) {
    char* end;
    const double value = std::strtod(seconds, &end);
    if (end == seconds || *end || !(value >= 0 && value < 1e9)) refuse("Not a time: " + std::string(seconds));
    return std::max(uint64_t(value * TICKS_PER_S), TICKS_PER_US);  // 0 would mean no limit
}

static unsigned product(const char* code) {
    const unsigned wanted = number(code);
    if (!std::ranges::count(fpga_designs(), wanted, &FpgaDesign::product))
        refuse("There is no product " + std::string(code) + ". --help lists them.");
    return wanted;
}

[[noreturn]] static void help(Options&, const char*);

struct Option {
    const char *name, *value, *text;  // no text: not for people
    void (*set)(Options& options, const char* value);
};
// clang-format off
static constexpr Option table[] = {
    {"--fast",    nullptr, "don't wait for the host's clock",
     [](Options& o, const char*) { o.fast = true; }},
    {"--stop-at", "TEXT",  "exit 0 as soon as the console has printed TEXT, 2 when the card resets",
     [](Options& o, const char* v) { o.stop_at = v; }},
    {"--seconds", "N",     "exit 1 when N seconds of card time have passed",
     [](Options& o, const char* v) { o.card.time_limit = card_time(v); }},
    {"--card",    "DIR",   "where the card keeps its flash, CompactFlash, clock and environment (card/)",
     [](Options& o, const char* v) { o.card.folder = v; }},
    {"--fresh",   nullptr, "make the card there anew; its file 'start' stays, and what is yours",
     [](Options& o, const char*) { o.fresh = true; }},
    {"--bare",    nullptr, "don't play that folder's file 'start': no layouts, names or time",
     [](Options& o, const char*) { o.bare = true; }},
    {"--dip",     "N",     "the card's DIP switches, see below",
     [](Options& o, const char* v) { o.card.dip = number(v); }},
    {"--product", "N",     "its product code, see below (8)",
     [](Options& o, const char* v) { o.card.product = product(v); }},
    {"--arg",     "TEXT",  "an argument of the firmware's main, such as nvreset; may be given again",
     [](Options& o, const char* v) { o.arguments.emplace_back(v); }},
    {"--prompt",  nullptr, "stop at the loader's command line; keys from a pipe or a file go there",
     [](Options& o, const char*) { o.prompt = true; }},
    {"--core",    "N",     "1: join the running card with a loader on its other core",
     [](Options& o, const char* v) { o.card.core = number(v) < 2 ? number(v) : (refuse("No such core."), 0); }},
    {"--no-loader", nullptr, "start the runtime at once",
     [](Options&, const char*) {}},  // ./run has chosen the program
    {"--released", nullptr, nullptr,
     [](Options& o, const char*) { o.released = true; }},
    {"--help",    nullptr, "print this",
     help},
};
// clang-format on

static void help_on_products() {
    std::map<std::pair<unsigned, unsigned>, std::string, std::greater<>> codes;
    for (const FpgaDesign& d : fpga_designs())
        codes[{d.banks * d.inputs, d.banks * d.outputs}] += " " + std::to_string(d.product);
    std::puts("\nInputs  Outputs  Products");
    for (const auto& [counts, products] : codes)
        std::printf("  %2u       %u     %s\n", counts.first, counts.second, products.c_str());
}

void help(Options&, const char*) {
    std::puts("Starts the virtual card with its console on this terminal. Ctrl-] leaves.");
    for (const Option& option : table)
        if (option.text)
            std::printf("  %-11s %-5s %s\n", option.name, option.value ? option.value : "", option.text);
    std::puts("\nWith DIP switches 9, 10 or 14 the card starts in safe mode, without FPGAs and walls.");
    help_on_products();
    leave(0);
}

// What the loader hands over follows the options: --handed DEVICE_TREE COUNT ARGUMENT... VARIABLE...
constexpr std::string_view HANDED = "--handed";

static HandedProgram parse_handed(const std::vector<std::string>& words) {
    if (words.size() < 2 || number(words[1].c_str()) > words.size() - 2) refuse("Nothing was handed over.");
    const auto arguments = words.begin() + 2, environment = arguments + number(words[1].c_str());
    return {0, number(words[0].c_str()), {arguments, environment}, {environment, words.end()}, true};
}

Options parse_options(char** argv) {
    Options options;
    while (const char* name = *++argv) {
        if (name == HANDED) {
            std::vector<std::string> words;
            while (*++argv) words.emplace_back(*argv);
            options.handed = parse_handed(words);
            break;
        }
        const auto* option = std::find_if(std::begin(table), std::end(table),
                                          [&](const Option& o) { return !std::strcmp(o.name, name); });
        if (option == std::end(table)) refuse("Unknown option " + std::string(name) + ". See --help.");
        if (option->value && !*++argv) refuse(std::string(name) + " needs a value. See --help.");
        option->set(options, *argv);
        if (!std::strcmp(name, "--fresh") || !std::strcmp(name, "--seconds")) continue;
        options.again.emplace_back(name);
        if (option->value) options.again.emplace_back(*argv);
    }
    return options;
}

// The files of the folder are mapped, with holes: a full disk shows when the card writes into one.
static std::string mapped_folder;
static void on_refused_page(int) {
    std::error_code error;
    const bool full = std::filesystem::space(mapped_folder, error).available < 0x100000;
    terminal_close();
    refuse(full ? "No space in " + mapped_folder + "." : "The files in " + mapped_folder + " can't be used.");
}

void take_folder(const Options& options) try {
    mapped_folder = options.card.folder;
    struct sigaction action {};
    action.sa_handler = on_refused_page;
    action.sa_flags = SA_ONSTACK;
    sigaction(SIGBUS, &action, nullptr);
    card_folder_take(options.card.folder, options.fresh);
} catch (const std::runtime_error& error) {
    refuse(error.what());
}

std::string program_path(const std::string& name) {
    return std::filesystem::read_symlink("/proc/self/exe").replace_filename(name);
}

void start_program(const std::string& name, const Options& options,
                   const std::optional<HandedProgram>& handed) {
    std::vector<std::string> words{program_path(name)};
    auto add = [&](const std::vector<std::string>& more) {
        words.insert(words.end(), more.begin(), more.end());
    };
    add(options.again);
    if (const uint64_t limit = options.card.time_limit)
        add({"--seconds", std::to_string(double(limit - std::min(clock_now, limit)) / TICKS_PER_S)});
    if (handed) {
        add({std::string(HANDED), std::to_string(handed->device_tree),
             std::to_string(handed->arguments.size())});
        add(handed->arguments);
        add(handed->environment);
    }
    std::vector<char*> argv;
    for (std::string& word : words) argv.push_back(word.data());
    argv.push_back(nullptr);
    execv(argv[0], argv.data());
    std::perror(argv[0]);
    leave(1);
}

void finish(End end, const Options& options, const std::string& started_first) {
    switch (end) {
        case End::FINISHED:
            break;
        case End::TIME_UP:
            std::fprintf(stderr, "\nThe card's time is up.\n");
            leave(1);
        case End::RESET:
            if (options.stop_at.empty()) start_program(started_first, options);
            std::fprintf(stderr, "\nThe card was reset.\n");
            leave(2);
        case End::LEFT:
            leave(options.stop_at.empty() ? 0 : 2);
    }
    leave(0);
}

}  // namespace board

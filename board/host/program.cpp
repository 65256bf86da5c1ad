// The program that ./run starts: the runtime on a virtual card, for a person at the console or for a script.
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <stdexcept>

#include "board/card.h"
#include "board/host/card_folder.h"
#include "board/host/terminal.h"
#include "tools/start_player.h"
#include "zyk/kernel.h"

namespace board {

struct Options {
    CardOptions card{.folder = "card", .time_limit = 0};
    bool fast = false, fresh = false, bare = false;
    std::string stop_at;
    std::vector<std::string> runtime{"runtime"};  // arguments of the firmware's main
};

[[noreturn]] static void leave(int code) {
    std::fflush(nullptr);
    _Exit(code);  // the firmware's statics and the card are never destroyed
}

[[noreturn]] static void refuse(const std::string& why) {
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

[[noreturn]] static void help(Options&, const char*);

struct Option {
    const char *name, *value, *text;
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
    {"--fresh",   nullptr, "make that folder anew",
     [](Options& o, const char*) { o.fresh = true; }},
    {"--bare",    nullptr, "don't play that folder's file 'start': no layouts, names or time",
     [](Options& o, const char*) { o.bare = true; }},
    {"--dip",     "N",     "the card's DIP switches",
     [](Options& o, const char* v) { o.card.dip = number(v); }},
    {"--product", "N",     "its product code",
     [](Options& o, const char* v) { o.card.product = number(v); }},
    {"--arg",     "TEXT",  "an argument of the firmware's main, such as nvreset; may be given again",
     [](Options& o, const char* v) { o.runtime.emplace_back(v); }},
    {"--help",    nullptr, "print this",
     help},
};
// clang-format on

void help(Options&, const char*) {
    std::puts("Starts the virtual card with its console on this terminal. Ctrl-] leaves.");
    for (const Option& option : table)
        std::printf("  %-9s %-5s %s\n", option.name, option.value ? option.value : "", option.text);
    leave(0);
}

static Options parse(char** argv) {
    Options options;
    while (const char* name = *++argv) {
        const auto* option = std::find_if(std::begin(table), std::end(table),
                                          [&](const Option& o) { return !std::strcmp(o.name, name); });
        if (option == std::end(table)) refuse("Unknown option " + std::string(name) + ". See --help.");
        if (option->value && !*++argv) refuse(std::string(name) + " needs a value. See --help.");
        option->set(options, *argv);
    }
    return options;
}

static void take_folder(const Options& options) try {
    card_folder_take(options.card.folder, options.fresh);
} catch (const std::runtime_error& error) {
    refuse(error.what());
}

static void power_up(void* arguments) {
    const auto& texts = *static_cast<std::vector<std::string>*>(arguments);
    char** environment = card_low_copy(card_environment(card_options()));
    mv::entry(int(texts.size()), card_low_copy(texts), environment, nullptr, nullptr);
}

// A reset is a fresh start of the program: with the same card, and with what is left of its time.
[[noreturn]] static void restart(char** argv, const Options& options) {
    std::vector<char*> again;
    for (; *argv; ++argv)
        if (std::strcmp(*argv, "--fresh")) again.push_back(*argv);
    std::string left;
    if (options.card.time_limit) {
        const uint64_t ticks = options.card.time_limit - std::min(clock_now, options.card.time_limit);
        left = std::to_string(double(ticks) / TICKS_PER_S);
        again.insert(again.end(), {const_cast<char*>("--seconds"), left.data()});
    }
    again.push_back(nullptr);
    execv("/proc/self/exe", again.data());
    std::perror("The card can't start again");
    leave(1);
}

}  // namespace board

int main(int, char** argv) {
    using namespace board;
    Options options = parse(argv);
    take_folder(options);
    if (!options.bare) tools::play_start_file(options.card.folder);
    terminal_open(!options.fast, options.stop_at);
    const End end = card_run(options.card, power_up, &options.runtime);
    terminal_close();
    switch (end) {
        case End::FINISHED:
            leave(0);
        case End::TIME_UP:
            std::fprintf(stderr, "\nThe card's time is up.\n");
            leave(1);
        case End::RESET:
            if (options.stop_at.empty()) restart(argv, options);
            std::fprintf(stderr, "\nThe card was reset.\n");
            leave(2);
        case End::LEFT:
            leave(options.stop_at.empty() ? 0 : 2);
    }
}

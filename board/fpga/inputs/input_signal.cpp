#include "board/fpga/inputs/input_signal.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "board/host/card_folder.h"

namespace board {

using Signals = std::array<InputSignal, INPUT_SIGNALS>;

std::span<const SignalFormat> signal_formats() {
    // clang-format off
    static constexpr SignalFormat formats[] = {
        //               words       lines      rate  1.001  interlaced, rate code
        {"525i59.94",   1716, 1440,  525,  240,  60,  true,  true,  0},
        {"625i50",      1728, 1440,  625,  288,  50,  false, true,  0},
        {"720p60",      1650, 1280,  750,  720,  60,  false, false, 1},
        {"720p59.94",   1650, 1280,  750,  720,  60,  true,  false, 1},
        {"720p50",      1980, 1280,  750,  720,  50,  false, false, 1},
        {"720p30",      3300, 1280,  750,  720,  30,  false, false, 1},
        {"720p29.97",   3300, 1280,  750,  720,  30,  true,  false, 1},
        {"720p25",      3960, 1280,  750,  720,  25,  false, false, 1},
        {"1080i60",     2200, 1920, 1125,  540,  60,  false, true,  1},
        {"1080i59.94",  2200, 1920, 1125,  540,  60,  true,  true,  1},
        {"1080i50",     2640, 1920, 1125,  540,  50,  false, true,  1},
        {"1080sf24",    2750, 1920, 1125,  540,  48,  false, true,  1},
        {"1080sf23.98", 2750, 1920, 1125,  540,  48,  true,  true,  1},
        {"1080p30",     2200, 1920, 1125, 1080,  30,  false, false, 1},
        {"1080p29.97",  2200, 1920, 1125, 1080,  30,  true,  false, 1},
        {"1080p25",     2640, 1920, 1125, 1080,  25,  false, false, 1},
        {"1080p24",     2750, 1920, 1125, 1080,  24,  false, false, 1},
        {"1080p23.98",  2750, 1920, 1125, 1080,  24,  true,  false, 1},
        {"1080p60",     2200, 1920, 1125, 1080,  60,  false, false, 2},
        {"1080p59.94",  2200, 1920, 1125, 1080,  60,  true,  false, 2},
        {"1080p50",     2640, 1920, 1125, 1080,  50,  false, false, 2},
        {"1080p60b",    2200, 1920, 1125,  540,  60,  false, true,  3},
        {"1080p59.94b", 2200, 1920, 1125,  540,  60,  true,  true,  3},
        {"1080p50b",    2640, 1920, 1125,  540,  50,  false, true,  3},
    };
    // clang-format on
    return formats;
}

const SignalFormat* signal_format(const std::string& name) {
    for (const SignalFormat& format : signal_formats())
        if (name == format.name) return &format;
    return nullptr;
}

// ---- Lines

template <class Number>
static bool to_number(const std::string& text, Number& number) {
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size();
}

static bool set_audio(InputSignal& signal, const std::string& levels) {
    signal.audio.clear();
    if (levels == "none") return true;
    std::istringstream list(levels + ",");
    for (std::string text; std::getline(list, text, ',');) {
        double level;
        if (!to_number(text, level) || !std::isfinite(level) || level > 0) return false;
        signal.audio.push_back(level);
    }
    return signal.audio.size() <= INPUT_AUDIO_CHANNELS;
}

static bool set_afd(InputSignal& signal, const std::string& code) {
    signal.afd.reset();
    return code == "off" || (to_number(code, signal.afd.emplace()) && *signal.afd <= 15);
}

static bool set_coded(InputSignal& signal, const std::string& text) {
    if (text == "off") {
        signal.coded = {};
        return true;
    }
    const size_t colon = text.find(':');
    unsigned pair, type;
    if (colon == text.npos || !to_number(text.substr(0, colon), pair) ||
        !to_number(text.substr(colon + 1), type))
        return false;
    if (pair < 1 || pair > signal.coded.size() || type > 31) return false;
    signal.coded[pair - 1] = type;
    return true;
}

template <bool InputSignal::*member>
static bool set_switch(InputSignal& signal, const std::string& state) {
    signal.*member = state == "on";
    return state == "on" || state == "off";
}

template <auto member, auto value>
static bool set(InputSignal& signal, const std::string&) {
    signal.*member = value;
    return true;
}

struct SignalWord {
    const char* name;                                              // ends with = when it takes a value
    bool (*apply)(InputSignal& signal, const std::string& value);  // false: the value is bad
};
static constexpr SignalWord words[] = {
    {"on", set<&InputSignal::on, true>},
    {"off", set<&InputSignal::on, false>},
    {"moving", set<&InputSignal::picture, InputSignal::MOVING>},
    {"frozen", set<&InputSignal::picture, InputSignal::FROZEN>},
    {"black", set<&InputSignal::picture, InputSignal::BLACK>},
    {"blocky=", set_switch<&InputSignal::blocky>},
    {"audio=", set_audio},
    {"coded=", set_coded},
    {"captions=", set_switch<&InputSignal::captions>},
    {"teletext=", set_switch<&InputSignal::teletext>},
    {"timecode=", set_switch<&InputSignal::time_code>},
    {"afd=", set_afd},
};

static bool apply_word(InputSignal& signal, const std::string& text) {
    const std::string name = text.substr(0, std::min(text.find('='), text.size()) + 1);
    for (const SignalWord& word : words)
        if (name == word.name) return word.apply(signal, text.substr(name.size()));
    signal.format = signal_format(text);
    return signal.format;
}

// Returns the word that is bad, if one is: then nothing has changed.
static std::string apply_line(Signals& signals, const std::string& line) {
    std::istringstream rest(line.substr(0, line.find('#')));
    std::string name;
    if (!(rest >> name)) return "";
    unsigned first = 1, last = INPUT_SIGNALS;
    if (name != "all") {
        if (!to_number(name, first) || first < 1 || first > INPUT_SIGNALS) return name;
        last = first;
    }
    std::vector<InputSignal> named(signals.begin() + first - 1, signals.begin() + last);
    for (std::string word; rest >> word;)
        for (InputSignal& signal : named)
            if (!apply_word(signal, word)) return word;
    std::ranges::move(named, signals.begin() + first - 1);
    return "";
}

static bool apply_lines(Signals& signals, std::istream&& lines) {
    bool good = true;
    for (std::string line; std::getline(lines, line);) {
        const std::string bad = apply_line(signals, line);
        if (bad.empty()) continue;
        std::fprintf(stderr, "inputs: \"%s\" is not understood, so this line is skipped: %s\n", bad.c_str(),
                     line.c_str());
        good = false;
    }
    return good;
}

// ---- The card's signals

struct CardSignals {
    Signals signals;
    std::string given;  // to input_signal_set
    std::vector<std::function<void(unsigned)>> listeners;
};
static CardSignals& inputs() {
    static auto* const all = new CardSignals;
    return *all;
}

static void take(const Signals& signals) {
    for (unsigned input = 0; input < INPUT_SIGNALS; ++input) {
        if (inputs().signals[input] == signals[input]) continue;
        inputs().signals[input] = signals[input];
        for (const auto& changed : inputs().listeners) changed(input);
    }
}

const InputSignal& input_signal(unsigned input) { return inputs().signals.at(input); }
void input_signal_listen(std::function<void(unsigned)> changed) { inputs().listeners.push_back(changed); }

bool input_signal_set(const std::string& lines) {
    Signals signals = inputs().signals;
    const bool good = apply_lines(signals, std::istringstream(lines));
    inputs().given += lines + "\n";
    take(signals);
    return good;
}

static void read_file_if_changed() {
    namespace fs = std::filesystem;
    static std::pair<uintmax_t, fs::file_time_type> seen;
    const fs::path path = card_file(card_options(), "inputs");
    std::error_code missing;  // such a file has no lines
    const std::pair now(fs::file_size(path, missing), fs::last_write_time(path, missing));
    if (now == seen) return;
    seen = now;
    Signals signals;
    apply_lines(signals, std::ifstream(path));
    apply_lines(signals, std::istringstream(inputs().given));
    take(signals);
}

void input_signals_start() {
    constexpr uint64_t INTERVAL = 100 * TICKS_PER_MS;
    static Event* const look = new Event([] {
        read_file_if_changed();
        look->in(INTERVAL);
    });
    read_file_if_changed();
    if (!card_options().folder.empty()) look->in(INTERVAL);
}

}  // namespace board

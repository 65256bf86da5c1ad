// The signals on the card's video inputs. They are lines of text in the file "inputs" of the card's folder,
// which a running card reads again when it changes; tools/new-card/inputs lists the words. A line counts
// inputs from 1, as layouts do; the functions here count from 0, bank after bank, as the firmware does.
//     input_signal_set("3 off");  // pulls the cable of input_signal(2)
#pragma once
#include <array>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace board {

constexpr unsigned INPUT_SIGNALS = 36, INPUT_AUDIO_CHANNELS = 16;
constexpr double RMS_OF_PEAK_DB = -3;  // every sound is a steady tone

// As a receiver measures it: segmented frames and level B count as interlaced.
struct SignalFormat {
    const char* name;
    unsigned total_words, active_words;  // a line
    unsigned total_lines, active_lines;  // a frame, a field
    unsigned field_rate;                 // nominal, in hertz
    bool div_1_001, interlaced;
    unsigned rate_code;  // what the receiver must be set to: 0 SD, 1 HD, 2 3 Gb/s, 3 level B
};
std::span<const SignalFormat> signal_formats();
const SignalFormat* signal_format(const std::string& name);  // null: there is none of that name

struct InputSignal {
    enum Picture { MOVING, FROZEN, BLACK };

    bool on = false;  // the rest stays while it is off
    const SignalFormat* format = signal_format("1080i50");
    Picture picture = MOVING;
    std::vector<double> audio;  // the peak level in dB of each channel that is present
    std::array<std::optional<unsigned>, INPUT_AUDIO_CHANNELS / 2> coded;  // the type of a pair's bursts
    bool blocky = false;
    bool captions = false, teletext = false, time_code = false;  // see ancillary/input_data.h
    std::optional<unsigned> afd;

    bool operator==(const InputSignal&) const = default;
};
const InputSignal& input_signal(unsigned input);

// Lines that count as standing at the end of the file; the card may be on or not yet. False: one of them was
// bad, and was reported and skipped.
bool input_signal_set(const std::string& lines);

// For devices: `changed` is called with each input whose signal has become another.
void input_signal_listen(std::function<void(unsigned input)> changed);

void input_signals_start();  // at power-up

}  // namespace board

// The receivers of the video inputs. One is locked while its signal is on and it is set to the signal's rate:
// then it measures the signal and interrupts at each field. Otherwise it interrupts at its time-out.
#include <algorithm>

#include "board/fpga/ancillary/input_contents.h"
#include "board/fpga/fpga_design.h"
#include "board/fpga/fpga_interrupts.h"
#include "board/fpga/fpga_rules.h"
#include "board/fpga/inputs/input_signal.h"
#include "board/fpga/scalers/scaler_blocks.h"
#include "board/processor/clock.h"

namespace board {
namespace {

constexpr uint32_t LAST_WITH_TWO_SIDES = 0x2D;
enum Written : uint32_t { RATE_CODE = 0, TIMEOUT = 3 };
enum Read : uint32_t {
    FIELD = 0x02,
    PERIOD = 0x03,
    CLOCK = 0x08,
    STATUS = 0x0B,
    WORDS = 0x0C,
    LINES = 0x0D,
    AUDIO_PRESENT = 0x0E,
    PICTURE = 0x12,
};
constexpr uint64_t CLOCK_HZ = 125'000'000;
constexpr uint64_t NOT_LOCKED = 1 << 16, LOCKED_AND_PRESENT = 3;
constexpr uint64_t PICTURE_BITS[] = {0, 0x4, 0xC};  // moving, frozen, black

// The time in which a signal has its nominal number of fields a second, in milliseconds.
uint64_t nominal_second(const SignalFormat& format) { return format.div_1_001 ? 1001 : 1000; }

class Receiver {
  public:
    Receiver(RuleRegisters& bank, unsigned local, unsigned input)
        : _bank(bank), _local(local), _input(input) {}

    void follow_signal() {
        const InputSignal& signal = input_signal(_input);
        const bool locked = signal.on && (written(RATE_CODE) & 3) == signal.format->rate_code;
        show(STATUS, locked ? LOCKED_AND_PRESENT : 0);
        show(AUDIO_PRESENT, locked ? (1u << signal.audio.size()) - 1 : 0);
        show(PICTURE, signal.on ? PICTURE_BITS[signal.picture] : 0);
        const SignalFormat* format = locked ? signal.format : nullptr;
        if (format == _locked_to) return;
        _locked_to = format;
        show(FIELD, 0);
        measure();
        wait();
    }

    void restart_timeout() {
        if (!_locked_to) wait();
    }

  private:
    uint32_t index(uint32_t r) const { return FIRST_INPUT_REGISTER + _local * INPUT_REGISTERS + r; }
    uint64_t written(Written r) { return _bank.written(index(r)); }
    void show(Read r, uint64_t value) { _bank.show(index(r), value); }

    // Without lock the last measurements stay, or a pulled cable would look like a change of standard.
    void measure() {
        if (!_locked_to) return show(PERIOD, _bank.shown(index(PERIOD)) | NOT_LOCKED);
        const SignalFormat& f = *_locked_to;
        const unsigned lines_a_second = f.total_lines * (f.interlaced ? f.field_rate / 2 : f.field_rate);
        show(PERIOD, 4 * CLOCK_HZ / 1000 * nominal_second(f) / lines_a_second);
        show(WORDS, (f.total_words - 1) | (f.active_words + 3) << 16);
        show(LINES, (f.total_lines - 1) | (f.active_lines - 1) << 16);
    }

    // Fields are counted from power-up, so that their times never drift. No two sources are in step.
    void wait_for_field() {
        const uint64_t second = nominal_second(*_locked_to) * TICKS_PER_MS, rate = _locked_to->field_rate;
        const uint64_t lead = _input * 450 * TICKS_PER_US;
        _field = (clock_now + lead) * rate / second + 1;
        _next.at((_field * second + rate - 1) / rate - lead);
    }
    void wait() {
        if (_locked_to) return wait_for_field();
        _next.cancel();
        if (const uint32_t cycles = uint32_t(written(TIMEOUT)))
            _next.in(std::max<uint64_t>(cycles * TICKS_PER_S / CLOCK_HZ, 1));
    }

    InputFrame frame() {
        const InputSignal::Picture picture = input_signal(_input).picture;
        if (!_locked_to || picture == InputSignal::BLACK) return {_input};
        if (picture == InputSignal::MOVING) _last_moving = _field;
        return {_input, _locked_to, _last_moving};
    }

    void vertical_interrupt() {
        if (_locked_to && _locked_to->interlaced) show(FIELD, _field & 1);
        show_input_contents(_bank, _local, _locked_to ? std::optional(_field) : std::nullopt);
        scaler_take_input(_bank.number, _local, frame());
        fpga_input_interrupt(_bank, _local);
        wait();
    }

    RuleRegisters& _bank;
    const unsigned _local, _input;  // its number in the bank and on the card
    const SignalFormat* _locked_to = nullptr;
    uint64_t _field = 0;        // the one that is waited for
    uint64_t _last_moving = 0;  // the field that a frozen signal repeats
    Event _next{[this] { vertical_interrupt(); }};
};

Receiver* receivers[INPUT_SIGNALS];

unsigned input_of(const RuleRegisters& bank, unsigned local) {
    return bank.number * fpga_design().inputs + local;
}

template <void (Receiver::*action)()>
void tell_receiver(RuleRegisters& bank, uint32_t index, uint64_t) {
    (receivers[input_of(bank, (index - FIRST_INPUT_REGISTER) / INPUT_REGISTERS)]->*action)();
}

}  // namespace

void fpga_inputs(RuleRegisters& bank) {
    const FpgaDesign& design = fpga_design();
    if (bank.number >= design.banks) return;
    std::vector<RuleRegisters::Rule> rules;
    for (uint32_t r = 0; r <= LAST_WITH_TWO_SIDES; ++r) rules.push_back({FIRST_INPUT_REGISTER + r, 0});
    rules[RATE_CODE].effect = tell_receiver<&Receiver::follow_signal>;
    rules[TIMEOUT].effect = tell_receiver<&Receiver::restart_timeout>;
    rules[PERIOD].shown = NOT_LOCKED | 31777;  // that of 525 lines
    rules[CLOCK].shown = CLOCK_HZ;
    bank.add(rules, design.inputs, INPUT_REGISTERS);

    for (unsigned local = 0; local < design.inputs; ++local) {
        const unsigned input = input_of(bank, local);
        receivers[input] = new Receiver(bank, local, input);
        receivers[input]->follow_signal();
        input_signal_listen([input](unsigned changed) {
            if (changed == input) receivers[input]->follow_signal();
        });
    }
}

}  // namespace board

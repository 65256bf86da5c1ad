// A day of four inputs in fast forward. Their signals change at random, and each alarm is judged all the
// time: it is up when its condition has lasted, down when that has ended, and no other is ever up. Five
// minutes are tried with short waits. A whole day keeps the card's own:
//     tools/build.sh bench test_libvisin
//     DAY_SECONDS=86400 DAY_SEED=2 build/bench/tests/test_libvisin --gtest_filter='Day.*'
#include <unistd.h>

#include <algorithm>
#include <cmath>

#include "board/fpga/fpga.h"
#include "board/fpga/inputs/input_signal.h"
#include "sw/fpga_reg_if.h"
#include "sw/sdi/visin_counts.h"
#include "tests/support/host.h"
#include "tests/support/started_card.h"
#include "tests/support/video/fault_log.h"
#include "tools/soak/dice.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using board::InputSignal;

constexpr double QUIET = -70, FINE = -26, LOUD = 0;
constexpr u32 NOT_FED = ~0u;  // nobody looks: an alarm stays as it is, and a wait begins anew

// What a receiver has of a signal.
struct Reception {
    u32 has(bool thing) const { return locked && thing; }
    u32 lacks(bool thing) const { return !has(thing); }
    u32 misses(bool thing) const { return locked ? !thing : NOT_FED; }  // of what is looked for in each field
    bool sd() const { return signal.format->rate_code == 0; }
    double level(u32 channel) const { return channel < signal.audio.size() ? signal.audio[channel] : FINE; }
    u32 coded(u32 pair) const { return signal.coded[pair].value_or(0); }
    u32 aspect() const { return has(signal.afd.has_value()) ? *signal.afd * 2 + sd() : NOT_FED; }

    const InputSignal& signal;
    bool locked;
    u32 format;  // that it has measured last; 0 is 525i59.94, which is expected
};

// ---- What the alarms tell of

enum Kind {
    LASTS,    // up when the value is not 0
    MISSES,   // the same, but its hold may be over when the thing is found for good
    CHANGES,  // up for its hold when the value has become another
};
struct Alarm {
    Kind kind;
    u32 slack_ms;  // for what is sent, decoded and polled now and then
    fault_group ids;
    u32 (*value)(const Reception& r, u32 n);
};
constexpr fault_group only(u32 id) { return {1, id}; }
constexpr u32 SOON = 400, LATER = 800, RARE = 1500;

using R = const Reception&;
using enum InputSignal::Picture;
// clang-format off
const Alarm alarms[] = {
    {LASTS,   SOON,  only(FAULT_VIDEO_LOSS),          [](R r, u32)   { return r.lacks(true); }},
    {CHANGES, LATER, only(FAULT_VIDEO_TYPE_CHANGE),   [](R r, u32)   { return r.format; }},
    {LASTS,   LATER, only(FAULT_VIDEO_TYPE_MISMATCH), [](R r, u32)   { return r.format; }},
    {LASTS,   SOON,  only(FAULT_VIDEO_FROZEN),        [](R r, u32)   { return r.has(r.signal.picture != MOVING); }},
    {LASTS,   SOON,  only(FAULT_MOTION),              [](R r, u32)   { return r.has(r.signal.picture == MOVING); }},
    {LASTS,   SOON,  only(FAULT_VIDEO_BLACK),         [](R r, u32)   { return r.has(r.signal.picture == BLACK); }},
    {LASTS,   SOON,  only(FAULT_MACROBLOCKING),       [](R r, u32)   { return r.has(r.signal.blocky); }},

    {LASTS,   SOON,  FAULT_AUDIO_LOSS,                [](R r, u32 n) { return r.lacks(n < r.signal.audio.size()); }},
    {LASTS,   SOON,  FAULT_AUDIO_TOO_QUIET,           [](R r, u32 n) { return r.has(r.level(n) == QUIET); }},
    {LASTS,   SOON,  FAULT_AUDIO_TOO_LOUD,            [](R r, u32 n) { return r.has(r.level(n) == LOUD); }},
    {LASTS,   LATER, FAULT_LOUDNESS_SILENCE,          [](R r, u32 n) { return r.has(r.level(n) == QUIET); }},
    {LASTS,   LATER, FAULT_LOUDNESS_OVER,             [](R r, u32 n) { return r.has(r.level(n) == LOUD); }},
    {LASTS,   SOON,  FAULT_NON_PCM_LOSS,              [](R r, u32 n) { return r.lacks(r.coded(n)); }},
    {CHANGES, LATER, FAULT_NON_PCM_CHANGE,            [](R r, u32 n) { return r.locked ? r.coded(n) : 0; }},

    {MISSES,  RARE,  FAULT_CC_LOSS,                   [](R r, u32 n) { return r.misses(n == 0 && r.signal.captions); }},
    {MISSES,  SOON,  FAULT_CC_TEXT_LOSS,              [](R r, u32)   { return r.misses(false); }},
    {MISSES,  RARE,  only(FAULT_XDS_LOSS),            [](R r, u32)   { return r.misses(r.signal.captions); }},
    {MISSES,  RARE,  only(FAULT_RATING_LOSS),         [](R r, u32)   { return r.misses(r.signal.captions); }},
    {MISSES,  RARE,  FAULT_708_SERVICE_LOSS,          [](R r, u32 n) { return r.lacks(n == 0 && r.signal.captions); }},
    {LASTS,   RARE,  only(FAULT_CC_WAVEFORM_LOSS),    [](R r, u32)   { return r.has(!r.signal.captions); }},
    {LASTS,   SOON,  only(FAULT_VITC_WAVEFORM_LOSS),  [](R r, u32)   { return r.has(r.sd() && !r.signal.time_code); }},
    {LASTS,   RARE,  only(FAULT_VITC_LOSS),           [](R r, u32)   { return r.lacks(r.signal.time_code); }},
    {LASTS,   RARE,  only(FAULT_SOURCE_ID_LOSS),      [](R r, u32)   { return r.lacks(r.signal.time_code); }},
    {MISSES,  RARE,  only(FAULT_TELETEXT_LOSS),       [](R r, u32)   { return r.lacks(r.signal.teletext); }},
    {MISSES,  SOON,  only(FAULT_AFD_LOSS),            [](R r, u32)   { return r.lacks(r.signal.afd.has_value()); }},
    {CHANGES, SOON,  only(FAULT_AFD_CHANGE),          [](R r, u32)   { return r.aspect(); }},

    // Nobody sends these.
    {LASTS,   SOON,  only(FAULT_WSS_LOSS),            [](R, u32)     { return 1u; }},
    {MISSES,  SOON,  {4, FAULT_NAES_SOURCE_LOSS},     [](R, u32)     { return 1u; }},
    {MISSES,  SOON,  only(FAULT_WATERMARK_LOSS),      [](R, u32)     { return 1u; }},
};
// clang-format on

// ---- When an alarm may and when it must be up

struct Span {
    u32 least, most;
};
struct Times {
    u32 slack;
    Span wait, hold;
};

Times times_of(const IFaultMgr& faults, visin_fault_id_t id, const Alarm& alarm) {
    constexpr double SHORTEST_FRAME_MS = 1000 / 60., LONGEST_FRAME_MS = 1.05 * 1001 / 24;
    const u32 wait = faults.getWait(id), hold = faults.getHold(id), slack = alarm.slack_ms;
    if (alarm.kind == MISSES) return {slack, {wait, wait}, {slack + 1, hold}};
    if (id > FAULT_VIDEO_BLACK) return {slack, {wait, wait}, {hold, hold}};
    const Span frames = {u32(wait * SHORTEST_FRAME_MS), u32(wait * LONGEST_FRAME_MS)};
    if (id != FAULT_MOTION) return {slack, frames, {hold, hold}};
    return {slack, {0, 0}, {hold + frames.least, hold + frames.most}};
}

class Watch {
  public:
    Watch(const IFaultMgr& faults, const Alarm& alarm, u32 n)
        : id(alarm.ids[n]), _alarm(alarm), _n(n), t(times_of(faults, id, alarm)) {}

    void look(s64 now, const Reception& reception) {
        const u32 value = _alarm.value(reception, _n);
        if (_alarm.kind == CHANGES)
            change(now, value);
        else if (value == NOT_FED)
            pause(now);
        else
            last(now, value);
    }
    bool may(s64 now) const { return now < _mayUntil; }
    bool must(s64 now) const { return now < _mustUntil; }

    const visin_fault_id_t id;
    bool wrong = false;

  private:
    void pause(s64 now) {
        _since = _possibleSince = now;
        if (may(now)) _mayUntil = now + t.hold.most + t.slack;
    }
    // A gap shorter than the slack may pass unseen.
    void last(s64 now, bool there) {
        if (!there) {
            _since = now;
            if (now > _lastSeen + t.slack) _possibleSince = now;
            return;
        }
        _lastSeen = now;
        if (may(now) || now - _possibleSince + t.slack >= t.wait.least)
            _mayUntil = now + t.hold.most + t.slack;
        if (now - _since >= t.wait.most + t.slack) _mustUntil = now + t.hold.least - t.slack;
    }
    void change(s64 now, u32 value) {
        if (value == NOT_FED) return;
        if (_value == NOT_FED) _told = _value = value;  // the first one is no change
        if (std::exchange(_value, value) != value) {
            _since = now;
            _mayUntil = now + t.wait.most + t.hold.most + t.slack;
        }
        if (value == _told || now - _since < t.wait.most + t.slack) return;
        _mustUntil = _since + t.hold.least - t.slack;
        _told = value;
    }

    const Alarm& _alarm;
    const u32 _n;
    const Times t;
    s64 _since = 0, _possibleSince = 0, _lastSeen = 0;
    u32 _value = NOT_FED, _told = NOT_FED;
    s64 _mayUntil = 15'000, _mustUntil = 0;  // what stands at first may be held
};

// ---- The signals

std::string next_words(tools::Dice& dice, const InputSignal& now) {
    if (!now.on && !dice.one_in(3)) return "on";
    const auto one_of = [&](std::initializer_list<const char*> words) { return std::string(dice.of(words)); };
    switch (dice.below(10)) {
        case 0:
        case 1:
            return "off";
        case 2:
        case 3:
            return dice.of(board::signal_formats()).name;
        case 4:
        case 5:
            return one_of({"moving", "moving", "frozen", "black"});
        case 6:
            return one_of({"captions", "teletext", "timecode", "blocky"}) + one_of({"=on", "=off"});
        case 7:
            return one_of({"afd=off", "afd=8", "afd=10"});
        case 8:
            return one_of({"coded=off", "coded=1:1", "coded=1:28", "coded=6:1"});
        default:
            return one_of({"audio=none", "audio=-26,-26", "audio=-26,-70,0,-26,-26,-26,-26,-26,-26,0"});
    }
}

class Input {
  public:
    // Waits of ten seconds and more are so many times shorter, and so are the spells of the signal.
    Input(u32 number, tools::Dice& dice, u32 shorter)
        : _number(number), _dice(dice), _longestSpell(2 * LONGEST_WAIT_MS / shorter) {
        IFaultMgr& faults = video_input(number).getFaultMgr();
        for (u32 n = 0; n < MAX_FAULTS; ++n)
            if (const auto id = visin_fault_id_t(n); faults.getWait(id) >= 10'000)
                faults.setWait(id, faults.getWait(id) / shorter);
        _others.set();
        for (const Alarm& alarm : alarms) {
            for (u32 n = 0; n < alarm.ids.size; ++n) {
                _watches.emplace_back(faults, alarm, n);
                _others.reset(alarm.ids[n]);
            }
        }
    }

    void judge(s64 now) {
        const Reception reception = receive(now);
        for (Watch& watch : _watches) {
            watch.look(now, reception);
            const bool up = video_input(_number).getFaultState(watch.id);
            const bool wrong = up ? !watch.may(now) : watch.must(now);
            if (wrong && !watch.wrong) report(now, watch.id, up);
            watch.wrong = wrong;
        }
        for (u32 id = 0; id < MAX_FAULTS; ++id)
            if (_others[id] && video_input(_number).getFaultState(visin_fault_id_t(id)))
                report(now, id, true);
    }

    // A moment's lock would be seen by some decoders and not by others.
    void live(s64 now) {
        constexpr u32 SEEN_BY_ALL_MS = 200;
        constexpr double SHORTEST_SPELL_MS = 100;
        if (now < _nextChange || (_lockedSince && now < _lockedSince + SEEN_BY_ALL_MS)) return;
        const std::string words = next_words(_dice, signal());
        board::input_signal_set(std::to_string(_number + 1) + " " + words);
        _story = (std::to_string(now) + " " + words + ", " + _story).substr(0, 300);
        const double part = _dice.below(1000) / 1000.;
        _nextChange = now + s64(SHORTEST_SPELL_MS * std::pow(_longestSpell / SHORTEST_SPELL_MS, part));
    }

    static constexpr u32 LONGEST_WAIT_MS = 60'000;

  private:
    const InputSignal& signal() const { return board::input_signal(_number); }

    Reception receive(s64 now) {
        constexpr u32 STATUS = 0x0B, LOCKED = 3;
        const hw_reg status = hw_in_reg(_number, STATUS);
        const bool locked = board::fpga_registers(status.bank).shown(status.index) == LOCKED;
        _lockedSince = !locked ? 0 : _lockedSince ? _lockedSince : now;
        if (locked) _format = u32(signal().format - board::signal_formats().data());
        return {signal(), locked, _format};
    }

    void report(s64 now, u32 id, bool up) const {
        ADD_FAILURE() << now << " ms: fault " << id << " of input " << _number + 1
                      << (up ? " is up. " : " is not up. ") << _story;
    }

    const u32 _number;
    tools::Dice& _dice;
    const double _longestSpell;
    std::vector<Watch> _watches;
    std::bitset<MAX_FAULTS> _others;  // which are never up
    s64 _nextChange = 0, _lockedSince = 0;
    u32 _format = 0;
    std::string _story;  // of the signal; the last change comes first
};

using Day = StartedCard;

TEST_F(Day, HasNoAlarmWithoutItsCauseAndNoneIsMissing) {
    constexpr u32 LOOK_MS = 100, SHORT_DAY = 300;
    const u32 seconds = number_from_environment("DAY_SECONDS", SHORT_DAY),
              shorter = seconds > SHORT_DAY ? 1 : 8;
    card.product = 7;
    card.time_limit = 0;
    board::input_signal_set("all on 1080i50 moving audio=-26,-26 timecode=on");
    run([&] {
        start_firmware();
        tools::Dice dice(number_from_environment("DAY_SEED", 1));
        std::vector<Input> inputs;
        for (u32 input = 0; input < visinit_num_video_inputs(); ++input)
            inputs.emplace_back(input, dice, shorter);
        sleep_ms(Input::LONGEST_WAIT_MS / shorter + 5000);  // until all that is missing is reported
        const s64 start = s64(uptime_ms());
        for (s64 now = 0; now < s64(seconds) * 1000; now = s64(uptime_ms()) - start) {
            for (Input& input : inputs) {
                input.judge(now);
                input.live(now);
            }
            sleep_ms(LOOK_MS);
            alarm(HANGS_AFTER_S);  // it does not hang
        }
    });
}

}  // namespace
}  // namespace mv

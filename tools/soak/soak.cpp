#include "tools/soak/soak.h"

#include <unistd.h>

#include <cstring>

#include "board/chips/duart.h"
#include "board/chips/rtc.h"
#include "board/fpga/missed_fields.h"
#include "board/processor/cpu.h"
#include "tools/services.h"
#include "tools/side_by_side.h"
#include "tools/soak/documents.h"
#include "tools/soak/frame_judge.h"
#include "tools/soak/hold_ups.h"
#include "tools/soak/operators.h"
#include "tools/start_player.h"
#include "zyk/kthread.h"

namespace tools {
namespace {

using namespace board;
using std::to_string;

constexpr unsigned SETTLING_MS = 4000;  // longer than a fault is held
class Soak {
  public:
    Soak(const std::string& folder, const SoakOptions& options);
    void ended(End how);

    SoakReport report;

  private:
    // Each has a mood of its own: what is rare in a mixture of everything is common in some of them.
    struct Round {
        std::vector<const Action*> choices[LANES];  // each as often as its weight says
        unsigned longest_rest_ms[LANES] = {};
    };
    struct State {
        Walls walls;
        Census with_walls, bare;
    };

    void conduct();
    void plan_round(uint64_t end);
    void operate(Lane lane);
    void act(const Action& action, Dice& dice);
    void show_first_walls();
    Census bare_census();
    void judge(const State& fresh);
    void watch();
    void miss_field(FieldUnit unit, unsigned number, unsigned missed, uint64_t ticks);
    void print(char c);
    void find(const Findings& findings, const std::string& where = "");
    bool in_round() const { return _shop && clock_now < _shop->round_end; }
    std::string time() const { return to_string(double(clock_now - _start) / TICKS_PER_S) + " s"; }

    const std::string _folder;
    const SoakOptions _options;
    Dice _dice;
    HoldUps _hold_ups;
    uint64_t _start = 0;
    Workshop* _shop = nullptr;
    FrameJudge _frames;
    Round _round;
    unsigned _working = 0;  // operators amid an action
    bool _over = false;
    Event _end{[] { card_end(End::FINISHED); }};
};

Soak* soak;

Soak::Soak(const std::string& folder, const SoakOptions& options)
    : _folder(folder), _options(options), _dice(options.seed), _hold_ups(~options.seed) {
    // Some cards are 25 or 50 days old, and what counts milliseconds in 32 bits is about to run over.
    const uint64_t overflow_ms = uint64_t(options.seed % 3) << 31;
    clock_now = _start = overflow_ms ? (overflow_ms - 15'000 - _dice.up_to(100'000)) * TICKS_PER_MS : 0;
    rtc_ignores_host = true;
    duart_output(0, [this](char c) { print(c); });
    cpu_on_branch([](uint32_t left) {
        return soak->in_round() ? soak->_hold_ups.at_branch(left) : BranchPause{0, 1000};
    });
    on_missed_field = [](FieldUnit unit, unsigned number, unsigned missed, uint64_t ticks) {
        if (soak->in_round()) soak->miss_field(unit, number, missed, ticks);
    };
    new SideBySide([this] { watch(); });
    _frames.forgives_new_streams = true;
    new SideBySide([this] { _frames.watch([this](const Findings& wrong) { find(wrong); }); });
    for (unsigned lane = 0; lane < LANES; ++lane) new SideBySide([=, this] { operate(Lane(lane)); });
    new SideBySide([this] {
        try {
            conduct();
        } catch (const std::exception& error) {
            find({error.what()});
        }
    });
}

// ---- The course of a run

// A peer's millisecond of patience, cut short by an answer.
void await_firmware() {
    constexpr unsigned STEPS = 4;
    const uint32_t seen = core_link().changes();
    for (unsigned n = 0; n < STEPS && core_link().changes() == seen; ++n)
        SideBySide::pause(TICKS_PER_MS / STEPS);
}

void show(Peer& peer, int output, const Members& windows) {
    const std::string layout = Members().raw("windows", windows.json()).json();
    rpc_result(peer, "set.output.layout", Members().number("output_id", output).raw("layout", layout).json());
}

void clear_walls(Peer& peer) {
    for (const int output : {1, 2, 3, 4}) show(peer, output, {});
}

// The captions' font takes its memory when it is first used, and keeps it.
void show_captions(Peer& peer) {
    Members window;
    window.text("type", "video").number("width", 640).number("height", 360).number("src", 5);
    show(peer, 1, Members().raw("1", window.raw("props", R"({"show_captions":true})").json()));
    talk(peer, {"set", "captionDecodeService", "4", "1"});
    SideBySide::pause_ms(1000);
    talk(peer, {"set", "captionDecodeService", "4", "0"});
}

void Soak::conduct() {
    Peer& peer = *new Peer(core_link(), await_firmware);
    while (!peer.has_channel(TRAP_CHANNEL)) SideBySide::pause_ms(50);
    _shop = new Workshop(peer, _folder);
    _shop->take_stock();
    show_captions(peer);
    show_first_walls();
    SideBySide::pause_ms(SETTLING_MS);
    const State fresh = {look_at_walls(), take_census(), bare_census()};

    for (uint64_t left = uint64_t(_options.seconds * TICKS_PER_S); left > 0 && report.findings.empty();) {
        const uint64_t length = std::min(left, _dice.of({5, 15, 30, 60, 120, 300}) * TICKS_PER_S);
        left -= length;
        show_first_walls();
        plan_round(clock_now + length);
        SideBySide::pause(length);
        while (_working) SideBySide::pause_ms(100);
        judge(fresh);
    }
    _over = true;
    _end.in(0);
}

void Soak::plan_round(uint64_t end) {
    const bool everything = report.rounds++ == 0 || _dice.one_in(3);
    _shop->round_end = end;
    duart_take_time();
    _round = {};
    for (const Action& action : ACTIONS) {
        auto& choices = _round.choices[action.lane];
        choices.insert(choices.end(), action.weight * (everything ? 1 : _dice.of({0, 0, 1, 1, 4})), &action);
    }
    for (unsigned& rest : _round.longest_rest_ms)
        rest = report.rounds == 1 ? 300 : _dice.of({500, 2000, 8000});
}

// In bursts, some of which begin on a beat that all operators share: so changes meet in one frame.
void Soak::operate(Lane lane) {
    constexpr uint64_t BEAT = 500 * TICKS_PER_MS;
    for (Dice dice(_options.seed * LANES + lane + 0x5EED);;) {
        const uint64_t rest = dice.below(_round.longest_rest_ms[lane] * TICKS_PER_MS + 1);
        SideBySide::pause(rest);
        if (dice.one_in(2) || !in_round()) SideBySide::pause(BEAT - clock_now % BEAT);
        for (unsigned burst = 1 + dice.up_to(15); burst > 0; --burst) {
            if (!in_round() || _round.choices[lane].empty()) break;
            act(*dice.of(_round.choices[lane]), dice);
        }
    }
}

void Soak::act(const Action& action, Dice& dice) {
    if (_options.verbose) std::printf("[%s: %s]\n", time().c_str(), action.name);
    ++_working;
    try {
        action.run(*_shop, dice);
        ++report.actions[action.name].done;
    } catch (const LinkError& error) {
        find({error.what()}, std::string(action.name) + ": ");
    } catch (const std::runtime_error& error) {
        ++report.actions[action.name].refused;
        if (_options.verbose)
            std::printf("[%s: %s refused: %s]\n", time().c_str(), action.name, error.what());
    }
    --_working;
}

// ---- Judging

// A layout gets only those streams and objects that the other displays leave.
void Soak::show_first_walls() {
    clear_walls(_shop->peer);
    play_file(_shop->peer, _folder + "/start");
}

// An open font takes more memory with the glyphs that it has drawn, so all are opened anew.
Census Soak::bare_census() {
    Peer& peer = _shop->peer;
    clear_walls(peer);
    for (const auto& [slot, file] : _shop->first_files) site_command(peer, "reload", slot);
    SideBySide::pause_ms(1500);
    Census census = take_census();
    census["shared regions"] = long(peer.regions().size());
    return census;
}

bool keeps_a_file(Peer& peer) try {
    const std::string note = to_string(clock_now);
    file_write(peer, "round.txt", note);
    return file_read(peer, "round.txt") == note;
} catch (const std::runtime_error&) {
    return false;
}

void Soak::judge(const State& fresh) {
    SideBySide::pause_ms(2000);  // a new raster takes its time
    Findings findings = check_video();

    _shop->put_back();
    show_first_walls();
    SideBySide::pause_ms(SETTLING_MS);
    Census with_walls = take_census();
    with_walls.erase("free page memory");
    for (const std::string& line : compare_walls(fresh.walls, _folder)) findings.push_back(line);
    for (const std::string& line : compare(fresh.with_walls, with_walls))
        findings.push_back("walls up, " + line);
    for (const std::string& line : compare(fresh.bare, bare_census()))
        findings.push_back("no walls, " + line);

    if (!keeps_a_file(_shop->peer))
        findings.push_back("The CompactFlash card is not mounted, or keeps no file.");
    find(findings);
}

void Soak::watch() {
    constexpr unsigned HOST_SECONDS = 300;  // a loop that lets no card time pass ends the process
    for (ThreadWatch threads;; SideBySide::pause_ms(4000)) {
        alarm(HOST_SECONDS);
        find(threads.look());
    }
}

// When one is missed a picture stands still for a frame, which nobody sees. An input that changes its signal
// may interrupt several times at once.
void Soak::miss_field(FieldUnit unit, unsigned number, unsigned missed, uint64_t ticks) {
    constexpr uint64_t SHORTEST = 25 * TICKS_PER_MS;
    if (ticks < SHORTEST) return;
    report.most_missed = std::max(report.most_missed, missed);
    const std::string who =
        unit == FieldUnit::OUTPUTS ? "The outputs have" : "Input " + to_string(number + 1) + " has";
    if (missed > 1)
        find({who + " missed " + to_string(missed) + " interrupts in " + to_string(ticks / TICKS_PER_MS) +
              " ms: " + who_is_busy()});
}

void Soak::print(char c) {
    constexpr size_t KEPT = 16'000;
    report.fingerprint = (report.fingerprint ^ uint8_t(c) ^ clock_now << 8) * 0x100000001B3;
    if (_options.verbose && c == '\r') std::printf("    [%s]\n", time().c_str());
    if (_options.verbose && c != '\r' && c != '\n') std::putchar(c);
    // A line feed is sent with the next character, whoever prints it: lines are told by their returns.
    if (_shop && c != '\n' && !std::strncmp(mv::kthread_name(mv::kthread_self()), "cfg_client", 16))
        _shop->screen += c;
    report.console += c;
    if (report.console.size() > 2 * KEPT) report.console.erase(0, KEPT);
}

void Soak::find(const Findings& findings, const std::string& where) {
    for (const std::string& finding : findings) report.findings.push_back(time() + ": " + where + finding);
    if (!findings.empty()) _end.in(0);
}

void Soak::ended(End how) {
    alarm(0);
    report.seconds = unsigned((clock_now - _start) / TICKS_PER_S);
    const std::string& text = report.console;
    if (const size_t panic = std::min(text.find("panic["), text.find("panic: ")); panic != text.npos)
        find({text.substr(panic, text.find('\r', panic) - panic)});
    if (how != End::FINISHED || (!_over && report.findings.empty()))
        find({how == End::RESET ? "The card was reset." : "The card has stopped."});
}

}  // namespace

const SoakReport& soak_begin(const std::string& folder, const SoakOptions& options) {
    soak = new Soak(folder, options);
    return soak->report;
}

void soak_ended(End how) { soak->ended(how); }

}  // namespace tools

/*
 * Carries frames between a far end and the card's Ethernet port as events in card time, one lane
 * for each direction. carry() is the way in for both: it applies the losses, swaps and doublings,
 * then puts the frame in its lane, which computes the arrival and delivers in order. The card's
 * frames also start the polling of a far end that has a poll interval, and poll() then keeps
 * itself scheduled.
 */
#include "tests/support/net/wire.h"

#include <utility>

#include "board/chips/ethernet/etsec.h"

namespace mv {

using namespace std::chrono;

void FarEnd::send(const Frame& frame) { _wire->carry(frame, true); }

// ---- Lanes

void Wire::Lane::put(const Frame& frame) {
    constexpr u64 LATENCY = 20 * board::TICKS_PER_US, GAP = 24;
    // A frame starts after the latency or when the one before has arrived, whichever is later. At
    // 8 ns a byte, one of 64 bytes with its gap of 24 takes 704 ns.
    const u64 begin = std::max(board::clock_now + LATENCY, _under_way.empty() ? 0 : _under_way.back().first);
    _under_way.emplace_back(begin + (frame.size() + GAP) * 8 * board::TICKS_PER_US / 1000, frame);
    _arrival.at(_under_way.front().first);
    // A held frame now follows this one, which is the swap. release() empties _held before it
    // calls put(), so the recursion ends there.
    release();
}

bool Wire::Lane::hold(const Frame& frame) {
    if (_held) return false;
    _held = frame;
    // If no other frame comes within 5 ms, the held one goes alone, late but not lost.
    _alone.in(5 * board::TICKS_PER_MS);
    return true;
}

void Wire::Lane::release() {
    if (_held) put(*std::exchange(_held, std::nullopt));
}

void Wire::Lane::deliver() {
    const Frame frame = std::move(_under_way.front().second);
    // The queue and the next arrival are settled before the call, because receiving may put new
    // frames in this lane.
    _under_way.pop_front();
    if (!_under_way.empty()) _arrival.at(_under_way.front().first);
    _arrive(frame);
}

// ---- The wire

Wire::Wire(unsigned unit, FarEnd& far_end)
    : _unit(unit),
      _to_card([unit](const Frame& frame) { board::etsec_receive(unit, frame); }),
      _from_card([this](const Frame& frame) { _far_end->take(frame); }) {
    board::etsec_on_frame(unit, [this](const Frame& frame) { carry(frame, false); });
    connect(far_end);
    plug(true);
}

void Wire::connect(FarEnd& far_end) {
    _far_end = &far_end;
    far_end._wire = this;
}

void Wire::plug(bool in) { board::phy(_unit).link = in; }

void Wire::carry(const Frame& frame, bool to_card) {
    if (!to_card && _far_end->poll_ticks() && !_poll.scheduled()) _poll.in(0);
    // A chance of zero draws no number, so switching one fault off doesn't use up the sequence for
    // the others.
    const auto happens = [&](double chance) { return chance > 0 && _random() < chance * _random.max(); };
    Lane& lane = to_card ? _to_card : _from_card;
    if ((loses && loses(frame, to_card)) || happens(faults.lose)) {
        ++lost;
    } else if (happens(faults.swap) && lane.hold(frame)) {
        ++swapped;
    } else {
        lane.put(frame);
        if (!happens(faults.twice)) return;
        lane.put(frame);
        ++doubled;
    }
}

void Wire::poll() {
    microseconds lead{};
    if (_far_end->paced) {
        // The host time at which the card would have started had it kept pace. With the card at 30
        // ms and the host at 25 ms, it lies 5 ms before _power_on, and the far end may wait 5 ms.
        // If the card is more than 20 ms behind, the start moves instead, so it never races to
        // catch up.
        const auto as_if = steady_clock::now() - microseconds(board::clock_now / board::TICKS_PER_US);
        if (!_power_on || as_if - *_power_on > 20ms) _power_on = as_if;  // a debt is forgotten
        lead = std::max(duration_cast<microseconds>(*_power_on - as_if), 0us);
    }
    _far_end->poll(lead);
    if (_far_end->poll_ticks()) _poll.in(_far_end->poll_ticks());
}

}  // namespace mv

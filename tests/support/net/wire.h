// The cable in one of the card's Ethernet ports, and what is at its far end. It runs in card time, as events:
// far ends, and what a test hangs on them, never call the firmware.
#pragma once
#include <chrono>
#include <deque>
#include <functional>

#include "board/processor/clock.h"
#include "tests/support/net/frames.h"

namespace mv {

class Wire;

class FarEnd {
  public:
    virtual ~FarEnd() = default;
    void send(const Frame& frame);  // to the card

    // With a far end that talks to other processes or threads: from the card's first frame on, card time
    // keeps to the host's clock.
    bool paced = false;

  private:
    friend Wire;
    virtual void take(const Frame& frame) = 0;  // from the card
    // One that has sockets looks at them so often, and may wait for them as long as the card is ahead.
    virtual u64 poll_ticks() const { return 0; }
    virtual void poll(std::chrono::microseconds /*patience*/) {}

    Wire* _wire = nullptr;
};

class Wire {
  public:
    Wire(unsigned unit, FarEnd& far_end);  // plugged in
    void connect(FarEnd& far_end);         // in place of the one before
    void plug(bool in);

    // The chance of each frame in either direction; every run meets the same faults.
    struct Faults {
        double lose = 0, twice = 0, swap = 0;
    } faults;
    unsigned lost = 0, doubled = 0, swapped = 0;
    std::function<bool(const Frame& frame, bool to_card)> loses;  // chosen frames, or just watches

  private:
    friend FarEnd;
    // One direction, at a gigabit a second.
    class Lane {
      public:
        explicit Lane(std::function<void(const Frame&)> arrive) : _arrive(std::move(arrive)) {}
        void put(const Frame& frame);
        bool hold(const Frame& frame);  // until the next one has passed; false: one is held already

      private:
        void release();
        void deliver();

        std::function<void(const Frame&)> _arrive;
        std::deque<std::pair<u64, Frame>> _under_way;  // with the time of its arrival
        std::optional<Frame> _held;
        board::Event _arrival{[this] { deliver(); }}, _alone{[this] { release(); }};
    };

    void carry(const Frame& frame, bool to_card);
    void poll();

    const unsigned _unit;
    FarEnd* _far_end = nullptr;
    Lane _to_card, _from_card;
    std::mt19937 _random;
    std::optional<std::chrono::steady_clock::time_point> _power_on;  // by the host's clock, once paced
    board::Event _poll{[this] { poll(); }};
};

}  // namespace mv

// Signals over time against faults. In the body of a StartedCard a log notes when each fault of each input
// rises and falls, and that the registry and the status packet agree:
//
//     FaultLog log;
//     board::input_signal_set("3 frozen");
//     log.watch_until(2000);
//     log.expect(2, {{FAULT_VIDEO_FROZEN, RISES, 1640, 1700}});
#pragma once
#include <array>
#include <bitset>
#include <vector>

#include "libvisin/video_input.h"
#include "sw/fpga_reg_if.h"

namespace mv {

visin::VideoInput& video_input(u32 input);
input_status_t status_of(u32 input);

// On a card that has just come up, lets every fault that waits ten seconds or more rise now.
void settle_faults();

constexpr bool RISES = true, FALLS = false;

// Times are milliseconds since the log was made; it looks every ten.
class FaultLog {
  public:
    struct Change {
        u32 input;
        visin_fault_id_t id;
        bool state;
        u32 time;
    };
    struct Expected {
        visin_fault_id_t id;
        bool state;
        u32 earliest, latest;
    };

    FaultLog();
    u32 now() const;
    void watch_until(u32 time);
    const std::vector<Change>& changes() const { return _changes; }

    // Of the faults that are named, or `quiet`, the input had just these changes, each fault's in this order.
    // No fault of another input has changed.
    void expect(u32 input, const std::vector<Expected>& expected,
                const std::vector<visin_fault_id_t>& quiet = {}) const;

  private:
    using Faults = std::bitset<MAX_FAULTS>;
    static Faults look_at(u32 input);

    u64 _start;
    std::array<Faults, MAX_VID_INPUTS> _faults;
    std::vector<Change> _changes;
};

}  // namespace mv

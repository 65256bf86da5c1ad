/*
 * Records when faults of the inputs rise and fall, in ms since the log was made. The constructor
 * takes a first look, watch_until() compares later looks with the one before and notes the
 * changes, and expect() judges them at the end. Each look also checks that the status packet
 * agrees with the fault registry. settle_faults() belongs before the log, or the faults it hurries
 * would show up as changes.
 */
#include "tests/support/video/fault_log.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "board/fpga/inputs/input_signal.h"
#include "sw/sdi/input_table.h"
#include "sw/sdi/visin_counts.h"
#include "zyk/clock.h"

namespace mv {

visin::VideoInput& video_input(u32 input) { return *visin_input_table()->get(input); }

input_status_t status_of(u32 input) {
    input_status_t packet = {};
    video_input(input).buildStatusPkt(&packet);
    return packet;
}

// Such things do not come with every look, so their faults need a wait.
static bool is_sent(const board::InputSignal& signal, visin_fault_id_t id) {
    if (id == FAULT_TELETEXT_LOSS) return signal.teletext;
    if (id == FAULT_AFD_LOSS) return signal.afd.has_value();
    // Only the first entry of each array counts as sent with captions; the faults of the other
    // entries are treated as those of missing things.
    return signal.captions && (id == FAULT_CC_LOSS[0] || id == FAULT_708_SERVICE_LOSS[0] ||
                               id == FAULT_XDS_LOSS || id == FAULT_RATING_LOSS);
}

void settle_faults() {
    for (u32 input = 0; input < visinit_num_video_inputs(); ++input) {
        IFaultMgr& registry = video_input(input).getFaultMgr();
        for (u32 n = 0; n < MAX_FAULTS; ++n) {
            const auto id = visin_fault_id_t(n);
            if (registry.getWait(id) >= 10'000 && !is_sent(board::input_signal(input), id))
                registry.setWait(id, 0);
        }
    }
    // Time for the faults that no longer wait to rise, so that a log made next has them in its
    // first look.
    sleep_ms(200);
}

FaultLog::Faults FaultLog::look_at(u32 input) {
    const IFaultMgr& registry = video_input(input).getFaultMgr();
    // Registry and packet are read one after the other, so a fault that changes in between makes
    // them differ. Only a second mismatch counts as a failure.
    for (int attempt = 0;; ++attempt) {
        Faults faults;
        FaultSet bits;
        for (u32 n = 0; n < MAX_FAULTS; ++n) {
            const auto id = visin_fault_id_t(n);
            if (!registry.isSet(id)) continue;
            faults.set(n);
            // Builds from the registry the word and bit layout that the packet uses, so the two
            // sets compare directly.
            bits.setBit(registry.wordOf(id), registry.bitOf(id), true);
        }
        if (status_of(input).faults == bits) return faults;
        if (attempt) {
            ADD_FAILURE() << "The packet of input " << input << " differs from its registry.";
            return faults;
        }
        sleep_ms(1);  // a fault was just being fed
    }
}

FaultLog::FaultLog() {
    for (u32 input = 0; input < visinit_num_video_inputs(); ++input) _faults[input] = look_at(input);
    _start = uptime_ms();
}

u32 FaultLog::now() const { return u32(uptime_ms() - _start); }

void FaultLog::watch_until(u32 time) {
    // Ends at the first failure, as a lasting mismatch would otherwise be reported again in each
    // step.
    while (now() < time && !testing::Test::HasFailure()) {
        timeout_t step;
        // Steps of 10 ms, the last one cut so that a look falls on `time`: from 0, watch_until(25)
        // looks at about 10, 20 and 25.
        timeout_at_ms(&step, _start + std::min(now() + 10, time));
        timeout_complete(&step);
        for (u32 input = 0; input < visinit_num_video_inputs(); ++input) {
            const Faults faults = look_at(input), changed = faults ^ _faults[input];
            _faults[input] = faults;
            if (changed.none()) continue;
            // A change carries the time of the look that found it, which can be a step later than
            // the change itself.
            for (u32 id = 0; id < MAX_FAULTS; ++id)
                if (changed[id]) _changes.push_back({input, visin_fault_id_t(id), faults[id], now()});
        }
    }
}

void FaultLog::expect(u32 input, const std::vector<Expected>& expected,
                      const std::vector<visin_fault_id_t>& quiet) const {
    const auto verb = [](bool state) { return state ? " rises" : " falls"; };
    std::set<visin_fault_id_t> judged(quiet.begin(), quiet.end());
    for (const Expected& e : expected) judged.insert(e.id);
    std::vector<Expected> open = expected;
    for (const Change& c : _changes) {
        // On this input only faults named in `expected` or `quiet` are judged. A change on another
        // input is a failure whatever the fault.
        if (c.input == input && !judged.count(c.id)) continue;
        // Takes the first open entry for the fault, so entries for the same fault must be in order
        // of time: a rise at 100 before its fall at 500. A change that doesn't fit leaves the
        // entry open, and it is then reported as missing too.
        const auto e = std::ranges::find(open, c.id, &Expected::id);
        if (c.input == input && e != open.end() && e->state == c.state && c.time >= e->earliest &&
            c.time <= e->latest)
            open.erase(e);
        else
            ADD_FAILURE() << "Fault " << c.id << " of input " << c.input << verb(c.state) << " at " << c.time;
    }
    for (const Expected& e : open)
        ADD_FAILURE() << "Missing: fault " << e.id << verb(e.state) << " at " << e.earliest << " to "
                      << e.latest;
}

}  // namespace mv

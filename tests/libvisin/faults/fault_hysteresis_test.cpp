/*
 * Feeds strings of samples, 100 ms apart, to the debouncers that FaultHystFactory makes, and
 * compares the state after each sample with an expected string. The fault id alone chooses the
 * kind of debouncer; wait and hold are passed with each update. The debouncers read a clock that
 * the test moves by hand. They come from fixed pools, so fault_pools_install() has to run before
 * anything is created, and nothing can be given back.
 */
#include "libvisin/faults/fault_hysteresis.h"

#include "libvisin/faults/fault_table.h"
#include "tests/support/card_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

// Readers see the value of the last update(), not sample() itself, so set() has to do both steps.
struct SetTime : visin::TimeStamp {
    u64 now = 0;
    u64 sample() override { return now; }
    void set(u64 ms) {
        now = ms;
        update();
    }
};

// A sample every 100 ms: '#' is true, 'r' a reset in its place. Returns the state after each.
std::string states(FaultHysteresis& fault, SetTime& time, u32 wait, u32 hold, const std::string& samples) {
    std::string seen;
    for (const char sample : samples) {
        time.set(time.now + 100);
        if (sample == 'r')
            fault.reset();
        else
            fault.update(sample == '#', wait, hold);
        seen += fault.isSet() ? '#' : '.';
    }
    return seen;
}

using Debouncer = CardTest;

TEST_F(Debouncer, RisesAfterItsWaitAndFallsAfterItsHold) {
    // One fault id to stand for each kind.
    enum : u32 { COUNT = 2, FRAMES = 9, INVERTED = 11, TIME = 15, IMMEDIATE = 98 };
    const struct {
        // The wait counts samples for COUNT, FRAMES and INVERTED and milliseconds for TIME;
        // IMMEDIATE ignores it. COUNT needs more true samples in a row than its wait (2 rises on
        // the third), FRAMES as many (3 rises on the third). INVERTED is set by a single false
        // sample and starts its hold once the wait's true samples are complete. The hold is in
        // milliseconds from the first sample that speaks for the fall, and that sample itself
        // never ends the fault, even with a hold of 0.
        u32 id, wait, hold;
        const char *samples, *states;
    } cases[] = {
        // clang-format off
        {COUNT, 0, 200,     ".#....#",
                            ".###..#"},
        {COUNT, 2, 0,       "##.###..###",
                            ".....##...#"},
        {COUNT, 2, 300,     "###..#.....",  // a true sample starts the hold again
                            "..#######.."},
        {COUNT, 2, 900,     "####r###",
                            "..##...#"},
        {IMMEDIATE, 9, 100, ".#...#r.",
                            ".##..#.."},
        {TIME, 300, 200,    "###.#########...###",
                            ".......########...."},
        {TIME, 301, 0,      "######",
                            "....##"},
        {TIME, 0, 0,        "#.##..",
                            "...##."},
        {TIME, 200, 900,    "####r###r#.",
                            "..##...#..."},
        {FRAMES, 3, 200,    ".##.####....",
                            "......####.."},
        {FRAMES, 3, 0,      "####",  // frozen from the first frame on
                            "..##"},
        {FRAMES, 3, 900,    ".####r###",
                            "...##...#"},
        {FRAMES, 0, 0,      "..#...",
                            "..##.."},
        {INVERTED, 3, 200,  "###.##.######",
                            "...########.."},
        {INVERTED, 3, 900,  "..r##.",
                            "##...#"},
        {INVERTED, 0, 0,    "#.###",
                            ".##.."},
        // clang-format on
    };
    run([&] {
        fault_pools_install();
        // With 650 ms left, the wrap falls between the sixth and the seventh sample of a row.
        for (const u64 start : {u64(0), (u64(1) << 32) - 650}) {  // the low word wraps on the way
            for (const auto& c : cases) {
                SetTime time;
                time.set(start);
                FaultHysteresis* fault = FaultHystFactory::create(visin_fault_id_t(c.id), &time);
                EXPECT_EQ(states(*fault, time, c.wait, c.hold, c.samples), c.states) << "row " << &c - cases;
            }
        }
    });
}

TEST_F(Debouncer, AShorterWaitHelpsWhoIsWaiting) {
    run([] {
        fault_pools_install();
        for (const u32 id : {2, 9, 13, 15}) {
            SetTime time;
            FaultHysteresis* fault = FaultHystFactory::create(visin_fault_id_t(id), &time);
            EXPECT_EQ(states(*fault, time, 9000, 0, ".#####"), "......") << id;
            // The run of true samples has been kept all along and is measured against the wait
            // passed now, so the first sample already sets the fault. Once it is set, only a false
            // sample or a reset can lead to its end.
            EXPECT_EQ(states(*fault, time, 3, 0, "##"), "##") << id;
            EXPECT_EQ(states(*fault, time, 9000, 0, "##"), "##") << id << ": a longer one takes nothing back";
        }
    });
}

TEST_F(Debouncer, EachFaultHasItsKind) {
    run([] {
        fault_pools_install();
        for (u32 id = 0; id < 228; ++id) {
            const bool immediate = id == 92 || id == 94 || id == 96 || id == 98 || id == 153 ||
                                   (id >= 191 && id <= 196) || id >= 209;
            // A wait of 3 tells the kinds apart: they rise on the fourth, third, second or first
            // true sample. On the second, 100 ms have passed, which is more than 3 ms. The
            // inverted one is set by the leading false sample.
            const char* expected = id == 2 || id == 7    ? "....##"
                                   : id == 9 || id == 13 ? "...###"
                                   : id == 11            ? "####.."
                                   : immediate           ? ".#####"
                                                         : "..####";
            SetTime time;
            FaultHysteresis* fault = FaultHystFactory::create(visin_fault_id_t(id), &time);
            EXPECT_EQ(states(*fault, time, 3, 0, ".#####"), expected) << "fault " << id;
        }
    });
}

TEST_F(Debouncer, TheTimeStandsStillBetweenUpdates) {
    run([] {
        visin::TimeStamp& time = *visinit_aux_object();
        time.init();
        time.update();
        const u64 before = time.milliseconds();
        sleep_ms(2500);
        EXPECT_EQ(time.milliseconds(), before);
        time.update();
        EXPECT_EQ(time.milliseconds(), uptime_ms());
        EXPECT_EQ(time.seconds(), 2u);
    });
}

TEST_F(Debouncer, APoolThatIsMissingOrEmptyGivesNull) {
    // Takes objects until the pool is empty; it ends only because the pools are finite.
    const auto count = [](auto make) {
        u32 n = 0;
        while (make()) ++n;
        return n;
    };
    run([&] {
        const auto debouncer = [] { return FaultHystFactory::create(FAULT_VIDEO_FROZEN, nullptr); };
        const auto type = [] {
            return FaultTypeFactory(nullptr, nullptr).create(FAULT_AUDIO_TOO_LOUD[3], 1, 2, 3);
        };
        const auto factory = [] { return new FaultTypeFactory(nullptr, nullptr); };
        EXPECT_EQ(count(debouncer) + count(type) + count(factory), 0u);
        fault_pools_install();
        // 8208 is 36 factories times 228 fault ids, and there are two debouncers for each of
        // those.
        EXPECT_EQ(count(debouncer), 16416u);
        EXPECT_EQ(count(type), 8208u);
        EXPECT_EQ(count(factory), 36u);
    });
}

TEST_F(Debouncer, CannotBeDeleted) {
    expect_panic("abort", [] {
        fault_pools_install();
        delete new FaultHystTime(nullptr);
    });
    EXPECT_TRUE(printed("assertion \"delete not supported\" failed"));
}

}  // namespace
}  // namespace mv

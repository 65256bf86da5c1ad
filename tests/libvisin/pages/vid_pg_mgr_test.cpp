/*
 * Checks how the page manager chooses the picture that each output frame reads, first by the play
 * lists it builds and then by simulation. FrameSync derives from the manager, feeds it input and
 * output events in the order of a simulated time and notes which picture each output frame gets.
 * The counters that the manager reads are overridden to return the same simulated time, so minutes
 * of video need no real waiting. Most simulations discard a first stretch while the manager
 * settles, then judge the steps between pictures, their ages or their fields.
 */
#include "libvisin/pages/vid_pg_mgr.h"

#include <algorithm>
#include <set>

#include "bsp/serial/late_prints.h"
#include "tests/support/card_test.h"
#include "zyk/clock.h"

namespace mv::visin {
namespace {

// A row is its advance, then 's' for the sync point, 'd' where it may drop and 'r' where it may repeat.
std::string play_list(u32 in, u32 out, bool interlaced = false, u32 size = 30) {
    // Returns the rows followed by "." if the list closes on itself within `size` rows, or by
    // "..." if it does not.
    std::vector<VidPgMgr::playout_t> list(size);
    bool field_pair;
    const bool closed = VidPgMgr::buildPlayList(in, out, interlaced, interlaced, false, list.data(), size,
                                                &field_pair, false);
    std::string text = field_pair ? "pairs " : "";
    for (const auto& row : list) {
        // The first row that is not valid ends the list, which may be much shorter than the array.
        if (!row.valid) break;
        text += std::to_string(row.advance) + (row.syncPoint ? "s" : "") + (row.dropAdjust ? "d" : "") +
                (row.repeatAdjust ? "r " : " ");
    }
    return text + (closed ? "." : "...");
}

// The advances of a closed list add up to the ratio of the rates: 50 into 60 moves 5 pictures in 6
// rows, 60 into 25 moves 2 + 2 + 3 + 2 + 3 = 12 in 5. 59 into 60 would need 60 rows, so three rows
// leave it open.
TEST(PlayLists, SpreadRepeatsAndDropsEvenly) {
    EXPECT_EQ(play_list(60, 60), "1sdr .");
    EXPECT_EQ(play_list(50, 50, true), "pairs 1sdr 1 .");
    EXPECT_EQ(play_list(50, 60), "1r 1r 1r 1r 1s 0d .");
    EXPECT_EQ(play_list(60, 50, true), "1d 1d 1d 1d 2sr .");
    EXPECT_EQ(play_list(30, 60), "1sr 0d .");
    EXPECT_EQ(play_list(24, 60), "1r 0 1s 0 0d .");
    EXPECT_EQ(play_list(60, 25), "2d 2d 3r 2d 3sr .");
    EXPECT_EQ(play_list(50, 60, false, 6), "1r 1r 1r 1r 1s 0d .");
    EXPECT_EQ(play_list(59, 60, false, 3), "1dr 1dr 1sdr ...");
    EXPECT_EQ(play_list(60, 60, true, 1), "pairs 1sdr ...");
    EXPECT_EQ(play_list(0, 60), "...");
}

// An input and an output that run freely, and the pictures that the output gets.
struct FrameSync : VidPgMgr {
    struct Shown {
        int picture;  // they count from 0; the even ones are first fields
        // Measured from the moment the picture began to be written, so it is complete once its age
        // reaches one input period. The sum leaves out first_us and holds only while that is 0,
        // that is, before setInputRate().
        double age_us;
        bool field_fits;
    };

    FrameSync(double in_hz, double out_hz, bool interlaced = false, bool segmented = false)
        : in_period(1e6 / in_hz), out_period(1e6 / out_hz) {
        init(6, 3);
        // Rates are rounded as the firmware knows them: 59.94 and 60 both become 60. The play list
        // then sees no difference, and the manager has to correct the drift from the times it
        // measures.
        setInputProperties(u32(in_hz + 0.5), interlaced, segmented, false);
        setOutputProperties(u32(out_hz + 0.5), interlaced);
    }
    void as_on_the_card() {
        enableSafeAdjust(false);
        enableHold(true);
    }

    // Jumps from event to event, the input first if both fall on the same moment. Times are
    // products of a count and a period, not running sums, so no rounding error builds up over a
    // minute.
    std::vector<Shown> play(double seconds) {
        std::vector<Shown> shown;
        for (const double end = now + seconds * 1e6; now < end;) {
            const double next_in = first_us + pictures * in_period, next_out = phase_us + frames * out_period;
            now = std::min(next_in, next_out);
            if (next_in <= next_out) {
                // The page announced before the event must be the one written after it, since
                // whoever prepares the next write relies on the announcement.
                const u32 announced = getNextWritePage();
                inputEvent(pictures & 1);
                EXPECT_EQ(getCurWritePage(), announced);
                in_page[announced] = pictures++;
                continue;
            }
            const bool field = frames++ & 1;
            outputEvent(field);
            u32 page;
            bool parity;
            // Asked right after the output event, as the answer belongs to the field that has just
            // begun.
            getNextReadPage(&page, &parity);
            shown.push_back({in_page[page], now - in_page[page] * in_period, parity != field});
        }
        return shown;
    }

    void setInputRate(double hz) {  // of the signal: the firmware has not noticed yet
        in_period = 1e6 / hz;
        // Moves the origin so that the next picture is due now. Without it, 100 pictures at 50 Hz
        // followed by a change to 25 Hz would put the next one at 100 * 40 ms = 4 s instead of 2
        // s.
        first_us = now - pictures * in_period;
    }
    void setOutputRate(double hz) {
        out_period = 1e6 / hz;
        phase_us = now - frames * out_period;
        setOutputProperties(u32(hz + 0.5), false);
    }

    // Stands still at 0 when switched off, so a manager that still used it would measure no time
    // at all.
    u64 readFreeCounter() override { return free_counter_runs ? u64(now) : 0; }
    // Wraps every 196608 us and answers only for input 3, the one given to init(), so a question
    // about another input would show.
    u32 readInputCounter(u32 input, bool) override { return input == 3 ? u64(now) % 196608 : 0; }

    double in_period, out_period, first_us = 0, phase_us = 1000, now = 0;
    int pictures = 0, frames = 0, in_page[6] = {};
    bool free_counter_runs = true;
};

// 0 is a repeat, 1 the next picture, 2 a dropped picture, and a negative step goes back in time.
std::set<int> steps(const std::vector<FrameSync::Shown>& shown) {
    std::set<int> all;
    for (size_t i = 1; i < shown.size(); ++i) all.insert(shown[i].picture - shown[i - 1].picture);
    return all;
}

TEST(FrameSync, ShowsWholePicturesInTheirOrder) {
    const struct {
        double in, out;
        std::set<int> steps;
    } cases[] = {
        {50, 60, {0, 1}}, {60, 50, {1, 2}}, {60 / 1.001, 60, {0, 1}}, {60, 60 / 1.001, {1, 2}},
        {60, 60, {1}},    {24, 60, {0, 1}}, {50, 60 / 1.001, {0, 1}}, {60 / 1.001, 50, {1, 2}},
    };
    enum { AS_ON_THE_CARD, SAFE_ADJUST, OWN_COUNTER, MODES };
    for (const auto& c : cases) {
        for (int mode = 0; mode < MODES; ++mode) {
            for (const double phase : {300.0, 7000.0, 15000.0}) {
                SCOPED_TRACE(testing::Message()
                             << c.in << " into " << c.out << ", mode " << mode << ", " << phase);
                FrameSync sync(c.in, c.out);
                sync.phase_us = phase;
                if (mode == AS_ON_THE_CARD) sync.as_on_the_card();
                // In this mode the free counter stands still, so the right result can only come
                // from the input's own counter.
                sync.enableHardwareCounter(mode == OWN_COUNTER);
                sync.free_counter_runs = mode != OWN_COUNTER;
                sync.play(2);
                // Long enough for a slip: 59.94 and 60 Hz part by 0.06 pictures a second, about
                // 3.5 in 58 s.
                const auto shown = sync.play(58);
                // The sets must be equal, so a correction that never happens fails as surely as a
                // wrong one.
                EXPECT_EQ(steps(shown), c.steps);
                const auto [youngest, oldest] = std::ranges::minmax(shown, {}, &FrameSync::Shown::age_us);
                EXPECT_GT(youngest.age_us, sync.in_period - 500) << "it is still being written";
                EXPECT_LT(oldest.age_us, 3.3 * sync.in_period);
            }
        }
    }
}

TEST(FrameSync, CatchesUpAsSoonAsAYoungerPageIsSafe) {
    for (const auto& [in, out] : {std::pair{50, 60}, {24, 60}, {25, 60}, {30, 50}}) {
        for (int missed = 0; missed < 5; ++missed) {
            FrameSync sync(in, out);
            sync.as_on_the_card();
            sync.play(1);
            // Skips output events while the input goes on, so the reader falls behind by that many
            // frames.
            sync.frames += missed;  // by the outputs
            sync.play(2);
            const auto shown = sync.play(2);
            const auto youngest = std::ranges::min(shown, {}, &FrameSync::Shown::age_us);
            // A picture is complete after one input period and may then wait up to one output
            // period to be shown: for 50 into 60, 20000 + 16667 + 1 us.
            EXPECT_LE(youngest.age_us, sync.in_period + sync.out_period + 1)
                << in << " into " << out << ", " << missed << " missed";
        }
    }
}

TEST(FrameSync, KeepsFieldsInPairs) {
    for (const auto& [in, out] : {std::pair{60 / 1.001, 60.0}, {60.0, 60 / 1.001}}) {
        for (const double phase : {5000.0, 21000.0}) {
            FrameSync sync(in, out, true);
            sync.as_on_the_card();
            sync.phase_us = phase;
            ASSERT_TRUE(sync.isFieldPairMode());
            sync.play(2);
            const auto shown = sync.play(58);
            // A drop takes two fields at once, a step of 3, so that first and second fields still
            // alternate.
            EXPECT_EQ(steps(shown), in < out ? (std::set{0, 1}) : (std::set{1, 3}));
            // A repeat shows one field three times, once in the wrong place.
            EXPECT_LE(std::ranges::count(shown, false, &FrameSync::Shown::field_fits), in < out ? 2 : 0);
        }
    }
}

TEST(FrameSync, PullsSegmentedFramesDown) {
    // Covers a whole cycle of the cadence: 10 output fields at 60 Hz, or 8 input fields at 48 Hz,
    // take 166.7 ms.
    for (double phase = 500; phase < 170'000; phase += 9000) {
        SCOPED_TRACE(phase);
        FrameSync sync(48, 60, true, true);
        sync.as_on_the_card();
        sync.phase_us = phase;
        sync.play(2);
        const auto shown = sync.play(2);
        std::string moves, cadence;
        for (size_t i = 1; i < shown.size(); ++i) {
            moves += std::to_string(shown[i].picture - shown[i - 1].picture) + " ";
            EXPECT_TRUE(shown[i].field_fits);
        }
        while (cadence.size() < 2 * moves.size()) cadence += "1 1 1 1 -1 3 -1 3 -1 1 ";
        // The cadence advances 8 fields in 10 steps. It is written out longer than the moves so
        // that they may begin at any point in it; its steps of -1 fetch a field of an earlier
        // frame to keep the parity right.
        EXPECT_NE(cadence.find(moves), std::string::npos) << moves;
    }
}

TEST(FrameSync, CountsItsCorrections) {
    FrameSync slow(60 / 1.001, 60), fast(60, 60 / 1.001), held(60 / 1.001, 60);
    held.as_on_the_card();
    for (FrameSync* sync : {&slow, &fast, &held}) {
        sync->play(2);
        // Forgets the corrections made while settling. The smallest difference starts at a value
        // larger than any expected, so that the first measurement replaces it.
        sync->resetStats();
        EXPECT_EQ(sync->getMinDifferenceUs(), 1u << 24);
        sync->play(50.05);  // the rates part by three pictures
    }
    const auto counts = [](const VidPgMgr& m) {
        return std::vector{m.getRepeatCount(), m.getDropCount(), m.getSafeRepeatCount(),
                           m.getSafeDropCount()};
    };
    // The same drift is counted differently: with safe adjustment as a safe repeat or drop, as on
    // the card as an ordinary repeat.
    EXPECT_EQ(counts(slow), (std::vector<u32>{0, 0, 3, 0}));
    EXPECT_EQ(counts(fast), (std::vector<u32>{0, 0, 0, 3}));
    EXPECT_EQ(counts(held), (std::vector<u32>{3, 0, 0, 0}));
    EXPECT_EQ(slow.getMinInputUs(), 16683u);
    EXPECT_EQ(slow.getMaxInputUs(), 16684u) << "a wrap of the counter is no period";
    EXPECT_NEAR(held.getMinDifferenceUs(), 16666, 50);
    EXPECT_NEAR(held.getMaxDifferenceUs(), 33333, 500);
}

TEST(FrameSync, SetsItsThresholdsByTheRates) {
    FrameSync sync(50, 60);
    const auto thresholds = [&] {
        std::vector<u32> t(4);
        // The arguments are out of order on purpose, so that the four values ascend in the vector.
        sync.getThresholds(&t[0], &t[3], &t[1], &t[2]);
        return t;
    };
    EXPECT_EQ(thresholds(), (std::vector<u32>{20000, 22000, 42000, 44000}));
    sync.setOffsets(100, 1000, 20);
    // With an input period of 20000 the first is 20000 - 100 - 20 = 19880, the second 1000 more,
    // the third one input period after the second, and the last again 1000 more. With fields in
    // pairs, below, that distance is two periods.
    EXPECT_EQ(thresholds(), (std::vector<u32>{19880, 20880, 40880, 41880}));
    sync.setOutputProperties(50, false);
    sync.setInputProperties(0, true, false, false);  // the rates stay
    sync.setOutputProperties(0, true);
    EXPECT_EQ(thresholds(), (std::vector<u32>{19880, 20880, 60880, 61880}));
    sync.setInputProperties(48, true, true, false);
    const std::vector<u32> before = thresholds();
    sync.setOutputProperties(60, true);
    EXPECT_EQ(thresholds(), (std::vector<u32>{15833, before[1], before[2], 38666}));
}

TEST(FrameSync, FollowsAChangeOfRate) {
    FrameSync sync(24, 50);  // a list of 25 rows
    sync.as_on_the_card();
    sync.play(2.3);
    sync.in_period = 20000;
    // Keeps the next picture ahead of now; the shorter period would otherwise make many pictures
    // due at once.
    sync.pictures = int(sync.now / sync.in_period) + 1;
    sync.setInputProperties(50, false, false, false);
    // The change came in the middle of the 25 rows, and the new list is far shorter, so the old
    // position in the list must not be carried over.
    sync.play(1);
    EXPECT_EQ(steps(sync.play(2)), std::set{1});
}

// The reader of a slower input, or for a faster output, would overtake the writer and meet old pictures.
TEST(FrameSync, NeverGoesBackAtAChangeOfRate) {
    const double rates[] = {24, 25, 30 / 1.001, 48, 50, 60 / 1.001, 60};
    constexpr double NOTICED_AFTER = 2;  // pictures
    const auto expect_in_order = [](const std::vector<FrameSync::Shown>& shown) {
        EXPECT_GE(*steps(shown).begin(), 0);
    };
    for (const double in : rates) {
        for (const double out : rates) {
            for (const double next : rates) {
                SCOPED_TRACE(testing::Message() << in << " into " << out << ", then " << next);
                FrameSync sync(in, out);
                sync.as_on_the_card();
                sync.play(2);
                sync.setOutputRate(next);
                expect_in_order(sync.play(2));

                // The signal changes first and the manager learns of it only two pictures later,
                // so it has to keep the order even while its input rate is wrong.
                sync.setInputRate(out);
                expect_in_order(sync.play(NOTICED_AFTER / out));
                sync.setInputProperties(u32(out + 0.5), false, false, false);
                expect_in_order(sync.play(2));
            }
        }
    }
}

TEST_F(CardTest, FrameSyncPrintsForTheInputThatIsDebugged) {
    run([] {
        FrameSync sync(50, 50);
        sync.setDebug(true, 2);
        clear_console();
        sync.play(1);
        EXPECT_EQ(lines(), "");
        late_prints::start(31);
        sync.setDebug(true, 3);
        sync.play(0.02);
        const std::string at_once = "40999 41000 -41000\nod 20000\n";
        EXPECT_EQ(lines(), at_once);
        // The line for the input is printed later than the one for the output, so it needs time to
        // appear.
        sleep_ms(100);
        EXPECT_EQ(lines(), at_once + "id 20000\n");

        clear_console();
        VidPgMgr::playout_t list[4];
        bool field_pair;
        VidPgMgr::buildPlayList(25, 50, false, false, false, list, 4, &field_pair, true);
        EXPECT_EQ(lines(), "[ 0]  1 f01 -40000\n[ 1]  0 .10 -20000\n\n");
    });
}

TEST_F(CardTest, FrameSyncMustBeInitialised) {
    expect_panic("abort", [] { VidPgMgr().inputEvent(false); });
    EXPECT_TRUE(printed("assertion \"initialized\" failed"));
}

}  // namespace
}  // namespace mv::visin

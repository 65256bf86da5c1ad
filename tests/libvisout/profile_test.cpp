/*
 * Lets known stretches of time pass inside profiled scopes and compares the reports on the console
 * with literal text. Samples open and close with their C++ scope, so nesting in a test becomes
 * nesting in the report. The console gathers output, so shown empties it before it calls a report
 * function and returns that report alone.
 */
#include "libvisout/profile.h"

#include "tests/support/card_test.h"
#include "tools/patterns.h"
#include "zyk/clock.h"

namespace mv {
namespace {

class ProfileTest : public CardTest {
  protected:
    static std::string shown(void (*output)()) {
        clear_console();
        output();
        return lines();
    }
};

TEST_F(ProfileTest, RelatesSamplesToTheirFrame) {
    // Lasts 99 s whatever inner_s is. With 10, frame itself takes 79 s and the two draws 20 s, and
    // each is reported without the other's share.
    auto frame = [](u32 inner_s) {
        const ProfileSample outer("frame");
        sleep_s(99 - 2 * inner_s);
        for (int i = 0; i < 2; ++i) {
            const ProfileSample inner("draw");
            sleep_s(inner_s);
        }
    };
    auto expect = [](const char* lines) {
        const std::string text = shown(ProfileSample::output);
        EXPECT_FALSE(tools::found(text, lines).empty()) << text;
    };
    run([&] {
        frame(10);
        expect(
            "^Begin Profile output 990..\nMin\t Avg\t Max\t Time\t #\t Name\n-{52}\n"
            "  0.79\t   0.79\t   0.79\t  790..\t   1\t frame\n"
            "  0.20\t   0.20\t   0.20\t  200..\t   2\t  draw\n\n$");
        // The draws now take 40 s. Time shows this frame alone, but the average covers both
        // frames: (0.20 + 0.40) / 2 = 0.30.
        frame(20);
        expect("  0.20\t   0.30\t   0.40\t  400..\t   2\t  draw\n");
        ProfileSample::resetAll();
        frame(30);
        expect("  0.60\t   0.60\t   0.60\t  600..\t   2\t  draw\n");
        const ProfileSample open("frame");
        expect("^Begin Profile output 0\n");
    });
}

TEST_F(ProfileTest, RefusesToTimeASampleInsideItself) {
    expect_panic("abort", [] {
        const ProfileSample outer("same");
        const ProfileSample inner("same");
    });
    EXPECT_TRUE(printed("Tried to profile a sample which was already being profiled"));
}

TEST_F(ProfileTest, CountsFramesAndTimesScopes) {
    run([] {
        FpsCounter counter;
        // 2997 ticks in 100 s make 29.97.
        for (int i = 0; i < 2997; ++i) counter.tick();
        counter.update();  // no time has passed: the frames still count
        sleep_s(100);
        counter.update();
        clear_console();
        counter.print();
        EXPECT_EQ(lines(), "FPS: 29.97\n");

        {
            const Profile2 scope(1);
            spin_us(30'000);
        }
        {
            const Profile2 scope(1);
            spin_us(12'100);
        }
        // Both scopes add to one ID: 30'000 + 12'100 us = 42.1 ms, printed as 42. Printing also
        // empties the table, so the second report has no entry.
        EXPECT_EQ(shown(Profile2::output), "BEGIN PROFILE2\n  ID[1] = 42\nEND\n");
        EXPECT_EQ(shown(Profile2::output), "BEGIN PROFILE2\nEND\n");
    });
}

}  // namespace
}  // namespace mv

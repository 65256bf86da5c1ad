/*
 * Runs the software PLL without hardware: a subclass answers its hooks with times chosen by the
 * tests and notes what an update decides. One group of tests checks which samples are accepted,
 * how outliers are treated and how the times wrap. The others drive the filter alone to its
 * bounds, or close the loop with a simulated clock that obeys the control value.
 */
#include "sw/sdi/reference/soft_pll.h"

#include <gtest/gtest.h>

#include <cmath>

namespace mv {

// A clock that follows the control value: full scale is 100 ppm.
class TestPll : public SoftPll {
  public:
    TestPll() { setMode(0); }

    // What an update does with a sample: R resynchronises, A applies the control value.
    std::string take(pll_time local, pll_time reference, bool in_holdover = false) {
        // The hooks called from update() read these fields, so they must be set first. The return
        // value has to be true exactly when the update resynchronised.
        _local = local;
        _reference = reference;
        _in_holdover = in_holdover;
        _did.clear();
        const bool resynchronised = update();
        EXPECT_EQ(resynchronised, _did == "R");
        return _did;
    }
    std::string take(s64 error) {
        // Time moves on by one tick so that the reference differs from the last sample's; a
        // repeated time would make the PLL ignore the sample.
        ++_now;
        return take(at(_now + error), at(_now));
    }
    // A time is a count of 300-tick units and a remainder, so 301 becomes {1, 1}.
    static pll_time at(s64 t) { return {u32(t / 300), u16(t % 300)}; }

    void step(s64 error) { filterStep(error); }
    u32 control() const { return _control; }
    s64 output() const { return _output; }
    s64 traced = 0;
    u32 number = 1;

  private:
    void captureOff() override {}
    void captureOn() override {}
    bool sample() override { return true; }
    u32 sequence() override { return number++; }
    pll_time referenceTime() override { return _reference; }
    pll_time localTime() override { return _local; }
    void trace(u32, pll_time, pll_time, s64 error) override { traced = error; }
    bool holdover() override { return _in_holdover; }
    void resync(pll_time, pll_time) override { _did += 'R'; }
    void applyOutput() override { _did += 'A'; }
    u64 spare() override { return 0; }

    s64 _now = 1'000'000'000;
    pll_time _local = {}, _reference = {};
    bool _in_holdover = false;
    std::string _did;
};

TEST(SoftPllTest, OneOutlierIsFilteredAndASecondResynchronises) {
    TestPll pll;
    // An error of 135000 either way is still good, and one tick more is an outlier. The good
    // -135000 between two outliers starts the count again, whereas 135001 followed by -135001 is
    // two in a row, whatever their signs.
    const struct {
        s64 error;
        const char* does;
    } samples[] = {{0, "R"},       {135'000, "A"},  {135'001, "A"}, {-135'000, "A"},
                   {135'001, "A"}, {-135'001, "R"}, {135'001, "A"}, {10, "A"}};
    for (const auto& s : samples) EXPECT_EQ(pll.take(s.error), s.does) << s.error;
    // The error here is just -300, so it is the holdover that forces the resynchronisation.
    EXPECT_EQ(pll.take({1, 0}, {2, 0}, true), "R");
    pll.reset();
    EXPECT_EQ(pll.take(5), "R");
}

TEST(SoftPllTest, ASampleIsNewWhenItsTimesAndNumberAre) {
    TestPll pll;
    EXPECT_EQ(pll.take({9, 0}, {9, 1}), "R");
    EXPECT_EQ(pll.take({9, 0}, {9, 2}), "");
    // The reference {9, 2} was already seen in the sample refused before, so refused samples are
    // remembered too.
    EXPECT_EQ(pll.take({9, 1}, {9, 2}), "");
    // Makes the next sample repeat the previous number, which must be refused although both of its
    // times are new.
    --pll.number;
    EXPECT_EQ(pll.take({9, 2}, {9, 3}), "");
    EXPECT_EQ(pll.take({9, 3}, {9, 4}), "A");
}

TEST(SoftPllTest, TimesWrap) {
    TestPll pll;
    EXPECT_EQ(pll.take({5, 0}, {5, 1}), "R");
    // The reference is one tick before the wrap and the local time seven after it, so the error is
    // 8.
    EXPECT_EQ(pll.take({0, 7}, {0xFFFFFFFF, 299}), "A");
    EXPECT_EQ(pll.traced, 8);
    EXPECT_EQ(pll.take({0xFFFFFFFF, 0}, {0, 0}), "A");
    EXPECT_EQ(pll.traced, -300);
    // The times are half the range apart, 2^31 * 300 = 150 * 2^32 ticks, and this tie counts as
    // negative.
    pll.take({0x80000001, 0}, {1, 0});
    EXPECT_EQ(pll.traced, -(s64(150) << 32));
}

TEST(SoftPllTest, TheControlValueEndsAtItsBoundsInTheErrorsDirection) {
    for (const s64 error : {s64(130'000), s64(1) << 30, s64(150) << 32}) {
        for (const int sign : {1, -1}) {
            TestPll pll;
            pll.step(sign * error);
            EXPECT_EQ(pll.control(), 0x8000u);  // the gains are 0 after a reset
            for (int i = 0; i < 1000; ++i) pll.step(sign * error);
            // The bounds lie 32767 on either side of the middle 0x8000, hence 0xFFFF and 1 and not
            // 0.
            EXPECT_EQ(pll.control(), sign > 0 ? 0xFFFFu : 1u) << error;
            EXPECT_EQ(pll.output(), sign * (s64(32767) << 30));
        }
    }
}

TEST(SoftPllTest, LocksToAReferenceOfAnotherSpeed) {
    TestPll pll;
    const double frame = 27e6 / 60;
    double reference = 1e9, local = reference;
    for (int i = 0; i < 60 * 600; ++i) {
        reference += frame * (1 + 20e-6);
        // A higher control value slows the local clock. The reference is 20 ppm fast, a fifth of
        // full scale, so the control must settle a fifth below the middle, near 26214.
        local += frame * (1 - (pll.control() - 32768.0) / 32768 * 100e-6);
        pll.take(TestPll::at(s64(local)), TestPll::at(s64(reference)));
    }
    EXPECT_LE(std::abs(local - reference), 3);
    EXPECT_NEAR(pll.control(), 0x8000 - 0.2 * 0x8000, 10);
}

}  // namespace mv

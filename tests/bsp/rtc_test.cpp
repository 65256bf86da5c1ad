/*
 * Reads and sets the card's clock chip through a window on the bus, in three settings. The first
 * runs it across year and century ends, and the second restarts the card to see that time went on
 * while it was off. The third puts plain memory in the chip's place, so that a test can choose
 * each register byte and the time never moves by itself. In all of them the window must answer
 * before rtc_init is called, since that call already reads the chip.
 */
#include "bsp/time/rtc.h"

#include <unistd.h>

#include <ctime>

#include "board/processor/bus.h"
#include "tests/support/storage/power.h"
#include "zyk/clock.h"

namespace mv {

constexpr u32 WINDOW = 0xE0110000;

static std::string text(const tm& t) {
    char text[80];
    std::snprintf(text, sizeof text, "%d-%02d-%02d %02d:%02d:%02d", t.tm_year + 1900, t.tm_mon + 1, t.tm_mday,
                  t.tm_hour, t.tm_min, t.tm_sec);
    return text;
}
static std::string time_of(const rtc_t* clock) {
    tm t;
    rtc_get_time(clock, &t);
    return text(t);
}

// Maps the chip at WINDOW before it is initialized; the test that attaches its own memory there
// calls rtc_init directly.
static rtc_t* card_clock() {
    io_write32(0xE0005014, 0xFFFFEE02);  // chip select 2
    io_write32(0xE0005010, WINDOW | 0x1801);
    return rtc_init(0, WINDOW);
}

class RtcTest : public CardTest {};

TEST_F(RtcTest, GoesOnOverTheYearsAndCenturies) {
    run([] {
        const rtc_t* clock = card_clock();
        EXPECT_EQ(time_of(clock), "2024-06-01 12:00:00");
        // A clock that is already attached can't be initialized again.
        EXPECT_EQ(rtc_init(0, WINDOW), nullptr);
        // Years count from 1900 and months from 0, so .tm_year = 199 with .tm_mon = 11 is December
        // 2099.
        static constexpr struct {
            tm before;
            const char* after;
        } cases[] = {
            {{.tm_sec = 58, .tm_min = 59, .tm_hour = 23, .tm_mday = 28, .tm_mon = 1, .tm_year = 128},
             "2028-02-29 00:00:01"},
            {{.tm_sec = 58, .tm_min = 59, .tm_hour = 23, .tm_mday = 31, .tm_mon = 11, .tm_year = 199},
             "2100-01-01 00:00:01"},
            {{.tm_sec = 0, .tm_min = 0, .tm_hour = 0, .tm_mday = 1, .tm_mon = 0, .tm_year = 200},
             "2100-01-01 00:00:03"},
        };
        for (const auto& c : cases) {
            rtc_set_time(clock, &c.before);
            EXPECT_EQ(time_of(clock), text(c.before));
            // Three seconds and a little spare, so that the third tick has surely come: 23:59:58
            // becomes 00:00:01 of the next day.
            sleep_ms(3010);
            EXPECT_EQ(time_of(clock), c.after);
        }
    });
}

TEST_F(RtcTest, ARunningClockPassesItsCheck) {
    run([] {
        rtc_t* clock = card_clock();
        rtc_check_start(clock);
        rtc_check_running(clock);
    });
}

class RtcPowerTest : public PowerTest {};

TEST_F(RtcPowerTest, RunsOnWhileTheCardIsOff) {
    // 02:13:20 on the first of January 2031, far from the host's time, so a clock that was set
    // anew from the host would fail the check.
    static constexpr s32 in_2031 = 1'925'000'000;
    start([] {
        const rtc_t* clock = card_clock();
        tm t;
        rtc_get_time(clock, &t);
        // Before it is set, the clock follows the host's time.
        EXPECT_NEAR(tm_to_time(&t), std::time(nullptr), 5);
        rtc_set_time(clock, time_to_tm(&in_2031, &t));
    });
    // Real time of the host passes here, between the two starts of the card.
    sleep(1);
    start([] {
        tm t;
        rtc_get_time(card_clock(), &t);
        EXPECT_GE(tm_to_time(&t), in_2031 + 1);
        // The upper bound leaves time for the card to start again.
        EXPECT_LT(tm_to_time(&t), in_2031 + 10);
    });
}

// ---- A chip whose bytes a test sets; its oscillator stands still.

class StoppedClockTest : public CardTest {
  protected:
    void SetUp() override { board::bus_attach(_chip, WINDOW, sizeof _bytes); }
    // Static, so that the lambdas without captures can reach it.
    static inline uint8_t _bytes[0x8000];

  private:
    board::PlainRegisters _chip{_bytes, sizeof _bytes};
};

TEST_F(StoppedClockTest, FailsItsCheck) {
    // The seconds in plain memory don't advance, which the check must answer with a panic.
    expect_panic("rtc: not running (crystal not installed?)", [] {
        rtc_t* clock = rtc_init(0, WINDOW);
        rtc_check_start(clock);
        rtc_check_running(clock);
    });
}

TEST_F(StoppedClockTest, AnImpossibleDateIsReset) {
    static const std::string reset = "2009-10-02 10:00:00";
    // Registers hold two decimal digits per byte, from 0x7FF8 up: control, seconds, minutes,
    // hours, weekday, day, month, year. Bit 0x10 of the weekday byte tells of a century change:
    // with it set, century 19 stays 19, but 20 reads as 21, so year 00 gives 2100. The reset rows
    // each spoil one field, such as seconds 0x60 or month 0x13.
    static const struct {
        uint8_t century, registers[8];
        std::string time;
    } cases[] = {
        // clang-format off
        {20, {0, 0x59, 0x59, 0x23, 0x24, 0x31, 0x12, 0x99}, "2099-12-31 23:59:59"},
        {19, {0, 0x00, 0x00, 0x00, 0x34, 0x01, 0x01, 0x85}, "1985-01-01 00:00:00"},
        {20, {0, 0x00, 0x00, 0x00, 0x34, 0x01, 0x01, 0x00}, "2100-01-01 00:00:00"},
        {20, {0, 0x60, 0x00, 0x00, 0x24, 0x01, 0x01, 0x20}, reset},
        {20, {0, 0x00, 0x60, 0x00, 0x24, 0x01, 0x01, 0x20}, reset},
        {20, {0, 0x00, 0x00, 0x24, 0x24, 0x01, 0x01, 0x20}, reset},
        {20, {0, 0x00, 0x00, 0x00, 0x24, 0x00, 0x01, 0x20}, reset},
        {20, {0, 0x00, 0x00, 0x00, 0x24, 0x32, 0x01, 0x20}, reset},
        {20, {0, 0x00, 0x00, 0x00, 0x24, 0x01, 0x00, 0x20}, reset},
        {20, {0, 0x00, 0x00, 0x00, 0x24, 0x01, 0x13, 0x20}, reset},
        { 0, {0, 0x00, 0x00, 0x00, 0x24, 0x01, 0x01, 0x20}, reset},
        {18, {0, 0x00, 0x00, 0x00, 0x34, 0x01, 0x01, 0x20}, reset},
        {21, {0, 0x00, 0x00, 0x00, 0x24, 0x01, 0x01, 0x20}, reset},  // has become 22
        // clang-format on
    };
    run([] {
        for (const auto& c : cases) {
            SCOPED_TRACE(&c - cases);
            _bytes[0x7FF7] = c.century;
            std::copy(c.registers, std::end(c.registers), _bytes + 0x7FF8);
            clear_console();
            rtc_t* clock = rtc_init(0, WINDOW);
            EXPECT_EQ(time_of(clock), c.time);
            // The notice has to appear in the rows that are reset and in no other.
            EXPECT_EQ(printed("rtc: invalid date/time information, resetting\r"), c.time == reset);
            EXPECT_FALSE(clock->battery_bad);
            clock->attached = 0;  // for the next case
        }
    });
}

TEST_F(StoppedClockTest, WithoutABatteryStartsInThePast) {
    // Answers 0x55 whatever was written, so a value stored there can't be read back.
    struct : board::Device {
        uint64_t read(uint64_t, unsigned) override { return 0x55; }
        void write(uint64_t, unsigned, uint64_t) override {}
    } forgetful;
    // Takes over a single byte of the window, 0x7FF6; the rest stays with the memory of the
    // fixture.
    board::bus_attach(forgetful, WINDOW + 0x7FF6, 1);
    run([] {
        const rtc_t* clock = rtc_init(0, WINDOW);
        EXPECT_TRUE(clock->battery_bad);
        EXPECT_EQ(time_of(clock), "2009-10-02 10:00:00");
        EXPECT_TRUE(printed("rtc: WARNING: battery not okay\r"));
    });
}

}  // namespace mv

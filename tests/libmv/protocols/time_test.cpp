/*
 * Tests the clock, the daylight-saving rules, the global timers and the time code. The clock moves
 * when a test advances it, and once enabled it compares each reading with its own time before
 * accepting it. Daylight-saving results are checked against the C library's calendar functions.
 * The last test starts the card several times on the same flash to see which settings were kept.
 */
#include <array>
#include <cstdlib>
#include <ctime>

#include "fs/settings/nvcfg.h"
#include "libmv/protocols/time/daylight_saving.h"
#include "libmv/protocols/time/global_timers.h"
#include "libmv/protocols/time/ltc.h"
#include "libmv/protocols/time/sntp_time.h"
#include "tests/support/started_card.h"
#include "tests/support/storage/card_flash.h"

namespace mv {
namespace {

using Clock = CardTest;
using Ltc = PowerTest;

constexpr s64 YEAR_2005 = 1'104'537'600, YEAR_2009 = 1'230'768'000, YEAR_2038 = 2'145'916'800;
// NTP counts seconds from 1900 in 32 bits, and 1970 lies 2,208,988,800 seconds later. In Unix time
// the count therefore returns to 0 at 2^32 - 2,208,988,800.
constexpr s64 WRAP = 2'085'978'496;  // 7 February 2036, 06:28:16

s64 now() {
    s64 time;
    sntp_get_time(&time);
    return time;
}

std::array<u32, 4> time_of_day() {
    std::array<u32, 4> t;
    sntp_get_time_of_day(&t[0], &t[1], &t[2], &t[3]);
    return t;
}

TEST_F(Clock, BeginsIn2005AndRunsOnThroughTheWrapOf2036) {
    run([] {
        clear_console();
        EXPECT_EQ(now(), YEAR_2005);
        sntp_advance(3661 * SNTP_SECOND + SNTP_SECOND / 2);
        EXPECT_EQ(time_of_day(), (std::array<u32, 4>{1, 1, 1, 0}));

        sntp_set_time(WRAP - 1);
        sntp_advance(2 * SNTP_SECOND);
        EXPECT_EQ(now(), WRAP + 1);
        EXPECT_EQ(time_of_day(), (std::array<u32, 4>{6, 28, 17, 0}));
        // The last update is still WRAP - 1, or 6:28:15, because sntp_advance does not move it.
        // sntp_apply_offset does, as the check below shows.
        sntp_print_time_of_day(u32(sntp_last_update() / SNTP_SECOND));
        sntp_apply_offset(-10 * s64(SNTP_SECOND));
        EXPECT_EQ(now(), WRAP - 9);
        EXPECT_EQ(sntp_last_update(), sntp_timestamp());
        EXPECT_EQ(lines(), "sntp time: 6:28:15\n");
    });
}

TEST_F(Clock, JumpsOnlyWhenASecondReadingAgrees) {
    constexpr char JITTER[] = "SNTP: time jitter detected!\n", JUMP[] = "SNTP: time jump applied\n";
    // A reading up to 600 seconds from the clock is taken at once; at 601 it is refused but
    // remembered. A following reading less than 600 from the remembered one is applied: 901 is 600
    // from 301 and fails, -5599 is 599 from -5000 and passes.
    const struct {
        s64 reading, clock;  // around the wrap, which must make no difference
        const char* console;
    } steps[] = {
        {-300, -300, "SNTP: time initialized\n"},
        {300, 300, ""},
        {-300, -300, ""},
        {301, -300, JITTER},
        {901, -300, JITTER},
        {302, 302, JUMP},
        {-5000, 302, JITTER},
        {303, 303, ""},
        {-5000, 303, JITTER},  // the sound reading has made it forget
        {-5599, -5599, JUMP},
        {0, -5599, JITTER},
        {1, 1, JUMP},
    };
    run([&] {
        sntp_set_enabled(true);
        for (const auto& step : steps) {
            clear_console();
            sntp_set_time(u64(WRAP + step.reading));
            EXPECT_EQ(now() - WRAP, step.clock) << "step " << &step - steps;
            EXPECT_EQ(lines(), step.console) << "step " << &step - steps;
        }
    });
}

TEST_F(Clock, IsPutRightHoweverSeldomTheTimeComes) {
    run([] {
        sntp_set_enabled(true);
        sntp_set_time(u64(YEAR_2009));
        s64 time = YEAR_2009;
        for (const s64 interval : {60, 600, 3600, 86400}) {
            time += 5000;  // the clock stood still for so long
            // The first reading is 5000 seconds off and refused, and the second confirms it. At an
            // interval of 86400 the two lie a day apart, so they agree only if the time between
            // them is allowed for.
            for (const bool right : {false, true}) {
                time += interval;
                sntp_advance(u64(interval) * SNTP_SECOND);
                sntp_set_time(u64(time));
                EXPECT_EQ(now() == time, right) << interval;
            }
        }
    });
}

TEST(DaylightSaving, AgreesWithTheTimeZoneDatabase) {
    // The end hour is read on the summer clock: Berlin's 3 is 02:00 standard time. Sydney starts
    // in October and ends in April, so its summer spans the new year.
    const struct {
        const char* name;
        s64 hours_ahead;
        DstRule start, end;
    } zones[] = {
        {"America/New_York", -5, DST_DEFAULT_START, DST_DEFAULT_END},
        {"Europe/Berlin",
         1,
         {DST_DAY_OF_WEEK, 2, 1, DST_LAST_WEEK, 3},
         {DST_DAY_OF_WEEK, 3, 1, DST_LAST_WEEK, 10}},
        {"Australia/Sydney", 10, {DST_DAY_OF_WEEK, 2, 1, 1, 10}, {DST_DAY_OF_WEEK, 3, 1, 1, 4}},
    };
    // This has to precede the loop, because the rules set there stay in force.
    EXPECT_FALSE(dst_in_effect(YEAR_2009 + 180 * 86400));  // without rules
    for (const auto& zone : zones) {
        setenv("TZ", zone.name, 1);
        tzset();
        sntp_set_dst_start(&zone.start);
        sntp_set_dst_end(&zone.end);
        int changes = 0;
        bool before = dst_in_effect(YEAR_2009);
        for (time_t hour = YEAR_2009; hour < YEAR_2038; hour += 3600) {
            ::tm local;
            const bool summer = localtime_r(&hour, &local)->tm_isdst;
            // dst_in_effect takes local standard time. Testing the second before as well pins each
            // change to the exact hour.
            const s64 standard = hour + zone.hours_ahead * 3600;
            if (dst_in_effect(standard) != summer || dst_in_effect(standard - 1) != before)
                FAIL() << zone.name << " at " << hour;
            changes += summer != before;
            before = summer;
        }
        EXPECT_EQ(changes, 2 * 29) << zone.name;
    }
}

TEST(DaylightSaving, RuleFindsAnyWeekdayOfAnyMonth) {
    for (time_t day = YEAR_2005; day < YEAR_2038; day += 86400) {
        ::tm d, week_later;
        const time_t later = day + 7 * 86400;
        gmtime_r(&day, &d);
        // The result counts hours from the start of the year. 8 January 2005, a Saturday, is week
        // (8 + 6) / 7 = 2, weekday 7 and hour 7 * 24 + 5 = 173.
        const auto hour = [&](u32 week, int which, u32 mode) {
            return dst_rule_hour(1900 + d.tm_year, u32(d.tm_mon + 1), week, u32(which), 5, mode);
        };
        const int expected = d.tm_yday * 24 + 5;
        ASSERT_EQ(hour(0, d.tm_mday, DST_DAY_OF_MONTH), expected) << day;
        ASSERT_EQ(hour(u32(d.tm_mday + 6) / 7, d.tm_wday + 1, DST_DAY_OF_WEEK), expected) << day;
        const bool last = gmtime_r(&later, &week_later)->tm_mon != d.tm_mon;
        ASSERT_EQ(hour(DST_LAST_WEEK, d.tm_wday + 1, DST_DAY_OF_WEEK) == expected, last) << day;
    }
}

TEST_F(Clock, GlobalTimersAreReadFromTheRecordsAsSent) {
    run([] {
        std::vector<u8> records(208);
        // Records are 52 bytes long, with hours, minutes and seconds as big-endian words at 4, 8
        // and 12. Record 3 begins at 156, where byte 6 gives 1 << 8 = 256 hours. The 0xEE bytes
        // lie in words that must not show up. Timer 4 does not exist and yields zeros.
        records[7] = 13;
        records[11] = 5;
        records[15] = 9;
        records[156 + 3] = 0xEE;
        records[156 + 6] = 1;
        records[156 + 19] = 0xEE;
        global_timers_set(records.data());
        const std::array<s32, 3> expected[] = {{13, 5, 9}, {}, {}, {256, 0, 0}, {}};
        for (u32 timer = 0; timer < 5; ++timer) {
            std::array<s32, 3> t = {-1, -1, -1};
            global_timer_get(timer, &t[0], &t[1], &t[2]);
            EXPECT_EQ(t, expected[timer]);
        }
        u32 count, text[8];
        global_timer_text(0, &count, text);
        EXPECT_EQ(std::string(text, text + count), "13:05:09");
    });
}

// ---- Time code

using Code = std::array<s32, 4>;

Code time_code(u32 reader, int result = 0) {
    // The 9s show that ltc_parse writes all four values, even when it fails.
    Code c = {9, 9, 9, 9};
    EXPECT_EQ(ltc_parse(reader, &c[0], &c[1], &c[2], &c[3]), result);
    return c;
}

TEST_F(Ltc, ReaderShowsItsOffset) {
    // At 30 frames a second, 1830 frames are 61 seconds, or 0:01:01:00. Hours do not wrap at 24,
    // and a negative offset gives negative parts. At 1 << 28 the frames in an hour are a multiple
    // of 2^32, which 32-bit arithmetic would turn into 0.
    const struct {
        u32 fps;
        s32 offset;
        Code code;
    } cases[] = {
        {0, 1830, {0, 1, 1, 0}},  // refused: it stays at 30
        {30, 108'029, {1, 0, 0, 29}}, {25, 25 * 90'061 + 3, {25, 1, 1, 3}},
        {25, -1, {0, 0, 0, -1}},      {25, -25 * 3661 - 2, {-1, -1, -1, -2}},
        {1 << 28, 5, {0, 0, 0, 5}},
    };
    start([&] {
        open_settings();
        ltc_init();
        ltc_enable_frame_offset(1, true);
        for (const auto& c : cases) {
            EXPECT_EQ(ltc_set_frames_per_second(1, c.fps), c.fps ? 0 : -1);
            ltc_set_frame_offset(0, c.offset);
            ltc_set_frame_offset(1, c.offset);
            EXPECT_EQ(time_code(1), c.code);
            // Reader 0 has the same offset, but it was not enabled there.
            EXPECT_EQ(time_code(0), Code{});
        }
        EXPECT_EQ(ltc_set_frame_offset(2, 1), -1);
        EXPECT_EQ(ltc_get_frame_offset(0, nullptr), -1);
        EXPECT_EQ(time_code(2, -1), Code{});
    });
}

TEST_F(StartedCard, TimeCodeSettingsAreReadAtTheStartAndAWrongOptionIsPutRight) {
    using Record = std::array<u8, 20>;
    // The first two words are the offsets, 0x726 = 1830 and -2, and bytes 8 and 9 are the enable
    // flags. The last word is reader 1's option, where 2 is not accepted and becomes 0.
    static constexpr Record STORED = {0, 0, 7, 0x26, 0xFF, 0xFF, 0xFF, 0xFE, 1, 0,
                                      0, 0, 0, 0,    0,    1,    0,    0,    0, 2};
    const auto in_flash = [&](const Record& expected) {
        // The base class's start is named because StartedCard's own start loads these settings and
        // could alter the record before it is read.
        PowerTest::start([&] {
            Record record;
            open_settings();
            EXPECT_EQ(nvcfg_read(23, record.data(), 20), 20);
            EXPECT_EQ(record, expected);
        });
    };
    PowerTest::start([] {
        open_settings();
        nvcfg_store(23, STORED.data(), 20);
        nvcfg_flush();
    });
    start([] {
        s32 offset;
        EXPECT_EQ(time_code(0), (Code{0, 1, 1, 0}));
        EXPECT_FALSE(ltc_frame_offset_enabled(1));
        ltc_get_frame_offset(1, &offset);
        EXPECT_EQ(offset, -2);
    });
    Record expected = STORED;
    expected[19] = 0;
    in_flash(expected);

    PowerTest::start([] {
        open_settings();
        ltc_init();
        ltc_enable_frame_offset(1, true);
        ltc_set_option(1, 1);
        ltc_save();
    });
    expected[9] = expected[19] = 1;
    in_flash(expected);
}

}  // namespace
}  // namespace mv

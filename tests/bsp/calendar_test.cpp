/*
 * Converts moments to calendar fields and back, and compares the fields with what the host's
 * `date` prints for the same seconds.
 */
#include "bsp/time/calendar.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <sstream>
#include <vector>

#include "tests/support/host.h"

namespace mv {

// `date` of the host is the judge of 3000 moments from the year 1600 to 4000.
TEST(Calendar, AgreesWithTheHostsDate) {
    // 951'782'400 and 951'868'799 are the first and the last second of 29 February 2000, a leap
    // day that a century has only if 400 divides its year.
    std::vector<s64> moments = {-1, 0, 951'782'400, 951'868'799, 1'254'477'600, INT32_MAX, INT32_MIN};
    for (s64 t = -11'670'000'000; t < 64'000'000'000; t += 25'214'903) moments.push_back(t);
    std::string seconds;
    for (const s64 t : moments) seconds += "@" + std::to_string(t) + "\n";
    std::istringstream judge(host("date -u -f - '+%Y-%m-%d %H:%M:%S'", seconds));

    for (const s64 t : moments) {
        SCOPED_TRACE(t);
        std::string line;
        ASSERT_TRUE(std::getline(judge, line));
        char text[80];
        tm d;
        ASSERT_EQ(time_to_tm64(&t, &d), &d);
        std::snprintf(text, sizeof text, "%d-%02d-%02d %02d:%02d:%02d", d.tm_year + 1900, d.tm_mon + 1,
                      d.tm_mday, d.tm_hour, d.tm_min, d.tm_sec);
        ASSERT_EQ(text, line);
        // Beyond 32 bits the way back wraps: 4'294'967'301 seconds would return as 5.
        ASSERT_EQ(tm_to_time(&d), s32(t));  // a word of seconds
    }
}

}  // namespace mv

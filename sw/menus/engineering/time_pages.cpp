// The card's clocks and timers.
#include "bsp/board_support.h"
#include "bsp/time/calendar.h"
#include "bsp/time/rtc.h"
#include "libmv/protocols/time/global_timers.h"
#include "libmv/protocols/time/sntp_time.h"
#include "sw/menus/engineering/actions.h"
#include "sw/menus/menu.h"
#include "zyk/kprintf.h"

namespace mv {

void sntp_debug_toggle() {
    sntp_time_debug = !sntp_time_debug;
    kprintf("sntp_time_debug: %s\n", sntp_time_debug ? "ON" : "OFF");
}

static void print_date(const char* label, const tm& date) {
    // The fields of a tm count years from 1900 and months from 0, so tm_year 100 and tm_mon 0
    // print as 2000/01.
    kprintf("%s: %04u/%02u/%02u %02u:%02u:%02u\n", label, date.tm_year + 1900, date.tm_mon + 1, date.tm_mday,
            date.tm_hour, date.tm_min, date.tm_sec);
}

void sntp_time_show() {
    s64 seconds;
    tm date;
    sntp_get_time(&seconds);
    // The conversion works in the local date, which must therefore outlive the print.
    print_date("sntp date", *time_to_tm64(&seconds, &date));
}

void rtc_time_show() {
    tm date;
    rtc_get_time(board_clock, &date);
    print_date("RTC", date);
}

s32 global_timer_prompt() {
    kprintf("Global timer index (1-%d) > ", NUM_GLOBAL_TIMERS);
    // The question is already printed with its range, hence no prompt here. Timers are numbered
    // from 1 for the operator and from 0 inside. An answer of 0 wraps round to the largest u32, so
    // the single comparison below refuses both ends of the range.
    const u32 timer = menu_prompt_uint(nullptr) - 1;
    if (timer >= NUM_GLOBAL_TIMERS) return menu_refuse("Error: invalid global timer index!");
    s32 hours, minutes, seconds;
    global_timer_get(timer, &hours, &minutes, &seconds);
    kprintf("Global time: %02d:%02d:%02d\n", hours, minutes, seconds);
    return 0;
}

}  // namespace mv

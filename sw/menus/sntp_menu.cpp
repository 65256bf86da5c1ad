#include "sw/menus/sntp_menu.h"

#include "fs/settings/nvcfg.h"
#include "lib/util/text.h"
#include "libmv/protocols/time/daylight_saving.h"
#include "libmv/protocols/time/sntp_client.h"
#include "libmv/protocols/time/sntp_time.h"
#include "net/netutil.h"
#include "zyk/kprintf.h"

namespace mv {

static bool settings_changed;

static void print_rule(const char* which, void (*get)(DstRule*)) {
    const auto or_none = [](const char* name) { return name ? name : "none"; };
    DstRule rule;
    get(&rule);
    kprintf("\nDaylight Savings %s Time\n", which);
    kprintf("Mode: %s\n", rule.mode == DST_DAY_OF_WEEK ? "Day of Week" : "Day of Month");
    kprintf("Month: %s\n", or_none(month_name(rule.month - 1)));
    if (rule.mode == DST_DAY_OF_WEEK) {
        rule.week == DST_LAST_WEEK ? puts("Week: Last") : kprintf("Week: %d\n", rule.week);
        kprintf("Day of Week: %s\n", or_none(weekday_name(rule.day - 1)));
    } else {
        kprintf("Day of Month: %d\n", rule.day);
    }
    kprintf("Hour: %d\n", rule.hour);
}

static s32 sntp_show_settings(const MenuItem*) {
    constexpr const char* RULE = " ------------------------------------------------ ";
    puts(RULE);
    kprintf("Active sntp source: %s\n", inet_ntoa(sntp_server_address()));
    kprintf("New    sntp source: %s\n", inet_ntoa(sntp_pending_source()));
    puts("Last time sntp updated at");
    sntp_print_time_of_day(u32(sntp_last_update() / SNTP_SECOND));
    print_rule("Start", sntp_get_dst_start);
    print_rule("End", sntp_get_dst_end);
    puts(RULE);
    return 0;
}

static s32 set_sntp_source(const MenuItem*) {
    char text[16 + 1];
    puts("set_sntp_source");
    kprintf("Enter new sntp source address > ");
    if (!menu_read_line(text, sizeof text)) return -1;
    sntp_set_pending_source(inet_addr(text));
    settings_changed = true;
    return 0;
}

static bool ask(u32& field, u32 low, u32 high, const char* what) {
    field = menu_prompt_setting("> ");
    if (field < low || field > high) kprintf("Invalid %s\n", what);
    return field >= low && field <= high;
}

static s32 edit_rule(const char* which, void (*set)(const DstRule*)) {
    constexpr const char* MONTHS[] = {"January", "February", "March",     "April",   "May",      "June",
                                      "July",    "August",   "September", "October", "November", "December"};
    DstRule rule = {};
    kprintf("Set %s Time Mode:\n0 - Day of Month\n1 - Day of Week\n", which);
    if (!ask(rule.mode, 0, 1, "mode")) return -1;
    kprintf("Set %s Month as a Number:\n", which);
    for (u32 n = 0; n < 12; ++n) kprintf("%2d - %s\n", n + 1, MONTHS[n]);
    if (!ask(rule.month, 1, 12, "month")) return -1;
    if (rule.mode == DST_DAY_OF_MONTH) {
        kprintf("Set %s Day of Month (1 - 31):\n", which);
        if (!ask(rule.day, 1, 31, "day")) return -1;
    } else {
        kprintf("Set %s Week as a Number:\n0 - Last\n1 - First\n2 - Second\n3 - Third\n4 - Fourth\n", which);
        if (!ask(rule.week, 0, 4, "week")) return -1;
        kprintf("Set %s Dayof Week:\n", which);
        for (u32 n = 0; n < 7; ++n) kprintf("%d - %s\n", n + 1, weekday_name(n));
        if (!ask(rule.day, 1, 7, "day")) return -1;
    }
    kprintf("Set %s Hour (1 - 24):\n", which);
    if (!ask(rule.hour, 1, 24, "hour")) return -1;
    set(&rule);
    settings_changed = true;
    return 0;
}

static s32 save_sntp_source() {
    puts("save_sntp_source");
    if (!settings_changed) {
        puts("No changes...not saving");
        return 0;
    }
    sntp_save_settings();
    nvcfg_flush();
    settings_changed = false;
    return 0;
}

static const MenuItem ITEMS[] = {
    {"Set SNTP Source Address", MenuItem::ACTION, set_sntp_source},
    {"Set SNTP Day Light Savings Start Time", MenuItem::ACTION,
     [](const MenuItem*) { return edit_rule("Start", sntp_set_dst_start); }},
    {"Set SNTP Day Light Savings End Time", MenuItem::ACTION,
     [](const MenuItem*) { return edit_rule("End", sntp_set_dst_end); }},
};
const MenuItem sntp_menu = {"SNTP Source",
                            MenuItem::SUB_MENU,
                            sntp_show_settings,
                            save_sntp_source,
                            {&ITEMS[0], &ITEMS[1], &ITEMS[2]}};

}  // namespace mv

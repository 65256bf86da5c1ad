// "Debugging Output Configuration". It asks, but keeps and applies no answer.
#include "sw/menus/engineering/engineering_menu.h"
#include "sw/menus/engineering/prompts.h"
#include "zyk/kprintf.h"

namespace mv {

static void tokens_prompt(const char* verb) {
    char tokens[80];
    kprintf("Enter debug tokens to %s >", verb);
    menu_read_line(tokens, sizeof tokens);
    kprintf("%s |%s|\n", verb, tokens);
}

static void syslog_address_prompt() {
    char address[16];
    kprintf("Enter syslog daemon ip address...");
    menu_read_line(address, sizeof address);
}

constexpr auto ACTION = MenuItem::ACTION;
constexpr auto nothing = run<[] {}>;

// clang-format off
static constexpr MenuItem tokens[] = {
    {"Set debugging tokens",    ACTION, run<[] { tokens_prompt("add"); }>},
    {"Remove debugging tokens", ACTION, run<[] { tokens_prompt("remove"); }>},
    {"Dump tokens",             ACTION, nothing},
};
static constexpr MenuItem facilities[] = {
    {"Enable console",          ACTION, run<[] { menu_prompt_yes_no("Enable console logging"); }>},
    {"Enable syslog",           ACTION, run<[] { menu_prompt_yes_no("Enable syslogging"); }>},
    {"Set Syslog Daemon IP",    ACTION, run<syslog_address_prompt>},
    {"Dump Facilities Status",  ACTION, nothing},
};
static constexpr MenuItem message_format[] = {
    {"Enable timestamp",        ACTION, nothing},
    {"Enable tracing",          ACTION, run<[] { menu_prompt_yes_no("Enable debug tracing"); }>},
    {"Enable threadstamp",      ACTION, nothing},
    {"Dump Formatting Status",  ACTION, nothing},
};
static constexpr MenuItem items[] = {
    {"Enable debugging",        ACTION, run<[] { menu_prompt_yes_no("Enable debugging"); }>},
    {"Read debug config file",  ACTION, nothing},
    menu_of({"Debugging Tokens"}, tokens),
    menu_of({"Logging Facilities"}, facilities),
    menu_of({"Debug Message Format"}, message_format),
};
// clang-format on
constexpr MenuItem debugging_output_menu =
    menu_of({"Debugging Output Configuration", MenuItem::SUB_MENU, nothing}, items);

}  // namespace mv

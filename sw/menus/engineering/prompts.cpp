#include "sw/menus/engineering/prompts.h"

#include <cstring>

#include "lib/util/number.h"
#include "libvisout/scene/layout_calls.h"
#include "sw/card_status.h"
#include "sw/cardinfo.h"
#include "zyk/kprintf.h"

namespace mv {

namespace {
struct Answer {
    Answer(const char* prompt, u32 characters) {
        if (prompt) kprintf("%s", prompt);
        menu_read_line(text, min<u32>(characters + 1, sizeof text));
    }
    u32 number(u32 base, u32 without_any = 0) const {
        const char* end;
        const u32 number = u32(strtol(text, &end, base));
        return end == text ? without_any : number;
    }
    char text[12];
};
}  // namespace

u32 prompt_decimal(const char* prompt, u32 characters) { return Answer(prompt, characters).number(10); }
u32 prompt_setting(const char* prompt, u32 characters) {
    return Answer(prompt, characters).number(10, NO_NUMBER);
}

u32 prompt_decimal_or_all(const char* prompt, u32 characters) {
    const Answer answer(prompt, characters);
    if (!strcmp(answer.text, "all")) return ALL;
    return answer.number(10) == ALL ? NO_NUMBER : answer.number(10);
}

bool parse_number_text(const char* text, u64* number) {
    const bool hexadecimal = text[0] == '0' && (text[1] == 'x' || text[1] == 'X');
    const u32 base = hexadecimal ? 16 : 10;
    *number = 0;
    for (const char* rest = hexadecimal ? text + 2 : text; *rest; ++rest) {
        const u32 digit = digit_value(*rest);
        if (digit == digit_value(' '))
            kprintf("%s is not a number, acceptable digits are 0 to 9, A to Z, or a to z\n", rest);
        else if (digit >= base)
            kprintf("%s is not a valid number for a base of %d\n", rest, base);
        if (digit >= base || *number > (~u64(0) - digit) / base) return false;
        *number = *number * base + digit;
    }
    return true;
}

bool prompt_output(u32* output) {
    *output = prompt_decimal("Which Output (starting from 1) ? > ", 3) - 1;
    if (*output < cardinfo_num_video_outputs()) return true;
    puts("Output out of range ...");
    return false;
}

u32 prompt_display(const char* name) {
    kprintf("%s (1..%d) > ", name, MAX_DISPLAYS);
    return menu_prompt_uint(nullptr) - 1;
}

bool prompt_port(u32 ports, bool offer_all, PortSides* sides) {
    kprintf("Which Port (1-%d%s)? > ", ports, offer_all ? " or all" : "");
    const u32 port = prompt_decimal_or_all(nullptr, 4);
    if (port == ALL && offer_all) {
        *sides = {0, 2 * ports, true};
        return true;
    }
    const u32 side =
        port >= 1 && port <= ports ? prompt_decimal("A or B (Enter 0 for A, 1 for B)? > ", 4) : 2;
    if (side > 1) {
        puts("Invalid Entry");
        return false;
    }
    const u32 first = 2 * (port - 1) + side;
    *sides = {first, first + 1, false};
    return true;
}

// A byte each, with or without "0x".
u32 prompt_retimer_register() { return Answer("Which Register (Hex)? > ", 4).number(16) & 0xFF; }
u32 prompt_retimer_value() {
    const u32 value = Answer("Register Value (Hex)? > ", 4).number(16, NO_NUMBER);
    return value == NO_NUMBER ? NO_NUMBER : value & 0xFF;
}

PollingPause::PollingPause() { card_status_polling_disable(); }
PollingPause::~PollingPause() { card_status_polling_enable(); }

}  // namespace mv

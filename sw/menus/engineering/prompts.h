// What several of the engineers' actions ask for. A prompt that refuses its answer has said so on the
// console, and returns false.
#pragma once
#include "sw/app/init_main.h"
#include "sw/menus/menu.h"

namespace mv {

// The handler of an entry that runs a function without arguments: {"Label", MenuItem::ACTION, run<show>}.
template <auto function>
s32 run(const MenuItem*) {
    if constexpr (requires { s32(function()); })
        return s32(function());
    else {
        function();
        return 0;
    }
}

// The same for what needs the FPGAs, the inputs or the layouts: safe mode has started none of them.
template <auto function>
s32 run_unless_safe(const MenuItem* self) {
    return in_safe_mode() ? menu_refuse("Not available in safe mode") : run<function>(self);
}

// A sub-menu that lists these items, which must be static.
template <u32 N>
consteval MenuItem menu_of(MenuItem menu, const MenuItem (&items)[N]) {
    for (u32 i = 0; i < N; ++i) menu.children[i] = &items[i];
    return menu;
}

// ---- Numbers of a few characters; the rest of the line is not taken. Without a digit they are 0.
u32 prompt_decimal(const char* prompt, u32 characters);  // no text with null; -1 reads as the largest
u32 prompt_setting(const char* prompt, u32 characters);  // as menu_prompt_setting
constexpr u32 ALL = 0xFFFFFFFE;
u32 prompt_decimal_or_all(const char* prompt, u32 characters);
// Decimal, or hexadecimal after "0x". A number beyond 64 bits is refused too, in silence.
bool parse_number_text(const char* text, u64* number);

// ---- These count from 1 on the console and from 0 here.
bool prompt_output(u32* output);
u32 prompt_display(const char* name = "Display");  // whatever was typed

// ---- Data ports. A side is numbered 2 * (port - 1) for A, and one more for B.
struct PortSides {
    u32 first, end;
    bool all;
};
bool prompt_port(u32 ports, bool offer_all, PortSides* sides);
constexpr u32 port_of_side(u32 side) { return side / 2 + 1; }
constexpr const char* side_letter(u32 side) { return side & 1 ? "B" : "A"; }

// ---- Retimers
u32 prompt_retimer_register();
u32 prompt_retimer_value();  // or NO_NUMBER

// For its scope the card status thread keeps off the I2C devices.
struct PollingPause {
    PollingPause();
    ~PollingPause();
    PollingPause(const PollingPause&) = delete;
};

}  // namespace mv

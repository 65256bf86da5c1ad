// The text menus on the serial console. A tree of static items, numbered as they are listed; what an item
// does may ask for its arguments with the prompts below. All of it runs on the menu's own thread.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr int MENU_PORT = 6;  // the console's line

struct MenuItem {
    enum : u8 { SUB_MENU, ACTION };

    char label[80];
    u8 kind = SUB_MENU;
    // Of an action: what it does. Of a sub-menu, or null: called before its items are listed. Nobody looks at
    // the result.
    s32 (*handler)(const MenuItem* self) = nullptr;
    s32 (*save)() = nullptr;  // of a sub-menu that offers "Save and Exit", else null
    const MenuItem* children[51] = {};
};

s32 cfg_client_init(s32 priority, s32 unused = 0);  // starts the menus
void menu_set_root(const MenuItem* root);
s32 menu_set_title(const char* text);  // below every menu's label
[[noreturn]] void menu_run();
s32 menu_print_header(const char* label);

// ---- Prompts. What a line has no room for is not taken, a number ends at the first character that doesn't
// belong to it and is 0 without any.
u32 menu_read_line(char* buffer, u32 size);  // returns the length
s32 menu_prompt_yes_no(const char* question, u8* answer = nullptr);
s32 menu_prompt_int(const char* prompt);  // no text with null
u32 menu_prompt_uint(const char* prompt);
constexpr u32 NO_NUMBER = 0xFFFFFFFF;
u32 menu_prompt_setting(const char* prompt);  // the same, but NO_NUMBER without any: nothing is to change
u32 menu_prompt_range(const char* label, u32 minimum, u32 maximum);  // asks until it has one of them

struct menu_choice {
    u32 value;
    const char* text;
};
s32 menu_select_item(const menu_choice* choices, s32 count);  // an index, or -1

u8 menu_poll_char();  // 0: none is waiting

s32 menu_refuse(const char* why);  // prints it as a line, and returns -1

}  // namespace mv

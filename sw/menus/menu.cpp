#include "sw/menus/menu.h"

#include <cstring>
#include <iterator>

#include "bsp/serial/serial_ports.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- Lines

static u8 wait_for_key() {
    constexpr u32 PAUSE_MS = 10;  // a card that nobody touches has nothing else to do
    while (!serial_port_rx_count(MENU_PORT)) sleep_ms(PAUSE_MS);
    return serial_port_getc(MENU_PORT);
}

u32 menu_read_line(char* buffer, u32 size) {
    u32 length = 0;
    for (u8 key = wait_for_key(); key != '\r'; key = wait_for_key()) {
        if (key == '\b' && length) {
            --length;
            port_write(MENU_PORT, "\b \b", 3);
        } else if (is_printable(key) && length + 1 < size) {
            buffer[length++] = char(key);
            port_putc(MENU_PORT, key);
        }
    }
    putchar('\n');
    if (size) buffer[length] = 0;
    return length;
}

u8 menu_poll_char() { return serial_port_rx_count(MENU_PORT) ? serial_port_getc(MENU_PORT) : 0; }

// ---- Prompts

s32 menu_prompt_yes_no(const char* question, u8* answer) {
    char line[2];
    kprintf("%s (y/n)? > ", question);
    menu_read_line(line, sizeof line);
    const u8 yes = line[0] == 'y' || line[0] == 'Y' || line[0] == '1';
    if (answer) *answer = yes;
    return yes;
}

template <class T>
static T prompt_number(const char* prompt, T (*convert)(const char*, const char**, u32), T without_any = 0) {
    char line[32];
    const char* end;
    if (prompt) kprintf("%s", prompt);
    menu_read_line(line, sizeof line);
    const T number = convert(line, &end, 10);
    return end == line ? without_any : number;
}
s32 menu_prompt_int(const char* prompt) { return prompt_number(prompt, strtol); }
u32 menu_prompt_uint(const char* prompt) { return prompt_number(prompt, strtoul); }
u32 menu_prompt_setting(const char* prompt) { return prompt_number(prompt, strtoul, NO_NUMBER); }

u32 menu_prompt_range(const char* label, u32 minimum, u32 maximum) {
    for (;;) {
        char line[16];
        const char* end;
        kprintf("%s [%u, %u] > ", label, minimum, maximum);
        menu_read_line(line, sizeof line);
        const s64 number = strtol(line, &end, 0);
        if (end != line && number >= minimum && number <= maximum) return u32(number);
    }
}

s32 menu_select_item(const menu_choice* choices, s32 count) {
    char line[3];
    for (s32 i = 0; i < count; ++i) kprintf("%d. %s\n", i + 1, choices[i].text);
    kprintf("(1-%d) > ", count);
    menu_read_line(line, sizeof line);
    const s32 index = strtol(line, nullptr, 10) - 1;
    if (index >= 0 && index < count) return index;
    puts("Invalid Selection");
    return -1;
}

s32 menu_refuse(const char* why) {
    puts(why);
    return -1;
}

// ---- Menus

static const MenuItem* root_menu;
static char title[60];

void menu_set_root(const MenuItem* root) { root_menu = root; }
s32 menu_set_title(const char* text) {
    strrcpy(title, text, sizeof title);
    return 0;
}

static void print_centred(const char* text) {
    constexpr u32 WIDTH = 59, ROOM = 56;
    const u32 length = u32(strnlen(text, ROOM));
    const u32 left = (WIDTH + 1 - length) / 2 - 1;  // of it, beside the bar
    kprintf("|%*s%.*s%*s|\n", left, "", length, text, WIDTH - 2 - left - length, "");
}

s32 menu_print_header(const char* label) {
    static constexpr char RULE[] = " --------------------------------------------------------- ";
    putchar('\n');
    puts(RULE);
    print_centred(label);
    print_centred(title);
    puts(RULE);
    return 0;
}

static void print_menu(const MenuItem& menu) {
    menu_print_header(menu.label);
    if (menu.handler) menu.handler(&menu);
    u32 position = 0;
    for (const MenuItem* item : menu.children) {
        if (!item) break;
        kprintf("(%d) %s\n", ++position, item->label);
    }
    putchar('\n');
    if (menu.save) puts("(S) Save and Exit");
    puts("(X) Exit");
    kprintf("> ");
}

static const MenuItem* chosen_item(const MenuItem& menu, const char* line) {
    const s32 position = strtol(line, nullptr, 10);
    return position >= 1 && position <= s32(std::size(menu.children)) ? menu.children[position - 1] : nullptr;
}

static void run_until_exit(const MenuItem& menu) {
    for (;;) {
        char line[3];
        print_menu(menu);
        menu_read_line(line, sizeof line);
        const char command = char(line[0] | 0x20);  // in lower case
        if (command == 'x') return;
        if (command == 's' && menu.save) {
            menu.save();
            return;
        }
        const MenuItem* item = chosen_item(menu, line);
        if (!item)
            puts("Invalid entry!!");
        else if (item->kind == MenuItem::SUB_MENU)
            run_until_exit(*item);
        else
            item->handler(item);
    }
}

void menu_run() {
    for (;;) run_until_exit(*root_menu);
}

}  // namespace mv

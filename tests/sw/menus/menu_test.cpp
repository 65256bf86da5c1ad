/*
 * Checks the menu engine with a small tree of its own: moving between menus, editing the input
 * line, centring headers and asking for arguments. The items print their label in angle brackets
 * when they run, so the order of calls can be read from the console. The engine or a prompt runs
 * in a second thread while the test types, and short sleeps hand the processor to it before the
 * output is read.
 */
#include "sw/menus/menu.h"

#include "tests/support/serial_test.h"
#include "tests/support/threads.h"
#include "tools/patterns.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

class MenuTest : public SerialTest {
  protected:
    // What the console shows while these keys are typed.
    static std::string answer(const std::string& keys) {
        clear_console();
        type(keys);
        sleep_ms(200);
        return lines();
    }
};

// ---- A tree whose items say when they run

s32 say(const MenuItem* self) {
    // The brackets set a call apart from the labels that the menu itself prints, and the
    // navigation test searches for exactly this form.
    kprintf("<%s>", self->label);
    return 0;
}
constexpr MenuItem action = {"action", MenuItem::ACTION, say};
constexpr MenuItem last = {"last", MenuItem::ACTION, say};
constexpr MenuItem full = [] {
    // The fourth member is what the key s runs before the menu is left. root has none, so there s
    // is an invalid entry.
    MenuItem menu = {"full", MenuItem::SUB_MENU, say, [] { return kprintf("<save>"); }};
    // Fills every place, so that two-digit numbers can be tried. Place 50 is then changed to last,
    // which is number 51 on the console, where entries count from 1.
    for (const MenuItem*& item : menu.children) item = &action;
    menu.children[50] = &last;
    return menu;
}();
constexpr MenuItem root = {.label = "root", .handler = say, .children = {&full, &action}};

TEST_F(MenuTest, LeadToTheirItemsAndBack) {
    static constexpr struct {
        // keys are typed at the root, and runs joins the calls and error messages they cause.
        // "519" runs entry 51 because the third digit is dropped; backspace takes a digit back,
        // and other control or non-ASCII characters are ignored.
        const char *keys, *runs;
    } cases[] = {
        {"x\r", "<root>"},
        {"2\r", "<action><root>"},
        {"1\rX\r", "<full><root>"},
        {"1\rs\r", "<full><save><root>"},
        {"1\rS\r", "<full><save><root>"},
        {"1\r51\rx\r", "<full><last><full><root>"},
        {"1\r519\rx\r", "<full><last><full><root>"},  // two characters count
        {"\b1\b2\r", "<action><root>"},
        {"\x1b\n\t2\x7f\xe4\r", "<action><root>"},
        {"s\r", "Invalid entry!!<root>"},
        {"\r", "Invalid entry!!<root>"},
        {"0\r", "Invalid entry!!<root>"},
        {"-1\r", "Invalid entry!!<root>"},
        {"a\r", "Invalid entry!!<root>"},
        {"3\r", "Invalid entry!!<root>"},
        {"52\r", "Invalid entry!!<root>"},
    };
    run_started([] {
        menu_set_root(&root);
        start_thread("menus", 31, menu_run);
        // Lets the menu print its root once before the first answer clears the console, so this
        // first display isn't counted in a case.
        sleep_ms(10);
        // All cases share one running menu, so each must end at the root, where the next one
        // begins.
        for (const auto& c : cases) {
            const std::string text = answer(c.keys);
            std::string runs;
            // Picks just the calls and errors out of the text, in the order printed, so borders
            // and labels don't matter.
            for (const std::string& step : tools::found(text, "<\\w+>|Invalid entry!!")) runs += step;
            EXPECT_EQ(runs, c.runs) << text;
        }
    });
}

TEST_F(MenuTest, ShowALineUpToItsRoom) {
    run_started([] {
        menu_set_root(&root);
        start_thread("menus", 31, menu_run);
        sleep_ms(10);
        // Of ten thousand digits two are stored and echoed; the rest vanish without an echo.
        EXPECT_EQ(answer(std::string(10'000, '7')), "77");
        // Continues with the "77" from the line above: two backspaces each wipe a digit with "\b
        // \b", the third finds an empty line and prints nothing, and then the 1 is taken.
        EXPECT_EQ(answer("\b\b\b1"), "\b \b\b \b1");
        EXPECT_EQ(answer("\r").substr(0, 2), "\n\n");  // the line's end, and the sub-menu's first one
    });
}

TEST_F(MenuTest, CentreTheirHeaders) {
    run([] {
        clear_console();
        menu_set_title("(card 1.2)");
        menu_print_header("Even");
        menu_print_header("An odd length");
        // Between the bars are 57 columns. "Even" gets 27 spaces before and 26 after, the odd one
        // in front, while 13 letters sit evenly between 22 and 22. This label is cut to 56
        // characters, the last being the space after "no", behind the one space that always leads.
        menu_print_header("A label of more than 56 characters, which a line has no room for");
        EXPECT_EQ(lines(), R"(
 --------------------------------------------------------- 
|                           Even                          |
|                        (card 1.2)                       |
 --------------------------------------------------------- 

 --------------------------------------------------------- 
|                      An odd length                      |
|                        (card 1.2)                       |
 --------------------------------------------------------- 

 --------------------------------------------------------- 
| A label of more than 56 characters, which a line has no |
|                        (card 1.2)                       |
 --------------------------------------------------------- 
)");
    });
}

// ---- Prompts

constexpr menu_choice choices[] = {{5, "five"}, {7, "seven"}};

// Each case wraps a prompt in a function without captures and widens its result to s64, so that -1
// and 4294967295 can both be told apart. The range includes both ends and asks again after an
// empty line, 15 or 33; a selection returns the index from 0, not the value of the choice.
constexpr struct {
    s64 (*ask)();
    const char *keys, *text;  // as typed and as the console shows it
    s64 result;
} prompts[] = {
    {[]() -> s64 { return menu_prompt_yes_no("Sure"); }, "Yes\r", "Sure (y/n)? > Y\n", 1},
    {[]() -> s64 { return menu_prompt_yes_no("Sure"); }, "1\r", "Sure (y/n)? > 1\n", 1},
    {[]() -> s64 {
         // Starts at 9 so that an answer left unwritten would give 90. The expected 0 needs both
         // the return value and the stored answer to be 0.
         u8 answer = 9;
         return menu_prompt_yes_no("Sure", &answer) + 10 * answer;
     },
     "\r", "Sure (y/n)? > \n", 0},
    {[]() -> s64 { return menu_prompt_int("Number: "); }, "12ab\r", "Number: 12ab\n", 12},
    {[]() -> s64 { return menu_prompt_int(nullptr); }, " -5\r", " -5\n", -5},
    {[]() -> s64 { return menu_prompt_int(nullptr); }, "ab\r", "ab\n", 0},
    {[]() -> s64 { return menu_prompt_uint("Id > "); }, "4294967295\r", "Id > 4294967295\n", 4294967295},
    {[]() -> s64 { return menu_prompt_range("Port", 16, 0x20); }, "\r15\r33\r0x20\r",
     "Port [16, 32] > \nPort [16, 32] > 15\nPort [16, 32] > 33\nPort [16, 32] > 0x20\n", 32},
    {[]() -> s64 { return menu_prompt_range("Port", 16, 0x20); }, "16\r", "Port [16, 32] > 16\n", 16},
    {[]() -> s64 { return menu_select_item(choices, 2); }, "2\r", "1. five\n2. seven\n(1-2) > 2\n", 1},
    {[]() -> s64 { return menu_select_item(choices, 2); }, "3\r",
     "1. five\n2. seven\n(1-2) > 3\nInvalid Selection\n", -1},
};

TEST_F(MenuTest, AskForArguments) {
    run_started([] {
        for (const auto& p : prompts) {
            // No prompt in the table gives 99, so one that hasn't returned by the end is noticed.
            s64 result = 99;
            start_thread("asks", 31, [&] { result = p.ask(); });
            // Cleared before the sleep that lets the prompt print, as the expected text begins
            // with the prompt itself.
            clear_console();
            sleep_ms(10);
            // Typed singly so that a repeated prompt is printed before the next answer is echoed,
            // which the expected text of the range prompt relies on.
            for (const char* key = p.keys; *key; ++key) {
                type({*key});
                sleep_ms(20);
            }
            EXPECT_EQ(result, p.result) << p.text;
            EXPECT_EQ(lines(), p.text);
        }
    });
}

}  // namespace
}  // namespace mv

// The card's edge as a person meets it: eight characters of light and three buttons.
#include "sw/leddm/leddm.h"

#include "board/fpga/spartan.h"
#include "bsp/board_support.h"
#include "sw/leddm/panel_display.h"
#include "sw/netcfg.h"
#include "tests/support/controlled_card.h"
#include "tests/support/hardware_test.h"
#include "tests/support/video/shown_input.h"
#include "zyk/clock.h"

namespace mv {
namespace {

// ---- Eyes

// clang-format off
constexpr struct {
    // Each glyph is 5 dots wide and followed by a blank, so glyph i of a row starts at column 6 *
    // i.
    const char *characters, *lines[5];
} font[] = {
    {"0123456789 .:-/",
     ".###. ..#.. ####. ####. ..##. ##### ..##. ##### .###. .###. ..... ..... .##.. ..... ....#",
     "#..## .##.. ....# ....# .#.#. #.... .#... ...#. #...# #...# ..... ..... .##.. ..... ...#.",
     "#.#.# ..#.. ..##. .###. ##### ####. ####. ..#.. .###. .#### ..... ..... ..... ##### ..#..",
     "##..# ..#.. .#... ....# ...#. ....# #...# .#... #...# ...#. ..... .##.. .##.. ..... .#...",
     ".###. .###. ##### ####. ...#. ####. .###. .#... .###. .##.. ..... .##.. .##.. ..... #...."},
    {"ABCDEFGHIJKLM",
     "..#.. ####. .#### ####. ##### ##### .#### #...# .###. ....# #..## #.... #...#",
     ".#.#. .#..# #.... .#..# #.... #.... #.... #...# ..#.. ....# #.#.. #.... ##.##",
     "##### .###. #.... .#..# ####. ####. #..## ##### ..#.. ....# ##... #.... #.#.#",
     "#...# .#..# #.... .#..# #.... #.... #...# #...# ..#.. #...# #.#.. #.... #...#",
     "#...# ####. .#### ####. ##### #.... .#### #...# .###. .###. #..## ##### #...#"},
    {"NOPQRSTUVWXYZ",
     "#...# .###. ####. .##.. ####. .#### ##### #...# #...# #...# #...# #...# #####",
     "##..# #...# #...# #..#. #...# #.... ..#.. #...# #...# #...# .#.#. .#.#. ...#.",
     "#.#.# #...# ####. #.##. ####. .###. ..#.. #...# #...# #.#.# ..#.. ..#.. ..#..",
     "#..## #...# #.... #..#. #.#.. ....# ..#.. #...# .#.#. ##.## .#.#. ..#.. .#...",
     "#...# .###. #.... .##.# #..#. ####. ..#.. .###. ..#.. #...# #...# ..#.. #####"},
};
// clang-format on

char character_at(unsigned position) {
    // Compares all 25 dots with each glyph; a picture that matches none gives a question mark.
    for (const auto& row : font) {
        for (size_t i = 0; row.characters[i]; ++i) {
            bool same = true;
            for (unsigned dot = 0; dot < 25; ++dot) {
                const unsigned x = dot % 5, y = dot / 5;
                same &= board::card_edge_dot(position, x, y) == (row.lines[y][6 * i + x] == '#');
            }
            if (same) return row.characters[i];
        }
    }
    return '?';
}

std::string shown() {
    std::string text;
    for (unsigned i = 0; i < 8; ++i) text += character_at(i);
    return text;
}
// Without a blank among the eight characters, find returns npos and the whole text is the label.
std::string label() { return shown().substr(0, shown().find(' ')); }

// What scrolls by, from this beginning until it comes again.
std::string passing_text(const std::string& beginning) {
    // The text moves by one character a step, so the first characters of the successive pictures
    // spell it. A step is noticed by the changed picture, so a shift that looks the same would be
    // missed. The loops have no limit of their own: a beginning that does not appear keeps them
    // waiting.
    std::string text;
    while (!shown().starts_with(beginning)) sleep_ms(10);
    do {
        const std::string before = shown();
        text += before[0];
        while (shown() == before) sleep_ms(10);
    } while (!shown().starts_with(beginning));
    return text;
}

// ---- Fingers

enum Button : unsigned { DOWN = 8, UP, SELECT };

// The buttons are bits 8 to 10 of the register and read 0 while pressed: UP gives 0x700 & ~0x200 =
// 0x500. Holding one lets go of the others.
void hold(Button button) { board::spartan().show(1, 0x700 & ~(1u << button)); }
void let_go() {
    board::spartan().show(1, 0x700);
    sleep_ms(150);
}
void press(Button button) {
    hold(button);
    sleep_ms(150);
    let_go();
}
// The card counts on by itself while UP is held, about ten steps a second, so a look every 10 ms
// catches the number before it passes.
void turn_to(const std::string& number) {
    while (label() != number) {
        hold(UP);
        sleep_ms(10);
    }
    let_go();
}

// ---- What they do with it

TEST_F(StartedCard, KeepsTheAddressThatIsSetAtItsEdgeAndSavedInItsMenu) {
    start([] {
        for (int i = 0; i < 3; ++i) press(SELECT);  // NET, IP and its first number
        for (const char* number : {"10", "0", "2", "155"}) {
            turn_to(number);
            press(SELECT);
        }
        EXPECT_EQ(label(), "IP");
        type("1\rs\r");
        sleep_s(5);
        EXPECT_TRUE(printed("Saving complete.....")) << lines();
    });
    // A second start of the card: the address must come from what was saved.
    start([] { EXPECT_EQ(passing_text("MV-5"), "MV-5 1.0.0 IP:10.0.2.155"); });
}

TEST_F(ControlledCard, ShowsTheLayoutThatIsChosenAtItsEdge) {
    start([] {
        // SELECT opens the menu at NET, two UP lead over BACK to LOAD, SELECT offers layout 1, UP
        // makes it 2 and the last SELECT loads it.
        for (const Button button : {SELECT, UP, UP, SELECT, UP, SELECT}) press(button);  // LOAD 2
        const Rect middle_of_last_window = {788, 467, 280, 158};
        EXPECT_TRUE(shows_input(wall(), middle_of_last_window, 3, {0.25, 0.25, 0.5, 0.5, 0.02}));
    });
}

// Powers the card on and starts its edge display directly with leddm_start.
class CardEdge : public HardwareTest {
  protected:
    static void start() {
        power_on();
        leddm_start(30);
        sleep_ms(50);  // a finger is never quite in time with the card
    }
    void run_started(Body body) {
        run([&] {
            start();
            body();
        });
    }
};

TEST_F(CardEdge, ShowsEveryCharacterUpright) {
    run_started([] {
        for (const auto& row : font) {
            for (u32 i = 0; row.characters[i]; ++i) {
                leddm_show_text(row.characters, i);
                // Eight characters from i on, filled up with blanks where the row ends.
                EXPECT_EQ(shown(), (row.characters + std::string(8, ' ')).substr(i, 8));
            }
        }
        // Codes without a glyph light every odd dot, a chequered pattern.
        for (const u8 unknown : {0, 31, 128, 255}) {
            panel_display_char(7, unknown);
            for (unsigned dot = 0; dot < 25; ++dot)
                EXPECT_EQ(board::card_edge_dot(7, dot % 5, dot / 5), dot % 2 == 1) << int(unknown);
        }
    });
}

TEST_F(CardEdge, AsksForARebootInPlaceOfItsText) {
    run_started([] {
        EXPECT_EQ(passing_text("MV-5").substr(0, 4), "MV-5");
        leddm_reboot_needed = 1;
        const u64 start = uptime_ms();
        EXPECT_EQ(passing_text("PLEASE"), "PLEASE REBOOT CARD");
        // The text has 18 characters, so at 400 ms each it takes more than 7.2 s.
        EXPECT_GT(uptime_ms() - start, 18 * 400u) << "slow enough to be read";
        while (label() != "D") sleep_ms(10);
        EXPECT_EQ(shown(), "D       ") << "the last of the text";
    });
}

TEST_F(CardEdge, LeadsThroughItsMenu) {
    // Each row is a press and the label that follows it. The main menu is a ring of NET, BACK,
    // LOAD and REBT, the layouts wrap from 1 to 5, and leaving a submenu shows the entry it was
    // opened from.
    static constexpr struct {
        Button button;
        const char* label;
    } steps[] = {
        {SELECT, "NET"}, {UP, "BACK"},     {UP, "LOAD"},   {SELECT, "1"},  {DOWN, "5"},      {UP, "1"},
        {UP, "2"},       {SELECT, "LOAD"}, {UP, "REBT"},   {SELECT, "NO"}, {SELECT, "REBT"}, {UP, "NET"},
        {SELECT, "IP"},  {DOWN, "NMSK"},   {DOWN, "GTWY"}, {DOWN, "BCST"}, {DOWN, "DHCP"},   {SELECT, "OFF"},
        {UP, "ON"},      {SELECT, "DHCP"}, {DOWN, "SAVE"}, {DOWN, "BACK"}, {SELECT, "NET"},  {SELECT, "IP"},
        {UP, "BACK"},    {SELECT, "NET"},  {UP, "BACK"},
    };
    run_started([] {
        for (const auto& step : steps) {
            press(step.button);
            EXPECT_EQ(label(), step.label) << "after step " << &step - steps;
        }
        EXPECT_TRUE(printed("Load default layout 2 on display 1\r")) << lines();
        EXPECT_EQ(netcfg_get_dhcp(), 1);
        // The last step left BACK on the display, so this press chooses it.
        press(SELECT);
        EXPECT_EQ(passing_text("MV-5").substr(0, 4), "MV-5") << "the menu is closed";
    });
}

TEST_F(CardEdge, SetsEachAddressNumberByNumber) {
    run_started([] {
        constexpr s32 (*getters[])(u32) = {netcfg_get_ip_octet, netcfg_get_mask_octet,
                                           netcfg_get_gateway_octet, netcfg_get_bcast_octet};
        press(SELECT);
        press(SELECT);
        // SELECT enters an address at its first number, steps through the four and returns to the
        // address name. DOWN turns 0 into 255, so each address gets 255 at a different place and a
        // mix-up of addresses or numbers would show.
        for (int address = 0; address < 4; ++address) {
            press(SELECT);
            for (int octet = 0; octet < 4; ++octet) {
                if (octet == address) press(DOWN);
                press(SELECT);
            }
            press(DOWN);
        }
        for (u32 address = 0; address < 4; ++address)
            for (u32 octet = 0; octet < 4; ++octet)
                EXPECT_EQ(getters[address](octet), octet == address ? 255 : 0) << address << "." << octet;
    });
}

TEST_F(CardEdge, CountsOnWhileAButtonIsHeld) {
    run_started([] {
        // The press itself turns 254 into 255. After 500 ms that still stands, so the repeat
        // starts only later, and one second on it has wrapped to 0 and reached about 9.
        netcfg_set_ip_octet(0, 254);
        for (int i = 0; i < 3; ++i) press(SELECT);
        hold(UP);
        sleep_ms(500);
        EXPECT_EQ(label(), "255");
        sleep_ms(1000);
        EXPECT_NEAR(std::stoi(label()), 9, 2) << "ten steps a second, from 0 on";
    });
}

TEST_F(CardEdge, ResetsTheCardOnRequestButNotDuringAnUpgrade) {
    // DOWN from NET reaches REBT, and UP changes NO to the other answer. During the upgrade,
    // confirming it only returns to REBT; the same presses afterwards reboot the card.
    expect_panic("reboot", [] {
        start();
        upgrade_in_progress = true;
        for (const Button button : {SELECT, DOWN, SELECT, UP, SELECT}) press(button);
        EXPECT_EQ(label(), "REBT");
        upgrade_in_progress = false;
        for (const Button button : {SELECT, UP, SELECT}) press(button);
    });
}

}  // namespace
}  // namespace mv

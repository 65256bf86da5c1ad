/*
 * Walks a small tree of menu items with up, down, select and back, and checks the text that
 * reaches a recording display. Selecting returns the item that takes the next input, so the tests
 * follow control from the root into a menu, through an editor and out again. Editors read and
 * write through function objects over file-level variables. gtest builds a new fixture for each
 * test, but those variables keep their values, so no two tests change the same one.
 */
#include "lib/util/panel_menu.h"

#include <gtest/gtest.h>

#include <string>

namespace mv {
namespace {

struct Display final : PanelDisplay {
    std::string shown;
    void draw(const char* text, u32 offset) override { shown = text + offset; }
};

// The second number starts at its minimum and the third at its maximum, so a single step wraps
// each: 0 down gives 255, 255 up gives 0.
s32 octets[3] = {10, 0, 255};
u32 runs;
s32 mode;

// A menu as the card's edge has it: three numbers in a row, a choice, a command and the way back.
class PanelMenu : public testing::Test {
  protected:
    PanelMenu() {
        get_octet.function = [](u32 i) { return octets[i]; };
        set_octet.function = [](u32 i, s32 value) { return octets[i] = value; };
        get_mode.function = [](u32) { return mode; };
        set_mode.function = [](u32, s32 value) { return mode = value; };
        count.function = [] { return s32(++runs); };
    }
    // The old text is cleared first, so that an item which draws nothing gives "" and not what the
    // item before it drew.
    std::string shown(PanelMenuItem* item) {
        display.shown = "";
        item->show();
        return display.shown;
    }

    Display display;
    PanelFunctionGetter get_octet, get_mode;
    PanelFunctionSetter set_octet, set_mode;
    PanelFunctionAction count;

    PanelNumberItem first{"ADDRESS", 0, 255, nullptr, &set_octet, &get_octet, &display};
    PanelNumberItem second{"IP", 0, 255, &first, &set_octet, &get_octet, &display};
    PanelNumberItem third{"IP", 0, 255, &second, &set_octet, &get_octet, &display};
    static constexpr PanelChoice modes[] = {{0, "OFF"}, {7, "ON"}, {9, "AUTO"}};
    PanelChoiceItem choice{"MODE", nullptr, modes, 3, &set_mode, &get_mode, &display};
    PanelActionItem action{"RUN", &count};
    // A null pointer ends the items; here three come before it.
    PanelMenuItem* const net_items[5] = {&first, &choice, &action, nullptr};
    PanelSubMenu net{"NET", net_items, &display};
    PanelActionItem leave{"BACK", nullptr};
    PanelMenuItem* const root_items[3] = {&net, &leave, nullptr};
    PanelSubMenu root{"ROOT", root_items, &display};
};

TEST_F(PanelMenu, SubMenusGoRoundTheirItems) {
    EXPECT_EQ(shown(&root), "NET");
    EXPECT_EQ(root.select(), &net);
    EXPECT_EQ(shown(&net), "ADDR");
    net.up();
    EXPECT_EQ(shown(&net), "RUN");
    // From the third item, three steps down pass the first and second and come back to the third.
    for (int i = 0; i < 3; ++i) net.down();
    EXPECT_EQ(net.current(), &action);
    EXPECT_EQ(net.back(), &root);
    EXPECT_EQ(net.current(), &first) << "leaving goes back to the first item";
    EXPECT_EQ(root.back(), nullptr);
}

TEST_F(PanelMenu, NumbersInARowAreEditedOneAfterTheOther) {
    PanelMenuItem* item = net.select();
    EXPECT_EQ(shown(item), "10");
    item->up();
    item->up();
    item->down();
    item = item->select();
    ASSERT_EQ(item, &second);
    item->down();
    EXPECT_EQ(shown(item), "255");
    item = item->select();
    ASSERT_EQ(item, &third);
    item->up();
    EXPECT_EQ(shown(item), "0");
    EXPECT_EQ(item->select(), &net);
    EXPECT_EQ(octets[0], 11);
    EXPECT_EQ(octets[1], 255);
    EXPECT_EQ(octets[2], 0);
}

TEST_F(PanelMenu, FourDigitsOfANumberAreShown) {
    const struct {
        s32 value;
        const char* text;
    } cases[] = {{9999, "9999"}, {10000, "1000"}, {123456, "1234"}, {-12345, "-12345"}};
    for (const auto& c : cases) {
        // There is no getter, so equal limits pin the value. Digits past the fourth are dropped
        // from the right, as 123456 shows 1234, but -12345 is shown whole.
        EXPECT_EQ(
            shown(std::make_unique<PanelNumberItem>("", c.value, c.value, nullptr, nullptr, nullptr, &display)
                      .get()),
            c.text);
    }
}

TEST_F(PanelMenu, AChoiceBeginsAtTheValueInForce) {
    mode = 7;
    net.down();
    PanelMenuItem* item = net.select();
    ASSERT_EQ(item, &choice);
    EXPECT_EQ(shown(item), "ON");
    // From 7 the rows go to 9 and round to 0; one step up is 9 again, which select stores.
    item->down();
    item->down();
    EXPECT_EQ(shown(item), "OFF");
    item->up();
    EXPECT_EQ(item->select(), &net);
    EXPECT_EQ(mode, 9);
    mode = 8;  // no row has it
    // The menu still stands on the choice, which falls back to its first row.
    EXPECT_EQ(shown(net.select()), "OFF");

    // Without rows there is nothing to store, so select must leave the mode at 8.
    PanelChoiceItem empty{"NONE", nullptr, nullptr, 0, &set_mode, nullptr, &display};
    empty.up();
    empty.down();
    empty.select();
    EXPECT_EQ(shown(&empty), "");
    EXPECT_EQ(mode, 8);
}

TEST_F(PanelMenu, ACommandRunsOnceAndLeavesItsMenu) {
    net.up();
    EXPECT_EQ(net.select(), &root);
    EXPECT_EQ(runs, 1u);
    EXPECT_EQ(net.current(), &first);
    root.down();
    EXPECT_EQ(root.select(), nullptr) << "the menu closes";
}

TEST_F(PanelMenu, AnEmptySubMenuStaysCalm) {
    PanelMenuItem* const none[] = {nullptr};
    PanelSubMenu empty("NONE", none, &display);
    empty.up();
    empty.down();
    EXPECT_EQ(shown(&empty), "NULL");
    EXPECT_EQ(empty.select(), nullptr);
}

}  // namespace
}  // namespace mv

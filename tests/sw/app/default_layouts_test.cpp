/*
 * Loads the built-in layouts on a started card and judges them by what the console prints. The
 * console is cleared before each load, so the text belongs to that load alone.
 */
#include "sw/app/default_layouts.h"

#include <algorithm>

#include "tests/support/started_card.h"
#include "tests/support/storage/card_flash.h"

namespace mv {

class DefaultLayouts : public StartedCard {
  protected:
    static std::string printed_by_load(s32 display, s32 layout) {
        clear_console();
        load_default_layout(display, layout);
        std::string text = lines();
        // Without a line break, npos + 1 wraps to 0 and the whole text is returned.
        return text.substr(std::min(text.find('\n') + 1, text.size()));  // behind the first line
    }
};

TEST_F(DefaultLayouts, AreOnEveryCard) {
    start([] {
        // "rror" finds both "Error" and "error".
        for (s32 layout = 1; layout <= 5; ++layout)
            EXPECT_EQ(printed_by_load(1, layout).find("rror"), std::string::npos) << lines();
    });
}

TEST_F(DefaultLayouts, AreRefusedWithAReason) {
    static constexpr struct {
        s32 display, layout;
        const char* reason;
    } cases[] = {
        {0, 3, ""},
        {5, 3, ""},
        {1, 0, "Error: invalid layout number.\n"},
        {4, 6, "Error: invalid layout number.\n"},
        {1, 1, "Error: could not read from default layout!\n"},
        {1, 2, "Error: could not load default layout!\n"},
    };
    run([] {
        // The archive now holds one layout file, and that one is empty, so the last two cases fail
        // in two different ways.
        put_archive({{"layout_fullscreen.json", {}}});
        for (const auto& c : cases)
            EXPECT_EQ(printed_by_load(c.display, c.layout), c.reason) << c.display << " " << c.layout;
    });
}

}  // namespace mv

/*
 * Stores four settings, runs the clearing prompt with a mode, a DIP value and typed keys, then
 * starts the card again to see which settings are left. A start in which something was cleared has
 * to end in a reset, the others finish. Both starts share one bring-up, so the second reads what
 * the first left in storage.
 */
#include "sw/app/nv_clear.h"

#include "bsp/board_support.h"
#include "bsp/serial/serial_ports.h"
#include "fs/settings/nvcfg.h"
#include "tests/support/storage/card_flash.h"
#include "tests/support/storage/power.h"

namespace mv {

class SettingsTest : public PowerTest {
  protected:
    board::End start_with_settings(Body body) {
        return start([&] {
            bsp_init();
            serial_ports_init();
            serial_ports_apply_defaults();
            serial_ports_enable(1);
            open_settings();
            body();
        });
    }
};

TEST_F(SettingsTest, AreClearedBySwitchesAndKeys) {
    // 99 and 104 lie just outside what a partial clearing takes: "X..X" says that these two stayed
    // and that 100 and 103 went.
    static constexpr u16 ids[] = {99, 100, 103, 104};
    static constexpr struct {
        u32 mode, dip;
        const char *keys, *left;  // of the records: which are still there
    } cases[] = {
        {1, 10, "", "...."},    {1, 14, "", "X..X"},     {1, 9, "\b\f", "XXXX"},
        {0, 10, "a\f", "...."}, {0, 10, "\b\f", "X..X"}, {0, 10, "hl", "XXXX"},
    };
    for (const auto& c : cases) {
        card.dip = c.dip;
        const board::End end = start_with_settings([&] {
            for (const u16 id : ids) nvcfg_store(id, "value", 5);
            nvcfg_flush();
            type(c.keys);
            nv_clear_prompt(c.mode);
        });
        const std::string left = c.left;
        EXPECT_EQ(end, left == "XXXX" ? board::End::FINISHED : board::End::RESET);
        start_with_settings([&] {
            std::string found;
            char value[5];
            for (const u16 id : ids) found += nvcfg_read(id, value, 5) == 5 ? 'X' : '.';
            EXPECT_EQ(found, left) << "mode " << c.mode << ", DIP " << c.dip;
        });
    }
}

}  // namespace mv

/*
 * Checks how the monitoring settings of each input are kept in the settings store. Each start()
 * opens the store anew, so a later run sees what an earlier one saved: defaults written for a
 * missing record, or a value that was set, but not a reset.
 */
#include "libvisin/video/video_mon_props.h"

#include "fs/settings/nvcfg.h"
#include "tests/support/storage/card_flash.h"
#include "tests/support/storage/power.h"

namespace mv {
namespace {

TEST_F(PowerTest, MonitoringSettingsOutlastThePower) {
    start([] {
        open_settings();
        videoMonProps_init(nullptr);
        EXPECT_TRUE(
            printed("Invalid video monitoring props nv detected input: 35 - applying error handling"));
    });
    start([] {
        open_settings();
        videoMonProps_init(nullptr);
        EXPECT_FALSE(printed("Invalid")) << "the defaults were written at once";
        EXPECT_EQ(videoMonProps_get(35, 8), 45000);
        videoMonProps_set(35, 49, -2);
        videoMonProps_reset(35);
        EXPECT_EQ(videoMonProps_get(35, 49), 3000);
        // Flushed before this run ends, because the next one must find the -2 in the store.
        nvcfg_flush();
    });
    start([] {
        open_settings();
        videoMonProps_init(nullptr);
        EXPECT_EQ(videoMonProps_get(35, 49), -2) << "a reset is not saved";
        EXPECT_EQ(videoMonProps_get(34, 49), 3000);
    });
}

TEST_F(CardTest, MonitoringSettingsReplaceAShortRecordAndTakeAnyVersion) {
    run([] {
        open_settings();
        // Big-endian words: version 9, then a first value of 0x102. Input 4 gets 200 of the 244
        // bytes, so its record alone is replaced by the defaults, with version 1 and value 7.
        u8 record[244] = {0, 0, 0, 9, 0, 0, 1, 2};
        for (u16 input = 0; input < 36; ++input) nvcfg_store(7000 + input, record, input == 4 ? 200 : 244);
        clear_console();
        static const video_mon_props_t defaults = {{7}};
        videoMonProps_init(&defaults);
        EXPECT_EQ(lines(),
                  "Invalid video monitoring props nv detected input: 04 - applying error handling\n");
        EXPECT_EQ(videoMonProps_get(3, 0), 0x102);
        EXPECT_EQ(videoMonProps_get(4, 0), 7);
        ASSERT_EQ(nvcfg_read(7004, record, 244), 244);
        EXPECT_EQ(std::vector(record, record + 8), (std::vector<u8>{0, 0, 0, 1, 0, 0, 0, 7}));
    });
}

}  // namespace
}  // namespace mv

/*
 * Sets audio sources on a running card and takes the changes back one call at a time, lowest
 * display first, then checks the dump and the reset.
 */
#include "sw/display_audio.h"

#include "tests/support/card_test.h"

namespace mv {

TEST_F(CardTest, ReportsChangedSoundOfOneDisplayAtATime) {
    run([] {
        u32 display = 9, source = 9;
        display_set_audio_source(2, 7);
        display_set_audio_source(0, 5);
        display_set_audio_source(2, 8);
        display_set_audio_source(4, 1);
        display_set_audio_source(1, 0);  // as it was
        ASSERT_TRUE(display_audio_source_changed(&display, &source));
        EXPECT_EQ(display * 10 + source, 5u);
        ASSERT_TRUE(display_audio_source_changed(&display, &source));
        // Both numbers in one value: 28 is display 2 with source 8, its later source, so 7 is not
        // reported.
        EXPECT_EQ(display * 10 + source, 28u);
        EXPECT_FALSE(display_audio_source_changed(&display, &source));
        clear_console();
        display_audio_dump();
        EXPECT_EQ(lines(),
                  "Audio Manager\n  Display 1 audio:5\n  Display 2 audio:0\n  Display 3 audio:8\n"
                  "  Display 4 audio:0\n");
        // Leaves a change pending, which the reset has to drop.
        display_set_audio_source(3, 1);
        display_audio_sources_reset();
        EXPECT_FALSE(display_audio_source_changed(&display, &source));
    });
}

}  // namespace mv

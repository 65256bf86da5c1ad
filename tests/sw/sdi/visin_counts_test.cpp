/*
 * Checks the split of inputs and scalers over the banks, where input 20 is number 20 - 18 = 2 of
 * bank 1, and that freezing the counts detaches them from the card's identity.
 */
#include "sw/sdi/visin_counts.h"

#include "sw/cardinfo.h"
#include "tests/support/hardware_test.h"

namespace mv {

using InputCounts = HardwareTest;

TEST_F(InputCounts, AreFrozenAtTheStartOfTheInputs) {
    card.product = 8;  // two banks, 36 inputs, 12 scalers
    run_ready([] {
        EXPECT_EQ(visinit_inputs_per_bank(), 18u);
        EXPECT_EQ(visinit_input_to_bank(20), 1u);
        EXPECT_EQ(visinit_input_in_bank(20), 2u);
        EXPECT_EQ(visinit_scaler_to_bank(6), 1u);
        EXPECT_EQ(visinit_bank_first_scaler(1), 6u);
        EXPECT_EQ(visinit_bank_scaler_end(1), 12u);
        visinit_range range;
        EXPECT_EQ(visinit_scaler_range(range).count, 12u);
        visinit_freeze_counts();
        // The new identity has 16 inputs, yet the frozen counts must stay at 36 inputs and two
        // banks.
        set_environment({"BRD=multiviewer", "PROD=MV-10", "BRDBLD=1", "BOOTVER=1", "BOOTREV=0", "SN=1"});
        board_identity_init();
        EXPECT_EQ(cardinfo_num_video_inputs(), 16u);
        EXPECT_EQ(visinit_num_video_inputs(), 36u);
        EXPECT_EQ(visinit_num_banks(), 2u);
    });
}

}  // namespace mv

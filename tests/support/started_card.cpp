/*
 * Runs the firmware's start-up from the boot environment to init_main, and StartedCard puts it
 * before each body in that start's own process.
 */
#include "tests/support/started_card.h"

#include "board/host/card_folder.h"
#include "bsp/board_support.h"
#include "mpi/mpi.h"
#include "sw/app/init_main.h"
#include "sw/cardinfo.h"
#include "zyk/kernel.h"

namespace mv {

void start_firmware() {
    boot_envp = board::card_low_copy(board::card_environment(board::card_options()));
    bsp_init();
    board_identity_init();
    mpi_init();
    init_main(nullptr);
}

StartedCard::StartedCard() { board::card_folder_make(card.folder); }

board::End StartedCard::start(Body body, board::End expected) {
    const board::End end = PowerTest::start([&] {
        start_firmware();
        // Drops the start-up's messages, so that the body finds only those that come after it.
        clear_console();
        body();
    });
    EXPECT_EQ(end, expected);
    return end;
}

}  // namespace mv

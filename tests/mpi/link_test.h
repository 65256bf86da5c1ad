// A card whose end of the link is up, and the other core as its counterpart in the same process.
#pragma once
#include "mpi/mpi.h"
#include "tests/support/card_test.h"
#include "tools/peer.h"
#include "zyk/clock.h"

namespace mv {

class LinkTest : public CardTest {
  protected:
    void run_linked(Body body) {
        run([&] {
            ASSERT_EQ(mpi_init(), 0);
            clear_console();
            body();
        });
    }
    // Lives for the rest of the process, as the card does.
    static tools::Peer& peer() {
        static auto* peer = new tools::Peer(board::core_link(), [] { sleep_ms(1); });
        return *peer;
    }
};

}  // namespace mv

// A card that has come up as `./run` shows it: when a test's body begins, every step of the start-up has run.
// The card keeps its folder for the length of the test, so that it can be started again.
//
//     TEST_F(StartedCard, KeepsIt) {
//         start([] { store(); });
//         start([] { EXPECT_TRUE(is_there()); });
//     }
#pragma once
#include "tests/support/storage/power.h"

namespace mv {

void start_firmware();  // the whole start-up, in the body of a test whose card has a folder

class StartedCard : public PowerTest {
  protected:
    StartedCard();
    // A process of its own, see PowerTest. The test fails unless the card ends as expected.
    board::End start(Body body, board::End expected = board::End::FINISHED);
};

}  // namespace mv

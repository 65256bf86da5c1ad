// A card that is switched on again and again. Each start is a process of its own on the same folder:
//
//     TEST_F(PowerTest, KeepsIt) {
//         start([] { store(); });
//         start([] { EXPECT_TRUE(is_there()); });
//     }
#pragma once
#include "tests/support/card_test.h"

namespace mv {

class PowerTest : public CardTest {
  protected:
    PowerTest();
    ~PowerTest() override;
    // Failures in the body are this test's. The console of that start is lost, unless it tells of a panic.
    board::End start(Body body);
    static constexpr auto KILLED = board::End(-1);  // how a start ends whose process got SIGKILL
};

}  // namespace mv

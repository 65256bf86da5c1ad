// Holds firmware's threads up at random, at any branch, while others go on: as long as more urgent ones could
// take on the card, and no longer. For a firmware that is built with PREEMPTIBLE (board/processor/cpu.h).
#pragma once
#include "board/processor/cpu.h"
#include "tools/soak/dice.h"

namespace mv {
struct kthread_t;
}

namespace tools {

class HoldUps {
  public:
    explicit HoldUps(uint64_t seed) : _dice(seed) {}
    board::BranchPause at_branch(uint32_t left);  // as cpu_on_branch asks

  private:
    uint64_t hold_up(const mv::kthread_t& thread);
    const mv::kthread_t* any_thread();

    Dice _dice;
    uint64_t _rest = 0;                      // nobody is held up before
    const mv::kthread_t* _victim = nullptr;  // null: everybody
    uint64_t _next_victim = 0;
};

}  // namespace tools

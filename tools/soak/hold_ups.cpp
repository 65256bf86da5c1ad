#include "tools/soak/hold_ups.h"

#include "board/processor/clock.h"
#include "zyk/kthread.h"

namespace tools {

using namespace board;

// What is more urgent takes no longer at a time. Threads up to 15 serve interrupts.
struct Limit {
    int least_urgent;
    uint64_t ticks;
};
constexpr Limit LIMITS[] = {
    {15, 30 * TICKS_PER_US},
    {16, 1 * TICKS_PER_MS},
    {19, 10 * TICKS_PER_MS},
    {31, 60 * TICKS_PER_MS},
};

static uint64_t longest(int priority) {
    const Limit* limit = LIMITS;
    while (priority > limit->least_urgent) ++limit;
    return limit->ticks;
}

// Whoever is lent a priority goes on before those who held him up.
static bool is_not_waited_for() { return mv::kthread_self()->prio == mv::kthread_self()->own_prio; }

// Most faults lie between a lock that is given back and the next one, so many hold-ups come soon after one.
BranchPause HoldUps::at_branch(uint32_t left) {
    constexpr unsigned LONGEST_WAY = 100'000, NEAR = 12, NEAR_ONE_IN = 8;
    if (left) return {0, _dice.one_in(NEAR_ONE_IN) ? std::min(left, 1 + _dice.below(NEAR)) : left};
    const mv::kthread_t* const thread = mv::kthread_self();
    return {thread ? hold_up(*thread) : 0, 1 + _dice.up_to(LONGEST_WAY), is_not_waited_for};
}

uint64_t HoldUps::hold_up(const mv::kthread_t& thread) {
    constexpr unsigned SHARE = 4;  // of all time
    if (clock_now >= _next_victim) {
        _victim = _dice.one_in(2) ? any_thread() : nullptr;
        _next_victim = clock_now + _dice.between(1, 5) * TICKS_PER_S;
    }
    if (clock_now < _rest || (_victim && _victim != &thread)) return 0;
    const uint64_t ticks = _dice.up_to(uint32_t(longest(thread.prio)));
    _rest = clock_now + SHARE * ticks;
    return ticks;
}

const mv::kthread_t* HoldUps::any_thread() {
    unsigned count = 0;
    for (const mv::kthread_t* t = mv::all_threads_head; t; t = t->next) ++count;
    const mv::kthread_t* chosen = mv::all_threads_head;
    for (unsigned n = _dice.below(count); n > 0; --n) chosen = chosen->next;
    return chosen;
}

}  // namespace tools

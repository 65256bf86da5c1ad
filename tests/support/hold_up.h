// Takes the processor from a thread between two plain statements of the firmware, where no door call does.
// For faults that need a bad moment; tools/soak/hold_ups.h looks for those that nobody knows.
//
//     hold_up("thumb_shm", 100, [] { return TAVThumbnailManager::isPending(); });
#pragma once
#include <cstring>
#include <functional>

#include "board/processor/clock.h"
#include "board/processor/cpu.h"
#include "zyk/kthread.h"

namespace mv {

// Once: at the first branch that the thread comes to when `when` is true. It is asked at each.
inline void hold_up(const char* thread, u32 ms, std::function<bool()> when) {
    static struct {
        const char* thread;
        u32 ms;
        std::function<bool()> when;
    } plan;
    plan = {thread, ms, std::move(when)};
    board::cpu_on_branch([](uint32_t) -> board::BranchPause {
        const kthread_t* self = kthread_self();
        if (!self || std::strncmp(self->name, plan.thread, sizeof self->name) || !plan.when()) return {0, 1};
        board::cpu_on_branch(nullptr);
        return {plan.ms * board::TICKS_PER_MS, 1};
    });
}

}  // namespace mv

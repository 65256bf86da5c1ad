// Kernel threads for test bodies: start_thread("waiter", 10, [&] { ... }) runs at once when it is more urgent
// than the test's own thread (priority 21).
#pragma once
#include <functional>

#include "zyk/kthread.h"

namespace mv {

inline kthread_t* start_thread(const char* name, int prio, std::function<void()> body) {
    static struct {
        kthread_t record;
        std::function<void()> body;
    } threads[16];
    static int used;
    auto& t = threads[used++];
    t.body = std::move(body);
    auto entry = [](void* body) -> u32 {
        (*static_cast<std::function<void()>*>(body))();
        return 0;
    };
    kthread_create(&t.record, name, prio, entry, &t.body);
    return &t.record;
}

}  // namespace mv

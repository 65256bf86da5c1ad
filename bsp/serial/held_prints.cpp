#include "bsp/serial/held_prints.h"

#include <cstring>
#include <utility>

#include "bsp/serial/console.h"
#include "zyk/kmutex.h"
#include "zyk/kthread.h"

namespace mv {

static char held[1 << 17];  // the largest layout's objects, a line each
static u32 held_length;
static const kthread_t* holder;
static kmutex_t* one_at_a_time() {
    static ready_mutex mutex;
    return &mutex;
}

static void print_held() {
    const kthread_t* const self = std::exchange(holder, nullptr);
    console_write(held, std::exchange(held_length, 0));
    holder = self;
}

held_prints::held_prints() {
    mutex_lock(one_at_a_time());
    holder = kthread_self();
}

held_prints::~held_prints() {
    print_held();
    holder = nullptr;
    mutex_unlock(one_at_a_time());
}

void held_prints::stop(u32 longest) {
    holder = nullptr;
    const u32 skipped = held_length > longest ? held_length - longest : 0;
    console_write(held + skipped, std::exchange(held_length, 0) - skipped);
}

bool held_prints::take(const char* text, u32 length) {
    if (!holder || holder != kthread_self() || length > sizeof held) return false;
    if (length > sizeof held - held_length) print_held();
    memcpy(held + held_length, text, length);
    held_length += length;
    return true;
}

}  // namespace mv

#include "net/net_lock.h"

#include "lib/util/number.h"
#include "net/netutil.h"
#include "zyk/kthread.h"
#include "zyk/panic.h"

namespace mv {

static bool is_held(const checked_lock* lock) { return lock->depth && lock->mutex.owner == kthread_self(); }

static void require(bool holds, const checked_lock* lock, const char* operation, const char* failure,
                    const char* file, s32 line) {
    if (holds) return;
    ts_printf("from %s:%d\n", file, line);
    lock_dump(lock);
    panic("%s: lock %p: %s\n", operation, lock, failure);
}

s32 lock_nested(checked_lock* lock, const char* file, s32 line) {
    if (!is_held(lock)) mutex_lock(&lock->mutex);
    if (lock->depth < checked_lock::HISTORY) {
        lock->file[lock->depth] = file;
        lock->line[lock->depth] = line;
    }
    return lock->depth++;
}

void unlock(checked_lock* lock, const char* file, s32 line, s32 token) {
    require(is_held(lock), lock, "unlock", "not held", file, line);
    require(token == lock->depth - 1, lock, "unlock", "released out of order", file, line);
    if (--lock->depth == 0) mutex_unlock(&lock->mutex);
}

void lock_check_free(checked_lock* lock, const char* file, s32 line) {
    require(!is_held(lock), lock, "lock_check_free", "still held", file, line);
}

void lock_dump(const checked_lock* lock) {
    for (s32 i = 0; i < min(lock->depth, checked_lock::HISTORY); ++i)
        ts_printf("%d. %s:%d\n", i, lock->file[i], lock->line[i]);
}

// ---- The stack's locks, which build themselves on first use

static checked_lock* the_net_lock() {
    static checked_lock lock;
    return &lock;
}
static checked_lock* the_arp_lock() {
    static checked_lock lock;
    return &lock;
}

s32 net_lock(const char* file, s32 line) {
    lock_check_free(the_arp_lock(), file, line);
    return lock_nested(the_net_lock(), file, line);
}
void net_unlock(const char* file, s32 line, s32 token) {
    unlock(the_net_lock(), file, line, token);
    lock_check_free(the_arp_lock(), file, line);
}
s32 arp_lock(const char* file, s32 line) { return lock_nested(the_arp_lock(), file, line); }
void arp_unlock(const char* file, s32 line, s32 token) { unlock(the_arp_lock(), file, line, token); }

}  // namespace mv

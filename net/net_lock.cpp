/*
 * Wraps a mutex with a count of nested takes and a record of where they were made, and builds the
 * net and ARP locks on it. A take returns its depth as a token, which the matching unlock must
 * hand back, so takes end in reverse order. Misuse goes through require(), which prints the caller
 * and the recorded takes and then panics.
 */
#include "net/net_lock.h"

#include "bsp/time/ts_printf.h"
#include "lib/util/number.h"
#include "zyk/kthread.h"
#include "zyk/panic.h"

namespace mv {

static bool is_held(const checked_lock* l) { return l->depth && l->mutex.owner == kthread_self(); }

static void require(bool holds, const checked_lock* l, const char* operation, const char* failure,
                    const char* file, s32 line) {
    if (holds) return;
    ts_printf("from %s:%d\n", file, line);
    lock_dump(l);
    panic("%s: lock %p: %s\n", operation, l, failure);
}
constexpr char NOT_HELD[] = "not held", ALREADY_HELD[] = "non-recursive, already held";

// The old depth is the token: 0 for the first take, 1 for one nested in it. Takes beyond HISTORY
// are counted but not recorded.
static s32 count_take(checked_lock* l, const char* file, s32 line) {
    if (l->depth < checked_lock::HISTORY) {
        l->file[l->depth] = file;
        l->line[l->depth] = line;
    }
    return l->depth++;
}

void lock_init(checked_lock* l) {
    mutex_init(&l->mutex);
    l->depth = 0;
}

s32 lock(checked_lock* l, const char* file, s32 line) {
    require(!is_held(l), l, "lock", ALREADY_HELD, file, line);
    return lock_nested(l, file, line);
}

s32 lock_nested(checked_lock* l, const char* file, s32 line) {
    if (!is_held(l)) mutex_lock(&l->mutex);
    return count_take(l, file, line);
}

void unlock(checked_lock* l, const char* file, s32 line, s32 token) {
    require(is_held(l), l, "unlock", NOT_HELD, file, line);
    // With two takes the depth is 2, so only token 1 passes.
    require(token == l->depth - 1, l, "unlock", "released out of order", file, line);
    if (--l->depth == 0) mutex_unlock(&l->mutex);
}

void lock_check(checked_lock* l, const char* file, s32 line) {
    require(is_held(l), l, "lock_check", NOT_HELD, file, line);
}

void lock_check_free(checked_lock* l, const char* file, s32 line) {
    require(!is_held(l), l, "lock_check_free", "still held", file, line);
}

s32 lock_unwind(checked_lock* l, const char* file, s32 line) {
    require(is_held(l), l, "lock_unwind", NOT_HELD, file, line);
    const s32 level = l->depth - 1;
    // Cleared while the mutex is still held, because the next holder counts from 0.
    l->depth = 0;
    mutex_unlock(&l->mutex);
    return level;
}

void lock_rewind(checked_lock* l, s32 level, const char* file, s32 line) {
    require(!is_held(l), l, "lock_rewind", ALREADY_HELD, file, line);
    // For level 2 the loop after this adds two takes with no place and the last call adds the
    // third, so the depth is 3 again and the tokens of the outer guards still fit.
    mutex_lock(&l->mutex);
    while (l->depth < level) count_take(l, nullptr, 0);
    count_take(l, file, line);
}

void lock_dump(const checked_lock* l) {
    for (s32 i = 0; i < min(l->depth, checked_lock::HISTORY); ++i) {
        if (l->file[i])
            ts_printf("%d. %s:%d\n", i, l->file[i], l->line[i]);
        else
            ts_printf("%d. unknown\n", i);
    }
}

// ---- The stack's locks, which build themselves on first use

static checked_lock* the_net_lock() {
    static checked_lock l;
    return &l;
}
static checked_lock* the_arp_lock() {
    static checked_lock l;
    return &l;
}

s32 net_lock(const char* file, s32 line) {
    // The net lock comes before the ARP lock; taking them in both orders could leave two threads
    // waiting for each other.
    arp_lock_check_free(file, line);
    return lock_nested(the_net_lock(), file, line);
}
void net_unlock(const char* file, s32 line, s32 token) {
    unlock(the_net_lock(), file, line, token);
    // Catches an ARP lock that is still held when the net lock is given up.
    arp_lock_check_free(file, line);
}
void net_lock_check(const char* file, s32 line) { lock_check(the_net_lock(), file, line); }
void net_lock_check_free(const char* file, s32 line) { lock_check_free(the_net_lock(), file, line); }
s32 net_lock_unwind(const char* file, s32 line) { return lock_unwind(the_net_lock(), file, line); }
void net_lock_rewind(s32 level, const char* file, s32 line) {
    lock_rewind(the_net_lock(), level, file, line);
}
void net_lock_dump() { lock_dump(the_net_lock()); }

s32 arp_lock(const char* file, s32 line) { return lock_nested(the_arp_lock(), file, line); }
void arp_unlock(const char* file, s32 line, s32 token) { unlock(the_arp_lock(), file, line, token); }
void arp_lock_check(const char* file, s32 line) { lock_check(the_arp_lock(), file, line); }
void arp_lock_check_free(const char* file, s32 line) { lock_check_free(the_arp_lock(), file, line); }

}  // namespace mv

/*
 * Builds a graph of mutex orders as threads lock, and panics before a new order would close a
 * cycle. lock_order_check pairs the wanted mutex with those that `held` lists for the thread. note
 * keeps `within` complete across any number of steps, so one bit answers whether the reverse order
 * is known; `orders` has the direct pairs, for the report.
 */
#ifdef LOCK_CHECKS
#include "zyk/lock_order.h"

#include <assert.h>

#include <bitset>

#include "board/door.h"
#include "lib/util/types.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

enum { MUTEXES = 1024, HELD = 128, ORDERS = 4096, CALLS = 8 };

struct Order {
    const kmutex_t *held, *taken;
    u32 calls[CALLS];  // that led to it first, newest first
};
static Order orders[ORDERS];
static u32 num_orders;

static const kmutex_t* mutexes[MUTEXES];  // each has a number, its place here
static std::bitset<MUTEXES>
    within[MUTEXES];  // what was taken with it held, and what with that held, and so on

static struct {
    const kthread_t* thread;
    const kmutex_t* mutex;
} held[HELD];
static u32 num_held;

static bool counts(const kmutex_t* m) { return kthread_self() && address_to_print(m) < image_end(); }

// A hash by address with linear probing: 0x2008 starts at place 1. Mutexes stay in the table, so a
// number holds for good.
static u32 number_of(const kmutex_t* m) {
    u32 n = to_address(m) / 8 % MUTEXES;
    for (u32 tried = 0; mutexes[n] && mutexes[n] != m; n = (n + 1) % MUTEXES) assert(++tried < MUTEXES);
    mutexes[n] = m;
    return n;
}

static bool leads_to(const Order& o, const kmutex_t* m) {
    return o.taken == m || within[number_of(o.taken)][number_of(m)];
}

[[noreturn]] static void refuse(const kmutex_t* holding, const kmutex_t* wanted) {
    // Follows recorded orders from the wanted mutex to the held one. With A then B and B then C on
    // record, wanting A under C prints A to B, then B to C.
    for (const kmutex_t* m = wanted; m != holding;) {
        const Order* o = orders + num_orders - 1;
        while (o->held != m || !leads_to(*o, holding)) --o;
        kprintf("With mutex %p held, %p was taken by\n", m, o->taken);
        for (const u32 call : o->calls)
            if (call) kprintf("    lrsave=%08x\n", call);
        m = o->taken;
    }
    panic("mutex %p is wanted with %p held, and elsewhere in the reverse order", wanted, holding);
}

// Fills the record that note counts afterwards; places left over stay zero, and refuse skips them.
static void note_calls(u32 frame) {
    u32* call = orders[num_orders].calls;
    u32* const end = call + CALLS;
    stack_frame f{0, frame, 0};
    frame_next(&f);  // the kernel's own
    while (call < end && frame_next(&f)) *call++ = f.return_address;
}

static void note(const kmutex_t* holding, const kmutex_t* wanted) {
    const u32 outer = number_of(holding), inner = number_of(wanted);
    if (within[outer][inner]) return;
    if (within[inner][outer]) refuse(holding, wanted);
    assert(num_orders < ORDERS);
    orders[num_orders].held = holding;
    orders[num_orders].taken = wanted;
    call_with_frame(note_calls);
    ++num_orders;
    // A copy, so that inner doesn't enter its own set. If B is already within A and C is now taken
    // under B, both A and B gain C and what C leads to.
    auto all = within[inner];
    all.set(inner);
    for (u32 n = 0; n < MUTEXES; ++n)
        if (n == outer || within[n][outer]) within[n] |= all;
}

void lock_order_check(const kmutex_t* wanted) {
    if (!counts(wanted)) return;
    for (u32 i = 0; i < num_held; ++i)
        if (held[i].thread == kthread_self()) note(held[i].mutex, wanted);
}

void lock_order_taken(const kmutex_t* m) {
    if (!counts(m)) return;
    assert(num_held < HELD);
    held[num_held++] = {kthread_self(), m};
}

void lock_order_released(const kmutex_t* m) {
    // The last entry fills the gap, as the order in the list has no meaning.
    for (u32 i = 0; i < num_held; ++i)
        if (held[i].mutex == m) held[i] = held[--num_held];
}

}  // namespace mv
#endif

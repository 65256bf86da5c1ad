#include "zyk/clock.h"

#include <assert.h>

#include "zyk/critical.h"
#include "zyk/kthread.h"
#include "zyk/timebase.h"

namespace mv {

// Ones until clock_init, so that nobody divides by zero.
static struct {
    u32 hz;
    u32 ns_per_tick;
    u32 per_ms;  // ticks
    u32 per_us;
    u32 reload;  // of the decrementer: 1 ms
} rate = {1, 1, 1, 1, 1};

// All armed timeouts, the earliest first. Those before tw_current have fired and wait for their owners.
static timeout_t head;
static timeout_t tail;
static timeout_t* tw_current;

void clock_init(u32 hz) {
    assert(hz >= 1'000'000);
    rate.hz = hz;
    rate.ns_per_tick = (1'000'000'000 + hz / 2) / hz;
    rate.per_ms = (hz + 500) / 1000;
    rate.per_us = (rate.per_ms + 500) / 1000;
    rate.reload = hz / 1000;
    head.next = &tail;
    tail.prev = &head;
    tw_current = &tail;
    spr_write(SPR_DEC, rate.reload);
    tb_set_frequency(hz);
}

u32 timebase_frequency() { return rate.hz; }

// ---- The tick

void decrementer_entry(exception_frame* frame) {
    frame->srr1 &= ~(MSR_FP | MSR_VEC);
    // Counted on from where the decrementer stands, the ticks keep their phase; missed ones are dropped.
    u32 next = spr_read(SPR_DEC) + rate.reload;
    while (s32(next) < 0) next += rate.reload;
    spr_write(SPR_DEC, next);
    zyk_periodic(tb_now());
}

void zyk_periodic(u64 now) {
    critical_section_check("zyk_periodic");
    timeout_t* tw = tw_current;
    for (; tw != &tail && s64(tw->expiry - now) < 0; tw = tw->next) {
        tw->fired = 1;
        procure_signal_one(&tw->event, 0);
    }
    tw_current = tw;
    kthread_switch(SWITCH_TICK);
}

// ---- The list of timeouts

static u32 linked_word(const timeout_t* tw) { return to_address(tw) ^ 0xC10CCAFE; }

// A record that was never armed may hold anything, even the word by chance: then the list itself decides.
static bool is_linked(const timeout_t* tw) {
    if (tw->check != linked_word(tw)) [[likely]]
        return false;
    const timeout_t* other = head.next;
    while (other != &tail && other != tw) other = other->next;
    return other == tw;
}

static void unlink(timeout_t* tw) {
    assert(tw->check == linked_word(tw));
    tw->prev->next = tw->next;
    tw->next->prev = tw->prev;
    tw->prev = tw->next = nullptr;
    tw->check = ~linked_word(tw);
}

void timeout_at(timeout_t* tw, u64 ticks) {
    critical_section guard;
    assert(!is_linked(tw));
    procure_object_init(&tw->event, 0);
    tw->expiry = ticks;
    tw->fired = 0;

    timeout_t* later = tw_current;
    while (later != &tail && s64(ticks - later->expiry) >= 0) later = later->next;
    tw->next = later;
    tw->prev = later->prev;
    tw->check = linked_word(tw);
    later->prev->next = tw;
    later->prev = tw;
    if (later == tw_current) tw_current = tw;
}

void timeout_complete(timeout_t* tw) {
    if (!tw->fired) procure_one(&tw->event, "p:timo_complete");
    critical_section guard;
    assert(tw != tw_current);
    unlink(tw);
}

void timeout_cancel(timeout_t* tw) {
    critical_section guard;
    if (tw == tw_current) tw_current = tw->next;
    unlink(tw);
}

bool procure_until(procure_object* o, timeout_t* limit, const char* reason) {
    procure_object* set[] = {o, timeout_event(limit)};
    const bool in_time = procure(2, set, reason) == 0;
    in_time ? timeout_cancel(limit) : timeout_complete(limit);
    return in_time;
}

void timeouts_withdraw(u32 low, u32 size) {
    critical_section guard;
    for (timeout_t* tw = head.next; tw != &tail;) {
        timeout_t* next = tw->next;
        if (to_address(tw) - low < size) timeout_cancel(tw);
        tw = next;
    }
}

// ---- Units

void timeout_at_us(timeout_t* tw, u64 us) { timeout_at(tw, us * rate.per_us); }
void timeout_at_ms(timeout_t* tw, u64 ms) { timeout_at(tw, ms * rate.per_ms); }
void timeout_at_s(timeout_t* tw, u64 s) { timeout_at(tw, s * rate.hz); }
void timeout_in(timeout_t* tw, u64 ticks) { timeout_at(tw, tb_now() + ticks); }
void timeout_in_us(timeout_t* tw, u64 us) { timeout_in(tw, us * rate.per_us); }
void timeout_in_ms(timeout_t* tw, u64 ms) { timeout_in(tw, ms * rate.per_ms); }
void timeout_in_s(timeout_t* tw, u64 s) { timeout_in(tw, s * rate.hz); }
void timeout_in_hz(timeout_t* tw, u32 n) {
    assert(n > 0);
    timeout_in(tw, rate.hz / n);
}

void sleep_ticks(u64 ticks) {
    timeout_t tw{};
    timeout_in(&tw, ticks);
    procure_one(&tw.event, "p:sleep");
    timeout_complete(&tw);
}
void sleep_us(u64 us) { sleep_ticks(us * rate.per_us); }
void sleep_ms(u64 ms) { sleep_ticks(ms * rate.per_ms); }
void sleep_s(u64 s) { sleep_ticks(s * rate.hz); }

u64 uptime_us() { return tb_now_us(); }
u64 uptime_ms() { return tb_now_ms(); }
u64 uptime_s() { return tb_now() / rate.hz; }

u64 ns_to_ticks(u64 ns) { return (ns + rate.ns_per_tick / 2) / rate.ns_per_tick; }
u64 ticks_to_ns(u64 ticks) { return ticks * rate.ns_per_tick; }

}  // namespace mv

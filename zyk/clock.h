// The 1 ms tick, timeouts and sleeps. A timeout record belongs to one thread, which completes or cancels it
// before it arms it again.
#pragma once
#include "board/door.h"
#include "zyk/procure.h"

namespace mv {

struct timeout_t {
    timeout_t* next;
    timeout_t* prev;
    procure_object event;
    u64 expiry;  // in time-base ticks
    u32 fired;
    u32 check;  // address ^ 0xC10CCAFE while linked, the complement once unlinked
};

void clock_init(u32 hz);
u32 timebase_frequency();
void decrementer_entry(exception_frame* frame);  // vector 0x900
void zyk_periodic(u64 now);

void timeout_at(timeout_t* t, u64 ticks);
void timeout_at_us(timeout_t* t, u64 us);
void timeout_at_ms(timeout_t* t, u64 ms);
void timeout_at_s(timeout_t* t, u64 s);
void timeout_in(timeout_t* t, u64 ticks);
void timeout_in_us(timeout_t* t, u64 us);
void timeout_in_ms(timeout_t* t, u64 ms);
void timeout_in_s(timeout_t* t, u64 s);
void timeout_in_hz(timeout_t* t, u32 n);  // 1/n second

inline procure_object* timeout_event(timeout_t* t) { return &t->event; }
void timeout_complete(timeout_t* t);  // waits until it has fired, then unlinks it
void timeout_cancel(timeout_t* t);    // unlinks it, fired or not
// procure_one with a time limit: arm it before, it is unlinked afterwards. False: the time was up.
bool procure_until(procure_object* o, timeout_t* limit, const char* reason);
// Cancels every timeout whose record lies in the memory of a thread that is about to be killed.
void timeouts_withdraw(u32 low, u32 size);

void sleep_ticks(u64 ticks);
void sleep_us(u64 us);
void sleep_ms(u64 ms);
void sleep_s(u64 s);
u64 uptime_us();
u64 uptime_ms();
u64 uptime_s();
u64 ns_to_ticks(u64 ns);
u64 ticks_to_ns(u64 ticks);

}  // namespace mv

#include "libmv/protocols/time/global_timers.h"

#include <algorithm>
#include <cstring>

#include "lib/util/bytes.h"
#include "zyk/kmutex.h"

namespace mv {
namespace {

struct GlobalTimerRecord {
    enum : u32 { HOURS = 1, MINUTES, SECONDS };  // the other words mean nothing here
    u8 words[GLOBAL_TIMER_BYTES / 4][4];

    s32 get(u32 word) const { return s32(load_be32(words[word])); }
};

ready_mutex lock;
GlobalTimerRecord timers[NUM_GLOBAL_TIMERS];

}  // namespace

void global_timers_init() {
    mutex_guard guard(&lock);
    memset(timers, 0, sizeof timers);
}

void global_timers_set(const u8* records) {
    mutex_guard guard(&lock);
    memcpy(timers, records, sizeof timers);
}

void global_timer_get(u32 timer, s32* hours, s32* minutes, s32* seconds) {
    mutex_guard guard(&lock);
    const GlobalTimerRecord record = timer < NUM_GLOBAL_TIMERS ? timers[timer] : GlobalTimerRecord{};
    *hours = record.get(record.HOURS);
    *minutes = record.get(record.MINUTES);
    *seconds = record.get(record.SECONDS);
}

void global_timer_text(u32 timer, u32* count, u32 (&text)[GLOBAL_TIMER_TEXT_LENGTH]) {
    s32 hours, minutes, seconds;
    global_timer_get(timer, &hours, &minutes, &seconds);
    char narrow[GLOBAL_TIMER_TEXT_LENGTH + 1];
    ksnprintf(narrow, sizeof narrow, "%02d:%02d:%02d", hours, minutes, seconds);
    *count = GLOBAL_TIMER_TEXT_LENGTH;
    std::copy_n(narrow, GLOBAL_TIMER_TEXT_LENGTH, text);
}

}  // namespace mv

#include "bsp/serial/late_prints.h"

#include <utility>

#include "bsp/serial/console.h"
#include "zyk/clock.h"
#include "zyk/critical.h"
#include "zyk/kthread.h"
#include "zyk/procure.h"

namespace mv {

// Text waits from `taken` to `written`, which both only grow. What finds no room is lost.
constexpr u32 BYTES = 1 << 16;
static char waiting[BYTES];
static u32 written, taken;
static late_prints* in_scope;
static bool started;
static procure_object* wakeup() {
    static struct ready_event : procure_object {
        ready_event() { procure_object_init(this, 0); }
    } event;
    return &event;
}

static void print_next() {
    console_putc(waiting[taken % BYTES]);
    ++taken;
}

// Or the menus' pages and these lines would be mixed letter by letter. A page may take many seconds, but half
// of the memory stays free for what comes meanwhile.
static void let_others_end() {
    constexpr u32 QUIET_MS = 50;
    while (console_quiet_ms() < QUIET_MS && written - taken < BYTES / 2) sleep_ms(QUIET_MS);
}

static u32 print_late(void*) {
    for (;;) {
        procure_one(wakeup(), "late_prints");
        while (taken != written) {
            let_others_end();
            print_next();
        }
    }
}

void late_prints::start(int priority) {
    static kthread_t thread;
    started = !kthread_create(&thread, "late_prints", priority, print_late, nullptr);
}

void late_prints::stop(u32 longest) {
    started = false;
    if (written - taken > longest) taken = written - longest;
    while (taken != written) print_next();
}

late_prints::late_prints() : _writer(kthread_self()) {
    const critical_section whole;
    _next = std::exchange(in_scope, this);
}

late_prints::~late_prints() {
    {
        const critical_section whole;
        late_prints** place = &in_scope;
        while (*place != this) place = &(*place)->_next;
        *place = _next;
    }
    if (taken != written) procure_signal_one(wakeup());
}

bool late_prints::take(const char* text, u32 length) {
    if (!started || !in_scope) return false;
    const critical_section whole;
    const late_prints* mine = in_scope;
    while (mine && mine->_writer != kthread_self()) mine = mine->_next;
    if (!mine) return false;
    for (u32 i = 0; i < length && written - taken < BYTES; ++i) {
        waiting[written % BYTES] = text[i];
        ++written;
    }
    return true;
}

}  // namespace mv

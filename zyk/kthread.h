// Kernel threads: 32 fixed priorities, 0 the most urgent; equals take turns every millisecond. A thread's
// record is storage of its creator for the life of the system.
#pragma once
#include "board/door.h"
#include "lib/util/types.h"
#include "zyk/dllist.h"

namespace mv {

enum kthread_state_t : u32 {
    KTHREAD_READY,      // running, or in its run queue
    KTHREAD_BLOCKED,    // `reason` names the wait
    KTHREAD_EXITED,     // returned from its entry or called kthread_exit
    KTHREAD_KILLED,     // by kthread_kill; its stack is gone unless it killed itself
    KTHREAD_ALLOCATED,  // set up, never started
};

using kthread_entry = u32 (*)(void* arg);
struct procure_wait;
struct mutex_wait;
struct kmutex_t;

struct kthread_t {
    DLLIST_node node;  // in a run queue or the join queue
    context saved;
    float_registers fp;
    vector_registers vec;
    u32 id;
    u32 state;
    s32 prio;  // may be lent by a thread that waits for this one
    u32 exit_value;
    [[gnu::nonstring]] char name[16];  // not always terminated: print with %.16s
    u64 run_ticks;
    u64 switched_in;
    kthread_t* prev;  // all threads, in creation order
    kthread_t* next;
    kthread_t* joining;
    const char* reason;
    u32 stack_size;         // as asked for; the memory is stack_bytes(stack_size) long
    u32 stack;              // lowest address
    procure_wait* procure;  // what a blocked thread waits on, for kthread_kill
    mutex_wait* mutex;
    s32 own_prio;
    kmutex_t* awaited;  // its mutexes that others wait for
};

// Created ready, and run at once when more urgent than the caller; 0x20000 bytes of stack unless stated.
int kthread_create(kthread_t* t, const char* name, int prio, kthread_entry entry, void* arg);
int kthread_create_stack(kthread_t* t, const char* name, int prio, kthread_entry entry, void* arg,
                         u32 stack_size);
// For use before kernel_start: nothing is switched.
int kthread_create_init(kthread_t* t, const char* name, int prio, kthread_entry entry, void* arg,
                        u32 stack_size);
int kthread_create_early(kthread_t* t, const char* name, int prio, kthread_entry entry, void* arg);
// Sets a record up without starting it (state KTHREAD_ALLOCATED); kthread_restart makes it run.
void kthread_allocate(kthread_t* t, const char* name, u32 stack_size);
void kthread_rename(kthread_t* t, const char* name);  // at most 16 characters count
// Runs the entry afresh on the thread's own stack.
int kthread_restart(kthread_t* t, int prio, kthread_entry entry, void* arg);

kthread_t* kthread_self();  // null before the start and while idle
inline const char* kthread_name(const kthread_t* t) { return t ? t->name : "null"; }  // print with %.16s
[[noreturn]] void kthread_exit(u32 value);
int kthread_join(kthread_t* t);
int kthread_kill(kthread_t* t);
void kthread_yield();
int kthread_lower_priority(int p);  // the thread's own; both return the old one
int kthread_raise_priority(int p);
void kthread_stack_check();
void kthread_dump_runq();

// ---- For the kernel's own waits; call them in a critical section.
enum switch_reason {
    SWITCH_BLOCKED,  // the current thread can't go on: the best ready thread runs
    SWITCH_TICK,     // an equally urgent thread takes over too
    SWITCH_WAKE,     // only a more urgent thread takes over
};
void runq_init();
void kthread_switch(int reason);
void kthread_block(kthread_t* t, const char* reason);
void kthread_block_silent(kthread_t* t);  // keeps the reason text
void kthread_make_ready(kthread_t* t);
void kthread_run_at(kthread_t* t, int prio);  // sorted anew among the ready ones; the caller switches next

extern kthread_t* all_threads_head;
extern kthread_t* all_threads_tail;

}  // namespace mv

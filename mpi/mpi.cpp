#include "mpi/mpi.h"

#include "board/door.h"
#include "mpi/precondition.h"
#include "mpi/shm.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/timebase.h"

namespace mv {

const mpi_program mpi_runtime = {.clears = false, .region_table = 0x44C, .channel_lock = 530, .plain = false};
const mpi_program mpi_loader = {.clears = true, .region_table = 0x344, .channel_lock = 501, .plain = true};
const mpi_program* mpi_this_program = &mpi_runtime;

// The flash is read, and so locked, before init_mpi names the window.
static u32 system_start = 0xD0000000;
static u32 shm_offset = 0x100000;
static u32 shm_size = 0x6000000;
static u32 s_system_regions = LOCK_KEEPER_LENGTH;

kmutex_t mpi_send_mutex;

u32 mpi_core() { return spr_read(SPR_PIR); }
u32 mpi_get_system_regions() { return s_system_regions; }

int init_mpi(u32 start, u32 offset, u32 size, u32 core) {
    offset &= ~15u;
    require(start && offset, "system_start&&shm_offset");
    require(size > MPI_SHM_LOCK_SIZE, "shm_size > MPI_SHM_LOCK_SIZE");
    system_start = start;
    shm_offset = offset;
    shm_size = size;
    s_system_regions = offset / 4;
    if (mpi_this_program->clears) {
        if (core != 0) return 0;
        cache_zero(to_pointer(start), offset + size);
    }
    return mod_init(start + offset, size);
}

// ---- Lock words: 0 is free, all ones is held. Nothing tells by whom.

constexpr u32 HELD = 0xFFFFFFFF;

void (*mpi_lock_witness)(u32 lock, bool taken);

static void tell(u32 lock, bool taken) {
    if (mpi_lock_witness) mpi_lock_witness(lock, taken);
}

static u32* lock_word(u32 lock, const char* function = __builtin_FUNCTION()) {
    require(lock < s_system_regions, "lock<s_system_regions", function);
    return to_pointer<u32>(system_start + 4 * lock);
}

static bool try_take(u32* word, u32 lock) {
    u32 free = 0;
    if (!__atomic_compare_exchange_n(word, &free, HELD, false, __ATOMIC_ACQUIRE, __ATOMIC_RELAXED))
        return false;
    tell(lock, true);
    return true;
}

// The holder may be a less urgent thread of this core, which runs only while this one sleeps.
void system_lock(u32 lock) {
    constexpr u32 SPINS = 100;
    u32* word = lock_word(lock);
    const bool can_sleep = kthread_self() && (msr_read() & MSR_EE);
    for (u32 spins = 0; !try_take(word, lock); ++spins) {
        if (can_sleep && spins >= SPINS)
            sleep_ms(1);
        else
            cpu_relax();
    }
}

void system_unlock(u32 lock) {
    u32* const word = lock_word(lock);
    tell(lock, false);
    __atomic_store_n(word, 0, __ATOMIC_RELEASE);
}

// ---- Handles. The keeper knows which lock words have one on this core.

static u8 lock_keeper[LOCK_KEEPER_LENGTH];

int Mpi_mutex_init(Mpi_mutex* mutex, u32 lock) {
    require(mutex, "mutex");
    require(lock < LOCK_KEEPER_LENGTH, "lock<LOCK_KEEPER_LENGTH");
    if (lock_keeper[lock]) return -1;
    lock_keeper[lock] = 1;
    mutex->m_lock = lock;
    return 0;
}

int Mpi_mutex_destroy(Mpi_mutex* mutex) {
    require(mutex, "mutex");
    require(mutex->m_lock < LOCK_KEEPER_LENGTH, "mutex->m_lock<LOCK_KEEPER_LENGTH");
    lock_keeper[mutex->m_lock] = 0;
    return 0;
}

void Mpi_lock(Mpi_mutex* mutex) {
    require(mutex, "mutex");
    system_lock(mutex->m_lock);
}

bool Mpi_try_lock(Mpi_mutex* mutex) { return try_take(lock_word(mutex->m_lock), mutex->m_lock); }

void Mpi_unlock(Mpi_mutex* mutex) {
    require(mutex, "mutex");
    system_unlock(mutex->m_lock);
}

// ---- The runtime's locks

static Mpi_mutex flash_lock{MPI_LOCK_FLASH}, flash_big_lock{MPI_LOCK_FLASH_BIG};

int mpi_init() {
    const u32 core = mpi_core();
    kprintf("%s: core[%d]\n", "mpi_init", core);
    init_mpi(0xD0000000, 0x100000, 0x6000000, core);
    if (Mpi_mutex_init(&flash_lock, MPI_LOCK_FLASH) != 0)
        kprintf("%s: can not init flash memory lock\n", "mpi_init");
    const int result = Mpi_mutex_init(&flash_big_lock, MPI_LOCK_FLASH_BIG);
    if (result != 0) kprintf("%s: can not init flash big memory lock\n", "mpi_init");
    mutex_init(&mpi_send_mutex);
    return result;
}

void mpi_flash_lock() { Mpi_lock(&flash_lock); }
void mpi_flash_unlock() { Mpi_unlock(&flash_lock); }
void mpi_flash_big_lock() { Mpi_lock(&flash_big_lock); }
void mpi_flash_big_unlock_delayed() {
    sleep_s(5);
    Mpi_unlock(&flash_big_lock);
}

// ---- Tests of the lock words

static void count_up(u32 index) {
    if (index >= shm_size / 4) return;
    u8* word = to_pointer<u8>(system_start + shm_offset + 4 * index);
    shm_write(word, shm_read(word) + 1);
}

void mpi_counter_test_locked(u32 count, u32 index) {
    for (; count; --count) {
        system_lock(MPI_LOCK_TEST);
        count_up(index);
        system_unlock(MPI_LOCK_TEST);
        mpi_delay(1);
    }
}

void mpi_counter_test_unlocked(u32 count, u32 index) {
    for (; count; --count) {
        count_up(index);
        mpi_delay(1);
    }
}

void mpi_delay(s32 n) {
    for (; n > 0; --n) delay_iterations(80'000);
}

}  // namespace mv

// The memory that both cores share, and its lock words: each excludes every other holder, on either core.
// Lock words are not recursive and may be released by another program than took them. Before the kernel runs
// a take spins; afterwards it sleeps between its tries, so never take one where you must not sleep.
#pragma once
#include "lib/util/types.h"
#include "mpi/flash_lock.h"
#include "zyk/kmutex.h"

namespace mv {

// What differs between the programs that take part in the link. Each names its own before init_mpi.
struct mpi_program {
    bool clears;       // core 0 empties the window and sets the pools up, core 1 attaches later
    u32 region_table;  // the table of regions follows this many bytes of the pool area, when it sets them up
    u32 channel_lock;  // of the default channel; channel N has the N-th behind it
    // All copies are made under the pools' lock, all four slots serve one kind of channel, and the default
    // channel prints what arrives and sends its texts without waiting.
    bool plain;
};
extern const mpi_program mpi_runtime, mpi_loader;
extern const mpi_program* mpi_this_program;  // mpi_runtime unless somebody says otherwise

enum : u32 { LOCK_KEEPER_LENGTH = 0x40000, MPI_SHM_LOCK_SIZE = 0x100000 };
enum : u32 {
    MPI_LOCK_TEST = 0,
    MPI_LOCK_POOLS = 500,  // the pools' control area and the table of regions
    MPI_LOCK_FLASH = 552,
    MPI_LOCK_FLASH_BIG = 553,
    MPI_LOCK_REBOOT = 554,
};

struct Mpi_mutex {
    u32 m_lock;
};

int mpi_init();
int init_mpi(u32 system_start, u32 shm_offset, u32 shm_size, u32 core);
u32 mpi_core();  // the core that this program runs on, 0 or 1
u32 mpi_get_system_regions();

// -1 when this core has bound that lock word before.
int Mpi_mutex_init(Mpi_mutex* mutex, u32 lock);
int Mpi_mutex_destroy(Mpi_mutex* mutex);
void Mpi_lock(Mpi_mutex* mutex);
bool Mpi_try_lock(Mpi_mutex* mutex);
void Mpi_unlock(Mpi_mutex* mutex);
void system_lock(u32 lock);
void system_unlock(u32 lock);
// Told of a lock word right after this program has taken it, and right before it gives it back.
extern void (*mpi_lock_witness)(u32 lock, bool taken);

class mpi_guard {
  public:
    explicit mpi_guard(Mpi_mutex* mutex) : _mutex(mutex) { Mpi_lock(mutex); }
    ~mpi_guard() { Mpi_unlock(_mutex); }
    mpi_guard(const mpi_guard&) = delete;
    mpi_guard& operator=(const mpi_guard&) = delete;

  private:
    Mpi_mutex* _mutex;
};

extern kmutex_t mpi_send_mutex;  // around every send of this core

// Both cores count a word of the pool area up together: with the lock no step is lost.
void mpi_counter_test_locked(u32 count, u32 index);
void mpi_counter_test_unlocked(u32 count, u32 index);
void mpi_delay(s32 n);

}  // namespace mv

/*
 * Sets up the store, formats its region when the settings hold no mark for it, and starts a thread
 * that calls FileHandler::service() with a pause of 100 ms between passes. sffs_format() keeps
 * that thread idle through the suspended flag, erases everything, and services the store itself
 * until no block waits for an erase.
 */
#include "fs/sffs/sffs.h"

#include "fs/settings/nvcfg.h"
#include "fs/sffs/file_handler.h"
#include "fs/sffs/sf2.h"
#include "fs/sffs/tables.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

constexpr u32 PASS_PERIOD_MS = 100;

static bool suspended;
static u16 mark_id;
static kthread_t thread;

bool sffs_is_suspended() { return suspended; }
void sffs_set_suspended(bool on) { suspended = on; }

static u32 sffs_thread_main(void*) {
    for (;; sleep_ms(PASS_PERIOD_MS))
        if (!suspended) FileHandler::service();
    return 0;
}

static void erase_all() {
    const sffs::StoreGuard nobody_reads_erased_files;
    sf2_format();
    FileHandler::format();
}

void sffs_format() {
    puts("Format begin - Suspending the SFFS thread");
    suspended = true;
    // The thread looks at the flag only between passes, so one that has begun gets time to end.
    sleep_s(1);
    puts("Formatting the SFFS - please wait until complete...");
    erase_all();
    puts("Please wait while the filesys is serviced...");
    while (FileHandler::service() != 1) {
        kprintf(".");
        sleep_ms(1);
    }
    kprintf("Format complete. ");
    const u8 mark = 1;
    // Stored last: a first format that is cut short leaves no mark, and the next sffs_init()
    // formats again.
    if (nvcfg_store(mark_id, &mark, sizeof mark) == 0) {
        nvcfg_flush();
        kprintf("Recording state to nv.");
    }
    suspended = false;
    puts("\nStarting the SFFS thread");
}

int sffs_init(u32 total_size, u32 erase_block_size, u32 unused_size, u32 base_offset, int priority,
              u32 nv_id) {
    sf2_init(total_size, erase_block_size, unused_size, base_offset);
    mark_id = u16(nv_id);
    u8 mark = 0;
    // A mark that can't be read counts as none.
    if (nvcfg_read(mark_id, &mark, sizeof mark) < 0 || !mark) {
        puts("Storage flash not formatted.");
        sffs_format();
    }
    FileHandler::init();
    return kthread_create_stack(&thread, "sffs", priority, sffs_thread_main, nullptr, 0x40000);
}

int sffs_init_128k(u32 total_size, u32 base_offset, int priority, u32 nv_id) {
    return sffs_init(total_size, 0x20000, 0x20000, base_offset, priority, nv_id);
}

}  // namespace mv

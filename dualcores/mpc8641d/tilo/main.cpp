/*
 * Takes a core from the boot monitor to a booted system or the command line. The hooks and the
 * monitor's pointers are stored first, because binding the monitor reads them, and the memory map
 * in turn asks the monitor for its segments. Memory windows and shared memory follow, where the
 * cores part ways by their number. The countdown then decides between booting and the command
 * line.
 */
#include "dualcores/mpc8641d/tilo/main.h"

#include "bsp/register_dump.h"
#include "dualcores/mpc8641d/tilo/block_translations.h"
#include "dualcores/mpc8641d/tilo/cli/cli.h"
#include "dualcores/mpc8641d/tilo/console.h"
#include "dualcores/mpc8641d/tilo/env_store.h"
#include "dualcores/mpc8641d/tilo/memory_map.h"
#include "dualcores/mpc8641d/tilo/monitor.h"
#include "dualcores/mpc8641d/tilo/system_config.h"
#include "dualcores/mpc8641d/tilo/utils.h"
#include "mpi/core_control.h"
#include "mpi/mpi.h"
#include "mpi/shm.h"
#include "zyk/interrupts/exception.h"
#include "zyk/kernel.h"
#include "zyk/program.h"
#include "zyk/timebase.h"

namespace tilo {

void take_over(char** envp, void* auxv) {
    boot_envp = envp;
    boot_auxv = auxv;
    // Replaces the whole structure, so members not named here fall back to their defaults.
    this_program = {.console_putc = tilo_console_putc,
                    .console_write = tilo_console_write,
                    .after_assertion = tilo::abort,
                    .after_panic = board_hard_reset,
                    .after_machine_check = gu_dump_mcpsumr,
                    .after_cpu_registers = lbc_dump_registers,
                    .has_ipi = true,
                    .lacks_threads = true};
    mpi_this_program = &mpi_loader;
    exception_vectors_install();
}

void tilo_start() {
    // Has to precede memory_map_init, which would find no memory segments without the monitor's
    // table.
    monitor_bind();
    puts("Tilo loader: version 1.008");
    tb_set_frequency(PLATFORM_HZ / 4);
    // Without this bit the first floating-point instruction would raise an exception.
    msr_write(msr_read() | MSR_FP);
    print_cpu_info();
    memory_map_init();
    SystemConfig::instance().init();
}

// clang-format off
static constexpr struct {
    // Offsets and values for ccsr_write, in the order of writing. The second window's base is its
    // address shifted right by 12: 0x40000000 becomes 0x00040000.
    u32 offset, value;
} memory_windows[] = {
    {0x0C28, 0x00000000}, {0x0C30, 0x80F0001D},  // the first GiB to the first memory controller,
    {0x0C48, 0x00040000}, {0x0C50, 0x8160001D},  // the second to the second
    {0x2000, 0x0000007F}, {0x6000, 0x0040007F},  // the bounds of their chip selects
};
// clang-format on

void core_bring_up() {
    constexpr u32 WINDOW = 0xD0000000, POOL_BYTES = 0x6000000;
    const u32 core = cpu_core_id();
    check_cpu();
    for (const auto& r : memory_windows) ccsr_write(r.offset, r.value);
    bats_map_memory();
    char value[32];
    // Comes after the windows and the mapping, as the test works in the second GiB. Core 1 leaves
    // it out.
    if (env_get_into("MM_TEST", value, sizeof value) && core == 0) memory_test(0x100000);

    init_mpi(WINDOW, MPI_SHM_LOCK_SIZE, POOL_BYTES, core);
    busy_delay(1);
    tilo_flash_lock_init();
    kprintf("Running processor core %d\n", core);
    if (core == 0) {
        ecm_enable_core(1);
    } else {
        cache_enable();
        // The pool starts right behind the lock area in the same window.
        mod_init(WINDOW + MPI_SHM_LOCK_SIZE, POOL_BYTES);
    }
}

static bool key_within_a_second() {
    for (int poll = 0; poll < 10; ++poll) {
        watchdog_strobe();
        // The key is only noticed, not read, so it stays for whoever reads the console next.
        if (uart_has_key()) return true;
        busy_delay(3);
    }
    return false;
}

int autoboot(int seconds) {
    kprintf("Hit any key to stop autoboot: %2d ", seconds);
    bool key = false;
    while (seconds > 0) {
        key = key_within_a_second();
        // A key sets the count to 0, which ends the loop and shows 0. Started with 0, the function
        // returns 0 without looking for a key.
        seconds = key ? 0 : seconds - 1;
        // Steps back over the two digits and the space that were printed last.
        kprintf("\b\b\b%2d ", seconds);
    }
    kprintf("\n");
    return key;
}

[[noreturn]] static void umain() {
    core_bring_up();
    // A failed boot starts the countdown again. A key, or a result that is not negative, leads to
    // the command line.
    while (!autoboot(6) && system_boot(SystemConfig::instance(), cpu_core_id()) < 0) {
    }
    for (;;) Cli::instance().run();
}

[[noreturn]] static void tilo_main() {
    tilo_start();
    umain();
}

void entry(int, char**, char** envp, void* auxv) {
    take_over(envp, auxv);
    tilo_main();
}

}  // namespace tilo

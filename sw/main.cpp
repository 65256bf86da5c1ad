// The runtime's first function: console, kernel, and the one thread that brings the card up.
#include "bsp/console.h"
#include "mpi/mpi.h"
#include "sw/board_support.h"
#include "sw/init_main.h"
#include "zyk/kernel.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

constexpr u32 MEMORY_BYTES = 0x80000000;

int main(int argc, char** argv, char**) {
    bus_frequency = 400'000'000;
    console_uart_init();
    for (int i = 1; i < argc; ++i) kprintf("%d. %s\n", i, argv[i]);
    mpi_init();
    kprintf("memory: %u bytes\n", MEMORY_BYTES);
    kernel_init(bus_frequency / 4, MEMORY_BYTES);
    static kthread_t init;
    kthread_create_init(&init, "init", 21, init_main, nullptr, 192 * 1024);
    puts("starting kernel");
    kernel_start();
    puts("kernel done");
    return 0;
}

}  // namespace mv

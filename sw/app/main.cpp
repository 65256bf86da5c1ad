// The runtime's first function: the board, its identity, the kernel, and the one thread that brings the card
// up.
#include <strings.h>

#include "bsp/board_support.h"
#include "bsp/serial/uart.h"
#include "mpi/mpi.h"
#include "sw/app/init_main.h"
#include "sw/cardinfo.h"
#include "zyk/kernel.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

constexpr u32 MEMORY_BYTES = 0x80000000;

static void read_arguments(int argc, char** argv) {
    for (int i = 1; i < argc; ++i) {
        kprintf("%d. %s\n", i, argv[i]);
        if (!strcasecmp(argv[i], "nvreset")) nv_reset_requested = 1;
    }
}

int main(int argc, char** argv, char**) {
    uart_send(0, 'A');  // a sign of life, before anything is set up
    bsp_init();
    board_identity_init();
    kprintf("DRAVON %s FAMILY SOFTWARE\n", cardinfo_family_name());
    kprintf("Device tree pointer: [%p]\n", boot_device_tree);
    date_stamp_print("\n");
    read_arguments(argc, argv);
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

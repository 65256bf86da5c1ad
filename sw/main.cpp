// The runtime's first function: the board, its identity, the kernel, and the one thread that brings the card
// up.
#include <strings.h>

#include "bsp/calendar.h"
#include "bsp/tod.h"
#include "bsp/uart.h"
#include "mpi/mpi.h"
#include "sw/board_support.h"
#include "sw/cardinfo.h"
#include "sw/init_main.h"
#include "zyk/kernel.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

constexpr u32 MEMORY_BYTES = 0x80000000;

static s32 time_now(s32* seconds = nullptr) { return tod_seconds(seconds); }

static void print_date(const char* end) {
    const s32 now = time_now();
    tm date;
    time_to_tm(&now, &date);
    kprintf("%04u-%02u-%02u %02u:%02u:%02u%s", date.tm_year + 1900, date.tm_mon + 1, date.tm_mday,
            date.tm_hour, date.tm_min, date.tm_sec, end);
}
void date_stamp_print() { print_date(": "); }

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
    print_date("\n");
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

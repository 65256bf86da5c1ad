#include "tests/support/kernel_on_card.h"

#include "bsp/board_support.h"
#include "bsp/serial/console.h"
#include "zyk/interrupts/exception.h"
#include "zyk/kernel.h"
#include "zyk/kthread.h"

namespace mv {

static void start_board(void* body) {
    exception_vectors_install();
    bus_frequency = 400'000'000;
    console_uart_init();
    (*static_cast<Body*>(body))();
}

board::End run_on_boot_stack(const board::CardOptions& card, Body body) {
    return board::card_run(card, start_board, &body);
}

static u32 first_thread(void* body) {
    (*static_cast<Body*>(body))();
    board::card_end(board::End::FINISHED);
}

board::End run_on_kernel(const board::CardOptions& card, Body body) {
    return run_on_boot_stack(card, [&body] {
        kernel_init(bus_frequency / 4, 0x80000000);
        static kthread_t thread;
        kthread_create_init(&thread, "test", 21, first_thread, &body, 0x40000);
        kernel_start();
    });
}

}  // namespace mv

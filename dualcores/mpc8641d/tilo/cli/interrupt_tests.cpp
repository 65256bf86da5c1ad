#include "dualcores/mpc8641d/tilo/cli/interrupt_tests.h"

#include "bsp/serial/uart.h"
#include "dualcores/mpc8641d/tilo/utils.h"
#include "mpi/debug_tools.h"
#include "zyk/interrupts/extintr_pic.h"

namespace tilo {

enum { IPI0 = 17, UART1 = 46, UART2 = 32 };  // sources

static void ipi0_isr(void*) { puts("ipi0 isr..."); }
void ipi0_irq_install() { intr_enable(intr_establish(IPI0, 12, ipi0_isr, nullptr)); }

static int duart_vector;

static u8 duart_dump_rx(u32 uart) {
    uart_write(uart, UART_LINE_CONTROL, uart_read(uart, UART_LINE_CONTROL) & ~UART_DIVISOR_ACCESS);
    const u8 key = uart_read(uart, UART_DATA);
    kprintf("read in URBR[0x%x]\n", key);
    kprintf("read in UIER[0x%x]\n", uart_read(uart, UART_INTERRUPT_ENABLE));
    return key;
}

// One key shows that the interrupt works. All keys are the command line's.
static void duart_isr(void*) {
    puts("duart isr...");
    intr_disable(duart_vector);
    uart_unread(char(duart_dump_rx(cpu_core_id())));
}

void duart_irq_install() {
    duart_vector = intr_establish(cpu_core_id() == 0 ? UART1 : UART2, 13, duart_isr, nullptr);
    intr_enable(duart_vector);
    duart_init(cpu_core_id());
}

}  // namespace tilo

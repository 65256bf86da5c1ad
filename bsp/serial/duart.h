// The processor's two UARTs as drivers of serial ports 6 and 7. Received bytes come by interrupt; sending
// waits until everything is out. The first one is the console's UART too.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct duart {
    char name[16];
    u32 port;
    u32 unit;
    s32 vector;
};
extern duart duarts[2];
extern s32 serial_console_port;  // the console's port once a UART is attached to port 0, else -1

void serial_duarts_attach();
duart* duart_attach(u32 unit, u32 port);  // sleeps 100 ms

// The driver's hooks; each takes the duart record.
int duart_setup(void* unit, int com_mode, int rate, int bits, int parity);
void duart_enable(void* unit, int on);
int duart_query(void* unit, int uart_type);
void duart_start_tx(void* unit);
void duart_interrupt(void* unit);

}  // namespace mv

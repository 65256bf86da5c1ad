// The serial lines and virtual ports of the card: 15 numbered ports, each with a ring for received bytes, one
// for bytes to send, and a slot for a driver. Users of a port only touch its rings. Each ring has one thread
// that fills it and one that empties it; a full ring drops new bytes. A number outside 0 to 14 names a closed
// port that keeps nothing.
#pragma once
#include "lib/util/format.h"
#include "zyk/procure.h"

namespace mv {

enum { N_SERIAL_PORTS = 15, PORT_RING_SIZE = 1024 };

struct port_ring {
    u8 data[PORT_RING_SIZE] = {};
    u32 get = 0;  // next byte to take
    u32 put = 0;  // next free byte; one always stays free
};

enum : u32 { PORT_WATCH_IN = 1, PORT_WATCH_OUT = 2 };

struct serial_port {
    port_ring rx;
    port_ring tx;
    s32 protocol = -1;  // -1: closed, received bytes are dropped
    void* driver_ctx = nullptr;
    int (*set_line)(void* ctx, int com_mode, int rate, int bits, int parity) = nullptr;
    void (*enable)(void* ctx, int on) = nullptr;
    int (*query)(void* ctx, int uart_type) = nullptr;
    void (*start_tx)(void* ctx) = nullptr;  // sends what the transmit ring holds
    void (*dump)(void* ctx, int output_port) = nullptr;
    u32 user_word = 0;
    u32 countdown = 0;
    u32 watch_flags = 0;
    s32 watch_port = 0;  // receives the trace
    u32 rx_wake = 0;     // every receive signals rx_event
    procure_object rx_event = {};
};

extern serial_port serial_ports[N_SERIAL_PORTS];
extern const char* const serial_port_names[N_SERIAL_PORTS];
extern u8 serial_port_uart_types[N_SERIAL_PORTS];  // 0: not fitted
extern const int serial_baud_rates[10];
extern u8 serial_rx_enabled;
extern u32 serial_log_port;  // number + 1; 0: none

// ---- Set-up and settings
void serial_ports_init();
void serial_ports_apply_defaults();
void serial_ports_enable(u8 on);
void serial_port_set_driver(int port, void* ctx, decltype(serial_port::set_line) set_line,
                            decltype(serial_port::enable) enable, decltype(serial_port::query) query,
                            decltype(serial_port::start_tx) start_tx, decltype(serial_port::dump) dump);
int serial_port_type(int port);
// `baud` is an index into serial_baud_rates.
int serial_port_set_line(int port, int com_mode, int baud, int bits, int parity);
void serial_port_set_enable(int port, int on);
int serial_port_query(int port);
void serial_port_set_protocol(int port, int protocol);
int serial_port_get_protocol(int port);
void serial_port_set_user_word(int port, u32 value);
u32 serial_port_get_user_word(int port);
void serial_port_set_countdown(int port, u32 value);
int serial_port_count_down(int port);  // 1 once it has reached 0

// ---- Received bytes
void serial_port_rx_putc(int port, u8 byte);  // for drivers, as is the next one
void serial_port_rx_write(int port, const void* buffer, u32 length);
u8 serial_port_getc(int port);  // ask serial_port_rx_count first
int serial_port_rx_count(int port);
int serial_port_rx_free(int port);
int serial_port_rx_full(int port);
void serial_port_rx_flush(int port);
void serial_port_set_rx_wake(int port, u32 flag);
int serial_port_wait_rx(int port);  // for one signal of rx_event; -1 when there is no such port

// ---- Bytes to send
void port_putc(int port, u8 byte);
void port_write(int port, const void* buffer, u32 length);
void serial_port_start_tx(int port);
u8 serial_port_tx_getc(int port);  // for drivers
int serial_port_tx_count(int port);
int serial_port_tx_free(int port);
int serial_port_tx_full(int port);
void serial_port_tx_flush(int port);
void serial_port_tx_wait_room(int port, int n);

// ---- Formatted print, in the conversions of bsp/serial/port_format.h
void port_vprintf(int port, const char* f, format_args args);
void port_vprintf_quiet(int port, const char* f, format_args args);
template <class... A>
void port_printf(int port, format_text<A...> f, A... a) {
    FORMAT_FORWARD(port_vprintf, port);
}
template <class... A>
void port_printf_quiet(int port, format_text<A...> f, A... a) {  // says nothing of a port that is not fitted
    FORMAT_FORWARD(port_vprintf_quiet, port);
}
template <class... A>
void serial_log_printf(format_text<A...> f, A... a) {
    FORMAT_FORWARD(port_vprintf_quiet, int(serial_log_port - 1));
}
void serial_log_drain();

// ---- Diagnostics
void port_watch(int port, int output_port, u32 flags);
void port_log(int output_port, int port);
void serial_ports_list(int output_port);

}  // namespace mv

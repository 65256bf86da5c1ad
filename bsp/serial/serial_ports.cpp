#include "bsp/serial/serial_ports.h"

#include <new>

#include "bsp/serial/duart.h"
#include "bsp/serial/port_format.h"
#include "zyk/critical.h"
#include "zyk/kprintf.h"

namespace mv {

serial_port serial_ports[N_SERIAL_PORTS];
const char* const serial_port_names[N_SERIAL_PORTS] = {
    "COM1", "QL-1", "COM2", "QL-2",    "COM3",    "COM4",    "COM5",    "COM6",
    "ETH ", "UDPL", "UDPC", "TELNET1", "TELNET2", "TELNET3", "TELNET4",
};
u8 serial_port_uart_types[N_SERIAL_PORTS] = {2, 2, 2, 2, 2, 2, 2, 2, 3, 3, 3, 3, 3, 3, 3};
const int serial_baud_rates[10] = {300, 600, 1200, 2400, 4800, 9600, 19200, 38400, 57600, 115200};
u8 serial_rx_enabled;
u32 serial_log_port;

enum { LINE_PORTS = 8, PORT_UDPL = 9, PORT_UDPC = 10 };  // ports below LINE_PORTS are serial lines

static bool exists(int port) { return u32(port) < N_SERIAL_PORTS; }

static serial_port& port_of(int port) {
    if (exists(port)) return serial_ports[port];
    static serial_port nowhere;
    return *new (&nowhere) serial_port;  // forgets what the last caller left
}

// ---- Rings. A driver's interrupt thread works on the other end: a byte is stored before `put` moves past
// it, and read before `get` does.

static u32 look(const u32& position) { return __atomic_load_n(&position, __ATOMIC_ACQUIRE); }
static void advance(u32& position) {
    __atomic_store_n(&position, (position + 1) % PORT_RING_SIZE, __ATOMIC_RELEASE);
}
static int count(const port_ring& r) { return int((look(r.put) - look(r.get)) % PORT_RING_SIZE); }
static int room(const port_ring& r) { return PORT_RING_SIZE - 1 - count(r); }

static void store(port_ring& r, const u8* bytes, u32 length) {
    for (u32 i = 0; i < length; ++i) {
        if (!room(r)) continue;  // dropped
        r.data[r.put] = bytes[i];
        advance(r.put);
    }
}

static u8 take(port_ring& r) {
    const bool empty = !count(r);
    const u8 byte = r.data[r.get];
    if (!empty) advance(r.get);
    return byte;
}

static void flush(port_ring& r) {
    critical_section guard;
    r.get = r.put = 0;
}

// ---- Set-up and settings

void serial_ports_init() {
    serial_rx_enabled = 0;
    for (serial_port& p : serial_ports) {
        new (&p) serial_port;
        procure_object_init(&p.rx_event, 0);
    }
    serial_duarts_attach();
    serial_log_port = 1;
}

void serial_ports_apply_defaults() {
    for (int port = 0; port < N_SERIAL_PORTS; ++port) {
        serial_port_set_enable(port, 0);
        serial_port_rx_flush(port);
        serial_port_tx_flush(port);
        if (port < LINE_PORTS) serial_port_set_line(port, 0, 9, 3, 0);
        serial_port_set_protocol(port, 3);
        serial_port_set_enable(port, 1);
    }
    serial_port_set_protocol(PORT_UDPL, 0);
    serial_port_set_protocol(PORT_UDPC, 0);
}

void serial_ports_enable(u8 on) { serial_rx_enabled = on; }

void serial_port_set_driver(int port, void* ctx, decltype(serial_port::set_line) set_line,
                            decltype(serial_port::enable) enable, decltype(serial_port::query) query,
                            decltype(serial_port::start_tx) start_tx, decltype(serial_port::dump) dump) {
    serial_port& p = port_of(port);
    p.driver_ctx = ctx;
    p.set_line = set_line;
    p.enable = enable;
    p.query = query;
    p.start_tx = start_tx;
    p.dump = dump;
}

int serial_port_type(int port) { return exists(port) ? serial_port_uart_types[port] : 0; }

int serial_port_set_line(int port, int com_mode, int baud, int bits, int parity) {
    kprintf("port = %d comMode = %d baud = %d bits = %d parity = %d\n", port, com_mode, baud, bits, parity);
    if (u32(baud) > 9 || u32(bits) > 3 || u32(parity) > 4) {
        baud = 7;
        bits = 1;
        parity = 0;
    }
    const serial_port& p = port_of(port);
    return p.set_line ? p.set_line(p.driver_ctx, com_mode, serial_baud_rates[baud], bits, parity) : 1;
}

void serial_port_set_enable(int port, int on) {
    serial_port& p = port_of(port);
    if (p.enable) p.enable(p.driver_ctx, on);
    p.countdown = 0;
}

int serial_port_query(int port) {
    const serial_port& p = port_of(port);
    const int type = serial_port_type(port);
    return type && p.query ? p.query(p.driver_ctx, type) : 0;
}

void serial_port_set_protocol(int port, int protocol) {
    port_of(port).protocol = protocol;
    kprintf("PORT %d = protocol %d\r", port, protocol);
    serial_log_printf("PORT %d = protocol %d\r", port, protocol);
}

int serial_port_get_protocol(int port) { return port_of(port).protocol; }
void serial_port_set_user_word(int port, u32 value) { port_of(port).user_word = value; }
u32 serial_port_get_user_word(int port) { return port_of(port).user_word; }
void serial_port_set_countdown(int port, u32 value) { port_of(port).countdown = value; }

int serial_port_count_down(int port) {
    u32& countdown = port_of(port).countdown;
    if (!countdown) return 1;
    --countdown;
    return 0;
}

// ---- Sending without a trace

static void send(serial_port& p, const u8* bytes, u32 length) {
    store(p.tx, bytes, length);
    if (p.start_tx) p.start_tx(p.driver_ctx);
}
static void send_untraced(int port, u8 byte) { send(port_of(port), &byte, 1); }

static void print(int port, port_putc_t putc, const char* f, format_args args) {
    if (serial_port_type(port)) {
        port_format(port, f, args, putc);
    } else {
        kprintf("%s: error, port(%d) out of range!\r", "port_printf", port);
    }
}

// ---- The trace of a port's traffic. It is sent untraced
// itself: two ports that watch each other would never end.

template <class... A>
static void trace_printf(int port, format_text<A...> f, A... a) {
    FORMAT_FORWARD(print, port, send_untraced);
}

static void trace(int port, u32 direction, const char* arrow, const u8* bytes, u32 length) {
    const serial_port& p = port_of(port);
    if (!(p.watch_flags & direction)) return;
    trace_printf(p.watch_port, " %s %s", serial_port_names[port], arrow);
    for (u32 i = 0; i < length; ++i) trace_printf(p.watch_port, " %02x", bytes[i]);
    trace_printf(p.watch_port, "\r");
}

// ---- Received bytes

void serial_port_rx_write(int port, const void* buffer, u32 length) {
    serial_port& p = port_of(port);
    if (!serial_rx_enabled || p.protocol == -1) return;
    const u8* bytes = static_cast<const u8*>(buffer);
    trace(port, PORT_WATCH_IN, "<-", bytes, length);
    store(p.rx, bytes, length);
    if (p.rx_wake) procure_signal_one(&p.rx_event);
}

void serial_port_rx_putc(int port, u8 byte) { serial_port_rx_write(port, &byte, 1); }
u8 serial_port_getc(int port) { return take(port_of(port).rx); }
int serial_port_rx_count(int port) { return count(port_of(port).rx); }
int serial_port_rx_free(int port) { return room(port_of(port).rx); }
int serial_port_rx_full(int port) { return !serial_port_rx_free(port); }
void serial_port_rx_flush(int port) { flush(port_of(port).rx); }
void serial_port_set_rx_wake(int port, u32 flag) { port_of(port).rx_wake = flag; }

int serial_port_wait_rx(int port) {
    if (!exists(port)) return -1;
    procure_object* event = &serial_ports[port].rx_event;
    return procure(1, &event, "procure");
}

// ---- Bytes to send

void port_write(int port, const void* buffer, u32 length) {
    if (!length) return;
    const u8* bytes = static_cast<const u8*>(buffer);
    trace(port, PORT_WATCH_OUT, "->", bytes, length);
    send(port_of(port), bytes, length);
}

void port_putc(int port, u8 byte) { port_write(port, &byte, 1); }
void serial_port_start_tx(int port) { send(port_of(port), nullptr, 0); }
u8 serial_port_tx_getc(int port) { return take(port_of(port).tx); }
int serial_port_tx_count(int port) { return count(port_of(port).tx); }
int serial_port_tx_free(int port) { return room(port_of(port).tx); }
int serial_port_tx_full(int port) { return !serial_port_tx_free(port); }
void serial_port_tx_flush(int port) { flush(port_of(port).tx); }
void serial_port_tx_wait_room(int port, int n) {
    while (serial_port_tx_free(port) < n) cpu_relax();
}

// ---- Formatted print

void port_vprintf(int port, const char* f, format_args args) { print(port, port_putc, f, args); }
void port_vprintf_quiet(int port, const char* f, format_args args) {
    if (serial_port_type(port)) port_vprintf(port, f, args);
}

void serial_log_drain() {
    const int port = int(serial_log_port - 1);
    if (!serial_port_type(port) || !serial_ports[port].start_tx) return;  // nobody would empty the ring
    serial_port_tx_wait_room(port, PORT_RING_SIZE - 1);
}

// ---- Diagnostics

void port_watch(int port, int output_port, u32 flags) {
    if (!exists(port)) return;
    if (port == 0) flags &= ~PORT_WATCH_OUT;
    auto state = [&](u32 direction) { return flags & direction ? "ON" : "OFF"; };
    port_printf(output_port, "Port watch: %d(%s) In=%s Out=%s\r", port, serial_port_names[port],
                state(PORT_WATCH_IN), state(PORT_WATCH_OUT));
    serial_ports[port].watch_flags = flags;
    serial_ports[port].watch_port = output_port;
}

static void log_ring(int output_port, const char* name, const port_ring& r) {
    port_printf(output_port, " %s buffer:\r", name);
    port_printf(output_port, "  buf  : 0x%08X\r", to_address(r.data));
    port_printf(output_port, "  get  : 0x%08X\r", to_address(r.data + r.get));
    port_printf(output_port, "  put  : 0x%08X\r", to_address(r.data + r.put));
    port_printf(output_port, "  count: %d\r", count(r));
}

void port_log(int output_port, int port) {
    if (!exists(port)) return;
    const serial_port& p = serial_ports[port];
    port_printf(output_port, "\rPort %d(%s) log\r", port, serial_port_names[port]);
    if (!serial_port_type(port)) {
        port_printf(output_port, " Not present.\r");
        return;
    }
    port_printf(output_port, " Present, uart type %d.\r", serial_port_type(port));
    log_ring(output_port, "In", p.rx);
    log_ring(output_port, "Out", p.tx);
    if (p.dump) p.dump(p.driver_ctx, output_port);
}

void serial_ports_list(int output_port) {
    for (int port = 0; port < N_SERIAL_PORTS; ++port) {
        if (serial_port_type(port)) {
            port_printf(output_port, "%s: protocol %d\r", serial_port_names[port],
                        serial_ports[port].protocol);
        } else {
            port_printf(output_port, "%s: not fitted\r", serial_port_names[port]);
        }
    }
}

}  // namespace mv

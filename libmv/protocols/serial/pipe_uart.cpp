#include "libmv/protocols/serial/pipe_uart.h"

#include <assert.h>

#include <cstring>
#include <iterator>

#include "bsp/board_support.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "zyk/clock.h"
#include "zyk/critical.h"
#include "zyk/interrupts/extintr_pic.h"

namespace mv {

namespace {

constexpr u32 CHANNELS = 0xF1004000, CHANNEL_SIZE = 0x2000;
enum : u32 { CHANNEL_CONFIG = 0, CONTROL = 8, RX_RING = 0x810, TX_CURRENT = 0xC10, TX_FIRST = 0xC14 };
enum : u32 { TX_GO = 0x00800000, RX_GO = 0x80, TX_SUSPEND = 0x00010000, STOP_BOTH = 0x80008000 };
constexpr u32 TX_BUSY = TX_GO, RX_BUSY = RX_GO, BUSY_LIMIT_US = 100'000;
constexpr u32 UARTS = 0xF1008000, UART_SIZE = 0x1000, UART_PARITY = 0x10;
constexpr u32 DIVISORS = 0xF100B200, COMMON = 0xF100B400;
constexpr u32 INTERRUPT_STATUS = 0xF100B800, UART_CAUSES = 0xF100B804, INTERRUPT_ENABLE = 0xF100B880;
constexpr int INTERRUPT_SOURCE[] = {28, 26};

enum : u32 { BUFFER_SIZE = 0, LENGTH = 2, FLAGS = 4, NEXT = 8, DATA = 12 };  // in a descriptor
constexpr u32 POSTED = 0x80830000, OWNED_BY_FPGA = 0x80000000;
constexpr u32 LONGEST_CHUNK = 128, LOW_WATER = 256, HIGH_WATER = 768, RX_POLL_MS = 20;

u32 get(u32 address) { return swap32(io_read32(address)); }
void put(u32 address, u32 value) { io_write32(address, swap32(value)); }
u32 interrupt_bits(s32 port) { return 0xFu << 8 * port; }
void check(s32 port) { assert(port == 0 || port == 1); }

void post(u8 (&descriptor)[32], u32 size, u32 length, const void* next, const void* data) {
    store_be16(descriptor + BUFFER_SIZE, u16(size));
    store_be16(descriptor + LENGTH, u16(length));
    store_be32(descriptor + NEXT, to_address(next));
    store_be32(descriptor + DATA, to_address(data));
    store_be32(descriptor + FLAGS, POSTED);
    cache_flush(descriptor, sizeof descriptor);
}

bool is_finished(const u8 (&descriptor)[32]) {
    cache_flush(descriptor, sizeof descriptor);
    return !(load_be32(descriptor + FLAGS) & OWNED_BY_FPGA);
}

}  // namespace

PipeUart& aux_uart() {
    static PipeUart uart;
    return uart;
}

PipeUart::PipeUart() {
    procure_object_init(&_tx_wait, 0);
    procure_object_init(&_rx_wait, 0);
}

void PipeUart::attach(s32 port, s32 priority) {
    mutex_guard guard(&_lock);
    _tx_consumed = _tx_write = _tx_wake_level = _rx_wake_level = 0;
    _port = port;
    hw_attach();
    put(INTERRUPT_ENABLE, get(INTERRUPT_ENABLE) | interrupt_bits(port));
    _vector = intr_establish(INTERRUPT_SOURCE[port], priority, isr, this);
    intr_enable(_vector);
}

void PipeUart::detach() {
    mutex_guard guard(&_lock);
    check(_port);
    intr_disable(_vector);
    intr_disestablish(_vector);
    hw_detach();
    _port = -1;
    if (_tx_wake_level) procure_signal_one(&_tx_wait);  // no interrupt will do that any more
}

void PipeUart::configure(s32 baud, s32 data_bits, s32 parity, s32 stop_bits, s32 reserved, s32 interface) {
    if (baud <= 0) return;
    mutex_guard guard(&_lock);
    _settings = {baud, data_bits, parity, stop_bits, reserved, interface};
    if (_port >= 0) hw_configure();
}

// ---- Bytes

s32 PipeUart::write(const void* data, s32 length, bool wait) {
    if (_tx_hook) _tx_hook(data, length);
    mutex_guard writer(&_tx_lock), guard(&_lock);
    s32 done = 0;
    while (_port >= 0 && done < length) {
        const u32 remaining = u32(length - done);
        if (wait && remaining > RING - pending() && pending() > LOW_WATER) {
            _tx_wake_level = max(RING - remaining, LOW_WATER);  // wraps for more than the ring holds
            mutex_unlock(&_lock);
            procure_one(&_tx_wait, "p:pipeuarttx");
            mutex_lock(&_lock);
            continue;
        }
        while (done < length && pending() < RING)
            _tx_ring[_tx_write++ % RING] = static_cast<const u8*>(data)[done++];
        hw_start_tx();
        if (!wait) break;
    }
    return _port < 0 ? -1 : done;
}

s32 PipeUart::read(void* buffer, s32 length, bool wait) {
    mutex_guard reader(&_rx_lock), guard(&_lock);
    u8* const bytes = static_cast<u8*>(buffer);
    s32 done = 0;
    while (_port >= 0 && done < length) {
        if (const s32 given = _rx_hook ? _rx_hook(bytes + done, length - done) : 0; given > 0) return given;
        rx_service();
        if (wait && !available()) {
            _rx_wake_level = min(u32(length - done), HIGH_WATER);
            timeout_t limit;
            timeout_in_ms(&limit, RX_POLL_MS);
            mutex_unlock(&_lock);
            procure_until(&_rx_wait, &limit, "p:pipeuartrx");
            mutex_lock(&_lock);
            continue;
        }
        while (done < length && available()) bytes[done++] = _rx_ring[_rx_read++ % RING];
        if (!wait) break;
    }
    return _port < 0 ? -1 : done;
}

void PipeUart::isr(void* uart) { static_cast<PipeUart*>(uart)->poll(); }

void PipeUart::poll() {
    mutex_guard guard(&_lock);
    hw_intr();
    if (_rx_wake_level && available() >= _rx_wake_level) {
        _rx_wake_level = 0;
        procure_signal_one(&_rx_wait);
    }
    if (_tx_wake_level && pending() <= _tx_wake_level) {
        _tx_wake_level = 0;
        procure_signal_one(&_tx_wait);
    }
}

// ---- The hardware

u32 PipeUart::channel_register(u32 offset) const { return CHANNELS + u32(_port) * CHANNEL_SIZE + offset; }

void PipeUart::hw_start_tx() {
    check(_port);
    while (_tx_posted - _tx_done < SLOTS && _tx_write != _tx_taken) {
        const u32 at = _tx_taken % RING, chunk = min(min(RING - at, _tx_write - _tx_taken), LONGEST_CHUNK);
        _chunk_start[_tx_posted % SLOTS] = _tx_taken;
        cache_flush(_tx_ring + at, chunk);
        post(tx_desc(_tx_posted).bytes, chunk, chunk, &tx_desc(_tx_posted + 1), _tx_ring + at);
        {
            critical_section guard;
            put(channel_register(CONTROL), TX_GO);
            ++_tx_posted;
        }
        _tx_taken += chunk;
    }
}

void PipeUart::reap_tx() {
    while (_tx_done != _tx_posted && is_finished(tx_desc(_tx_done).bytes)) ++_tx_done;
}

void PipeUart::rx_service() {
    for (; _rx_done != _rx_posted && is_finished(rx_desc(_rx_done).bytes); ++_rx_done) {
        const u32 length = min<u32>(load_be16(rx_desc(_rx_done).bytes + LENGTH), sizeof(Line));
        if (available() + length >= RING) break;
        for (u32 n = 0; n < length; ++n) _rx_ring[_rx_write++ % RING] = rx_buf(_rx_done).bytes[n];
    }
    for (; _rx_posted - _rx_done < SLOTS; ++_rx_posted) {
        cache_flush(&rx_buf(_rx_posted), sizeof(Line));
        post(rx_desc(_rx_posted).bytes, sizeof(Line), 0, &rx_desc(_rx_posted + 1), &rx_buf(_rx_posted));
        put(channel_register(CONTROL), RX_GO);
    }
}

void PipeUart::hw_intr() {
    check(_port);
    put(INTERRUPT_STATUS, ~interrupt_bits(_port));
    rx_service();
    reap_tx();
    _tx_consumed = _tx_done == _tx_posted ? _tx_taken : _chunk_start[_tx_done % SLOTS];
    hw_start_tx();
}

void PipeUart::point_tx_at(u32 k) {
    for (const u32 offset : {TX_CURRENT, TX_FIRST}) put(channel_register(offset), to_address(&tx_desc(k)));
}

void PipeUart::hw_attach() {
    check(_port);
    _tx_done = _tx_posted = _rx_done = _rx_posted = 0;
    _tx_taken = _tx_consumed;
    for (Line* descriptors : {_tx_descriptors, _rx_descriptors}) {
        memset(descriptors, 0, SLOTS * sizeof(Line));
        cache_flush(descriptors, SLOTS * sizeof(Line));
    }
    point_tx_at(0);
    put(channel_register(RX_RING), to_address(_rx_descriptors));
    hw_configure();
    hw_start_tx();
    rx_service();
}

void PipeUart::stop_and_wait(u32 command, u32 busy) {
    check(_port);
    put(channel_register(CONTROL), command);
    const u64 limit = uptime_us() + BUSY_LIMIT_US;
    while (get(channel_register(CONTROL)) & busy && uptime_us() < limit) cpu_relax();
}

void PipeUart::hw_detach() { stop_and_wait(STOP_BOTH, TX_BUSY | RX_BUSY); }
void PipeUart::hw_suspend() { stop_and_wait(TX_SUSPEND, TX_BUSY); }

void PipeUart::hw_resume() {
    check(_port);
    reap_tx();
    point_tx_at(_tx_done);
    if (_tx_done != _tx_posted) put(channel_register(CONTROL), TX_GO);
}

void PipeUart::hw_configure() {
    check(_port);
    const u64 baud = u32(_settings.baud);
    const u32 port = u32(_port), divisor = u32((bus_frequency + 16 * baud) / (32 * baud) - 1);
    const u32 parity = _settings.parity == SerialSettings::PARITY_EVEN ? 0x000A000A : 0;
    const u32 block[12] = {0x008004C4, 0x04400400, _settings.data_bits == 7 ? 0x6000u : 0x7000u,
                           0,          parity,     8};
    const u32 common[] = {0, 0x100, 0x100}, uart = UARTS + port * UART_SIZE;

    for (u32 n = 0; n < std::size(common); ++n) put(COMMON + 4 * n, common[n]);
    for (u32 n = 0; n < std::size(block); ++n) put(uart + 4 * n, block[n]);
    put(channel_register(CHANNEL_CONFIG), 3 << 12);
    for (const u32 mode : {0x23u, 0x21u}) put(DIVISORS + 8 * port, divisor | mode << 16);
    put(uart + UART_PARITY, 0x80000000 | parity);
    get(UART_CAUSES + 8 * port);
}

}  // namespace mv

// A serial port in the FPGA, which fetches and delivers its bytes itself, through four descriptors each way.
// One thread writes and one reads at a time; others wait their turn. The FPGA reads the object: it must stay
// where it is while attached.
#pragma once
#include "lib/util/types.h"
#include "zyk/kmutex.h"
#include "zyk/procure.h"

namespace mv {

struct SerialSettings {
    enum : s32 { PARITY_NONE, PARITY_ODD, PARITY_EVEN };  // the hardware takes odd for none
    enum : s32 { RS232, RS422 };

    s32 baud = 115200, data_bits = 8, parity = PARITY_NONE, stop_bits = 2, reserved = 0, interface = RS232;
};

class PipeUart {
  public:
    using TxHook = void (*)(const void* data, s32 length);  // sees all that is offered
    using RxHook = s32 (*)(void* buffer, s32 length);       // a result above 0 stands for the port's

    PipeUart();
    PipeUart(const PipeUart&) = delete;

    void attach(s32 port, s32 priority);  // port 0 or 1
    void detach();
    // At once when attached, else at the next attach. A baud rate of 0 changes nothing.
    void configure(s32 baud, s32 data_bits, s32 parity, s32 stop_bits, s32 reserved, s32 interface);
    const SerialSettings& settings() const { return _settings; }

    // Both return the bytes moved, with `wait` all of them, or -1 when the port is detached.
    s32 write(const void* data, s32 length, bool wait);
    s32 read(void* buffer, s32 length, bool wait);
    void set_tx_hook(TxHook hook) { _tx_hook = hook; }
    void set_rx_hook(RxHook hook) { _rx_hook = hook; }

    void hw_suspend();  // transmission
    void hw_resume();
    void poll();  // what the interrupt does

    template <class... A>
    static void trace(const char*, A...) {}
    static s32 unsupported() { return -1; }

  private:
    static constexpr u32 RING = 1024, SLOTS = 4;
    struct alignas(32) Line {  // of the cache: a descriptor, or a receive buffer
        u8 bytes[32];
    };

    static void isr(void* uart);
    void hw_configure();
    void hw_attach();
    void hw_detach();
    void hw_start_tx();
    void hw_intr();
    void rx_service();
    void reap_tx();
    void point_tx_at(u32 k);
    void stop_and_wait(u32 command, u32 busy);
    u32 channel_register(u32 offset) const;

    Line& tx_desc(u32 k) { return _tx_descriptors[k % SLOTS]; }
    Line& rx_desc(u32 k) { return _rx_descriptors[k % SLOTS]; }
    Line& rx_buf(u32 k) { return _rx_buffers[k % SLOTS]; }
    u32 pending() const { return _tx_write - _tx_consumed; }
    u32 available() const { return _rx_write - _rx_read; }

    ready_mutex _lock, _rx_lock, _tx_lock;
    s32 _port = -1, _vector = 0;
    SerialSettings _settings;
    TxHook _tx_hook = nullptr;
    RxHook _rx_hook = nullptr;

    // Positions and counts run free and may wrap: only their differences mean anything.
    u8 _tx_ring[RING] = {};
    u32 _tx_consumed = 0, _tx_taken = 0, _tx_write = 0;  // sent, handed to descriptors, written
    u32 _tx_done = 0, _tx_posted = 0, _chunk_start[SLOTS] = {};
    procure_object _tx_wait;
    u32 _tx_wake_level = 0;  // a writer sleeps until no more is pending; 0: none does

    u8 _rx_ring[RING] = {};
    u32 _rx_read = 0, _rx_write = 0, _rx_done = 0, _rx_posted = 0;
    procure_object _rx_wait;
    u32 _rx_wake_level = 0;  // a reader sleeps until so much is available; 0: none does

    Line _tx_descriptors[SLOTS] = {}, _rx_descriptors[SLOTS] = {}, _rx_buffers[SLOTS] = {};
};

PipeUart& aux_uart();  // the auxiliary serial port of the router protocols

}  // namespace mv

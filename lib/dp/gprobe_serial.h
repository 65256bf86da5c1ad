// GProbe over the Spartan FPGA's UART, which all converters share: acquire leads it to one of them.
#pragma once
#include "libmv/dp/gprobe/gprobe_interface.h"
#include "zyk/kmutex.h"

namespace mv {

class SpartanGProbeSerial final : public GProbeInterface {
  public:
    static SpartanGProbeSerial& getInstance();
    // Once. The last six are fields of the UART's control word, named after their bits.
    void init(u32 uart_count, u32 divisor, u32 f6_7, u32 f11_12, u32 f8_10, u32 f3_4, u32 f5, u32 f13);
    bool acquire(u32 port) override;
    bool release(u32 port) override;

    // ---- The UART
    void uart_write(u32 data);
    u32 uart_read();
    u32 uart_status();
    bool status_bit0() { return uart_status() & 1; }
    bool uart_tx_full() { return !(uart_status() & 2); }
    bool status_bit2() { return uart_status() & 4; }
    bool uart_rx_empty() { return !(uart_status() & 8); }
    void set_baud_divisor(u32 divisor);
    void set_control_field(u32 shift, u32 bits, u32 value);

  private:
    bool has_port(u32 port) const;
    void flush_receive() override;
    u8 send_byte(u8 b) override;
    u8 read_byte() override { return u8(uart_read()); }
    bool rx_empty() override { return uart_rx_empty(); }
    void delay_ms(u32 ms) override;
    bool transmit_wrapper_prefix(u8*, int) override { return true; }
    bool receive_wrapper_prefix(u8*, int*) override { return true; }
    void checksum_add(u8& checksum, u8 b) override { checksum = u8(checksum + b); }
    bool send_checksum(u8 checksum) override {
        send_byte(u8(-checksum));
        return true;
    }
    bool checksum_ok(u8 received, u8 computed) override { return u8(received + computed) == 0; }

    bool _initialized = false;
    bool _stuck = false;  // it had no room for the last byte
    u32 _uart_count = 0, ctrl_shadow = 0;
    ready_mutex _mutex;
};

}  // namespace mv

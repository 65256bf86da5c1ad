// GProbe over one of the processor's I2C buses, a byte a transfer: each message has its length once more
// before it, and the checksum is an XOR. This card's converters are reached by the UART instead.
#pragma once
#include "libmv/dp/gprobe/gprobe_interface.h"
#include "zyk/kmutex.h"

namespace mv {

class GProbeI2C : public GProbeInterface {
  public:
    static constexpr u8 ADDRESS = 0x37;  // of 7 bits
    void init(u32 bus, u32 converters) {
        _bus = bus;
        _converters = converters;
    }
    bool acquire(u32 port) override;
    bool release(u32 port) override;

  protected:
    virtual void bus_write(u8 address, u8 b);
    virtual u8 bus_read(u8 address);  // 0 when nobody answers

  private:
    bool has_port(u32 port) const;
    void flush_receive() override {}
    u8 send_byte(u8 b) override {
        bus_write(ADDRESS, b);
        return b;
    }
    u8 read_byte() override { return bus_read(ADDRESS); }
    bool rx_empty() override { return false; }
    void delay_ms(u32 ms) override;
    bool transmit_wrapper_prefix(u8* checksum, int packet_length) override;
    bool receive_wrapper_prefix(u8* checksum, int* msg_len) override;
    void checksum_add(u8& checksum, u8 b) override { checksum ^= b; }
    bool send_checksum(u8 checksum) override {
        send_byte(checksum);
        return true;
    }
    bool checksum_ok(u8 received, u8 computed) override { return received == computed; }

    u32 _bus = 0, _converters = 0;
    ready_mutex _mutex;
};

}  // namespace mv

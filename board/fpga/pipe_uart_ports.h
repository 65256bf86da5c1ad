// The two serial ports of an FPGA design that the card does not load. Their window lies inside the flash's,
// and one of their interrupts is a DMA channel's: they are there only while a test has this object. Bytes
// take no time on their lines.
#pragma once
#include <map>
#include <string>

#include "board/processor/device.h"

namespace board {

class PipeUartPorts : public Device {
  public:
    PipeUartPorts();
    ~PipeUartPorts() override;

    std::string sent(unsigned port);  // since the last call
    void receive(unsigned port, const std::string& bytes);
    void hold(unsigned port, bool held);  // transmission
    uint32_t written(uint32_t address);   // to that register, last

    uint64_t read(uint64_t offset, unsigned size) override;
    void write(uint64_t offset, unsigned size, uint64_t value) override;

  private:
    void work(unsigned port);

    std::map<uint64_t, uint32_t> _registers;
    struct {
        std::string sent, arriving;
        bool held = false, transmitting = false, receiving = false;
    } _ports[2];
};

}  // namespace board

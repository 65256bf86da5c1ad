// A function of the virtual card's PCI tree: its configuration words, the devices behind its base address
// registers (BARs) and its interrupt pin. It maps nothing itself: whoever passes a configuration write on to
// it asks afterwards where its BARs answer.
#pragma once
#include <cstdint>
#include <vector>

#include "board/processor/device.h"

namespace board {

class PciFunction {
  public:
    enum Header : uint32_t { ENDPOINT = 0, BRIDGE = 1 };
    enum BarKind : uint32_t { MEMORY = 0, IO = 1, MEMORY_64 = 4, PREFETCHABLE = 8 };  // the low bits of a BAR

    struct Bar {
        unsigned reg;   // a 64-bit BAR takes the next register too
        uint32_t kind;  // BarKind bits
        uint64_t size;  // a power of two
        Device* device;
    };

    PciFunction(uint16_t vendor, uint16_t device, uint32_t class_code, Header header = ENDPOINT);

    // Configuration dwords, as numbers. They remember the last write, except for the bits that are fixed.
    uint32_t config_read(unsigned offset) const { return _config[offset / 4 % 1024].value; }
    void config_write(unsigned offset, uint32_t value);

    // Gives a dword its value, of which configuration writes then change the `writable` bits only.
    void set_config(unsigned offset, uint32_t value, uint32_t writable = 0);
    void add_bar(unsigned reg, uint32_t kind, uint64_t size, Device& device);
    const std::vector<Bar>& bars() const { return _bars; }
    // Where a BAR answers on the PCI bus: nowhere while the command register keeps its kind off.
    static constexpr uint64_t NOWHERE = UINT64_MAX;
    uint64_t address(const Bar& bar) const;

    void wire_interrupt(unsigned pin, unsigned source);  // pins 1 to 4; the interrupt controller's source
    void set_interrupt(bool up);

  private:
    struct Word {
        uint32_t value = 0;
        uint32_t writable = UINT32_MAX;
    };
    Word& word(unsigned offset) { return _config[offset / 4 % 1024]; }

    Word _config[1024];
    std::vector<Bar> _bars;
    unsigned _source = 0;
};

}  // namespace board

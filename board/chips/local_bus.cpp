/*
 * Keeps the base and option registers of eight chip selects and, on each write to a pair that has
 * a chip in the table, takes that chip off the bus and attaches it again where the two registers
 * now say.
 */
#include "board/chips/local_bus.h"

#include "board/chips/cpld.h"
#include "board/chips/rtc.h"
#include "board/fpga/spartan.h"
#include "board/processor/bus.h"

namespace board {

static constexpr struct {
    unsigned select;
    Device& (*chip)();
} chips[] = {
    {1, []() -> Device& { return cpld(); }},
    {2, rtc},
    {4, []() -> Device& { return spartan(); }},
};

class LocalBus : public Device {
  public:
    uint64_t read(uint64_t offset, unsigned) override { return _registers[offset / 4]; }
    void write(uint64_t offset, unsigned, uint64_t value) override {
        _registers[offset / 4] = uint32_t(value);
        for (const auto& row : chips)
            if (row.select == offset / 8)
                place(row.chip(), _registers[2 * row.select], _registers[2 * row.select + 1]);
    }

  private:
    enum : uint32_t { VALID = 1, ADDRESS_BITS = 0xFFFF8000 };

    static void place(Device& chip, uint32_t base, uint32_t option) {
        const uint32_t mask = option & ADDRESS_BITS;
        bus_detach(chip);
        // The negated mask is the window's size: 0xF8000000 gives 0x08000000. A zero mask would
        // give size 0, so nothing is attached then.
        if ((base & VALID) && mask) bus_attach(chip, base & mask, -mask);
    }

    uint32_t _registers[16] = {};  // base and option of each chip select
};

Device& local_bus() {
    static auto* controller = new LocalBus;
    return *controller;
}

}  // namespace board

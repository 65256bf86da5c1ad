/*
 * Attaches overlapping devices to the bus and reads through the card's door to see which one
 * answers. The answer names the device and the offset within its own window, so both the choice
 * and the subtraction are checked.
 */
#include "board/processor/bus.h"

#include <gtest/gtest.h>

#include "board/card.h"
#include "board/door.h"

namespace board {

class Named : public Device {  // answers with its name and the offset
  public:
    explicit Named(uint32_t name) : _name(name) {}
    uint64_t read(uint64_t offset, unsigned) override { return _name << 16 | offset; }
    void write(uint64_t, unsigned, uint64_t) override {}

  private:
    uint32_t _name;
};

TEST(BusTest, TheNarrowestOfOverlappingWindowsAnswers) {
    static constexpr uint32_t BASE = 0xE0200000, NOTHING = 0xFFFFFFFF;
    // At 0x108 the windows of A, B and C overlap, and C's 4 bytes win; without C, B answers with
    // offset 8. Where nobody answers, a read gives all ones.
    static constexpr struct {
        uint32_t offset, answer, answer_without_c;
    } cases[] = {
        {0x00FC, 0xA00FC, 0xA00FC}, {0x0100, 0xB0000, 0xB0000}, {0x0104, 0xB0004, 0xB0004},
        {0x0108, 0xC0000, 0xB0008}, {0x010C, 0xB000C, 0xB000C}, {0x0110, 0xA0110, 0xA0110},
        {0x1FFC, 0xD000C, 0xD000C}, {0x2000, 0xD0010, 0xD0010},  // D reaches over A's end
        {0x2010, NOTHING, NOTHING},
    };
    // Static, because the bus still holds a, b and d when the test returns.
    static Named a(0xA), b(0xB), c(0xC), d(0xD);
    // The order follows neither size nor address, so it can't be what decides.
    bus_attach(b, BASE + 0x100, 0x10);
    bus_attach(a, BASE, 0x2000);
    bus_attach(c, BASE + 0x108, 4);
    bus_attach(d, BASE + 0x1FF0, 0x20);
    card_run(
        {},
        [](void*) {
            for (const auto& row : cases) EXPECT_EQ(door::io_read32(BASE + row.offset), row.answer);
            bus_detach(c);
            for (const auto& row : cases) EXPECT_EQ(door::io_read32(BASE + row.offset), row.answer_without_c);
        },
        nullptr);
}

}  // namespace board

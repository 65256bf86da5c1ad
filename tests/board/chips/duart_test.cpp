/*
 * Drives the virtual serial port through its registers and checks what it sends, what it receives
 * and when it interrupts. Keys come in through duart_type, and sent characters are collected in a
 * string by the callback that the fixture installs. The interrupt is watched from the other end,
 * by acknowledging at the interrupt controller.
 */
#include "board/chips/duart.h"

#include <gtest/gtest.h>

#include "board/chips/mpic.h"

namespace board {

enum : uint64_t { DATA, INTERRUPT_ENABLE, INTERRUPT_ID, LINE_CONTROL, MODEM_CONTROL, LINE_STATUS };

static std::string sent;

class DuartTest : public testing::Test {
  protected:
    DuartTest() {
        duart_output(0, [](char c) { sent += c; });
    }
    static void set(uint64_t offset, uint8_t value) { duart(0).write(offset, 1, value); }
    static unsigned get(uint64_t offset) { return unsigned(duart(0).read(offset, 1)); }
};

TEST_F(DuartTest, DivisorBytesAreNeitherOutputNorInterruptEnableNorKeys) {
    // Bit 7 of the line control register, set in 0x87 and clear in 0x07, turns the first two
    // offsets into divisor bytes. The waiting key must survive that, and 217 must not be sent.
    duart_type(0, "k");
    set(LINE_CONTROL, 0x87);
    set(DATA, 217);
    set(INTERRUPT_ENABLE, 1);
    EXPECT_EQ(get(DATA), 217u);
    EXPECT_EQ(get(INTERRUPT_ENABLE), 1u);
    set(LINE_CONTROL, 0x07);
    EXPECT_EQ(get(INTERRUPT_ENABLE), 0u);
    EXPECT_EQ(get(DATA), unsigned('k'));
    set(DATA, 'a');
    EXPECT_EQ(sent, "a");
}

TEST_F(DuartTest, TheInterruptLineIsUpWhileAKeyWaitsAndIsWanted) {
    constexpr unsigned SPURIOUS = 0xFFFF;
    const auto acknowledge = [] {
        const auto vector = unsigned(mpic().read(0xA0, 4));
        mpic().write(0xB0, 4, 0);
        return vector;
    };
    mpic().write(0x80, 4, 0);
    mpic().write(0x10540, 4, 1 << 16 | 7);  // source 46

    duart_type(0, "ab");
    // 0x01 says that a key waits and 0x40 that the transmitter is empty; once both keys are read,
    // 0x40 is left.
    EXPECT_EQ(get(LINE_STATUS), 0x41u);
    EXPECT_EQ(acknowledge(), SPURIOUS);
    set(INTERRUPT_ENABLE, 1);
    EXPECT_EQ(acknowledge(), 7u);
    EXPECT_EQ(get(DATA), unsigned('a'));
    EXPECT_EQ(acknowledge(), 7u);
    EXPECT_EQ(get(DATA), unsigned('b'));
    EXPECT_EQ(get(LINE_STATUS), 0x40u);
    EXPECT_EQ(acknowledge(), SPURIOUS);
}

}  // namespace board

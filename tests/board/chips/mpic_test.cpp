/*
 * Checks how the virtual interrupt controller picks the source that an acknowledge returns. A test
 * gives sources a priority and a vector, raises them by a level or a pulse, and reads the vector
 * back; SPURIOUS means that nothing may interrupt now. An acknowledged source stays in service
 * until an end of interrupt is written, so the order of these accesses is what is tested.
 */
#include "board/chips/mpic.h"

#include <gtest/gtest.h>

namespace board {

constexpr uint64_t CTPR = 0x80, IACK = 0xA0, EOI = 0xB0;
constexpr uint32_t MASKED = 0x80000000, SPURIOUS = 0xFFFF;

// The sources of these tests: by their number, and where their registers are.
constexpr unsigned I2C = 47, MSG0 = 68;
constexpr uint64_t I2C_VPR = 0x10560, MSG0_VPR = 0x11600;

static uint32_t vpr(unsigned priority, unsigned vector) { return priority << 16 | vector; }
static void set(uint64_t offset, uint32_t value) { mpic().write(offset, 4, value); }
static uint32_t acknowledge() { return uint32_t(mpic().read(IACK, 4)); }

TEST(MpicTest, OnlyMoreUrgentSourcesThanTheRunningTaskInterrupt) {
    set(I2C_VPR, vpr(5, 12));
    set(MSG0_VPR, vpr(9, 13));
    mpic_set_line(I2C, true);
    EXPECT_EQ(acknowledge(), SPURIOUS);  // nothing gets through before the firmware lowers the task priority
    set(CTPR, 5);
    // An equal priority is not enough: source priority 5 needs a task priority of 4 or less.
    EXPECT_EQ(acknowledge(), SPURIOUS);
    set(CTPR, 4);
    mpic_pulse(MSG0);
    EXPECT_EQ(acknowledge(), 13u);
    set(EOI, 0);
    EXPECT_EQ(acknowledge(), 12u);
}

TEST(MpicTest, ASourceInServiceHoldsOffItsEqualsUntilTheEndOfInterrupt) {
    set(CTPR, 0);
    set(I2C_VPR, vpr(5, 12));
    set(MSG0_VPR, vpr(9, 13));
    mpic_pulse(I2C);
    EXPECT_EQ(acknowledge(), 12u);
    // This second edge is kept while the first is in service, and is delivered by the last
    // acknowledge of the test.
    mpic_pulse(I2C);
    EXPECT_EQ(acknowledge(), SPURIOUS);
    mpic_pulse(MSG0);
    EXPECT_EQ(acknowledge(), 13u);
    set(EOI, 0);  // ends the more urgent one
    // Vector 12 is still in service with priority 5, so its own second edge has to wait for
    // another end of interrupt.
    EXPECT_EQ(acknowledge(), SPURIOUS);
    set(EOI, 0);
    EXPECT_EQ(acknowledge(), 12u);
}

TEST(MpicTest, ALevelComesBackUntilItsLineIsDown) {
    set(CTPR, 0);
    set(I2C_VPR, vpr(5, 12));
    mpic_set_line(I2C, true);
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(acknowledge(), 12u);
        set(EOI, 0);
    }
    mpic_set_line(I2C, false);
    EXPECT_EQ(acknowledge(), SPURIOUS);
}

TEST(MpicTest, AnEdgeThatComesWhileMaskedIsTakenOnceLater) {
    set(CTPR, 0);
    set(MSG0_VPR, MASKED | vpr(5, 12));
    mpic_pulse(MSG0);
    EXPECT_EQ(acknowledge(), SPURIOUS);
    set(MSG0_VPR, vpr(5, 12));
    EXPECT_EQ(acknowledge(), 12u);
    set(EOI, 0);
    EXPECT_EQ(acknowledge(), SPURIOUS);
}

TEST(MpicTest, EverySourceHasItsOwnRegisters) {
    static constexpr struct {
        unsigned source;
        uint64_t offset;
    } places[] = {{0, 0x1120},   {3, 0x11E0},   {4, 0x2120},   {7, 0x21E0},   {8, 0x10000},  {19, 0x10160},
                  {20, 0x10200}, {67, 0x107E0}, {68, 0x11600}, {71, 0x11660}, {72, 0x11C00}, {79, 0x11CE0}};
    set(CTPR, 0);
    for (const auto& place : places) {
        set(place.offset, vpr(1, place.source));
        mpic_pulse(place.source);
        EXPECT_EQ(acknowledge(), place.source);
        set(EOI, 0);
        set(place.offset + 0x10, 2);  // to the other core
        mpic_pulse(place.source);
        EXPECT_EQ(acknowledge(), SPURIOUS) << place.source;
    }
}

}  // namespace board

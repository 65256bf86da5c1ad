/*
 * Checks the configuration space of a virtual PCI function the way a bus scan uses it. For a plain
 * device, base address registers must answer the size probe, keep the address they are given and
 * decode it only while the command register allows it. For a bridge, writing ones everywhere must
 * leave its identity alone, while bus numbers and windows can be set.
 */
#include "board/chips/pci/pci_function.h"

#include <gtest/gtest.h>

namespace board {
namespace {

constexpr uint32_t ID = 0, COMMAND = 4;

struct NoDevice : Device {
    uint64_t read(uint64_t, unsigned) override { return 0; }
    void write(uint64_t, unsigned, uint64_t) override {}
} nothing;

// Writes all ones to a register, as a bus scan does, puts
// the old value back and returns what was read between.
uint32_t probe(PciFunction& f, unsigned reg) {
    const uint32_t before = f.config_read(reg);
    f.config_write(reg, UINT32_MAX);
    const uint32_t answer = f.config_read(reg);
    f.config_write(reg, before);
    EXPECT_EQ(f.config_read(reg), before);
    return answer;
}

TEST(PciFunction, BarsAnswerTheSizeProbeAndKeepTheirAddress) {
    // The answer has ones in the address bits above the size, and the kind in the lowest bits. A
    // size of 8 for I/O gives 0xFFFFFFF8 | 1 = 0xFFFFFFF9; 0x2'00000000 leaves only the kind in
    // the low word and 0xFFFFFFFE in the high one.
    struct {
        uint32_t kind;
        uint64_t size;
        uint32_t low, high;  // answers to the probe
        uint64_t address;
    } const cases[] = {
        {PciFunction::IO, 8, 0xFFFFFFF9, 0, 0x1008},
        {PciFunction::MEMORY, 0x100, 0xFFFFFF00, 0, 0x80000100},
        {PciFunction::MEMORY_64 | PciFunction::PREFETCHABLE, 0x80000000, 0x8000000C, 0xFFFFFFFF,
         0x4'80000000},
        {PciFunction::MEMORY_64, 0x2'00000000, 0x00000004, 0xFFFFFFFE, 0x6'00000000},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.size);
        PciFunction f(0x1172, 0x0004, 0xFF0000);
        f.add_bar(0x10, c.kind, c.size, nothing);
        EXPECT_EQ(probe(f, 0x10), c.low);
        EXPECT_EQ(probe(f, 0x14), c.high);
        EXPECT_EQ(probe(f, 0x18), 0u);

        f.config_write(0x10, uint32_t(c.address));
        f.config_write(0x14, uint32_t(c.address >> 32));
        const uint32_t enable = c.kind == PciFunction::IO ? 1 : 2;
        // Sets the other two of the three low command bits, 6 for I/O and 5 for memory, to show
        // that they do not enable this window.
        f.config_write(COMMAND, 7 - enable);
        EXPECT_EQ(f.address(f.bars()[0]), PciFunction::NOWHERE);
        f.config_write(COMMAND, enable);
        EXPECT_EQ(f.address(f.bars()[0]), c.address);
    }
}

TEST(PciFunction, ABridgeKeepsWhatItIsAndTakesBusNumbersAndWindows) {
    PciFunction f(0x10B5, 0x8112, 0x060400, PciFunction::BRIDGE);
    f.wire_interrupt(2, 13);
    for (unsigned reg = 0; reg < 0x40; reg += 4) f.config_write(reg, UINT32_MAX);
    EXPECT_EQ(f.config_read(ID), 0x811210B5u);
    EXPECT_EQ(f.config_read(0x08) >> 8, 0x060400u);
    EXPECT_EQ(f.config_read(0x0C) >> 16, 1u);
    EXPECT_EQ(f.config_read(0x3C) >> 8 & 0xFF, 2u);
    f.config_write(0x18, 0x00050201);
    EXPECT_EQ(f.config_read(0x18), 0x00050201u);
    f.config_write(0x24, 0x8FF08000);
    // The low bit of each half reads as 1 whatever is written, so 0x8FF08000 comes back as
    // 0x8FF18001.
    EXPECT_EQ(f.config_read(0x24), 0x8FF18001u);  // a 64-bit window
}

}  // namespace
}  // namespace board

/*
 * Checks the bus scan, the assignment of addresses and the dump against a host controller made of
 * a map of functions. A test fills the map with add() and set_config(), where the third value says
 * which bits can be written, and that is what a scan measures sizes by. The segment's operations
 * look functions up by tag, so the code under test sees buses of any shape. scan() must run before
 * devices can be found, while the dump reads the configuration space directly.
 */
#include "bsp/pci/pci.h"

#include <map>

#include "board/chips/pci/pci_function.h"
#include "tests/support/card_test.h"

namespace mv {
namespace {

using board::PciFunction;

// A host controller with the functions that a test puts on its buses, by bus, device and function.
class Pci : public CardTest {
  protected:
    // Device ids count up from 0x1000 in the order of the calls, so the fourth function added is
    // 0x1003. The reference stays valid while others are added, as a map doesn't move its
    // elements.
    static PciFunction& add(u32 bus, u32 device, u32 function,
                            PciFunction::Header header = PciFunction::ENDPOINT) {
        const u32 tag = bus << 16 | device << 11 | function << 8;
        return functions()
            .try_emplace(tag, 0xABCD, u16(0x1000 + functions().size()), 0xFF0000, header)
            .first->second;
    }
    // Attaches buses 0 to 31 and then places I/O from 0, memory from 0x80000000 and prefetchable
    // memory from 0x4'00000000. The first call has to find the BARs before the second can give
    // them addresses.
    static void scan() {
        u64 io, memory, prefetchable;
        PCI::attach_segment(&segment, 0, 31, io, memory, prefetchable);
        PCI::assign_segment_addresses(&segment, 0, 0x80000000, 0x4'00000000);
    }
    static inline PCI::segment segment{};

    Pci() {
        // Static, as the segment keeps a pointer to it after the constructor has returned.
        static constexpr PCI::segment_ops ops = {
            [](PCI::segment*, PCI::tag_t tag, u32 offset) {
                const auto found = functions().find(tag);
                // An empty place reads as all ones, as on a real bus, which tells the scan that
                // nobody is there.
                return found == functions().end() ? 0xFFFFFFFF : found->second.config_read(offset);
            },
            [](PCI::segment*, PCI::tag_t tag, u32 offset, u32 value) {
                const auto found = functions().find(tag);
                if (found != functions().end()) found->second.config_write(offset, value);
                return 0;
            },
            nullptr, nullptr, nullptr};
        segment.ops = &ops;
    }

  private:
    static std::map<PCI::tag_t, PciFunction>& functions() {
        static auto* all = new std::map<PCI::tag_t, PciFunction>;
        return *all;
    }
};

TEST_F(Pci, EachKindOfBarHasItsSize) {
    PciFunction& f = add(0, 0, 0);
    f.set_config(0x10, 0x1, 0x0000FF00);  // the upper half of a 16-bit BAR stays 0
    f.set_config(0x18, 0x0, 0xFFF00000);
    // 0xC marks a 64-bit prefetchable BAR, so the next register is its upper half and not a BAR.
    // The lowest writable bit, 0x10000, is the size.
    f.set_config(0x1C, 0xC, 0xFFFF0000);
    f.set_config(0x20, 0x0, 0xFFFFFFFF);
    f.set_config(0x24, 0x4, 0xFFFFFFF0);  // its upper half would lie beyond the BARs
    // The register behind the last BAR: fully writable here, so a scan that went one too far would
    // spoil the value checked at the end.
    f.set_config(0x28, 0x12345678, 0xFFFFFFFF);
    PciFunction& g = add(0, 1, 0);
    g.set_config(0x10, 0x2, 0xFFFFF000);  // a reserved type
    g.set_config(0x14, 0x1, 0xFFFFFFE0);
    g.set_config(0x18, 0x8, 0xFFFFFF00);
    g.set_config(0x1C, 0x4, 0x00000000);
    // The upper half of the BAR above, whose lower half has no writable bit. The lowest one is bit
    // 2 here, bit 34 of the whole.
    g.set_config(0x20, 0x0, 0xFFFFFFFC);  // 16 GiB
    run([&] {
        scan();
        clear_console();
        pci_print_tree(segment.devices, 2);
        EXPECT_EQ(lines(),
                  "  pci0:0:0:0: id 1000abcd, class ff0000, 3 BARs\n"
                  "    10: base=0000001000 size=0000000100 type=16-bit io\n"
                  "    18: base=0080000000 size=0000100000 type=32-bit mem\n"
                  "    1c: base=0400010000 size=0000010000 type=64-bit mem prefetchable\n"
                  "  pci0:0:1:0: id 1001abcd, class ff0000, 3 BARs\n"
                  "    14: base=0000001100 size=0000000020 type=32-bit io\n"
                  "    18: base=0400000000 size=0000000100 type=32-bit mem prefetchable\n"
                  "    1c: base=0400000000 size=0400000000 type=64-bit mem\n");
        EXPECT_EQ(f.config_read(0x28), 0x12345678u);
        // A BAR of the reserved type is not listed, and its register is as it was before.
        EXPECT_EQ(g.config_read(0x10), 0x2u);
    });
}

TEST_F(Pci, AWindowSuitsTheLargestBarBehindIt) {
    const PciFunction& first = add(0, 0, 0, PciFunction::BRIDGE);
    const PciFunction& second = add(0, 1, 0, PciFunction::BRIDGE);
    add(1, 0, 0).set_config(0x10, 0, 0xFFF00000);
    add(2, 0, 0).set_config(0x10, 0, 0xFFC00000);
    run([&] {
        scan();
        // From the lowest byte up: the bus is on bus 0, leads to bus 1, and the last bus behind it
        // is 1 as well.
        EXPECT_EQ(first.config_read(0x18), 0x00010100u);
        EXPECT_EQ(second.config_read(0x18), 0x00020200u);
        // Base and limit are the upper 16 bits of addresses, in steps of 1 MiB: 0x8000 twice means
        // 0x80000000 to 0x800FFFFF.
        EXPECT_EQ(first.config_read(0x20), 0x80008000u);
        // From 0x80400000 to 0x807FFFFF. The BAR of 4 MiB needs a multiple of 4 MiB, so the window
        // skips 3 MiB after the first one.
        EXPECT_EQ(second.config_read(0x20), 0x80708040u);
        PCI::tag_t tag;
        ASSERT_EQ(pci_find_device(&tag, 0x1003, 0xABCD, 0), 0);
        EXPECT_EQ(pci_config_read(tag, 0x10), 0x80400000u);
    });
}

TEST_F(Pci, OnlyMultifunctionDevicesAreAskedForMoreAndTheTableHasAnEnd) {
    add(0, 0, 0);
    add(0, 0, 1);  // function 0 doesn't announce it
    // Adds 72 functions, more than the 64 that the table holds.
    for (u32 device = 1; device < 10; ++device)
        for (u32 function = 0; function < 8; ++function)
            add(0, device, function).set_config(0x0C, 0x00800000, 0x0000FFFF);
    run([&] {
        scan();
        PCI::tag_t tag;
        EXPECT_EQ(pci_find_class(&tag, 0xFF0000, 0), 0);
        EXPECT_EQ(tag, 0x0000u);
        EXPECT_EQ(pci_find_class(&tag, 0xFF0000, 1), 0);
        // The second one found is device 1. Function 1 of device 0 would have had the tag 0x0100.
        EXPECT_EQ(tag, 0x0800u);
        EXPECT_EQ(pci_find_class(&tag, 0xFF0000, 63), 0);
        // One entry is device 0, so 63 remain: seven devices with 8 functions each and the first
        // seven of device 8.
        EXPECT_EQ(tag, 0x4600u);  // the 64th: device 8, function 6
        EXPECT_EQ(pci_find_class(&tag, 0xFF0000, 64), -2);
        EXPECT_TRUE(printed("found 64 devices"));
    });
}

TEST_F(Pci, ADumpFollowsTheBridges) {
    PciFunction& bridge = add(0, 0, 0, PciFunction::BRIDGE);
    // The registers are set by hand, without a scan, so the dump has to take the buses and windows
    // from them.
    bridge.set_config(0x18, 0x00010100);
    // 0x10 and 0x20 hold the upper digit of a 16-bit address, hence base 0x1000 and limit 0x2000.
    bridge.set_config(0x1C, 0x00002010);
    bridge.set_config(0x20, 0x80708040);
    // The low digit 1 marks a 64-bit window, whose upper halves are the next two registers: 4 and
    // 0x00000000, 5 and 0x00F00000.
    bridge.set_config(0x24, 0x00F10001);
    bridge.set_config(0x28, 4);
    bridge.set_config(0x2C, 5);
    PciFunction& f = add(1, 2, 0);
    // The upper half is the status, 0x8010, and the lower half the command, 6; the dump names the
    // bits that are set.
    f.set_config(0x04, 0x80100006);
    f.set_config(0x10, 0x00001001);
    f.set_config(0x14, 0x8000000C);
    // The upper half of the BAR at 0x14, so the dump joins the two and goes on with 0x1C.
    f.set_config(0x18, 0x00000004);
    run([&] {
        clear_console();
        pci_dump_config(&segment, 0, 0, 31, 0);
        EXPECT_TRUE(
            lines().starts_with("pci0:0:0:0:\n"
                                "  000: 1000abcd 00000000 ff000000 00010000\n"
                                "  status: command:\n"
                                "  010: 00000000 00000000 00010100 00002010\n"));
        // Begins at the bridge's last row. A bridge has two BARs and then its windows, while the
        // function behind it has room for six and is indented by one more step.
        EXPECT_EQ(lines().substr(lines().find("  ff0:")),
                  "  ff0: 00000000 00000000 00000000 00000000\n"
                  "  bar 10: mem 00000000\n"
                  "  bar 14: mem 00000000\n"
                  "  io base 00001000 limit 00002000\n"
                  "  mem base 80400000 limit 80700000\n"
                  "  pf base 0400000000 limit 0500f00000\n"
                  "    pci0:1:2:0:\n"
                  "      000: 1001abcd 80100006 ff000000 00000000\n"
                  "      status: DetParErr CapList command: MasEn MEMEn\n"
                  "      010: 00001001 8000000c 00000004 00000000\n"
                  "      020: 00000000 00000000 00000000 00000000\n"
                  "      030: 00000000 00000000 00000000 00000000\n"
                  "      bar 10: io 00001000\n"
                  "      bar 14: mem 00000004_80000000 prefetchable\n"
                  "      bar 1c: mem 00000000\n"
                  "      bar 20: mem 00000000\n"
                  "      bar 24: mem 00000000\n");
    });
}

}  // namespace
}  // namespace mv

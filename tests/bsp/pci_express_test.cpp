/*
 * Checks the set-up of PCI Express from the link to the last BAR. Some tests scan the card's own
 * tree, map its devices and compare what arrives in the device with what was written, or print the
 * configuration space and let the host's lspci judge the bridge windows. Others take something
 * away, such as the link, address space or a free memory range, before mpc86xx_pex_config() runs,
 * and check that it reports this, finds nothing or panics.
 */
#include "bsp/pci/pci_express.h"

#include <algorithm>
#include <map>
#include <sstream>

#include "board/chips/pci/pci_tree.h"
#include "board/fpga/fpga.h"
#include "tests/support/host.h"
#include "tests/support/pci_test.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

using PciExpress = PciTest;

constexpr u32 ERRORS = 0xE0009E00;

TEST_F(PciExpress, EachBarLeadsToItsDevice) {
    run_scanned([] {
        // The first one on the bus is the highest bank.
        for (u32 n = 0; n < 2; ++n) {
            const PCI::tag_t tag = find(0x1172, 0x0004, n);
            const auto& bars = board::fpga(1 - n).bars();
            const u32 registers = pci_map_bar(tag, 0x10);
            // The last eight bytes of a BAR of 0x200000 bytes, so the whole of it must be mapped.
            io_write64(registers + 0x1FFFF8, 0x0123456789ABCDEF);
            EXPECT_EQ(bars[0].device->read(0x1FFFF8, 8), 0x0123456789ABCDEFu);
            // Maps 64 KiB from the middle of a larger BAR: offset 0xFFFC of this window is
            // 0x7FFFFFFC in the device. The bank's number in the value shows that the two FPGAs
            // aren't mixed up.
            const u32 buffer = pci_map_bar_cached(tag, 0x18, 0x7FFF0000, 0x10000);
            io_write32(buffer + 0xFFFC, 0x600D0000 + n);
            EXPECT_EQ(bars[1].device->read(0x7FFFFFFC, 4), 0x600D0000 + n);
            EXPECT_EQ(pci_get_interrupt_line(tag), 255);
        }
        const PCI::tag_t ata = find(0x1095, 0x0680);
        EXPECT_EQ(pci_get_interrupt_line(ata), 12);
        u32 mapped[6];
        for (u32 i = 0; i < 6; ++i) mapped[i] = pci_map_bar(ata, 0x10 + 4 * i);
        // Both are written before either is read back, so two BARs mapped to the same place would
        // show.
        for (u32 i = 4; i < 6; ++i) io_write8(mapped[i] + 4, u8(0x50 + i));
        for (u32 i = 0; i < 4; ++i) EXPECT_EQ(io_read8(mapped[i] + 2), 0x7F);  // sockets without a card
        for (u32 i = 4; i < 6; ++i) EXPECT_EQ(io_read8(mapped[i] + 4), 0x50 + i);
        // Turns off the I/O BARs only: the first one now reads as all ones, while the sixth is
        // memory and keeps its 0x55.
        pci_set_io_enable(ata, false);
        EXPECT_EQ(io_read8(mapped[0] + 2), 0xFF);
        EXPECT_EQ(io_read8(mapped[5] + 4), 0x55);
        // None of the accesses above, not even the one to the disabled BAR, may leave an error in
        // the controller.
        EXPECT_EQ(io_read32(ERRORS), 0u);
    });
}

TEST_F(PciExpress, WhatCannotBeMappedIsZero) {
    run_scanned([] {
        const PCI::tag_t fpga = find(0x1172, 0x0004);
        EXPECT_EQ(pci_map_bar(fpga, 0x14), 0u);
        EXPECT_TRUE(printed("error, requested bar 0x14 not found"));
        // One byte too many: 0x100000 + 0x100001 is 0x200001, and the BAR ends at 0x200000.
        EXPECT_EQ(pci_map_bar(fpga, 0x10, 0x100000, 0x100001), 0u);
        EXPECT_TRUE(printed("error, request to map more space than available, 0000200001 > 0000200000"));
        EXPECT_EQ(pci_map_bar(fpga, 0x10, 0x300000), 0u);  // begins behind the BAR
        EXPECT_EQ(pci_map_bar(fpga, 0x18), 0u);            // no window is that large
        EXPECT_EQ(pci_map_bar(PCI::NO_TAG, 0x10), 0u);
        // Starts as something other than NO_TAG, so that the check below proves that a failed
        // search overwrites it.
        PCI::tag_t tag = 1;
        EXPECT_EQ(pci_find_device(&tag, 0x0004, 0x1172, 2), -2);
        EXPECT_EQ(tag, PCI::NO_TAG);
    });
}

// The processor sees the memory window elsewhere than the bus, the prefetchable one at the same address.
TEST_F(PciExpress, OnlyAWindowThatMovesIsTranslated) {
    run_scanned([] {
        const pex_controller* c = pex_get_controller(1);
        // The registers count in pages of 4 KiB: 00080000 is the bus address 0x80000000 and
        // 00081000 the processor's 0x81000000. The low bits of the last word give the size, 0x17
        // being 23 and thus 2 to the 24th bytes. Its top bit is set for this window but not for
        // the one at 0xC60.
        pex_dump_outbound(c, 0xC40);
        pex_dump_outbound(c, 0xC60);
        EXPECT_EQ(lines(),
                  "PEXOT 00c40: 00080000 00000000 00081000 80044017\n"
                  "PEXOT 00c40: mpx window 0081000000 pci target 0080000000 size 0001000000\n"
                  "PEXOT 00c60: 00000000 00000000 00000000 00088023\n"
                  "PEXOT 00c60: mpx window 0000000000 pci target 0000000000 size 1000000000\n");
        // The second memory bank is seen from the bus at its own address: both registers hold page
        // 0x40000, which is 1 GiB.
        pex_dump_registers(c);
        for (const char* second_bank :
             {"PEXITAR3             [da0] = 0x00040000", "PEXIWBAR3            [da8] = 0x00040000",
              "PEXIWAR3             [db0] = 0xa0f4401d"})
            EXPECT_TRUE(printed(second_bank)) << second_bank;
    });
}

// ---- What lspci makes of the configuration space

void print_configuration() {
    // Steps from device to device on buses 0 to 7 and asks for function 0 alone. The output has
    // the form of lspci's own hex dump, since lspci reads it back.
    for (u32 tag = 0; tag < 0x080000; tag += 0x800) {
        // All ones in place of the vendor and device means that nobody is there.
        if (pci_config_read(tag, 0) == 0xFFFFFFFF) continue;
        kprintf("%02x:%02x.0 function", tag >> 16, tag >> 11 & 31);
        for (u32 offset = 0; offset < 0x100; ++offset) {
            if (offset % 16 == 0) kprintf("\n%02x:", offset);
            // Configuration space is little-endian: byte 5 is the word at offset 4 shifted right
            // by 8.
            kprintf(" %02x", pci_config_read(tag, offset & ~3u) >> 8 * (offset % 4) & 0xFF);
        }
        kprintf("\n\n");
    }
}

// Feeds the dump to lspci in place of the host's own devices and returns its lines, each with its
// line feed.
std::vector<std::string> lspci(const std::string& options, const std::string& configuration) {
    std::vector<std::string> lines;
    std::istringstream output(host("lspci -n -F /dev/stdin " + options, configuration));
    for (std::string line; std::getline(output, line);) lines.push_back(line + "\n");
    return lines;
}

struct Range {
    // The letter is the first one of lspci's own wording for a bridge window, so BARs have to be
    // given the same three letters.
    char kind;  // I/O, Memory, Prefetchable memory
    u64 first, last;
};

// A range behind a bridge, or one that a function answers to.
bool read_range(const std::string& line, Range& r) {
    const size_t window = line.find(" behind bridge: ");
    if (window != line.npos) {
        // Bridge lines are indented by tabs and then begin with the kind of window.
        r.kind = line[line.find_first_not_of('\t')];
        return std::sscanf(line.c_str() + window, " behind bridge: %lx-%lx", &r.first, &r.last) == 2;
    }
    r.kind = line.find("I/O ports") != line.npos ? 'I' : line.find("non-pref") != line.npos ? 'M' : 'P';
    const bool found = std::sscanf(line.c_str(), " Region %*u: I/O ports at %lx", &r.first) == 1 ||
                       std::sscanf(line.c_str(), " Region %*u: Memory at %lx", &r.first) == 1;
    // The line of a BAR is read for its address alone, so just its first byte is checked against
    // the window.
    r.last = r.first;
    // False for the many lines that describe neither; the caller must then ignore the range.
    return found;
}

TEST_F(PciExpress, LspciFindsEachRangeInAWindowOfTheBridgeAbove) {
    run_scanned(print_configuration);
    const std::vector<std::string> tree = lspci("-t", lines()), text = lspci("-vv", lines());

    const std::vector<std::string> expected = {
        "-[0000:00]---00.0-[01-06]----00.0-[02-06]--+-01.0-[03]----00.0\n",
        "                                           +-02.0-[04]----00.0\n",
        "                                           \\-03.0-[05-06]----00.0-[06]----04.0\n",
    };
    EXPECT_EQ(tree, expected);

    std::map<unsigned, std::vector<Range>> windows;  // by the bus that they lead to
    unsigned bus = 0, behind = 0, ranges = 0;
    for (const std::string& line : text) {
        // Lines without a tab begin a function and carry its bus number, which holds for the
        // indented lines that follow.
        if (line[0] != '\t') std::sscanf(line.c_str(), "%x:", &bus);
        // Comes before the bridge's windows in the output, so they are filed under the bus that
        // they lead to.
        std::sscanf(line.c_str(), " Bus: primary=%*x, secondary=%x", &behind);
        Range r;
        if (!read_range(line, r)) continue;
        ++ranges;
        auto holds = [&](const Range& w) {
            return w.kind == r.kind && w.first <= r.first && r.last <= w.last;
        };
        // Bus 0 has no bridge above it. Elsewhere the window is already known, since lspci lists a
        // bridge before the buses behind it.
        EXPECT_TRUE(bus == 0 || std::ranges::any_of(windows[bus], holds)) << "bus " << bus << line;
        if (line.find("behind") != line.npos) windows[behind].push_back(r);
    }
    // Guards the loop itself: if lspci's wording didn't match the patterns, no range would be
    // found and nothing checked.
    EXPECT_EQ(ranges, 14u + 15u);  // windows and BARs
}

// ---- When something is missing

TEST_F(PciExpress, ALinkHasThreeSecondsToComeUp) {
    board::PciFunction& port = board::pci_slots()[0]->function;
    // The register of the link's state: with 0x11 the link counts as down, with 0x16 as up.
    port.set_config(0x404, 0x11);
    board::Event up([&] { port.set_config(0x404, 0x16); });
    run([&] {
        pex_controller* c = controller();
        mpc86xx_pex_config(c);
        EXPECT_GE(uptime_ms(), 3000u);
        EXPECT_TRUE(printed("mpc86xx_pex_config: PCIe link error (0x00000011)"));
        PCI::tag_t tag;
        EXPECT_EQ(pci_find_device(&tag, 0x0004, 0x1172, 0), -2);

        // Comes 100 ms before the driver would give up, so the second attempt must find the
        // device.
        up.in(2900 * board::TICKS_PER_MS);
        mpc86xx_pex_config(c);
        EXPECT_EQ(pci_find_device(&tag, 0x0004, 0x1172, 0), 0);
    });
}

TEST_F(PciExpress, WithoutRoomForAWindowNothingIsFound) {
    run([] {
        // Leaves 4 GiB where 8 GiB are asked for, as the size 0x0200000000 in the message shows.
        mpc86xx_pex_config(controller(0x1'00000000));  // the buffers of the FPGAs need more
        EXPECT_TRUE(printed("error allocating \"pci-pf\" size 0x0200000000 alignment 0x0200000000 from "));
        PCI::tag_t tag;
        EXPECT_EQ(pci_find_device(&tag, 0x0004, 0x1172, 0), -2);
        EXPECT_EQ(io_read32(0xE0000CC8 + 8), 0u);  // no access window was opened
    });
}

TEST_F(PciExpress, OverlappingMemoryBanksStopTheCard) {
    expect_panic("couldn't claim ddr2", [] {
        // Has to happen before the configuration, which claims the ranges of the memory banks and
        // panics at the one already taken.
        io_write32(0xE0000C48, 0x3FFFF);
        mpc86xx_pex_config(controller());
    });
}

TEST_F(PciExpress, ThereAreTwoControllers) {
    run([] {
        pex_controller* second = controller();
        ASSERT_NE(second, nullptr);
        // Both places are taken by now, so a third controller is refused with a null pointer.
        EXPECT_EQ(pex_register_controller(0xA000, 0, 0, 0, 0), nullptr);
        auto route = [&](u32 pin) { return second->segment.ops->interrupt_route(&second->segment, 0, pin); };
        EXPECT_EQ(route(0), 255u);
        EXPECT_EQ(route(1), 12u);
        EXPECT_EQ(route(4), 15u);
        EXPECT_EQ(route(5), 255u);
    });
}

}  // namespace
}  // namespace mv

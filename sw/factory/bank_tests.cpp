// What each FPGA is wired to: the processor's interrupts and PCI Express, the other FPGA, its memories.
#include <iterator>

#include "bsp/pci/pcie_switch.h"
#include "bsp/spartan.h"
#include "sw/cardinfo.h"
#include "sw/factory/memtest_fpga.h"
#include "sw/factory/tav_fpga_test.h"
#include "sw/factory/test_config.h"
#include "sw/fpga_reg_if.h"
#include "sw/sdi/fpga/fpga_start.h"
#include "sw/sdi/interlinks.h"
#include "sw/sdi/spartan_words.h"
#include "zyk/clock.h"
#include "zyk/interrupts/extintr_pic.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- Interrupts. A bank raises its source n while bit n of a register is clear.

enum : u32 { INTERRUPTS = 33, NONE_RAISED = 7, SOURCES_PER_BANK = 3 };
// Three for each bank in turn: entry i belongs to bank i / 3 and register bit i % 3, so source 13,
// entry 4, is bit 1 of bank 1. A card with one bank uses the first three.
static constexpr int test_sources[] = {11, 14, 9, 10, 13, 12};
static int test_vectors[std::size(test_sources)];
static u32 bound_vectors;
static bool irq_seen;

void fpga_test_irq_handler(void*) {
    // The interrupts are level-triggered: unless the source is withdrawn here, the handler would
    // be entered again as soon as it returned. It isn't told which source it was, so it quiets all
    // banks.
    fpga_write_all(INTERRUPTS, NONE_RAISED);
    irq_seen = true;
}

void interrupt_test_bind() {
    constexpr int PRIORITY = 5, LEVEL_LOW = 1;
    const u32 banks = cardinfo_num_banks();
    // Quiets the sources before their handlers are attached.
    fpga_write_all(INTERRUPTS, NONE_RAISED);
    hw_set_spartan_word98(1, banks > 1);
    hw_set_spartan_word96(1);
    hw_set_spartan_word97(1);
    // fpga_test_interrupts goes through this many vectors, so binding has to come first; with none
    // bound it prints a failure.
    bound_vectors = SOURCES_PER_BANK * banks;
    for (u32 i = 0; i < bound_vectors; ++i)
        test_vectors[i] =
            intr_establish_mode(test_sources[i], PRIORITY, LEVEL_LOW, fpga_test_irq_handler, nullptr);
}

void fpga_test_interrupts() {
    puts("Running FPGA interrupt tests.....");
    for (u32 i = 0; i < bound_vectors; ++i) {
        kprintf("Testing IRQ %u.....", i + 1);
        irq_seen = false;
        intr_enable(test_vectors[i]);
        // Clears one bit and leaves the others set: for i = 4, bank 1 gets 7 & ~2 = 5.
        fpga_write({i / SOURCES_PER_BANK, INTERRUPTS}, NONE_RAISED & ~(1u << i % SOURCES_PER_BANK));
        sleep_ms(1);
        // Without an interrupt the handler has not withdrawn the source, so it is done here,
        // before the next one is tested.
        if (!irq_seen) fpga_write_all(INTERRUPTS, NONE_RAISED);
        puts(irq_seen ? "DONE" : "FAILED!");
        intr_disable(test_vectors[i]);
    }
    // Tells only whether there was anything to test; each source has its own result above.
    puts(bound_vectors ? "DONE" : "FAILED!");
}

// ---- PCI Express

static bool pcie_link_good(u32 bank) {
    constexpr u32 STATION = 2, LINK = 0x78, ACTIVE = 0x20, FOUR_LANES = 0x41;
    const u32 link = pex8624_i2c_read(STATION, fpga_switch_port(bank), LINK);
    // The top byte is compared first, because the width and speed of a link that is down mean
    // nothing. 0x20410000 passes, while 0x20210000 is up but reported as not optimal.
    const char* fault = link >> 24 != ACTIVE           ? "Down"
                        : u8(link >> 16) != FOUR_LANES ? "Fault (link is not at optimal speed)"
                                                       : nullptr;
    if (fault) kprintf("ERROR!\nFPGA[%u] PCIe Link %s!\n", bank + 1, fault);
    return !fault;
}

void fpga_test_pcie(u32 rounds) {
    constexpr u32 SCRATCH = 0;
    const u32 banks = fpga_test_banks();
    kprintf("Running PCIe test.....");
    bool good = true;
    // Uses &= and not &&, so that the remaining links are still checked and reported after a bad
    // one.
    for (u32 bank = 0; bank < banks; ++bank) good &= pcie_link_good(bank);
    if (!good) return;
    for (u32 round = 0; round < rounds; ++round) {
        // The round's number is the pattern, so a register stuck at an earlier value shows in the
        // next round. With 0 rounds only the links are checked.
        for (u32 bank = 0; bank < banks; ++bank) fpga_write({bank, SCRATCH}, round);
        for (u32 bank = 0; bank < banks; ++bank) {
            if (u32(fpga_read({bank, SCRATCH})) == round) continue;
            kprintf("ERROR!\nPCIe data test failed for FPGA[%u]!\n", bank + 1);
            good = false;
        }
    }
    if (good) puts("DONE");
}

// ---- Interlinks

static constexpr u8 interlink_registers[] = {20, 21, 22, 23, 24, 25, 26, 27, 36, 37, 38, 39, 40, 41, 44, 45};
static constexpr struct {
    const char* name;
    u32 shift, mask;
} interlink_counts[] = {{"Disperity", 0, 0xFFFF}, {"Tx", 16, 0xFFFF}, {"Counter Test CC", 34, 0xFF}};
using reported_counts = u32[std::size(interlink_counts)];

// reported holds the highest count printed so far for this link, for each kind of error, and the
// caller keeps it from pass to pass. A count that stands still is therefore printed once and not
// in every pass.
static void check_interlink(u32 pass, u32 bank, u32 link, reported_counts& reported) {
    constexpr u64 PLL_NOT_LOCKED = u64(1) << 32;
    const u64 errors = fpga_read({bank, interlink_registers[link]});
    if (!errors) return;
    for (u32 i = 0; i < std::size(interlink_counts); ++i) {
        const auto& kind = interlink_counts[i];
        // Several counts share one register: 0x00030005 is 5 disparity errors and 3 Tx errors. If
        // the next pass reads 0x00030007, only the first kind is printed again.
        const u32 count = u32(errors >> kind.shift) & kind.mask;
        if (count <= reported[i]) continue;
        reported[i] = count;
        kprintf("ERROR! [pass=%lu]\n%s errors detected! [bank=%lu mgt=%lu cnt=%lu]\n", pass, kind.name, bank,
                link, count);
    }
    // This is a state and not a count, so it is reported in each pass in which it is seen.
    if (errors & PLL_NOT_LOCKED)
        kprintf("ERROR! [pass=%lu]\nPLL not locked! [bank=%lu mgt=%lu]\n", pass, bank, link);
}

void fpga_test_interlinks(u32 rounds) {
    static constexpr struct { u32 word, value; } clocks[] = {{17, 15}, {56, 2}, {57, 0}};
    const u32 banks = fpga_test_banks();
    if (banks > 1) hw_check_interlinks();
    kprintf("Running FPGA interlink test.....");
    if (banks == 1) {
        puts("Only one FPGA installed. This test is not required!");
        return;
    }
    for (const auto& clock : clocks) spartan_write(clock.word, clock.value);
    for (u32 bank = 0; bank < banks; ++bank) hw_interlink_reset_pulse(bank);
    // Indexed by bank and link, with room for 16 links in a bank; test_config.ic_ports must not be
    // larger, as it also indexes interlink_registers.
    reported_counts reported[MAX_BANKS][std::size(interlink_registers)] = {};
    for (u32 pass = 0; pass < rounds; ++pass)
        for (u32 bank = 0; bank < banks; ++bank)
            for (u32 link = 0; link < test_config.ic_ports; ++link)
                check_interlink(pass, bank, link, reported[bank][link]);
    puts("DONE");
}

// ---- Memories

static void test_interface(MemTestFPGABank& memory, u32 interface) {
    const u32 number = interface + 1;
    memory.setInterface(interface);
    // Zero means success here, and a failure does not keep the next test from running.
    if (const u64 bit = memory.addressWalkTest())
        kprintf("ERROR!\nAddress walk test for interface %lu failed! Address bit %llu\n", number, bit);
    // The result is tested before it is dereferenced, so a failure at address 0 is not taken for
    // success.
    if (const auto word = memory.ownAddressTest(16)) {
        kprintf("ERROR!\nOwn address test for interface %lu failed! Address = 0x%016llx\n", number, *word);
        // When words do not keep their own addresses, a data error could not be pinned to a place,
        // so the last test is left out.
        return;
    }
    u64 got = 0, expected = 0;
    if (const auto word = memory.movingInversionTest(~u64(0), got, expected, 128)) {
        kprintf("ERROR!\nMoving inversion test for interface %lu failed!", number);
        kprintf("Address = 0x%016llx, Return = 0x%016llx, Expected =0x%016llx\n", *word, got, expected);
    }
}

void fpga_test_memory(u32 memory_k) {
    constexpr u32 MEMORIES_UP = 6, INTERFACES = MemTestFPGABank::INTERFACES;
    const u32 banks = fpga_test_banks();
    for (u32 bank = 0; bank < banks; ++bank) {
        const u64 up = fpga_read({bank, MEMORIES_UP});
        // Bit i stands for interface i. A memory that is not up is only reported; the tests below
        // still run on it.
        for (u32 i = 0; i < INTERFACES; ++i)
            if (!(up >> i & 1)) kprintf("FPGA %lu DDR3 bank %u failed to initialized...\n", bank + 1, i + 1);
    }
    MemTestFPGABank memory(sizeof(u64), memory_k, 8);
    for (u32 bank = 0; bank < banks; ++bank) {
        kprintf("Running FPGA[%lu] memory test.....", bank + 1);
        // The same object serves all banks, so the bank is chosen before test_interface selects an
        // interface and starts.
        memory.setBank(bank);
        for (u32 i = 0; i < INTERFACES; ++i) test_interface(memory, i);
        puts("DONE");
    }
}

}  // namespace mv

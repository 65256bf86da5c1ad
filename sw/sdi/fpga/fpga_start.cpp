#include "sw/sdi/fpga/fpga_start.h"

#include <assert.h>

#include "bsp/cpld.h"
#include "bsp/pci/pcie_switch.h"
#include "bsp/pci/pex_registers.h"
#include "bsp/spartan.h"
#include "mpi/flash_lock.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/fpga_windows.h"
#include "sw/sdi/fpga/fpga_capabilities.h"
#include "sw/sdi/fpga/fpga_load.h"
#include "sw/sdi/fpga/pci_drivers.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

// The card's only FPGA sits in the second place.
static bool places_swapped() { return cardinfo_board_id() == 10 || cardinfo_board_id() == 14; }

// ---- Loading

static u32 cpld_data_register() { return u32(cpld_phys_base()) + 0x24; }

static s32 load_spartan() {
    const mpi_flash_guard guard;
    return fpga_load("spartan", cpld_data_register(), FPGA_SPARTAN, 2, 1);
}

s32 fpga_spartan_init() {
    const s32 error = load_spartan();
    kprintf("Spartan FPGA Load status = %d\n", error);
    assert_in("int fpga_spartan_init()", error == 0);
    return error;
}

static s32 load_video_fpgas() {
    if (cardinfo_num_banks() > 1) return fpga_load("tav_top", spartan_address(10), FPGA_VIDEO_BOTH, 3, 12);
    return places_swapped() ? fpga_load("tav_top", spartan_address(8), FPGA_VIDEO_1, 1, 4)
                            : fpga_load("tav_top", spartan_address(9), FPGA_VIDEO_2, 2, 8);
}

// ---- The PCI buses

u32 fpga_switch_port(u32 fpga) { return (fpga == 0) == places_swapped(); }

static bool pcie_link_check(u32 fpga) {
    constexpr u32 LINK = 0x78, FOUR_LANES_ACTIVE = 0x2041;
    if (pex8624_i2c_read(2, fpga_switch_port(fpga), LINK) >> 16 == FOUR_LANES_ACTIVE) return true;
    puts("PCIe Link Error!");
    return false;
}

static void check_links() {
    for (u32 fpga = 0; fpga < cardinfo_num_banks(); ++fpga) {
        if (pcie_link_check(fpga)) continue;
        kprintf("Link Check Failed for FPGA[%u]....\n", fpga + 1);
        assert_in("int fpga_init()", 0);
    }
}

static void reset_bus(u32 number) {
    constexpr u32 CPLD_PCIE_RESET = 6;
    kprintf("enumerate PCI bus PEX%u\n", number);
    for (int twice = 0; twice < 2; ++twice) {
        cpld_write(CPLD_PCIE_RESET, number);
        sleep_ms(250);
    }
}

static const char* window_target(u32 target) {
    static constexpr struct {
        u32 target;
        const char* name;
    } names[] = {{0, "PCIe1"}, {1, "PCIe2"},  {4, "LBC"},   {11, "interleave"},
                 {12, "SRIO"}, {15, "DDRC1"}, {22, "DDRC2"}};
    for (const auto& row : names)
        if (row.target == target) return row.name;
    return "-";
}

static void dump_local_access_windows() {
    for (u32 reg = 0xC08; reg < 0xC08 + 10 * 0x20; reg += 0x20) {
        const u32 base = ccsr_read(reg), attributes = ccsr_read(reg + 8), target = attributes >> 20 & 0x1F;
        kprintf("%05x: %08x %08x %010qx %x %02x:%-10s %010qx\n", reg, base, attributes, base * PEX_PAGE,
                attributes >> 31, target, window_target(target), window_size(attributes));
    }
}

static void clear_errors() {
    for (const u32 reg : {0x1E00, 0x8E00, 0x8020, 0x9E00, 0x9020}) ccsr_write(reg, 0xFFFFFFFF);
    for (const u32 reg : {0x8E20, 0x9E20}) ccsr_write(reg, 1);
}

static void enumerate_buses() {
    reset_bus(1);
    reset_bus(2);
    mpc86xx_pex_config(pex_get_controller(1));
    puts("PCI bus enumeration completed");
    dump_local_access_windows();
    clear_errors();
}

// ---- The FPGAs that answer

static bool fpga_present(u32 fpga) {
    if (FPGA::check_space(fpga) && FPGA::check_buffer(fpga)) return true;
    static constexpr char STARS[] =
        "****************************************\n"
        "****************************************\n";
    kprintf("%s************ FPGA[%u] Missing! *********\n%s", STARS, fpga, STARS);
    return false;
}

static void print_versions() {
    const auto [date, time] = hw_get_fpga_build_date(0);
    kprintf("FPGA build date: %u-%u-%u build time: %u:%02u:%02u\n", date[0], date[1], date[2], time[0],
            time[1], time[2]);
    kprintf("Spartan Version: %u\n", spartan_read(0) & 0xFFFF);
}

// How many answer.
static u32 bring_up(s32* status) {
    const mpi_flash_guard guard;
    *status = load_video_fpgas();
    kprintf("FPGA Load status = %d\n", *status);
    sleep_ms(250);

    puts("Bringing FPGAs out of Reset");
    spartan_write(80, 15);
    spartan_write(81, 15);
    sleep_ms(250);
    check_links();
    enumerate_buses();
    pci_attach_drivers();

    u32 present = 0;
    for (u32 fpga = 0; fpga < cardinfo_num_banks(); ++fpga) present += fpga_present(fpga);
    return present;
}

s32 fpga_init() {
    kprintf("cpld loc = %p\n", cpld_data_register());
    s32 status;
    if (!bring_up(&status)) __assert_func(__FILE__, __LINE__, "int fpga_init()", "fpga_detection_fail");
    print_versions();
    return status;
}

u32 fpga_ddr3_check() {
    const u32 banks = cardinfo_num_banks();
    for (u32 fpga = 0; fpga < banks; ++fpga) {
        const u64 memories_up = fpga_read({fpga, 6});
        for (u32 memory = 0; memory < 4; ++memory)
            if (!(memories_up >> memory & 1))
                kprintf("FPGA %d DDR3 bank %d failed to initialized...\n", fpga + 1, memory + 1);
    }
    return banks;
}

}  // namespace mv

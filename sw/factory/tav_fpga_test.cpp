// The set-up, and the sequence of all tests.
#include "sw/factory/tav_fpga_test.h"

#include <assert.h>

#include "sw/cardinfo.h"
#include "sw/factory/test_config.h"
#include "sw/fpga_reg_if.h"
#include "sw/menus/menu.h"
#include "sw/sdi/tav_hardware.h"
#include "sw/sdi/tav_xcvr_reconfig.h"
#include "zyk/kprintf.h"

namespace mv {

fpga_test_config test_config;

// ---- The cards

template <class... Id>
static constexpr u32 ids(Id... id) {
    // One bit for each board id: ids(2, 4, 20) is 0x100014. An id must be below 32.
    return ((1u << id) | ...);
}
// A row gives what the boards with these ids have in common. No id stands in two rows, so the
// order of the rows does not matter.
static constexpr struct test_board {
    u32 ids;
    u32 retimer_count;
    bool paired_ports;
    u32 xcvr_init_arg;
    u32 banks = 0;  // 0: as many as the card says
} boards[] = {
    {ids(2, 4, 20), 4, false, 0, 2},
    {ids(5, 6, 7, 16, 19), 16, true, 0},
    {ids(8, 9, 10, 11, 12, 13, 14, 15), 2, true, 18},
    {ids(17, 18), 16, true, 16},
};

// The id is compared with 32 first, as a wider shift is undefined. An id in no row gives null,
// which stops init_fpga_test but makes fpga_test_banks go by the card's own count.
static const test_board* this_board() {
    const u32 id = cardinfo_board_id();
    for (const test_board& board : boards)
        if (id < 32 && board.ids >> id & 1) return &board;
    return nullptr;
}

u32 fpga_test_banks() {
    const test_board* board = this_board();
    // Banks that do not answer are dropped from the top, and bank 0 is kept without being asked.
    // The probe is repeated at each call.
    u32 banks = board && board->banks ? board->banks : cardinfo_num_banks();
    while (banks > 1 && !fpga_has({banks - 1, 0})) --banks;
    return banks;
}

// ---- The set-up

struct port_count {
    u32 reg, shift, mask;
    const char* agreement;  // what the panic says when the FPGAs differ
};
// The shift comes before the mask. The two SDI counts share register 48: 0x00120014 means 18
// transmitters and 20 receivers.
constexpr port_count XGE_PORTS = {46, 0, 0xFFFFFFFF, "_n_xge_xcvr == test"},
                     IC_PORTS = {47, 0, 0xFFFFFFFF, "_n_ic_xcvr == test"},
                     SDIRX_PORTS = {48, 0, 0xFFFF, "_n_sdirx_xcvr == test"},
                     SDITX_PORTS = {48, 16, 0xFFFF, "_n_sditx_xcvr == test"};

static u32 read_count(const port_count& count) {
    const auto in_bank = [&](u32 bank) {
        return u32(fpga_read({bank, count.reg})) >> count.shift & count.mask;
    };
    const u32 ports = in_bank(0);
    if (fpga_test_banks() > 1 && in_bank(1) != ports)
        __assert_func(__FILE__, __LINE__, "init_fpga_test", count.agreement);
    return ports;
}

void init_fpga_test() {
    constexpr u32 CONTROL = 7, FIRST_PATTERN_MODULE = 0x33, PATTERN = 8;
    fpga_test_config& config = test_config;
    hw_init();
    const test_board* board = this_board();
    if (!board) assert(0);
    config.retimer_count = board->retimer_count;
    config.paired_ports = board->paired_ports;
    config.wired_ports = board->paired_ports ? u32(MAX_XGE_PORTS) : 4;
    TavXcvrReconfig_instance().init(board->xcvr_init_arg);
    for (u32 bank = 0; bank < fpga_test_banks(); ++bank) fpga_write({bank, CONTROL}, 0);

    config.xge_ports = read_count(XGE_PORTS);
    // run_pass has arrays of MAX_XGE_PORTS entries for the ports of all banks together, so the sum
    // must fit: 32 wired ports on two FPGAs allow 16 each.
    assert(config.xge_ports <= config.wired_ports / fpga_test_banks());
    kprintf("Testing %lu XGE ports per FPGA.\n", config.xge_ports);
    const u32 _n_ic_xcvr = read_count(IC_PORTS);
    assert(_n_ic_xcvr < 16);
    config.ic_ports = _n_ic_xcvr;
    kprintf("Testing %lu IC ports per FPGA.\n", config.ic_ports);
    config.patgen_base = FIRST_PATTERN_MODULE;
    // The checkers' modules follow the generators': with 16 ports the generators are 0x33 to 0x42
    // and the checkers start at 0x43.
    config.patchk_base = FIRST_PATTERN_MODULE + config.xge_ports;
    config.pattern_select = PATTERN;
    // Needs the port count, the wiring, the module bases and the pattern that are stored above.
    xge_test_start();

    config.sdirx_ports = read_count(SDIRX_PORTS);
    config.sditx_ports = read_count(SDITX_PORTS);
    assert(config.sditx_ports <= MAX_VID_OUTPUTS);
    kprintf("Testing %lu SDI-RX ports per FPGA.\n", config.sdirx_ports);
    kprintf("Testing %lu SDI-TX ports per FPGA.\n", config.sditx_ports);
    kprintf("Initializing SDI Transmitters...");
    sdi_test_start();
    interrupt_test_bind();
    puts("Done");
}

// ---- The sequence

static void wait_for_operator() {
    char line[3];
    // What is typed is not used; the return from the read is the signal to go on.
    menu_read_line(line, sizeof line);
}

static void test_inputs(const char* name, u32 rate) {
    kprintf("Connect %s inputs to rear panel. Press enter when complete\n", name);
    wait_for_operator();
    fpga_test_sdi_inputs(rate, FPGA_TEST_SDI_PORTS);
}

static void show_outputs(const char* lines, u32 video_rate) {
    // Indexed by the SDI_OUT_ frame rates, so the order must be that of the enum.
    static constexpr const char* frame_rates[] = {"60", "59.94", "50"};
    for (const u32 frame_rate : {SDI_OUT_60, SDI_OUT_59_94, SDI_OUT_50}) {
        kprintf("Setting output SDI to %sp%s. Press enter to continue\n", lines, frame_rates[frame_rate]);
        // The output is set before the wait, so it stays up while the operator looks at it.
        fpga_test_set_sdi_output(video_rate, frame_rate, 0);
        wait_for_operator();
    }
}

void fpga_test_automated(u32 rounds, u32 memory_k) {
    puts("\n**************************************");
    puts("* Starting Automated Hardware Tests! *");
    puts("**************************************");
    kprintf("\nSN %s\n", cardinfo_serial_number());
    fpga_test_pcie(rounds);
    fpga_test_xge();
    fpga_test_interlinks(rounds);
    fpga_test_memory(memory_k);
    fpga_test_interrupts();
    if (test_config.sdirx_ports) {
        test_inputs("3G", SDI_IN_3G);
        test_inputs("HD", SDI_IN_HD);
    }
    if (test_config.sditx_ports) {
        show_outputs("1080", SDI_OUT_3G);
        show_outputs("720", SDI_OUT_HD);
    }
    // The tests return nothing, so this line says that they ran, not that they passed.
    puts("All Tests Complete.");
}

}  // namespace mv

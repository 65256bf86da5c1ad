// The video inputs, and the patterns and rasters on the outputs.
#include <iterator>

#include "lib/dp/tav_dp.h"
#include "lib/fpll/tav_fpll_config.h"
#include "lib/util/number.h"
#include "sw/cardinfo.h"
#include "sw/factory/tav_fpga_test.h"
#include "sw/factory/test_config.h"
#include "sw/fpga_reg_if.h"
#include "sw/sdi/tav_hardware.h"
#include "sw/sdi/tav_xcvr_reconfig.h"
#include "sw/standards/raster_std.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

enum : u32 {
    RX_RESET = 23,
    RX_ABOVE_SD = 24,
    RX_RESTART_COUNTS = 25,
    TX_RESET = 26,
    TX_FORMAT = 27,
    TX_RASTER = 30,
    TX_TIMING = 31,
    RX_RATES = 32,
    FIRST_RX_STATUS = 49,
};

static void refuse() { puts("Invalid parameters"); }

// A reset register has a bit for each port, then a second one for each, which is released later.
static u64 reset_bit(u32 port) { return u64(1) << port; }

// ---- Inputs

constexpr u32 ALL_INPUTS = 0xFFFFFFFF, MAX_PORTS = 20;

// Ends one period of counting errors and begins the next.
static void restart_error_counts() {
    for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank)
        for (const u32 inputs : {ALL_INPUTS, 0u}) fpga_write({bank, RX_RESTART_COUNTS}, inputs);
}

static void set_input_rate(u32 rate, u32 ports) {
    static constexpr u8 codes[] = {0, 1, 3, 5, 7};
    u64 all_codes = 0;
    // Three bits for each port: rate 2 on two ports gives 3 | 3 << 3 = 27. The 20 ports allowed
    // take 60 of the 64 bits. A rate beyond the table leaves every code 0.
    for (u32 port = 0; port < ports && rate < std::size(codes); ++port)
        all_codes |= u64(codes[rate]) << 3 * port;
    for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank) {
        fpga_write({bank, RX_ABOVE_SD}, rate != SDI_IN_SD ? ALL_INPUTS : 0);
        fpga_write({bank, RX_RATES}, all_codes);
    }
    // Inputs are numbered through all banks. With no ports the loop does not run, so nothing is
    // divided by 0.
    for (u32 input = 0; input < cardinfo_num_banks() * ports; ++input) {
        const hw_reg reset = {input / ports, RX_RESET};
        const u32 port = input % ports;
        TavXcvrReconfig_instance().reconfigureStandard(input, rate);
        // Both resets of the port go up after its new rate is set, and come down one by one. With
        // 18 ports, port 2 has bits 2 and 20. Each write sets the whole register, so the other
        // ports' bits are written as 0.
        fpga_write(reset, reset_bit(port) | reset_bit(ports + port));
        sleep_us(20);
        fpga_write(reset, reset_bit(ports + port));
        sleep_us(20);
        fpga_write(reset, 0);
    }
}

static u32 connectors_per_bank() {
    // On these boards 16 inputs of each bank are reported, although the test may set up more.
    const u32 id = cardinfo_board_id();
    return id == 10 || id == 11 || id == 14 || id == 15 ? FPGA_TEST_SDI_PORTS - 2 : MAX_PORTS;
}

static void report_inputs(u32 ports) {
    constexpr u64 CDR_LOCKED = u64(1) << 32, TRS_MISSING = u64(1) << 33;
    u64 results[MAX_BANKS * MAX_PORTS];
    u32 count = 0;
    for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank)
        for (u32 port = 0; port < min(ports, connectors_per_bank()); ++port)
            results[count++] = fpga_read({bank, FIRST_RX_STATUS + port});
    puts("\n\t Input | CDR Clock | TRS | TRS Errors | CRC Errors | RESULT");
    for (u32 i = 0; i < count; ++i) {
        // TRS errors are in bits 0 to 15 and CRC errors in bits 16 to 31. A pass needs the lock
        // bit and nothing else: 0x100030000 is locked but has 3 CRC errors, so it fails.
        const u64 r = results[i];
        kprintf("\t %5d | %9s | %3s | %10d | %10d | %s\n", i + 1, r & CDR_LOCKED ? "Y" : "N",
                r & TRS_MISSING ? "N" : "Y", u32(r) & 0xFFFF, u32(r) >> 16,
                r == CDR_LOCKED ? "Pass" : "FAIL!");
    }
}

void fpga_test_sdi_inputs(u32 rate, u32 ports_per_bank) {
    constexpr u32 SETTLE_US = 256;
    if (ports_per_bank > MAX_PORTS) return refuse();
    // Before init_fpga_test has run the stored count is 0, and the caller's number stands in for
    // it.
    const u32 present = test_config.sdirx_ports ? test_config.sdirx_ports : ports_per_bank;
    const u32 ports = min(ports_per_bank, present);
    sleep_us(SETTLE_US);
    restart_error_counts();
    sleep_us(SETTLE_US);
    set_input_rate(rate, ports);
    sleep_us(SETTLE_US);
    // Drops the errors that the change of rate caused, so that the two minutes begin with new
    // counts.
    restart_error_counts();
    puts("Running test (2 min)...");
    sleep_s(120);
    restart_error_counts();
    report_inputs(ports);
    if (present > ports) kprintf("Not tested: inputs %u to %u of each FPGA\n", ports + 1, present);
}

// ---- Outputs

enum : u32 { CLOCK_DIV_1_001, CLOCK_WHOLE };

void sdi_test_start() {
    const u32 ports = test_config.sditx_ports;
    hw_set_output_clock_mode(CLOCK_DIV_1_001);
    for (u32 output = 0; output < fpga_test_banks() * ports; ++output) {
        const hw_reg reset = {output / ports, TX_RESET};
        const u32 port = output % ports;
        fpga_write(reset, reset_bit(port) | reset_bit(ports + port));
        fpga_write(reset, reset_bit(ports + port));
        // The channel is reset while the port's second reset is still held; that one is released a
        // millisecond later.
        TavXcvrReconfig_instance().resetChannel(output);
        sleep_ms(1);
        fpga_write(reset, 0);
    }
    dp_init(RASTER_1080P60);
    // fpga_test_setup_raster programs these PLLs again without calling init, so it relies on this
    // loop.
    for (u32 bank = 0; bank < fpga_test_banks(); ++bank) {
        TAVFPLLConfig& pll = *fpll_config_for(bank, 0);
        pll.init(bank, 0);
        pll.programFPLLParameters(RASTER_1080P60, 60, 1);
    }
}

void fpga_test_set_sdi_output(u32 video_rate, u32 frame_rate, u32 pattern) {
    static constexpr u32 timing_words[][3] = {
        // 60 Hz, 59.94 Hz, 50 Hz
        {0x01004B84, 0x01004A84, 0x01004984},
        {0x0180CB89, 0x0180CA89, 0x0180C989},
        {0x0180C7C0, 0x0180C6C0, 0x0180C5C0},
        {0x0180CBCE, 0x0180CACE, 0x0180C9CE},
    };
    constexpr u64 TIMING_UPPER_WORD = u64(0xA) << 32;
    if (video_rate >= std::size(timing_words)) return refuse();
    // A frame rate beyond the table's three columns is taken as 50 Hz, whereas an unknown video
    // rate is refused.
    frame_rate = min<u32>(frame_rate, SDI_OUT_50);
    hw_set_output_clock_mode(frame_rate == SDI_OUT_59_94 ? CLOCK_DIV_1_001 : CLOCK_WHOLE);
    for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank) {
        // Bits 0 and 1 hold the video rate, bit 2 is set for 50 Hz, and the pattern starts at bit
        // 3: 3G at 50 Hz with pattern 1 gives 1 + 4 + 8 = 13. 59.94 Hz looks like 60 Hz here; the
        // clock mode and the timing word tell them apart.
        fpga_write({bank, TX_FORMAT}, video_rate | u32(frame_rate == SDI_OUT_50) << 2 | pattern << 3);
        fpga_write({bank, TX_TIMING}, TIMING_UPPER_WORD | timing_words[video_rate][frame_rate]);
    }
}

void fpga_test_setup_raster(u32 bank, u32 index) {
    constexpr u32 RASTER_2160P60 = 52, RATE_60 = 0, RATE_30 = 5;
    static constexpr struct {
        u32 raster, rate;
    } choices[] = {{RASTER_2160P60, RATE_60}, {RASTER_2160P60, RATE_30}, {RASTER_1080P60, RATE_60}};
    if (index >= std::size(choices) || bank >= fpga_test_banks()) return refuse();
    const auto [raster, rate] = choices[index];
    fpll_config_for(bank, 0)->programFPLLParameters(raster, frame_rate_value(rate), 100);
    sleep_ms(12);

    const RasterStd& r = raster_std_entry(raster);
    // Four samples make one clock, and the register takes the count less one: 2200 samples give
    // 549.
    const auto clock = [](u32 samples) { return u16(samples / 4 - 1); };
    // clang-format off
    const u16 fields[] = {
        r.tlpf[0], r.tlpf[0], r.alpf[0], r.vsync_start[0], r.vsync_stop[0], clock(r.vsync_h_pos[0]),
        clock(r.tspl), clock(r.tspl), clock(r.aspl), clock(r.hsync_start), clock(r.hsync_stop), clock(r.tspl),
        u16(r.aspl / 32 - 1),
    };
    // clang-format on
    for (const u64 select : {0, 1}) {
        // Bit 63 is the select, bits 59 to 62 are the field's number, and the value is at the
        // bottom. The place in the array is the field's number, so the order must stay. More than
        // 16 fields would run into the select bit.
        for (u64 field = 0; field < std::size(fields); ++field)
            fpga_write({bank, TX_RASTER}, select << 63 | field << 59 | fields[field]);
        sleep_ms(2);
    }
}

}  // namespace mv

#include "lib/dp/tav_dp.h"

#include <assert.h>

#include "bsp/board_support.h"
#include "bsp/serial/held_prints.h"
#include "lib/dp/gprobe_i2c.h"
#include "lib/dp/gprobe_serial.h"
#include "lib/output/output_timing.h"
#include "mpi/flash_lock.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/sdi/spartan_words.h"
#include "sw/sdi/visout_hardware.h"
#include "sw/standards/raster_std.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/timebase.h"

namespace mv {

TAVDP& TAVDP::getInstance(u32 output) {
    static TAVDP outputs[NUM_DP_OUT] = {TAVDP(0), TAVDP(1), TAVDP(2), TAVDP(3)};
    assert(output < NUM_DP_OUT);
    return outputs[output];
}

// ---- The hardware

constexpr u32 TRANSMITTER = 0x30;  // the sub-module of a bank's first output
constexpr u32 READ_PORT = 0x200;   // in the output's registers

void TAVDP::reg_write(u32 reg, u32 value) {
    if (_output >= cardinfo_num_video_outputs()) return;
    hw_indirect_write(hw_out_to_bank(_output), TRANSMITTER + hw_out_idx_from_out(_output), reg, value);
}
u32 TAVDP::reg_read(u32 reg) {
    if (_output >= cardinfo_num_video_outputs()) return 0;
    return hw_indirect_read(hw_out_to_bank(_output), TRANSMITTER + hw_out_idx_from_out(_output), reg);
}

static kmutex_t* aux_mutex() {  // for the converters' resets too
    static ready_mutex mutex;
    return &mutex;
}
void TAVDP::lock() { mutex_lock(aux_mutex()); }
void TAVDP::unlock() { mutex_unlock(aux_mutex()); }

void TAVDP::reset_hw() {
    const mutex_guard guard(aux_mutex());
    hw_dp_reset_one(_output);
    converter_restarts();
}

// A sleep lasts until the next tick. With that for each poll, a silent sink would hold the AUX mutex for a
// second.
void TAVDP::delay_us(u32 us) {
    constexpr u32 SHORTEST_SLEEP_US = 100;
    us < SHORTEST_SLEEP_US ? mv::delay_us(us) : sleep_us(us);
}

void TAVDP::ReadPort::write64(u32 reg, u32 hi, u32 lo) {
    fpga_write(hw_out_reg(output, READ_PORT | reg), u64(hi) << 32 | lo);
}
u64 TAVDP::ReadPort::read64(u32 reg) { return fpga_read(hw_out_reg(output, READ_PORT | reg)); }

TAVDP::Converter::Converter(TAVDP& of) : MegaChipConverter(SpartanGProbeSerial::getInstance()), dp(of) {}
bool TAVDP::Converter::acquire_gprobe() { return _gprobe.acquire(dp._output); }
void TAVDP::Converter::release_gprobe() { _gprobe.release(dp._output); }
void TAVDP::Converter::sleep_ms(u32 ms) { mv::sleep_ms(ms); }

// ---- The picture

void TAVDP::set_raster(u32 raster) {
    const RasterStd& r = raster_std_entry(raster);
    const output_timing t(raster);
    set_msa_htotal(t.tspl);
    set_msa_vtotal(t.tlpf);
    set_msa_hsync_polarity(!r.hsync_polarity);  // 0: a positive pulse
    set_msa_hsync_width(r.hsync_stop - r.hsync_start);
    set_msa_hstart(t.h_act_start + 1);
    set_msa_vstart(t.v_act_start[0] - 1);
    set_msa_vsync_polarity(!r.vsync_polarity);
    set_msa_vsync_width(r.vsync_stop[0] - r.vsync_start[0]);
    set_msa_hwidth(r.aspl);
    set_msa_vheight(r.alpf[0] + r.alpf[1]);
    set_colorimetry();

    constexpr u32 BURST_UNIT = 128;
    puts("DPReadPort : Setting Raster");
    _read_port.set_burst_unit(BURST_UNIT);
    dp_rport_config(RPORT_TOTAL_LINES, t.tlpf);
    dp_rport_config(RPORT_V_ACT_START, t.v_act_start[0], t.v_act_start[1]);
    dp_rport_config(RPORT_V_ACT_STOP, t.v_act_stop[0], t.v_act_stop[1]);
    dp_rport_config(RPORT_H_TOTAL, t.tspl / 2 - 1);
    dp_rport_config(RPORT_H_ACT_START, (t.h_act_start + 1) / 2 - 1);
    dp_rport_config(RPORT_H_ACT_STOP, (t.h_act_stop + 1) / 2 - 1);
    dp_rport_config(RPORT_LINE_LENGTH, r.aspl);
}

// The encoding is always RGB, which has no colorimetry to choose.
void TAVDP::set_colorimetry() {
    constexpr u32 EIGHT_BITS = 1, RGB = 0;
    set_msa_color(EIGHT_BITS, RGB, 0, 0, _converter.is_mc290());
    _read_port.set_reg33(RGB);
}

void TAVDP::disable_video(bool disabled) {
    set_video_idle(_video_disabled = disabled);
    update_output_mode();
}

void TAVDP::update_output_mode() const {
    constexpr u32 FIRST = 2;
    if (_output >= FIRST) visout::hw_set_output_mode(_output, _video_disabled);
}

// ---- HDR

static HdrMetadata::colour colour_of(u32 attribute) {
    static constexpr HdrMetadata::colour colours[] = {HdrMetadata::RED, HdrMetadata::GREEN, HdrMetadata::BLUE,
                                                      HdrMetadata::WHITE};
    return colours[attribute - HDR_RED];
}

static void check_hdr_attribute(u32 attribute, u32 last) {
    if (attribute > last) puts("ERROR: Invalid DP HDR Metadata attribute provided!");
    assert(attribute <= last);
}

void TAVDP::dp_hdr_metadata_config(u32 attribute, u32 first, u32 second) {
    check_hdr_attribute(attribute, HDR_COLOUR_SPACE);
    begin_change();
    // clang-format off
    switch (attribute) {
        case HDR_ENABLE:        _hdr.set_enable(first); set_colorimetry(); break;
        case HDR_EOTF:          _hdr.set_eotf(first); break;
        case HDR_DESCRIPTOR_ID: _hdr.set_descriptor_id(first); break;
        case HDR_MAX_LUMINANCE: _hdr.set_max_luminance(first); break;
        case HDR_MIN_LUMINANCE: _hdr.set_min_luminance(first); break;
        case HDR_LIGHT_LEVELS:  _hdr.set_light_levels(first, second); break;
        case HDR_GAMUT:         _hdr.set_gamut_mode(first); break;
        case HDR_COLOUR_SPACE:  _colour_space = first; set_colorimetry(); break;
        default:                _hdr.set_custom_primary(colour_of(attribute), first, second);
    }
    // clang-format on
    end_change();
}

void TAVDP::get_dp_hdr_metadata_config(u32 attribute, u32* first, u32* second) const {
    check_hdr_attribute(attribute, HDR_GAMUT);
    const auto give = [&](HdrMetadata::pair p) {
        *first = p.first;
        *second = p.second;
    };
    *second = 0;
    // clang-format off
    switch (attribute) {
        case HDR_ENABLE:        *first = _hdr.enabled(); break;
        case HDR_EOTF:          *first = _hdr.eotf(); break;
        case HDR_DESCRIPTOR_ID: *first = _hdr.descriptor_id(); break;
        case HDR_MAX_LUMINANCE: *first = _hdr.max_luminance(); break;
        case HDR_MIN_LUMINANCE: *first = _hdr.min_luminance(); break;
        case HDR_LIGHT_LEVELS:  give(_hdr.light_levels()); break;
        case HDR_GAMUT:         *first = _hdr.gamut_mode(); break;
        default:                give(_hdr.custom_primary(colour_of(attribute)));
    }
    // clang-format on
}

void TAVDP::author_hdr_metadata() {
    update_hdr_infoframe();
    _hdr.set_gamut_mode(_hdr.gamut_mode());  // its colours, even if it was never chosen
    dp_hdr_metadata_config(HDR_ENABLE, 1);
}

// ---- The link

// A failed training resets the converter, so one is left alone while it is upgraded and while its flash is
// erased.
link_status_t TAVDP::tend_link(link_status_t (AlteraDPTx::*step)()) {
    static constexpr const char* reports[] = {"", "Link Training [%u] successful\n",
                                              "Link Training [%u] failed\n", "UnPlug event detected! [%u]\n",
                                              "HPD Interrupt detected! [%u]\n"};
    const mutex_guard guard(&_link_mutex);
    if (_upgrading || _converter.get_isp_mode() || !converter_runs()) return LINK_QUIET;
    const link_status_t status = (this->*step)();
    if (status == LINK_TRAINED && _converter.type() == MegaChipConverter::TYPE_UNKNOWN) {
        begin_change();
        identify_converter();  // it was silent before
        end_change();
    }
    if (status == LINK_TRAINED && _video_disabled) set_video_idle(true);
    if (status != LINK_QUIET) kprintf(runtime_format{reports[status]}, _output);
    return status;
}

link_status_t TAVDP::train_link() {
    wait_until_booted();
    return tend_link(&AlteraDPTx::retrain);
}

u32 TAVDP::hot_plug_thread(void*) {
    for (;; sleep_ms(100))
        for (u32 output = 0; output < cardinfo_num_video_outputs(); ++output)
            getInstance(output).tend_link(&AlteraDPTx::poll);
}

void TAVDP::show_link_info() {
    wait_until_booted();
    const held_prints page;  // the other outputs' links are tended meanwhile
    const mutex_guard guard(&_link_mutex);
    dump_registers();
    dump_receiver_capabilities();
}

// ---- The converter

void TAVDP::converter_restarts() {
    constexpr u32 BOOT_MS = 700;
    _boots_until_ms = uptime_ms() + BOOT_MS;
    _restarted = true;
}

void TAVDP::wait_until_booted() const {
    for (u64 now; (now = uptime_ms()) < _boots_until_ms;) sleep_ms(_boots_until_ms - now);
}

// Nobody speaks to a converter that boots. Then it is identified anew, before its next training.
bool TAVDP::converter_runs() {
    if (!_restarted) return true;
    if (uptime_ms() < _boots_until_ms) return false;
    _restarted = false;
    identify_converter();
    return true;
}

void TAVDP::identify_converter() {
    _converter.detect_device();
    set_colorimetry();
}

void TAVDP::set_upgrading(bool upgrading) {
    const mutex_guard guard(&_link_mutex);
    _upgrading = upgrading;
}

MegaChipConverter::upgrade_result TAVDP::upgrade_converter(u32 type) {
    mpi_flash_big_lock();
    upgrade_in_progress = true;
    set_upgrading(true);
    const auto result = _converter.upgrade(type);
    set_upgrading(false);
    mpi_flash_big_unlock_delayed();
    upgrade_in_progress = false;
    return result;
}

void TAVDP::reset_converter() {
    const mutex_guard guard(&_link_mutex);
    if (!_upgrading) reset_hw();
}

void TAVDP::show_device_info() {
    wait_until_booted();
    const mutex_guard guard(&_link_mutex);
    _converter.detect_device();
    _converter.print_device_info();
}

void TAVDP::select_uart() {
    if (_converter.acquire_gprobe()) _converter.release_gprobe();
}

// ---- The start

void dp_init(u32 raster) {
    constexpr u32 BAUD_DIVISOR = 11, I2C_BUS = 1;
    static GProbeI2C i2c;
    static kthread_t thread;
    static bool started = false;
    if (!started) {
        SpartanGProbeSerial::getInstance().init(NUM_DP_OUT, BAUD_DIVISOR, 0, 1, 0, 0, 0, 0);
        i2c.init(I2C_BUS, NUM_DP_OUT);
    }
    {
        const mutex_guard guard(aux_mutex());
        hw_dp_reset_all();
    }
    for (u32 output = 0; output < cardinfo_num_video_outputs(); ++output) {
        TAVDP& dp = TAVDP::getInstance(output);
        dp.converter_restarts();
        dp.begin_change();
        dp.set_raster(raster);
        dp.end_change();
    }
    if (!started) kthread_create(&thread, "dptx_hpd", 26, TAVDP::hot_plug_thread, nullptr);
    started = true;
}

}  // namespace mv

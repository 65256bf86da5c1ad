#include "sw/sdi/tav_xcvr_reconfig.h"

#include <assert.h>

#include "sw/fpga_reg_if.h"
#include "sw/sdi/data_ports.h"
#include "sw/sdi/input_hardware.h"
#include "sw/sdi/interlinks.h"
#include "sw/sdi/spartan_words.h"
#include "sw/sdi/tav_hardware.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

TavXcvrReconfig& TavXcvrReconfig_instance() {
    static TavXcvrReconfig object;
    return object;
}

void TavXcvrReconfig::init(u32 max_sdi_rx) {
    const mutex_guard guard(&_mutex);
    _map.init(max_sdi_rx);
    if (!select(map::SDI_RX, 0)) return;
    const u32 eq = getRxEqCtrl(_at.lch), dc_gain = getRxDcGain(_at.lch);
    kprintf("PMA Rx EQ settings SDI 1 [%lu,%lu]\n", eq, dc_gain);
}

// ---- The selection

bool TavXcvrReconfig::select(map::kind_t kind, u32 port) {
    const u32 per_bank = _map.per_bank(kind);
    if (!per_bank) return false;
    _sel_kind = kind;
    _sel_bank = port / per_bank;
    _at = _map.at(kind, port % per_bank);
    return _at.lch != map::place::NOWHERE;
}
u32 TavXcvrReconfig::port_of(u32 channel) const {  // in its bank
    for (u32 port = 0; port < _map.per_bank(_sel_kind); ++port)
        if (_map.at(_sel_kind, port) == map::place{_at.gxb, channel}) return port;
    kprintf("%s:ERROR:Failed to map channel to port idx! (%lu %lu)\n", __FILE__, _at.gxb, channel);
    return 0;
}

void TavXcvrReconfig::write(u32 reg, u32 value) { hw_indirect_write(_sel_bank, _at.gxb, reg, value); }
u32 TavXcvrReconfig::read(u32 reg) { return hw_indirect_read(_sel_bank, _at.gxb, reg); }

// ---- Equalizers

void TavXcvrReconfig::setRxEq(map::kind_t kind, u32 port, u32 eq, u32 dc_gain) {
    const mutex_guard guard(&_mutex);
    if (!select(kind, port)) return;
    assert(_sel_bank < MAX_FPGAS);
    const auto [gxb, lch] = _at;
    setRxEqCtrl(lch, eq);
    setRxDcGain(lch, dc_gain);
    if (getRxEqCtrl(lch) != eq)
        kprintf("PMA Rx EQ setting failed! [%lu,%lu,%lu,%lu,%lu]\n", port, _sel_bank, gxb, lch, eq);
    if (getRxDcGain(lch) != dc_gain)
        kprintf("PMA Rx EQ DC gain setting failed! [%lu,%lu,%lu,%lu,%lu]\n", port, _sel_bank, gxb, lch,
                dc_gain);
}

// ---- Eyes

void TavXcvrReconfig::checkEye(map::kind_t kind, u32 port, u32 dwell_ms, u32 h_step, u32 v_step,
                               u32 rate_mbps) {
    const mutex_guard guard(&_mutex);
    if (!select(kind, port)) return;
    assert(_sel_bank < MAX_FPGAS);
    _dwell_ms = dwell_ms;
    eyeScan(_at.lch, h_step, v_step, rate_mbps);
}
void TavXcvrReconfig::iconCheckEye(u32 port, u32 dwell_ms, u32 h_step, u32 v_step) {
    checkEye(map::ICON, port, dwell_ms, h_step, v_step, 5940);
}
void TavXcvrReconfig::sdiCheckEye(u32 port, u32 dwell_ms, u32 h_step, u32 v_step) {
    checkEye(map::SDI_RX, port, dwell_ms, h_step, v_step, 2970);
}
void TavXcvrReconfig::CheckEye(u32 port, u32 dwell_ms, u32 h_step, u32 v_step) {
    checkEye(map::XGE, port, dwell_ms, h_step, v_step, 10000);
}

static s32 check_interlink(u32 bank, u32 link, u32 dwell_ms) {
    hw_interlink_rx_reset();
    sleep_us(8);
    hw_interlink_reset_pulse(bank);
    sleep_ms(dwell_ms);
    return hw_xcvr_query(bank, link) ? -1 : 0;
}
static s32 check_data_port(u32 port, u32 dwell_ms) {
    hw_xge_mgt_rxreset(port);
    hw_clear_rx_link_errors(port);
    sleep_ms(dwell_ms);
    return hw_is_xge_link_up(port) ? s32(hw_get_rx_link_errors(port)) : -1;
}
static s32 check_input(u32 input, u32 dwell_ms) {
    hw_reset_input_xcvr(input);
    sleep_us(8);
    hw_pulse_input_reg1(input);
    sleep_ms(dwell_ms);
    return hw_null_query() ? s32(hw_get_input_reg5(input)) : -1;
}

s32 TavXcvrReconfig::channelPortCheck(u32 channel) {
    const u32 port = port_of(channel), first = _sel_bank * _map.per_bank(_sel_kind);
    switch (_sel_kind) {
        case map::ICON:
            return check_interlink(_sel_bank, port, _dwell_ms);
        case map::XGE:
            return check_data_port(first + port, _dwell_ms);
        default:
            return check_input(first + port, _dwell_ms);
    }
}

// ---- Rates

void TavXcvrReconfig::reconfigureStandard(u32 input, u32 rate_class) {
    static constexpr struct {
        u16 offset, values[5];  // by rate class
    } rows[] = {
        {0x0C, {0x5A00, 0x3F00, 0x5A00, 0x5400, 0xB000}}, {0x16, {0x0496, 0x0296, 0x0496, 0x0496, 0x0696}},
        {0x1B, {0x8183, 0x8183, 0x8183, 0x8183, 0x8181}}, {0x1D, {0x116F, 0x116F, 0x116F, 0x1177, 0x1377}},
        {0x30, {0x0800, 0x0800, 0x0800, 0x0800, 0x1800}},
    };
    constexpr u32 DIRECT = 4;  // one word at a time
    const mutex_guard guard(&_mutex);
    if (rate_class > 4 || !select(map::SDI_RX, input)) return;
    for (const auto& row : rows)
        if (tryWrite(STREAMER, _at.lch, row.offset, row.values[rate_class], DIRECT))
            kprintf("Critical ERROR: Reconfiguration [%lu][%lu][%lu] FAILED!!!\n", _sel_bank,
                    port_of(_at.lch), _at.lch);
}

void TavXcvrReconfig::resetChannel(u32 output) {
    const mutex_guard guard(&_mutex);
    if (!select(map::SDI_TX, output)) return;
    if (tryWrite(PLL, _at.lch + 1, 0, 1, 0)) puts("Critical ERROR: Reconfiguration FAILED!!!");
}

}  // namespace mv

// The handlers of data ports, IP inputs and outputs.
#include <cstring>
#include <iterator>

#include "lib/dp/tav_dp.h"
#include "lib/input/input_ip.h"
#include "lib/output/display_output.h"
#include "lib/output/ip/tav_udpip_encap.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "mpeg2/mpeg2_composer.h"
#include "net/netutil.h"
#include "snmp/debug_prints.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/links/tav_sfp_hardware.h"
#include "sw/sdi/data_ports.h"
#include "sw/sdi/encoders.h"
#include "sw/sdi/fpga/fpga_capabilities.h"
#include "sw/sdi/input_hardware.h"
#include "sw/standards/raster_std.h"

namespace mv::snmp_facade {

u32 snmp_debug_prints_show() {
    puts(snmp_debug_prints ? "SNMP Debug Prints - Enabled" : "SNMP Debug Prints - Disabled");
    return snmp_debug_prints;
}

bool fpgas_are_running() { return hw_fpga_num_inputs() != 0; }

// ---- Conversions

ParsedIPAddress parseIPAddress(const char* text, const char* complaint) {
    ParsedIPAddress parsed = {};
    parsed.valid = std::strlen(text) < sizeof "255.255.255.255" && inet_aton(text, &parsed.address);
    if (!parsed.valid && snmp_debug_prints) puts(complaint);
    return parsed;
}

// The last entry also stands for all larger values.
static u32 code_of(u32 value, std::initializer_list<u8> codes) {
    return codes.begin()[min<u32>(value, u32(codes.size()) - 1)];
}

u32 sfpMediaCode(u32 port) {
    const u32 media = sfp_module_media(port);
    return media <= QSFP_COPPER ? code_of(media, {0, 1, 2, 1, 2, 1, 2}) : media;
}
u32 outputResolutionCode(u32 value) {
    return code_of(value, {5,  16, 8,  7,  12, 0,  4, 10, 33, 22, 18, 19,
                           26, 1,  20, 40, 41, 30, 2, 21, 61, 32, 52, RASTERS});
}
u32 outputStandardCode(u32 value) { return code_of(value, {5, 16, 8, RASTERS}); }
u32 outputRefreshRateCode(u32 value) {
    if (value > 2 && snmp_debug_prints) puts("Invalid Output Refresh Rate!");
    return code_of(value, {1, 2, 0, 1});
}

// ---- Data ports

static u32 port_of(u32 card, u32 sub) { return 2 * card + (sub != 0); }
static bool has_port(u32 card, u32 sub) { return port_of(card, sub) < cardinfo_num_data_ports(); }

template <class Value>
static void dataPortPropertySet(u32 card, u32 sub, Value value, void (*setter)(u32 port, Value),
                                const char* name) {
    if (print_call(name, card, sub, value) && has_port(card, sub)) setter(port_of(card, sub), value);
}
template <class Result>
static u32 dataPortPropertyGet(u32 card, u32 sub, Result (*getter)(u32 port)) {
    return has_port(card, sub) ? u32(getter(port_of(card, sub))) : 0;
}

static void applyDataIPAddress(u32 port, const char* text) {
    const auto [address, valid] = parseIPAddress(text);
    if (!valid || !fpgas_are_running()) return;
    for (u32 channel = 0; channel < UDPIP_ENCAP_MAX_CHANNELS; ++channel)
        TAVUDPIPEncap::get(port)->setSourceIP(channel, address);
    hw_set_xge_host_ip_addr(address, port);
}

void setDataIPAddress(u32 card, u32 sub, const char* text) {
    dataPortPropertySet(card, sub, text, applyDataIPAddress, __func__);
}
void setClearEthernetStats(u32 card, u32 sub, s32 value) {
    dataPortPropertySet<s32>(
        card, sub, value, [](u32 port, s32) { hw_clear_rx_link_errors(port); }, __func__);
}
u32 getDataPortSfpType(u32 card, u32 sub) { return dataPortPropertyGet(card, sub, sfp_module_media); }
u32 getDataPortSfpMedia(u32 card, u32 sub) { return dataPortPropertyGet(card, sub, sfpMediaCode); }
u32 getDataPortLinkUp(u32 card, u32 sub) { return dataPortPropertyGet(card, sub, hw_is_xge_link_up); }
u32 getDataPortRxRate(u32 card, u32 sub) { return dataPortPropertyGet(card, sub, hw_get_xge_total_rx_rate); }
u32 getDataPortTxRate(u32 card, u32 sub) { return dataPortPropertyGet(card, sub, hw_get_xge_total_tx_rate); }
u32 getDataPortRxErrors(u32 card, u32 sub) { return dataPortPropertyGet(card, sub, hw_get_rx_link_errors); }
void getDataPortSpeed(u32 card, u32 sub, char* text, u32 size) {
    std::memset(text, 0, size);
    if (has_port(card, sub)) strrcpy(text, "10G", size);
}
void setSfpPollFlag(s32 value) { sfp_set_interface_mode(u32(value)); }

// ---- IP inputs

static bool has_input(u32 input) { return input < hw_fpga_num_inputs(); }
static bool has_ip_input(u32 input) { return has_input(input) && cardinfo_num_data_ports(); }

void setInputPortSelect(u32 input, s32 value, void (*setter)(u32, u32)) {
    if (has_ip_input(input) && print_call(__func__, input, value)) setter(input, u32(value));
}
void setInputPortEnable(u32 input, s32 value) {
    if (has_ip_input(input) && print_call(__func__, input, value)) input_ip_stream_set_enable(input, value);
}
void setClearRTPErrorCount(u32 input, s32 value) {
    if (has_ip_input(input) && print_call(__func__, input, value)) hw_pulse_input_reg1(input);
}
void setInputUDPPort(u32 input, u32 sub, s32 port) {
    if (has_input(input) && print_call(__func__, input, sub, port))
        input_ip_stream_set_udp_port(input, sub, port);
}
void setAncIPPortNumber(u32 input, u32 sub, s32 port) {
    if (has_input(input) && print_call(__func__, input, sub, port))
        input_ip_stream_set_anc_udp_port(input, sub, port);
}

template <class Setter>
static void set_address(u32 input, u32 sub, const char* text, Setter setter,
                        const char* name = __builtin_FUNCTION()) {
    if (has_input(input) && print_call(name, input, sub, text))
        applyParsedIPAddress(input, sub, text, setter);
}
void setInputIPAddress(u32 input, u32 sub, const char* text) {
    set_address(input, sub, text, input_ip_stream_set_addr);
}
void setAncIPAddress(u32 input, u32 sub, const char* text) {
    set_address(input, sub, text, input_ip_stream_set_anc_addr);
}
void setAudioIPAddress(u32 input, u32 sub, u32 group, const char* text) {
    set_address(input, sub, text,
                [=](u32, u32, u32 to) { input_ip_stream_set_audio_addr(input, group, sub, to); });
}
void setAudioIPPortNumber(u32 input, u32 a, u32 b, u32 c, audio_flow_setter_t setter) {
    if (has_input(input) && print_call(__func__, input, a, b, c)) setter(input, a, b, c);
}
void setAudioPIDSelect(u32 input, u32 a, u32 b, u32 c, audio_flow_setter_t setter) {
    if (has_input(input) && print_call(__func__, input, a, b, c)) setter(input, a, b, c);
}

template <class Result>
static u32 on_port_in_use(u32 input, Result (*getter)(u32 input, u32 port)) {
    return has_input(input) ? u32(getter(input, input_ip_stream_get_port_select(input))) : 0;
}
u32 getRTPErrorCount(u32 input) { return on_port_in_use(input, hw_get_rtp_error_cnt); }
u32 getStreamRxRate(u32 input) { return on_port_in_use(input, input_ip_mgr_get_xge_strm_rx_rate); }
u32 getVideoStreamRxRate(u32 input) { return on_port_in_use(input, input_ip_mgr_get_xge_vid_strm_rx_rate); }
u32 getAncStreamRxRate(u32 input) { return on_port_in_use(input, input_ip_mgr_get_xge_anc_strm_rx_rate); }
u32 getAudioStreamRxRate(u32 input, u32 group) {
    if (!has_ip_input(input) || group >= MAX_AUD_GRP_PER_INPUT) return 0;
    return u32(input_ip_mgr_get_xge_aud_strm_rx_rate(input, group, input_ip_stream_get_port_select(input)));
}
u32 getInputPortEnable(u32 input) { return has_input(input) && input_ip_stream_get_enable(input); }
u32 getInputPortSelect(u32 input, u32 (*getter)(u32)) { return has_input(input) ? getter(input) : 0; }
u32 getInputStatusReg5(u32 input) { return has_input(input) ? hw_get_input_reg5(input) : 0; }
u32 getInputUDPPort(u32 input, u32 sub) {
    return has_input(input) ? input_ip_stream_get_udp_port(input, sub) : 0;
}

void getInputIPAddress(u32 input, u32 sub, char* text, u32 size) {
    std::memset(text, 0, size);
    if (!has_input(input)) return;
    const u32 a = input_ip_stream_get_addr(input, sub);
    ksnprintf(text, size, "%u.%u.%u.%u\n", a >> 24, a >> 16 & 0xFF, a >> 8 & 0xFF, a & 0xFF);
}

// ---- Outputs

static bool has_output(u32 output) { return output < hw_fpga_num_outputs(); }
static bool outputPropertySet(u32 output, s32 value, const char* name = __builtin_FUNCTION()) {
    return has_output(output) && print_call(name, output, value);
}

static s32 layouts[MAX_VID_OUTPUTS];
u32 getLayout(u32 output) { return has_output(output) ? u32(layouts[output]) : 0; }
void setLayout(u32 output, s32 value) {
    if (outputPropertySet(output, value)) layouts[output] = value;
}

void setOutputRotation(u32 output, s32 value) {
    if (outputPropertySet(output, value))
        display_output_set_rotation(output, 90 * code_of(u32(value), {0, 1, 3}));
}
void setOutputSelect(u32 output, s32 value) { outputPropertySet(output, value); }
void setOutputAudioEnable(u32 output, s32 value) { outputPropertySet(output, value); }

static void applyOutputResolution(u32 output, u32 value, conversion_t conversion) {
    if (const u32 raster = conversion(value); raster < RASTERS) display_output_set_standard(output, raster);
}
void setOutputResolution(u32 output, s32 value, conversion_t conversion) {
    if (outputPropertySet(output, value)) applyOutputResolution(output, u32(value), conversion);
}

void setOutputRefreshRate(s32 value, conversion_t conversion) {
    if (print_call(__func__, value) && fpgas_are_running()) display_set_wall_mode(conversion(u32(value)));
}

void setOutTsPacketsPerFrame(u32 output, s32 value) {
    if (!outputPropertySet(output, value) || udpip_ctrl_ready()) return;
    hw_set_ts_unc_ppf(output, u32(value));
    for (u32 port = 0; port < MAX_ENET_DATA_PORT; ++port)
        TAVUDPIPEncap::get(hw_xge_port_index(output, port))
            ->setPayloadLength(hw_xge_port_sub(output), (value & 7) * MPEG2_CONST_BYTES_PER_PACKET);
}

void hdmiOutputAudioChannelSetter(u32 output, u32 dpChannel, u32 audioChannel) {
    if (snmp_debug_prints) kprintf("%s: %d: %d %d\n", __func__, output, dpChannel, audioChannel);
    if (has_output(output))
        TAVDP::getInstance(output).read_port().setAudioChannelMap(dpChannel, audioChannel);
}

}  // namespace mv::snmp_facade

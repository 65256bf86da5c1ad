#include "snmp/snmp_facade.h"

#include "lib/input/input_ip.h"
#include "lib/j2k/encoder/j2k_encoder.h"
#include "lib/output/display_output.h"
#include "lib/output/ip/tav_udpip_encap.h"
#include "mpeg2/mpeg2_ts_mgr.h"
#include "snmp/debug_prints.h"
#include "sw/cardinfo.h"
#include "sw/sdi/audio_hardware.h"
#include "sw/sdi/data_ports.h"
#include "sw/sdi/encoders.h"
#include "sw/sdi/fpga/fpga_capabilities.h"

namespace mv::snmp_facade {

// ---- Where outputs and encoders send their streams

struct Channel {
    TAVUDPIPEncap* encapsulator;
    u32 number;

    template <class T>
    void set(void (TAVUDPIPEncap::*setter)(u32, T), u32 value) const {
        if (fpgas_are_running()) (encapsulator->*setter)(number, T(value));
    }
    void setDestination(const char* text) const {
        if (const auto [address, valid] = parseIPAddress(text); valid)
            set(&TAVUDPIPEncap::setDestinationIP, address);
    }
};
static Channel of_output(u32 output, u32 port) {
    return {TAVUDPIPEncap::get(hw_xge_port_index(output, port)), hw_xge_port_sub(output)};
}
static Channel of_encoder(u32 encoder, u32 port) { return {TAVUDPIPEncap::get(port), encoder + 2}; }

void snmp_set_destinationIPAddress(u32 output, u32 port, const char* text) {
    print_call(__func__, output, port, text);
    of_output(output, port).setDestination(text);
}
void snmp_set_destinationUDPPortNumber(u32 output, u32 port, s32 value) {
    print_call(__func__, output, port, value);
    of_output(output, port).set(&TAVUDPIPEncap::setDestinationPort, value);
}
void snmp_set_destinationTTL(u32 output, u32 port, s32 value) {
    print_call(__func__, output, port, value);
    of_output(output, port).set(&TAVUDPIPEncap::setTTL, value);
}

void snmp_set_outputIPAddress(u32 encoder, u32 port, const char* text) {
    print_call(__func__, port, encoder, text);
    of_encoder(encoder, port).setDestination(text);
}
void snmp_set_outputUDPPortNumber(u32 encoder, u32 port, s32 value) {
    print_call(__func__, port, encoder, value);
    of_encoder(encoder, port).set(&TAVUDPIPEncap::setDestinationPort, value);
}
void snmp_set_outputTTL(u32 encoder, u32 port, s32 value) {
    print_call(__func__, port, encoder, value);
    of_encoder(encoder, port).set(&TAVUDPIPEncap::setTTL, value);
}

void snmp_set_encTsPacketsPerFrame(u32 encoder, s32 value) {
    constexpr u32 TRANSPORT_STREAM = 33;
    if (udpip_ctrl_ready() || !fpgas_are_running()) return;
    hw_set_ts_j2ke_ppf(encoder, u32(value));
    for (u32 port = 0; port < MAX_ENET_DATA_PORT; ++port) {
        of_encoder(encoder, port)
            .set(&TAVUDPIPEncap::setPayloadLength, (value & 7) * MPEG2_CONST_BYTES_PER_PACKET);
        of_encoder(encoder, port).set(&TAVUDPIPEncap::setRTPPayloadType, TRANSPORT_STREAM);
        print_call(__func__, encoder, value);
    }
}

// ---- Outputs

void snmp_set_outputAudioSelect(u32 output, s32 input) {
    print_call(__func__, output, input);
    hw_set_emb_aud_route(u32(input) - 1, output);
}

void snmp_set_sdi4kFormat(u32 output, s32 format) {
    if (output < hw_fpga_num_outputs() && print_call(__func__, output, format))
        display_output_set_4k_format(output, u32(format));
}

// ---- Encoders

static bool has_encoder(u32 encoder) { return fpgas_are_running() && encoder < cardinfo_num_encoders(); }
static bool sets_encoder(u32 encoder, s32 value, const char* name = __builtin_FUNCTION()) {
    return has_encoder(encoder) && print_call(name, encoder, value);
}
static MPEG2TSMgr& streams() { return MPEG2TSMgr::getInstance(); }

void snmp_set_encTsEnable(u32 encoder, s32 value) {
    if (has_encoder(encoder) && encoder < hw_fpga_num_outputs()) hw_set_enc_ts_enable(encoder, value);
}
void snmp_set_outputTSBitRate(u32 encoder, s32 value) {
    if (sets_encoder(encoder, value)) j2k_encoder_set_ts_bit_rate(encoder, u32(value));
}
void snmp_set_latencyMode(u32 encoder, s32 value) {
    if (sets_encoder(encoder, value)) j2k_encoder_set_latency_mode(encoder, u32(value));
}
void snmp_set_encPmtPID(u32 encoder, s32 value) {
    if (sets_encoder(encoder, value)) streams().setOutputPMTPID(encoder, u32(value));
}
void snmp_set_encVideoPID(u32 encoder, s32 value) {
    if (sets_encoder(encoder, value)) streams().setOutputVideoPID(encoder, u32(value));
}
void snmp_set_encVancPID(u32 encoder, s32 value) {
    if (sets_encoder(encoder, value)) streams().setOutputVANCPID(encoder, u32(value));
}
void snmp_set_encPcrPID(u32 encoder, s32 value) {
    if (sets_encoder(encoder, value)) streams().setOutputPCRPID(encoder, u32(value));
}
void snmp_set_encAudioInputSelect(u32 encoder, s32 value) {
    if (sets_encoder(encoder, value)) streams().setOutputAudioSourceSelect(encoder, u32(value));
}

static u32 no_pid() { return fpgas_are_running() ? MPEG2_NULL_PID : 0; }

u32 snmp_get_outputTSBitRate(u32 encoder) {
    return has_encoder(encoder) ? j2k_encoder_get_ts_bit_rate(encoder) : 0;
}
u32 snmp_get_encVideoBitRate(u32 encoder) {
    return has_encoder(encoder) ? j2k_encoder_get_video_bit_rate(encoder) : 0;
}
u32 snmp_get_encPmtPID(u32 encoder) {
    return has_encoder(encoder) ? streams().getOutputPMTPID(encoder) : no_pid();
}
u32 snmp_get_encVideoPID(u32 encoder) {
    return has_encoder(encoder) ? streams().getOutputVideoPID(encoder) : no_pid();
}

// ---- HDR metadata

static TAVDP* hdr_output(u32 output, s32 value, const char* name) {
    print_call(name, output, value);
    if (output < cardinfo_num_video_outputs())
        return fpgas_are_running() ? &TAVDP::getInstance(output) : nullptr;
    kprintf("%s: invalid output index(%d)!\n", name, output);
    return nullptr;
}

void setHdr(u32 output, hdr_attribute attribute, hdr_part_t part, s32 value, const char* name) {
    TAVDP* const dp = hdr_output(output, value, name);
    if (!dp) return;
    u32 first = 0, second = 0;
    if (part != HDR_WHOLE) dp->get_dp_hdr_metadata_config(attribute, &first, &second);
    (part == HDR_SECOND || part == HDR_Y ? second : first) =
        u32(value) * (part == HDR_X || part == HDR_Y ? 5 : 1);
    dp->dp_hdr_metadata_config(attribute, first, second);
}

void snmp_set_hDRInfoframe(u32 output, s32 value) {
    TAVDP* const dp = hdr_output(output, value, __func__);
    if (!dp) return;
    if (value) return dp->author_hdr_metadata();
    dp->disable_hdr_metadata();
    dp->update_hdr_infoframe();
    dp->begin_change();
    dp->end_change();
}

void setScte104(const FaultSetter& handler, u32 input, s32 value, const char* name) {
    if (snmp_debug_prints) kprintf("%s input:%d val:%d \n", name, input, value);
    handler(input, value);
}

}  // namespace mv::snmp_facade

#include "lib/output/ip/tav_udpip_encap.h"

#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "sw/fpga_reg_if.h"

namespace mv {

struct be16 {
    explicit be16(u32 value) { store_be16(bytes, u16(value)); }
    u8 bytes[2];
};
struct be32 {
    explicit be32(u32 value) { store_be32(bytes, value); }
    u8 bytes[4];
};

TAVUDPIPEncap* TAVUDPIPEncap::get(u32 index) {
    static TAVUDPIPEncap all[MAX_XGE_PORTS];
    return index < MAX_XGE_PORTS ? &all[index] : nullptr;
}

void TAVUDPIPEncap::init(u32 bank, u32 index, u32 portInBank) {
    constexpr u32 DONT_FRAGMENT = 0x4000, PORT = 1234, SEVEN_PACKETS = 7 * 188;
    const u8 zeros[6] = {}, own_mac[6] = {0x02, 0, 0, 0, 0, u8(index)};  // locally administered
    _bank = bank;
    _port = portInBank;
    for (u32 channel = 0; channel < UDPIP_ENCAP_MAX_CHANNELS; ++channel) {
        set_eth_hdr_mac_dest(channel, zeros);
        set_eth_hdr_mac_src(channel, own_mac);
        set_ipv4_hdr_tos_dscp(channel, zeros);
        set_ipv4_hdr_identification(channel, zeros);
        set_ipv4_hdr_fragment(channel, be16(DONT_FRAGMENT).bytes);
        set_udp_hdr_port_src(channel, be16(PORT).bytes);
        setSourceIP(channel, 0);
        setDestinationIP(channel, 0);
        setDestinationPort(channel, PORT);
        setTTL(channel, 64);
        setPayloadLength(channel, SEVEN_PACKETS);
    }
    _initialised = true;
}

void TAVUDPIPEncap::setEnableRegParams(u32 enable, u32, u32 port, u32 portShift, u32, u32) {
    _enableRegister = enable + (port << portShift);
}

void TAVUDPIPEncap::setSourceIP(u32 channel, u32 address) {
    set_ipv4_hdr_ipaddr_src(channel, be32(address).bytes);
    changed(channel);
}

void TAVUDPIPEncap::setDestinationIP(u32 channel, u32 address) {
    set_ipv4_hdr_ipaddr_dest(channel, be32(address).bytes);
    const u8 mac[6] = {0x01, 0x00, 0x5E, u8(address >> 16 & 0x7F), u8(address >> 8), u8(address)};
    if (address >> 28 == 0xE) set_eth_hdr_mac_dest(channel, mac);
    changed(channel);
}

void TAVUDPIPEncap::setDestinationPort(u32 channel, u16 port) {
    set_udp_hdr_port_dest(channel, be16(port).bytes);
    changed(channel);
}

void TAVUDPIPEncap::setTTL(u32 channel, u8 ttl) {
    set_ipv4_hdr_ttl(channel, &ttl);
    changed(channel);
}

void TAVUDPIPEncap::setPayloadLength(u32 channel, u16 bytes) {
    constexpr u32 IPV4_HEADER = 20, UDP_HEADER = 8, RTP_HEADER = 12;
    const u32 datagram = UDP_HEADER + (rtp_enabled(channel) ? RTP_HEADER : 0) + bytes;
    _payload[channel] = bytes;
    set_udp_hdr_len(channel, be16(datagram).bytes);
    set_ipv4_hdr_total_len(channel, be16(IPV4_HEADER + datagram).bytes);
    changed(channel);
}

void TAVUDPIPEncap::setRTPEnable(u32 channel, bool on) {
    set_rtp_enable(channel, on);
    setPayloadLength(channel, _payload[channel]);
}

void TAVUDPIPEncap::setRTPPayloadType(u32 channel, u8 type) {
    set_rtp_hdr_payload_type(channel, &type);
    if (rtp_enabled(channel)) changed(channel);
}

u32 TAVUDPIPEncap::commitHeader(u32 channel) {
    if (!_initialised) return NOT_INITIALISED;
    if (const u32 missing = get_status(channel); missing || !(_dirty >> channel & 1)) return missing;
    _dirty &= ~(1u << channel);
    enableChannel(channel, false);
    write_hdr(channel);
    enableChannel(channel, true);
    return 0;
}

void TAVUDPIPEncap::enableChannel(u32 channel, bool on) {
    set_field(_enabled, channel, 1, on);
    if (_enableRegister) fpga_write({_bank, _enableRegister}, _enabled);
}

void TAVUDPIPEncap::write_word(u32 index, u64 value) {
    constexpr u32 WORD_INDEX = 0x100, WORD = 0x101;
    const u32 block = PORT_REGS | _port << PORT_SHIFT;
    fpga_write({_bank, block | WORD_INDEX}, index);
    fpga_write({_bank, block | WORD}, value);
}

}  // namespace mv

// The driver of an encapsulator, which puts a fixed Ethernet, IPv4, UDP and RTP header before the payload of
// each of its channels. Setters only fill a channel's template, from bytes in network order; write_hdr sends
// it to the core once all twelve fields have been set. There is no lock.
#pragma once
#include "lib/util/types.h"

namespace mv {

enum : u32 { UDPIP_ENCAP_MAX_CHANNELS = 12, UDPIP_ENCAP_MAX_HEADER_BUFFER_BYTES = 70 };

class udpip_encap {
  public:
    void set_eth_hdr_mac_dest(u32 channel, const u8* bytes) { set(channel, MAC_DEST, bytes); }
    void set_eth_hdr_mac_src(u32 channel, const u8* bytes) { set(channel, MAC_SRC, bytes); }
    void set_ipv4_hdr_tos_dscp(u32 channel, const u8* bytes) { set(channel, TOS, bytes); }
    void set_ipv4_hdr_total_len(u32 channel, const u8* bytes) { set(channel, TOTAL_LEN, bytes); }
    void set_ipv4_hdr_identification(u32 channel, const u8* bytes) { set(channel, IDENTIFICATION, bytes); }
    void set_ipv4_hdr_fragment(u32 channel, const u8* bytes) { set(channel, FRAGMENT, bytes); }
    void set_ipv4_hdr_ttl(u32 channel, const u8* bytes) { set(channel, TTL, bytes); }
    void set_ipv4_hdr_ipaddr_src(u32 channel, const u8* bytes) { set(channel, IP_SRC, bytes); }
    void set_ipv4_hdr_ipaddr_dest(u32 channel, const u8* bytes) { set(channel, IP_DEST, bytes); }
    void set_udp_hdr_port_src(u32 channel, const u8* bytes) { set(channel, PORT_SRC, bytes); }
    void set_udp_hdr_port_dest(u32 channel, const u8* bytes) { set(channel, PORT_DEST, bytes); }
    void set_udp_hdr_len(u32 channel, const u8* bytes) { set(channel, UDP_LEN, bytes); }
    void set_rtp_hdr_payload_type(u32 channel, const u8* bytes) { set(channel, PAYLOAD_TYPE, bytes); }
    void set_rtp_enable(u32 channel, bool on) { at(channel).rtp = on; }
    bool rtp_enabled(u32 channel) { return at(channel).rtp; }

    // Both return the fields that were never set, a bit each in the setters' order.
    u32 write_hdr(u32 channel);
    u32 get_status(u32 channel) { return at(channel).pending; }
    void update_ipv4_hdr_checksum(u32 channel);

  protected:
    udpip_encap(u32 bus_bits, u32 last_word);  // of a channel in the core
    ~udpip_encap() = default;
    virtual void write_word(u32 index, u64 value) = 0;

  private:
    // clang-format off
    enum Field { MAC_DEST, MAC_SRC, TOS, TOTAL_LEN, IDENTIFICATION, FRAGMENT, TTL, IP_SRC, IP_DEST,
                 PORT_SRC, PORT_DEST, UDP_LEN, PAYLOAD_TYPE };
    // clang-format on
    struct Channel {
        u32 pending;
        bool rtp;
        u8 slot[UDPIP_ENCAP_MAX_HEADER_BUFFER_BYTES];  // a bus word that tells the length, then the header
    };
    Channel& at(u32 channel_id);
    u8* header(u32 channel) { return at(channel).slot + _word_bytes; }
    void set(u32 channel, Field field, const u8* bytes);

    const u32 _word_bytes, _stride;
    Channel _channels[UDPIP_ENCAP_MAX_CHANNELS] = {};
};

}  // namespace mv

// The 10 Gb Ethernet data ports, which carry the streams of IP inputs and outputs. An input's stream comes on
// one of two network paths (enet 0 or 1) and there twice, on two ports; what is read of it is the sum of
// both. Ports are numbered over the whole card, and one that it doesn't have is down and counts nothing.
#pragma once
#include "lib/util/types.h"

namespace mv {

// A port's counters of bytes a second. Those of its four and six streams follow each other.
enum : u32 { TOTAL_TX_RATE = 0xc7, TOTAL_RX_RATE = 0xc8, STREAM_TX_RATE = 0xc9, STREAM_RX_RATE = 0xcd };

// ---- The link of a port
bool hw_is_xge_link_up(u32 port);
u32 hw_get_rx_link_errors(u32 port);
void hw_clear_rx_link_errors(u32 port);
void hw_xge_mgt_rxreset(u32 port);  // of its transceiver's receiver
void hw_set_xge_host_ip_addr(u32 ipv4_address, u32 port);
int hw_get_xge_total_tx_rate(u32 port);  // ports above 7 have none
int hw_get_xge_total_rx_rate(u32 port);

// ---- The stream of an IP input. Those of a group come on the same four ports.
u32 hw_xge_streams_per_group();
void hw_set_xge_vid_strm_src(u32 input, u32 enet, u32 ipv4_address, u32 udp_port);
void hw_set_input_data_port(u32 input, bool second);  // the path that it is taken from
int hw_get_xge_strm_rx_rate(u32 stream, u32 absolute_stream, u32 enet);
u32 hw_get_rtp_error_cnt(u32 input, u32 enet);
void hw_clear_rtp_error_cnt(u32 input, u32 enet);

// ---- The stream of an IP output: its port, and its place among the two that share it
constexpr u32 hw_xge_port_index(u32 stream, u32 enet) { return (stream & ~1u) * 2 + enet; }
constexpr u32 hw_xge_port_sub(u32 stream) { return stream & 1; }
int hw_get_xge_strm_tx_rate(u32 stream, u32 enet);

// ---- Other cards receive sound and ancillary data as streams of their own.
constexpr void hw_set_xge_aud_strm_src(u32 /*input*/, u32 /*group*/, u32 /*enet*/, u32 /*ipv4_address*/,
                                       u32 /*udp_port*/) {}
constexpr void hw_set_xge_anc_strm_src(u32 /*input*/, u32 /*enet*/, u32 /*ipv4_address*/, u32 /*udp_port*/) {}
constexpr int hw_get_xge_vid_strm_rx_rate(u32 /*input*/, u32 /*enet*/) { return 0; }
constexpr int hw_get_xge_aud_strm_rx_rate(u32 /*input*/, u32 /*group*/, u32 /*enet*/) { return 0; }
constexpr int hw_get_xge_anc_strm_rx_rate(u32 /*input*/, u32 /*enet*/) { return 0; }
constexpr void hw_set_xge_port_udp(u32 /*port*/, u32 /*ipv4_address*/, u32 /*udp_port*/) {}
constexpr void hw_set_gmp_sfp_port(u32 /*port*/) {}
constexpr void hw_xge_hook() {}

}  // namespace mv

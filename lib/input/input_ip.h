// Inputs that arrive as IP streams, on data port 0 or 1. A stream has there a video flow, four audio flows
// and one of ancillary data. Flows of one group of streams (six; on products 6 and 7 fewer) that ask for
// the same address share a receiver, which the lowest of them owns. Setters and getters report a bad index
// and change nothing; rates assert.
#pragma once
#include "lib/input/input_ip_calls.h"

namespace mv {

enum : u32 { MAX_ENET_DATA_PORT = 2, MAX_AUD_GRP_PER_INPUT = 4, ENET_AUTO = 2 };

// ---- Streams
void input_ip_stream_init(u32 stream);
void input_ip_stream_set_enable(u32 stream, bool enable);  // all its flows
void input_ip_stream_set_addr(u32 stream, u32 port, u32 ipv4_address);
void input_ip_stream_set_audio_addr(u32 stream, u32 group, u32 port, u32 ipv4_address);
void input_ip_stream_set_anc_addr(u32 stream, u32 port, u32 ipv4_address);
void input_ip_stream_set_udp_port(u32 stream, u32 port, u32 udp_port);
void input_ip_stream_set_audio_udp_port(u32 stream, u32 group, u32 port, u32 udp_port);
void input_ip_stream_set_anc_udp_port(u32 stream, u32 port, u32 udp_port);
bool input_ip_stream_get_enable(u32 stream);
u32 input_ip_stream_get_addr(u32 stream, u32 port);
u32 input_ip_stream_get_udp_port(u32 stream, u32 port);
u32 input_ip_stream_get_active_addr(u32 stream);

// ---- Which data port feeds a stream
void input_ip_stream_set_port_select(u32 stream, u32 option);  // 0: automatic; 1, 2: port 0, 1
u32 input_ip_stream_get_port_select(u32 stream);               // the port in use, not the option
u32 input_ip_select_by_rate(u32 current, u32 rate0, u32 rate1);

// ---- What a flow's receiver gets
int input_ip_mgr_get_xge_strm_rx_rate(u32 strm, u32 enet);
int input_ip_mgr_get_xge_vid_strm_rx_rate(u32 strm, u32 enet);
int input_ip_mgr_get_xge_aud_strm_rx_rate(u32 strm, u32 grp, u32 enet);
int input_ip_mgr_get_xge_anc_strm_rx_rate(u32 strm, u32 enet);

// ---- Flows by number: a stream's own, or for audio four times that and the group
void input_ip_vid_set_source(u32 flow, u32 port, bool enabled, u32 addr, u32 udp_port);
// Another flow of the group that owns a receiver for this one's address; -1: none.
int input_ip_vid_find_owner(u32 flow, u32 port);
int input_ip_aud_find_owner(u32 flow, u32 port);
int input_ip_anc_find_owner(u32 flow, u32 port);

// ---- The data ports' own addresses
u32 input_data_port_get_addr(u32 port);

}  // namespace mv

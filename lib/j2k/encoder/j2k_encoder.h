// The card's JPEG 2000 encoders; number n carries output n. Setters only store. The thread "j2k_enc_mon",
// which the start-up does not create, brings an encoder up once it has a format, a bit rate and a latency
// mode, follows their changes, and starts it again when it stalls.
#pragma once
#include "sw/standards/raster_std.h"

namespace mv {

void j2k_encoder_init();
u32 j2k_encoder_run(void*);  // the thread

bool j2k_encoder_find_resolution(u32 enc, so_res_t raster, so_frm_rate_t rate);  // false: refused
u32 j2k_encoder_check_resolution();  // takes the outputs' rasters; returns the number of encoders

u32 j2k_encoder_set_ts_bit_rate(u32 enc, u32 kbit_per_s);  // returns what waits for the thread
u32 j2k_encoder_get_ts_bit_rate(u32 enc);
u32 j2k_encoder_get_video_bit_rate(u32 enc);
void j2k_encoder_set_latency_mode(u32 enc, u32 mode);  // 0 normal, 1 medium, 2 low, 3 ultra-low
u32 j2k_encoder_get_latency_mode(u32 enc);
void j2k_encoder_set_stop(u32 enc, bool stop);
void j2k_encoder_set_stop_all(bool stop);

u32 j2k_encoder_get_stall_count(u32 enc);
bool j2k_encoder_is_running(u32 enc);
void j2k_encoder_dump_ipx_status();

u32 j2k_encoder_gcd(u32 a, u32 b);

}  // namespace mv

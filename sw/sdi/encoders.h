// The JPEG 2000 encoders and the transport streams in which the outputs leave as IP. The FPGA builds the
// streams; it is told their tables, packet by packet. One thread at a time writes the tables of an encoder:
//     while (!hw_enc_ts_pgm_ready(enc, 0)) sleep_us(1);
//     for (u32 i = 0; i < 188; ++i) hw_enc_ts_pgm_write(enc, 0, i, packet[i], 0);
//     hw_enc_ts_pgm_done(enc, 0);
#pragma once
#include "lib/util/types.h"

namespace mv {

// ---- Streams
void hw_set_ip_output_channel_mask();  // switches all channels on
void hw_set_enc_ts_enable(u32 enc, bool enable);
void hw_set_ts_unc_ppf(u32 output, u32 packets);  // of the stream in a network frame, 1 to 7: uncompressed
void hw_set_ts_j2ke_ppf(u32 enc, u32 packets);    // and compressed

// ---- What an encoder says of its program
void hw_enc_set_video_pid(u32 enc, u32 video_pid, u32 pcr_pid);
void hw_enc_set_psi_interval(u32 enc, u32 ms);
void hw_enc_ts_pgm_pts_offset(u32 enc, u32 value);
void hw_enc_set_vanc_pts(u32 enc, u32 value);

// ---- Its tables. Memory 0 holds those of the program, memory 1 those of the ancillary data; each has two
// slots for a packet.
bool hw_enc_ts_pgm_ready(u32 enc, u32 memory);
void hw_enc_ts_pgm_write(u32 enc, u32 slot, u32 index, u8 byte, u32 memory);
void hw_enc_ts_pgm_done(u32 enc, u32 memory);

constexpr u32 hw_enc_index_identity(u32, u32 b) { return b; }
constexpr u32 hw_enc_index_plus2(u32 a) { return a + 2; }

}  // namespace mv

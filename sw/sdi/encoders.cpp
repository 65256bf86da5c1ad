/*
 * Sets up the outgoing streams and the encoders that feed them. The stream settings of several
 * units share registers in the first bank, so they are kept in memory and written whole through
 * write_field. The encoder settings go straight to the registers of the encoder concerned.
 */
#include "sw/sdi/encoders.h"

#include <assert.h>

#include "lib/util/number.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"

namespace mv {

// ---- Streams, in registers of the first bank

enum : u32 {
    CHANNEL_SETUP = 92,  // on each bank
    CHANNEL_ENABLE = 93,
    STREAM_ENABLE = 94,
    UNCOMPRESSED_PACKETS = 96,
    COMPRESSED_PACKETS = 97,
};

void hw_set_ip_output_channel_mask() {
    const u32 channels = cardinfo_num_video_outputs() + cardinfo_num_encoders();
    fpga_write_all(CHANNEL_SETUP, 0xFF);
    // One bit for each channel from bit 0: 4 outputs and 2 encoders give 0x3F.
    fpga_write({0, CHANNEL_ENABLE}, (1u << channels) - 1);
}

// The unit's field in a register that can't be read back.
static void write_field(u32 reg, u32& all, u32 unit, u32 bits, u32 value) {
    // Each caller keeps its own word, which starts at zero; units not set yet are therefore
    // written as 0.
    set_field(all, unit * bits, bits, value);
    fpga_write({0, reg}, all);
}

void hw_set_enc_ts_enable(u32 enc, bool enable) {
    static u32 enabled;
    assert(enc < MAX_J2K_ENCODERS);
    write_field(STREAM_ENABLE, enabled, enc, 1, enable);
}

void hw_set_ts_unc_ppf(u32 output, u32 packets) {
    static u32 all;
    assert(output < MAX_VID_OUTPUTS);
    // One less than the count is stored, in three bits: 5 packets for output 2 put a 4 at bit 6,
    // which is 0x100. Other counts are ignored and the old one stays.
    if (packets >= 1 && packets <= 7) write_field(UNCOMPRESSED_PACKETS, all, output, 3, packets - 1);
}
void hw_set_ts_j2ke_ppf(u32 output, u32 packets) {
    static u32 all;
    assert(output < MAX_J2K_ENCODERS);
    if (packets >= 1 && packets <= 7) write_field(COMPRESSED_PACKETS, all, output, 3, packets - 1);
}

// ---- Encoders

enum encoder_register : u32 {
    PSI_INTERVAL = 0x301,
    VIDEO_PID = 0x302,     // written
    TABLES_READY = 0x302,  // read
    TABLES = 0x309,
    PTS_OFFSET = 0x316,
    VANC_PTS = 0x317,
};

static hw_reg reg(u32 enc, encoder_register r) {
    assert(enc < MAX_J2K_ENCODERS);
    return hw_enc_reg(enc, r);
}

void hw_enc_set_video_pid(u32 enc, u32 video_pid, u32 pcr_pid) {
    // The PCR's PID has the low 13 bits. Neither is masked, so both must be valid PIDs of at most
    // 0x1FFF.
    fpga_write(reg(enc, VIDEO_PID), video_pid << 13 | pcr_pid);
}
void hw_enc_set_psi_interval(u32 enc, u32 ms) {
    constexpr u32 TICKS_PER_MS = 27'000;
    // 100 ms become 2,700,000 ticks; above 159,072 ms the product no longer fits 32 bits.
    fpga_write(reg(enc, PSI_INTERVAL), ms * TICKS_PER_MS);
}
void hw_enc_ts_pgm_pts_offset(u32 enc, u32 value) { fpga_write(reg(enc, PTS_OFFSET), value | 0x300); }
void hw_enc_set_vanc_pts(u32 enc, u32 value) { fpga_write(reg(enc, VANC_PTS), value); }

bool hw_enc_ts_pgm_ready(u32 enc, u32 memory) { return fpga_read(reg(enc, TABLES_READY)) >> memory & 1; }
void hw_enc_ts_pgm_write(u32 enc, u32 slot, u32 index, u8 byte, u32 memory) {
    // Index 3, slot 1, byte 0x47 and memory 0 make 0x20747. The index must stay below 256 and the
    // memory be 0 or 1, or they run into the bits above, where 19 and 20 mean done.
    fpga_write(reg(enc, TABLES), byte | index << 9 | slot << 8 | 1u << (17 + memory));
}
void hw_enc_ts_pgm_done(u32 enc, u32 memory) { fpga_write(reg(enc, TABLES), 1u << (19 + memory)); }

}  // namespace mv

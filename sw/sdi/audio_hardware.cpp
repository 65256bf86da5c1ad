/*
 * Programs the FPGA registers that route embedded sound and set up the sound monitor, and reads
 * back what the monitor measured. Input and output numbers of the whole card are first turned into
 * a bank and a place in it. Route words are kept in memory, because separate calls change separate
 * fields of one register. Measurements are read by bank alone, so the input selected beforehand
 * decides whose values come back.
 */
#include "sw/sdi/audio_hardware.h"

#include <assert.h>

#include <initializer_list>

#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/sdi/visin_counts.h"
#include "sw/tav_dma.h"

namespace mv {

enum : u32 {
    ROUTE = 100,  // and the next three: a register for each output of a bank
    COMMON = 104,
    MONITOR_SOURCE = 113,
    LOUDNESS_COMMAND = 114,
    LOUDNESS_DATA_1 = 115,
    LOUDNESS_DATA_2 = 116,
    LOUDNESS_SOURCE = 117,
    FIFO_DELAY = 118,  // like ROUTE
    PEAK_RMS = 230,    // and the next 15, as the other two
    STATUS = 246,
    ENERGY = 263,
};

// ---- Outputs

static hw_reg output_reg(u32 output, u32 first) {
    return {hw_out_to_bank(output), first + hw_out_idx_from_out(output)};
}

// An output embeds an input of its own bank, or what the other bank forwards to it. That bank's half of the
// route is in the word of the output with the same place there.
struct route_word {
    static constexpr u32 ENABLE = 1, LOCAL = 0x7E, FORWARD = 0x1F80;
    u32 value;
    // The bits must already be shifted into place and fit the field; they aren't masked here, and
    // a wider value would change the neighbouring field.
    void set(u32 field, u32 bits) { value = (value & ~field) | bits; }
};
static route_word routes[MAX_VID_OUTPUTS];

static void write_route(u32 output) { fpga_write(output_reg(output, ROUTE), routes[output].value); }

void hw_set_emb_aud_route(u32 input, u32 output) {
    assert(output < MAX_VID_OUTPUTS);
    const u32 per_bank = cardinfo_inputs_per_bank(), banks = cardinfo_num_banks();
    if (input >= cardinfo_num_video_inputs()) return;
    // Outputs alternate between the banks, while inputs fill one bank after the other. With two
    // banks, output 4 is on bank 0 and its partner is 5; output 5 has 4. With a single bank, an
    // output is its own partner.
    const u32 bank = output % banks, partner = output - bank + (bank + 1) % banks;
    const u32 k = input % per_bank;
    const bool local = input / per_bank == bank;
    // Bits 1 and 7 mark a half as used, so input 0 of a bank differs from none. With 16 inputs a
    // bank, input 18 to output 4 gives k = 2 from the other bank: LOCAL of output 4 is cleared and
    // FORWARD of output 5 becomes 0x280. The unused half is always cleared, or an earlier route
    // would remain.
    routes[output].set(route_word::LOCAL, local ? k << 2 | 0x02 : 0);
    routes[partner].set(route_word::FORWARD, local ? 0 : k << 8 | 0x80);
    write_route(output);
    write_route(partner);
}

void hw_set_emb_aud_enable(u32 output, u32 enable) {
    assert(output < MAX_VID_OUTPUTS);
    routes[output].set(route_word::ENABLE, enable & 1);
    write_route(output);
}

void hw_set_audout_fifo_delay(u32 output, u32 frame_rate) {
    constexpr u32 SAMPLE_RATE = 48'000;
    assert(output < MAX_VID_OUTPUTS);
    // The samples of one frame, doubled: 50 Hz gives 960 * 2 = 1920. The division comes first and
    // drops any fraction. A rate of 0 writes nothing, which also avoids dividing by it.
    if (frame_rate) fpga_write(output_reg(output, FIFO_DELAY), SAMPLE_RATE / frame_rate * 2);
}

// ---- The monitor

struct input_place {
    u32 bank, number;
};
static input_place place_of(u32 src) {
    assert(src < visinit_num_video_inputs());
    const u32 bank = visinit_input_to_bank(src);
    assert(bank < cardinfo_num_banks());
    return {bank, visinit_input_in_bank(src)};
}

void audmon_setting::operator()(u32 input, u32 channel, u32 value) const {
    const input_place place = place_of(input);
    // per_input is 16 or 8, so the mask is 511 or 255 and the address stays below the value at bit
    // 9. Channel 3 of the bank's input 2, at 16 per input, has address 35.
    const u32 address = (place.number * per_input + channel) & (32u * per_input - 1);
    fpga_write({place.bank, reg}, (value & mask) << 9 | address);
}

void hw_set_audmon_common(u32 value) { fpga_write_all(COMMON, value & 0xFFFF); }

static void select(u32 input, u32 reg) {
    const input_place place = place_of(input);
    fpga_write({place.bank, reg}, place.number & 0x1F);
}
void hw_set_audmon_src_addr(u32 input) { select(input, MONITOR_SOURCE); }
void hw_set_amon_read_src(u32 input) { select(input, LOUDNESS_SOURCE); }

// A field of the registers that hold what was measured, one for each channel.
struct measured_field {
    // A reference, so read_channels fills the caller's own array through it.
    audmon_values& values;
    u32 shift, mask;
};
static bool read_channels(u32 input, u32 first, std::initializer_list<measured_field> fields) {
    alignas(32) u64 registers[16];
    // One transfer fetches the registers of all 16 channels, so two fields of a channel come from
    // the same reading. If it fails, the caller's arrays are left untouched.
    if (!dma0_reg_read(registers, {place_of(input).bank, first}, sizeof registers)) return false;
    for (const measured_field& f : fields)
        for (u32 c = 0; c < 16; ++c) f.values[c] = u32(registers[c] >> f.shift) & f.mask;
    return true;
}

bool hw_get_audmon_peak_rms_data(u32 input, audmon_values& first, audmon_values& second) {
    return read_channels(input, PEAK_RMS, {{first, 0, 0xFFFFFFFF}, {second, 32, 0xFFFFFFFF}});
}
bool hw_get_audmon_aud_status(u32 input, audmon_values& first, audmon_values& second) {
    // A register of 0x1805 gives 3 for first, from bits 11 to 14, and 5 for second, from the 11
    // bits below.
    return read_channels(input, STATUS, {{first, 11, 0xF}, {second, 0, 0x7FF}});
}

// ---- Loudness

bool hw_get_amon_energy(u32 input, audmon_values& energy) {
    return read_channels(input, ENERGY, {{energy, 0, 0xFFFFFFFF}});
}
u32 hw_get_amon_stat(u32 input, u32 channel) {
    return fpga_read({place_of(input).bank, ENERGY + channel}) >> 32 & 3;
}

// The monitor takes over the data words when the operation's bit goes away again.
enum loudness_operation : u32 { LOUDNESS = 1, SILENCE_OVER = 2, PROGRAM = 4 };
static void loudness_command(input_place place, u32 channel, loudness_operation operation) {
    const u32 address = (channel + place.number * 16) & 0x1FF;
    fpga_write({place.bank, LOUDNESS_COMMAND}, address << 4 | operation);
    // The address is written again with no operation bit. The data words must be in place before
    // this function is called.
    fpga_write({place.bank, LOUDNESS_COMMAND}, address << 4);
}

void hw_set_amon_silence_over(u32 input, u32 channel, u32 a, u32 b, u32 c, u32 d) {
    const input_place place = place_of(input);
    // The fields reach beyond bit 31, so they are widened before the shift; in 32 bits their upper
    // part would be lost.
    fpga_write({place.bank, LOUDNESS_DATA_1}, u64(a & 0x7FFFFF) << 37 | u64(b & 0xFF) << 29);
    fpga_write({place.bank, LOUDNESS_DATA_2}, (c & 0xFF) << 16 | (d & 0xFFFF));
    loudness_command(place, channel, SILENCE_OVER);
}
void hw_set_amon_loudness(u32 input, u32 channel, u32 a, u32 b, u32 c) {
    const input_place place = place_of(input);
    fpga_write({place.bank, LOUDNESS_DATA_1}, (a & 1) << 28 | (b & 0xFFFFFF) << 4 | (c & 0xF));
    loudness_command(place, channel, LOUDNESS);
}
void hw_set_amon_progam(u32 input, u32 channel, u32 program) {
    const input_place place = place_of(input);
    // The input's number in the bank is merged into bits 4 to 7: program 1 on input 2 makes 0x21,
    // which is then shifted to bit 24.
    fpga_write({place.bank, LOUDNESS_DATA_2}, u64((program | (place.number & 0xF) << 4) & 0xFFFF) << 24);
    loudness_command(place, channel, PROGRAM);
}

}  // namespace mv

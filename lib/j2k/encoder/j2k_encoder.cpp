/*
 * Keeps one record of settings and state for each encoder, and runs the loop that turns these
 * records into register writes. Setters store a value and raise a bit in `updates`; serve() waits
 * until all three bits are up, takes them, and lets reconfigure() load the core with all settings
 * at once. From then on watch() counts the passes without a frame and raises FORMAT itself at a
 * stall, so that a restart takes the same path as a change of format. The loop works through a
 * single core object, which core_of() points at one encoder after the other, so no second thread
 * may run it.
 */
#include "lib/j2k/encoder/j2k_encoder.h"

#include <utility>

#include "lib/j2k/encoder/j2k_format.h"
#include "lib/j2k/encoder/tav_j2k_core.h"
#include "lib/output/output_calls.h"
#include "lib/util/number.h"
#include "libvisout/wall/wall_calls.h"
#include "mpeg2/mpeg2_ts_mgr.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

enum update_flag : u32 { FORMAT = 1, BIT_RATE = 2, LATENCY = 4, ALL_SETTINGS = 7 };
constexpr u32 LEAST_KBIT = 70'000, KBIT_BESIDE_VIDEO = 40'000;

struct Encoder {
    const J2KFormat* format = nullptr;  // null: its raster is not supported
    so_res_t raster = RASTERS;          // the last that was
    so_frm_rate_t rate = FRAME_RATES;
    u32 video_code = 0, kbit_per_s = LEAST_KBIT, latency_mode = 0;
    u32 updates = 0, stalls = 0, idle_passes = 0;
    bool started = false, stop = false, stop_changed = false, running = false;
};
static Encoder encoders[MAX_J2K_ENCODERS];

static Encoder& encoder(u32 enc) {
    assert(enc < MAX_J2K_ENCODERS);
    return encoders[enc];
}

// ---- Settings

bool j2k_encoder_find_resolution(u32 enc, so_res_t raster, so_frm_rate_t rate) {
    // A refused raster leaves the record as it was. No update bit is raised here, so that is left
    // to the caller.
    Encoder& e = encoder(enc);
    const J2KFormat* const format = j2k_format_of(raster);
    if (!format) return false;
    e.format = format;
    e.rate = rate;
    // With a base code of 9, rate 2 gives 9, rate 1 gives 10 and a higher rate 11. Rate 0, or a
    // format without a code, keeps the former code.
    if (format->video_code && rate != 0)
        e.video_code = format->video_code + (rate == 2 ? 0 : rate == 1 ? 1 : 2);
    return true;
}

u32 j2k_encoder_check_resolution() {
    for (u32 enc = 0; enc < cardinfo_num_encoders(); ++enc) {
        Encoder& e = encoder(enc);
        const so_res_t raster = wall_resolution(enc);
        // A refused raster leaves `format` null, so it is tried and flagged again at each call,
        // and a return to the last supported raster isn't skipped.
        if (e.format && raster == e.raster && wall_refresh_rate() == e.rate) continue;
        if (j2k_encoder_find_resolution(enc, raster, wall_refresh_rate()))
            e.raster = raster;
        else
            e.format = nullptr;
        e.updates |= FORMAT;
    }
    return cardinfo_num_encoders();
}

u32 j2k_encoder_set_ts_bit_rate(u32 enc, u32 kbit_per_s) {
    // The floor keeps the subtraction of KBIT_BESIDE_VIDEO from wrapping below zero: the least
    // rate of 70'000 leaves 30'000 for the video.
    encoder(enc).kbit_per_s = max(kbit_per_s, LEAST_KBIT);
    return encoder(enc).updates |= BIT_RATE;
}
u32 j2k_encoder_get_ts_bit_rate(u32 enc) { return encoder(enc).kbit_per_s; }
u32 j2k_encoder_get_video_bit_rate(u32 enc) { return encoder(enc).kbit_per_s - KBIT_BESIDE_VIDEO; }

void j2k_encoder_set_latency_mode(u32 enc, u32 mode) {
    encoder(enc).latency_mode = min(mode, 3u);
    encoder(enc).updates |= LATENCY;
}
u32 j2k_encoder_get_latency_mode(u32 enc) { return encoder(enc).latency_mode; }

void j2k_encoder_set_stop(u32 enc, bool stop) {
    encoder(enc).stop = stop;
    // Raised even if `stop` keeps its value, so repeating false makes serve() reconfigure an
    // encoder that is already running.
    encoder(enc).stop_changed = true;
}
void j2k_encoder_set_stop_all(bool stop) {
    for (u32 enc = 0; enc < cardinfo_num_encoders(); ++enc) j2k_encoder_set_stop(enc, stop);
}

u32 j2k_encoder_get_stall_count(u32 enc) { return encoder(enc).stalls; }
bool j2k_encoder_is_running(u32 enc) { return encoder(enc).running; }
u32 j2k_encoder_gcd(u32 a, u32 b) { return u32(gcd(a, b)); }

// ---- The status

struct StatusBit {
    u32 bit;
    const char* name;
};
// clang-format off
static constexpr StatusBit memory_bits[] = {
    {3, "cmd oflow"},    {4, "cmd uflow"},   {5, "cmd almostfull"},
    {6, "read oflow"},   {7, "read uflow"},
    {8, "write oflow"},  {9, "write uflow"}, {10, "write almostfull"},
    {11, "rseq oflow"},  {12, "rseq uflow"},
    {13, "rshift oflow"}, {14, "rshift uflow"}, {15, "rshift almostfull"},
    {18, "addr too high"}, {19, "swap ignored"}, {20, "repeat cmd"},
};
static constexpr StatusBit encoder_bits[] = {
    {0, "vid too slow"},  {1, "cfg too slow"},  {2, "md too slow"},
    {3, "cs hdr err"},    {4, "cs data oflow"}, {5, "cs data uflow"},
    {6, "cs prop oflow"}, {7, "cs prop uflow"}, {8, "cs wcnt err"}, {9, "cs rcnt err"},
    {10, "ts mux sync err"}, {11, "ts mux sop err"},
};
// clang-format on

static void print_status(u32 enc) {
    const u32 memory = u32(fpga_read(hw_enc_reg(enc, J2K_MEMORY_STATUS)));
    puts("SDRAM Interface");
    for (const StatusBit& b : memory_bits) kprintf("ipx %-17s: %d\n", b.name, memory >> b.bit & 1);
    const u32 status = u32(fpga_read(hw_enc_reg(enc, J2K_STATUS)));
    puts("Encoder Interface");
    for (const StatusBit& b : encoder_bits) kprintf("%-16s: %d\n", b.name, status >> b.bit & 1);
}

void j2k_encoder_dump_ipx_status() {
    for (u32 enc = 0; enc < cardinfo_num_encoders(); ++enc) {
        kprintf("Encoder %d\n", enc);
        print_status(enc);
        // The status is printed before and after this, so a bit that is 1 in both prints either
        // outlasted the clearing or rose again at once.
        fpga_write(hw_enc_reg(enc, J2K_CLEAR_STATUS), 1);
        print_status(enc);
    }
}

// ---- The monitor

static TAVJ2KCore& core_of(u32 enc) {
    static TAVJ2KCore j2k_enc_cfg;
    // With 4 encoders in 2 banks there are 2 to a bank, and encoder 3 is index 1 of bank 1. The
    // floor of 1 avoids a division by zero when there are fewer encoders than banks. A reference
    // from an earlier call follows to the new encoder, since it is the same object.
    const u32 per_bank = max(cardinfo_num_encoders() / cardinfo_num_banks(), 1u);
    const u32 bank = enc / per_bank, enc_idx = enc % per_bank;
    assert(j2k_enc_cfg.set_encoder_number(bank, enc_idx));
    return j2k_enc_cfg;
}

static void write_video_code(u32 enc) {
    fpga_write(hw_enc_reg(enc, J2K_VIDEO_CODE), encoder(enc).video_code << 8);
}

static void reconfigure(u32 enc) {
    const Encoder e = encoder(enc);  // what changes meanwhile is for the next pass
    // The register takes the ratio 8000 : r in lowest terms, the first number in the upper 16
    // bits. For 70'000 kbit/s, r is 6 * 70 = 420 and g is 20, which gives 400 and 21. A part of a
    // Mbit counts as a whole one.
    const u32 r = 6 * u32((u64(e.kbit_per_s) + 999) / 1000), n = 8000, g = j2k_encoder_gcd(n, r);
    fpga_write(hw_enc_reg(enc, J2K_TS_RATE), n / g * 65536 + r / g);

    // The object still holds the settings of the encoder served before, so format, rates and
    // latency are all set again before configure() sends them.
    TAVJ2KCore& core = core_of(enc);
    core.set_latency_mode(J2KEncCfg::latency_name(e.latency_mode));
    write_video_code(enc);
    core.set_appl(e.format->appl);
    for (u32 field = 0; field < J2KEncCfg::MAX_N_FIELDS; ++field) core.set_alpf(field, e.format->alpf[field]);
    core.set_tlpf(e.format->tlpf);
    core.set_ref_rate(output_frame_rate_num(), output_frame_rate_den());
    core.set_bit_rate((e.kbit_per_s - KBIT_BESIDE_VIDEO) * 1000);
    core.configure();
    // tiles() belongs to this encoder only after configure(), which works out the tiling.
    MPEG2TSMgr::getInstance().updateOutputJ2KDescriptor(enc, core.tiles());
    encoder(enc).idle_passes = 0;
    kprintf("Update Encoder [%u]!\n", enc);
}

// Empties the queue in which the core tells of its frames.
static bool made_frames(u32 enc) {
    constexpr u32 WAS_EMPTY = 0x800, MOST = 4096;
    TAVJ2KCore& core = core_of(enc);
    for (u32 count = 0; count < MOST; ++count) {
        // This read comes first because the flag in 516 tells whether it found the queue empty. An
        // empty queue thus ends the loop at count 0, which means no frame.
        core.rd_reg_536();
        if (core.rd_reg_516() & WAS_EMPTY) return count > 0;
    }
    kprintf("Encoder[%u] queue does not empty\n", enc);
    return false;
}

static void watch(u32 enc) {
    constexpr u32 PASSES_UNTIL_STALLED = 100;
    Encoder& e = encoder(enc);
    // The count goes up by one for each pass without a frame and reaches 100 after about two
    // seconds at the least, as the loop sleeps 20 ms between passes. A frame sets it back to 0.
    if (!made_frames(enc) && e.idle_passes < PASSES_UNTIL_STALLED) {
        ++e.idle_passes;
    } else {
        e.running = true;
        e.idle_passes = 0;
    }
    // With an update pending, the next pass reconfigures anyway and resets the count, so no stall
    // is reported.
    if (e.updates || e.idle_passes != PASSES_UNTIL_STALLED) return;
    kprintf("Encoder[%u] Stalled!!!\n", enc);
    j2k_encoder_dump_ipx_status();
    TAVJ2KCore& core = core_of(enc);
    const u32 frames[] = {core.rd_reg_28(), core.rd_reg_284(), core.rd_reg_540()};
    for (u32 i = 0; i < 3; ++i) kprintf("T%u: %u frames\n", i, frames[i]);
    e.running = false;
    // Any bit would do: it makes the next pass reconfigure the encoder.
    e.updates |= FORMAT;
    ++e.stalls;
}

static void serve(u32 enc) {
    Encoder& e = encoder(enc);
    // Nothing clears `updates` before the start, so the bits add up in whatever order the setters
    // are called. Later a single bit is enough.
    e.started |= e.updates == ALL_SETTINGS;
    if (!e.started) return sleep_ms(10);
    const bool stop_changed = std::exchange(e.stop_changed, false);
    if (e.stop) {
        // Updates that arrive while the encoder is stopped stay pending, and the end of the stop
        // reconfigures it in any case.
        if (stop_changed) core_of(enc).stop();
        return;
    }
    // The bits are taken before reconfigure() reads the settings, so a setter called during its
    // seconds of work raises them for another pass.
    if (std::exchange(e.updates, 0) || stop_changed) e.format ? reconfigure(enc) : core_of(enc).stop();
    if (e.format) watch(enc);
}

u32 j2k_encoder_run(void*) {
    for (;; sleep_ms(20))
        for (u32 enc = 0; enc < cardinfo_num_encoders(); ++enc) serve(enc);
}

void j2k_encoder_init() {
    for (u32 enc = 0; enc < cardinfo_num_encoders(); ++enc) {
        Encoder& e = encoder(enc);
        // Only the code, bit rate and latency mode survive. As `updates` is 0 again, the bit rate
        // and the latency mode must be set anew before the encoder starts; the call below raises
        // FORMAT.
        e = {.video_code = e.video_code, .kbit_per_s = e.kbit_per_s, .latency_mode = e.latency_mode};
        fpga_write(hw_enc_reg(enc, J2K_STREAM_MODE), 0);
        fpga_write(hw_enc_reg(enc, J2K_VIDEO_ON), 0);
        write_video_code(enc);
    }
    j2k_encoder_check_resolution();
    static kthread_t thread;
    // Comes last, so that the thread finds the records already reset.
    kthread_create(&thread, "j2k_enc_mon", 26, j2k_encoder_run, nullptr);
}

}  // namespace mv

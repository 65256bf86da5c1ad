#include "sw/app/output_vertical_isr.h"

#include <utility>

#include "bsp/serial/late_prints.h"
#include "layout/layout_mgr.h"
#include "layout/renderer.h"
#include "lib/dp/tav_dp.h"
#include "lib/fpll/tav_fpll_config.h"
#include "lib/output/capture_control.h"
#include "lib/output/display_output.h"
#include "lib/output/output_capture.h"
#include "lib/scale/uc_scaler.h"
#include "lib/util/quotient.h"
#include "lib/util/trace.h"
#include "libmv/protocols/time/sntp_time.h"
#include "libvisin/input_objects.h"
#include "libvisin/pages/vid_pg_mgr.h"
#include "libvisout/areas/asid_mgr.h"
#include "libvisout/wall/display_wall_sys.h"
#include "libvisout/wall/gfxout_mgr.h"
#include "libvisout/windows/video_manager.h"
#include "libvisout/windows/video_win_mgr.h"
#include "libvisout/windows/window_regions.h"
#include "sw/app/frame_tasks.h"
#include "sw/cardinfo.h"
#include "sw/sdi/reference/genlock.h"
#include "sw/sdi/spartan_words.h"
#include "sw/sdi/tav_hardware.h"
#include "sw/sdi/visin_counts.h"
#include "sw/sdi/visout_hardware.h"
#include "sw/sources/source_manager.h"
#include "sw/sources/vidcfg.h"
#include "sw/sources/video_stream.h"
#include "sw/tav_dma.h"

namespace mv {

// ---- Windows

static u32 miss_divider;  // of the frames in which a window had no stream

// The page that the last frame's scaling has left for a window.
static u32 page_of(const WindowRegion& region, bool* missed) {
    const auto [asid, lsid] = std::pair(region.asid, region.lsid);
    const u32 page = lsid < MAX_VID_STREAMS ? uc_scaler_lsid_current_entry(lsid) : UC_SCALER_NO_PAGE;
    if (page != UC_SCALER_NO_PAGE || ms_stream_mgr().findStream(u16(lsid))) return page;
    if (miss_divider == 0)
        kprintf("%s stream error (asid:%d lsid:%d) \n", "ovisr_update_video_read_pages", asid, lsid);
    *missed = true;
    return page;
}

// A slot is on if there is a page for it. Rectangles, pages and both masks change together, one frame after
// the streams: until then the slots show what they did, from the last pages of its streams.
static void show_windows(u32 output, bool* missed) {
    static u64 in_front[MAX_VID_OUTPUTS];
    u64 on = 0, front = 0;
    u32 slot = 0;
    for (const WindowRegion& region : windowRegions(output)) {
        const u32 page = page_of(region, missed);
        set_field(on, slot, 1, page != UC_SCALER_NO_PAGE);
        set_field(front, slot, 1, region.inFront);
        if (page != UC_SCALER_NO_PAGE) {
            visout::hw_set_win_page(output, slot, page);
            visout::hw_win_update(output, slot);
        }
        ++slot;
    }
    visout::hw_set_windows_enabled(output, on);
    if (std::exchange(in_front[output], front) != front) visout::hw_set_windows_in_front(output, front);
}

static void ovisr_update_video_read_pages() {
    constexpr u32 MISSES_A_PRINT = 10;
    bool missed = false;
    const WindowsGuard windows;
    const StreamsGuard streams;
    for (u32 output = 0; output < cardinfo_num_video_outputs(); ++output) show_windows(output, &missed);
    if (missed) miss_divider = (miss_divider + 1) % MISSES_A_PRINT;
}

// ---- Fields

static struct { u32 frames, in_field_1, mismatches; } field_stats;

u32 oisr_field_share() { return u32(quotient<u64>(u64(field_stats.in_field_1) * 10000, field_stats.frames)); }
void oisr_field_stats_clear() { field_stats.frames = field_stats.in_field_1 = 0; }
u32 oisr_field_mismatch_count() { return field_stats.mismatches; }
void oisr_field_mismatch_clear() { field_stats.mismatches = 0; }

// Whether an interlaced output is in field 1.
static bool count_field() {
    u32 interlaced = 0, in_field_1 = 0;
    for (u32 output = 0; output < cardinfo_num_video_outputs(); ++output) {
        if (!display_output_is_interlaced(output)) continue;
        ++interlaced;
        in_field_1 += hw_get_output_field_bit(output);
    }
    if (0 < in_field_1 && in_field_1 < interlaced && field_stats.mismatches < UINT32_MAX)
        ++field_stats.mismatches;
    if (field_stats.frames == UINT32_MAX) {  // the share stays
        field_stats.frames >>= 24;
        field_stats.in_field_1 >>= 24;
    } else {
        ++field_stats.frames;
        field_stats.in_field_1 += in_field_1 != 0;
    }
    return in_field_1 != 0;
}

// ---- Inputs and their streams. Each input's frame synchroniser takes its step here; the pages that are
// noted beside it, in vidcfg and the streams, are read by nobody.

struct StreamPageRing {
    u32 current = 0, base = 0, size = 2;

    u32 page() const { return base + current; }
    void step() { current = (current + 1) % size; }
};
static StreamPageRing page_rings[MAX_VID_STREAMS];  // by the index of a stream's record

static void choose_read_page(u32 input, u32 rate, bool interlaced, bool field) {
    const visin::VideoInput& video = video_input_of(input);
    visin::VidPgMgr& pages = video.getPageMgr();
    pages.setOutputProperties(rate, interlaced);
    pages.outputEvent(field);
    u32 page;
    bool parity;
    pages.getNextReadPage(&page, &parity);
    if (video.getFormat().link) page *= 2;
    const vidcfg_guard guard;
    vidcfg_set_repeat(input, parity);
    vidcfg_set_read_page(input, u8(page));
}

static void step_streams(u32 input, bool field) {
    StreamManager& streams = ms_stream_mgr();
    for (plist_elem* e = streams.iterateBySource(input); e; e = plistElemNext(e)) {
        VideoStream& stream = *StreamManager::streamOf(e);
        if (!stream.active) continue;
        StreamPageRing& ring = page_rings[stream.index];
        stream.field = field;
        stream.page = ring.page();
        if (stream.hold) continue;
        ring.step();
        streams.incrementCounter(stream.key);
    }
}

// No change comes between the scaling and the regions that show what was scaled.
static void scale_streams(u32 rate, bool field) {
    const WindowsGuard windows;
    const StreamsGuard streams;
    for (u32 input = 0; input < visinit_num_video_inputs(); ++input) step_streams(input, field);
    uc_scaler_assign(rate);
    takeNextWindowRegions();
}

// ---- The clock

// It steps by sixteenths of a second. What is left over counts in 1/16 of 1/numerator seconds.
static void oisr_frame_clock() {
    constexpr u32 STEPS_A_SECOND = 16;
    static u32 left_over;
    left_over += STEPS_A_SECOND * output_frame_rate_den();
    if (left_over < output_frame_rate_num()) return;
    left_over -= output_frame_rate_num();
    sntp_advance(SNTP_SECOND / STEPS_A_SECOND);
}

// ---- The wall

static void update_wall() {
    const WindowsGuard windows;  // who reads them reads the viewports too
    DisplayWallSys::instance().update();
}

static void update_outputs() {
    display_update_all();
    const GfxOutMgr& outputs = GfxOutMgr::instance();
    for (u32 o = 0; o < cardinfo_num_video_outputs(); ++o)
        getVideoWinMgr().setOutputGeometry(outputs.getActiveWidth(o), outputs.getActiveHeight(o),
                                           outputs.getTotalWidth(o), outputs.getTotalHeight(o), o);
}

// While somebody draws or changes a layout, or the clock of another frame rate starts, the wall stays dirty
// for the next frame.
static void apply_display_wall() {
    if (!display_clock_fits()) return output_clock_request();
    const TriedDrawingPause pause;
    if (!pause.taken) return;
    update_wall();
    if (display_clock_fits())
        update_outputs();
    else  // the old rate is back, with a setting that was refused
        DisplayWallSys::instance().setDirty();
    requestInvalidateAll();
}

// ---- A frame

static void oisr_frame_work() {
    const late_prints printed_later;
    ovisr_update_video_read_pages();
    const u32 rate = u32(DisplayWallSys::instance().getRefreshRateHz() + 0.5);
    const bool interlaced = any_output_interlaced(), field = count_field() != interlaced;
    for (u32 input = 0; input < visinit_num_video_inputs(); ++input)
        choose_read_page(input, rate, interlaced, field);
    scale_streams(rate, field);
    VideoManager::instance().wake();
    oisr_frame_clock();
    thumb_capture_request();
    if (DisplayWallSys::instance().isDirty()) apply_display_wall();
    genlock_service();
    audio_meter_request();
}

// Each output's clock follows the level of its DisplayPort FIFO.
static void track_fifo_levels() {
    for (u32 o = 0; o < cardinfo_num_video_outputs(); ++o) {
        const u32 level = TAVDP::getInstance(o).get_dp_rport_config(RPORT_FIFO_LEVEL);
        fpll_config_for(hw_out_to_bank(o), hw_out_idx_from_out(o))->trackFifoLevel(u16(level));
    }
}

u32 oisr_run(u32) {
    constexpr u32 TRACE = 0;
    if (hw_get_output_interrupt_src()) {
        for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank) hw_ack_bank_output_interrupts(bank);
        trace_name(TRACE, "Output ISR");
        trace_begin(TRACE, 0);
        oisr_frame_work();
        trace_end(TRACE, 0);
    }
    capture_control_step();
    track_fifo_levels();
    return cardinfo_num_video_outputs();
}

// ---- The start

void oisr_init() {
    for (StreamPageRing& ring : page_rings) ring = {};
    for (u32 output = 0; output < cardinfo_num_video_outputs(); ++output) {
        hw_reset_output_xcvr(output);
        visout::hw_set_layer_alpha(output, A_MAX);
    }
    late_prints::start(31);
    thumb_capture_start();
    audio_meter_start();
    output_clock_start();
    uc_scaler_init();
    hw_set_spartan_word96(0);
    output_capture_start();
    output_capture_alloc_buffers();
    capture_control_init();
}

void oisr_enable() {
    for (u32 output = 0; output < cardinfo_num_video_outputs(); ++output) hw_enable_output_interrupt(output);
}

}  // namespace mv

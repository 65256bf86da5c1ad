#include "lib/scale/uc_scaler.h"

#include <assert.h>

#include <algorithm>
#include <utility>

#include "lib/scale/freeze_watch.h"
#include "lib/scale/stream_pipeline.h"
#include "lib/scale/tav_scaler_container.h"
#include "lib/scale/uc_scaler_osd.h"
#include "lib/util/number.h"
#include "lib/util/quotient.h"
#include "lib/util/trace.h"
#include "sw/sdi/visin/scalers.h"
#include "sw/sdi/visin_counts.h"

namespace mv {

namespace {

constexpr u64 PIXELS_PER_SECOND = 188'000'000;  // of one scaler
// The pages of further scalers would lie on graphics, thumbnail and captures.
constexpr u32 USED_PER_BANK = 6;
constexpr u32 HISTORY = 8;
constexpr u32 FRAMES_A_CAPTION = 15;

// What an input's captions lie on.
struct CaptionedPicture {
    u32 input = ~0u;
    Rect whole = {}, place = {};  // see ShownPicture

    bool operator==(const CaptionedPicture&) const = default;
};

struct WrittenPage {
    u32 number = UC_SCALER_NO_PAGE;
    u32 input = 0;
    InputRaster raster = {};
};

struct StreamState {
    u32 delay;  // frames from programming a picture to showing it
    u32 scalerMask;
    u32 pipeline;
    bool failureReported;        // since it was placed last
    WrittenPage pages[HISTORY];  // the latest first
};

struct PipelineState {
    bool second_page;            // of its two, it wrote this one last
    CaptionedPicture captioned;  // whose captions it has got
};

struct ScalerState {
    u32 holdOff;  // frames for which it stays with a picture above its budget
    bool busy;    // with such a picture of an earlier frame
    u32 budget;   // pixels left in this frame
    u32 count;
    u32 lsids[UC_SCALER_PIPELINES];
    PipelineState pipelines[UC_SCALER_PIPELINES];
    FreezeWatch watch;
};

struct Job {
    u32 lsid, width, height;
    u32 load;  // pixels
};

}  // namespace

static bool initialised;
static u32 caption_turn;  // the scaler whose captions are refreshed in this frame
static StreamState streams[MAX_VID_STREAMS];
static ScalerState scalers[MAX_SCALERS];

void uc_scaler_init() {
    for (StreamState& stream : streams) stream = {};
    for (u32 bank = 0; bank < visinit_num_banks(); ++bank) visin::hw_enable_scaler_interrupts(bank);
    uc_scaler_osd_init();
    for (ScalerState& scaler : scalers) scaler.holdOff = 0;
    initialised = true;
    puts("UC Scalers Initialized!");
}

u32 uc_scaler_lsid_current_entry(u32 lsid) {
    const StreamState& stream = streams[lsid];
    const WrittenPage& page = stream.pages[stream.delay];
    const bool is_right = stream.scalerMask && page.raster == input_raster(page.input);
    return is_right ? page.number : UC_SCALER_NO_PAGE;
}

u32 uc_scaler_get_lsid_dp(u32 lsid) { return streams[lsid].delay; }
u32 uc_scaler_get_lsid_scaler_mask(u32 lsid) { return streams[lsid].scalerMask; }
u32 uc_scaler_get_lsid_id(u32 lsid) { return streams[lsid].pipeline; }
u32 uc_scaler_get_scaler_bw(u32 scaler) { return scalers[scaler].budget; }
u32 uc_scaler_get_scaler_stream(u32 scaler) { return scalers[scaler].count; }

// ---- Assignment

// The larger of what is read and what is written.
static u32 load_of(const VideoStream& stream) {
    u32 width = input_width_hint(stream.input, 0), height = input_height_hint(stream.input, 0);
    if (stream.hasSoundCrop()) {
        width = to_integer<u32>(stream.pctcrop.w * width + 0.5) & ~1u;
        height = to_integer<u32>(stream.pctcrop.h * height + 0.5);
    }
    return max(u32(stream.width) * stream.height, width * height);
}

// Before its input has written a page there is nothing to show.
static bool has_picture(const VideoStream& stream) {
    return stream.active && input_read_page(stream.input).width;
}

// The heaviest first, equals by their LSIDs.
static const plist* jobs_of(u32 bank, u32 cap) {
    static Job jobs[STREAMS_PER_BANK];
    static FixedPList<STREAMS_PER_BANK> sorted;
    sorted.init();
    for (u32 n = 0; n < STREAMS_PER_BANK; ++n) {
        const u32 lsid = bank * STREAMS_PER_BANK + n;
        const VideoStream* const stream = ms_stream_mgr().findStream(u16(lsid));
        if (!stream) streams[lsid].failureReported = false;
        if (!stream || !has_picture(*stream)) continue;
        Job& job = jobs[n] = {lsid, stream->width, stream->height, load_of(*stream)};
        plist_elem* const lighter = plistFindWith(&sorted, &job, [](const void* listed, const void* key) {
            return int(static_cast<const Job*>(listed)->load >= static_cast<const Job*>(key)->load);
        });
        lighter ? plistAddBefore(&sorted, lighter, &job) : plistAddTail(&sorted, &job);
        streams[lsid].delay = (quotient_up(job.load, cap) - 1) % HISTORY;
    }
    return &sorted;
}

static void begin_frame(u32 cap) {
    u32 busy = 0;
    for (u32 s = 0; s < visinit_num_scalers(); ++s) {
        ScalerState& scaler = scalers[s];
        if (scaler.holdOff) --scaler.holdOff;
        scaler.busy = scaler.holdOff;
        scaler.budget = cap;
        scaler.count = 0;
        std::ranges::fill(scaler.lsids, UC_SCALER_NO_LSID);
        busy |= u32(scaler.busy) << s;
    }
    for (StreamState& stream : streams) {
        // Without a scaler it has lost its pages to other streams.
        if (!stream.scalerMask) std::ranges::fill(stream.pages, WrittenPage());
        stream.scalerMask &= busy;
    }
}

// A picture above the budget takes a whole scaler for several frames, and the next picture another.
static bool place(const Job& job, u32 s, u32 cap) {
    ScalerState& scaler = scalers[s];
    if (scaler.holdOff) return false;
    if (job.load > cap && !scaler.count) {
        scaler.budget = 0;
        scaler.holdOff = quotient_up(job.load, cap);
        streams[job.lsid].scalerMask |= 1 << s;
    } else if (job.load <= scaler.budget && scaler.count < UC_SCALER_PIPELINES) {
        scaler.budget -= job.load;
        streams[job.lsid].scalerMask = 1 << s;
    } else {
        return false;
    }
    scaler.lsids[scaler.count++] = job.lsid;
    return true;
}

static void report_failure(const Job& job) {
    kprintf("%s: stream %d failed to be assigned!\n", "uc_scaler_assign", job.lsid);
    kprintf("\tLSID %d x %d y %d w %d\n", job.lsid, job.width, job.height, job.load);
}

// The scalers take turns.
static void assign_bank(u32 bank, u32 cap) {
    const u32 first = visinit_bank_first_scaler(bank), used = min(visinit_scalers_per_bank(), USED_PER_BANK);
    u32 turn = 0;
    for (const plist_elem* e = plistHead(jobs_of(bank, cap)); e; e = plistElemNext(e)) {
        const Job& job = *static_cast<const Job*>(plistElemData(e));
        bool placed = false;
        for (u32 tries = 0; tries < used && !placed; ++tries) placed = place(job, first + turn++ % used, cap);
        StreamState& stream = streams[job.lsid];
        if (placed)
            stream.failureReported = false;
        else if (!stream.scalerMask && !std::exchange(stream.failureReported, true))
            report_failure(job);
    }
}

void uc_scaler_assign(u32 rate) {
    const u32 cap = u32(PIXELS_PER_SECOND / (rate ? rate : 60));
    begin_frame(cap);
    for (u32 bank = 0; bank < visinit_num_banks(); ++bank) assign_bank(bank, cap);
    for (u32 s = 0; s < visinit_num_scalers(); ++s) {
        if (!scalers[s].busy) uc_scaler_program(s, scalers[s].lsids);
    }
}

// ---- Programming

// Each pipeline has two pages, and one of them is on the air, whichever stream it was written for.
static u32 next_page(const VideoStream& of, InputRaster raster, const TAVScaler::Binding& scaler, u32 p) {
    StreamState& stream = streams[of.key];
    bool& second = scalers[scaler.index].pipelines[p].second_page;
    second = !second;
    stream.pipeline = p;
    std::shift_right(stream.pages, stream.pages + HISTORY, 1);
    stream.pages[0] = {(scaler.localIndex * UC_SCALER_PIPELINES + p) * 2 + second, of.input, raster};
    return stream.pages[0].number;
}

static void refresh_captions(const TAVScaler& out, u32 p, const CaptionedPicture& on, const InputPage& page) {
    const u32 s = out.binding().index;
    const Rect all = {0, 0, s32(page.width), s32(page.height)};
    if (out.getOSDBeforeScale()) return uc_scaler_osd_prog_window(s, p, on.input, all, all);
    uc_scaler_osd_prog_window(s, p, on.input, on.whole, on.place);
}

// They lie on the picture. Those of another one are replaced at once, and stay off until their font has come.
static void show_captions(TAVScaler& out, u32 p, const VideoStream& stream, const ShownPicture& picture,
                          const InputPage& page) {
    const u32 s = out.binding().index;
    const bool wanted = stream.osd && picture.is_seen(stream);
    const CaptionedPicture now = {stream.input, picture.whole, picture.place};
    const CaptionedPicture before =
        std::exchange(scalers[s].pipelines[p].captioned, wanted ? now : CaptionedPicture());
    if (wanted && (s == caption_turn || now != before)) refresh_captions(out, p, now, page);
    out.setOSDEnable(p, wanted && uc_scaler_osd_has_font(s, p));
}

static void add_to_list(TAVScaler& scaler, u32 entry, u32 p) {
    scaler.calcRportScIndex(entry, p);
    scaler.setPipelineSettings(entry);
}

// `local` and `inter` count the pipelines with inputs of the scaler's own bank and of the other.
static bool may_kick(u32 s, u32 local, u32 inter) {
    FreezeWatch& watch = scalers[s].watch;
    if (!local && !inter) {
        watch.idle();
        return false;
    }
    const FreezeWatch::Verdict verdict = watch.work();
    if (verdict.frozen) {
        const u32 bank = ScalerContainer_t::getBankFromOutScaler(s);
        kprintf("scaler %d frozen! cur %d dif %d Resetting...%d\n", s, u32(verdict.now), u32(verdict.silence),
                watch.freezes());
        kprintf("b %d %d s %d %d local %d inter %d\n", bank, !bank, s,
                ScalerContainer_t::getOutScalerRport(s)->binding().localIndex, local, inter);
    }
    return verdict.kick;
}

static void program(u32 s, const u32 lsids[UC_SCALER_PIPELINES]) {
    TAVScaler& out = *ScalerContainer_t::getOutScaler(s);
    TAVScaler* const mux = visinit_num_banks() > 1 ? ScalerContainer_t::getOutScalerRport(s) : nullptr;
    u32 local = 0, inter = 0;
    for (u32 p = 0; p < UC_SCALER_PIPELINES; ++p) {
        const VideoStream* const stream =
            lsids[p] == UC_SCALER_NO_LSID ? nullptr : ms_stream_mgr().findStream(u16(lsids[p]));
        if (!stream) {
            scalers[s].pipelines[p].captioned = {};
            continue;
        }
        const InputRaster raster = input_raster(stream->input);
        const InputPage from = input_read_page(stream->input);
        ShownPicture picture = shown_picture(*stream);
        // Black until the input has written a page of its new raster.
        if (from.raster != raster) picture = picture.below(stream->height);
        const u32 to_page = next_page(*stream, raster, out.binding(), p);
        StreamPipeline{out, mux, p}.program(*stream, picture, from, to_page);
        show_captions(out, p, *stream, picture, from);
        if (visinit_input_to_bank(stream->input) == out.binding().bank)
            add_to_list(out, local++, p);
        else if (mux)
            add_to_list(*mux, inter++, p);
    }
    out.setPipelineDepth(local);
    if (mux) mux->setPipelineDepth(inter);
    if (s == 0) caption_turn = (caption_turn + 1) % FRAMES_A_CAPTION;
    if (!may_kick(s, local, inter)) return;
    out.setVrst();
    if (inter) mux->setVrst();
}

void uc_scaler_program(u32 scaler, const u32 lsids[UC_SCALER_PIPELINES]) {
    constexpr u32 TRACE = 5;
    trace_name(TRACE, "Scaler");
    trace_begin(TRACE, scaler + 1);
    if (initialised) program(scaler, lsids);
    trace_end(TRACE, scaler + 1);
}

void uc_scaler_isr(u32 bank) {
    for (u32 scaler = visinit_bank_first_scaler(bank); scaler < visinit_bank_scaler_end(bank); ++scaler) {
        if (!visin::hw_get_scaler_interrupt(scaler)) continue;
        visin::hw_ack_scaler_interrupt(scaler);
        assert(scaler < MAX_SCALERS);
        scalers[scaler].watch.finished();
    }
}

}  // namespace mv

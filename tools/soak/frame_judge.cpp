/*
 * Compares what the windows of each output should show, by the layout's tree, with where the
 * pixels of that output come from. `watch` loops forever as the body of a `SideBySide`. Every
 * millisecond it notes changes of signals, crowded banks and moved windows; once per frame
 * `look_at` collects the windows, lets `is_left_alone` hold back those that changed lately, and
 * has `judge` probe the rest. The notes must come first, because `look_at` and what it calls read
 * the times and signals they leave behind.
 */
#include "tools/soak/frame_judge.h"

#include <cmath>
#include <utility>

#include "layout/layout_mgr.h"
#include "lib/scale/uc_scaler.h"
#include "libvisin/input_objects.h"
#include "libvisout/wall/gfx_canvas.h"
#include "sw/cardinfo.h"
#include "sw/sources/input_scaler.h"
#include "sw/sources/vidcfg.h"
#include "sw/sources/video_stream.h"
#include "tools/side_by_side.h"

namespace tools {

using namespace mv;
using board::OutputWindow;
using board::PixelOrigin;
using std::to_string;

static bool holds(const Rect& r, Point p) { return rect_contains({p.x, p.y, 1, 1}, r); }

// ---- What should be seen

namespace {
struct Shown {
    const VideoDisplay* window;
    Rect part;  // that its ancestors leave of it
};
}  // namespace

// From the lowest to the topmost.
static void collect(GraphicsNode* node, Rect part, std::vector<Shown>& windows) {
    // A node that is hidden or wholly cut off takes its subtree with it. `part` is a copy, so what
    // is cut here narrows the children but not the siblings.
    if (!node->visible || !rect_intersect(part, node->rect)) return;
    const auto* const window = objectAs<VideoDisplay>(node);
    if (window && window->getLsid() != SourceManager::NO_LSID) windows.push_back({window, part});
    // A copy is sorted, as the tree belongs to the firmware. Children with the same z-order keep
    // the order they have in the tree.
    std::vector<GraphicsNode*> children(node->children->begin(), node->children->end());
    std::ranges::stable_sort(children, {}, &GraphicsNode::zOrder);
    for (GraphicsNode* child : children) collect(child, part, windows);
}

// Beyond the scalers' limits some windows are black. This is well below them.
static bool is_crowded(unsigned bank) {
    // With six scalers the second limit is 9.4 million pixels per frame: four streams of 1920x1080
    // stay below it, five exceed it.
    constexpr uint64_t PIXELS_PER_SECOND = 188'000'000, RATE = 60;
    const unsigned scalers = std::min(cardinfo_scalers_per_bank(), 6u);
    uint64_t streams = 0, pixels = 0;
    for (unsigned n = 0; n < STREAMS_PER_BANK; ++n) {
        const VideoStream* const s = ms_stream_mgr().findStream(u16(bank * STREAMS_PER_BANK + n));
        if (!s) continue;
        ++streams;
        // A stream counts with its own size or that of its input, whichever is larger, so
        // shrinking a big input is not taken for little work.
        pixels += std::max<unsigned>(s->width * s->height,
                                     input_width_hint(s->input, 0) * input_height_hint(s->input, 0));
    }
    return streams > UC_SCALER_PIPELINES * scalers * 3 / 4 || pixels * RATE > PIXELS_PER_SECOND * scalers / 2;
}

// ---- What is seen

const OutputWindow* slot_at(const std::vector<OutputWindow>& slots, Point p) {
    // Searched from the back, so where slots overlap the last one counts as the topmost. The casts
    // make positions signed: 0xFFF0 is read as -16, a slot that begins beyond the edge. The result
    // points into `slots` and lives no longer than it.
    const auto found = std::find_if(slots.rbegin(), slots.rend(), [p](const OutputWindow& slot) {
        return holds({int16_t(slot.x), int16_t(slot.top), slot.width, slot.height}, p);
    });
    return found == slots.rend() ? nullptr : &*found;
}

PixelOrigin origin_at(unsigned output, const OutputWindow* slot, Point p) {
    // Outputs are dealt out to the banks in turn: with two banks, outputs 0 and 2 belong to bank
    // 0.
    if (!slot) return {};
    return board::window_pixel_origin(output % cardinfo_num_banks(), *slot, p.x - int16_t(slot->x),
                                      p.y - int16_t(slot->top));
}

static std::string name_of(const PixelOrigin& origin) {
    // Inputs count from 0 in the code and from 1 in reports.
    const std::string input = "input " + to_string(origin.input + 1);
    if (origin.kind == PixelOrigin::INPUT) return input;
    if (origin.kind == PixelOrigin::DARK_INPUT) return input + ", which has no signal,";
    return origin.kind == PixelOrigin::FAULT ? "magenta" : "black";
}

// ---- Judging. An empty answer: all is well.

// A picture may lie some pixels off its place, and small ones are coarse.
static bool is_off(double seen, int n, int size, int first, int part, bool blurred) {
    constexpr double WHOLE = SourceManager::WHOLE, PIXELS = 6;
    // `seen` is a fraction of the whole picture, so six pixels are converted to that too. In a
    // window 200 wide that shows everything, they make 0.03 and the slack is 0.05. If the crop
    // takes half the width, the same pixels span only 0.015.
    const double slack = (blurred ? 0.1 : 0.02) + PIXELS / size * part / WHOLE;
    return std::abs(seen - (first + (n + 0.5) / size * part) / WHOLE) > slack;
}

static bool is_stretched(unsigned input) {
    return video_input_of(input).settings().aspectMode == visin::ASPECT_DISABLED;
}

static std::string judge_pixel(const PixelOrigin& seen, Point p, const Rect& window, const Rect& crop,
                               unsigned input) {
    const bool stretched = is_stretched(input);
    // A picture that isn't stretched over its window may leave black beside it. Where that lies
    // isn't worked out here, so black passes at every point of such a window.
    if (seen.kind == PixelOrigin::BLACK && !stretched) return "";
    if (seen.kind == PixelOrigin::DARK_INPUT && seen.input == input) return "";
    if (seen.kind != PixelOrigin::INPUT || seen.input != input) return "shows " + name_of(seen);
    const bool blurred = input_blur_get(input),
               cropped_within = rect_contains(crop, VideoDisplay::WHOLE_PICTURE);
    // The crop is spread over the whole window, even if ancestors cut it, hence the position
    // within `window` and not within the visible part. A crop that reaches beyond the picture is
    // not checked for position.
    if (stretched && cropped_within &&
        (is_off(seen.across, p.x - window.x, window.w, crop.x, crop.w, blurred) ||
         is_off(seen.down, p.y - window.y, window.h, crop.y, crop.h, blurred)))
        return "shows another part of its input";
    return "";
}

// A window that is cut may lack the end of its input's name.
static std::string judge_captions(const std::string& captions, unsigned input, bool is_cut) {
    const std::string word = "Input ", name = word + to_string(input + 1);
    const size_t at = captions.find(word);
    // Without the word there is nothing to compare, for instance if captions are off.
    if (at == captions.npos) return "";
    const size_t end = captions.find_first_not_of("0123456789", at + word.size());
    // If the digits run to the end, `end` is `npos` and the rest is taken. For "Input 12", a cut
    // window may read "Input 1", while a whole one must match exactly.
    const std::string seen = captions.substr(at, end - at);
    if (is_cut ? name.starts_with(seen) : name == seen) return "";
    return "has the captions \"" + captions.substr(at) + "\"";
}

std::string FrameJudge::judge(unsigned output, const Setting& w) {
    constexpr int PROBES = 5, EDGE = 4;
    const unsigned bank = output % cardinfo_num_banks();
    const std::vector<OutputWindow> slots = board::output_windows(output);
    const auto place = [](int first, int size, int k) {
        // Five points per direction, the outer ones 4 pixels inside the edges: a size of 101 gives
        // 4, 27, 50, 73 and 96.
        return first + EDGE + std::max(size - 1 - 2 * EDGE, 0) * k / (PROBES - 1);
    };
    for (int n = 0; n < PROBES * PROBES; ++n) {
        const Point p = {place(w.shown.x, w.shown.w, n % PROBES), place(w.shown.y, w.shown.h, n / PROBES)};
        // Points under other windows, or where one has lately been, tell nothing about this one.
        // If that leaves no point at all, the window passes.
        if (std::ranges::any_of(w.covers, [p](const Rect& r) { return holds(r, p); }) ||
            std::ranges::any_of(_visits[output], [p](const Visit& v) { return holds(v.place, p); }))
            continue;
        // Windows are placed on the canvas, slots on the output, which begins at the canvas's
        // corner.
        const Point on_output = {p.x - w.canvas.x, p.y - w.canvas.y};
        const OutputWindow* const slot = slot_at(slots, on_output);
        std::string wrong = judge_pixel(origin_at(output, slot, on_output), p, w.rect, w.crop, w.source);
        if (wrong.empty() && slot)
            wrong = judge_captions(board::window_captions(bank, *slot), w.source, w.shown != w.rect);
        // The first wrong point ends the search, so a window yields one finding per frame at most.
        if (!wrong.empty()) return wrong + " at " + to_string(p.x) + ", " + to_string(p.y);
    }
    return "";
}

// A window's picture may be some columns wider.
static Rect widened(const Rect& r) { return {r.x - 4, r.y, r.w + 8, r.h}; }

// Windows above it, and those below it too unless the two overlap nothing else: the outputs can't tell the
// order of more than two in any case.
static std::vector<Rect> covers_of(size_t n, const std::vector<Shown>& windows) {
    const auto neighbours = [&](size_t of) {
        std::vector<size_t> found;
        for (size_t other = 0; other < windows.size(); ++other)
            if (other != of && rect_overlaps(windows[other].part, windows[of].part)) found.push_back(other);
        return found;
    };
    const std::vector<size_t> around = neighbours(n);
    // If the only neighbour lies below and overlaps nothing else, the overlap is probed as well,
    // and this window must be the one seen there.
    if (around.size() == 1 && around[0] < n && neighbours(around[0]).size() == 1) return {};
    std::vector<Rect> covers;
    for (const size_t other : around) covers.push_back(widened(windows[other].part));
    return covers;
}

// Also of inputs that no window shows yet.
void FrameJudge::note_signals() {
    for (unsigned input = 0; input < board::INPUT_SIGNALS; ++input) {
        const board::InputSignal& now = board::input_signal(input);
        // An input seen for the first time gets the time 0, which `is_steady` takes as settled
        // long ago. Only a later change starts the wait of five seconds.
        Signal& known = _signals.try_emplace(input, Signal{now, 0}).first->second;
        if (known.signal != now) known = {now, board::clock_now};
    }
}

// The firmware tries one standard after the other.
bool FrameJudge::is_steady(unsigned input) const {
    constexpr uint64_t DETECTED = 5 * board::TICKS_PER_S;
    // `at` throws for an input that `note_signals` hasn't met yet.
    const auto& [signal, since] = _signals.at(input);
    return signal.on && (!since || board::clock_now - since > DETECTED);
}

constexpr uint64_t LATELY = 100 * board::TICKS_PER_MS;  // what a frame or two have shown

// Perhaps by a layout that the next one replaces before its frame is judged.
void FrameJudge::note_crowds() {
    // The time is renewed while the crowd lasts, so `look_at` holds back until `LATELY` after its
    // end.
    for (unsigned bank = 0; bank < cardinfo_num_banks(); ++bank)
        if (is_crowded(bank)) _crowded[bank] = board::clock_now;
}

void FrameJudge::note_visits(unsigned output) {
    std::vector<Shown> windows;
    if (GraphicsNode* const root = LayoutMgr::getDisplayRoot(output)) collect(root, root->rect, windows);
    std::erase_if(_windows, [&](const auto& known) {  // one that comes back is a new one
        // `windows` holds those of this output only; without the first condition the windows of
        // the other outputs would be forgotten each time.
        return known.first->output == output &&
               std::ranges::find(windows, known.first, &Shown::window) == windows.end();
    });
    for (const auto& [window, part] : windows) {
        // Also true of most new windows. It is the new place that is noted, so a window that has
        // moved on or vanished before the frame is judged still excuses the pixels it passed over.
        if (std::exchange(_places[window], part) != part)
            _visits[output].push_back({widened(part), board::clock_now});
        // It may have its input back before the next frame.
        const s32 source = window->getSource();
        // Forgetting the window makes `is_left_alone` start its wait anew, even if the source has
        // changed back by then.
        if (std::exchange(_sources[window], source) != source) _windows.erase(window);
    }
    std::erase_if(_visits[output], [](const Visit& v) { return board::clock_now - v.at > LATELY; });
}

// `restless`: nothing on its output can be judged yet.
bool FrameJudge::is_left_alone(const VideoDisplay& window, const Setting& now, bool restless) {
    constexpr uint64_t SETTLED = board::TICKS_PER_S / 2;
    const VideoStream* const stream = ms_stream_mgr().findStream(u16(window.getLsid()));
    Window& known = _windows[&window];
    // Both counters are stored on each call, whether the window is judged or not. The next call
    // compares with them and expects the frame counter to have grown, so this must run no more
    // than once per frame.
    const unsigned frames_before = std::exchange(known.frames, stream ? stream->counter : 0);
    const unsigned turn_before = std::exchange(known.turn, window.getAudioTurn());
    const bool forgiven =
        forgives_new_streams && (known.frames <= frames_before || known.turn != turn_before);
    // Any of these restarts the half second, and a window is judged only after it has passed
    // without one of them.
    if (known.setting != now || forgiven || restless || !is_steady(now.source))
        known = {now, board::clock_now, known.frames, known.turn};
    return board::clock_now - known.since >= SETTLED;
}

void FrameJudge::look_at(unsigned output, Findings& findings) {
    constexpr int TINY = 16;
    GraphicsNode* const root = LayoutMgr::getDisplayRoot(output);
    if (!root) return;
    std::vector<Shown> windows;
    collect(root, root->rect, windows);
    Rect canvas;
    GfxCanvas::canvases()[output].getRect(canvas);
    // The tree has another size than the canvas while one of them lags behind. The windows are
    // still visited below, so that their waits restart.
    const bool restless =
        root->rect != canvas || board::clock_now - _crowded[output % cardinfo_num_banks()] < LATELY;
    for (size_t n = 0; n < windows.size(); ++n) {
        const auto& [window, part] = windows[n];
        const unsigned input = window->getSource();
        // A negative source turns into a huge unsigned number and is skipped here too, before it
        // can serve as an index.
        if (input >= board::INPUT_SIGNALS || std::min(part.w, part.h) < TINY) continue;
        // What can alter the picture belongs in here, as a difference from the last look restarts
        // the wait. `judge` doesn't read the standard, `stretched`, `blurred` or the frame ticks:
        // they serve that comparison alone.
        const Setting now = {.rect = window->rect,
                             .shown = part,
                             .crop = window->getCrop(),
                             .canvas = canvas,
                             .source = input,
                             .standard = vidcfg_get_raster_standard(input),
                             .stretched = is_stretched(input),
                             .blurred = input_blur_get(input),
                             .frame_ticks = board::fpga_frame_ticks(),
                             .covers = covers_of(n, windows)};
        if (!is_left_alone(*window, now, restless)) continue;
        ++judged;
        if (const std::string wrong = judge(output, now); !wrong.empty())
            findings.push_back("output " + to_string(output + 1) + ", the window of input " +
                               to_string(input + 1) + " " + wrong);
    }
}

void FrameJudge::watch(const std::function<void(const Findings&)>& report) {
    constexpr uint64_t WORK = 6 * board::TICKS_PER_MS;
    // The pause is the loop's step, so `continue` passes through it as well. Without it the card,
    // which runs by turns with this, would never get on.
    for (uint64_t last = 0;; SideBySide::pause(board::TICKS_PER_MS)) {
        note_signals();
        note_crowds();
        for (unsigned output = 0; output < cardinfo_num_video_outputs(); ++output) note_visits(output);
        const uint64_t began = board::fpga_frame_began();
        // A frame is judged once, at the first turn at least 6 ms after it began. `last` is set
        // only then, so a frame that is still too young is tried again a millisecond later.
        if (began == last || board::clock_now < began + WORK) continue;
        last = began;
        Findings findings;
        for (unsigned output = 0; output < cardinfo_num_video_outputs(); ++output) look_at(output, findings);
        if (!findings.empty()) report(findings);
    }
}

}  // namespace tools

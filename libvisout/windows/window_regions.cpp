#include "libvisout/windows/window_regions.h"

#include <utility>

#include "lib/util/number.h"
#include "libvisout/areas/asid_mgr.h"
#include "libvisout/wall/gfxout_mgr.h"
#include "libvisout/windows/video_win_mgr.h"
#include "sw/cardinfo.h"
#include "sw/sdi/visout_hardware.h"

namespace mv {

struct output_regions {
    u32 count;
    WindowRegion regions[WINDOW_SLOTS];
};
static output_regions outputs[MAX_VID_OUTPUTS], next_outputs[MAX_VID_OUTPUTS];
static bool has_next;

std::span<const WindowRegion> windowRegions(u32 output) {
    getVideoWinMgr().assertLocked();
    if (output >= MAX_VID_OUTPUTS) return {};
    return {outputs[output].regions, outputs[output].count};
}

static void add_regions(output_regions& out, const Viewport& vp) {
    for (plist_elem* e = getVideoWinMgr().getWindowList(); e && out.count < WINDOW_SLOTS;
         e = plistElemNext(e)) {
        const auto& window = *static_cast<const VideoWindow*>(plistElemData(e));
        Rect part = window.rect();
        if (window.targetDisplay != u32(vp.canvasId) || !rect_intersect(part, vp.onCanvas())) continue;
        const u32 asid = window.streamIds[0];
        out.regions[out.count++] = {.cropX = u32(part.x - window.getX()),
                                    .cropY = u32(part.y - window.getY()),
                                    .outX = part.x - vp.globalX + vp.localX,
                                    .outY = part.y - vp.globalY + vp.localY,
                                    .width = u32(part.w),
                                    .height = u32(part.h),
                                    .window = window.rect(),
                                    .zOrder = window.getZOrder(),
                                    .asid = asid,
                                    .lsid = AsidMgr::instance().getLsid(asid)};
    }
}

static void find_regions(u32 output, output_regions& out) {
    FixedPList<GfxOutBase::MAX_VIEWPORTS> viewports;
    GfxOutMgr::instance().getOutput(output)->getViewports(&viewports);
    out.count = 0;
    for (plist_elem* e = plistHead(&viewports); e; e = plistElemNext(e))
        add_regions(out, *static_cast<const Viewport*>(plistElemData(e)));
}

static bool overlap(const Rect& a, const Rect& b, s32 ignored) {
    Rect common = a;
    return rect_intersect(common, b) && common.w > ignored;
}

// A slot covers those before it, and one in front all others. So a window goes in front where one that is
// drawn before it would cover it. Three pictures on top of one another can't always be told apart like this:
// then it returns false. Overlaps of up to `ignored` columns don't count.
static bool choose_front(output_regions& out, s32 ignored) {
    u8 drawn[WINDOW_SLOTS];
    for (u32 n = 0; n < out.count; ++n) {
        u32 at = n;
        const s32 z = out.regions[n].zOrder;
        for (; at > 0 && out.regions[drawn[at - 1]].zOrder > z; --at) drawn[at] = drawn[at - 1];
        drawn[at] = u8(n);
    }
    bool told_apart = true;
    for (u32 n = 0; n < out.count; ++n) {
        WindowRegion& region = out.regions[drawn[n]];
        region.inFront = false;
        for (const u8 below : std::span(drawn, n)) {
            const WindowRegion& other = out.regions[below];
            const bool later = below > drawn[n];
            if (!(other.inFront || later) || !overlap(other.window, region.window, ignored)) continue;
            region.inFront = true;
            if (other.inFront && later) told_apart = false;
        }
    }
    return told_apart;
}

// A slot gets the whole window's rectangle, not the region's.
static void note_rectangles(u32 output) {
    u32 slot = 0;
    for (const WindowRegion& region : windowRegions(output)) {
        const Rect& w = region.window;
        visout::hw_set_win_horizontal(output, slot, w.x, w.w);
        visout::hw_set_win_vertical(output, slot++, w.y, w.h);
    }
}

// Where the outputs of a second bank would be, a card with one has its inputs.
static u32 num_outputs() { return min<u32>(cardinfo_num_video_outputs(), MAX_VID_OUTPUTS); }

void buildWindowRegions() {
    getVideoWinMgr().assertLocked();
    if (getVideoWinMgr().isChanging()) return;
    for (u32 output = 0; output < num_outputs(); ++output) {
        find_regions(output, next_outputs[output]);
        // Slots are up to so much wider than their windows, so they overlap where these only touch.
        constexpr s32 TOUCH = 4;
        if (!choose_front(next_outputs[output], 0)) choose_front(next_outputs[output], TOUCH);
    }
    has_next = true;
}

void takeNextWindowRegions() {
    getVideoWinMgr().assertLocked();
    if (!std::exchange(has_next, false)) return;
    for (u32 output = 0; output < num_outputs(); ++output) {
        outputs[output] = next_outputs[output];
        note_rectangles(output);
    }
}

}  // namespace mv

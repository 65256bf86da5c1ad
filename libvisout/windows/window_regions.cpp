#include "libvisout/windows/window_regions.h"

#include "libvisout/wall/gfxout_mgr.h"
#include "libvisout/windows/video_win_mgr.h"
#include "sw/sdi/visout_hardware.h"

namespace mv {

struct output_regions {
    u32 count;
    WindowRegion regions[WINDOW_SLOTS];
};
static output_regions outputs[MAX_VID_OUTPUTS];

std::span<const WindowRegion> windowRegions(u32 output) {
    if (output >= MAX_VID_OUTPUTS) return {};
    return {outputs[output].regions, outputs[output].count};
}

static void add_regions(output_regions& out, const Viewport& vp) {
    for (plist_elem* e = getVideoWinMgr().getWindowList(); e && out.count < WINDOW_SLOTS;
         e = plistElemNext(e)) {
        const auto* const window = static_cast<const VideoWindow*>(plistElemData(e));
        Rect part = window->rect();
        if (window->targetDisplay != u32(vp.canvasId) || !rect_intersect(part, vp.onCanvas())) continue;
        out.regions[out.count++] = {.cropX = u32(part.x - window->getX()),
                                    .cropY = u32(part.y - window->getY()),
                                    .outX = part.x - vp.globalX + vp.localX,
                                    .outY = part.y - vp.globalY + vp.localY,
                                    .width = u32(part.w),
                                    .height = u32(part.h),
                                    .window = window};
    }
}

static void find_regions(u32 output) {
    FixedPList<GfxOutBase::MAX_VIEWPORTS> viewports;
    GfxOutMgr::instance().getOutput(output)->getViewports(&viewports);
    outputs[output].count = 0;
    for (plist_elem* e = plistHead(&viewports); e; e = plistElemNext(e))
        add_regions(outputs[output], *static_cast<const Viewport*>(plistElemData(e)));
}

// A slot gets the whole window's rectangle, not the region's.
static void program_slots(u32 output) {
    VideoWindow unused;
    unused.setSize(32, 32);
    const std::span<const WindowRegion> regions = windowRegions(output);
    for (u32 slot = 0; slot < WINDOW_SLOTS; ++slot) {
        const WindowRect& w = slot < regions.size() ? *regions[slot].window : unused;
        visout::hw_set_win_horizontal(output, slot, w.getX(), w.getWidth());
        visout::hw_set_win_vertical(output, slot, w.getY(), w.getHeight());
        visout::hw_set_window_enable(output, slot, w.isVisible());
        visout::hw_set_window_z(output, slot, w.getZOrder());
    }
}

// Only outputs that the card has: where those of a second bank would be, a single one has its inputs.
void buildWindowRegions(u32 numOutputs) {
    getVideoWinMgr().lock();
    for (u32 output = 0; output < numOutputs && output < MAX_VID_OUTPUTS; ++output) {
        find_regions(output);
        program_slots(output);
    }
    getVideoWinMgr().unlock();
}

}  // namespace mv

// How the wall's settings become canvases, viewports and the settings of the graphics outputs.
#include <assert.h>

#include "libvisout/scene/background.h"
#include "libvisout/wall/display_wall_sys.h"
#include "libvisout/wall/gfx_canvas.h"
#include "libvisout/wall/gfxout_mgr.h"
#include "libvisout/wall/pix_buf_allocator.h"
#include "sw/display_hooks.h"

namespace mv {

// ---- Modes

struct wall_shape {
    u32 cols, rows;  // outputs that share a canvas
    bool is_grid;
};
static constexpr wall_shape shapes[] = {
    {1, 1, true},   // WALL_1TO1
    {2, 2, true},   // WALL_2X2
    {4, 1, true},   // WALL_4X1
    {1, 4, true},   // WALL_1X4
    {1, 1, false},  // WALL_CUSTOM
    {4, 2, false},  // 5
    {2, 4, false},  // 6
    {8, 1, false},  // 7
    {1, 8, false},  // 8
    {1, 2, true},   // WALL_1X2
    {2, 1, true},   // WALL_2X1
    {1, 1, false},  // WALL_NONE and above
};
static const wall_shape& shape_of(u32 mode) { return shapes[min<u32>(mode, WALL_NONE)]; }

int DisplayWallSys::getWallGrid(u32& cols, u32& rows) const {
    const wall_shape& shape = shape_of(_working.wallMode);
    if (!shape.is_grid) return -1;
    cols = shape.cols;
    rows = shape.rows;
    return 0;
}

static void assign_backgrounds(u32 mode) {
    const wall_shape& shape = shape_of(mode);
    const u32 canvases = shape.cols * shape.rows == 1 ? GfxCanvas::COUNT : 1;
    Background::assignBuffers(canvases, shape.cols * Background::MAX_WIDTH,
                              shape.rows * Background::MAX_HEIGHT);
}

// ---- Canvases and viewports

// False: the pool has no room for `count` of its size.
static bool setup_canvas(const WallConfig& config, u32 i, u64 width, u64 height, u32 count) {
    const u32 share = PixBufAllocator::CAPACITY / count;
    if (width > share || height > share || round_up(width, GfxCanvas::LINE_ALIGNMENT) * height > share)
        return false;
    GfxCanvas::canvases()[i].setup(config.canvasX[i], config.canvasY[i], config.canvasWidth[i],
                                   config.canvasHeight[i], width, height);
    return true;
}

void DisplayWallSys::addViewport(u32 output, u32 x, u32 y, const Viewport& place) {
    Viewport* const vp = _viewports.allocate();
    assert(vp != NULL);
    const u32 id = vp->id;
    *vp = place;
    vp->id = id;
    GfxOutMgr::instance().getOutput(output)->attachViewportToCell(vp, x, y);
}

int DisplayWallSys::configure1to1Wall(const WallConfig& config, u32 scaleH, u32 scaleV, u32 i) {
    puts(__func__);
    const u32 width = raster_hactive_scaled(config.resolution[i], config.cellCols[i], scaleH);
    const u32 height = raster_vactive_scaled(config.resolution[i], config.cellRows[i], scaleV);
    if (!setup_canvas(config, i, width, height, config.canvasCount)) return -1;
    GfxOutMgr::instance().getOutput(i)->releaseViewports(_viewports);
    addViewport(i, 0, 0, {0, 0, 0, 0, width, height, s32(i), 0});
    return 0;
}

// All outputs are cut up by the settings of the first.
int DisplayWallSys::configureWallGrid(const WallConfig& config, u32 scaleH, u32 scaleV) {
    GfxOutMgr& outputs = GfxOutMgr::instance();
    const wall_shape& shape = shape_of(config.wallMode);
    const u32 cols = config.cellCols[0], rows = config.cellRows[0];
    const u32 width = raster_hactive_scaled(config.resolution[0], cols, scaleH);
    const u32 height = raster_vactive_scaled(config.resolution[0], rows, scaleV);
    const u64 canvasW = width * shape.cols + u64(cols * shape.cols - 1) * config.hGap[0];
    const u64 canvasH = height * shape.rows + u64(rows * shape.rows - 1) * config.vGap[0];
    kprintf("%s: canvas dims = %ux%u (%ux%u)\n", __func__, u32(canvasW), u32(canvasH), width, height);
    if (!setup_canvas(config, 0, canvasW, canvasH, 1)) return -1;

    for (u32 o = 0; o < MAX_VID_OUTPUTS; ++o) outputs.getOutput(o)->releaseViewports(_viewports);
    const u32 cellW = width / cols, cellH = height / rows;
    for (u32 o = 0; o < shape.cols * shape.rows; ++o) {
        for (u32 y = 0; y < rows; ++y) {
            for (u32 x = 0; x < cols; ++x) {
                const s32 left = (o % shape.cols * cols + x) * (cellW + config.hGap[0]);
                const s32 top = (o / shape.cols * rows + y) * (cellH + config.vGap[0]);
                addViewport(o, x, y, {left, top, s32(x * cellW), s32(y * cellH), cellW, cellH, 0, 0});
            }
        }
    }
    return 0;
}

// ---- One output

// The lowest divisor at which the graphics link carries the output; 0: there is none.
static u32 scale_for_link(const WallConfig& config, u32 i) {
    const u32 raster = config.resolution[i], rate = config.refreshRate;
    const u32 cols = config.cellCols[i], rows = config.cellRows[i];
    for (u32 scale = 1; scale <= 2; ++scale) {
        const int room = visout_null_hook_a(
            raster_vtotal_scaled(raster, rows, scale), raster_htotal_scaled(raster, cols, scale),
            raster_hactive_scaled(raster, cols, scale), visout_null_hook_b(rate), visout_null_hook_c(rate));
        kprintf("Tried scale %u for out %d resstd %u  refrate %u cells %ux%u\n", scale, i, raster, rate, cols,
                rows);
        if (room >= 0) return scale;
    }
    puts("UHOH! not enough GLink bandwidth");
    return 0;
}

int DisplayWallSys::configureOutput(WallConfig& config, u32 i) {
    GfxOutMgr& outputs = GfxOutMgr::instance();
    if (outputs.isResolutionSupported(config.resolution[i]) < 0) config.resolution[i] = _active.resolution[i];
    if (outputs.isGridSupported(config.cellCols[i], config.cellRows[i]) < 0) return -1;
    const u32 mode = config.wallMode;
    u32 scaleH = _customScaleH, scaleV = _customScaleV;
    if (mode != WALL_CUSTOM) scaleH = scaleV = scale_for_link(config, i);
    if (!scaleH) return -1;
    if (mode == WALL_1TO1 && configure1to1Wall(config, scaleH, scaleV, i) < 0) return -1;

    outputs.setResolution(config.resolution[i], i);
    outputs.setRefreshRate(config.refreshRate, i);
    outputs.setScale(scaleH, scaleV, i);
    outputs.setOutputGrid(config.cellCols[i], config.cellRows[i], i);
    const bool makes_grid = i == 0 && mode != WALL_1TO1 && shape_of(mode).is_grid;
    return makes_grid ? configureWallGrid(config, scaleH, scaleV) : 0;
}

// What becomes active of an output, and what it gets back when it is refused.
static void copy_output(WallConfig& to, const WallConfig& from, u32 i) {
    to.canvasX[i] = from.canvasX[i];
    to.canvasY[i] = from.canvasY[i];
    to.canvasWidth[i] = from.canvasWidth[i];
    to.canvasHeight[i] = from.canvasHeight[i];
    to.cellCols[i] = from.cellCols[i];
    to.cellRows[i] = from.cellRows[i];
    to.resolution[i] = from.resolution[i];
    to.refreshRate = from.refreshRate;
    to.wallMode = from.wallMode;
}

int DisplayWallSys::updateOutput(WallConfig& config, u32 i) {
    const int result = configureOutput(config, i);
    if (result < 0) {
        copy_output(config, _active, i);
        copy_output(_working, _active, i);
        configureOutput(config, i);
    }
    if (config.wallMode != _active.wallMode) assign_backgrounds(config.wallMode);
    if (config.hOffset[i] != _active.hOffset[i]) visout_null_hook_d(config.hOffset[i], i);
    if (config.vOffset[i] != _active.vOffset[i]) visout_null_hook_e(config.vOffset[i], i);
    puts("Display Wall System - Update");
    copy_output(_active, config, i);
    _active.canvasCount = config.canvasCount;
    return result;
}

// ---- All of them

bool DisplayWallSys::differs(const WallConfig& config) const {
    WallConfig applied = _active;
    for (u32 i = 0; i < _numOutputs; ++i) {
        copy_output(applied, config, i);
        applied.hGap[i] = config.hGap[i];
        applied.vGap[i] = config.vGap[i];
    }
    return applied != _active;
}

int DisplayWallSys::update() {
    assert_held(canvasMutex());
    _dirty = false;  // what is set from here on waits for the next update
    WallConfig config = _working;
    if (!differs(config)) return 0;
    dumpConfig();
    GfxCanvas::releaseAll();
    int result = 0;
    for (u32 i = 0; i < _numOutputs; ++i) result = updateOutput(config, i);
    GfxOutMgr::instance().applyConfiguration();
    return result;
}

}  // namespace mv

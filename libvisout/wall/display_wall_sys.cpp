// The wall's settings and their dumps. display_wall_update.cpp applies them, display_wall_nv.cpp stores them.
#include "libvisout/wall/display_wall_sys.h"

#include "libvisout/wall/gfx_canvas.h"
#include "libvisout/wall/gfxout_mgr.h"
#include "libvisout/wall/wall_calls.h"
#include "sw/tav_dma.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

static constinit DisplayWallSys wall;
DisplayWallSys& DisplayWallSys::instance() { return wall; }

kmutex_t* DisplayWallSys::canvasMutex() {
    static ready_mutex mutex;
    return &mutex;
}

u32 wall_resolution(u32 output) { return wall.getResolution(output); }
u32 wall_refresh_rate() { return wall.getRefreshRate(); }
u32 wall_next_refresh_rate() { return wall.getNextRefreshRate(); }
void wall_change_mode(u32 output, u32 raster, u32 rate) { wall.changeMode(output, raster, rate); }
void wall_set_dirty() { wall.setDirty(); }

void DisplayWallSys::init(u32 numOutputs) {
    puts("Initializing Display Wall System");
    _numOutputs = min<u32>(numOutputs, MAX_VID_OUTPUTS);
    _customScaleH = _customScaleV = 1;
    loadDefaults();
    GfxOutMgr::instance().init();
    _viewports.init();
}

void DisplayWallSys::loadDefaults() {
    puts("Loading Display Wall Defaults");
    _active = _working = {};
    _active.wallMode = WALL_NONE;  // so that the next update finds a difference
    _working.refreshRate = DEFAULT_FRAME_RATE;
    _working.canvasCount = _numOutputs;
    for (u32 i = 0; i < _numOutputs; ++i) {
        _working.resolution[i] = DEFAULT_RASTER;
        _working.cellCols[i] = _working.cellRows[i] = 1;
        _mode3D[i] = 0;
    }
    setDirty();
}

// ---- Settings

int DisplayWallSys::setResolution(so_res_t raster, u32 output) {
    if (output >= MAX_VID_OUTPUTS || raster >= RASTERS) return -1;
    _working.resolution[output] = raster;
    return changed();
}

int DisplayWallSys::setRefreshRate(so_frm_rate_t index) {
    if (index >= FRAME_RATES) return -1;
    _working.refreshRate = index;
    return changed();
}

int DisplayWallSys::setCanvas(u32 output, s32 x, s32 y, u32 width, u32 height) {
    if (output >= MAX_VID_OUTPUTS) return -1;
    waitUntilApplied();
    WallConfig& w = _working;
    if (w.canvasX[output] == x && w.canvasY[output] == y && w.canvasWidth[output] == width &&
        w.canvasHeight[output] == height)
        return 0;
    w.canvasX[output] = x;
    w.canvasY[output] = y;
    w.canvasWidth[output] = width;
    w.canvasHeight[output] = height;
    return changed();
}

int DisplayWallSys::setOffsets(s32 h, s32 v, u32 output) {
    if (output >= MAX_VID_OUTPUTS) return -1;
    _working.hOffset[output] = h;
    _working.vOffset[output] = v;
    return changed();
}

int DisplayWallSys::setCellDims(u32 cols, u32 rows, u32 output) {
    if (output >= MAX_VID_OUTPUTS) return -1;
    _working.cellCols[output] = cols;
    _working.cellRows[output] = rows;
    return changed();
}

int DisplayWallSys::setGaps(u32 h, u32 v, u32 output) {
    if (output >= MAX_VID_OUTPUTS) return -1;
    _working.hGap[output] = h;
    _working.vGap[output] = v;
    return changed();
}

int DisplayWallSys::setCustomScale(u32 h, u32 v) {
    if (!h || !v) return -1;
    _customScaleH = h;
    _customScaleV = v;
    return 0;
}

int DisplayWallSys::set3DMode(u32 mode, u32 output) {
    if (output >= MAX_VID_OUTPUTS) return -1;
    _mode3D[output] = mode;
    return changed();
}

void DisplayWallSys::setWallMode(u32 mode) {
    _working.wallMode = mode;
    setDirty();
}

int DisplayWallSys::setWorkingConfig(const WallConfig& config) {
    if (config.refreshRate >= FRAME_RATES) return -1;
    for (const u32 raster : config.resolution)
        if (raster >= RASTERS) return -1;
    _working = config;
    _working.canvasCount = _numOutputs;
    return changed();
}

// Both are there before the wall is dirty, so no frame applies one without the other.
void DisplayWallSys::changeMode(u32 output, so_res_t raster, so_frm_rate_t rate) {
    waitUntilApplied();
    if (output < MAX_VID_OUTPUTS && raster < RASTERS) _working.resolution[output] = raster;
    if (rate < FRAME_RATES) _working.refreshRate = rate;
    setDirty();
}

// The update is done when its caller lets go of the canvases.
void DisplayWallSys::waitUntilApplied() const {
    constexpr u32 LIMIT_MS = 1000;
    const kthread_t* const& holder = canvasMutex()->owner;
    for (u32 ms = 0; ms < LIMIT_MS && (_dirty || (holder && holder != kthread_self())); ++ms) sleep_ms(1);
}

bool DisplayWallSys::isResolutionInterlaced(u32 output) const {
    return raster_std_entry(of(_working.resolution, output)).interlaced;
}

// ---- Transfers

int DisplayWallSys::transferOutput(u32 output) {
    if (output >= _numOutputs) return 0;
    GfxCanvas::canvases()[output].flushDirty();
    GfxOutMgr::instance().getOutput(output)->transferDirty();
    return 0;
}

void DisplayWallSys::transferAll() {
    for (u32 output = 0; output < _numOutputs; ++output) {
        transferOutput(output);
        waitTransfers();
    }
}

void DisplayWallSys::waitTransfers() { dma0_noop_a(0); }

// ---- Dumps

void DisplayWallSys::dump(const WallConfig& config) const {
    for (u32 i = 0; i < _numOutputs; ++i) {
        kprintf("Output %d\n", i);
        kprintf("   Number of Canvases: %u\n", config.canvasCount);
        kprintf("   Wall Mode:          %u\n", config.wallMode);
        kprintf("   Resolution Std:     %u (%s)\n", config.resolution[i],
                raster_std_entry(config.resolution[i]).name);
        kprintf("   Refresh Rate:       %u (%s)\n", config.refreshRate, frame_rate_name(config.refreshRate));
        kprintf("   H,V Offset:         %d,%d\n", config.hOffset[i], config.vOffset[i]);
    }
}

void DisplayWallSys::dumpConfig() const {
    puts("WORKING CONFIGURATION");
    dump(_working);
    puts("ACTIVE CONFIGURATION");
    dump(_active);
}

void DisplayWallSys::dumpCanvases() const {
    puts("Canvas Settings");
    for (u32 i = 0; i < _numOutputs; ++i) {
        kprintf("\nOutput %d\n", i + 1);
        kprintf("  X Offset: %d\n", _working.canvasX[i]);
        kprintf("  Y Offset: %d\n", _working.canvasY[i]);
        kprintf("  Width:    %d\n", _working.canvasWidth[i]);
        kprintf("  Height:   %d\n", _working.canvasHeight[i]);
    }
}

}  // namespace mv

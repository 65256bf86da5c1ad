/*
 * Stores the settings of each output and works out sizes from them whenever asked. The setters
 * check and store, and applyConfiguration then hands rate and raster to the hardware and the
 * resulting size to the output. The cell grid is the exception: setOutputGrid passes it to the
 * output at once. The size getters therefore follow the stored settings, even those not yet
 * applied, while isActive goes by the height that the output was last given.
 */
#include "libvisout/wall/gfxout_mgr.h"

#include <assert.h>

#include "bsp/board_support.h"
#include "sw/standards/raster_std.h"
#include "zyk/kprintf.h"

namespace mv {

GfxOutMgr& GfxOutMgr::instance() {
    static constinit GfxOutMgr manager;
    return manager;
}

void GfxOutMgr::init() {
    constexpr u32 FIRST_ASID = 127;  // and downwards
    for (u32 n = 0; n < MAX_VID_OUTPUTS; ++n) {
        setResolution(0, n);
        setRefreshRate(DEFAULT_FRAME_RATE, n);
        setScale(1, 1, n);
        setOutputGrid(1, 1, n);
    }
    // A second loop, since the sizes come from the settings: while these are still zero, the
    // scale's divisor would be 0. The outputs get the ASIDs 127, 126 and so on.
    for (u32 n = 0; n < MAX_VID_OUTPUTS; ++n)
        _outputs[n].setup(n, getActiveWidth(n), getActiveHeight(n), 1, 1, FIRST_ASID - n, FIRST_ASID - n);
}

// ---- Settings

int GfxOutMgr::isGridSupported(u32 cols, u32 rows) {
    if (cols < 1 || cols > GfxOutBase::MAX_CELLS || rows < 1 || rows > GfxOutBase::MAX_CELLS) return -1;
    // 3 by 2 makes 6 cells and passes; 3 by 3 makes 9 and is refused, though each side is within
    // its limit.
    return cols * rows > GfxOutBase::MAX_VIEWPORTS ? -1 : 0;
}

int GfxOutMgr::setResolution(u32 raster, u32 n) {
    if (n >= MAX_VID_OUTPUTS) return -1;
    _settings[n].resolution = raster;
    return 0;
}

int GfxOutMgr::setRefreshRate(u32 index, u32 n) {
    if (n >= MAX_VID_OUTPUTS || index >= FRAME_RATES) return -1;
    _settings[n].refreshRate = index;
    return 0;
}

int GfxOutMgr::setScale(u32 h, u32 v, u32 n) {
    if (n >= MAX_VID_OUTPUTS || h < 1 || h > 2 || v < 1 || v > 2) return -1;
    _settings[n].scaleH = h;
    _settings[n].scaleV = v;
    return 0;
}

int GfxOutMgr::setOutputGrid(u32 cols, u32 rows, u32 n) {
    kprintf("GfxOutMgr::%s cell dims %ux%u\n", __func__, cols, rows);
    if (n >= MAX_VID_OUTPUTS || isGridSupported(cols, rows) < 0) return -1;
    _settings[n].cellCols = cols;
    _settings[n].cellRows = rows;
    _outputs[n].setCells(cols, rows);
    return 0;
}

void GfxOutMgr::applyConfiguration() {
    for (u32 n = 0; n < MAX_VID_OUTPUTS; ++n) {
        const Settings& s = _settings[n];
        kprintf("GfxOutMgr::applyConfiguration - res = %d %u,%u,%u,%u,%u\n", s.resolution, s.cellCols,
                s.scaleH, s.cellRows, s.scaleV, s.refreshRate);
        // The call names no output, so the rate is set anew in each round and the outputs need to
        // agree on it.
        setSOFrmRate(s.refreshRate);
        setSORes(s.resolution, n);
        // Asks for a full refresh even when the size is the same as before.
        _outputs[n].setResolution(getActiveWidth(n), getActiveHeight(n));
    }
}

// ---- What follows from them

u32 GfxOutMgr::across(RasterSize size, u32 n) const {
    // Cells multiply and the scale divides: 3 columns of a raster 1920 wide at scale 2 make 1920 *
    // 3 / 2 = 2880.
    return n < MAX_VID_OUTPUTS ? size(_settings[n].resolution, _settings[n].cellCols, _settings[n].scaleH)
                               : 0;
}
u32 GfxOutMgr::down(RasterSize size, u32 n) const {
    return n < MAX_VID_OUTPUTS ? size(_settings[n].resolution, _settings[n].cellRows, _settings[n].scaleV)
                               : 0;
}
u32 GfxOutMgr::getActiveWidth(u32 n) const { return across(raster_hactive_scaled, n); }
u32 GfxOutMgr::getActiveHeight(u32 n) const { return down(raster_vactive_scaled, n); }
u32 GfxOutMgr::getTotalWidth(u32 n) const { return across(raster_htotal_scaled, n); }
u32 GfxOutMgr::getTotalHeight(u32 n) const { return down(raster_vtotal_scaled, n); }

u32 GfxOutMgr::getAsid(u32 n) {
    const GfxOutDma* const outp = getOutput(n);
    // Panics for an output above 3, where the setters return -1.
    assert(outp != NULL);
    return outp->getAsid();
}

bool GfxOutMgr::isActive(u32 n) {
    const GfxOutDma* const outp = getOutput(n);
    assert(outp != NULL);
    return outp->getHeight() != 0;
}

void GfxOutMgr::dump() const {
    for (const GfxOutDma& output : _outputs) {
        output.dump();
        putchar('\n');
    }
}

// ---- The list of rasters

static constexpr u8 listed[LISTED_RASTERS] = {0,  4,  1,  2,  5,  7,  8,  9, 10, 11, 12, 20, 19, 21, 17, 13,
                                              18, 22, 23, 24, 25, 26, 16, 6, 27, 28, 29, 30, 32, 33, 40};

u32 raster_list_entry(u32 position) { return position < LISTED_RASTERS ? listed[position] : 0; }

// The inverse of raster_list_entry: raster 4 gives 1, and raster 3, which is not listed, gives 31.
// Test for that before using the result, since raster_list_entry(31) returns raster 0.
u32 raster_list_position(u32 raster) {
    u32 position = 0;
    while (position < LISTED_RASTERS && listed[position] != raster) ++position;
    return position;
}

bool raster_list_is_multi(u32 position) {
    // Takes a position, not a raster: 15 stands for raster 13 and gives true.
    const u32 raster = raster_list_entry(position);
    return raster == 13 || raster == 27 || raster == 29;  // those whose names begin with "multi"
}

}  // namespace mv

// The four graphics outputs, and what the display wall has decided for each: raster, rate, scale and cells.
// Settings reach the outputs with applyConfiguration. An output above 3 is refused, and has no size.
#pragma once
#include "libvisout/wall/gfx_output.h"
#include "sw/fpga_reg_if.h"

namespace mv {

class GfxOutMgr {
  public:
    static GfxOutMgr& instance();

    void init();
    GfxOutDma* getOutput(u32 n) { return n < MAX_VID_OUTPUTS ? &_outputs[n] : nullptr; }

    // These return 0, or -1 and change nothing.
    static int isResolutionSupported(u32 /*raster*/) { return 0; }
    static int isGridSupported(u32 cols, u32 rows);
    int setResolution(u32 raster, u32 n);
    int setRefreshRate(u32 index, u32 n);
    int setScale(u32 h, u32 v, u32 n);  // divisors: 1 or 2
    int setOutputGrid(u32 cols, u32 rows, u32 n);
    void applyConfiguration();

    // Of all its cells together, scaled.
    u32 getActiveWidth(u32 n) const;
    u32 getActiveHeight(u32 n) const;
    u32 getTotalWidth(u32 n) const;
    u32 getTotalHeight(u32 n) const;

    u32 getAsid(u32 n);
    bool isActive(u32 n);
    void dump() const;

  private:
    struct Settings {
        u32 resolution, refreshRate;
        u32 scaleH, scaleV;
        u32 cellCols, cellRows;
    };
    using RasterSize = u32 (*)(u32 raster, u32 numerator, u32 denominator);
    u32 across(RasterSize size, u32 n) const;
    u32 down(RasterSize size, u32 n) const;

    Settings _settings[MAX_VID_OUTPUTS] = {};
    GfxOutDma _outputs[MAX_VID_OUTPUTS];
};

// ---- A choice of the rasters, in the order of a menu
constexpr u32 LISTED_RASTERS = 31;
u32 raster_list_entry(u32 position);   // raster 0 beyond the list
u32 raster_list_position(u32 raster);  // LISTED_RASTERS: it is not listed
bool raster_list_is_multi(u32 position);

}  // namespace mv

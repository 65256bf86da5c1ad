// The settings of the displays, and the canvases and viewports that follow from them. Setters, of any thread,
// change the working copy; the output frame's work sees that it is dirty and makes it the active one with
// `update`. Getters read the active copy.
#pragma once
#include "libvisout/wall/viewport.h"
#include "sw/fpga_reg_if.h"
#include "sw/standards/raster_std.h"
#include "zyk/kmutex.h"

namespace mv {

// Outputs across by down that share canvas 0. Modes 5 to 8 are too large to be built, and show nothing.
enum wall_mode_t : u32 {
    WALL_1TO1 = 0,  // a canvas for each output
    WALL_2X2 = 1,
    WALL_4X1 = 2,
    WALL_1X4 = 3,
    WALL_CUSTOM = 4,  // a scale of one's own, and no canvas
    WALL_1X2 = 9,
    WALL_2X1 = 10,
    WALL_NONE = 11,
};

// Nothing but 32-bit words: they are stored in this order.
struct WallConfig {
    u32 canvasCount;  // always that of the outputs, whatever was stored
    s32 canvasX[MAX_VID_OUTPUTS], canvasY[MAX_VID_OUTPUTS];
    u32 canvasWidth[MAX_VID_OUTPUTS], canvasHeight[MAX_VID_OUTPUTS];
    u32 wallMode;
    so_res_t resolution[MAX_VID_OUTPUTS];
    so_frm_rate_t refreshRate;
    s32 hOffset[MAX_VID_OUTPUTS], vOffset[MAX_VID_OUTPUTS];  // offsets and gaps never become active
    u32 hGap[MAX_VID_OUTPUTS], vGap[MAX_VID_OUTPUTS];        // between cells, on the canvas
    u32 cellCols[MAX_VID_OUTPUTS], cellRows[MAX_VID_OUTPUTS];

    bool operator==(const WallConfig&) const = default;
};

class DisplayWallSys {
  public:
    static DisplayWallSys& instance();

    void init(u32 numOutputs);
    void loadDefaults();

    // ---- Setters return 0, or -1 for an output, raster or rate that there is not.
    int setResolution(so_res_t raster, u32 output);
    int setRefreshRate(so_frm_rate_t index);
    int setCanvas(u32 output, s32 x, s32 y, u32 width, u32 height);  // as changeMode
    int setOffsets(s32 h, s32 v, u32 output);
    int setCellDims(u32 cols, u32 rows, u32 output);
    int setGaps(u32 h, u32 v, u32 output);
    int setCustomScale(u32 h, u32 v);
    int set3DMode(u32 mode, u32 output);
    void setWallMode(u32 mode);
    int setWorkingConfig(const WallConfig& config);
    // For a running wall, from a thread without locks: a refused setting gives way to the applied one, so it
    // waits until what was set before is applied. RASTERS and FRAME_RATES leave theirs as it is.
    void changeMode(u32 output, so_res_t raster, so_frm_rate_t rate);
    void setDirty() { _dirty = true; }
    bool isDirty() const { return _dirty; }
    // Until all that was set is applied, or a second has passed. Call it before any lock, and before what
    // builds on the settings.
    void waitUntilApplied() const;

    // ---- Getters answer 0 for an output above 3.
    u32 getNumOutputs() const { return _numOutputs; }
    u32 getWallMode() const { return _active.wallMode; }
    so_res_t getResolution(u32 output) const { return of(_active.resolution, output); }
    so_frm_rate_t getRefreshRate() const { return _active.refreshRate; }
    double getRefreshRateHz() const { return frame_rate_value(getRefreshRate()) / 100.0; }
    s32 getHOffset(u32 output) const { return of(_active.hOffset, output); }
    s32 getVOffset(u32 output) const { return of(_active.vOffset, output); }
    u32 get3DMode(u32 output) const { return of(_mode3D, output); }
    void getActiveConfig(WallConfig& config) const { config = _active; }
    static constexpr u32 getConfigSize() { return sizeof(WallConfig); }
    // These three are of the working copy.
    so_frm_rate_t getNextRefreshRate() const { return _working.refreshRate; }
    bool isResolutionInterlaced(u32 output) const;
    int getWallGrid(u32& cols, u32& rows) const;  // -1: the mode is no grid

    // ---- `update` carves all canvases and backgrounds anew: its caller holds this mutex and all displays'
    // locks until the displays are invalidated. The renderer holds the mutex while it draws and transfers. It
    // is taken before any display's lock.
    static kmutex_t* canvasMutex();
    int update();  // an output that can't have its new settings keeps its old ones; -1: the last one did
    int transferOutput(u32 output);
    void transferAll();
    void waitTransfers();

    // ---- Records in the settings, which the card doesn't use by itself
    void loadProps();
    void saveProps() const;
    void loadProps3d();
    void saveProps3d() const;
    int readJson();  // 1: it is there. Its values go to the working copy.
    int writeJson() const;

    void dumpConfig() const;
    void dumpCanvases() const;

  private:
    template <class T>
    static T of(const T (&values)[MAX_VID_OUTPUTS], u32 output) {
        return output < MAX_VID_OUTPUTS ? values[output] : 0;
    }
    int changed() {
        setDirty();
        return 0;
    }
    void dump(const WallConfig& config) const;

    bool differs(const WallConfig& config) const;
    int updateOutput(WallConfig& config, u32 i);
    int configureOutput(WallConfig& config, u32 i);
    int configure1to1Wall(const WallConfig& config, u32 scaleH, u32 scaleV, u32 i);
    int configureWallGrid(const WallConfig& config, u32 scaleH, u32 scaleV);
    void addViewport(u32 output, u32 x, u32 y, const Viewport& place);

    bool _dirty = false;
    // Before init the outputs count as those of a new card.
    WallConfig _active = [] {
        WallConfig config = {};
        for (u32& raster : config.resolution) raster = DEFAULT_RASTER;
        config.refreshRate = DEFAULT_FRAME_RATE;
        return config;
    }();
    WallConfig _working = {};
    u32 _numOutputs = 0;
    u32 _customScaleH = 1, _customScaleV = 1;
    u32 _mode3D[MAX_VID_OUTPUTS] = {};
    ViewportPool _viewports;
};

}  // namespace mv

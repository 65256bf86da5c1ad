// Stands in for the composition of the displays: nothing is drawn yet, and the display wall keeps its
// defaults. Whoever builds a piece of it takes its names out of here.
#pragma once
#include "lib/util/types.h"
#include "zyk/kprintf.h"

namespace mv {

constexpr void init_asid_space() {}
class AsidSpaceInterface;
struct AsidMgr {
    static void init(AsidSpaceInterface& /*space*/) {}
};
struct VideoManager {
    static void start(u32 /*outputs*/, int /*priority*/) {}
    static void wake() {}
};
struct VideoWinMgr {
    static void commit() {}
};
struct Background {
    static void allocBuffers() {}
};
constexpr void render_init(int /*priority*/) {}

struct DisplayWallSys {
    static void say() { puts("The display wall is not there yet"); }
    static DisplayWallSys& instance();
    void init(u32 /*outputs*/) {}
    void update() {}
    void setDirty() {}
    bool isDirty() const { return false; }
    void setResolution(u32 /*raster*/, u32 /*output*/) { say(); }
    void setRefreshRate(u32 /*index*/) { say(); }
    u32 getResolution(u32 /*output*/) const { return 5; }  // 720p60
    u32 getRefreshRate() const { return 1; }               // of eight
    double getRefreshRateHz() const { return 59.94; }
    void dumpConfig() const { say(); }
    void dumpCanvases() const { say(); }
};
inline DisplayWallSys& DisplayWallSys::instance() {
    static DisplayWallSys wall;
    return wall;
}
struct GfxCanvas {
    static void dumpAll() {}
};
struct GfxOutMgr {
    static GfxOutMgr instance() { return {}; }
    void dump() const {}
};

}  // namespace mv

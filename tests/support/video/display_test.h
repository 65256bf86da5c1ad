// A card with a display wall and a video manager, but without renderer and frame interrupt: the test paints
// the canvases and plays the frames itself.
#pragma once
#include "board/fpga/outputs/output_picture.h"
#include "libvisout/wall/display_wall_sys.h"
#include "libvisout/wall/gfx_canvas.h"
#include "tests/support/hardware_test.h"

namespace mv {

class DisplayTest : public HardwareTest {
  public:
    static DisplayWallSys& wall() { return DisplayWallSys::instance(); }
    static GfxCanvas& canvas(u32 id) { return GfxCanvas::canvases()[id]; }
    static int apply();      // the wall's settings; returns what its update does
    static void transfer();  // what is dirty, until it has arrived

    // An opaque pattern in which every place of every canvas has another colour.
    static board::Rgb pattern(u32 id, u32 x, u32 y);
    static void paint(u32 id);
    // Where an output's picture first differs from that part of a painted canvas; empty: nowhere.
    static std::string difference(u32 output, u32 id, const Rect& part);

  protected:
    void run_displays(Body body);
};

}  // namespace mv

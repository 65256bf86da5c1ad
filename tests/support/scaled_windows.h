// Windows with streams on a started card, without a layout. It takes the place of the output interrupt and
// does the scalers' share of each frame's work itself, so that it can choose the rate and look between
// frames.
//     ScaledWindows wall;
//     auto& window = wall.open({.input = 20, .width = 640, .height = 360});
//     wall.frames(10);
//     board::Picture shown = wall.picture(window);
#pragma once
#include <list>

#include "board/fpga/picture.h"
#include "sw/sources/source_manager.h"

namespace mv {

class ScaledWindows {
  public:
    struct Request {
        u32 display = 0, input = 0;
        s32 width = 480, height = 270;
        Rect crop = {0, 0, SourceManager::WHOLE, SourceManager::WHOLE};
        Rect visible = {0, 0, width, height};
        bool captions = false;
    };
    struct Window : Request {
        u32 lsid = SourceManager::NO_LSID;
        u32 slot = 0;
    };

    ScaledWindows();
    Window& open(const Request& request);               // without an LSID if the source manager refuses
    bool move(Window& window, const Request& request);  // on its display
    void close(Window& window);
    std::list<Window>& all() { return _windows; }

    // They last 1/60 s each, whatever rate the scalers are told.
    void frames(u32 count, u32 rate = 60);
    static board::Picture picture(const Window& window);  // its visible part, from the slot

  private:
    void give_pages();

    std::list<Window> _windows;
};

}  // namespace mv

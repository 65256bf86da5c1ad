// Video windows with their streams on a started card, without a layout. All lie at the top left corner of
// their display, so look at them one by one.
//     ScaledWindows wall;
//     auto& window = wall.open({.input = 20, .width = 640, .height = 360});
//     wall.frames(10);
//     board::Picture shown = wall.picture(window);
#pragma once
#include <list>

#include "board/fpga/scalers/scaler_pictures.h"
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
        s32 number = 0, asid = -1;
    };

    Window& open(const Request& request);               // hidden if the source manager refuses
    bool move(Window& window, const Request& request);  // it stays on its display
    void close(Window& window);
    std::list<Window>& all() { return _windows; }

    static void frames(u32 count);  // until the work of so many more output frames is done

    // What the window's slot holds: the visible part, and the input's frame that it was made from.
    static board::Picture picture(const Window& window);
    static board::InputFrame source(const Window& window);

  private:
    std::list<Window> _windows;
};

}  // namespace mv

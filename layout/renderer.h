// The thread "render": every 20 ms it brings the layouts up to date, draws what has changed on each display
// and moves it into the outputs' frame buffers. Requests may come from any thread, and hold for the next
// pass.
#pragma once
#include "libvisout/scene/animation.h"

namespace mv {

int render_init(int priority);

// The thread's own work; for others only while it is paused.
void framePass();
void renderOutput(u32 output);
void countFrame();

struct PixelPrintRequest {
    u32 display, x, y;
    bool pending;
};
PixelPrintRequest* render_request_pixel_print(u32 display, u32 x, u32 y);
void requestInvalidateAll();
void setTestOverlay(bool on);  // thin stripes as the first display's background
bool isTestOverlay();
void setRenderPaused(bool on);  // a running pass goes to its end
bool isRenderRunning();

}  // namespace mv

/*
 * Opens video windows directly on the window manager, each fed by a stream that the source manager
 * scales to the requested size. open() allots a window and leaves the rest to move(), which gets
 * the stream, binds it to the window through an asid and commits; close() gives all three back. To
 * look at a window, the hardware slot whose region carries its asid is found first, and the pixels
 * or the source frame are read through that slot. The windows live in a list, so a reference to
 * one stays valid while others come and go.
 */
#include "tests/support/video/scaled_windows.h"

#include <optional>

#include "libvisout/areas/asid_mgr.h"
#include "libvisout/windows/video_win_mgr.h"
#include "libvisout/windows/window_regions.h"
#include "sw/sdi/tav_hardware.h"
#include "zyk/clock.h"

namespace mv {

ScaledWindows::Window& ScaledWindows::open(const Request& request) {
    Window& window = _windows.emplace_back(Window{request});
    window.number = getVideoWinMgr().allocWindow();
    getVideoWinMgr().setTargetDisplay(window.number, window.display);
    move(window, request);
    return window;
}

// After a refusal only lsid has been written: request, asid and geometry stay as they were, and a
// window that was just opened has not been made visible.
bool ScaledWindows::move(Window& window, const Request& r) {
    const u32 display = window.display;
    int error;
    window.lsid = SourceManager::reallocateStream(display, window.lsid, r.input, r.width, r.height, r.crop,
                                                  r.visible, r.captions, &error);
    if (error) return false;
    // The assignment copies the request's display as well, so the window's own is put back: its
    // number and its stream were allotted there.
    static_cast<Request&>(window) = r;
    window.display = display;
    if (window.asid >= 0) AsidMgr::instance().release(window.asid);
    window.asid = AsidMgr::instance().acquire(window.lsid);

    VideoWinMgr& windows = getVideoWinMgr();
    windows.setStreamId(window.number, window.asid, 0);
    windows.sizeWindow(window.number, r.visible.w, r.visible.h);
    windows.setWindowVisible(window.number, true);
    windows.commit();
    return true;
}

void ScaledWindows::close(Window& window) {
    getVideoWinMgr().freeWindow(window.number);
    getVideoWinMgr().commit();
    if (window.asid >= 0) AsidMgr::instance().release(window.asid);
    SourceManager::releaseLsid(window.display, window.lsid);
    // Found by address, since two windows may have equal requests. The caller's reference dangles
    // from here on.
    _windows.remove_if([closed = &window](const Window& w) { return &w == closed; });
}

// The outputs' field bit changes with each frame.
void ScaledWindows::frames(u32 count) {
    constexpr u32 FRAME_WORK_MS = 3;  // with the scalers' interrupts and the video manager's pass
    while (count--) {
        for (const u32 field = hw_get_output_field_bit(0); hw_get_output_field_bit(0) == field;) sleep_ms(2);
        sleep_ms(FRAME_WORK_MS);
    }
}

// Windows with the same area and size show the same, so any of them will do. None: its slot is off.
static std::optional<board::OutputWindow> slot_of(const ScaledWindows::Window& w) {
    constexpr u32 WINDOWS_ON = 0x13;
    const u32 bank = hw_out_to_bank(w.display), block = hw_out_idx_from_out(w.display);
    const WindowsGuard windows;
    const auto regions = windowRegions(w.display);
    for (u32 slot = 0; slot < regions.size(); ++slot) {
        if (regions[slot].asid != u32(w.asid)) continue;
        // Bit n of the register stands for slot n. A slot that is off does not end the search, for
        // a later one may carry the same asid.
        if (board::fpga_output_register(bank, block, WINDOWS_ON) >> slot & 1)
            return board::fpga_output_window(bank, block, slot);
    }
    return {};
}

board::Picture ScaledWindows::picture(const Window& w) {
    const auto slot = slot_of(w);
    return slot ? board::window_picture(hw_out_to_bank(w.display), *slot)
                : board::Picture(w.visible.w, w.visible.h);
}

board::InputFrame ScaledWindows::source(const Window& w) {
    const auto slot = slot_of(w);
    return slot ? board::page_frame(hw_out_to_bank(w.display), slot->page) : board::InputFrame();
}

}  // namespace mv

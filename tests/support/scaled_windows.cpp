/*
 * Stands in for the output interrupt: each frame gives the open windows slots and pages, tells
 * each input's page manager of an output event, lets the scalers and the thumbnail manager assign
 * their work, then waits for the frame's end. Windows live in a list, so the references from
 * open() stay good until close(). A slot is dealt only in give_pages(), so picture() needs a frame
 * after open().
 */
#include "tests/support/scaled_windows.h"

#include "board/fpga/scalers/scaler_pictures.h"
#include "lib/scale/tav_thumbnail_manager.h"
#include "lib/scale/uc_scaler.h"
#include "libvisin/pages/vid_pg_mgr.h"
#include "libvisin/video_input.h"
#include "sw/cardinfo.h"
#include "sw/sdi/input_table.h"
#include "sw/sdi/tav_hardware.h"
#include "sw/sdi/visout_hardware.h"
#include "zyk/clock.h"

namespace mv {

constexpr u32 FRAME_RATE = 60;

ScaledWindows::ScaledWindows() {
    for (u32 output = 0; output < cardinfo_num_video_outputs(); ++output) hw_disable_output_interrupt(output);
}

ScaledWindows::Window& ScaledWindows::open(const Request& request) {
    Window& window = _windows.emplace_back(Window{request});
    move(window, request);
    return window;
}

bool ScaledWindows::move(Window& window, const Request& r) {
    int error;
    // The window's old LSID goes in and the answer replaces it even when the call fails. A refused
    // move thus keeps the old request beside the new LSID.
    window.lsid = SourceManager::reallocateStream(window.display, window.lsid, r.input, r.width, r.height,
                                                  r.crop, r.visible, r.captions, &error);
    if (error) return false;
    // The assignment below overwrites the whole request, display included, so a window stays on
    // the display it was opened on whatever `r` names.
    const u32 display = window.display;
    static_cast<Request&>(window) = r;
    window.display = display;
    return true;
}

void ScaledWindows::close(Window& window) {
    SourceManager::releaseLsid(window.display, window.lsid);
    // Windows are told apart by address, as two may have equal requests. The caller's reference is
    // dead after this.
    _windows.remove_if([closed = &window](const Window& w) { return &w == closed; });
}

void ScaledWindows::give_pages() {
    u32 slots[MAX_VID_OUTPUTS] = {};
    for (Window& w : _windows) {
        if (w.lsid == SourceManager::NO_LSID) continue;
        // Slots count up per display in list order: windows on displays 0, 1, 0 get slots 0, 0, 1.
        // After a close, later windows on that display move up.
        w.slot = slots[w.display]++;
        visout::hw_set_win_horizontal(w.display, w.slot, 0, w.visible.w);
        visout::hw_set_win_vertical(w.display, w.slot, 0, w.visible.h);
        visout::hw_set_win_page(w.display, w.slot, uc_scaler_lsid_current_entry(w.lsid));
        visout::hw_win_update(w.display, w.slot);
    }
}

void ScaledWindows::frames(u32 count, u32 rate) {
    while (count--) {
        timeout_t frame_end = {};
        // Set before the work, so that the work is part of the 1/60 s and doesn't lengthen it.
        timeout_in_hz(&frame_end, FRAME_RATE);
        give_pages();
        for (u32 input = 0; input < cardinfo_num_video_inputs(); ++input) {
            visin::VidPgMgr& pages = visin_input_table()->get(input)->getPageMgr();
            pages.setOutputProperties(FRAME_RATE, false);
            pages.outputEvent(false);
        }
        uc_scaler_assign(rate);
        TAVThumbnailManager::getInstance().read();
        TAVThumbnailManager::getInstance().assign();
        timeout_complete(&frame_end);
    }
}

board::Picture ScaledWindows::picture(const Window& w) {
    const u32 bank = hw_out_to_bank(w.display);
    return board::window_picture(bank,
                                 board::fpga_output_window(bank, hw_out_idx_from_out(w.display), w.slot));
}

}  // namespace mv

/*
 * Runs the panel from a single thread that sleeps 100 ms a round, polls the three buttons and then
 * draws. With no current item the text scrolls and select opens the menu; otherwise the buttons
 * act on the item, and select replaces it with the item it returns, or closes the menu on null. A
 * button compares one poll with the one before, so each is polled once a round, used or not.
 */
#include "sw/leddm/leddm.h"

#include <cstring>

#include "lib/util/format.h"
#include "lib/util/text.h"
#include "sw/cardinfo.h"
#include "sw/leddm/leddm_menu.h"
#include "sw/leddm/panel_display.h"
#include "sw/netcfg.h"
#include "sw/sdi/spartan_words.h"
#include "zyk/clock.h"
#include "zyk/kthread.h"

namespace mv {

u32 leddm_reboot_needed;

// ---- Buttons

class Button {
  public:
    explicit Button(bool (*is_down)()) : _is_down(is_down) {}

    void poll() {
        const bool was_down = _down;
        _down = _is_down();
        _pressed = _down && !was_down;
        // The time is taken only on the change from up to down, so holding a button doesn't
        // restart the 500 ms.
        if (_pressed) _since = uptime_ms();
    }
    bool pressed() const { return _pressed; }  // since the poll before
    bool steps() const {                       // with every poll once it has been held
        constexpr u32 HOLD_MS = 500;
        return _pressed || (_down && uptime_ms() > _since + HOLD_MS);
    }

  private:
    bool (*_is_down)();
    bool _down = false, _pressed = false;
    u64 _since = 0;
};

// ---- The text that scrolls by

static void compose_text(char* text, u32 size) {
    if (leddm_reboot_needed) {
        strrcpy(text, "PLEASE REBOOT CARD   ", size);
        return;
    }
    char address[16];
    netcfg_format_ip(address, sizeof address, 0);
    ksnprintf(text, size, "%s %s IP:%s   ", cardinfo_model_name(), cardinfo_build_version(), address);
}

static void scroll_text() {
    constexpr u32 STEP_MS = 400, LAST_SHOWN = 4;  // characters that the last step still shows
    static u64 last_step;
    static u32 offset;
    if (uptime_ms() <= last_step + STEP_MS) return;
    char text[128];
    compose_text(text, sizeof text);
    leddm_show_text(text, offset);
    // Offsets stop where four characters remain: a text of 21 characters gives 21 - 4 + 1 = 18
    // steps, 0 to 17. A text of three would make the divisor 0, but the fixed parts alone are
    // longer.
    offset = (offset + 1) % (u32(std::strlen(text)) - LAST_SHOWN + 1);
    last_step = uptime_ms();
}

// ---- The thread

static u32 leddm_thread(void*) {
    Button up(hw_dip_switch_bit9), down(hw_dip_switch_bit8), select(hw_dip_switch_bit10);
    PanelMenuItem* item = nullptr;  // none: the menu is closed
    panel_display_clear();
    for (;; sleep_ms(100)) {
        for (Button* button : {&up, &down, &select}) button->poll();
        if (!item) {
            // The press that opens the menu isn't passed on to the item it opens.
            if (select.pressed()) item = &leddm_menu;
        } else {
            if (up.steps()) item->up();
            if (down.steps()) item->down();
            if (select.pressed()) item = item->select();
        }
        item ? item->show() : scroll_text();
    }
}

int leddm_start(int priority) {
    static kthread_t thread;
    return kthread_create_stack(&thread, "leddm", priority, leddm_thread, nullptr, 0x40000);
}

}  // namespace mv

// Objects bound to drivers on a started card. The test makes the frames, and may say what an input's status
// is in each:
//     LabelObj* label = bound<LabelObj>(DRIVER_STATUS, params, window(1, 0));
//     frame([](input_status_t& status) { status.tsid = 5; });
#pragma once
#include "layout/drivers/data_driver.h"
#include "layout/objects/label_obj.h"
#include "layout/objects/video/video_display.h"
#include "libmv/protocols/umd_store.h"
#include "mpi/services/input_states.h"
#include "tests/layout/layout_test.h"

namespace mv {

// Takes a fault by its key; "vid_black", for example, is number 3 in the console dump.
inline FaultTrigger::Entry fault(const char* key) { return {TRIGGER_VIDEO, faultKeyIndex(key)}; }
// The number counts from 1: vgpi(1) is the input that vgpi_state_set(0, ...) switches.
inline FaultTrigger::Entry vgpi(u32 number) { return {TRIGGER_VGPI, number}; }

// The entries are copied into the list's own array without a bounds check, so they must fit it.
inline FaultTrigger list_of(std::vector<FaultTrigger::Entry> entries, u32 mode = TRIGGER_OR) {
    FaultTrigger list = {mode, u32(entries.size())};
    std::ranges::copy(entries, list.entries);
    return list;
}

// Works on its own copy of params, so a caller can extend shared settings without changing them.
// The channels must fit the array in DriverParams.
inline DriverParams with_channels(std::vector<u16> channels, DriverParams params = {}) {
    params.channelCount = channels.size();
    std::ranges::copy(channels, params.channels);
    return params;
}

template <u32 N>
std::string text(const ShortText<N>& text) {
    // Makes one char per code and no UTF-8, so comparisons work for ASCII texts.
    return {text.codes, text.codes + text.length};
}
inline std::string text(const LabelObj* label) { return text(label->getText()); }

// Sends one line of record id, as a protocol would. The update is initialised before its fields
// are filled, and a text longer than the buffer is cut. Bits 2 and 3 of colour choose the border
// colour of a label.
inline void set_umd_text(u32 id, u32 line, const std::string& text, s32 colour, s32 justification = 0) {
    UmdUpdate update = {};
    umd_update_init(&update);
    update.line_select[line] = 1;
    update.color = colour;
    update.justification[line] = justification;
    update.text_length = text.copy(update.text, sizeof update.text);
    umd_apply_update_one(&update, id);
}
// Here index counts from 0, while DriverParams::tallyIndex counts from 1.
inline void set_umd_tally(u32 id, u32 index, s32 value) {
    UmdUpdate update = {};
    umd_update_init(&update);
    update.tally[index] = value;
    umd_apply_update_one(&update, id);
}

// Places in DriverParams::levels. They are not the LEVEL_ values, which also include a normal
// level.
constexpr u32 MINOR = 0, MAJOR = 1, CRITICAL = 2;

class DriverTest : public LayoutTest {
  public:
    static VideoDisplay* window(u32 id, s32 input, const Rect& place = {0, 0, 320, 180}) {
        VideoDisplay* const video = add<VideoDisplay>(id, place);
        video->setSource(input, false);
        return video;
    }

    // Validates at once, so that the window is found and the text is in place without waiting for
    // a frame.
    static void bind(GraphicsNode* object, u32 driver, const DriverParams& params = {}) {
        DataDriverMgr::setDriver(object, driver, params);
        DataDriverMgr::validateAll();
    }

    // Ids count from 1000.
    template <class T>
    static T* bound(u32 driver, const DriverParams& params = {}, GraphicsNode* parent = nullptr,
                    const Rect& place = {20, 20, 200, 100}) {
        // Ids follow the order of creation, which lets a test name an object by number. Without a
        // parent the object goes into the root of display 0.
        T* const object = add<T>(_nextId++, place, parent ? parent : LayoutMgr::getDisplayRoot(0));
        bind(object, driver, params);
        return object;
    }

    // The drivers' part of a pass. Input 0 has an empty status but for what is said; the others have their
    // own.
    static void frame(const std::function<void(input_status_t&)>& say = [](input_status_t&) {}) {
        prot_umd_input_states_build();
        // Must stand between building the states and updating the drivers, which read them. The
        // status is emptied first, so what one frame says does not last into the next.
        if (auto* const status = const_cast<input_status_t*>(umd_input_state(0))) say(*status = {});
        DataDriverMgr::updateAll();
    }
    // Bits are numbered through the 32-bit words: 37 is bit 5 of word 1. Faults of an earlier
    // frame are gone.
    static void frame_with_faults(std::vector<u32> bits) {
        frame([&](input_status_t& status) {
            for (u32 bit : bits) status.faults.setBit(bit / 32, bit % 32, true);
        });
    }

    // Gives the object a border that tells its alarm level, for level_drawn.
    template <class T>
    static T* bordered(T* object) {
        // The red part of the border is the level's own number, so a single pixel tells the level:
        // red 2 means level 2.
        for (u32 level = 0; level < NUM_ALARM_LEVELS; ++level) {
            object->setStyleEnabled(level, true);
            object->setStyleBdr(level, Colour(level, 0, 0, A_MAX));
            object->setStyleBdrWidth(level, 4);
            object->setStyleBdrElevation(level, 0);
        }
        // A blinking border could be dark at the moment it is drawn and give a wrong level.
        object->changeStyle().set(KEY_BLINK_TYPE, BLINK_NONE);
        return object;
    }
    static void draw() {  // the rest of a pass
        // Holds the canvas mutex for the whole rendering.
        mutex_guard guard(DisplayWallSys::canvasMutex());
        renderOutput(0);
    }
    static Colour border_drawn(const GraphicsNode* object) {
        // Samples one pixel in from the left edge at half height, which is inside the border of
        // width 4. For the default place that is (21, 70).
        return drawn(object->rect.x + 1, object->rect.y + object->rect.h / 2);
    }
    // Makes sense for objects that went through bordered.
    static u32 level_drawn(const GraphicsNode* object) { return border_drawn(object).getRed(); }

  private:
    static inline u32 _nextId = 1000;
};

}  // namespace mv

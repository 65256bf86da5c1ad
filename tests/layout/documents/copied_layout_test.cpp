// What an output shows follows from its layout, the signals and the stores alone, whatever was there before.
#include <random>

#include "board/fpga/inputs/input_signal.h"
#include "libmv/protocols/names.h"
#include "libmv/protocols/time/sntp_time.h"
#include "libmv/protocols/vgpi_store.h"
#include "tests/layout/documents/document_test.h"
#include "tests/layout/drivers/driver_test.h"
#include "tests/support/video/fault_log.h"

namespace mv {
namespace {

// Each window has its type and its place on the wall, and the first ones show inputs that the others follow.
// Left out is what a layout does not tell: which timer runs, and texts of a controller.
class RandomWall {
  public:
    static constexpr s32 VIDEOS = 6, INPUTS = 4, SWITCHES = 8, RECORDS = 6;
    // The entry at id - 1 is the window's type. The order matters: the first VIDEOS entries are
    // video windows, and the next nine are labels, which window() relies on when it picks ids 7 to
    // 15 as children.
    static constexpr u32 TYPES[] = {OBJECT_VIDEO,        OBJECT_VIDEO, OBJECT_VIDEO,     OBJECT_VIDEO,
                                    OBJECT_VIDEO,        OBJECT_VIDEO, OBJECT_LABEL,     OBJECT_LABEL,
                                    OBJECT_LABEL,        OBJECT_LABEL, OBJECT_LABEL,     OBJECT_LABEL,
                                    OBJECT_LABEL,        OBJECT_LABEL, OBJECT_LABEL,     OBJECT_RECT,
                                    OBJECT_RECT,         OBJECT_GPO,   OBJECT_LEVEL_BAR, OBJECT_LEVEL_BAR,
                                    OBJECT_ANALOG_CLOCK, OBJECT_IMAGE, OBJECT_SUR_SOUND, OBJECT_TABLE};
    static constexpr s32 IDS = std::size(TYPES);

    RandomWall() {
        sntp_set_time(20'000 * 86400 + 36609);  // ten past ten
        for (u32 input = 0; input < INPUTS; ++input) {
            for (const visin_fault_id_t fault : {FAULT_VIDEO_LOSS, FAULT_VIDEO_BLACK}) {
                video_input(input).getFaultMgr().setWait(fault, 4);
                video_input(input).getFaultMgr().refresh(fault);
            }
            input_name_set(input, "Input");
            for (u32 level = 0; level < NAME_LEVELS; ++level) names_set_umd_id(input, level, 1 + input);
        }
        // Record 0 is filled as well, because changeSignals() writes it and 'prot_id' can name it.
        for (u32 record = 0; record <= RECORDS; ++record)
            for (u32 line = 0; line < UMD_LINES; ++line) set_umd_text(record, line, "CAM", 0);
        // Video windows have the lowest ids and so are created before the others look for a
        // parent.
        for (u32 id = 1; id <= IDS; ++id) create(id);
    }

    // Makes one random change to the signals or to output 0 and returns its description for the
    // failure message. Of the 12 kinds, 0 to 3 change signals whether or not the drawn window
    // exists. For the others a missing window is created, so deleted ones come back. Kinds 5 to 7
    // switch the input of a video window, and whatever is left rewrites the window's settings.
    std::string change() {
        const u32 id = 1 + below(IDS);
        GraphicsNode* const object = LayoutMgr::findObject(0, id);
        const s32 kind = below(12);
        if (kind < 4) return changeSignals(kind);
        if (!object) return create(id);
        if (kind == 4) {
            LayoutMgr::deleteObject(0, id);
            return "deleted " + std::to_string(id);
        }
        if (auto* const video = objectAs<VideoDisplay>(object); video && kind < 8) return switchInput(video);
        // The text names no parent, so the parent's id serves window() just to choose the range of
        // x and y.
        const std::string text = "{" + window(id, object->parent->id) + "}";
        DocumentTest::update(id, text);
        return "set " + std::to_string(id) + text;
    }

  private:
    // Gives 0 to n - 1, so n must be above zero.
    s32 below(s32 n) { return s32(_random() % u32(n)); }
    // The second argument is a count and not the upper end: number(80, 120) gives 80 to 199.
    std::string number(s32 from, s32 count) { return std::to_string(from + below(count)); }
    // The pointer stays valid after the list is gone because the words passed in are literals. A
    // word listed twice comes up twice as often.
    const char* any(std::initializer_list<const char*> words) {
        return words.begin()[below(s32(words.size()))];
    }

    std::string changeSignals(s32 kind) {
        const s32 n = below(INPUTS), id = 1 + below(RECORDS);
        const bool on = below(2);
        switch (kind) {
            case 0: {
                // Inputs count from 1 in this text, but from 0 in the naming calls of the next
                // case.
                const std::string signal =
                    number(1, INPUTS) + any({" off", " on", " on black", " on frozen", " on audio=-3,-40"});
                board::input_signal_set(signal);
                return "input " + signal;
            }
            case 1:
                input_name_set(n, any({"Van", "Studio 4", "Sky"}));
                names_set_umd_id(n, below(3), id);
                names_set_vgpi_id(n, below(3), 1 + below(SWITCHES));
                return "names of input " + std::to_string(n);
            case 2:
                set_umd_text(on ? id : 0, below(3), any({"ON AIR", "  NEXT", "x"}), below(4) << 2, below(5));
                set_umd_tally(on ? id : 0, below(4), 1 + below(4));
                return "record " + std::to_string(on ? id : 0);
            default:
                // Only the first four switches change, though names and windows may refer to any
                // of eight. The description counts them from 1, as the layout texts do.
                vgpi_state_set(n, on);
                return "switch " + std::to_string(n + 1) + (on ? " on" : " off");
        }
    }

    std::string switchInput(VideoDisplay* video) {
        // Ranges from -1, which is no input's index, to 3.
        const s32 input = below(INPUTS + 1) - 1;
        // The object is called directly and not through LayoutMgr, and the guard for display 0 is
        // held until the function returns.
        const DisplayGuard guard(0);
        video->setSource(input, false);
        return "window " + std::to_string(video->id) + " to " + std::to_string(input);
    }

    std::string create(u32 id) {
        // The drawn window may have been deleted, and then the parent falls back to 0. Otherwise a
        // window that is no video gets a video parent one time in three.
        const GraphicsNode* const video = LayoutMgr::findObject(0, 1 + below(VIDEOS));
        const u32 parent = id > VIDEOS && !below(3) && video ? video->id : 0;
        const std::string text = "{'parent': " + std::to_string(parent) + ", " + window(id, parent) + "}";
        DocumentTest::create(id, text);
        return "created " + std::to_string(id) + text;
    }

    const char* driverFor(u32 type) {
        // One time in eight the driver is drawn from all of them, whether it fits the type or not,
        // since such a layout has to be copied just as well.
        if (!below(8)) return DRIVER_TYPE_NAMES[below(NUM_DRIVERS)];
        switch (type) {
            case OBJECT_LABEL:
                return any(
                    {"umd_data", "umd_data", "input_name", "status", "trigger", "trigger", "sys_time"});
            case OBJECT_ANALOG_CLOCK:
                return any({"sys_time", "sntp_time", "global_time"});
            case OBJECT_LEVEL_BAR:
                return any({"lvl_bar_plink", "lvl_bar_plink", "lvl_bar_demo", "lvl_bar_wsr"});
            case OBJECT_SUR_SOUND:
                return "sur_sound";
            case OBJECT_TABLE:
                return "dolby_metadata";
            default:
                return "trigger";
        }
    }

    std::string window(u32 id, u32 parent) {
        const u32 type = TYPES[id - 1];
        const std::string driver = driverFor(type);
        // Windows without a parent stand in a grid of six columns, 210 by 180 apart, so id 8 gets
        // x 210 and y 180. Sizes end at 199 by 169, so neighbours in the grid do not overlap.
        const s32 x = parent ? below(100) : s32(id - 1) % 6 * 210,
                  y = parent ? below(80) : s32(id - 1) / 6 * 180;
        std::string text =
            std::string("'type': '") + OBJECT_TYPE_NAMES[type] + "', 'x': " + std::to_string(x) +
            ", 'y': " + std::to_string(y) + ", 'width': " + number(80, 120) +
            ", 'height': " + number(40, 130) + ", 'z_order': " + number(0, 3) +
            ", 'src': " + number(0, INPUTS + 1) + ", 'highlight': " + number(0, 2) + ", 'class': '" +
            LABEL_CLASS_NAMES[below(NUM_LABEL_CLASSES)] + "', 'props': {" + props(driver) + "}";
        if (below(6)) text += ", 'data': {'type': '" + driver + "', " + data() + "}";
        if (below(2)) text += ", 'theme': {" + theme() + ", 'major': {" + theme() + "}}";
        // A further level comes with a chance of at most one in three, which ends the recursion
        // sooner or later. The child's whole description is nested in its parent's, and its id may
        // belong to a label that already exists elsewhere.
        if (type <= OBJECT_RECT && !below(3)) {
            const u32 child = VIDEOS + 1 + below(9);  // a label
            text += ", 'children': {'" + std::to_string(child) + "': {" + window(child, id) + "}}";
        }
        return text;
    }

    // Returns members without braces, so that window() can use them for the theme itself and
    // again, drawn anew, for its major level.
    std::string theme() {
        return std::string("'bg_colour': '") + any({"40208080", "C0A02080", "10507080"}) +
               "', 'blink_type': '" + BLINK_NAMES[below(3)] + "', 'bdr_width': " + number(0, 6) +
               ", 'radius': " + number(0, 9);
    }

    std::string props(const std::string& driver) {
        std::string text = "'font_size': " + number(1, 4) + ", 'show_scales': " + any({"true", "false"}) +
                           ", 'bar_dir': '" + BAR_DIR_NAMES[below(4)] + "', 'vgpo': " + number(1, 8) +
                           ", 'horz_align': '" + HORZ_ALIGN_NAMES[below(4)] +
                           "', 'grat_safe_zone_90': " + any({"true", "false"}) + ", 'grat_aspect_ratio': '" +
                           GRAT_ASPECT_NAMES[below(3)] + "', 'block_content': " + any({"false", "true"});
        // Scrolling is left to the trigger driver. Both conditions below take SCROLL_STATIC to be
        // zero, and an own text is given just to windows that do not scroll.
        const s32 scrolling = driver == "trigger" ? below(3) : s32(SCROLL_STATIC);
        if (scrolling) text += std::string(", 'scroll_mode': '") + SCROLL_MODE_NAMES[scrolling] + "'";
        if (!scrolling && !below(3)) text += ", 'text': 'own " + number(1, 3) + "'";
        return text;
    }

    std::string data() {
        // These settings are written whichever driver was drawn. 'win' runs from 0 to 7, so
        // besides the six video windows it can name 0 or the label 7.
        std::string text = "'win': " + number(0, VIDEOS + 2) + ", 'index': " + number(0, 2) +
                           ", 'dynamic': " + any({"true", "false"}) + ", 'prot_id': " + number(0, RECORDS) +
                           ", 'prot_id_idx': " + number(1, 3) + ", 'tally_index': " + number(1, 4) +
                           ", 'status_mode': '" + any({"vid_std", "vpid", "tsid", "eac3_1-2", "src_id"}) +
                           "', 'time_mode': '" + TIME_MODE_NAMES[below(4)] +
                           "', 'start_time': '00:01:00', 'name_mode': '" + any({"input", "input", "source"}) +
                           "', 'data_src': '" + any({"channels", "dolby1"}) + "', 'channels': [" +
                           number(0, 3) + ", " + number(0, 16) + "]";
        if (below(2)) text += ", 'labels': ['L', 'Right']";
        for (u32 level = 0; level < NUM_TRIGGER_LEVELS; ++level) {
            text += std::string(", '") + alarmLevelName(level) + "': {'trig_mode': 'or', 'faults': [" +
                    "{'type': 'vgpi', 'index': " + number(1, SWITCHES) +
                    "}, {'type': 'audio', 'index': 'audioloss'}, {'type': '" +
                    any({"video', 'index': 'vid_loss'", "video', 'index': 'vid_black'",
                         "dynamic_vgpi', 'index': 1"}) +
                    "}]}";
        }
        return text;
    }

    // The default seed gives the same sequence in each run, so a failing round can be met again.
    std::minstd_rand _random;
};

// Where alarms are told in turn, which may be elsewhere, and labels that flip, which show their own text at
// first.
std::vector<Rect> scrolling_texts() {
    std::vector<Rect> places;
    for (const u32 id : DocumentTest::ids()) {
        const auto* const label = objectAs<LabelObj>(LayoutMgr::findObject(0, id));
        // Labels with a static text get no exemption and must match pixel for pixel.
        if (!label || label->getScrollMode() == SCROLL_STATIC) continue;
        if (!label->noAlarm() || (label->getScrollMode() == SCROLL_FLIP && text(label).empty()))
            places.push_back(label->rect);
    }
    return places;
}

// Returns the first differing pixel in reading order with both values, or an empty string when the
// outputs agree outside the scrolling places. The first canvas gives the size for both, so the
// second must not be smaller.
std::string difference() {
    const GfxCanvas &canvas = GfxCanvas::canvases()[0], &copy = GfxCanvas::canvases()[1];
    const std::vector<Rect> scrolling = scrolling_texts();
    for (s32 y = 0; y < s32(canvas.height); ++y) {
        const Colour *const is = canvas.line(y), *const wanted = copy.line(y);
        // Equal lines are passed over as a whole, which leaves the search through the places to
        // lines that differ.
        if (std::memcmp(is, wanted, canvas.width * sizeof(Colour)) == 0) continue;
        for (s32 x = 0; x < s32(canvas.width); ++x) {
            // The pixel becomes a rectangle of 1 by 1, so that rect_contains can tell whether it
            // lies within a place.
            const auto covers = [=](const Rect& place) { return rect_contains({x, y, 1, 1}, place); };
            if (is[x] == wanted[x] || std::ranges::any_of(scrolling, covers)) continue;
            std::ostringstream text;
            text << std::hex << is[x].word << " and not " << wanted[x].word << std::dec << " at " << x << ", "
                 << y;
            return text.str();
        }
    }
    return "";
}

TEST_F(DocumentTest, AnOutputThatGetsTheSameLayoutShowsTheSame) {
    run([] {
        // Has to come before the wall, whose constructor already creates windows.
        load("{}");
        RandomWall wall;
        // Output 0 goes through one change after another while output 1 gets the whole layout
        // anew. Whatever output 0 keeps from an earlier state, or output 1 from the round before,
        // therefore shows up as a difference.
        for (u32 round = 1; round <= 200; ++round) {
            const std::string change = wall.change();
            // Static storage keeps these 131072 bytes off the stack.
            static char text[1 << 17];
            const u32 length = LayoutMgr::layoutToText(0, text, sizeof text);
            // Unscaled, so that the pixels of the two outputs can be compared one to one.
            ASSERT_EQ(LayoutMgr::setLayout(1, text, length, SCALE_NONE, errors, sizeof errors), 0) << errors;
            pass();
            // Stops at the first difference, since later rounds would start from outputs that
            // already disagree. The message carries the change and the layout that led there.
            ASSERT_EQ(difference(), "") << "in round " << round << ": " << change << "\n" << text;
            // Some time goes by after each fourth round, so that states which depend on waiting or
            // blinking are compared too; over 200 rounds this adds 2.5 seconds.
            if (round % 4 == 0) sleep_ms(50);
        }
    });
}

}  // namespace
}  // namespace mv

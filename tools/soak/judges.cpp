/*
 * Looks at the card from beside it and turns whatever is wrong into lines of text. Some checks
 * work against a reference: a census or a set of walls is taken while the card is fresh, kept by
 * the caller and handed in with the later state. The checks of video slots and of threads need
 * none; they hold the slots against the layout's objects, and one look at the threads against the
 * look before.
 */
#include "tools/soak/judges.h"

#include <sstream>
#include <utility>

#include "board/fpga/outputs/dp_sink.h"
#include "board/fpga/outputs/output_picture.h"
#include "board/fpga/scalers/test_card.h"
#include "layout/drivers/data_driver.h"
#include "layout/object_registry.h"
#include "layout/objects/video/video_display.h"
#include "libvisout/areas/asid_mgr.h"
#include "libvisout/wall/gfx_canvas.h"
#include "libvisout/windows/video_win_mgr.h"
#include "sw/sources/video_stream.h"
#include "tools/png_file.h"
#include "tools/side_by_side.h"
#include "zyk/kthread.h"
#include "zyk/memory/pmem.h"

namespace tools {

using namespace mv;
using namespace std::string_literals;
using std::to_string;

// ---- What can run out

Census take_census() {
    Census census = {{"free page memory", pmem_available()}};
    for (u32 type = OBJECT_VIDEO; type <= OBJECT_GPO; ++type)
        census["objects of type "s + OBJECT_TYPE_NAMES[type]] = ObjectRegistry::typeInUse(type);
    for (u32 type = 0; type < NUM_DRIVERS; ++type)
        census["bindings of "s + DRIVER_TYPE_NAMES[type]] = DataDriverMgr::findDriver(type)->getCount();
    // A key comes into being at 0 with its first +=, so a thing of which nothing is in use still
    // has its entry. compare() relies on that, as its at() throws for a key that the fresh census
    // lacks.
    for (s32 n = 0; n < VideoWinMgr::WINDOWS; ++n) census["video windows"] += getVideoWinMgr().isAllocated(n);
    for (u16 n = 0; n < MAX_VID_STREAMS; ++n) census["streams"] += ms_stream_mgr().find(n) >= 0;
    for (u32 n = 0; n < AsidMgr::AREAS; ++n) census["areas"] += AsidMgr::instance().isUsed(n);
    for (u32 n = 0; n < MAX_VID_OUTPUTS; ++n)
        census["cables with a picture"] += board::dp_sink(n).gets_video();
    // Division drops the fraction, so ten seconds keep one decimal of the rate: 59.94 frames a
    // second count as 599, and 60 as 600.
    census["frames in 10 s"] = long(10 * board::TICKS_PER_S / board::fpga_frame_ticks());
    return census;
}

Findings compare(const Census& fresh, const Census& now) {
    Findings findings;
    for (const auto& [what, count] : now)
        if (count != fresh.at(what))
            findings.push_back(what + ": " + to_string(count) + " and not " + to_string(fresh.at(what)));
    return findings;
}

// ---- Pictures

static bool tells_time(GraphicsNode* object) {
    if (!object->binding) return false;
    const u32 driver = object->binding->getTypeId();
    return driver == DRIVER_SYS_TIME || driver == DRIVER_GLOBAL_TIME || driver == DRIVER_LTC_TIME ||
           driver == DRIVER_SNTP_TIME;
}

// The point is taken from the wall into the input's frame: in a window 960 wide at x 100 that
// shows 1920 pixels, wall x 580 becomes (580 - 100) * 1920 / 960 = 960. Points two pixels around
// it are tried too, so that the rim of the light counts as light.
static bool is_near_light(const VideoDisplay& window, Point p) {
    const u32 input = u32(window.getSource());
    // As unsigned, a negative source is a huge number and leaves here too, before input_signal()
    // is asked.
    if (input >= board::INPUT_SIGNALS) return false;
    const board::InputFrame frame = {input, board::input_signal(input).format};
    const Rect& r = window.rect;
    for (const int dx : {0, -2, 2})
        for (const int dy : {0, -2, 2})
            if (test_card_moves_at(frame, (p.x + dx - r.x) * int(frame.width()) / r.w,
                                   (p.y + dy - r.y) * int(frame.height()) / r.h))
                return true;
    return false;
}

static bool moves(unsigned output, Point p) {
    for (GraphicsNode* object : ObjectRegistry::objects(output)) {
        const Rect& r = object->rect;
        if (p.x < r.x || p.y < r.y || p.x >= r.x + r.w || p.y >= r.y + r.h) continue;
        const auto* const window = objectAs<VideoDisplay>(object);
        if (tells_time(object) || (window && is_near_light(*window, p))) return true;
    }
    return false;
}

// The lowest bits of a test card count its frames.
static bool alike(board::Rgb a, board::Rgb b) {
    return std::abs(a.r - b.r) <= 1 && std::abs(a.g - b.g) <= 1 && std::abs(a.b - b.b) <= 1;
}

// A pixel needs to be right in one look only, and not at the same time as the others. Those that
// are wrong at first are looked at again up to 23 times, 330 ms apart, about 7.6 s in all, and are
// struck off once they match. Pixels that are right at first aren't looked at again.
static std::string compare_wall(unsigned output, const board::Picture& fresh, const std::string& folder) {
    constexpr unsigned LOOKS = 24, PAUSE_MS = 330;
    const std::string name = "output " + to_string(output + 1),
                      file = folder + "/output-" + to_string(output + 1);
    board::Picture now = board::output_picture(output);
    // Must come before the pixels are compared, as one p serves for both pictures.
    if (now.width != fresh.width || now.height != fresh.height)
        return name + " shows " + to_string(now.width) + " by " + to_string(now.height) + " pixels";
    std::vector<Point> wrong;
    const auto is_right = [&](Point p) { return alike(now.at(p.x, p.y), fresh.at(p.x, p.y)); };
    for (Point p = {0, 0}; p.y < s32(now.height); ++p.y)
        for (p.x = 0; p.x < s32(now.width); ++p.x)
            if (!is_right(p) && !moves(output, p)) wrong.push_back(p);
    for (unsigned looks = 1; looks < LOOKS && !wrong.empty(); ++looks) {
        SideBySide::pause_ms(PAUSE_MS);
        now = board::output_picture(output);
        std::erase_if(wrong, is_right);
    }
    if (wrong.empty()) return "";
    write_png(now, file + ".png");
    write_png(fresh, file + "-fresh.png");
    return name + " differs in " + to_string(wrong.size()) + " pixels, from " + to_string(wrong[0].x) + ", " +
           to_string(wrong[0].y) + " on: " + file + ".png";
}

Walls look_at_walls() {
    Walls walls;
    for (unsigned output = 0; output < MAX_VID_OUTPUTS; ++output)
        walls.push_back(board::output_picture(output));
    return walls;
}

Findings compare_walls(const Walls& fresh, const std::string& folder) {
    Findings findings;
    for (unsigned output = 0; output < fresh.size(); ++output)
        if (std::string wrong = compare_wall(output, fresh[output], folder); !wrong.empty())
            findings.push_back(wrong);
    return findings;
}

// A slot's x counts from the output's edge, hence the canvas offset: with a canvas at 1920, a slot
// at 100 lies at 0 in a window at 2020. A slot may begin up to 3 pixels left of its window; 4 are
// too many.
static bool has_window(unsigned output, s32 x, unsigned input) {
    return std::ranges::any_of(ObjectRegistry::objects(output), [=](GraphicsNode* object) {
        const auto* const window = objectAs<VideoDisplay>(object);
        const s32 inside = x + GfxCanvas::canvases()[output].x - object->rect.x;
        return window && window->getSource() == s32(input) && inside > -4 && inside < object->rect.w;
    });
}

Findings check_video() {
    // Static, because the lambda captures nothing and finds the list and the number of the output
    // here. Calls must not overlap for that reason.
    static Findings findings;
    static unsigned output;
    const auto checked_picture = [](unsigned bank, const board::OutputWindow& slot) {
        const board::Picture picture = board::window_picture(bank, slot);
        const board::InputFrame frame = board::page_frame(bank, slot.page);
        const std::string what = "output " + to_string(output + 1) + " shows input " +
                                 to_string(frame.input + 1) + " at " + to_string(slot.x) + ", " +
                                 to_string(slot.top);
        // A page without a format isn't held against the windows, but is still searched for the
        // fault colour.
        if (frame.format && !has_window(output, slot.x, frame.input))
            findings.push_back(what + " without a window");
        if (std::ranges::count(picture.pixels, board::FAULT_COLOUR))
            findings.push_back(what + " with magenta");
        return picture;
    };
    for (output = 0; output < MAX_VID_OUTPUTS; ++output) board::output_picture(output, checked_picture);
    return std::exchange(findings, {});
}

// ---- Threads

static std::string name_of(const kthread_t* t) { return {t->name, strnlen(t->name, sizeof t->name)}; }

// The newest calls first, for addr2line. Below the stack pointer of a thread that waits lie the registers
// that its switch has saved, the last of them the frame pointer.
static std::string calls_of(const kthread_t* t) {
    constexpr unsigned MOST = 24, SAVED_BEFORE_FRAME = 5;
    // The running thread's walk begins at its own frame, not at a saved stack pointer. In each
    // frame the first word leads to the caller's frame and the second is the return address; a
    // null link or the 24th call ends the walk.
    const auto* frame = t == kthread_self()
                            ? static_cast<const uintptr_t*>(__builtin_frame_address(0))
                            : reinterpret_cast<const uintptr_t*>(t->saved.stack_pointer) + SAVED_BEFORE_FRAME;
    std::ostringstream calls;
    for (unsigned n = 0; n < MOST && frame[0]; ++n) {
        calls << ' ' << std::hex << frame[1];
        frame = reinterpret_cast<const uintptr_t*>(frame[0]);
    }
    return calls.str();
}

std::string who_is_busy() {
    constexpr s32 LAST_OF_INTERRUPTS = 15;
    std::string text;
    for (const kthread_t* t = all_threads_head; t; t = t->next) {
        const bool runs = t == kthread_self();
        // own_prio and not prio, so a thread that is merely lent an urgent priority is left out.
        if (!runs && (t->own_prio > LAST_OF_INTERRUPTS || t->state > KTHREAD_BLOCKED)) continue;
        text += "\n\"" + name_of(t) + "\" ";
        text += runs ? "runs" : t->state == KTHREAD_BLOCKED ? "waits "s + t->reason : "is ready";
        text += ", in" + calls_of(t);
    }
    return text;
}

// A thread is reported when two looks in a row find it waiting with the same run_ticks: 500 and
// 500 is a finding, 500 and 501 isn't, as it ran in between. The list is built anew each time, so
// threads that wait no longer drop out.
Findings ThreadWatch::look() {
    Findings findings;
    const auto before = std::exchange(_waiting, {});
    for (const kthread_t* t = all_threads_head; t; t = t->next) {
        const bool ready = t->state == KTHREAD_READY;
        if (t == kthread_self() || (!ready && !t->mutex)) continue;
        _waiting[t] = t->run_ticks;
        if (before.contains(t) && before.at(t) == t->run_ticks)
            findings.push_back("\"" + name_of(t) + "\" waits " + (ready ? "for the processor" : t->reason));
    }
    return findings;
}

}  // namespace tools

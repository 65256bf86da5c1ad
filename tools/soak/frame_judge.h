// Judges each output frame by itself, so that nothing wrong passes between two settled walls: a video window
// that has been left alone shows its own input, in its place and with its own captions, whatever happens
// beside it. The windows are known from the layout's objects, and what is shown from the card alone.
//     static FrameJudge judge;
//     new SideBySide([] { judge.watch([](const Findings& wrong) { ... }); });
#pragma once
#include <functional>

#include "board/fpga/inputs/input_signal.h"
#include "board/fpga/outputs/output_picture.h"
#include "board/processor/clock.h"
#include "layout/objects/video/video_display.h"
#include "tools/soak/judges.h"

namespace tools {

// What lies beneath the graphics at a place of an output. `slots` are its board::output_windows; null: none.
const board::OutputWindow* slot_at(const std::vector<board::OutputWindow>& slots, mv::Point p);
board::PixelOrigin origin_at(unsigned output, const board::OutputWindow* slot, mv::Point p);

class FrameJudge {
  public:
    // The body of a SideBySide: it looks once in each frame, when the frame's work is done.
    [[noreturn]] void watch(const std::function<void(const Findings&)>& report);

    uint64_t judged = 0;  // windows, anew in each frame
    // A layout that is sent again must not be seen, unless threads are held up: then a frame may come
    // between.
    bool forgives_new_streams = false;

  private:
    // What a window's picture depends on.
    struct Setting {
        mv::Rect rect, shown, crop, canvas;
        unsigned source;
        unsigned standard;  // of the input, as far as it has been found out
        bool stretched, blurred;
        uint64_t frame_ticks;
        std::vector<mv::Rect> covers;  // parts of it that aren't judged
        bool operator==(const Setting&) const = default;
    };
    struct Window {
        Setting setting;
        uint64_t since;
        unsigned frames;  // of its stream: a new one begins at 0
        unsigned turn;    // when it took its input: a new window may share the stream of another
    };
    struct Signal {
        board::InputSignal signal;
        uint64_t since;
    };

    void note_signals();
    void note_crowds();
    bool is_steady(unsigned input) const;
    bool is_left_alone(const mv::VideoDisplay& window, const Setting& now, bool restless);
    // A place that a window has taken lately, perhaps for a frame only.
    struct Visit {
        mv::Rect place;
        uint64_t at;
    };

    void note_visits(unsigned output);
    void look_at(unsigned output, Findings& findings);
    std::string judge(unsigned output, const Setting& window);

    std::map<const mv::VideoDisplay*, Window> _windows;
    std::map<unsigned, Signal> _signals;
    std::map<unsigned, uint64_t> _crowded;  // when each bank was so last
    std::map<const mv::VideoDisplay*, mv::Rect> _places;
    std::map<const mv::VideoDisplay*, int> _sources;
    std::map<unsigned, std::vector<Visit>> _visits;  // of each output
};

}  // namespace tools

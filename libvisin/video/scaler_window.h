// The simple scaler that some cards have on each input: the window that it takes from a picture and what it
// makes of it. Its owner gives it a function that writes a register. This card scales with scaler/ instead.
#pragma once
#include "lib/util/types.h"

namespace mv::visin {

class InputScalerWindow {
  public:
    struct input_t {
        u32 source, page;
        bool interlaced;
        u32 field;
        u32 full_width, full_height;
        u32 x, y, width, height;  // the window
    };
    struct output_t {
        u32 stream, lsid, page;
        bool interlaced;
        u32 field;
        u32 width, height;
        u32 bordered_width, bordered_height;
    };
    struct options_t {
        bool osd, thumbnail, monochrome, crop;
    };
    using write_t = void (*)(u32 instance, u32 reg, u32 value);

    InputScalerWindow(u32 instance, write_t write) : _instance(instance), _write(write) {}

    void setInput(const input_t& input) { _input = input; }
    void setOutput(const output_t& output) { _output = output; }
    void setOptions(const options_t& options) { _options = options; }

    void writeWindow() const;  // sizes and position, as they were set
    void writeFilter(u32 phase, u32 length, u32 size, const u8 (&coefficients)[3]) const;
    void writeLineBuffer(u32 read_offset, u32 write_offset, u32 length) const;

    void dumpInput() const;
    void dumpOutput() const;
    void dumpOptions() const;

  private:
    u32 _instance;
    write_t _write;
    input_t _input = {};
    output_t _output = {};
    options_t _options = {};
};

}  // namespace mv::visin

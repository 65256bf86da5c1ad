#include "libvisin/video/scaler_window.h"

#include "zyk/kprintf.h"

namespace mv::visin {

enum : u32 {
    WIDTHS = 1,
    HEIGHTS = 2,
    FILTER_PHASE = 13,
    FILTER_LENGTH = 14,
    FILTER_SIZE = 15,
    FILTER_COEFFICIENTS = 16,
    LINE_OFFSETS = 17,
    LINE_LENGTH = 18,
    POSITION = 19,
};

static constexpr u32 pair(u32 high, u32 low) { return high * 2048 + low; }

void InputScalerWindow::writeWindow() const {
    _write(_instance, WIDTHS, pair((_output.width & ~1u) - 1, (_input.width & ~1u) - 1));
    _write(_instance, HEIGHTS, pair(_output.height - 1, _input.height - 1));
    _write(_instance, POSITION, pair(_input.y, _input.x));
}

void InputScalerWindow::writeFilter(u32 phase, u32 length, u32 size, const u8 (&coefficients)[3]) const {
    _write(_instance, FILTER_PHASE, phase);
    _write(_instance, FILTER_LENGTH, length);
    _write(_instance, FILTER_SIZE, size);
    _write(_instance, FILTER_COEFFICIENTS,
           u32(coefficients[2] << 16 | coefficients[1] << 8 | coefficients[0]));
}

void InputScalerWindow::writeLineBuffer(u32 read_offset, u32 write_offset, u32 length) const {
    _write(_instance, LINE_OFFSETS, pair(write_offset, read_offset));
    _write(_instance, LINE_LENGTH, length);
}

void InputScalerWindow::dumpInput() const {
    const input_t& i = _input;
    kprintf("src%u:ip%u:int%u:if%u:wif%u:hif%u:xis%u:yis%u:wic%u:hic%u\n", i.source, i.page, i.interlaced,
            i.field, i.full_width, i.full_height, i.x, i.y, i.width, i.height);
}

void InputScalerWindow::dumpOutput() const {
    const output_t& o = _output;
    kprintf("strm%u:lsid%u:op%u:int%u:of%u:wo%u:ho%u:wob%u:hob%u\n", o.stream, o.lsid, o.page, o.interlaced,
            o.field, o.width, o.height, o.bordered_width, o.bordered_height);
}

void InputScalerWindow::dumpOptions() const {
    kprintf("osd%u:thumb%u:mono%u:crop%u\n", _options.osd, _options.thumbnail, _options.monochrome,
            _options.crop);
}

}  // namespace mv::visin

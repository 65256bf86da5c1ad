#include "libvisin/standards/video_detection.h"

#include "libvisin/standards/input_standard.h"
#include "sw/sdi/visin/raster.h"

namespace mv::visin {
namespace {

struct clocking_t {
    VideoDetection::mode_t mode;
    bool hd, three_g, level_b, twelve_g, six_g;
};
// clang-format off
constexpr clocking_t clockings[] = {
    {VideoDetection::MODE_12G,        1, 1, 0, 1, 0},
    {VideoDetection::MODE_LEVEL_B,    1, 1, 1, 0, 0},
    {VideoDetection::MODE_LEVEL_B_6G, 1, 1, 1, 0, 1},
    {VideoDetection::MODE_3G,         1, 1, 0, 0, 0},
    {VideoDetection::MODE_3G_6G,      1, 1, 0, 0, 1},
    {VideoDetection::MODE_HD,         1, 0, 0, 0, 0},
    {VideoDetection::MODE_HD_6G,      1, 0, 0, 0, 1},
    {VideoDetection::MODE_SD,         0, 0, 0, 0, 0},
    {VideoDetection::MODE_SD_6G,      0, 0, 0, 0, 1},
    {VideoDetection::MODE_ANALOG,     0, 0, 0, 0, 0},
};
// clang-format on

const clocking_t& clocking(VideoDetection::mode_t mode) {
    const clocking_t* row = clockings;
    while (row->mode != mode) ++row;
    return *row;
}

}  // namespace

void VideoDetection::init(u32 input, bool analog, bool hd, bool three_g, bool uhd) {
    _input = input;
    _analog = analog;
    _hd = hd;
    _threeG = three_g;
    _uhd = uhd;
    if (_mode == MODE_HD && !hd) _mode = MODE_SD;
    program(_mode);
}

bool VideoDetection::query(u32* input) const {
    if (input) *input = _input;
    return true;
}

void VideoDetection::program(mode_t mode) const {
    const clocking_t& c = clocking(mode);
    hw_set_viddetect_clk(_input, c.hd, c.three_g, c.level_b, c.twelve_g, c.six_g);
    hw_set_detect_mode(_input, mode == MODE_ANALOG);
}

void VideoDetection::detect() {
    if (!ready() || !query(nullptr)) return;
    if (hw_is_mgt_vid_h_locked(_input)) {
        hw_set_mgt_raster_standard(_input);
        _mode = _huntState;
    }
    _present = hw_is_mgt_vid_pres(_input);
    if (!_present || _huntState != MODE_ANALOG) _link = _present && clocking(_huntState).six_g;

    if (_present && (_huntState != MODE_ANALOG || _stay)) {
        _mode = _huntState;
        _huntCounter = 0;
    } else if (_huntCounter <= PATIENCE) {
        ++_huntCounter;
    } else {
        _huntCounter = 0;
        const mode_t next = nextState();
        if (next != _huntState) program(_huntState = next);
    }
}

// From the fastest rate down to the slowest, and round again.
VideoDetection::mode_t VideoDetection::nextState() const {
    const mode_t stay = _huntState;
    const bool try_analog = _analog && _stay;
    switch (_huntState) {
        case MODE_12G:
            return _threeG ? MODE_LEVEL_B : stay;
        case MODE_LEVEL_B:
            return !_threeG ? stay : _uhd ? MODE_LEVEL_B_6G : MODE_3G;
        case MODE_LEVEL_B_6G:
            return _threeG ? MODE_3G : stay;
        case MODE_3G:
            return !_hd ? stay : _uhd ? MODE_3G_6G : MODE_HD;
        case MODE_3G_6G:
            return _hd ? MODE_HD : stay;
        case MODE_HD:
            return _uhd ? MODE_HD_6G : MODE_SD;
        case MODE_HD_6G:
            return MODE_SD;
        case MODE_SD:
            return _uhd ? MODE_SD_6G : try_analog ? MODE_ANALOG : fastestState(stay);
        case MODE_SD_6G:
            return try_analog ? MODE_ANALOG : fastestState(stay);
        case MODE_ANALOG:
            return fastestState(MODE_SD);
    }
    return stay;
}

VideoDetection::mode_t VideoDetection::fastestState(mode_t otherwise) const {
    return _uhd ? MODE_12G : _threeG ? MODE_LEVEL_B : _hd ? MODE_HD : otherwise;
}

rasstd_t VideoDetection::getStandard() const { return visin_mgt_raster_standard(_input); }

u32 VideoDetection::getRasterCode() {
    const rasstd_t standard = getStandard();
    return inputStdOfVidStd(
        standard, hw_is_div_1_001(_input, vidStdGetTotalLines(standard), vidStdIsInterlaced(standard)));
}

}  // namespace mv::visin

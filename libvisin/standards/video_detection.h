// Finds out what an input carries: tries its receiver's clocking modes in turn until there is video. Call
// detect() on every interrupt of the input, from one context.
#pragma once
#include "sw/standards/video_standard.h"

namespace mv::visin {

class VideoDetection {
  public:
    enum mode_t : u32 {
        MODE_12G = 0,
        MODE_LEVEL_B = 1,
        MODE_LEVEL_B_6G = 2,
        MODE_3G = 3,
        MODE_3G_6G = 4,
        MODE_HD = 7,
        MODE_HD_6G = 8,
        MODE_SD = 9,
        MODE_SD_6G = 10,
        MODE_ANALOG = 11,
    };

    // The flags say what the receiver can do beyond SD; `uhd` stands for 6 and 12 Gb/s.
    void init(u32 input, bool analog, bool hd, bool three_g, bool uhd);
    void setStay(bool stay) { _stay = stay; }  // the hunt tries the analog mode, and stays there with video
    void detect();

    bool isPresent() const { return _present; }
    rasstd_t getStandard() const;  // VIDSTD_NONE: a raster that is none; without video, the last one
    u32 getRasterCode();  // an input standard. Each call is a reading of the rate: see hw_is_div_1_001
    bool isMode11() const { return query(nullptr) && _mode == MODE_ANALOG; }
    bool isLink() const { return _link; }  // there is video in one of the 6 Gb/s modes

    virtual bool query(u32* input) const;
    virtual bool ready() const { return true; }

  private:
    mode_t nextState() const;
    mode_t fastestState(mode_t otherwise) const;
    void program(mode_t mode) const;

    static constexpr u32 PATIENCE = 10;  // interrupts without video, beyond which the hunt moves on

    bool _stay = false;
    mode_t _mode = MODE_SD;  // the last one that locked
    bool _present = false;
    mode_t _huntState = MODE_SD;
    u32 _huntCounter = PATIENCE;
    u32 _input = 0;
    bool _analog = false, _hd = true, _threeG = false, _uhd = false;
    bool _link = false;
};

}  // namespace mv::visin

// What the management can set of a video input, beside its faults and its sound.
#pragma once
#include "lib/util/types.h"

namespace mv::visin {

// Any higher mode is free form.
constexpr u32 ASPECT_DISABLED = 0, ASPECT_FROM_STANDARD = 1, ASPECT_FROM_DECODER = 2;
// Any other source is wide-screen signalling.
constexpr u32 ASPECT_SOURCE_OFF = 0, ASPECT_SOURCE_VIDEO_INDEX = 3, ASPECT_SOURCE_AFD = 4;

struct VideoSettings {
    // Where standard definition is looked at for freeze and black. Lines count from 1 in their field.
    u32 windowFirstLine = 10, windowLastLine = 21, windowHorizontal[2] = {22, 11};
    u32 aspectMode = ASPECT_DISABLED, aspectSource = ASPECT_SOURCE_OFF;
    u32 vitcLine = 0, ccLine = 0, wssLine = 0, hideCC = 0;
    u32 ccChanDecSD = 0, ccChanDecHD = 0;  // the caption channel or service that is drawn
    u32 wstDecEnable = 0;
    u32 palMode = 0, stereoscopicMode = 0, scte104TrigType = 0;
};

}  // namespace mv::visin

// The marks that a video window draws over its picture, for those who frame a shot.
#pragma once
#include "layout/style.h"

namespace mv {

enum : u32 { GRAT_WINDOW, GRAT_SOURCE, GRAT_16X9, GRAT_4X3, GRAT_32X9 };
constexpr const char* GRAT_ASPECT_NAMES[] = {"window", "source", "force_16x9", "force_4x3", "force_32x9"};

struct Graticules {
    bool curtains = false, lines = false;  // beside the 4:3 middle of the window, and at its edges
    bool safe90 = false, safe80 = false, crosshair = false;
    u32 aspect = GRAT_WINDOW;  // of the picture whose safe zones are shown

    bool operator==(const Graticules&) const = default;
};

// `sourceAspectCode` is the aspect class of the input's standard. The caller clips to the window.
void drawGraticules(const Graticules& shown, const Rect& window, u32 sourceAspectCode, const Style& colours);

}  // namespace mv

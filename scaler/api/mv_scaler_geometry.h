// What the geometry of one pipeline and that of two have in common. For this folder only.
#pragma once
#include <initializer_list>

#include "scaler/api/mv_scaler_types.h"

namespace mv::scaler_geometry {

using namespace MVScalerTopType;

// These report what is wrong.
bool check_sizes(std::initializer_list<u32> sizes);  // none may be 0
bool check_request(const SimpleScaleSettings& s, bool may_rotate);
void warn_of_missing_stages(const Config& a, const Config& b);

// A request's crop, in percent and within the picture, and how that part is shown.
struct View : AspectResult {
    double width, height, left, top;

    explicit View(const SimpleScaleSettings& s);
};

struct Size {
    u32 width, height;
};

constexpr u32 even(u32 v) { return v & ~1u; }
constexpr bool is_sideways(const SimpleScaleSettings& s) {
    return s.Angle == ANGLE_90 || s.Angle == ANGLE_270;
}
constexpr Size turned(Size size, bool sideways) { return sideways ? Size{size.height, size.width} : size; }

// Of a line of `total` pixels the crop stage keeps those from `left` to below `right`.
inline void crop_columns(CropSettings& crop, u32 left, u32 right, u32 total) {
    crop.CropHLeft = left;
    crop.CropHRight = right == total ? 0 : right;
    crop.CropHTotal = total - 1;
}

inline void crop_lines(CropSettings& crop, u32 top, u32 bottom) {
    crop.CropVTop = top;
    crop.CropVBottom = bottom;
}

inline void scale(ScalerSettings& scaler, Size in, Size out, bool interlaced_in, bool interlaced_out) {
    scaler.InHLength = in.width - 1;
    scaler.InVLines = in.height - 1;
    scaler.OutHLength = out.width - 1;
    scaler.OutVLines = out.height - 1;
    scaler.InterlacedIn = interlaced_in;
    scaler.InterlacedOut = interlaced_out;
}

// Centres the picture in the window, less `nudge` pixels and lines. One spare column makes no margins.
void centre(BorderSettings& border, Size picture, Size window, u32 nudge = 0);

// No flip and no turn.
void read_upright(ReadPortSettings& port, u32 first_burst, u32 first_line, u32 bursts_minus_one);
void write_upright(WritePortSettings& port, const Config& config, u32 width);

}  // namespace mv::scaler_geometry

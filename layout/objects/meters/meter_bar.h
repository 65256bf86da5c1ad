// One bar of a meter, as level bars and surround-sound displays draw it. Places on a bar are counted in
// pixels from its zero end.
#pragma once
#include <span>

#include "layout/objects/object_types.h"
#include "layout/style.h"

namespace mv {

// Of one channel, as fractions of full scale.
struct MeterValues {
    float level = 0, peak = 0;
    float warn = 0.667f, err = 0.9f;  // where those zones begin
    bool operator==(const MeterValues&) const = default;
};
constexpr float limitedFraction(float value) { return value > 0 ? min(value, 1.0f) : 0; }

// The same as places.
struct MeterMarks {
    s32 level = 0, peak = 0, warn = 0, err = 0;
    bool operator==(const MeterMarks&) const = default;
};
template <class PlaceOf>
MeterMarks marksOf(const MeterValues& values, PlaceOf place) {
    return {place(values.level), place(values.peak), place(values.warn), place(max(values.warn, values.err))};
}

// The i-th of `count` parts of a length, with one pixel between them unless that would cost parts. The first
// ones get what is left over.
struct Share {
    s32 start, size;
    s32 end() const { return start + size; }
    s32 middle() const { return start + size / 2; }
};
Share shareOf(s32 length, u32 count, u32 i);

// Moves the names of bars that lie side by side into their row. The answer is 1 if all have room, though they
// may overlap by the margin of their letters, 2 if every second one has, with a gap, and so on.
u32 arrangeNames(std::span<Share> names, Share row, s32 margin, s32 gap);
constexpr s32 LETTER_MARGIN = 2;  // left and right of a text's letters, in the size that it measures

struct MeterBar {
    Rect rect = {};
    u32 direction = BAR_NORTH;

    bool isVertical() const { return direction <= BAR_SOUTH; }
    s32 length() const { return isVertical() ? rect.h : rect.w; }
    s32 breadth() const { return isVertical() ? rect.w : rect.h; }
    Rect band(s32 from, s32 to) const;      // of its whole breadth
    MeterBar lane(u32 count, u32 i) const;  // one of several bars that lie side by side in it

    void drawContiguous(const MeterMarks& marks, const Style& colours) const;
    void drawSegments(const MeterMarks& marks, const Style& colours, u32 count) const;
    void drawPeakLine(s32 peak) const;  // none at 0
};

}  // namespace mv

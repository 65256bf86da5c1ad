// Integer rectangles and bounded lists of them over the caller's array. One without positive width and height
// is empty: it overlaps and contains nothing. A list must have room for what is added: a full one panics.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct Rect {
    s32 x, y, w, h;  // x + w and y + h lie outside
    bool operator==(const Rect&) const = default;
};

bool rect_overlaps(const Rect& a, const Rect& b);
bool rect_contains(const Rect& a, const Rect& b);  // a lies wholly inside b
bool rect_intersect(Rect& a, const Rect& b);       // false, and a all zeros, when they don't overlap
void rect_union(Rect& a, const Rect& b);           // the bounding box; an empty one counts like others
void rect_center(Rect& a, const Rect& b);
bool rect_cut(Rect& a, const Rect& b);  // trims a along b's edges; false when a lies wholly inside b
void rect_print(const Rect& r, const char* prefix, const char* suffix);

struct RectList {
    u32 size;
    u32 maxSize;
    Rect* rects;  // in no order
};

void RectList_insert(RectList* list, const Rect& r);
void RectList_remove(RectList* list, u32 index);  // the last member takes its place
bool RectList_overlaps(const RectList* list, const Rect& r);
void RectList_bounds(RectList* list);                   // the first member grows around all
void RectList_subtract(RectList* list, const Rect& r);  // adds up to three members for each
void RectList_clip(RectList* list, const Rect& r);
void RectList_merge(RectList* list);       // joins neighbours in one pass
void RectList_merge_into(RectList* list);  // looks again at what it passed over
void RectList_print(const RectList* list);

}  // namespace mv

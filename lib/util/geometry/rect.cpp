#include "lib/util/geometry/rect.h"

#include <assert.h>

#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {

// In 64 bits: objects from outside may lie anywhere.
static s64 right(const Rect& r) { return s64(r.x) + r.w; }
static s64 bottom(const Rect& r) { return s64(r.y) + r.h; }
static bool is_empty(const Rect& r) { return r.w <= 0 || r.h <= 0; }
static Rect between(s64 x, s64 y, s64 right, s64 bottom) {
    return {s32(x), s32(y), s32(right - x), s32(bottom - y)};
}

bool rect_overlaps(const Rect& a, const Rect& b) {
    return !is_empty(a) && !is_empty(b) && right(a) > b.x && bottom(a) > b.y && a.x < right(b) &&
           a.y < bottom(b);
}

bool rect_contains(const Rect& a, const Rect& b) {
    return !is_empty(a) && !is_empty(b) && a.x >= b.x && a.y >= b.y && right(a) <= right(b) &&
           bottom(a) <= bottom(b);
}

bool rect_intersect(Rect& a, const Rect& b) {
    const bool overlap = rect_overlaps(a, b);
    a = overlap ? between(max(a.x, b.x), max(a.y, b.y), min(right(a), right(b)), min(bottom(a), bottom(b)))
                : Rect{};
    return overlap;
}

void rect_union(Rect& a, const Rect& b) {
    a = between(min(a.x, b.x), min(a.y, b.y), max(right(a), right(b)), max(bottom(a), bottom(b)));
}

void rect_center(Rect& a, const Rect& b) {
    a.x = s32(b.x + (s64(b.w) - a.w) / 2);
    a.y = s32(b.y + (s64(b.h) - a.h) / 2);
}

bool rect_cut(Rect& a, const Rect& b) {
    if (rect_contains(a, b)) return false;
    if (!rect_overlaps(a, b)) return true;
    if (b.x > a.x) a.w = b.x - a.x + 1;
    if (a.y < b.y) a.h = b.y - a.y + 1;
    if (right(a) > right(b)) a = between(right(b), a.y, right(a), bottom(a));
    if (bottom(a) > bottom(b)) a = between(a.x, bottom(b), right(a), bottom(a));
    return true;
}

void rect_print(const Rect& r, const char* prefix, const char* suffix) {
    kprintf("%s[%d %d %d %d]%s", prefix, r.x, r.y, r.w, r.h, suffix);
}

void RectList_insert(RectList* list, const Rect& r) {
    assert_in("void RectList_insert(RectList*, const Rect&)", list->size + 1 <= list->maxSize);
    list->rects[list->size++] = r;
}

void RectList_remove(RectList* list, u32 index) { list->rects[index] = list->rects[--list->size]; }

bool RectList_overlaps(const RectList* list, const Rect& r) {
    for (u32 i = 0; i < list->size; ++i) {
        if (rect_overlaps(list->rects[i], r)) return true;
    }
    return false;
}

void RectList_bounds(RectList* list) {
    for (u32 i = 1; i < list->size; ++i) rect_union(list->rects[0], list->rects[i]);
}

void RectList_subtract(RectList* list, const Rect& r) {
    for (u32 i = 0; i < list->size;) {  // pieces are added at the end; none of them overlaps r
        const Rect m = list->rects[i];
        if (!rect_overlaps(m, r)) {
            ++i;
            continue;
        }
        const s64 top = max(m.y, r.y), low = min(bottom(m), bottom(r));
        Rect pieces[4];
        u32 count = 0;
        if (m.y < r.y) pieces[count++] = between(m.x, m.y, right(m), r.y);
        if (bottom(m) > bottom(r)) pieces[count++] = between(m.x, bottom(r), right(m), bottom(m));
        if (m.x < r.x) pieces[count++] = between(m.x, top, r.x, low);
        if (right(m) > right(r)) pieces[count++] = between(right(r), top, right(m), low);

        if (count == 0) {
            RectList_remove(list, i);
            continue;
        }
        list->rects[i++] = pieces[0];
        for (u32 p = 1; p < count; ++p) RectList_insert(list, pieces[p]);
    }
}

void RectList_clip(RectList* list, const Rect& r) {
    for (u32 i = 0; i < list->size;) {
        if (rect_intersect(list->rects[i], r))
            ++i;
        else
            RectList_remove(list, i);
    }
}

// Adds b to a when both make one rectangle.
static bool join(Rect& a, const Rect& b) {
    const bool column = a.x == b.x && a.w == b.w, row = a.y == b.y && a.h == b.h;
    const bool touch =
        column ? bottom(a) == b.y || bottom(b) == a.y : row && (right(a) == b.x || right(b) == a.x);
    if (touch) rect_union(a, b);
    return touch;
}

void RectList_merge(RectList* list) {
    for (u32 i = 0; i < list->size; ++i) {
        for (u32 j = i + 1; j < list->size;) {
            if (join(list->rects[i], list->rects[j]))
                RectList_remove(list, j);
            else
                ++j;
        }
    }
}

void RectList_merge_into(RectList* list) {
    for (u32 i = 0; i < list->size;) {
        u32 j = 0;
        while (j < list->size && (j == i || !join(list->rects[i], list->rects[j]))) ++j;
        if (j == list->size) {
            ++i;
            continue;
        }
        RectList_remove(list, j);
        if (i == list->size) i = j;  // it was the last and took the other's place
    }
}

void RectList_print(const RectList* list) {
    puts("RECT LIST");
    for (u32 i = 0; i < list->size; ++i) {
        const Rect& r = list->rects[i];
        kprintf("  RECT[%u] = [%d %d %d %d]\n", i, r.x, r.y, r.w, r.h);
    }
}

}  // namespace mv

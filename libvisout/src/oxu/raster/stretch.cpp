/*
 * Scales bitmaps and masks in two passes: across the source rows, then down between two of them.
 * For each strip of columns, stretch builds a table of taps, and for each target row it finds the
 * two source rows from v and dv. ScaledRow filters those it does not yet hold, and run paints
 * their mix with the operation the public function chose.
 */
#include "libvisout/src/oxu/raster/stretch.h"

#include <utility>

#include "libvisout/src/oxu/raster/quad.h"

namespace mv {
namespace {

using namespace quad;

constexpr s32 STRIP = 512;  // columns done at a time: their tables lie on the stack

// A place between two texels of a row or a column.
struct Tap {
    s32 texel, next;
    u32 fraction;
};

// A place of 0x28000 is texel 2 with fraction 128, an even mix of texels 2 and 3. For
// FILTER_NEAREST, 128 / 128 * 256 gives 256, the whole weight on texel 3, so both filters share
// one formula. The last texel is a bound here, but nothing bounds a negative place.
Tap tapAt(s64 place, s32 texels, s32 filter) {
    const s32 texel = s32(min<s64>(place >> 16, texels - 1));
    const u32 fraction = u32(place >> 8) & 255;
    return {texel, min(texel + 1, texels - 1), filter == FILTER_NEAREST ? fraction / 128 * 256 : fraction};
}

// The taps of four columns.
struct Taps {
    s32 texel[4], next[4];
    Lanes fraction;
};

Taps tapsFrom(s32 x, const Stretch& block, const Bitmap& bitmap) {
    Taps taps;
    Quad fractions = {};
    for (s32 k = 0; k < 4; ++k) {
        const Tap tap = tapAt(block.u + (x + k) * block.du, bitmap.width, block.filter);
        taps.texel[k] = tap.texel;
        taps.next[k] = tap.next;
        fractions[k] = tap.fraction;
    }
    taps.fraction = spread(fractions);
    return taps;
}

// A row of the bitmap, filtered across for the columns of a strip.
struct ScaledRow {
    s32 number = -1;
    Sums sums[STRIP / 4];

    template <class Texel>
    void scale(const Bitmap& bitmap, s32 row, const Taps* taps, s32 quads) {
        // The sums depend on the taps too, which are not compared. New taps therefore need a new
        // ScaledRow, and stretch makes one for each strip.
        if (std::exchange(number, row) == row) return;
        const Texel* t = static_cast<const Texel*>(bitmap.pixels) + std::ptrdiff_t(row) * bitmap.pitch;
        const auto fetch = [t](const s32* at) { return Quad{t[at[0]], t[at[1]], t[at[2]], t[at[3]]}; };
        for (s32 i = 0; i < quads; ++i)
            sums[i] = across(fetch(taps[i].texel), fetch(taps[i].next), taps[i].fraction);
    }
};

// A mask's byte is filtered as the alpha of a pixel.
template <class Texel, class Operation>
void stretch(const Stretch& block, const Bitmap& bitmap, Operation operation) {
    const Quad ink = all(bitmap.key_colour.word);
    for (s32 x = 0; x < block.width; x += STRIP) {
        // The division rounds up: 5 columns take two table entries, the second with three columns
        // past the edge, while run still gets the true width.
        const s32 width = min(STRIP, block.width - x), quads = (width + 3) / 4;
        Taps taps[STRIP / 4];
        for (s32 i = 0; i < quads; ++i) taps[i] = tapsFrom(x + 4 * i, block, bitmap);
        ScaledRow rows[2];
        ScaledRow *upper = &rows[0], *lower = &rows[1];
        for (s32 y = 0; y < block.height; ++y) {
            const Tap tap = tapAt(block.v + y * block.dv, bitmap.height, block.filter);
            // One texel further down, the old lower row is the new upper one, and the swap saves
            // filtering it again. When enlarging, several target rows in turn find both rows
            // ready.
            if (upper->number != tap.texel) std::swap(upper, lower);
            upper->scale<Texel>(bitmap, tap.texel, taps, quads);
            lower->scale<Texel>(bitmap, tap.next, taps, quads);
            const Lanes fraction = spread(all(tap.fraction));
            run(block.to + (std::ptrdiff_t(y) * block.pitch + x), width, operation, [=](s32 i, s32) {
                const Quad texels = down(upper->sums[u32(i) / 4], lower->sums[u32(i) / 4], fraction);
                return Paint{sizeof(Texel) == 1 ? ink : texels, alphaOf(texels)};
            });
        }
    }
}

}  // namespace

void maskSampleBlend(const Stretch& block, const Bitmap& mask) { stretch<u8>(block, mask, BLEND); }
void maskSampleBlendKeep(const Stretch& block, const Bitmap& mask) {
    stretch<u8>(block, mask, COMPOSITE_VISIBLE);
}
void texSampleOpaque(const Stretch& block, const Bitmap& bitmap) { stretch<u32>(block, bitmap, COPY_OPAQUE); }
void texSampleCopy(const Stretch& block, const Bitmap& bitmap) { stretch<u32>(block, bitmap, COPY); }
void texSampleBlend(const Stretch& block, const Bitmap& bitmap) { stretch<u32>(block, bitmap, BLEND); }
void texSampleBlendKeep(const Stretch& block, const Bitmap& bitmap) {
    stretch<u32>(block, bitmap, COMPOSITE_VISIBLE);
}

}  // namespace mv

// The dials of analog clocks: two kinds of pictures in eight sizes, read once from the CompactFlash card. The
// first kind is a DRC file, the second a bitmap whose alpha is another.
#pragma once
#include "libvisout/src/bitmap_image.h"

namespace mv {

enum : u32 { CLOCK_FACE_1, CLOCK_FACE_2, NUM_CLOCK_FACES };
constexpr s32 CLOCK_FACE_SIZES[] = {48, 64, 96, 128, 192, 256, 320, 512};

// Of one size.
struct ClockFace {
    BitmapImage pictures[NUM_CLOCK_FACES];  // with alpha; empty unless it was read whole
    u32 storedFields[4];                    // of the DRC file's header; drawing needs none

    bool has(u32 kind) const { return kind < NUM_CLOCK_FACES && !pictures[kind].isEmpty(); }
};

void loadClockFaces();  // a second call does nothing
bool faceLoaded(u32 sizeIndex, u32 kind);
const ClockFace& pickFace(s32 width, s32 height);  // the nearest to the largest square that fits

// Into the memory that the picture has. The console is told why a file is refused.
bool load_clock(ClockFace* face, const char* name);
bool loadFace2(ClockFace* face, const char* fillName, const char* maskName);

}  // namespace mv

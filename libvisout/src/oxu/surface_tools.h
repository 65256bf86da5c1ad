// Whole surfaces of 32-bit pixels turned round or halved, outside any drawing.
#pragma once
#include "libvisout/src/oxu/surface.h"

namespace mv {

// In place.
void mirrorSurfaceX(const surface_t& surface);
void flipSurfaceY(const surface_t& surface);

// The pitches of the next two count pixels.
bool downsampleSurface2x(const surface_t& source, const surface_t& destination);  // false unless exactly half

struct MipChain {
    s32 count;
    surface_t levels[32];  // a size can't be halved more often
};
// Halves the chain's only level until a size is odd. The memory begins with room for that level, usually the
// level itself, and has a third as much again for the new ones.
void buildMipChain(MipChain* chain, u32* memory);

constexpr s64 sumOfSquares(s32 n) { return n < 1 ? 0 : s64(n) * (n + 1) * (2 * s64(n) + 1) / 6; }

}  // namespace mv

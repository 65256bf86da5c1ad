#include "libvisout/src/oxu/surface_tools.h"

#include <algorithm>

#include "libvisout/src/oxu/raster/textures.h"

namespace mv {

static u32* rowOf(const surface_t& surface, s32 y, s32 pitch) {
    return static_cast<u32*>(surface.pixels) + std::ptrdiff_t(y) * pitch;
}

void mirrorSurfaceX(const surface_t& surface) {
    for (s32 y = 0; y < surface.height && surface.width > 0; ++y) {
        u32* const row = rowOf(surface, y, surface.pitch / 4);
        std::reverse(row, row + surface.width);
    }
}

void flipSurfaceY(const surface_t& surface) {
    for (s32 y = 0; y < surface.height / 2 && surface.width > 0; ++y) {
        u32* const row = rowOf(surface, y, surface.pitch / 4);
        std::swap_ranges(row, row + surface.width, rowOf(surface, surface.height - 1 - y, surface.pitch / 4));
    }
}

bool downsampleSurface2x(const surface_t& source, const surface_t& destination) {
    if (source.width != 2 * s64(destination.width) || source.height != 2 * s64(destination.height))
        return false;
    for (s32 y = 0; y < destination.height; ++y) {
        const u32* const from = rowOf(source, 2 * y, source.pitch);
        u32* const to = rowOf(destination, y, destination.pitch);
        for (s32 x = 0; x < destination.width; ++x)
            to[x] = GR_sampleBilinearBlock(from + 2 * x, source.pitch, 128, 128);
    }
    return true;
}

void buildMipChain(MipChain* chain, u32* memory) {
    if (chain->count != 1) return;
    const auto halves = [](s32 size) { return size > 0 && size % 2 == 0; };
    for (surface_t* level = chain->levels; halves(level->width) && halves(level->height); ++level) {
        memory += std::ptrdiff_t(level->pitch) * level->height;
        level[1] = {level->width / 2, level->height / 2, level->width / 2, memory};
        downsampleSurface2x(level[0], level[1]);
        ++chain->count;
    }
}

}  // namespace mv

// The average picture level of an input, in tenths of a percent. This card doesn't measure it.
#pragma once
#include "lib/util/types.h"

namespace mv::visin {

class IVideoAPLCalculator {
  public:
    virtual void compute(u32 input, u32 raster_code, bool analog) = 0;
    virtual u32 getAPL() const = 0;  // of the last compute

  protected:
    ~IVideoAPLCalculator() = default;
};

class NoVideoAPL final : public IVideoAPLCalculator {
  public:
    void compute(u32, u32, bool) override {}
    u32 getAPL() const override { return 0; }
};

// From the sum of a picture's luma, in which black is 16 and white 235. With `setup`, black is 7.5 %.
constexpr u32 apl_from_luma_sum(u64 sum, u32 width, u32 height, bool setup) {
    constexpr u64 BLACK = 16, WHITE = 235;
    const u32 pedestal = setup ? 75 : 0;
    const u64 mean = width && height ? sum / (u64(width) * height) : 0;
    return mean < BLACK ? pedestal : pedestal + u32((mean - BLACK) * (1000 - pedestal) / (WHITE - BLACK));
}

}  // namespace mv::visin

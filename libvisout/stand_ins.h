// Stands in for the drawing of the displays: there are no backgrounds and no renderer yet. Whoever builds a
// piece of it takes its names out of here.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct Background {
    static void allocBuffers() {}
    static void assignBuffers(u32 /*count*/, u32 /*width*/, u32 /*height*/) {}
};
constexpr void render_init(int /*priority*/) {}

}  // namespace mv

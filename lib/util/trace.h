// Marks in time-critical code for a trace that measures it. This build has no trace; one must take constant
// time and never wait, since interrupt threads call it on every frame.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr void trace_name(u32 /*id*/, const char* /*name*/) {}
constexpr void trace_begin(u32 /*id*/, u32 /*value*/) {}
constexpr void trace_end(u32 /*id*/, u32 /*value*/) {}

}  // namespace mv

// Stands in for the monitoring of the video inputs, which the card doesn't have yet. Whoever builds a piece
// of it takes its names out of here.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr void ivisr_init() {}
constexpr void ivisr_attach_interrupts() {}  // of the outputs, too
constexpr void fault_status_start() {}

constexpr void visinit_init() {}
constexpr bool visin_signal_present(u32 /*input*/) { return false; }  // nobody detects one
class FaultMgr;
constexpr FaultMgr* visinit_get_fault_mgr(u32 /*input*/) { return nullptr; }  // it has none

}  // namespace mv

// Builds the objects of every input that the card has and enters them in the input table
// (sw/sdi/input_table.h). It runs once, when the FPGAs are up and the counts final.
#pragma once
#include "lib/util/types.h"

namespace mv {

class FaultMgr;

void visinit_init();
// Null for an input that the card doesn't have. Before visinit_init, as in safe mode, no fault is registered.
FaultMgr* visinit_get_fault_mgr(u32 input);

// Places where another board would have something to do.
constexpr u32 visinit_null_query() { return 0; }
constexpr u32 visinit_zero() { return 0; }
constexpr void visinit_hook() {}

}  // namespace mv

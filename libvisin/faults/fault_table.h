// The faults that every input of this card has, with their first settings, and how a registry is filled with
// them. The start-up installs the pools once, then builds each input's registry when its video and audio
// input are initialised.
#pragma once
#include "libvisin/faults/factory_fault_type.h"
#include "libvisin/faults/fault_mgr.h"

namespace mv {

void fault_pools_install();  // of fault types, debouncers and factories
void visinit_build_fault_mgr(FaultTypeFactory& factory, FaultMgr& registry);

}  // namespace mv

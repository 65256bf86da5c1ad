// An input's sound as meters show it, from its status record. A channel that it does not have is silent.
#pragma once
#include "layout/objects/meters/meter_bar.h"
#include "libvisin/input_status.h"

namespace mv {

MeterValues embeddedLevels(const input_status_t& status, u32 channel);
MeterValues dolbyLevels(const dolby_meter_status_t& stream, u32 channel);

u32 audioFaults(const input_status_t& status, u32 channel);  // a bit for each of AUDIO_FAULT_NAMES

}  // namespace mv

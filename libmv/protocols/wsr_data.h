// Audio levels and faults that other equipment measures, for the level bars: 256 channels from each of 8
// sources. The table is valid, and silent, whether the server that fills it has been started or not.
#pragma once
#include <cstring>

#include "zyk/kmutex.h"

namespace mv {

constexpr u32 WSR_MAX_SOURCES = 8, WSR_CHANNELS = 256;

constexpr u8 WSR_SILENCE = 60;

struct WsrValue {
    u8 rms = WSR_SILENCE, peak = WSR_SILENCE;  // in dB below full scale
    u8 traps = 0;                              // a bit for each fault
};
using WsrTable = WsrValue[WSR_MAX_SOURCES * WSR_CHANNELS];
static_assert(sizeof(WsrTable) == 6144);

inline struct WsrData {
    ready_mutex mutex;
    WsrTable values;
} wsr_data;

// A place in the table, but only for a source and a channel that exist.
constexpr u32 wsr_field_key(u32 source, u32 field) { return source * WSR_CHANNELS + field; }

inline void wsr_data_copy(WsrTable& out) {
    mutex_guard guard(&wsr_data.mutex);
    memcpy(out, wsr_data.values, sizeof out);
}

}  // namespace mv

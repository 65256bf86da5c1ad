// The Dolby metadata that each input's ancillary data has last carried. Whoever writes or reads a record
// holds its lock.
#pragma once
#include "lib/util/metadata/dolby_metadata.h"
#include "libvisin/input_status.h"
#include "zyk/kmutex.h"

namespace mv {

struct AudioMetadataRecord {
    DolbyMetadata metadata = {};
    ready_mutex lock;
    u32 programIndex = 0, steps = 0;  // which programme the summary shows, and since when
};

AudioMetadataRecord* audio_metadata_record(u32 input);  // null for an input that no card has
void audioMetadataStore_init();                         // empties all; nobody may be using them

// Shows one programme after the other: each for 21 calls when `slow`, else for 11.
void fillAudioMetadataSummary(u32 input, bool slow, dolby_metadata_status_t& out);

}  // namespace mv

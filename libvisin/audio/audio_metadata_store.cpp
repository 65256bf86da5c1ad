/*
 * Keeps one metadata record per input and condenses its first block into the short summary of the
 * status packet. The summary has room for one programme, so the record remembers whose turn it is
 * and for how long, and each call to fill it moves that forward under the record's lock.
 */
#include "libvisin/audio/audio_metadata_store.h"

#include <iterator>

#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "sw/fpga_reg_if.h"

namespace mv {

AudioMetadataRecord* audio_metadata_record(u32 input) {
    static AudioMetadataRecord records[MAX_VID_INPUTS];
    return input < MAX_VID_INPUTS ? &records[input] : nullptr;
}

void audioMetadataStore_init() {
    for (u32 input = 0; input < MAX_VID_INPUTS; ++input) audio_metadata_record(input)->metadata = {};
}

void fillAudioMetadataSummary(u32 input, bool slow, dolby_metadata_status_t& out) {
    constexpr u32 STEPS_SHOWN = 20;
    AudioMetadataRecord* record = audio_metadata_record(input);
    if (!record) return;
    mutex_guard guard(&record->lock);

    // The first segment is the configuration, each further one a programme.
    const DolbyBlock& block = record->metadata.blocks[0];
    if (block.segmentCount <= 1) {
        out = {};
        record->programIndex = record->steps = 0;
        return;
    }
    // The count comes with the metadata, so it is held to the segments there is room for; a count
    // of 3 means two programmes.
    const u32 programs = min<u32>(block.segmentCount, std::size(block.segments)) - 1;
    // The second test catches an index left over from metadata with more programmes: index 3 with
    // two programmes now becomes 4 % 2 = 0.
    if (record->steps > STEPS_SHOWN || record->programIndex >= programs) {
        record->programIndex = (record->programIndex + 1) % programs;
        record->steps = 0;
    }
    record->steps += slow ? 1 : 2;

    const DolbyConfig& config = block.segments[0].config;
    const bool extended = block.segments[1 + record->programIndex].program.xbsi;
    // The index goes into the upper four bits and the count into the lower: the second of three
    // programmes gives 0x13.
    out.programs = u8(record->programIndex << 4 | programs);
    out.headerA = u8(block.headerA);
    store_be16(out.headerB, u16(block.headerB));
    out.programConfig = u8(extended << 7 | (config.programConfig & 63));
    out.frameRateCode = config.frameRateCode & 15;
}

}  // namespace mv

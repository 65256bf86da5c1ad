/*
 * Reads one channel's sound out of an input's status record. Levels and marks come out as
 * fractions of full scale, which is 65535 for embedded sound and 255 for a Dolby stream, and the
 * channel's scattered fault bits are packed into one mask.
 */
#include "layout/drivers/audio_levels.h"

#include "layout/drivers/fault_trigger.h"

namespace mv {

MeterValues embeddedLevels(const input_status_t& status, u32 channel) {
    constexpr float TOP = 65535;
    if (channel / 2 >= std::size(status.meters)) return {};
    // Channels are stored in pairs that share their marks: channel 5 is the second of pair 2.
    const audio_meter_status_t& pair = status.meters[channel / 2];
    return {pair.barA[channel % 2] / TOP, pair.barB[channel % 2] / TOP, pair.warnMark / TOP,
            pair.errorMark / TOP};
}

MeterValues dolbyLevels(const dolby_meter_status_t& stream, u32 channel) {
    constexpr float TOP = 255;
    if (channel >= std::size(stream.barA)) return {};
    return {stream.barA[channel] / TOP, stream.barB[channel] / TOP, stream.warnMark / TOP,
            stream.errorMark / TOP};
}

u32 audioFaults(const input_status_t& status, u32 channel) {
    constexpr u32 HALF = 8;
    static constexpr struct {
        // Both starts are listed because their distance varies: 96 for audioloss, but 57 for
        // comprloss.
        u32 firstBit[2];  // of the channels 0 and 8
        u32 channelsPerBit;
    } FAULTS[std::size(AUDIO_FAULT_NAMES)] = {
        {{32, 128}, 1},   // audioloss
        {{40, 136}, 1},   // tooquiet
        {{48, 144}, 1},   // tooloud
        {{56, 152}, 2},   // phaserev
        {{60, 156}, 2},   // mono
        {{64, 121}, 2},   // comprloss
        {{164, 235}, 1},  // loudover
        {{172, 243}, 1},  // loudlow
    };
    if (channel >= 2 * HALF) return 0;
    u32 faults = 0;
    for (u32 n = 0; n < std::size(FAULTS); ++n) {
        // For channel 11, phaserev is at 152 + 3 / 2 = 153, a bit shared with channel 10, and it
        // sets bit 3 of the result.
        const u32 bit = FAULTS[n].firstBit[channel / HALF] + channel % HALF / FAULTS[n].channelsPerBit;
        faults |= u32(status.hasFault(fault_bit_t(bit))) << n;
    }
    return faults;
}

}  // namespace mv

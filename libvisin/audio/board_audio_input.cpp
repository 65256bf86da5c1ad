/*
 * Ties an input's audio settings to the card's SDI hardware. The base class keeps the settings,
 * and the overrides here pass the embedded groups and the Dolby E pair on to the registers.
 * Presence is asked of the hardware, and the level faults are given their places in the fault
 * manager.
 */
#include "libvisin/audio/board_audio_input.h"

#include "lib/util/number.h"
#include "libvisin/faults/fault_mgr.h"
#include "libvisin/video_input.h"
#include "libvisin/visin_init.h"
#include "sw/sdi/input_table.h"
#include "sw/sdi/visin/audio.h"

namespace mv {

void BoardAudioInput::init(u32 input, IAudioHw* hw) {
    AudioInput::init(input, hw);
    // The base class must have run first, as the source type and groups are read from its
    // settings.
    if (settings().sourceType != AUDIO_EMBEDDED) return;
    for (u32 n = 0; n < AUDIO_GROUPS; ++n) visin::hw_set_aud_deemb_grp(input, n, settings().embGroup[n]);
}

bool BoardAudioInput::isAudioPresent(u32 channel) const {
    const visin::VideoInput* video = visin_input_table()->get(getInputNumber());
    if (!video || !video->isVideoPresent() || channel >= AUDIO_CHANNELS) return false;
    // Hardware counts by group and channel within it: channel 6 is channel 2 of group 1.
    return visin::hw_is_aud_pres(getInputNumber(), channel / 4, channel % 4);
}

void BoardAudioInput::setEmbGroup(u32 n, u32 group) {
    if (n >= AUDIO_GROUPS) return;
    if (settings().sourceType == AUDIO_EMBEDDED) {
        // For embedded sound a group beyond the last becomes the last, 7 becoming 3, and the base
        // class then stores that same number. For other sources the number is stored as given and
        // the hardware is left alone.
        group = min(group, AUDIO_GROUPS - 1);
        visin::hw_set_aud_deemb_grp(getInputNumber(), n, group);
    }
    AudioInput::setEmbGroup(n, group);
}

void BoardAudioInput::setDolbyEPair(s32 pair) {
    AudioInput::setDolbyEPair(pair);
    visin::hw_set_dolby_e_pair(getInputNumber(), u32(pair));
}

void BoardAudioInput::mapAudioLevelFaults(u32 sourceType) {
    constexpr u32 WORD = 1, FIRST_BIT = 8, FIRST_INDEX = 20;
    FaultMgr* registry = visinit_get_fault_mgr(getInputNumber());
    if (sourceType > AUDIO_ANALOG_REFERENCED || !registry) return;
    // Both fault groups use the same bits and indexes, so the source type decides which one they
    // report. Channel 2 gets bit 10 of word 1 and index 22.
    const fault_group& faults = has_analog_reference(sourceType) ? FAULT_AUDIO_HIGH : FAULT_AUDIO_TOO_QUIET;
    for (u32 channel = 0; channel < 4; ++channel) {
        registry->setFaultBit(faults[channel], WORD, FIRST_BIT + channel);
        registry->setSnmpIndex(faults[channel], FIRST_INDEX + channel, SNMP_FAULTS_AUDIO);
    }
}

}  // namespace mv

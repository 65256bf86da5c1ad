// An input's sound on this card: embedded in its video, so there is none without a picture.
#pragma once
#include "libvisin/audio/audio_input.h"

namespace mv {

class BoardAudioInput final : public visin::AudioInput {
  public:
    void init(u32 input, IAudioHw* hw) override;
    bool isAudioPresent(u32 channel) const override;
    void setEmbGroup(u32 n, u32 group) override;
    void setDolbyEMap() override {}
    void setDolbyEPair(s32 pair) override;
    void setLoudnessGroupSel(u32) override {}  // all groups are measured

    // Gives the bits and SNMP indexes of the first group's "too quiet" to the level faults of a source type.
    void mapAudioLevelFaults(u32 sourceType);
};

}  // namespace mv

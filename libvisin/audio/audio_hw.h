// How the audio inputs reach the board's audio hardware. The first argument is always the input, the second a
// channel (0 to 15) or a pair of them (0 to 7). What a board doesn't have does nothing.
#pragma once
#include "libvisin/audio/audio_meters.h"

namespace mv {

class IAudioHw {
  public:
    virtual void updatePeriod(u32 input) = 0;
    virtual void updateSlow() = 0;

    virtual int isLevelLow(u32, u32 /*channel*/) { return 0; }
    virtual int isChannelOver(u32, u32 /*channel*/) { return 0; }
    virtual int isPairFaultA(u32, u32 /*pair*/) { return 0; }
    virtual int isPairFaultB(u32, u32 /*pair*/) { return 0; }

    virtual void setProcGroups(u32, u32 /*count*/) {}
    virtual void setSourceType(u32, u32 /*type*/) {}
    virtual void setEmbGroup(u32, u32 /*n*/, u32 /*group*/) {}
    virtual void resetInputMeters(u32) {}
    virtual void setDolbyEPair(u32, s32 /*pair*/) {}
    virtual void setDolbyEGroup(u32, u32 /*n*/, s32 /*group*/) {}

    virtual void setLevelDuration(u32, u32 /*channel*/, u32 /*ms*/) {}
    virtual void setLowLevel(u32, u32 /*channel*/, s32 /*dB*/) {}
    virtual void setHighLevel(u32, u32 /*channel*/, s32 /*dB*/) {}
    virtual void setAnalogReference(u32, u32 /*type*/, s32 /*dB*/) {}
    virtual void setPairDurationA(u32, u32 /*pair*/, u32 /*ms*/) {}
    virtual void setPairRatioA(u32, u32 /*pair*/, u32 /*percent*/) {}
    virtual void setPairDurationB(u32, u32 /*pair*/, u32 /*ms*/) {}
    virtual void setPairRatioB(u32, u32 /*pair*/, u32 /*percent*/) {}
    virtual void setOverDuration(u32, u32 /*channel*/, u32 /*ms*/) {}
    virtual void setOverHold(u32, u32 /*channel*/, u32 /*ms*/) {}
    virtual void setOverLevel(u32, u32 /*channel*/, s32 /*dB*/) {}
    virtual void setOverRatio(u32, u32 /*channel*/, u32 /*percent*/) {}
    virtual u32 getOverRatio(u32, u32 /*channel*/) { return 0; }
    virtual void setPairEnabled(u32, u32 /*pair*/, s32 /*enabled*/) {}
    virtual void setBit(u32 /*n*/) {}
    virtual void clearBit(u32 /*n*/) {}

    virtual u32 numInputs() = 0;
    virtual u32 numGroups() { return 4; }
    virtual u32 numPairs() { return numGroups() * pairsPerGroup(); }
    virtual u32 numChannels() { return numPairs() * channelsPerPair(); }
    virtual u32 pairsPerGroup() { return 2; }
    virtual u32 groupsPerInput() { return 4; }
    virtual u32 channelsPerPair() { return 2; }

    virtual AudioPairMeter* pairMeterOf(u32 input, u32 group, u32 pairInGroup) = 0;
    virtual AudioPairMeter* pairMeter(u32 input, u32 pair) = 0;
    virtual AudioPairMeter* channelMeter(u32 input, u32 channel) = 0;

  protected:
    ~IAudioHw() = default;
};

}  // namespace mv

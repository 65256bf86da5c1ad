// The audio hardware object of the card, one for all inputs: the pair meters behind the status packets and
// the thresholds of the audio faults. A meter is touched under its lock. After `init` it also fills the
// meters from samples and watches them itself; this card has no audio interrupt and never calls that.
#pragma once
#include "libvisin/audio/audio_hw.h"
#include "sw/fpga_reg_if.h"

namespace mv {

class FaultHysteresis;

class AudioHw final : public IAudioHw {
  public:
    static constexpr u32 BLOCK_SAMPLES = 32;  // of each pair, at each interrupt

    // ---- Metering from samples
    void init(u32 numInputs, u32 numGroups);
    // A sample of each metered pair, then the next of each: channel 0 in the low half of a word, signed.
    u32* sampleBlock(u32 input) { return _samples + input * numPairs() * BLOCK_SAMPLES; }
    void ackInterrupt(u32 input);
    void processSamples(u32 input);
    void updatePeriod(u32 input) override;
    void updateSlow() override;  // the next group of all inputs
    void resetInputMeters(u32 input) override;

    int isLevelLow(u32 input, u32 channel) override;
    int isChannelOver(u32 input, u32 channel) override;
    int isPairFaultA(u32 input, u32 pair) override;
    int isPairFaultB(u32 input, u32 pair) override;

    // ---- Settings
    struct Routing {
        u32 procGroups, sourceType, embGroup[AUDIO_GROUPS];
        s32 dolbyEPair, dolbyEGroup[2];
        s32 analogReference;  // dB
    };
    const Routing& routing(u32 input) const { return _routing[input]; }
    void setProcGroups(u32 input, u32 count) override;
    void setSourceType(u32 input, u32 type) override;
    void setEmbGroup(u32 input, u32 n, u32 group) override;
    void setDolbyEPair(u32 input, s32 pair) override;
    void setDolbyEGroup(u32 input, u32 n, s32 group) override;
    void storeAnalogReference(u32 input, u32 type, s32 dB);

    void setLevelDuration(u32 input, u32 channel, u32 ms) override;
    void setLowLevel(u32 input, u32 channel, s32 dB) override;
    void setHighLevel(u32 input, u32 channel, s32 dB) override;
    void setPairDurationA(u32 input, u32 pair, u32 ms) override;
    void setPairRatioA(u32 input, u32 pair, u32 percent) override;
    void setPairDurationB(u32 input, u32 pair, u32 ms) override;
    void setPairRatioB(u32 input, u32 pair, u32 percent) override;
    void setOverDuration(u32 input, u32 channel, u32 ms) override;
    void setOverHold(u32 input, u32 channel, u32 ms) override;
    void setOverLevel(u32 input, u32 channel, s32 dB) override;
    void setOverRatio(u32 input, u32 channel, u32 percent) override;
    u32 getOverRatio(u32 input, u32 channel) override;
    void resetOverRatios();
    void setPairEnabled(u32 input, u32 pair, s32 enabled) override;
    void setMeterBallistics(u32 input, u32 pair, u32 mode);
    void setBit(u32 n) override;
    void clearBit(u32 n) override;

    u32 numInputs() override { return _numInputs; }
    u32 numGroups() override { return _numGroups; }
    // Null for an input that no card has.
    AudioPairMeter* pairMeterOf(u32 input, u32 group, u32 pairInGroup) override;
    AudioPairMeter* pairMeter(u32 input, u32 pair) override { return pairMeterOf(input, pair / 2, pair); }
    AudioPairMeter* channelMeter(u32 input, u32 channel) override { return pairMeter(input, channel / 2); }

  private:
    static constexpr u32 DEFAULT_OVER_RATIO = 10;

    // A channel is over when more than `ratio` percent of its samples were, in the course of `duration`.
    struct OverWatch {
        bool flag = false, armed = false;
        u32 duration = 0, hold = 0, ratio = DEFAULT_OVER_RATIO;
        FaultHysteresis* detector = nullptr;

        void update(u32& periodCount, u32& overCount);
    };

    OverWatch* overWatch(u32 input, u32 channel);
    bool isDolbyEGroup(u32 input, u32 group);
    template <class Use>
    void withMeter(AudioPairMeter* meter, Use use) {
        if (!meter) return;
        mutex_guard guard(&meter->lock);
        use(*meter);
    }
    template <class Use>
    void forEnabledPairs(u32 input, u32 group, Use use);

    u32 _numInputs = 0, _numGroups = 0;
    u32 _samples[MAX_VID_INPUTS * AUDIO_PAIRS * BLOCK_SAMPLES] = {};
    AudioPairMeter _meters[AUDIO_GROUPS][MAX_VID_INPUTS][2];
    OverWatch _over[MAX_VID_INPUTS][AUDIO_CHANNELS];
    u8 _bitmap[2304] = {};
    Routing _routing[MAX_VID_INPUTS] = {};
    u32 _slowGroup = 0, _correlatedGroup[MAX_VID_INPUTS] = {};  // whose turn it is
};

AudioHw* audio_hw_instance();

}  // namespace mv

/*
 * Passes the wait, hold and level of a fault on to whatever detects it. create() picks a class by
 * the id, builds it in the pool and gives it the three settings; each class overrides the apply
 * functions of just those settings it passes on. A fault without a class of its own gets a plain
 * FaultType. The pool has to be installed before the first create(), which gives null otherwise.
 */
#include "libvisin/faults/factory_fault_type.h"

#include "lib/util/number.h"
#include "libvisin/audio/audio_input.h"
#include "libvisin/standards/video_detection.h"
#include "libvisin/video_input.h"
#include "qosl/writer.h"
#include "sw/fpga_reg_if.h"
#include "sw/sdi/visin/picture.h"

namespace mv {

namespace {

// Frozen, motion and black share the input's detector: the last one refreshed sets it.
class FtVideoFrzBlk final : public FaultType {
  public:
    explicit FtVideoFrzBlk(visin::VideoInput* video) : _video(video) {}

  private:
    void applyLevel() override {
        static constexpr u8 noise[2][10] = {
            {1, 5, 10, 15, 20, 25, 30, 33, 36, 39},
            {28, 30, 32, 33, 34, 35, 36, 37, 38, 40},  // in detection mode 11
        };
        constexpr u32 BLACK_TOLERANCE = 16;
        const u32 input = _video->getInputNumber();
        // The mode is read when a level is applied, so a change of mode has no effect here until
        // the next time. Level 3 gives 15, or 33 in mode 11; level 12 is clamped to 9 and gives 39
        // or 40.
        const auto& row = noise[_video->getDetection().isMode11()];
        visin::hw_set_frzblk_noise_threshold(input, row[clamp(getLevel(), 0, 9)]);
        visin::hw_set_frzblk_nomo_black_tolerance(input, BLACK_TOLERANCE, BLACK_TOLERANCE);
    }

    visin::VideoInput* _video;
};

class FtAudio : public FaultType {
  public:
    FtAudio(visin::AudioInput* audio, s32 channel) : _audio(audio), _channel(u32(channel)) {}

  protected:
    visin::AudioInput* _audio;
    u32 _channel;  // or pair
};

class FtAudioLowDgtl final : public FtAudio {
    using FtAudio::FtAudio;
    // The wait of the high level goes to this same duration of the channel, so the one applied
    // last counts for both.
    void applyWait() override { _audio->setLevelDuration(_channel, getWait()); }
    void applyLevel() override { _audio->setLowLevel(_channel, getLevel()); }
};

class FtAudioHighDgtl final : public FtAudio {
    using FtAudio::FtAudio;
    void applyWait() override { _audio->setLevelDuration(_channel, getWait()); }
    void applyLevel() override { _audio->setHighLevel(_channel, getLevel()); }
};

class FtAudioOverDgtl final : public FtAudio {
    using FtAudio::FtAudio;
    void applyWait() override { _audio->setOverDuration(_channel, getWait()); }
    void applyHold() override { _audio->setOverHold(_channel, getHold()); }
    void applyLevel() override { _audio->setOverLevel(_channel, getLevel()); }
    void writeSettings(QoslWriter& writer) const override {
        FaultType::writeSettings(writer);
        // The ratio isn't kept in this object, so it is read back from the audio input.
        writer.writeUInt("overratio", _audio->getOverRatio(_channel), true);
    }
};

class FtAudioPairRatioA final : public FtAudio {
    using FtAudio::FtAudio;
    void applyWait() override { _audio->setPairDurationA(_channel, getWait()); }
    void applyLevel() override { _audio->setPairRatioA(_channel, u32(getLevel())); }
};

class FtAudioPairRatioB final : public FtAudio {
    using FtAudio::FtAudio;
    void applyWait() override { _audio->setPairDurationB(_channel, getWait()); }
    void applyLevel() override { _audio->setPairRatioB(_channel, u32(getLevel())); }
};

}  // namespace

AllocOnlyArena* FaultTypeFactory::typePool() {
    // One slot for each fault id of each input, and none comes back. A slot has room for a pointer
    // and a number beside the base; a class with more fields would need a larger one.
    static SafeAllocOnlyArena<FtAudioLowDgtl, MAX_VID_INPUTS * MAX_FAULTS> pool;
    return &pool;
}

FaultType* FaultTypeFactory::createFor(visin_fault_id_t id) const {
    if (id == FAULT_VIDEO_FROZEN || id == FAULT_MOTION || id == FAULT_VIDEO_BLACK)
        return new FtVideoFrzBlk(_video);
    // indexOf gives the channel, or the pair for the last two groups: id 113 is channel 9 of too
    // quiet, id 137 is pair 5 of phase reversal.
    if (s32 n = FAULT_AUDIO_TOO_QUIET.indexOf(id); n >= 0) return new FtAudioLowDgtl(_audio, n);
    if (s32 n = FAULT_AUDIO_HIGH.indexOf(id); n >= 0) return new FtAudioHighDgtl(_audio, n);
    if (s32 n = FAULT_AUDIO_TOO_LOUD.indexOf(id); n >= 0) return new FtAudioOverDgtl(_audio, n);
    if (s32 n = FAULT_AUDIO_PHASE_REV.indexOf(id); n >= 0) return new FtAudioPairRatioA(_audio, n);
    if (s32 n = FAULT_AUDIO_MONO.indexOf(id); n >= 0) return new FtAudioPairRatioB(_audio, n);
    return new FaultType;
}

FaultType* FaultTypeFactory::create(visin_fault_id_t id, u32 wait, u32 hold, s32 level) const {
    FaultType* type = createFor(id);
    if (!type) return nullptr;
    // Set after construction, because a virtual call from the base constructor would not reach the
    // apply functions of the derived class.
    type->setWait(wait);
    type->setHold(hold);
    type->setLevel(level);
    return type;
}

}  // namespace mv

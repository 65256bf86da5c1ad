// One monitored input. Everybody finds it in the input table (sw/sdi/input_table.h).
#pragma once
#include "lib/util/types.h"
#include "zyk/libc/assert.h"

namespace mv::visin {

class AudioInput;
class VideoDetection;

class VideoInput {
  public:
    void init(u32 input, VideoDetection& detection) { _input = input, _detection = &detection; }
    void setAudioInput(AudioInput* audio) { _audio_input = audio; }

    u32 getInputNumber() const { return _input; }
    VideoDetection& getDetection() const { return *_detection; }
    AudioInput* getAudioInput() const {
        assert(_audio_input && "Must attach an AudioInput object.");
        return _audio_input;
    }

    bool isVideoPresent() const { return _videoPresent; }
    void setVideoPresent(bool present) { _videoPresent = present; }

  private:
    u32 _input = 0;
    VideoDetection* _detection = nullptr;
    AudioInput* _audio_input = nullptr;
    bool _videoPresent = false;
};

}  // namespace mv::visin

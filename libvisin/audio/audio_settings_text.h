// An input's audio settings in the object language. Each call marks the input's settings as changed.
#pragma once
#include "libvisin/audio/audio_input.h"

namespace mv {

class QoslWriter;

void writeAudioSettings(visin::AudioInput& input, QoslWriter& writer);  // "Audio", then the other two
void writeLevelBarSettings(visin::AudioInput& input, QoslWriter& writer);
void writeLoudnessSettings(visin::AudioInput& input, QoslWriter& writer);

}  // namespace mv

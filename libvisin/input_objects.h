// The objects of an input that the card has, once the inputs are initialised. Whoever can't be sure of that
// asks the input table.
#pragma once
#include "libvisin/video_input.h"
#include "sw/sdi/input_table.h"

namespace mv {

inline visin::VideoInput& video_input_of(u32 input) {
    visin::VideoInput* const video = visin_input_table()->get(input);
    assert(video);
    return *video;
}
inline visin::AudioInput& audio_input_of(u32 input) { return *video_input_of(input).getAudioInput(); }

}  // namespace mv

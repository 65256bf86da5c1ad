// One input's objects, wired as the start-up does it but without threads or interrupts. A test makes one in
// the body of a HardwareTest and plays the part of the polls itself.
#pragma once
#include "libvisin/audio/board_audio_input.h"
#include "libvisin/audio/card_audio_hw.h"
#include "libvisin/pages/vid_pg_mgr.h"
#include "libvisin/standards/video_detection.h"
#include "libvisin/video/apl.h"
#include "libvisin/video_input.h"
#include "sw/sdi/input_table.h"
#include "tests/support/hardware_test.h"

namespace mv {

template <class Audio = BoardAudioInput>
struct OneInput {
    explicit OneInput(u32 input) {
        audio.init(input, audio_hw_instance());
        video.init(input, pages, registry, apl, detection);
        video.setAudioInput(&audio);
        visin_input_table()->set(input, &video);
    }

    visin::VideoDetection detection;
    visin::VidPgMgr pages;
    visin::NoVideoAPL apl;
    FaultMgr registry;
    visin::VideoInput video;
    Audio audio;
};

}  // namespace mv

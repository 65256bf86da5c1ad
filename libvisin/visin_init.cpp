#include "libvisin/visin_init.h"

#include "libvisin/audio/board_audio_input.h"
#include "libvisin/audio/card_audio_hw.h"
#include "libvisin/faults/fault_table.h"
#include "libvisin/faults/time_stamp.h"
#include "libvisin/input_calls.h"
#include "libvisin/pages/vid_pg_mgr.h"
#include "libvisin/standards/input_standard.h"
#include "libvisin/standards/video_detection.h"
#include "libvisin/video/apl.h"
#include "libvisin/video_input.h"
#include "sw/sdi/input_hardware.h"
#include "sw/sdi/input_table.h"
#include "sw/sdi/visin_counts.h"

namespace mv {
namespace {

struct InputObjects {
    visin::VideoInput video;
    visin::VidPgMgr pages;
    visin::VideoDetection detection;
    BoardAudioInput audio;
    FaultMgr faults;
};
InputObjects inputs[MAX_VID_INPUTS];
visin::NoVideoAPL no_apl;

void visinit_video_input_init(InputObjects& objects, u32 input) {
    objects.pages.init(VISIN_NUM_INPUT_PAGES_PER_VID, input);
    objects.video.init(input, objects.pages, objects.faults, no_apl, objects.detection);
    objects.video.setAudioInput(&objects.audio);
}

}  // namespace

void visinit_init() {
    visinit_freeze_counts();
    dbTables_init();
    fault_pools_install();
    visinit_aux_object()->init();
    for (u32 input = 0; input < visinit_num_video_inputs(); ++input) {
        InputObjects& objects = inputs[input];
        objects.detection.init(input, /*analog=*/false, /*hd=*/true, /*three_g=*/true, /*uhd=*/false);
        objects.audio.init(input, audio_hw_instance());
        visinit_video_input_init(objects, input);
        FaultTypeFactory* fact_ft = new FaultTypeFactory(&objects.video, &objects.audio);
        assert(fact_ft);
        visinit_build_fault_mgr(*fact_ft, objects.faults);
        visin_input_table()->set(input, &objects.video);
    }
}

FaultMgr* visinit_get_fault_mgr(u32 input) {
    return input < visinit_num_video_inputs() ? &inputs[input].faults : nullptr;
}

bool visin_signal_present(u32 input) {
    const visin::VideoInput* video = visin_input_table()->get(input);
    return video && video->isVideoPresent();
}

u32 visin_rate_class(u32 input) {
    const visin::VideoInput* video = visin_input_table()->get(input);
    return video ? inputStdGetRateClass(video->getRasterCode()) : RATE_ANALOG;
}

}  // namespace mv

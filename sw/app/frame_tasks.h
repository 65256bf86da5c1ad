// The work of an output frame that is too slow for its interrupt: the threads "thumb_capt", "aud_meter" and
// "output_clock". The interrupt asks each for a pass; a request counts for nothing while the last one is
// being served.
#pragma once

namespace mv {

void thumb_capture_start();
void thumb_capture_request();

void audio_meter_start();  // sets up the inputs' audio monitors too
void audio_meter_request();

void output_clock_start();
void output_clock_request();  // to switch it to that of the next frame rate

}  // namespace mv

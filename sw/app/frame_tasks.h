// The work of an output frame that is too slow for its interrupt: the threads "thumb_capt" and "aud_meter".
// The interrupt asks each for a pass; a request counts for nothing while the last one is being served.
#pragma once

namespace mv {

void thumb_capture_start();
void thumb_capture_request();

void audio_meter_start();  // sets up the inputs' audio monitors too
void audio_meter_request();

}  // namespace mv

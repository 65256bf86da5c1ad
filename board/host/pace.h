// Card time beside the host's clock. A card alone runs as fast as it can; for a person at its console, and
// while another process plays its other core, it never gets more than a few milliseconds ahead.
#pragma once

namespace board {

void pace_keep();  // from now on
bool pace_kept();
void pace_watch();  // looks now and then whether another process has come, or wants a picture
void pace_idle();   // the processor has nothing to do before the next event

}  // namespace board

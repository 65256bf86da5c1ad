// What the other core does after each start of the card: it plays the file "start" of the card's folder, a
// command of ./talk on each line. It runs in the card's own process and by its clock, so it costs no waiting.
#pragma once
#include "tools/peer.h"

namespace tools {

void play_start_file(const std::string& folder);      // before the card is switched on
void play_file(Peer& peer, const std::string& path);  // now; a line that is refused is reported

}  // namespace tools

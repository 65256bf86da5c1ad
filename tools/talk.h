// The commands of ./talk, for that program, for the file "start" of a card's folder, and for tests.
#pragma once
#include <stdexcept>

#include "tools/peer.h"

namespace tools {

using Words = std::vector<std::string>;

std::string talk(Peer& peer, const Words& command);  // what it prints; throws what goes wrong
void talk_reads_from(const std::string& folder);     // where files are looked for first, before they are here
std::string talk_to(const std::string& folder, const Words& command);  // the same to the card that runs there
bool talk_knows(const Words& command);                                 // with that many arguments
std::string talk_help(const Words& command);                           // how to call it, or all there are

// Waits until no other program talks to the card.
class Turn {
  public:
    explicit Turn(board::CoreLink& link);
    Turn(const Turn&) = delete;
    ~Turn() { _link.end_turn(); }

  private:
    board::CoreLink& _link;
};

}  // namespace tools

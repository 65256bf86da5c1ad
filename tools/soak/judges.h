// What tells a sound card from one that has suffered. All of it only looks, from beside the card, and answers
// with what is wrong, a line each.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "board/fpga/picture.h"

namespace tools {

using Findings = std::vector<std::string>;

// How much is in use of each thing that can run out: page memory, pools, streams and areas. And what the
// cables get.
using Census = std::map<std::string, long>;
Census take_census();
Findings compare(const Census& fresh, const Census& now);

// The outputs, but for clocks and the light that goes round on the test cards. What blinks or flips is given
// some seconds to show the same once more. An output that differs is left in the folder, with its fresh
// picture.
using Walls = std::vector<board::Picture>;
Walls look_at_walls();
Findings compare_walls(const Walls& fresh, const std::string& folder);

// Of any walls that have come to rest: each slot of an output shows the input of a window there, and no pixel
// from outside of it.
Findings check_video();

// Threads that have waited for one lock, or for the processor, since the last look.
std::string who_is_busy();  // the running thread and those with an interrupt's work, with their calls
class ThreadWatch {
  public:
    Findings look();

  private:
    std::map<const void*, uint64_t> _waiting;  // with the time that they had run by then
};

}  // namespace tools

// The device "cf" with its files in memory. A test that uses it needs neither a controller nor a volume, and
// stays in a program of its own, apart from tests of the real device.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "lib/util/types.h"

namespace mv {

struct MemoryCard {
    std::map<std::string, std::string> files;
    u32 largest_file = ~0u;          // what is written behind that is lost
    bool read_only = false;          // no file can be created
    std::vector<std::string> reads;  // "offset+count"
};
MemoryCard& memory_card();

}  // namespace mv

// Helpers of the loader's tests: files to damage, and what a boot leaves behind.
#pragma once
#include "dualcores/mpc8641d/tilo/memory_map.h"
#include "lib/util/bytes.h"
#include "tests/support/loader_test.h"

namespace tilo {

inline std::string tree_of(const std::string& nodes) {
    return host("dtc -q", "/dts-v1/; / {" + nodes + "};");
}

inline std::string with_word(std::string bytes, size_t offset, u32 word) {
    store_be32(&bytes[offset], word);
    return bytes;
}
inline std::string ram(u32 address, size_t bytes) {
    return {reinterpret_cast<char*>(memory_at(address)), bytes};
}

// No file is open, no region but the loader's is claimed, and the flash lock is free.
inline bool all_given_back() {
    return board::boot_monitor_open_files() == 0 && memory_map.claimed->start == LOADER_BASE &&
           !memory_map.claimed->next && io_read32(0xD0000000 + 4 * 553) == 0;
}

#define EXPECT_HAS(text, piece) EXPECT_PRED_FORMAT2(testing::IsSubstring, piece, text)

}  // namespace tilo

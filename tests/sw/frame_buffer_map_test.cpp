/*
 * Checks that ASID 123 lies at 123 * 0x800000, that 124 and 127 trade places and that numbers past
 * 127 give -1.
 */
#include "sw/frame_buffer_map.h"

#include <gtest/gtest.h>

namespace mv {

TEST(FrameBufferMap, DisplaysLieBehindTheVideoLastOneFirst) {
    const struct {
        u32 asid;
        s32 address;
    } rows[] = {{0, 0}, {123, 0x3D800000}, {124, 0x3F800000}, {127, 0x3E000000}, {128, -1}, {0xFFFFFFFF, -1}};
    for (const auto& row : rows)
        EXPECT_EQ(asid_space().fbmap_asid_address(row.asid), row.address) << row.asid;
}

}  // namespace mv

/*
 * Loads and stores numbers of 16, 32 and 64 bits in both byte orders at an address one past the
 * start of an array.
 */
#include "lib/util/bytes.h"

#include <gtest/gtest.h>

namespace mv {
namespace {

TEST(Bytes, StateTheirOrderAtAnyAlignment) {
    // Every second byte has its top bit set, so a load that extended the sign of a byte would
    // spoil the bits above it.
    const u8 data[] = {0xFF, 0x81, 0x02, 0x83, 0x04, 0x85, 0x06, 0x87, 0x08};
    const u8* const odd = data + 1;
    EXPECT_EQ(load_be16(odd), 0x8102);
    EXPECT_EQ(load_be32(odd), 0x81028304);
    EXPECT_EQ(load_be64(odd), 0x8102830485068708);
    EXPECT_EQ(load_le16(odd), 0x0281);
    EXPECT_EQ(load_le32(odd), 0x04830281);
    EXPECT_EQ(load_le64(odd), 0x0887068504830281);

    u8 copy[sizeof data] = {0xFF};
    auto stores = [&](auto store, auto value) {
        memset(copy + 1, 0, sizeof copy - 1);
        store(copy + 1, value);
        // The comparison begins one byte early, so a store that touched the 0xFF in front of its
        // target fails too.
        return memcmp(copy, data, 1 + sizeof value) == 0;
    };
    EXPECT_TRUE(stores(store_be16, u16(0x8102)));
    EXPECT_TRUE(stores(store_be32, 0x81028304));
    EXPECT_TRUE(stores(store_be64, u64(0x8102830485068708)));
    EXPECT_TRUE(stores(store_le16, u16(0x0281)));
    EXPECT_TRUE(stores(store_le32, 0x04830281));
    EXPECT_TRUE(stores(store_le64, u64(0x0887068504830281)));
}

}  // namespace
}  // namespace mv

/*
 * Checks that an arena hands out adjoining pieces of its buffer, and that a refused request
 * returns 0 and moves neither the pointer nor the fill level.
 */
#include "lib/util/containers/arena.h"

#include <gtest/gtest.h>

namespace mv {

TEST(Arena, HandsOutItsBufferToTheLastByte) {
    u8 buffer[10], *piece = nullptr;
    Arena arena;
    arena.init(buffer, sizeof buffer);
    EXPECT_EQ(arena.alloc(3, &piece), 3u);
    EXPECT_EQ(arena.alloc(8, &piece), 0u);
    // Added to the 3 bytes in use, this size would wrap to 2 in 32 bits and seem to fit.
    EXPECT_EQ(arena.alloc(0xFFFFFFFF, &piece), 0u);
    EXPECT_EQ(piece, buffer);
    EXPECT_EQ(arena.alloc(7, &piece), 7u);
    EXPECT_EQ(piece, buffer + 3);
    EXPECT_EQ(arena.alloc(1, &piece), 0u);
}

}  // namespace mv

/*
 * Follows three elements through a bin that hands them out, keeps the inserted ones in a list
 * ordered by key, and takes them back.
 */
#include "lib/util/containers/fixed_bin.h"

#include <gtest/gtest.h>

namespace mv {
namespace {

TEST(FixedBin, KeepsItsUsedElementsInOrder) {
    struct element_t {
        fbin_elem_t links;
        int value;
    } elements[3];
    FixedBin bin(elements, sizeof elements[0], 3);
    fbin_elem_t *a = bin.alloc(), *b = bin.alloc(), *c = bin.alloc();
    EXPECT_EQ(a, &elements[0].links);
    EXPECT_EQ(c, &elements[2].links);
    EXPECT_TRUE(bin.full());
    EXPECT_EQ(bin.alloc(), nullptr);
    // Full and empty at once: all elements are handed out, but none has been inserted in the list.
    EXPECT_TRUE(bin.empty());

    bin.insert(b, 5);
    EXPECT_EQ(bin.last(), b);
    bin.addHead(a);
    // Key 1 goes before b with its key of 5, yet behind the head.
    bin.insert(c, 1);
    EXPECT_EQ(bin.at(0), a);
    EXPECT_EQ(bin.at(1), c);
    EXPECT_EQ(bin.at(2), b);
    EXPECT_EQ(bin.at(3), nullptr);

    bin.free(b);
    bin.free(nullptr);
    EXPECT_EQ(bin.last(), c);
    EXPECT_EQ(FixedBin::prev(c), a);
    EXPECT_EQ(FixedBin::next(c), nullptr);
    // This hands out b again. Freeing it must leave the links of a and c alone.
    bin.free(bin.alloc());  // never inserted
    EXPECT_EQ(bin.at(1), c);
    bin.free(a);
    bin.free(c);
    EXPECT_TRUE(bin.empty());
    EXPECT_EQ(bin.alloc(), c);  // taken back last
}

}  // namespace
}  // namespace mv

/*
 * Stores a pointer in place 35 of the shared input table, finds it there again and sees place 36
 * refused.
 */
#include "sw/sdi/input_table.h"

#include <gtest/gtest.h>

namespace mv {

TEST(InputTable, HasThirtySixPlaces) {
    InputObjectTable& table = *visin_input_table();
    // Just an address to compare; the test doesn't dereference it.
    auto* const object = reinterpret_cast<visin::VideoInput*>(&table);
    EXPECT_EQ(table.get(35), nullptr);
    EXPECT_EQ(table.set(35, object), 0);
    EXPECT_EQ(table.set(36, object), -1);
    EXPECT_EQ(visin_input_table()->get(35), object);
    EXPECT_EQ(table.get(36), nullptr);
}

}  // namespace mv

/*
 * Feeds samples to an edge detector: a new one counts as being at 0, and neither 0 to 2 nor 2 to 1
 * is a rise.
 */
#include "lib/util/edge_state.h"

#include <gtest/gtest.h>

namespace mv {

TEST(EdgeState, RisesOnlyFromZeroToOne) {
    EdgeState edge;
    std::string rises;
    for (const u8 sample : {1, 1, 0, 0, 1, 0, 2, 1}) {
        edge.update(sample);
        rises += edge.rose() ? '^' : '-';
    }
    EXPECT_EQ(rises, "^---^---");
}

}  // namespace mv

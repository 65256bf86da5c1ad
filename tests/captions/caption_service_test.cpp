/*
 * Checks that resetting a copied object points it at its own buffer, not at the original's.
 */
#include "captions/caption_service.h"

#include <gtest/gtest.h>

namespace mv {

TEST(CaptionService, ACopyThatIsResetUsesItsOwnBuffer) {
    captionService first, second;
    first.reset();
    second = first;
    second.reset();
    EXPECT_EQ(second.read, second.data);
    EXPECT_EQ(second.write, second.data);
}

}  // namespace mv

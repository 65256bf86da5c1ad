/*
 * Checks the longest message the log takes whole.
 */
#include "lib/util/mlog.h"

#include "tests/support/card_test.h"

namespace mv {
namespace {

using MlogTest = CardTest;

TEST_F(MlogTest, SaysWhenAMessageIsCut) {
    run([] {
        clear_console();
        const std::string longest(1023, 'a');
        EXPECT_EQ(mlog_error("%s", longest.c_str()), 0);
        // One character more than 1023 gives -2, and the notice is printed before the beginning
        // that fits.
        EXPECT_EQ(mlog_info("%s%s", longest.c_str(), "b"), -2);
        EXPECT_EQ(lines(), longest + "Could not allocate memory for log-message\n" + longest);
    });
}

}  // namespace
}  // namespace mv

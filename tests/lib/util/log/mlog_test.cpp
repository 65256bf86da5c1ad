/*
 * Logs messages to the console and compares what comes out, with stamps, urgency and output
 * switched on and off. The last test sets the same switches through environment variables.
 */
#include "lib/util/log/mlog.h"

#include "tests/support/card_test.h"
#include "zyk/kernel.h"
#include "zyk/libc/libc_glue.h"

namespace mv {
namespace {

using MlogTest = CardTest;

TEST_F(MlogTest, SaysWhenAMessageIsCut) {
    run([] {
        clear_console();
        const std::string longest(1023, 'a');
        EXPECT_EQ(mlog_error("%s", longest.c_str()), 0);
        // One character more than the 1023 that fit gives -2. The notice comes first, then the
        // message without its "b".
        EXPECT_EQ(mlog_info("%s%s", longest.c_str(), "b"), -2);
        EXPECT_EQ(mlog_error("%s", ""), 0);
        EXPECT_EQ(lines(), longest + "Could not allocate memory for log-message\n" + longest);
    });
}

TEST_F(MlogTest, StampsLinesAndDropsWhatIsLessUrgent) {
    run([] {
        clear_console();
        mlog_threadstamp_on();
        // As in syslog, the low three bits give the urgency: 11 lets through 3, errors, and drops
        // 4, warnings. 0x1A gives 2 and passes, although the number itself is larger.
        mlog_set_level(11);
        mlog_error("one ");
        // The stamp goes at the start of a line, so this second half gets none.
        mlog_error("line\n");
        mlog_warning("not urgent\n");
        mlog("tag", 0x1A, "facility\n");
        mlog_stderr_off();
        mlog_emerg("off\n");
        mlog_stderr_on();
        *__errno() = 24;
        mlog_perror("disk");
        EXPECT_EQ(lines(), "<test> one line\n<test> facility\n<test> disk: input/output error\n");
    });
}

TEST_F(MlogTest, TakesItsSettingsFromTheEnvironment) {
    char entries[][24] = {"MLOG_STDERR=OFF", "MLOG_THREADSTAMP=On", "MLOG_TIMESTAMP=maybe"};
    char* environment[] = {entries[0], entries[1], entries[2], nullptr};
    boot_envp = environment;
    // The case of the letters does not matter, and a word that is neither on nor off leaves the
    // timestamp off.
    mlog_init_from_env();
    EXPECT_FALSE(mlog_stderr_is_on());
    EXPECT_TRUE(mlog_threadstamp_is_on());
    EXPECT_FALSE(mlog_timestamp_is_on());
    EXPECT_FALSE(mlog_is_active());
}

}  // namespace
}  // namespace mv

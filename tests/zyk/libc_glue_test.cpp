/*
 * Exercises the low-level functions a C library calls on this system: output, errno, the heap
 * request, exit and the setjmp pair. Most bodies run in a kernel thread through run(), while the
 * exit test looks at how the machine ended.
 */
#include "zyk/libc/libc_glue.h"

#include <sys/stat.h>

#include "lib/util/format.h"
#include "tests/support/card_test.h"
#include "zyk/setjmp.h"

namespace mv {

using LibcGlueTest = CardTest;

TEST_F(LibcGlueTest, OutputGoesToTheConsoleAndNowhereElse) {
    run([] {
        _write(1, ">", 1);
        clear_console();
        EXPECT_EQ(_write(1, "a\nb", 3), 3);
        EXPECT_EQ(console(), "a\r\r\nb");  // the console adds a carriage return of its own
        *__errno() = 0;
        // Descriptor 3 gives 0 rather than -1, so only errno tells that nothing was written.
        EXPECT_EQ(_write(3, "c", 1), 0);
        EXPECT_EQ(*__errno(), 9);
        EXPECT_EQ(_close(1), -1);
        EXPECT_EQ(*__errno(), 4);
        struct ::stat st {};
        EXPECT_EQ(_fstat(1, &st), 0);
        EXPECT_EQ(st.st_mode, 0x2000u);
        EXPECT_EQ(console(), "a\r\r\nb");
    });
}

TEST_F(LibcGlueTest, ThereIsNoHeap) {
    run([] {
        // Even a request for 0 bytes, often used to ask for the current break, gets the failure
        // value.
        for (const int bytes : {0, 1, 4096, -4096, INT32_MAX, INT32_MIN})
            EXPECT_EQ(_sbrk(bytes), reinterpret_cast<void*>(-1)) << bytes;
    });
}

TEST_F(LibcGlueTest, ExitLeavesForTheBootMonitor) {
    EXPECT_EQ(end_of([] { _exit(0); }), board::End::LEFT);
}

static jmp_buf place;

static void leave(int value) {
    char text[64];
    ksnprintf(text, sizeof text, "%d", value);
    if (text[0]) longjmp(&place, value);
}

TEST_F(LibcGlueTest, LongjmpReturnsFromSetjmp) {
    run([] {
        struct {
            // A 0 must arrive as 1, or the second return of setjmp would look like its first.
            int value, arrives;
        } const cases[] = {{5, 5}, {-1, -1}, {0, 1}};
        for (const auto& c : cases) {
            // Changed between setjmp and longjmp, so without volatile its value after the jump
            // would be indeterminate.
            volatile int calls = 0;
            const int result = setjmp(&place);
            calls = calls + 1;
            // The first pass ends in leave(), which jumps back to setjmp; the second arrives with
            // calls at 2 and goes on to the checks.
            if (calls == 1) {
                EXPECT_EQ(result, 0);
                leave(c.value);
            }
            EXPECT_EQ(result, c.arrives);
            EXPECT_EQ(calls, 2);
        }
    });
}

}  // namespace mv

/*
 * Provokes panics in various states of the kernel and compares what reaches the console. The
 * normal sequence is the message, the table of threads and a traceback, and then the machine
 * resets. report() makes that text comparable by checking and dropping the frame lines and masking
 * the stack addresses. The remaining tests cover a panic within the report, damaged stacks, failed
 * assertions, delayed output and a panic during an upgrade.
 */
#include "zyk/panic.h"

#include <assert.h>

#include <cstdio>
#include <sstream>

#include "bsp/board_support.h"
#include "bsp/serial/console.h"
#include "bsp/serial/held_prints.h"
#include "bsp/serial/late_prints.h"
#include "bsp/serial/uart.h"
#include "tests/support/card_test.h"
#include "zyk/clock.h"
#include "zyk/interrupts/extintr_pic.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

class PanicTest : public CardTest {
  protected:
    // What the console shows from "panic" on, without the addresses of stacks and frames. The traceback must
    // be a chain that ends.
    static std::string report() {
        // Starts at the first "panic" in the output; whatever was printed before doesn't count.
        std::istringstream shown(lines().substr(lines().find("panic")));
        std::string text;
        bool in_table = false;
        u32 frames = 0, expected = 0;
        for (std::string line; std::getline(shown, line);) {
            u32 frame, back_chain, return_address;
            // All three values must parse for a line to count as a frame; other lines go into the
            // text.
            if (std::sscanf(line.c_str(), "fp@%8x bc=%8x lrsave=%8x", &frame, &back_chain, &return_address) ==
                3) {
                // The first frame may lie anywhere, and each later one has to be where its
                // predecessor's back chain points.
                EXPECT_TRUE(frames++ == 0 || frame == expected) << line;
                expected = back_chain;
                continue;
            }
            if (line == "STACK TRACEBACK:") in_table = false;
            // Column 46 is where the stack address starts. The heading is tested for only after
            // this, so it stays as it is, and the traceback's title has already ended the table. A
            // shorter line in the table would make replace throw.
            if (in_table) line.replace(46, 8, "<stack> ");
            if (line.starts_with("ID ")) in_table = true;
            text += line + "\n";
        }
        EXPECT_GE(frames, 2u);
        // The last frame's back chain is 0, which is how a sound chain ends.
        EXPECT_EQ(expected, 0u);
        return text;
    }
};

TEST_F(PanicTest, ReportsEveryThread) {
    EXPECT_EQ(end_of([] {
                  static kthread_t exited, sleeper, joiner, odd;
                  static kmutex_t mutex;
                  mutex_init(&mutex);
                  mutex_lock(&mutex);
                  // Establishing a handler brings a thread of its own into the table, listed as
                  // int0 with number 2, so this has to stay before the threads below.
                  intr_establish(
                      20, 5, [](void*) {}, nullptr);
                  kthread_create_stack(
                      &exited, "exited", 9, [](void*) -> u32 { return 7; }, nullptr, 0x8000);
                  // The name has 17 characters, and the table shows the first 16.
                  kthread_create(
                      &sleeper, "sixteen letters!!", 10,
                      [](void*) -> u32 {
                          sleep_s(9);
                          return 0;
                      },
                      nullptr);
                  // More urgent than the test, so it is already blocked in the join when the panic
                  // comes. That wait gives no reason, shown as "-".
                  kthread_create(
                      &joiner, "joiner", 11, [](void*) { return u32(kthread_join(&sleeper)); }, nullptr);
                  kthread_create(
                      &odd, "odd", 30, [](void*) -> u32 { return 0; }, nullptr);
                  // No thread state has this number, and the table shows a question mark for it.
                  odd.state = 9;
                  panic("%s at %u", "broken", 3);
              }),
              board::End::RESET);
    EXPECT_EQ(report(),
              "panic[test]: broken at 3\n"
              "ID NAME             S REASON               PR STACK    STSIZE\n"
              " 1 test             R                      21 <stack>  00040000\n"
              " 2 int0             A                       0 <stack>  00020000\n"
              " 3 exited           X                       9 <stack>  00008000\n"
              " 4 sixteen letters! B p:sleep              10 <stack>  00020000\n"
              " 5 joiner           B -                    11 <stack>  00020000\n"
              " 6 odd              ?                      30 <stack>  00020000\n"
              "STACK TRACEBACK:\n"
              "END OF LINE\n");
}

TEST_F(PanicTest, BeforeTheKernelRunsThereIsOnlyATraceback) {
    // With no thread running, the message has no name in brackets and the table is left out.
    EXPECT_EQ(end_of_boot([] { panic("too early"); }), board::End::RESET);
    EXPECT_EQ(report(), "panic: too early\nSTACK TRACEBACK:\nEND OF LINE\n");
}

TEST_F(PanicTest, APanicInsideTheReportDoesNotStartItAgain) {
    EXPECT_EQ(end_of([] {
                  static constexpr console_device faulty = {[](s32 channel, char c) {
                                                                uart_send(channel, u8(c));
                                                                static int headings;
                                                                // The first capital D sent is the one in the table's
                                                                // heading "ID". The counter is raised before the
                                                                // panic, so the D in "END OF LINE" doesn't set off
                                                                // another.
                                                                if (c == 'D' && !headings++) panic("again");
                                                            },
                                                            nullptr};
                  console_set_device(&faulty);
                  panic("broken");
              }),
              board::End::RESET);
    // The second panic breaks off the table and goes straight to the traceback. Its line starts
    // with "IDpanic", not "ID ", so report() doesn't take it for a heading.
    EXPECT_EQ(report(), "panic[test]: broken\nIDpanic[test]: again\nSTACK TRACEBACK:\nEND OF LINE\n");
}

TEST_F(PanicTest, ATracebackShowsWhereADamagedChainLeads) {
    run([] {
        u64 frame[2] = {0, 0x1234};
        const u32 here = to_address(frame);
        // The links lead to the very top of memory, to a low address, to a misaligned one and back
        // to the frame itself. Each is printed as the back chain but not followed, so one frame
        // line is all that appears.
        for (const u32 next : {0xFFFFFFF8u, 0x1000u, here + 4, here}) {
            frame[0] = next;
            clear_console();
            stack_traceback(here);
            char line[64];
            ksnprintf(line, sizeof line, "fp@%08x bc=%08x lrsave=00001234\n", here, next);
            EXPECT_EQ(lines(), std::string("STACK TRACEBACK:\n") + line);
        }
    });
}

// Holds the line number of the assertion in f, so nothing may be put between this line and the
// next.
constexpr int LINE = __LINE__ + 1;
static void f(int x) { assert(x > 0); }

TEST_F(PanicTest, AFailedAssertionSaysWhereAndWhat) {
    expect_panic("panic[test]: abort", [] {
        f(1);
        f(0);
    });
    EXPECT_TRUE(printed("assertion \"x > 0\" failed: file \"tests/zyk/panic_test.cpp\" line " +
                        std::to_string(LINE) + " function \"f\"\r"))
        << console();
}

TEST_F(PanicTest, WhatWasToBePrintedLaterComesFirst) {
    expect_panic("panic[test]: abort", [] {
        late_prints::start(31);
        // Both objects are still alive when f panics, so the page and the assertion's text are
        // still being held back at that moment.
        const held_prints page;
        kprintf("a page\n");
        const late_prints interrupt;
        f(0);
    });
    // A text that is missing fails as well, since find then returns npos, the greatest value.
    for (const char* text : {"a page\r", "assertion \"x > 0\" failed"})
        EXPECT_LT(console().find(text), console().find("panic[test]")) << console();
    EXPECT_TRUE(printed("\nSTACK TRACEBACK:\r\nfp@")) << console();
}

TEST_F(PanicTest, DuringAnUpgradeTheCardStaysStopped) {
    // Lasting until the time limit shows that neither the panic nor the watchdog reset the card.
    card.time_limit = 5 * board::TICKS_PER_S;  // more than the watchdog's patience
    EXPECT_EQ(end_of([] {
                  upgrade_in_progress = true;
                  panic("in between");
              }),
              board::End::TIME_UP);
    EXPECT_TRUE(printed("\nEND OF LINE\r\nattempt to reset while upgrade in progress\r")) << console();
}

}  // namespace mv

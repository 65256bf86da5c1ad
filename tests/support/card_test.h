// The fixture of every test that needs the card. State the card in `card`, then run a body on it; only bodies
// call firmware, SetUp and TearDown never do. One card a test: ctest gives each test a process of its own.
//
//     TEST_F(CardTest, SleepsAtLeastThatLong) {
//         run([] { u64 start = uptime_ms(); sleep_ms(5); EXPECT_GE(uptime_ms(), start + 5); });
//     }
#pragma once
#include <gtest/gtest.h>

#include <string>

#include "tests/support/kernel_on_card.h"

namespace mv {

class CardTest : public testing::Test {
  protected:
    static constexpr unsigned HANGS_AFTER_S = 300;  // whoever takes longer by design calls alarm() anew

    CardTest();

    // Starts the kernel and runs the body as the thread "test" (priority 21, like the start-up thread).
    // The test fails unless the body returns.
    void run(Body body);
    // The same without an opinion on how the card ended: see it in the result.
    board::End end_of(Body body);
    // The card must reset after a panic with this message (a part of it is enough).
    void expect_panic(const std::string& message, Body body);
    // Runs the body on the boot stack, before the kernel: no threads, interrupts off.
    board::End end_of_boot(Body body);

    // What the console has printed so far, as sent: a line
    // ends with "\r", its "\n" follows before the next one.
    static const std::string& console();
    static std::string lines();  // the same with plain line ends
    static void clear_console();
    static std::string hex(uint32_t value);  // as %08x prints it
    static bool printed(const std::string& text) { return console().find(text) != std::string::npos; }
    static size_t times_printed(const std::string& text);
    static void type(const std::string& keys);  // on the console's UART

    // Lets card time pass while the calling thread stays busy; interrupts are taken.
    static void spin_us(uint64_t us);

    board::CardOptions card;
};

}  // namespace mv

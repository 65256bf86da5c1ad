/*
 * Checks when the card's events and interrupts run. Time moves only as the card calls the door, so
 * the tests can set exact ticks and then spend time by register reads, naps and relaxing. Handlers
 * append to a string, which shows the order in which they ran.
 */
#include "board/processor/clock.h"

#include <gtest/gtest.h>

#include "board/card.h"
#include "board/processor/cpu.h"

namespace board {

using namespace door;

static std::string happened;

TEST(ClockTest, EventsRunByTheirTimeAndEqualsAsTheyWereScheduled) {
    card_run(
        {},
        [](void*) {
            Event a([] { happened += "a"; }), b([] { happened += "b"; }), moved([] { happened += "m"; });
            Event chained([] { happened += "c"; });
            // It runs at 300, 600 and 900, and stops there. Each run schedules the chained event
            // for the present moment, so a "c" follows each "r".
            Event repeated([&] {
                happened += "r";
                if (clock_now < 900) repeated.in(300);
                chained.in(0);
            });
            a.at(500);
            b.at(500);
            moved.at(100);
            repeated.at(300);
            // Scheduling again replaces the time 100 and puts this event behind a and b, which
            // were given 500 earlier.
            moved.at(500);
            {
                // Neither may run: one is destroyed before its time, the other cancelled.
                Event gone([] { happened += "?"; }), cancelled([] { happened += "?"; });
                gone.at(200);
                cancelled.at(400);
                cancelled.cancel();
            }
            while (clock_now < 450) spr_read(SPR_TBL);
            happened += " ";
            // The nap goes straight to the next event's time, 500.
            cpu_nap();
            EXPECT_EQ(clock_now, 500u);
            happened += " ";
            for (int i = 0; i < 10; ++i) cpu_relax();
        },
        nullptr);
    EXPECT_EQ(happened, "rc abm rcrc");
}

TEST(ClockTest, InterruptsWaitForTheEndOfADoorCallWithInterruptsOn) {
    static constexpr exception_vector vectors[] = {
        {0x500,
         [](exception_frame*) {
             // The line is lowered in the handler, or the same interrupt would come again once
             // interrupts are on.
             happened += "external ";
             cpu_external_interrupt(false);
         }},
        {0x900, [](exception_frame*) { happened += "decrementer "; }},
    };
    card_run(
        {},
        [](void*) {
            vectors_install(vectors, 2);
            Event event([] {
                cpu_external_interrupt(true);
                happened += "event ";
            });
            msr_write(MSR_EE);
            spr_write(SPR_DEC, 20);
            event.in(50);
            // The decrementer passes zero at 20 and the event raises the line at 50, both within
            // this call. The interrupts wait for its end, and then the external one goes first.
            cpu_relax();
            happened += "| ";

            msr_write(0);
            spr_write(SPR_DEC, 20);
            cpu_relax();
            // With interrupts off it counts on below zero, and the interrupt stays pending until
            // they are turned on.
            EXPECT_EQ(spr_read(SPR_DEC), uint32_t(20 - TICKS_PER_US));
            happened += "off ";
            msr_write(MSR_EE);
            happened += "| ";

            // It is still negative from before. The 20 makes it positive again, so that the next
            // write takes it below zero.
            spr_write(SPR_DEC, 20);
            spr_write(SPR_DEC, uint32_t(-1));  // below zero at once
        },
        nullptr);
    EXPECT_EQ(happened, "event external decrementer | off decrementer | decrementer ");
}

}  // namespace board

/*
 * Checks how a card's processes share messages, locks, memory and turns through a core link. Some
 * tests run a card and use its message registers, where a received message raises an interrupt;
 * others open CoreLink objects directly. A FRESH link starts anew, and a JOIN link takes part in
 * what is already in the card's folder. Forked children play the other core or a program that
 * dies, and the shared words tell both sides how far the other has come.
 */
#include "board/host/core_link.h"

#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>

#include "board/door.h"
#include "tests/support/storage/power.h"
#include "zyk/clock.h"
#include "zyk/interrupts/extintr_pic.h"
#include "zyk/procure.h"

namespace mv {

// A slot's message register is 0x10 after the one before it, while ENABLE and STATUS have one bit
// for each slot: slot 2 has its message at 0xE0041420 and bit 4.
enum : u32 { MESSAGES = 0xE0041400, ENABLE = 0xE0041500, STATUS = 0xE0041510 };

class CoreLinkTest : public PowerTest {
  protected:
    // Receives a slot's messages; each one gives the event a signal.
    static void receive(u32 slot) {
        // The event is set up before the interrupt is enabled, since take() signals it as soon as
        // a message comes.
        procure_object_init(&arrived, 0);
        intr_enable(intr_establish(int(68 + slot), 14, take, reinterpret_cast<void*>(uintptr_t(slot))));
        io_write32(ENABLE, io_read32(ENABLE) | 1u << slot);
    }
    static void take(void* slot) {
        // Reading the message also clears the slot's bit in STATUS, so the interrupt is answered
        // here and the slot is free again.
        message = io_read32(MESSAGES + 0x10 * u32(uintptr_t(slot)));
        procure_signal_one(&arrived);
    }
    static inline procure_object arrived;
    static inline u32 message;
};

TEST_F(CoreLinkTest, AMessageInterruptsTheCoreThatReceivesItsSlot) {
    run([] {
        receive(0);
        receive(2);
        for (u32 slot = 0; slot < 4; ++slot) {
            io_write32(MESSAGES + 0x10 * slot, 100 + slot);
            const bool ours = slot % 2 == 0;
            // Only slots 0 and 2 have a receiver. The messages to 1 and 3 stay unread, with their
            // bits set, and leave the count and the last message alone: after slot 3 these are
            // still 2 and 102.
            EXPECT_EQ(io_read32(STATUS) >> slot & 1, !ours);  // ours was read at once
            EXPECT_EQ(arrived.count, s32(slot / 2 + 1));
            EXPECT_EQ(message, 100 + (slot & ~1u));
        }
        // Reading slot 1 by hand clears its bit 2, which leaves 8, the bit of slot 3.
        EXPECT_EQ(io_read32(MESSAGES + 0x10), 101u);
        EXPECT_EQ(io_read32(STATUS), 8u);
    });
}

TEST_F(CoreLinkTest, WithAnotherProcessCardTimeKeepsToTheHosts) {
    constexpr u32 MESSAGES_EACH = 200;
    run([this] {
        receive(0);
        if (fork() == 0) {
            board::CoreLink link(card.folder, board::CoreLink::JOIN);
            for (u32 i = 0; i < MESSAGES_EACH; ++i) {
                // The count of changes is taken before the status is looked at, so a message that
                // comes between the look and the wait is not slept through.
                for (u32 seen = link.changes(); !(link.message_status() & 2); seen = link.changes())
                    link.wait_for_change(seen, 1'000'000);
                link.message_write(0, link.message_read(1) + 1);
            }
            // The child leaves without running the test's destructors or reporting results a
            // second time.
            _exit(0);
        }
        while (!board::core_link().joined()) usleep(100);
        using clock = std::chrono::steady_clock;
        // The host's span begins before the card's but is also read before it ends, so the 40 ms
        // allow for that and for rounding.
        const auto host_start = clock::now();
        const u64 start = uptime_ms();
        for (u32 i = 0; i < MESSAGES_EACH; ++i) {
            io_write32(MESSAGES + 0x10, i);
            procure_one(&arrived);
            ASSERT_EQ(message, i + 1);
        }
        // Card time is tried both while the task sleeps and while it is busy.
        sleep_ms(50);
        spin_us(50'000);
        const auto host = std::chrono::duration_cast<std::chrono::milliseconds>(clock::now() - host_start);
        EXPECT_LT(uptime_ms() - start, u64(host.count()) + 40);
    });
}

TEST_F(CoreLinkTest, AMessageThatComesWhileOneIsReadReplacesNothing) {
    constexpr u32 MESSAGES_SENT = 100'000;
    board::CoreLink link("", board::CoreLink::FRESH);
    if (fork() == 0) {
        // If the parent stops at a failed assertion, the child would spin on; this ends it with
        // the parent.
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        for (u32 i = 0; i < MESSAGES_SENT; ++i) {
            // The next message is written only when the last one's bit is gone. Were that bit
            // cleared before the value was taken, or a later bit cleared with it, the receiver
            // would see a wrong number or wait forever.
            while (link.message_status()) {
            }
            link.message_write(0, i);
        }
        _exit(0);
    }
    for (u32 i = 0; i < MESSAGES_SENT; ++i) {
        while (!link.message_status()) {
        }
        ASSERT_EQ(link.message_read(0), i);
    }
}

TEST_F(CoreLinkTest, WhoeverJoinsGivesBackTheLocksOfTheDeadAlone) {
    enum { OF_THE_DEAD, OF_THE_LIVING, OF_THE_CARD };
    board::CoreLink link(card.folder, board::CoreLink::FRESH);
    const auto words = reinterpret_cast<volatile u32*>(link.memory());
    // This lock is held with no note of a holder, so a join must leave it alone.
    words[OF_THE_CARD] = ~0u;
    const auto hold_until_killed = [&](u32 lock) {
        const pid_t process = fork();
        if (process == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            board::CoreLink own(card.folder, board::CoreLink::JOIN);
            // The holder is noted first, so that a death between the two steps can't leave a taken
            // lock that nobody answers for.
            own.note_held(lock);
            words[lock] = ~0u;
            for (;;) pause();
        }
        while (!words[lock]) usleep(100);
        return process;
    };
    const pid_t dead = hold_until_killed(OF_THE_DEAD), living = hold_until_killed(OF_THE_LIVING);
    kill(dead, SIGKILL);
    // Once it is waited for, the process is really gone. Its lock stays taken even so, until
    // somebody joins.
    waitpid(dead, nullptr, 0);
    EXPECT_EQ(words[OF_THE_DEAD], ~0u);
    board::CoreLink next(card.folder, board::CoreLink::JOIN);
    EXPECT_EQ(words[OF_THE_DEAD], 0u);
    EXPECT_EQ(words[OF_THE_LIVING], ~0u);
    EXPECT_EQ(words[OF_THE_CARD], ~0u);
    kill(living, SIGKILL);
}

TEST_F(CoreLinkTest, ProgramsTakeTurnsAndNobodyFromBeforeHoldsAFreshStartUp) {
    board::CoreLink first(card.folder, board::CoreLink::FRESH);
    board::CoreLink stopped(card.folder, board::CoreLink::JOIN), other(card.folder, board::CoreLink::JOIN);
    EXPECT_TRUE(stopped.take_turn());
    EXPECT_FALSE(other.take_turn());
    // The fresh start has a turn of its own, even though the old one is still taken. The older two
    // links go on sharing theirs, so the end of one's turn lets the other in while the new link
    // holds its own.
    board::CoreLink restarted(card.folder, board::CoreLink::FRESH);
    EXPECT_TRUE(restarted.take_turn());
    stopped.end_turn();
    EXPECT_TRUE(other.take_turn());
}

// The byte from the first start is still there for the second, which joins, and is gone for the
// third, which doesn't.
TEST_F(CoreLinkTest, OnlyAFreshStartEmptiesTheWindow) {
    start([] { board::core_link().memory()[0x1234] = 1; });
    card.joins = true;  // as when the loader hands over
    start([] { EXPECT_EQ(board::core_link().memory()[0x1234], 1); });
    card.joins = false;
    start([] { EXPECT_EQ(board::core_link().memory()[0x1234], 0); });
}

}  // namespace mv

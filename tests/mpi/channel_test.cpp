/*
 * Checks message channels between two cores that share memory. In most tests the firmware runs in
 * this process, and peer() plays the other core: it takes what a channel announces in a message
 * register and sends messages back. A test creates its channels first, then exchanges messages and
 * compares results, waiting times and console lines. Other tests fork the firmware and join its
 * link from outside, so that a killed process can be played too. The last group puts a client with
 * a buffer and a queue on top of a channel.
 */
#include "mpi/channel.h"

#include <sys/prctl.h>
#include <sys/ptrace.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "lib/util/bytes.h"
#include "mpi/channel_client.h"
#include "mpi/region.h"
#include "mpi/sample_shm.h"
#include "mpi/shm.h"
#include "tests/mpi/link_test.h"
#include "tests/support/storage/power.h"
#include "tests/support/threads.h"

namespace mv {

// Runs the firmware in a child process, while the test process joins the same link through the
// card's folder.
class TwoProcesses : public PowerTest {
  protected:
    // The constructor returns only once the link is up, so a test may join at once. The child
    // sleeps in an endless loop to keep the firmware alive, and it ends by being killed.
    TwoProcesses() {
        card.time_limit = 0;
        _firmware = in_a_process([this] {
            end_of([] {
                mpi_init();
                utils_init();
                sample_shm_init();
                for (;;) sleep_s(1);
            });
        });
        while (!board::CoreLink::is_up(card.folder)) usleep(1000);
    }
    ~TwoProcesses() { end(_firmware); }

    // The parent gets the process number back at once, and only the child runs the work. The child
    // leaves through _exit, so it never returns into the test run it was copied from and runs none
    // of its exit handlers. PR_SET_PDEATHSIG keeps it from outliving a parent that dies before
    // calling end().
    template <class Work>
    static pid_t in_a_process(Work work) {
        const pid_t process = fork();
        if (process) return process;
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        work();
        _exit(1);
    }
    // SIGKILL cannot be caught, and it also ends a child that is stopped under ptrace. waitpid
    // then collects the child so that no zombie remains.
    static void end(pid_t process) {
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }

  private:
    pid_t _firmware;
};

class Channels : public LinkTest {
  protected:
    // The console is cleared after the set-up, so the body can compare the whole output with what
    // it caused itself.
    void run_listening(Body body) {
        run_linked([&] {
            utils_init();
            clear_console();
            body();
        });
    }
    static int ignore(Mpi_channel*) { return 0; }
    // The length leaves out the terminating zero, unlike the senders that take a C string: "first"
    // counts as 5 bytes here.
    static int send(Mpi_channel* channel, const std::string& text) {
        return mpi_shm_send_with_lock(channel, text.data(), u32(text.size()));
    }
};

TEST_F(Channels, CarryMessagesThereAndBack) {
    run_listening([] {
        sample_shm_init();
        for (const u32 length : {1u, 2u, 1000u, 4095u}) {
            // Each length gets its own letter, here b, c, m and n, so an answer left over from the
            // round before could not pass.
            const std::string message(length, char('a' + length % 26));
            EXPECT_EQ(peer().ask(1, message), message);
        }
        // An echo is at most 4095 bytes long, so the last of 4096 bytes is missing from the
        // answer.
        EXPECT_EQ(peer().ask(1, std::string(4096, 'z')), std::string(4095, 'z'));
        // The terminating zero is sent as well: "hello" makes 6 bytes, and 4096 letters make 4097,
        // one more than fits.
        EXPECT_EQ(sample_shm_send_message("hello"), 6);
        EXPECT_EQ(peer().receive(1), std::string("hello", 6));
        EXPECT_EQ(sample_shm_send_message(std::string(4096, 'z').c_str()), -1);
        EXPECT_TRUE(printed("sample_shm_send_data: message over size[4097 > 4096]"));
    });
}

TEST_F(Channels, WaitForTheLastMessageToBeRead) {
    run_listening([] {
        Mpi_channel* const channel = mpi_create_channel(5, 100, ignore);
        const auto region = [=] { return static_cast<char*>(mpi_shm_get_mem(channel->m_send_handle)); };
        u64 start = uptime_ms();
        // Takes start by reference, so setting start again restarts the measurement.
        const auto waited = [&] { return uptime_ms() - start; };
        EXPECT_EQ(send(channel, ""), 0);
        EXPECT_EQ(message_status(), 0u) << "a message without bytes is not announced";
        EXPECT_EQ(send(channel, "first"), 5);
        EXPECT_LE(waited(), 1u);
        EXPECT_EQ(message_status(), 2u);

        // Not even the register is read.
        EXPECT_EQ(send(channel, "lost"), -1);
        // The sender waits for the register to be emptied and gives up after 50 ms. It has not
        // touched the region by then, so "first" is still there to be read.
        EXPECT_GE(waited(), 50u);
        EXPECT_TRUE(
            printed("mpi_shm_send_with_lock: Failed to send data over channel[5], interrupt not cleared"));
        EXPECT_STREQ(region(), "first");

        // The register at once, the region 20 ms later.
        EXPECT_EQ(message_read(1), channel->m_send_handle);
        // Clearing the written-by bits is how a reader shows that it is done with the region. The
        // sender waits for this after it has found the register empty.
        start_thread("slow reader", 10, [=] {
            sleep_ms(20);
            shm_write(shm_region(u32(channel->m_send_handle)) + REGION_WRITTEN_BY, 0);
        });
        start = uptime_ms();
        EXPECT_EQ(send(channel, "second"), 6);
        EXPECT_GE(waited(), 20u);
        EXPECT_LE(waited(), 25u);

        // The region never: that does not block the channel.
        EXPECT_EQ(message_read(1), channel->m_send_handle);
        EXPECT_EQ(send(channel, "third"), 5);
        // The clock still runs from before "second": its 20 ms and the full 50 ms that "third"
        // waits in vain for the region make 70.
        EXPECT_GE(waited(), 70u);
        EXPECT_EQ(peer().receive(5), "third");

        // Two were announced and the second has overwritten the first: there is one to read.
        board::core_link().message_write(1, u32(channel->m_send_handle));
        EXPECT_EQ(peer().receive(5, 5), std::nullopt);
    });
}

TEST_F(Channels, AreCreatedOnceAndCanBeGivenBack) {
    run_linked([] {
        // A number that is too high, a length of zero and a missing listener are refused without a
        // line on the console, and so is a number already in use, whichever of the two functions
        // asks for it.
        EXPECT_EQ(mpi_create_channel(100, 10, ignore), nullptr);
        EXPECT_EQ(mpi_create_channel(1, 0, ignore), nullptr);
        EXPECT_EQ(mpi_create_channel(1, 10, nullptr), nullptr);
        Mpi_channel* const channel = mpi_create_channel(2, 10, ignore);
        EXPECT_STREQ(channel->m_send_name, "_mpi_channel_2_up");
        EXPECT_STREQ(channel->m_recv_name, "_mpi_channel_2_down");
        EXPECT_EQ(mpi_create_channel2(2, 10, ignore), nullptr);
        EXPECT_EQ(console(), "");

        EXPECT_EQ(mpi_create_channel(0, 10, ignore), nullptr);
        EXPECT_TRUE(printed("mpi_create_channel: can not init lock for mpi channel[0]"));
        // The region for receiving exists with 10 bytes before the channel asks for 20, which
        // makes the creation fail halfway. The next attempt with 10 bytes succeeds only if the
        // failed one has released what it had taken.
        u32 length = 10;
        mpi_shm_open("_mpi_channel_3_down", &length);
        EXPECT_EQ(mpi_create_channel2(3, 20, ignore), nullptr);
        EXPECT_TRUE(printed("mpi_create_channel2: failed open share memory for receiving"));
        EXPECT_NE(mpi_create_channel2(3, 10, ignore), nullptr) << "something was left behind";

        EXPECT_EQ(mpi_channel_send(channel, "eleven bytes", 11), -1);
        EXPECT_TRUE(printed("mpi_channel_send: message over size[11 > 10]"));
        EXPECT_EQ(mpi_destroy_channel(channel), 0);
        // Three regions exist from mpi_init on and two belong to channel 3. Those of channel 2 are
        // gone, which is why it can be created again with 20 bytes: its old regions of 10 would be
        // too short.
        EXPECT_EQ(peer().regions().size(), 3u + 2u);
        EXPECT_NE(mpi_create_channel(2, 20, ignore), nullptr);
    });
}

TEST_F(Channels, RunTheOtherWayRoundOnTheOtherCore) {
    // Has to be set before the card runs, because names and slots are chosen by core when the
    // channels are created. On core 0 the same call gives a sending name that ends in "_up".
    card.core = 1;
    run_linked([] {
        const Mpi_channel* const first = mpi_create_channel(1, 10, ignore);
        const Mpi_channel* const second = mpi_create_channel2(2, 10, ignore);
        EXPECT_STREQ(first->m_send_name, "_mpi_channel_1_down");
        EXPECT_STREQ(s_mpi_default_channel.m_send_name, "mpi_default_channel_up");
        EXPECT_EQ(first->m_msg_slot, 0u);
        EXPECT_EQ(second->m_msg_slot, 2u);
        EXPECT_EQ(s_mpi_default_channel.m_msg_slot, 0u);
    });
}

TEST_F(Channels, PrintWhatNobodyListensTo) {
    run_listening([] {
        peer().send(0, std::string("hello", 6));
        sleep_ms(1);
        EXPECT_EQ(lines(), "No channel registers for this channel\nreceived message[6]:\n\thello\n");
        clear_console();
        // No region has this handle, so there is a line about the missing listener but no text to
        // print.
        board::core_link().message_write(0, 77777);
        sleep_ms(1);
        EXPECT_EQ(lines(), "No channel registers for this channel\nNo message received\n");
        clear_console();
        board::core_link().message_write(2, 1);
        sleep_ms(1);
        EXPECT_EQ(lines(), "[message2_isr] No channel registers for this channel\n");

        EXPECT_EQ(shm_send_text("good evening"), 13);
        EXPECT_EQ(peer().receive(0), std::string("good evening", 13));
        // A message that is too long gives 0 here, not -1 as from sample_shm_send_message.
        EXPECT_EQ(mpi_shm_send_message(std::string(4096, 'x').c_str()), 0);
        EXPECT_TRUE(printed("mpi_shm_send_message: message over size[4097 > 4096]"));
    });
}

TEST_F(Channels, ReachOnlyTheirOwnListeners) {
    run_listening([] {
        // Static, so that the listener can reach it without a capture: only a lambda without
        // captures converts to a plain function pointer.
        static std::string heard;
        const auto hear = [](Mpi_channel* channel) {
            heard += std::to_string(channel->m_channel_no);
            return 0;
        };
        const Mpi_channel* const one = mpi_create_channel(1, 10, hear);
        mpi_create_channel(2, 10, hear);
        const Mpi_channel* const three = mpi_create_channel2(3, 10, hear);
        // The handle in the register selects the listener. Channels from mpi_create_channel2 are
        // announced in register 2, the others in register 0. The pause after each write lets the
        // listener run before the next one, which gives the order 3, 1, 2.
        board::core_link().message_write(2, u32(three->m_recv_handle));
        sleep_ms(1);
        board::core_link().message_write(0, u32(one->m_recv_handle));
        sleep_ms(1);
        peer().send(2, "to two");
        sleep_ms(1);
        EXPECT_EQ(heard, "312");
    });
}

TEST_F(TwoProcesses, TalkToEachOther) {
    board::CoreLink link(card.folder, board::CoreLink::JOIN);
    tools::Peer peer(link);
    for (const char* message : {"one", "another"}) EXPECT_EQ(peer.ask(1, message), message);
}

TEST_F(TwoProcesses, GetALockBackFromWhoeverIsKilledTheMomentHeHasIt) {
    board::CoreLink link(card.folder, board::CoreLink::JOIN);
    tools::Peer peer(link);
    // The offset counts words of four bytes, since the pointer is converted before the addition.
    // volatile forces a fresh read on each pass of the loop below, as another process changes the
    // word.
    const auto word = reinterpret_cast<volatile u32*>(link.memory()) + MPI_LOCK_POOLS;
    const pid_t client = in_a_process([this] {
        board::CoreLink own(card.folder, board::CoreLink::JOIN);
        tools::Peer killed(own);
        // Asks to be traced and then stops itself, so the parent controls the client before it
        // comes near the lock.
        ptrace(PTRACE_TRACEME);
        raise(SIGSTOP);
        killed.regions();
    });
    // Moves the client on by single instructions until the lock word is no longer zero. The last
    // argument of 0 also drops the SIGSTOP of the first stop, which would otherwise be delivered.
    for (int status; !*word; ptrace(PTRACE_SINGLESTEP, client, 0, 0)) {
        waitpid(client, &status, 0);
        ASSERT_TRUE(WIFSTOPPED(status));
    }
    end(client);
    // The dead client never released the word, so it still reads as held. The call below needs the
    // same lock and has to get it all the same.
    EXPECT_EQ(*word, ~0u);
    EXPECT_FALSE(peer.regions().empty());
}

// The client and its buffer are static, so that bodies and service threads without captures can
// use them. next() copies the message out, because the following wait fills the same buffer again.
class Clients : public Channels {
  protected:
    static inline Mpi_channel_client client;
    static inline char buffer[65535];
    static std::string next() { return {buffer, size_t(mpi_channel_client_wait(&client))}; }
};

TEST_F(Clients, KeepMessagesUntilTheirServiceTakesThem) {
    run_listening([] {
        ASSERT_EQ(mpi_channel_client_open(&client, 5, sizeof buffer, buffer), 0);
        const std::string longest(sizeof buffer, 'x');
        peer().send(5, "");  // is no message
        for (const std::string& message : {std::string("1"), std::string("22"), longest, std::string("333")})
            peer().send(5, message);
        EXPECT_EQ(next(), "1");
        peer().send(5, "4444");
        EXPECT_EQ(next(), "22");
        EXPECT_EQ(std::string(buffer, 2), "22") << "overwritten while the service uses it";
        clear_console();
        // "22" is in use while the longest message, "333" and "4444" wait. "5" still finds room
        // behind them, and the message after it does not.
        peer().send(5, "5");
        peer().send(5, "dropped");
        sleep_ms(1);
        EXPECT_EQ(lines(), "mpi_channel_client_callback: channel[5] is full, message dropped\n");
        // Compared inside EXPECT_TRUE so that a failure does not print 65535 letters.
        EXPECT_TRUE(next() == longest);
        for (const char* message : {"333", "4444", "5"}) EXPECT_EQ(next(), message);
        peer().send(5, "again");
        EXPECT_EQ(next(), "again");
    });
}

TEST_F(Clients, SpeakInChunksOfAnyNumber) {
    run_listening([] {
        ASSERT_EQ(mpi_channel_client_open(&client, 5, sizeof buffer, buffer), 0);
        // The service needs its own thread, because the body is busy in ask_in_chunks until the
        // answers are complete.
        start_thread("service", 19, [] {
            std::string request;
            const std::string acknowledgement(4, '\0');
            const auto say = [](const std::string& bytes) {
                mpi_channel_client_send(&client, u32(bytes.size()), bytes.data());
            };
            for (;;) {
                const std::string chunk = next();
                // A chunk starts with four bytes: the type, the flags and the length of the rest,
                // high byte first. Flag 2 means that more chunks of this message follow, and each
                // of those is acknowledged with four zero bytes. With a buffer of 65535 bytes, the
                // request takes at least three chunks.
                EXPECT_EQ(load_be16(&chunk[2]), chunk.size() - 4);
                request += chunk.substr(4);
                if (!(chunk[1] & 2)) break;
                say(acknowledgement);
            }
            EXPECT_EQ(request, std::string(150'000, 'q'));
            say(std::string("\2\3\0\3one", 7));  // more chunks, and another message after it
            EXPECT_EQ(next(), acknowledgement);
            // Flag 2 is gone, so this chunk completes "onetwo"; flag 1 remains and announces the
            // message of type 3. The sizes are given explicitly because the zero bytes in the
            // headers would end a C string.
            say(std::string("\2\1\0\3two", 7));
            EXPECT_EQ(next(), acknowledgement);
            say(std::string("\3\0\0\4news", 8));
        });
        const auto answers = peer().ask_in_chunks(5, {1, std::string(150'000, 'q')});
        ASSERT_EQ(answers.size(), 2u);
        EXPECT_EQ(answers[0].type, 2);
        EXPECT_EQ(answers[0].data, "onetwo");
        EXPECT_EQ(answers[1].type, 3);
        EXPECT_EQ(answers[1].data, "news");
    });
}

}  // namespace mv

// TCP on the wire: opening, data, losses, closing, and what its timers do in card time.
#include <algorithm>

#include "net/tcp/tcp.h"
#include "tests/net/tcp/tcp_test.h"

namespace mv {
namespace {

// Adds a connect that runs beside the test, which plays the peer. Sequence numbers in the texts
// count from each side's initial one: "PA 2+5 1" is flags PA, five bytes from 2 on, acknowledging
// 1.
class ProtocolTest : public TcpTest {
  protected:
    static constexpr int WAITING = -1;
    int outcome = WAITING;  // of the connect

    // The connect blocks until the handshake is over, so it gets a thread of its own. outcome
    // stays WAITING until it returns.
    void begin_connect() {
        fd = socket(0, 0, 0, nullptr);
        outcome = WAITING;
        start_thread("connect", 20, [this] {
            const sockaddr_in to = socket_address(peer_address, peer_port);
            outcome = ERROR_OF(connect, fd, &to, 16);
        });
    }
};

// ---- Opening

TEST_F(ProtocolTest, ResetsWhatHasNoConnectionAndIgnoresWhatIsUnsound) {
    run_network([&] {
        // Without an acknowledgement to go by, the reset starts at 0 and acknowledges all that
        // came: the SYN counts one and the data three, which makes 4.
        EXPECT_EQ(say({"S", 0, 0, "abc"}), "RA 0 4");
        // Here the reset takes its sequence number from the acknowledgement received.
        EXPECT_EQ(say({"A", 7, 9}), "R 9");
        // A reset is never answered by another one, or two hosts could go on for ever.
        EXPECT_EQ(say({"R"}), "");
        start_listening();
        EXPECT_EQ(say({"SA", 0, 9}), "R 9");
        EXPECT_EQ(say({"F"}) + say({"SR"}), "");

        IpPacket syn = packet({"S", 0}), from_nobody = syn, too_short = syn, offset_beyond = syn,
                 offset_within = syn;
        for (const u32 everybody : {ipv4(10, 0, 2, 255), ipv4(10, 255, 255, 255), BROADCAST_ADDRESS}) {
            IpPacket to_all = syn;
            to_all.to = everybody;
            EXPECT_EQ(answers_to({to_all.frame()}), Frames{}) << hex(everybody);
        }
        Frame bad_sum = syn.frame();
        // The first checksum byte: 14 of Ethernet, 20 of IP, then 16 into the TCP header.
        bad_sum[50] ^= 1;
        from_nobody.from = 0;
        // One byte short of the smallest TCP header.
        too_short.payload.resize(19);
        // The upper half of this byte is the header length in words. 6 means 24 bytes, more than
        // the segment has; 4 means 16, less than a header.
        offset_beyond.payload[12] = 0x60;
        offset_within.payload[12] = 0x40;
        EXPECT_EQ(answers_to({bad_sum, from_nobody.frame(), too_short.frame(), offset_beyond.frame(),
                              offset_within.frame()}),
                  Frames{});
        // None of these may have left a half-open connection with the listener.
        EXPECT_EQ(tcb.inp_next->inp_socket->so_q0len, 0);
        // Eight bytes of IP padding options move the TCP header, and the SYN must still be
        // understood.
        syn.options = Bytes(8, 1);
        neighbours.send(syn.frame());
        EXPECT_EQ(heard(), "SA 0 1");
        expect_all_buffers_back();
    });
}

TEST_F(ProtocolTest, AgreesOnASegmentSize) {
    constexpr u32 FAR = ipv4(192, 168, 1, 1);
    const Bytes none(4, 0);
    // 1460 is a full frame without its two headers, 512 the size used for a peer that names none
    // or lies behind a gateway, and 32 the lower limit. In the fifth case a window scale and an
    // unknown option have to be skipped before the size is found.
    const struct {
        u32 peer;
        Bytes options;
        u32 size;
    } cases[] = {
        {HOST_ADDRESS, mss_option(9000), 1460},
        {HOST_ADDRESS, mss_option(20), 32},
        {HOST_ADDRESS, "", 512},
        {FAR, mss_option(1460), 512},
        {HOST_ADDRESS, "\1\3\3\7\x63\4xx" + mss_option(700), 700},
        {HOST_ADDRESS, none + mss_option(700), 512},          // behind the end
        {HOST_ADDRESS, "\x63\1\1\1" + mss_option(700), 512},  // behind one that is too short
        {HOST_ADDRESS, "\1\1\2\4", 512},                      // its value would be the data
    };
    stored[0].gateway = HOST_ADDRESS;
    run_network([&] {
        start_listening();
        for (const auto& c : cases) {
            peer_address = c.peer;
            // The two bytes of data spell 700, so reading an option past the end of the header
            // would show up as that size.
            EXPECT_EQ(say({"S", 0, 0, be16(700), 30000, c.options}), "SA 0 1");
            EXPECT_EQ(last.at(0).options, mss_option(c.peer == FAR ? 512 : 1460));
            EXPECT_EQ(last.at(0).window, 16383);
            EXPECT_EQ(connection()->t_maxseg, c.size) << testing::PrintToString(c.options);
            // Ends the connection, so that the next case starts from the listener again.
            say({"R"});
            EXPECT_FALSE(connection());
        }
    });
}

TEST_F(ProtocolTest, ConnectsIsRefusedAndOpensFromBothEnds) {
    run_network([&] {
        begin_connect();
        EXPECT_EQ(heard(), "S 0");
        EXPECT_EQ(card_iss, 1u);
        // Acknowledges 2 where the card's SYN allows only 1. The sender is reset, and the connect
        // goes on waiting.
        EXPECT_EQ(say({"SA", 0, 2}), "R 2");
        // A reset counts only if it acknowledges the SYN; neither of these does.
        EXPECT_EQ(say({"R", 0}) + say({"RA", 0, 0}), "");
        EXPECT_EQ(outcome, WAITING);
        // Data may come with the handshake: 1 for the SYN and 5 for "hello" give 6.
        EXPECT_EQ(say({"SA", 0, 1, "hello"}), "A 1 6");
        EXPECT_EQ(outcome, 0);
        EXPECT_EQ(read_all(), "hello");

        begin_connect();
        heard();
        say({"RA", 0, 1});
        EXPECT_EQ(outcome, NET_CONNECTION_REFUSED);

        begin_connect();
        heard();
        // Both ends send a SYN at the same time. The card answers with its own repeated, and the
        // connect is done only when the peer's acknowledgement arrives.
        EXPECT_EQ(say({"S", 0, 0}), "SA 0 1");
        EXPECT_EQ(outcome, WAITING);
        say({"SA", 0, 1});
        EXPECT_EQ(outcome, 0);
    });
}

TEST_F(ProtocolTest, ASilentPeerEndsAConnectAfter75Seconds) {
    run_network([&] {
        const u64 start = uptime_ms();
        begin_connect();
        EXPECT_EQ(heard(), "S 0");
        // The SYN is repeated after 6, 18 and 42 seconds. The next wait of 48 would end after the
        // limit of 75, so there are just three repeats.
        for (const double seconds : {6, 12, 24}) EXPECT_NEAR(seconds_of_silence(), seconds, 0.5);
        while (outcome == WAITING) EXPECT_EQ(heard(100), "");
        EXPECT_NEAR(double(uptime_ms() - start), 75'000, 500);
        EXPECT_EQ(outcome, NET_TIMEOUT);
        EXPECT_EQ(times_printed("*** TCP RETX --> 10.0.2.2:5000\r"), 3u);
    });
}

TEST_F(ProtocolTest, HalfOpenConnectionsFillTheQueueOnlyFor75Seconds) {
    run_network([&] {
        start_listening();
        // Each SYN comes from another port and so takes a place of its own. Eight fill the queue,
        // and the ninth gets no answer.
        for (int i = 0; i < 8; ++i, ++peer_port) EXPECT_EQ(say({i % 2 ? "S" : "SF", 0}), "SA 0 1");
        EXPECT_EQ(say({"S", 0}), "");
        heard(76'000);
        // The list is a ring through tcb, so this says it has a single member.
        EXPECT_EQ(tcb.inp_next->inp_next, &tcb) << "only the listener is left";
        // Data that comes with the SYN is not acknowledged, so the peer has to send it again.
        EXPECT_EQ(say({"S", 0, 0, "early"}), "SA 0 1");
        EXPECT_EQ(say({"S", 0}), "SA 0 1");
        // An acknowledgement of something never sent draws a reset but leaves the half-open
        // connection as it was: the right one completes it below.
        EXPECT_EQ(say({"A", 1, 5}), "R 5");
        EXPECT_EQ(say({"A", 1, 1, "early bird"}), "A 1 11");
        fd = accept(listener, nullptr, nullptr, nullptr);
        EXPECT_EQ(read_all(), "early bird");
    });
}

TEST_F(ProtocolTest, ASynInTheCardsOwnNameStartsNoEndlessExchange) {
    run_network([&] {
        start_listening();
        // The SYN names the listener itself as its sender. An answer would come back to the card,
        // which would answer it again.
        peer_address = CARD_ADDRESS;
        peer_port = PORT;
        peer_iss = tcp_iss - 0x1000000;
        EXPECT_EQ(say({"S", 0}), "");
        EXPECT_FALSE(connection());
    });
}

// ---- Receiving

TEST_F(ProtocolTest, DelaysAnAcknowledgementUnlessSomethingIsAmiss) {
    run_network([&] {
        establish();
        // Data in order is acknowledged late, in the hope of saving a segment; what follows is
        // answered at once.
        EXPECT_EQ(say({"PA", 1, 1, "abc"}), "");
        EXPECT_EQ(heard(100), "A 1 4");
        EXPECT_EQ(say({"A", 1, 1, "xyz"}), "A 1 4") << "old";
        EXPECT_EQ(say({"A", 3, 1}), "A 1 4") << "a keep-alive probe";
        EXPECT_EQ(say({"A", 4, 2, "x"}), "A 1 4") << "acknowledges what was never sent";
        // Three unread bytes leave 16,380 of the window, so this is the first byte outside it.
        EXPECT_EQ(say({"A", 4 + 16380, 1, "x"}), "A 1 4") << "beyond the window";
        // Without the acknowledgement flag a segment is dropped in silence.
        EXPECT_EQ(say({"", 4, 1, "x"}), "");
        // Starts at 2, where "bc" is already held: the capitals are cut off and only "de" is new.
        // The urgent pointer leads past the "e", and the mark counts the four unread bytes before
        // it.
        say({"AU", 2, 1, "BCde", 30000, "", 4});
        EXPECT_EQ(connection()->so()->so_oobmark, 4);
        EXPECT_EQ(read_all(), "abcde");

        const auto stamped = [](u32 time) { return "\1\1\x08\x0A" + be32(time) + be32(0); };
        heard(100);
        say({"A", 6, 1, "f", 30000, stamped(1000)});
        // An older timestamp than the last one marks a late duplicate, although the sequence
        // number is the one awaited. An equal timestamp is accepted.
        EXPECT_EQ(say({"A", 7, 1, "x", 30000, stamped(999)}), "A 1 7");
        say({"A", 7, 1, "g", 30000, stamped(1000)});
        EXPECT_EQ(read_all(), "fg");
    });
}

TEST_F(ProtocolTest, PutsOverlappingSegmentsInOrder) {
    run_network([&] {
        std::mt19937 random;
        const Bytes stream = pattern(600);
        for (int round = 0; round < 20; ++round) {
            establish();
            // One flag for each of the 600 bytes, and one more for the FIN, which takes a sequence
            // number too.
            std::vector<bool> have(601);  // and the FIN
            for (u32 next = 0, sent = 0; next <= 600; ++sent) {
                // Every eighth segment starts at the first gap, so that each round comes to an
                // end.
                const u32 begin = sent % 8 == 7 ? next : u32(random() % 601),
                          end = std::min<u32>(begin + random() % 150, 600);
                say({end == 600 ? "FA" : "A", 1 + begin, 1, stream.substr(begin, end - begin)});
                std::fill(have.begin() + begin, have.begin() + end + (end == 600), true);
                next = u32(std::find(have.begin(), have.end(), false) - have.begin());
                // The card must have moved on to exactly the first gap, and no further.
                ASSERT_EQ(connection()->rcv_nxt - peer_iss, 1 + next);
            }
            EXPECT_EQ(read_all(), stream);
            EXPECT_EQ(connection()->t_state, CLOSE_WAIT);
            expect_all_buffers_back();
        }
    });
}

TEST_F(ProtocolTest, SegmentsOutOfOrderDoNotEmptyThePool) {
    run_network([&] {
        const u32 free_before = mbuf_free_count();
        for (int connections = 1; connections <= 4; ++connections) {
            establish();
            // Every second byte is left out, so no segment joins another and each one kept holds a
            // buffer.
            for (u32 i = 0; i < 100; ++i) EXPECT_EQ(say({"A", 2 + 2 * i, 1, "b"}), "A 1 1");
            // One connection may hold 16 such segments, all of them together 32.
            EXPECT_EQ(free_before - mbuf_free_count(), connections == 1 ? 16u : 32u);
            say({"A", 1, 1, "a"});
            // The third and fourth connection found the common limit reached, so their "b" was not
            // kept.
            EXPECT_EQ(read_all(), connections <= 2 ? "ab" : "a") << "one in order always has room";
            // Takes the place that "b" gave up, so the limits are full again for the next
            // connection.
            say({"A", 1000, 1, "z"});
            heard(100);
        }
        for (int i = 0; i < 4; ++i, --peer_port) say({"R", 5});
        expect_all_buffers_back();
    });
}

TEST_F(ProtocolTest, ClosesItsWindowAndOpensItByWholeSegments) {
    run_network([&] {
        establish();
        const Bytes stream = pattern(17'000);
        // 17,000 bytes go into a window of 16,383. The last segment is cut to 383 bytes, and its
        // FIN falls away with the rest.
        for (u32 at = 0; at < 17'000; at += 1000)
            say({at == 16'000 ? "FA" : "A", 1 + at, 1, stream.substr(at, 1000)});
        EXPECT_EQ(say({"A", 16384, 1, "x"}), "A 1 16384");
        EXPECT_EQ(last.at(0).window, 0);
        char some[2000];
        recv(fd, some, 999, 0, nullptr);
        // An old segment is sent to draw an answer and see the window in it. 999 free bytes are
        // less than a segment, so it still says 0.
        EXPECT_EQ(say({"A", 16383}), "A 1 16384");
        EXPECT_EQ(last.at(0).window, 0) << "a sliver";
        // Now two whole segments fit, and the card announces it without being asked.
        recv(fd, some, 1001, 0, nullptr);
        EXPECT_EQ(heard(), "A 1 16384");
        EXPECT_EQ(last.at(0).window, 2000);
        EXPECT_EQ(read_all(), stream.substr(2000, 14383));
    });
}

// ---- Sending

TEST_F(ProtocolTest, StartsSlowlyGathersSmallWritesAndRepairsALossAtOnce) {
    run_network([&] {
        establish();
        // The first byte leaves at once. The other writes wait for its acknowledgement and then go
        // out together.
        for (const char* word : {"a", "bc", "def"}) write(word);
        EXPECT_EQ(heard(), "PA 1+1 1");
        EXPECT_EQ(say({"A", 1, 2}), "PA 2+5 1");
        say({"A", 1, 7});
        write(pattern(16'000));
        EXPECT_EQ(heard(), "A 7+1000 1, A 1007+1000 1, A 2007+1000 1, A 3007+1000 1");
        // One segment is acknowledged and the congestion window grows by one, so two may follow.
        EXPECT_EQ(say({"A", 1, 1007}), "A 4007+1000 1, A 5007+1000 1");

        // Two repeated acknowledgements may just mean a changed order. The third counts as a loss,
        // and the segment is sent again without waiting for the timer.
        EXPECT_EQ(say({"A", 1, 1007}) + say({"A", 1, 1007}), "");
        EXPECT_EQ(say({"A", 1, 1007}), "A 1007+1000 1");
        EXPECT_EQ(last.at(0).data, pattern(2000).substr(1000));
        // Half of the five segments under way, rounded down to 2000, and one more for each of the
        // three repeats.
        EXPECT_EQ(connection()->snd_cwnd, 2000u + 3 * 1000);
        EXPECT_EQ(say({"A", 1, 1007}), "A 6007+1000 1");
        // The gap is closed: the window falls back to 2000 and grows by one segment, which allows
        // three.
        EXPECT_EQ(say({"A", 1, 7007}), "A 7007+1000 1, A 8007+1000 1, A 9007+1000 1");
        EXPECT_EQ(say({"A", 1, 8007}), "A 10007+1000 1");
        // Above the threshold growth is slow: 1000 * 1000 / 3000 = 333, and an eighth of a
        // segment.
        EXPECT_EQ(connection()->snd_cwnd, 3000u + 333 + 125);
        EXPECT_FALSE(printed("RETX"));

        const sockaddr_in peer = socket_address(HOST_ADDRESS);
        // A source quench brings the window down to a single segment.
        tcp_ctlinput(CONTROL_QUENCH, &peer, nullptr);
        EXPECT_EQ(connection()->snd_cwnd, 1000u);
    });
}

TEST_F(ProtocolTest, BacksOffTwelveTimesAndGivesUp) {
    run_network([&] {
        establish();
        write("anybody?");
        heard();
        EXPECT_NEAR(seconds_of_silence(), 1.3, 0.3);
        // These eleven waits and the one above precede the twelve repeats. After the last repeat
        // the card waits another 64 seconds and then resets.
        for (const double seconds : {3, 6, 12, 24, 32, 64, 64, 64, 64, 64, 64}) {
            EXPECT_NEAR(seconds_of_silence(), seconds, 0.2);
            EXPECT_EQ(last.at(0).data, "anybody?");
        }
        EXPECT_NEAR(seconds_of_silence(), 64, 0.2);
        EXPECT_EQ(last.at(0).flags, "RA");
        EXPECT_EQ(times_printed("*** TCP RETX"), 12u);
        char c;
        EXPECT_EQ(ERROR_OF(recv, fd, &c, 1, 0), NET_TIMEOUT);
    });
}

TEST_F(ProtocolTest, ProbesAClosedWindowEvenOneThatClosedOnItsData) {
    run_network([&] {
        establish();
        write("abcdef");
        heard();
        // Takes "ab" only and closes the window, though "cdef" has already been sent. The answer
        // is due to the FIN.
        EXPECT_EQ(say({"FA", 1, 3, "", 0}), "A 7 2") << "an acknowledgement is due at the same moment";
        EXPECT_NEAR(seconds_of_silence(), 5, 0.5);
        double longest = 0;
        for (int probe = 0; probe < 7; ++probe) {
            // A probe carries the first byte not yet acknowledged.
            EXPECT_EQ(last.at(0).data, "c");
            say({"A", 2, 3, "", 0});
            longest = std::max(longest, seconds_of_silence());
        }
        // The waits between probes grow, but not beyond a minute.
        EXPECT_NEAR(longest, 60, 0.2);
        // Accepts the probe's byte and opens the window, so the rest follows at once.
        EXPECT_EQ(say({"A", 2, 4, "", 100}), "PA 4+3 2");
    });
}

TEST_F(ProtocolTest, GivesUpAPeerBehindAClosedWindowAfterTenMinutes) {
    card.time_limit *= 40;
    const struct {
        bool answers, closed;
        // The connection lasts only while the peer answers and the socket is still open. 3000 is
        // where the loop below stops looking.
        double seconds;
    } cases[] = {{false, false, 630}, {false, true, 630}, {true, true, 630}, {true, false, 3000}};
    run_network([&] {
        for (const auto& c : cases) {
            SCOPED_TRACE(testing::Message() << c.answers << c.closed);
            establish();
            sleep_s(700);  // silence before there is anything to send doesn't count
            write("abcdef");
            heard();
            say({"A", 1, 3, "", 0});
            if (c.closed) socket_close(fd, nullptr);
            const u64 start = uptime_s();
            while (connection() && uptime_s() < start + 3000) {
                heard(1000);
                if (c.answers && !last.empty()) say({"A", 1, 3, "", 0});
            }
            // The limit of ten minutes is noticed at a probe, and these may be a minute apart,
            // which puts the end between 600 and 660 seconds.
            EXPECT_NEAR(double(uptime_s() - start), c.seconds, 31);
        }
        EXPECT_EQ(say({"A", 1, 3, "", 100}), "PA 3+4 1");
        char byte;
        EXPECT_EQ(ERROR_OF(recv, fd - 1, &byte, 1, 0), NET_TIMEOUT) << "the first one";
    });
}

TEST_F(ProtocolTest, SendsLaterWhatItHadNoBufferFor) {
    run_network([&] {
        establish();
        std::vector<mbuf*> all;
        while (mbuf* const m = m_get()) all.push_back(m);
        EXPECT_EQ(write("late"), 4);
        socket_close(fd, nullptr);
        for (mbuf* const m : all) m_freem(m);
        // Nothing from the peer prompts this: a timer tries again and sends both in one segment.
        EXPECT_EQ(heard(2000), "FPA 1+4 1");
    });
}

// ---- Closing

TEST_F(ProtocolTest, ClosesFirstSecondAndAtTheSameTime) {
    run_network([&] {
        establish();
        EXPECT_EQ(say({"FA", 1, 1, "bye"}), "A 1 5");
        char text[9];
        EXPECT_EQ(recv(fd, text, 9, 0, nullptr), 3);
        EXPECT_EQ(recv(fd, text, 9, 0, nullptr), 0);
        EXPECT_EQ(write("ok"), 2);
        // The peer has closed its side, but the card could still send, and its own FIN follows the
        // data.
        socket_close(fd, nullptr);
        EXPECT_EQ(heard(), "PA 1+2 5, FA 3 5");
        // Acknowledges "ok" but not the FIN, which must therefore be repeated. Acknowledging 4
        // then ends the connection.
        say({"A", 5, 3});
        EXPECT_EQ(heard(2000), "FA 3 5");
        say({"A", 5, 4});
        EXPECT_FALSE(connection());

        establish();
        // Closes one direction only: sending fails from here on, while "more" still arrives and
        // can be read.
        shutdown(fd, SHUT_SENDING, nullptr);
        EXPECT_EQ(ERROR_OF(send, fd, "x", 1, 0), NET_BROKEN_PIPE);
        EXPECT_EQ(heard(), "FA 1 1");
        EXPECT_EQ(say({"A", 1, 2, "more"}), "A 2 5");
        EXPECT_EQ(read_all(), "more");
        socket_close(fd, nullptr);
        // With the socket closed nobody can read this, so the peer is told by a reset.
        EXPECT_EQ(say({"A", 5, 2, "unread"}), "R 2");
        EXPECT_FALSE(connection());

        establish();
        socket_close(fd, nullptr);
        heard();
        // The peer's FIN crosses the card's and does not acknowledge it, so the card sends its own
        // again with the new acknowledgement.
        EXPECT_EQ(say({"FA", 1, 1}), "FA 1 2");
        say({"A", 2, 2});
        EXPECT_EQ(connection()->t_state, TIME_WAIT);
    });
}

TEST_F(ProtocolTest, TimeWaitEndsAfterAMinuteOrWithANewSyn) {
    run_network([&] {
        const auto reach_time_wait = [&] {
            establish();
            socket_close(fd, nullptr);
            heard();
            EXPECT_EQ(say({"FA", 1, 2}), "A 2 2");
        };
        reach_time_wait();
        sleep_s(30);
        // The peer repeats its FIN when the last acknowledgement got lost, which is what this
        // state waits for.
        EXPECT_EQ(say({"FA", 1, 2}), "A 2 2") << "and the minute begins again";
        sleep_s(59);
        EXPECT_TRUE(connection());
        sleep_s(2);
        EXPECT_FALSE(connection());

        reach_time_wait();
        // A SYN beyond the old connection's numbers may take over its ports before the minute is
        // up.
        EXPECT_EQ(say({"S", 100}), "SA 0 101");
        // The old connection expected peer_iss + 2 next, after the peer's SYN and FIN. The new
        // initial number lies 250,000 above that.
        EXPECT_EQ(card_iss, peer_iss + 2 + 250'000);
        // Closing the listener also resets the half-open connection that belongs to it.
        socket_close(listener, nullptr);
        EXPECT_EQ(heard(), "RA 1 101");
        EXPECT_TRUE(all_records_are_free());
    });
}

TEST_F(ProtocolTest, DoesNotWaitForEverForThePeersFin) {
    card.time_limit *= 2;
    run_network([&] {
        for (const bool half_closed_first : {false, true}) {
            establish();
            // Two ways into the same state: closed at once, or first only for sending. The peer
            // acknowledges the FIN but never sends its own.
            half_closed_first ? shutdown(fd, SHUT_SENDING, nullptr) : socket_close(fd, nullptr);
            heard();
            say({"A", 1, 2});
            if (half_closed_first) socket_close(fd, nullptr);
        }
        socket_close(listener, nullptr);
        // Both connections must outlast 595 seconds and be gone after 680.
        sleep_s(595);
        EXPECT_TRUE(connection());
        sleep_s(85);
        EXPECT_TRUE(all_records_are_free());
    });
}

TEST_F(ProtocolTest, IsResetOnlyFromWithinTheWindow) {
    run_network([&] {
        char c;
        establish();
        // One just before the window, one far away and one behind its end.
        EXPECT_EQ(say({"R", 0}) + say({"R", 0x90000000}) + say({"R", 20'000}), "");
        say({"A", 1, 1, "kept"});
        // The acknowledgement of "kept" is still delayed, so the peer may know only number 1.
        EXPECT_EQ(say({"R", 1}), "") << "it answers our last acknowledgement";
        // Data that came before the reset can still be read. After it the error is reported once,
        // and then the end.
        EXPECT_EQ(read_all(), "kept");
        EXPECT_EQ(ERROR_OF(recv, fd, &c, 1, 0), NET_CONNECTION_RESET);
        EXPECT_EQ(recv(fd, &c, 1, 0, nullptr), 0);

        establish();
        // A SYN within the window of an open connection ends it.
        EXPECT_EQ(say({"SA", 10}), "RA 1 1, R 1");
        EXPECT_EQ(ERROR_OF(recv, fd, &c, 1, 0), NET_CONNECTION_RESET);
    });
}

TEST_F(ProtocolTest, LingersOrResetsAsTheOptionSays) {
    run_network([&] {
        establish();
        set(fd, SOCKET_LINGER, {1, 0});
        socket_close(fd, nullptr);
        // A linger time of zero makes the close a reset instead of a FIN.
        EXPECT_EQ(heard(), "RA 1 1");

        establish();
        set(fd, SOCKET_LINGER, {1, 3});
        const u64 start = uptime_ms();
        // Nobody acknowledges the FIN, so the close blocks for the three seconds and reports it.
        EXPECT_EQ(ERROR_OF(socket_close, fd), NET_TIMEOUT);
        EXPECT_NEAR(double(uptime_ms() - start), 3000, 5);
        say({"R"});

        establish();
        set(fd, SOCKET_LINGER, {1, 3});
        // The close blocks this thread, so the acknowledgement has to come from the callback.
        neighbours.on_frame = [&](const Frame&) { neighbours.send(packet({"A", 1, 2}).frame()); };
        EXPECT_EQ(ERROR_OF(socket_close, fd), 0);
        // Lingering waits for the card's FIN to be acknowledged, not for the peer's.
        EXPECT_EQ(connection()->t_state, FIN_WAIT_2);
    });
}

TEST_F(ProtocolTest, KeepAliveDropsADeadConnection) {
    card.time_limit *= 20;
    run_network([&] {
        establish();  // which is never probed
        establish();
        set(fd, SOCKET_KEEP_ALIVE);
        // Silence until just before two hours have passed.
        EXPECT_EQ(heard(7199'000), "");
        // A probe uses the number before the next one, 0 here, which a living peer answers as old.
        // After nine without an answer the connection is reset.
        for (int probe = 0; probe < 9; ++probe) EXPECT_EQ(heard(75'000), "A 0 1");
        EXPECT_EQ(heard(75'000), "RA 1 1");
        char c;
        EXPECT_EQ(ERROR_OF(recv, fd, &c, 1, 0), NET_TIMEOUT);
        // Goes back to the first connection, which has been silent just as long but did not ask
        // for probes.
        --peer_port;
        EXPECT_TRUE(connection());
    });
}

// ---- Spoilt segments

TEST_F(ProtocolTest, MutatedSegmentsDoNoHarm) {
    card.time_limit *= 3;
    stored[0].gateway = HOST_ADDRESS;
    run_network([&] {
        std::mt19937 random;
        std::vector<bool> states(TIME_WAIT + 1);
        size_t delivered = 0;
        int ignored;
        start_listening();
        // Builds segments that fit the connection's present state, so that the mutated ones are
        // refused or accepted for their change alone. Without a connection it sends a SYN.
        const auto sound = [&]() -> Frames {
            const tcpcb* const tp = connection();
            if (!tp) return Frames(2, packet({"S", 0, 0, "", 3000, "\1\3\3\2" + mss_option(500)}).frame());
            states[tp->t_state] = true;
            // Moves the base of packet()'s relative numbers, so that sequence 0 is the next byte
            // the card expects and acknowledgement 0 is one it can accept.
            peer_iss = tp->rcv_nxt;
            // Two times in three all that was sent is acknowledged, otherwise nothing new.
            card_iss = random() % 3 ? tp->snd_max : tp->snd_una;
            Frames frames;
            for (int i = 0; i < 4; ++i) {
                const char* const flags = random() % 40 ? random() % 8 ? "PA" : "AU" : "FA";
                const Bytes stamp = "\1\1\x08\x0A" + be32(u32(uptime_ms())) + be32(u32(random()));
                // Half of the segments are in order, the others may leave a gap of up to 899
                // bytes.
                const u32 ahead = random() % 2 * (random() % 900);
                frames.push_back(packet({flags, ahead, 0, pattern(random() % 2 * (random() % 600)),
                                         u16(random() % 4 * 1000), random() % 4 ? "" : stamp, 9})
                                     .frame());
            }
            return frames;
        };
        const auto end_all_but_the_listener = [] {
            // Held while the list is taken apart, which the stack's own threads use too.
            const tcp_section section;
            while (tcb.inp_next->inp_next != &tcb) tcp_drop(tcb.inp_next->inp_ppcb, 0);
        };
        // Plays the program on the card, so that connections are accepted, read, written and shut
        // down while the segments arrive.
        const auto use_the_sockets = [&] {
            socket_t* const head = tcb.inp_prev->inp_socket;
            // Accepts only when a finished connection is queued, as accept would wait otherwise.
            if (head->so_qlen) {
                socket_close(fd, &ignored);
                fd = accept(listener, nullptr, nullptr, nullptr);
            }
            if (random() % 4 == 0) delivered += read_all().size();
            const socket_t* const so = connection() ? connection()->so() : nullptr;
            if (so && !(so->so_state & SS_NOFDREF) && sb_cc(&so->so_snd) < 9000)  // it won't wait
                send(fd, pattern(900).data(), 900, 0, &ignored);
            if (random() % 25 == 0) shutdown(fd, 1 + random() % 3, &ignored);
            if (random() % 20 == 0) sleep_ms(2000);
            // From another port there is no connection yet, so the next segments open one.
            if (random() % 30 == 0) ++peer_port;
            // Clears the queue before it reaches the eight at which new SYNs would go unanswered.
            if (head->so_q0len > 5) end_all_but_the_listener();
        };
        // 34 is where the TCP header begins, behind 14 bytes of Ethernet and 20 of IP.
        send_mutations(sound, 8000, 34, use_the_sockets);
        EXPECT_GT(delivered, 20'000u) << "the mutations should get past the first checks";
        // Checks that the random walk really reached most kinds of connection state.
        EXPECT_GE(std::ranges::count(states, true), 7);
        socket_close(fd, &ignored);
        socket_close(listener, nullptr);
        sleep_s(900);  // the longest wait for an answer
        expect_unharmed();
        // With both sockets closed and the longest timers run out, no connection may have left a
        // record behind.
        EXPECT_TRUE(all_records_are_free());
    });
}

}  // namespace
}  // namespace mv

// The socket calls: their errors, their waits, and what they leave behind.
#include "net/services/select.h"
#include "net/services/tcp_socket.h"
#include "tests/net/tcp/tcp_test.h"

namespace mv {
namespace {

using SocketTest = TcpTest;

TEST_F(SocketTest, ReportsMisuse) {
    run_network([&] {
        char c;
        const s32 on[2] = {1, 1};
        sockaddr_in address = socket_address(HOST_ADDRESS);
        // Descriptor 0 is bad only because no socket is open yet; it is the first one handed out.
        for (const int bad : {-1, 0, MAX_DESCRIPTORS}) {
            EXPECT_EQ(ERROR_OF(send, bad, "x", 1, 0), NET_INVALID_PARAMETER);
            EXPECT_EQ(ERROR_OF(socket_close, bad), NET_INVALID_PARAMETER);
            EXPECT_FALSE(recv_begin(bad));
        }
        fd = socket(0, 0, 0, nullptr);
        // The second round shows that the errors persist and are not used up by being reported. It
        // also asks recv for 0 bytes and then for 1, and both must fail.
        for (int again = 0; again < 2; ++again) {
            EXPECT_EQ(ERROR_OF(send, fd, "x", 1, 0), NET_NOT_CONNECTED);
            EXPECT_EQ(ERROR_OF(recv, fd, &c, again, 0), NET_NOT_CONNECTED);
        }
        EXPECT_EQ(ERROR_OF(send, fd, "x", -1, 0), NET_INVALID_PARAMETER);
        EXPECT_EQ(ERROR_OF(getpeername, fd, &address, nullptr), NET_NOT_CONNECTED);
        EXPECT_EQ(ERROR_OF(accept, fd, &address, nullptr), NET_INVALID_PARAMETER);
        // This connect fails, but it has already given the socket a local port, so the bind after
        // it has to be refused. The order of the two calls matters.
        EXPECT_EQ(ERROR_OF(connect, fd, &address, 16), NET_ADDRESS_NOT_AVAILABLE);
        EXPECT_EQ(ERROR_OF(bind, fd, &address, 16), NET_INVALID_PARAMETER) << "the connect has bound it";
        for (const int how : {0, 4}) EXPECT_EQ(ERROR_OF(shutdown, fd, how), NET_INVALID_PARAMETER);
        for (const u32 name : {0, 3, 64})
            EXPECT_EQ(ERROR_OF(setsockopt, fd, 1, name, on, 8), NET_NO_PROTOCOL_OPTION);
        EXPECT_EQ(ERROR_OF(setsockopt, fd, 2, SOCKET_KEEP_ALIVE, on, 8), NET_NO_PROTOCOL_OPTION);
        // The linger option takes two 32-bit values, so 4 bytes are too few.
        EXPECT_EQ(ERROR_OF(setsockopt, fd, 1, SOCKET_LINGER, on, 4), NET_INVALID_PARAMETER);
        address = socket_address(ipv4(192, 168, 1, 1), 7);
        EXPECT_EQ(ERROR_OF(connect, fd, &address, 16), NET_UNREACHABLE);

        establish();
        EXPECT_EQ(ERROR_OF(connect, fd, &address, 16), NET_IS_CONNECTED);
        EXPECT_EQ(ERROR_OF(connect, listener, &address, 16), NET_INVALID_PARAMETER);
        EXPECT_EQ(ERROR_OF(listen, fd, 1), NET_INVALID_PARAMETER);
        // The plain calls report through their error argument and print nothing. The TCPSocket
        // wrapper returns -1 and prints the number.
        EXPECT_EQ(lines(), "");
        EXPECT_EQ(TCPSocket().send("x", 1), -1);
        EXPECT_EQ(lines(), "send: errno = 12\n");
    });
}

TEST_F(SocketTest, SharesAPortOnlyWhereTheOptionsAllow) {
    constexpr u32 REUSE = SOCKET_REUSE_ADDRESS, GROUP = ipv4(224, 0, 0, 9);
    // In each row the first bind must succeed, and error is what the second one gets. Reusing an
    // address needs the option on both sockets, whereas port reuse on the second alone is enough
    // when one address is the wildcard and the other is specific. For a group address the two
    // options work together.
    const struct {
        u32 first_address, first_option, second_address, second_option;
        int error;
    } cases[] = {
        {0, 0, 0, 0, NET_ADDRESS_IN_USE},
        {0, 0, 0, REUSE, NET_ADDRESS_IN_USE},
        {0, REUSE, 0, 0, NET_ADDRESS_IN_USE},
        {0, REUSE, 0, REUSE, 0},
        {0, 0, CARD_ADDRESS, 0, NET_ADDRESS_IN_USE},
        {0, 0, CARD_ADDRESS, SOCKET_REUSE_PORT, 0},
        {CARD_ADDRESS, 0, LOOPBACK_ADDRESS, 0, 0},
        {GROUP, SOCKET_REUSE_PORT, GROUP, REUSE, 0},
    };
    run_network([&] {
        const auto try_to_bind = [](u32 address, u32 option, u16 port) {
            const int s = socket(0, 0, 0, nullptr);
            const sockaddr_in local = socket_address(address, port);
            if (option) set(s, option);
            return ERROR_OF(bind, s, &local, 16);
        };
        // Each row gets its own port, 101 to 108, because the sockets stay open and would
        // otherwise clash with later rows.
        u16 port = 100;
        for (const auto& c : cases) {
            EXPECT_EQ(try_to_bind(c.first_address, c.first_option, ++port), 0);
            EXPECT_EQ(try_to_bind(c.second_address, c.second_option, port), c.error) << port;
        }
        bound(1024);
        // Automatic ports continue from the last one given. After 4999 comes 5000, the top of the
        // range; the next search starts again at 1024, finds it bound just above and takes 1025.
        tcb.inp_lport = 4999;
        for (const u16 expected : {5000, 1025}) {
            sockaddr_in own;
            getsockname(bound(0), &own, nullptr, nullptr);
            EXPECT_EQ(own.port, expected);
        }
    });
}

TEST_F(SocketTest, RunsOutOfDescriptorsAndKeepsTheConnectionQueued) {
    run_network([&] {
        // The listener holds descriptor 0 and the finished connection waits in its queue without
        // one. The loop can therefore open all the others, from 1 up.
        shake_hands();
        for (int expected = 1; expected < MAX_DESCRIPTORS; ++expected)
            EXPECT_EQ(socket(0, 0, 0, nullptr), expected);
        EXPECT_EQ(ERROR_OF(socket, 0, 0, 0), NET_TOO_MANY_FILES);
        sockaddr_in peer;
        // The failed accept must leave the connection in the queue: once descriptor 7 is free, the
        // same peer is handed over under that number.
        EXPECT_EQ(ERROR_OF(accept, listener, &peer, nullptr), NET_TOO_MANY_FILES);
        socket_close(7, nullptr);
        EXPECT_EQ(accept(listener, &peer, nullptr, nullptr), 7);
        EXPECT_EQ(std::pair(peer.address, peer.port), std::pair(HOST_ADDRESS, peer_port));
    });
}

TEST_F(SocketTest, WaitsForTheStackAndForAFreeRecord) {
    run_before_network([&] {
        // The thread blocks inside socket until the stack is running, so fd is still -1 at the
        // check and holds a descriptor once the network has started.
        start_thread("early", 20, [&] { fd = socket(0, 0, 0, nullptr); });
        EXPECT_EQ(fd, -1);
        start_network();
        EXPECT_EQ(socket_close(fd, nullptr), 0);
        neighbours.heard();
        // Each round closes from the card's side first, which leaves one record in TIME-WAIT. With
        // the listener's own record, MAX_SOCKETS - 1 rounds use up the whole table.
        for (u32 i = 1; i < MAX_SOCKETS; ++i) {
            establish();
            socket_close(fd, nullptr);
            heard();
            say({"FA", 1, 2});
        }
        ++peer_port;
        // An incoming connection cannot wait for a record, so its SYN goes unanswered. The socket
        // call after it does wait, until the oldest TIME-WAIT runs out about a minute later.
        EXPECT_EQ(say({"S", 0}), "");
        EXPECT_GE(socket(0, 0, 0, nullptr), 0);
        EXPECT_GT(uptime_s(), 59u) << "the first TIME-WAIT has ended";
    });
}

TEST_F(SocketTest, AListenerHandsOverOrResetsWhatIsQueued) {
    run_network([&] {
        shake_hands();
        say({"A", 1, 1, "last words"});
        // The ten bytes take sequence numbers 1 to 10, so the reset at 11 is exactly the next one
        // expected. The connection is dead before it is accepted, yet its data must still be
        // readable.
        say({"R", 11});
        for (int i = 0; i < 2; ++i) {
            ++peer_port;
            shake_hands();
        }
        say({"R"});
        fd = accept(listener, nullptr, nullptr, nullptr);
        EXPECT_EQ(read_all(), "last words");
        socket_close(fd, nullptr);
        // Two connections are left in the queue. The one still alive gets a reset, and the one its
        // peer has already reset gets nothing, so exactly one frame goes out.
        socket_close(listener, nullptr);
        heard();
        EXPECT_EQ(last.size(), 1u);
        EXPECT_EQ(last.at(0).flags, "RA");
        EXPECT_TRUE(all_records_are_free());
    });
}

TEST_F(SocketTest, ACloseEndsTheCallsOfOtherThreadsBeforeTheRecordIsUsedAgain) {
    run_network([&] {
        // A window of 0 keeps the sender blocked, and with no data and no further connection the
        // reader and the acceptor block as well. The sleep lets all three reach their waits before
        // the sockets are closed.
        establish(0);
        int sent = -1, received = -1, accepted = -1;
        char c;
        const int old = fd;
        start_thread("sender", 25, [&] { sent = ERROR_OF(send, old, pattern(40'000).data(), 40'000, 0); });
        start_thread("reader", 25, [&] { received = recv(old, &c, 1, 0, nullptr); });
        start_thread("acceptor", 25, [&] { accepted = ERROR_OF(accept, listener, nullptr, nullptr); });
        sleep_ms(10);
        set(fd, SOCKET_LINGER, {1, 0});
        socket_close(fd, nullptr);
        socket_close(listener, nullptr);
        // New sockets are opened straight after the closes, before the woken threads have
        // necessarily finished. Those threads must still report the end of the old connection and
        // not go on with a newcomer.
        const int next[] = {socket(0, 0, 0, nullptr), socket(0, 0, 0, nullptr)};
        sleep_ms(10);
        EXPECT_EQ(sent, NET_BROKEN_PIPE);
        EXPECT_EQ(received, 0);
        EXPECT_EQ(accepted, NET_CONNECTION_ABORTED);
        for (const int s : next) socket_close(s, nullptr);
        EXPECT_TRUE(all_records_are_free());
    });
}

TEST_F(SocketTest, TheSendsOfTwoThreadsToTheCardItselfArriveWhole) {
    run_network([&] {
        TCPSocket server;
        server.listenAt(socket_address(0, PORT));
        for (const char* address : {"127.0.0.1", "10.0.2.15"}) {
            TCPSocket refused, near, far;
            refused.create();
            EXPECT_EQ(refused.connect(address, PORT + 1), -1);
            near.create();
            // The handshake completes through the listener's queue, so one thread can connect
            // first and accept afterwards without blocking itself.
            ASSERT_EQ(near.connect(address, PORT), 0);
            ASSERT_EQ(server.accept(&far, nullptr, nullptr), 0);
            EXPECT_EQ(near.peerAddress(), inet_addr(address));
            const Bytes first = pattern(40'000), second(40'000, 's');
            // Both senders share one socket, and 40,000 bytes do not go out in a single step. The
            // second send must wait until the first is complete, or the two patterns would be
            // mixed.
            for (const Bytes* data : {&first, &second})
                start_thread("sender", 20,
                             [&near, data] { EXPECT_EQ(near.send(data->data(), 40'000), 40'000); });
            Bytes all(80'000, 0);
            for (int at = 0; at < 80'000;) at += far.recv(all.data() + at, 80'000 - at);
            EXPECT_TRUE(all == first + second);
        }
        EXPECT_TRUE(printed("connect: errno = 7") && printed("Socket close forced"));
        server.close();
        // TIME-WAIT keeps records for a minute after the closes, so they can only be counted as
        // free after that.
        sleep_s(61);
        EXPECT_TRUE(all_records_are_free());
        expect_all_buffers_back();
    });
}

TEST_F(SocketTest, SelectLeavesNoSignalAndNoTimeOutBehind) {
    run_network([&] {
        TCPSocket server, first, second;
        server.listenAt(socket_address(0, PORT));
        listener = server.fd;
        TCPSocket* const list[11] = {&server, &first, &second};
        for (TCPSocket* client : {&first, &second}) {
            ++peer_port;
            shake_hands();
            EXPECT_EQ(sock_select_s(list, 1, 1), 1);
            EXPECT_GE(server.acceptComplete(client, nullptr, nullptr), 0);
        }
        // A signal left over from an earlier event would end this wait early, and a leftover timer
        // would show in its length. 123 units of 10 ms must take 1230 ms, give or take 2.
        const auto expect_nothing = [&](u32 count) {
            const u64 start = uptime_ms();
            EXPECT_EQ(sock_select_10ms(list, count, 123), SELECT_TIME_UP);
            EXPECT_NEAR(double(uptime_ms() - start), 1230, 2);
            heard();
        };
        expect_nothing(3);

        // Data for the second client and a new connection are pending together. Select reports one
        // socket per call, the first in list order, so the listener comes first and the client at
        // the next call.
        say({"A", 1, 1, "b"});
        ++peer_port;
        shake_hands();
        char c;
        EXPECT_EQ(sock_select_s(list, 3, 1), 1);
        EXPECT_TRUE(server.ready && !second.ready);
        socket_close(accept_complete(listener, nullptr, nullptr, nullptr), nullptr);
        EXPECT_EQ(sock_select_s(list, 3, 1), 1);
        EXPECT_TRUE(second.ready && !first.ready);
        EXPECT_EQ(second.recv(&c, 1), 1);
        expect_nothing(3);

        second.hangUp();
        EXPECT_EQ(sock_select_s(list, 3, 1), SELECT_RECEIVER_ENDED);
        EXPECT_TRUE(second.ready && !first.ready);
        // The ended client is left out of the count, since it would make select return at once.
        expect_nothing(2);
        shutdown(listener, SHUT_RECEIVING, nullptr);
        EXPECT_EQ(sock_select_s(list, 2, 1), SELECT_LISTENER_ENDED);
        EXPECT_EQ(sock_select_s(list, 11, 1), SELECT_TOO_MANY);
        EXPECT_TRUE(printed("Too many sockets(11), max is 10"));

        CardPort seven(7), nine(9);
        udp_endpoint* const endpoints[] = {&seven, &nine};
        neighbours.send(UdpPacket{.to_port = 9, .data = "x"}.frame());
        // One datagram is waiting, yet the result is 2: it is the position of the endpoint in the
        // list, counted from 1.
        EXPECT_EQ(udp_select_s(endpoints, 2, 1), 2);
        EXPECT_EQ(udp_recvfrom_nowait(&nine, &c, 1, 0, nullptr, nullptr), 1);
        EXPECT_EQ(udp_select_ms(endpoints, 2, 5), SELECT_TIME_UP);
    });
}

TEST_F(SocketTest, ARingGoesRoundWithASecondReaderAndAWriterAhead) {
    run([] {
        u8 memory[8];
        char text[9] = {};
        sockbuf ring = {};
        ring.sb_data = memory;
        sbreserve(&ring, sizeof memory);
        // One of the eight slots stays empty to tell a full ring from an empty one, so only
        // "0123456" fits.
        EXPECT_EQ(sbappend(&ring, "0123456789", 10), 7u);
        EXPECT_EQ(sbread_marked(&ring, nullptr, 2), 2u);
        // Reading five bytes overtakes the second reader, which stood at 2. It is carried along to
        // 5, so its next read begins with "56".
        EXPECT_EQ(sbread(&ring, nullptr, 5), 5u);
        // Positions run on past the end of the memory. The ring now holds 5 and 6 and may grow up
        // to position 11: 6 is already in use and 12 is the slot kept empty, so both are refused.
        EXPECT_EQ(sbwrite_ahead(&ring, 6, "x", 1) + sbwrite_ahead(&ring, 12, "x", 1), 0u);
        // Positions 9, 10 and 11 are free, so "cde" goes into slots 1 to 3, leaving a gap at 7 and
        // 8. The append fills that gap, and moving sb_in by 3 then makes the early bytes part of
        // the contents.
        EXPECT_EQ(sbwrite_ahead(&ring, 9, "cdefg", 5), 3u);
        EXPECT_EQ(sbappend(&ring, "ab", 2), 2u);
        ring.sb_in += 3;
        EXPECT_EQ(sbread_marked(&ring, text, 8), 7u);
        EXPECT_STREQ(text, "56abcde");
        // The marked read advances only its own position. All seven bytes still count as held
        // until sbread takes them.
        EXPECT_EQ(sb_cc(&ring), 7u);
    });
}

}  // namespace
}  // namespace mv

// The three servers and the socket stream, each on its own thread, with real clients behind libslirp.
#include "net/services/server_manager.h"
#include "net/services/single_tcp_server.h"
#include "net/services/socket_buf.h"
#include "net/services/tcp_multi_server.h"
#include "tests/net/tcp/tcp_test.h"
#include "tests/support/net/host_stream.h"
#include "tests/support/net/slirp_host.h"

namespace mv {
namespace {

// Handlers append to this on the server's thread, and the test's body waits for it and empties it
// through next_events. Each expectation therefore covers just what came since the one before, and
// an event too many shows up in the next comparison.
std::string events;  // what the handlers were told

Bytes bytes(const u8* data, u32 length) { return {data, data + length}; }

class ServerTest : public TcpTest {
  protected:
    ServerTest() {
        wire.connect(slirp);
        card.time_limit = 0;
    }
    // The server gets a thread of its own because its run does not return while it serves. The
    // short sleep lets that thread get as far as listening before the test makes its first call.
    void serve(Body server) {
        start_thread("server", 22, server);
        sleep_ms(1);
    }
    void call(HostStream& client) { client.connect(slirp.forward_tcp(PORT)); }
    // A wait that times out is not reported here: the shorter text is returned and the caller's
    // comparison fails, showing what did arrive. Text beyond the length is returned too, so
    // surplus events are not hidden.
    static std::string next_events(size_t length) {
        eventually([=] { return events.size() >= length; });
        return std::exchange(events, "");
    }
    SlirpHost slirp;
};
#define EXPECT_EVENTS(text) EXPECT_EQ(next_events(Bytes(text).size()), text)

// ---- ServerManager

class ManagerTest : public ServerTest {
  protected:
    // The server asks for the limit through a lambda that captures nothing, so the value has to be
    // static. Because the lambda reads it afresh at each call, a test can change the limit while
    // the server runs.
    static inline u32 silence_limit = 0;
    // A message is its type, a zero byte, the payload's length in two bytes and then the payload.
    // message(1, "slow") is 01 00 00 04 followed by the four letters, eight bytes in all.
    static Bytes message(u8 type, const Bytes& payload) {
        return Bytes{char(type), 0} + be16(u32(payload.size())) + payload;
    }
    static int take(u8 type, u16 length, const u8* payload) {
        events += std::to_string(type) + ":" + bytes(payload, length) + ";";
        return 0;
    }
    void start() {
        serve([] {
            ServerManager::start_port(
                PORT, [] { return silence_limit; }, take);
        });
    }
    // Clearing the console first leaves only this report in the result. It also discards earlier
    // output, so a test must look for a printed message before it asks for the status.
    static std::string status() {
        clear_console();
        ServerManager::instance().print_status();
        return lines();
    }
    static bool status_has(const std::string& text) { return status().find(text) != std::string::npos; }
};

TEST_F(ManagerTest, TakesMessagesInAnyPiecesFromItsLatestClient) {
    run_network([&] {
        start();
        ServerManager& server = ServerManager::instance();
        EXPECT_EQ(server.send(1, "x", 1), -1);
        HostStream first, second, third;
        call(first);
        // One byte at a time splits both the header and the payload, so the server has to keep a
        // partly received message from one read to the next.
        for (const char c : message(1, "slow")) {
            first.send({c});
            sleep_ms(5);
        }
        // The opposite case puts two messages into one send. A payload of 1020 bytes, 1024 with
        // its header, is the largest accepted here; 1021 bytes end the connection further down.
        first.send(message(2, Bytes(1020, 'x')) + message(3, ""));
        EXPECT_EVENTS("1:slow;2:" + Bytes(1020, 'x') + ";3:;");
        // The result counts the payload without the four header bytes, so an empty message gives
        // 0, which is a success. send_raw adds no header, hence 10 + 4 + 3 = 17 bytes at the
        // client.
        EXPECT_EQ(server.send(9, "answer", 6), 6);
        EXPECT_EQ(server.send(8, nullptr, 0), 0);
        EXPECT_EQ(server.send_raw("raw", 3), 3);
        EXPECT_EQ(first.receive(17), message(9, "answer") + message(8, "") + "raw");

        // Six bytes are the header and "ha". When the second client takes over, this remainder
        // must be dropped, or the start of message 5 would be taken for the missing "lf".
        first.send(message(4, "half").substr(0, 6));
        sleep_ms(20);
        call(second);
        EXPECT_TRUE(first.ends());
        second.send(message(5, "new"));
        EXPECT_EVENTS("5:new;");
        EXPECT_TRUE(status_has("state: active\n                server IP address: 10.0.2.2\n"));
        second.send(message(6, Bytes(1021, 'x')));
        EXPECT_TRUE(second.ends());

        // The limit is in seconds. The two sleeps look just before and just after it: 29.9 s of
        // silence must leave the client connected, and 30.1 s must not.
        silence_limit = 30;
        call(third);
        ASSERT_TRUE(eventually([] { return status_has("active"); }));
        sleep_ms(29'900);
        EXPECT_FALSE(printed("servermgr: keepalive timeout"));
        sleep_ms(200);
        EXPECT_TRUE(printed("servermgr: keepalive timeout"));
        EXPECT_TRUE(third.ends());
        EXPECT_EQ(events, "");
        // Each of the three disconnects has its own cause: the first client was replaced, the
        // second sent too long a message and the third was silent. The four packets are messages
        // 1, 2, 3 and 5; the half message and the oversized one are not counted.
        EXPECT_EQ(status(),
                  "                 connection state: waiting for connection\n"
                  "         num accepted connections: 3\n"
                  "     num accept_complete failures: 0\n"
                  "                  num disconnects: 3\n"
                  "    accept_begin fail disconnects: 0\n"
                  "      recv_begin fail disconnects: 0\n"
                  "  disconnects due to 2nd conn req: 1\n"
                  "server-side initiated disconnects: 1\n"
                  "   inactivity timeout disconnects: 1\n"
                  "                num incoming pkts: 4\n");
    });
}

TEST_F(ManagerTest, SaysWhenItsPortIsTakenAndDropsAClientThatStallsASender) {
    wire.connect(neighbours);
    run_network([&] {
        const int other = bound(PORT);
        EXPECT_EQ(ServerManager::start_port(PORT, nullptr, take), -1);
        EXPECT_EQ(lines(), "bind: errno = 15\nServerManager::init: bind failed\n");
        EXPECT_TRUE(status_has("initialization failed"));
        // Closing frees both the port and the descriptor. The server's socket then gets the same
        // descriptor number, which is why listener can be set to it below.
        socket_close(other, nullptr);

        silence_limit = 3;
        start();
        listener = other;  // the server's now
        // The peer offers a window of 0, so the 30,000 bytes cannot drain and send blocks. The
        // silence limit of 3 s ends the connection, and that is what makes send return -1.
        shake_hands(0);
        EXPECT_EQ(ServerManager::instance().send(1, pattern(30'000).data(), 30'000), -1);
        sleep_ms(1);
        EXPECT_TRUE(status_has("num disconnects: 1") && status_has("timeout disconnects: 1"));
    });
}

// Its answer waits in the server's own thread, for ten minutes and a probe.
TEST_F(ManagerTest, OutlivesAClientThatVanishesBehindAClosedWindow) {
    wire.connect(neighbours);
    run_network([&] {
        const auto answer = [](u8 type, u16, const u8*) {
            return ServerManager::instance().send(type, pattern(30'000).data(), 30'000);
        };
        // The handler answers on the thread that also accepts clients, so no other client can be
        // served until its send gives up. Here the stack has to end that wait, not the silence
        // limit.
        serve([=] {
            ServerManager::start_port(
                PORT, [] { return 0u; }, answer);
        });
        listener = 0;  // the server's
        shake_hands(0);
        say({"PA", 1, 1, message(1, "ask"), 0});
        sleep_s(680);
        heard();
        ++peer_port;
        shake_hands();
        // Only the start of the reply is compared: data from sequence number 1 on the new
        // connection shows that the server's thread is free again and answers.
        EXPECT_EQ(say({"PA", 1, 1, message(2, "ask")}).substr(0, 6), "PA 1+4");
    });
}

// ---- SingleTcpServer

struct SingleHandler : SingleTcpHandler {
    void onConnected() override { events += "<"; }
    void onDisconnected() override { events += ">"; }
    void onData(const u8* data, u32 length) override { events += bytes(data, length); }
};

class SingleTest : public ServerTest {
  protected:
    void start() {
        server.init(PORT, &handler);
        serve([this] { server.run(); });
    }
    // Sixteen characters hold the longest dotted address, 15 characters and the terminator; "no
    // connection" needs 14.
    std::string peer() {
        char text[16];
        server.peer_text(text);
        return text;
    }
    SingleHandler handler;
    SingleTcpServer& server = *new SingleTcpServer;  // it runs to the end
};

TEST_F(SingleTest, ServesItsLatestClientAtOnceOrFromItsBuffer) {
    run_network([&] {
        start();
        EXPECT_EQ(server.send(0, "x", 1), -1);
        EXPECT_EQ(peer(), "no connection");
        HostStream first, second;
        call(first);
        first.send(pattern(3000));
        EXPECT_EVENTS("<" + pattern(3000));
        EXPECT_EQ(peer(), "10.0.2.2");
        // Without a buffer queue has nowhere to put data and fails, while send passes the data on
        // at once and returns 0.
        EXPECT_EQ(server.queue("x", 1), -1);
        EXPECT_EQ(server.send(0, "now", 3), 0);
        EXPECT_EQ(first.receive(3), "now");

        char buffer[10];
        // With a buffer, send and queue return the number of bytes taken, and a piece goes in
        // whole or not at all. After "later" 5 of the 10 bytes are free: 6 more are refused with
        // 0, and " also" fills the buffer exactly.
        server.set_buffer(sizeof buffer, buffer);
        EXPECT_EQ(server.send(0, "later", 5), 5);
        EXPECT_EQ(server.queue("too long", 6), 0);
        EXPECT_EQ(server.queue(" also", 5), 5);
        EXPECT_EQ(first.receive(10), "later also");

        // Whatever is still queued belongs to the first client. The buffer must be emptied at the
        // change, or the second client would read "private" before "yours".
        server.queue("private", 7);
        call(second);
        EXPECT_EVENTS("><");
        server.queue("yours", 5);
        EXPECT_EQ(second.receive(5), "yours");
        second.send("bye");
        second.close();
        EXPECT_EVENTS("bye>");

        SingleTcpServer another;
        another.init(PORT, &handler);
        EXPECT_EQ(another.run(), TCPSocket::BIND_FAILED);
    });
}

TEST_F(SingleTest, ANewClientReplacesOneThatStallsASender) {
    wire.connect(neighbours);
    run_network([&] {
        start();
        listener = 0;  // the server's
        shake_hands(0);
        int result = 0;
        start_thread("sender", 20, [&] { result = server.send_now(pattern(30'000).data(), 30'000); });
        // The second client's connection releases the blocked sender with -1. The single byte sent
        // afterwards leaves at sequence number 1, so nothing of the 30,000 bytes has slipped into
        // the new connection.
        ++peer_port;
        shake_hands();
        EXPECT_EQ(result, -1);
        EXPECT_EQ(events, "<><");
        EXPECT_EQ(server.send_now("x", 1), 0);
        EXPECT_EQ(heard(), "PA 1+1 1");
    });
}

// ---- TcpMultiServer

struct EchoHandler : TcpClientHandler {
    TcpMultiServer server;
    unsigned idle = 0;
    void onConnected(u32 client, const sockaddr_in* peer) override {
        EXPECT_EQ(peer->address, HOST_ADDRESS);
        events += "<" + std::to_string(client);
    }
    void onDisconnected(u32 client) override { events += ">" + std::to_string(client); }
    // A leading 's' holds up the server's thread for a second and is then echoed like other data,
    // which lets a test gather several changes for one pass. A leading 'q' closes the client
    // instead of answering.
    void onData(u32 client, u32 length, const u8* data) override {
        if (data[0] == 's') sleep_s(1);
        data[0] == 'q' ? server.disconnect(client) : void(server.send(client, data, length));
    }
    void onIdle(u32) override { ++idle; }
};

TEST_F(ServerTest, TheMultiServerKeepsItsClientsApart) {
    run_network([&] {
        auto& echo = *new EchoHandler;
        TCPSocket* const clients = new TCPSocket[2];
        // The list has one place more than there are clients, for the listening socket.
        TCPSocket* list[3];
        TcpClientHandler* const handlers[] = {&echo, &echo};
        u8 buffer[16];
        const TcpMultiServer::Config config = {2, clients, list, handlers, sizeof buffer, buffer};
        echo.server.init(&config, PORT);
        serve([&] { echo.server.run(); });
        // One idle second has passed, and both slots share this handler, so the count is 2.
        sleep_ms(1100);
        EXPECT_EQ(echo.idle, 2u);

        HostStream a, b, c;
        call(a);
        EXPECT_EVENTS("<0");
        call(b);
        EXPECT_EVENTS("<1");
        // Both slots are taken, so this client stays in the listener's queue with its data unread.
        // It must cause neither an event nor an answer until a slot is free.
        call(c);
        c.send("waiting");
        a.send(Bytes(100, 'a'));
        b.send("b");
        EXPECT_EQ(a.receive(100) + b.receive(1), Bytes(100, 'a') + "b");
        sleep_s(2);
        EXPECT_EQ(events + c.receive_some(), "");
        EXPECT_EQ(echo.server.free_slots(), 0u);

        // While the handler sleeps, the first client closes, so the next pass finds its end and
        // the waiting client together. Slot 0 has to be released before it is given away again,
        // hence ">0<0".
        b.send("s");
        sleep_ms(100);
        a.close();  // between two passes
        EXPECT_EVENTS(">0<0");
        EXPECT_EQ(b.receive(1) + c.receive(7), "swaiting");
        EXPECT_FALSE(printed("select failure"));
        b.send("q");
        EXPECT_TRUE(b.ends());
        EXPECT_EVENTS(">1");
        EXPECT_EQ(echo.server.send(1, "x", 1), -1);
        EXPECT_TRUE(printed("Error: socket send error -1"));
    });
}

// ---- ESocketBuf

class StreamTest : public ServerTest, public testing::WithParamInterface<u32> {};

TEST_P(StreamTest, ReadsPutsBackAndWrites) {
    run_network([&] {
        serve([&] {
            TCPSocket server, client;
            server.listenAt(socket_address(0, PORT));
            server.accept(&client, nullptr, nullptr);
            u8 in_buffer[8], out_buffer[8];
            ESocketBuf in, out;
            if (GetParam()) {
                EXPECT_EQ(in.setbuf(in_buffer, GetParam()), &in);
                // A second setbuf is refused with a null result, and the first buffer stays in
                // use.
                EXPECT_EQ(in.setbuf(out_buffer, 8), nullptr);
                out.setbuf(out_buffer, GetParam());
            }
            EXPECT_EQ(in.sgetc(), -1);
            in.open(&client, 'r');
            out.open(&client, 'w');
            out.sputc('[');
            for (int i = 0; i < 20; ++i) {
                // The two calls run in this order, so next is the byte after c. Putting c back
                // after that peek must work even with a buffer of one byte or none, and must not
                // lose next.
                const int c = in.sbumpc(), next = in.sgetc();
                EXPECT_EQ(in.sputbackc(u8(c)), c);
                EXPECT_EQ(in.sbumpc(), c);
                EXPECT_EQ(in.sgetc(), next);
                out.sputc(u8(c));
            }
            // A byte that was never read can be put back too, and it comes out ahead of the
            // remaining input.
            in.sputbackc('|');
            char rest[64];
            out.write(rest, u32(in.read(rest, 3)));
            out.xsputn(rest, in.xsgetn(rest, 10));
            out.sputc(']');
            // Without this the closing bracket could stay in the buffer, and the client, which
            // waits for it before closing, would never let the reading loop below end.
            EXPECT_EQ(out.sync(), 0);
            while (in.sgetc() != -1) events += char(in.sbumpc());
            EXPECT_FALSE(in.is_open() || in.showmanyc());
            out.sputc('x');
            client.close();
            // With a buffer the 'x' is still unsent when the socket is closed, so the final flush
            // fails. Without one it has already gone out, and there is nothing left to fail.
            EXPECT_EQ(out.close(), GetParam() ? -1 : 0);
            events += ".";
        });
        HostStream client;
        call(client);
        // The literal is split because the letters after \xFF would otherwise be read as more
        // hexadecimal digits. The byte 0xFF must arrive as 255 and not be mistaken for the end,
        // -1.
        const Bytes text =
            "\xFF"
            "bcdefghijklmnopqrstuvwxyz0123456789";
        client.send(text);
        Bytes echo;
        ASSERT_TRUE(eventually([&] { return (echo += client.receive_some()).ends_with("]"); }));
        client.close();
        const Bytes whole = "[" + text.substr(0, 20) + "|" + text.substr(20) + ".";
        echo.pop_back();
        // The two reads may return less than asked, so the echo and the events are joined before
        // comparing. With full reads the echo holds 34 bytes and the events the last four
        // characters and the dot, 39 in all.
        EXPECT_EQ(echo + next_events(whole.size() - echo.size()), whole);
    });
}
INSTANTIATE_TEST_SUITE_P(BufferSize, StreamTest, testing::Values(0, 1, 8));

}  // namespace
}  // namespace mv

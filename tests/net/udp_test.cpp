#include "net/udp.h"

#include "net/mbuf.h"
#include "tests/support/net/net_test.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using Datagrams = std::vector<Bytes>;

class UdpTest : public NetTest {
  protected:
    void arrive(const Bytes& data, u16 port = 7, u32 to = CARD_ADDRESS) {
        EXPECT_EQ(answers_to(UdpPacket{.to = to, .to_port = port, .data = data}.ip().frames(), 1), Frames{});
    }
};

TEST_F(UdpTest, WorksWithoutEffectWhileTheStackIsIdle) {
    run([] {
        CardPort port(0);
        EXPECT_TRUE(port.bound());
        for (const u32 to : {HOST_ADDRESS, LOOPBACK_ADDRESS, BROADCAST_ADDRESS})
            EXPECT_EQ(port.send("x", to), -1);
        EXPECT_EQ(udp_mrecv_nowait(&port, 0, nullptr, nullptr), nullptr);
    });
}

TEST_F(UdpTest, GivesEachPortToOneEndpoint) {
    run_network([&] {
        CardPort a(49152), b(49153, CARD_ADDRESS), c(0);
        EXPECT_EQ(c.local.port, 49154);
        EXPECT_FALSE(CardPort(49153, LOOPBACK_ADDRESS).bound());
        sockaddr_in wanted = b.local;
        EXPECT_EQ(udp_bind(&b, &wanted, 1000), 0) << "its own port, and no more than a record is read";
        wanted.family = 2;
        EXPECT_EQ(udp_bind(&b, &wanted, sizeof wanted), -1);
        arrive("for an unbound one", 49153);
        EXPECT_EQ(b.received(), Datagrams{});

        for (u32 port = 49155; port <= 65535; ++port) ASSERT_EQ(CardPort(0).local.port, port);
        EXPECT_EQ(CardPort(0).local.port, 49155);

        std::deque<CardPort> reserved;
        wanted = socket_address(0);
        while (udp_bind_reserved(&reserved.emplace_back(0), &wanted, sizeof wanted) == 0)
            ASSERT_LT(reserved.back().local.port, 1024);
        EXPECT_GT(reserved.size(), 512u);
        EXPECT_TRUE(printed("udp: no port available\r"));
    });
}

TEST_F(UdpTest, AnEndpointThatIsAttachedAgainStartsAfresh) {
    run_network([&] {
        CardPort other(8), port(7);
        arrive("unread");
        udp_attach(&port);
        ASSERT_EQ(port.next, &other);
        arrive("unbound");
        EXPECT_EQ(port.received(), Datagrams{});
        expect_all_buffers_back();
    });
}

TEST_F(UdpTest, SendsWhatFitsAFrame) {
    run_network([&] {
        CardPort port(7);
        for (const size_t size : {0, 1, 1472}) {
            EXPECT_EQ(port.send(pattern(size)), int(size));
            const Frame frame = answers_to({}).at(0);
            EXPECT_EQ(UdpPacket::in(frame), (UdpPacket{CARD_ADDRESS, 7, HOST_ADDRESS, 5000, pattern(size)}));
            EXPECT_EQ(IpPacket::in(frame)->ttl, 64);
            EXPECT_EQ(number_at(frame, 40, 2), 0u) << "no checksum";
        }
        EXPECT_EQ(port.send(pattern(1473)), -1);

        const sockaddr_in to = socket_address(HOST_ADDRESS, 9);
        for (const auto& [length, result] : {std::pair(2, 2), std::pair(1473, -1)}) {
            mbuf* const m = udp_mget();
            EXPECT_EQ(m->m_len, 1472);
            memcpy(mtod(m), "in", 2);
            m->m_len = length;
            EXPECT_EQ(udp_msend(&port, m, 0, &to), result);
        }
        EXPECT_EQ(UdpPacket::in(answers_to({}).at(0))->data, "in");
        expect_all_buffers_back();
    });
}

TEST_F(UdpTest, ReceivesWhatIsForItsAddress) {
    run_network([&] {
        CardPort port(7, CARD_ADDRESS);
        arrive("own");
        arrive("");
        arrive("subnet", 7, ipv4(10, 0, 2, 255));
        arrive("all", 7, BROADCAST_ADDRESS);
        arrive("class", 7, ipv4(10, 255, 255, 255));
        arrive("other port", 8);
        EXPECT_EQ(port.received(), (Datagrams{"own", "", "subnet", "all"}));
        EXPECT_EQ(lines(), "");
        expect_all_buffers_back();
    });
}

TEST_F(UdpTest, WakesItsReaderAndKeepsToItsBuffers) {
    run_network([&] {
        CardPort port(7);
        int result = -1;
        char buffer[40];
        sockaddr_in from;
        u32 length = 1000;
        start_thread("reader", 5,
                     [&] { result = udp_recvfrom(&port, buffer, sizeof buffer, 0, &from, &length); });
        arrive(pattern(100));
        EXPECT_EQ(result, 40);
        EXPECT_EQ(Bytes(buffer, 40), pattern(40));
        EXPECT_TRUE(from.length == 16 && !from.family && from.port == 5000 && from.address == HOST_ADDRESS);

        arrive(pattern(8192));
        mbuf* const chain = udp_mrecv(&port, 0, &from, &length);
        EXPECT_EQ(m_count(chain), 6u);
        Bytes payload(chain->m_pktlen, 0);
        m_copydata(chain, 0, chain->m_pktlen, payload.data());
        EXPECT_EQ(payload, pattern(8192));
        udp_mfree(&port, chain);

        arrive("unread");
        udp_detach(&port);
        EXPECT_EQ(udp_recvfrom(&port, buffer, sizeof buffer, 0, &from, &length), 0);
        expect_all_buffers_back();
    });
}

TEST_F(UdpTest, LimitsItsQueueByBytesAndByBuffers) {
    run_network([&] {
        CardPort port(7);
        for (int i = 0; i < 16; ++i) arrive(pattern(1000 - 28));
        arrive(pattern(384 - 28));
        arrive(pattern(383 - 28));
        sleep_ms(20);
        EXPECT_EQ(lines(), "udp_input: input queue 0.0.0.0 port 7 overflow 16000 + 384\n");
        EXPECT_EQ(port.received().size(), 17u);

        for (int i = 0; i < 300; ++i) arrive("x");
        sleep_s(2);
        EXPECT_EQ(answers_to({echo_request("x").frame()}).size(), 1u);
        EXPECT_EQ(port.received().size(), 32u);

        const IpPacket tiny_pieces = UdpPacket{.to_port = 7, .data = pattern(152)}.ip();
        for (int i = 0; i < 3; ++i)
            for (size_t at = 0; at < 160; at += 8) answers_to({tiny_pieces.piece(at, at + 8)}, 1);
        EXPECT_EQ(port.received(), Datagrams{pattern(152)});
    });
}

}  // namespace
}  // namespace mv

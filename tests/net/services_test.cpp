// BOOTP and discovery, with the test as their peer.
#include "net/net_config.h"
#include "net/services/bootp.h"
#include "net/services/discovery.h"
#include "tests/support/net/net_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

// Supplies a well-formed offer and a way to read back what the card made of it. The tests alter
// the offer or hold it back.
class BootpTest : public NetTest {
  protected:
    static constexpr u32 OFFERED = ipv4(172, 16, 5, 9);

    // Makes a reply out of the request itself, so transaction id and hardware address match: byte
    // 0 becomes 2 for a reply, and the offered address goes to offset 16.
    static UdpPacket offer(const UdpPacket& request) {
        return {HOST_ADDRESS, 67, OFFERED, 68,
                Bytes(request.data).replace(0, 1, "\2").replace(16, 4, be32(OFFERED))};
    }
    static std::pair<u32, u32> address_and_mask() {
        std::pair<u32, u32> both;
        get_address(&both.first, &both.second, DEFAULT_UNIT);
        return both;
    }
};

TEST_F(BootpTest, GivesUpAfterTwentyRequests) {
    stored.clear();
    run_network([&] {
        std::vector<UdpPacket> requests;
        std::vector<u64> times;
        neighbours.serve_udp([&](const UdpPacket& request) {
            requests.push_back(request);
            times.push_back(board::clock_now / board::TICKS_PER_MS);
        });
        EXPECT_EQ(bootp(), 0);
        ASSERT_EQ(requests.size(), 20u);
        // Each wait is half as long again as the one before, cut to whole milliseconds: 125, 187,
        // 280. After 1417 they stay at 1000.
        const u32 waits[] = {125, 187, 280, 420, 630, 945, 1417, 1000};
        for (u32 i = 0; i < 19; ++i)
            EXPECT_NEAR(double(times[i + 1] - times[i]), waits[std::min(i, 7u)], 40) << i;

        const Bytes& last = requests.back().data;
        // The transaction id is taken from the first request, so it must not change between
        // attempts. The 18 zeros are flags and four addresses; the 202 are the rest of the
        // hardware address (10), server name (64) and file name (128). With the vendor area it
        // makes 300 bytes.
        const Bytes expected = be32(0x01010600) + requests[0].data.substr(4, 4) + last.substr(8, 2) +
                               Bytes(18, 0) + CARD_MAC + Bytes(202, 0) + "\x63\x82\x53\x63\xFF" +
                               Bytes(59, 0);
        EXPECT_EQ(requests.back(), (UdpPacket{0, 68, BROADCAST_ADDRESS, 67, expected}));
        EXPECT_NEAR(number_at(last, 8, 2), double(times.back() / 1000), 1)
            << "seconds since the start's first";
        EXPECT_EQ(address_and_mask().first, 0u);
        // Port 68 can be bound again, so bootp() gave it back although it failed.
        EXPECT_TRUE(CardPort(68).bound());
    });
}

TEST_F(BootpTest, WaitsForASoundOfferOfItsOwn) {
    stored[0].flags = 1;  // although it has an address
    int requests = 0;
    neighbours.serve_udp([&](const UdpPacket& request) {
        // Starts from a good offer each time, so a reply has only the faults that its change puts
        // in.
        const auto send = [&](auto change) {
            UdpPacket reply = offer(request);
            change(reply);
            neighbours.send(reply.frame());
        };
        if (++requests == 1)
            send([](UdpPacket& p) {
                // Another transaction id. Byte 19 is the last of the offered address, and each bad
                // offer gets its own value there, so a wrongly accepted one would show.
                p.data[7] ^= 1;
                p.data[19] = 1;
            });
        if (requests == 2)
            send([](UdpPacket& p) {
                // Marks the packet as a request, not a reply.
                p.data[0] = 1;
                p.data[19] = 2;
            });
        if (requests != 3) return;
        send([](UdpPacket& p) {
            p.from_port = 69;
            p.data[19] = 3;
        });
        // Ends one byte before the offered address does.
        send([](UdpPacket& p) { p.data.resize(19); });
        send([](UdpPacket& p) {
            // A hardware length of 200 must not take the log beyond the 16 bytes of the field. The
            // names are filled without terminators, and the log has to cut them at 64 and 128.
            p.data[2] = char(200);
            p.data.replace(24, 4, be32(ipv4(172, 16, 0, 1)))
                .replace(44, 256, Bytes(64, 's') + Bytes(192, 'f'));
        });
    });
    run_before_network([&] {
        start_network();
        EXPECT_EQ(requests, 3);
        // The mask is that of class B, to which 172.16 belongs.
        EXPECT_EQ(address_and_mask(), std::pair(OFFERED, 0xFFFF0000));
        EXPECT_TRUE(printed("bootp: XID mismatch\r") && printed("bootp: wrong port 69\r"));
        EXPECT_PRED_FORMAT2(testing::IsSubstring,
                            "ciaddr=0.0.0.0 yiaddr=172.16.5.9 siaddr=0.0.0.0 giaddr=172.16.0.1\n"
                            "chaddr=2:0:0:0:0:1:0:0:0:0:0:0:0:0:0:0 sname=" +
                                Bytes(64, 's') + " file=" + Bytes(128, 'f') +
                                " vend=...\nip address 172.16.5.9 netmask 255.255.0.0 gateway 172.16.0.1\n",
                            lines());
        // The relay's address is printed as gateway but not taken into use.
        EXPECT_EQ(get_gateway(), 0u);
        neighbours.on_frame = nullptr;
        // An echo to the new address gets one answer, one to its neighbour none.
        for (const u32 to : {OFFERED, OFFERED + 1})
            EXPECT_EQ(answers_to({echo_request("x", OFFERED + 7, to).frame()}).size(), to == OFFERED);
    });
}

TEST_F(BootpTest, RunsWhenTheStartAsksForIt) {
    // The stored address is left in place, so only the option can cause the request.
    options.bootp = true;
    neighbours.serve_udp([&](const UdpPacket& request) { neighbours.send(offer(request).frame()); });
    run_network([&] { EXPECT_EQ(address_and_mask().first, OFFERED); });
}

TEST_F(NetTest, DiscoveryAnswersWithTheRequestsId) {
    run_network([&] {
        {
            // Holds the port for the length of this block, so that the first start fails and the
            // second finds it free.
            const CardPort taken(9669);
            EXPECT_EQ(discovery_start(20), -1);
        }
        ASSERT_EQ(discovery_start(20), 0);
        const auto ask = [&](const Bytes& request, u32 from = HOST_ADDRESS) {
            return answers_to({UdpPacket{.from = from, .to_port = 9669, .data = request}.frame()}, 30);
        };
        // The shortest request that has an id, and a long one. Only the first four bytes come
        // back.
        for (const Bytes& request : {be32(0x01020304), pattern(60)}) {
            const UdpPacket reply = {CARD_ADDRESS, 9669, HOST_ADDRESS, 9670, request.substr(0, 4)};
            EXPECT_EQ(UdpPacket::in(ask(request).at(0)), reply);
        }
        EXPECT_PRED_FORMAT2(
            testing::IsSubstring,
            "Recv'd req id 16909060 from 10.0.2.2:5000\nSend req id 16909060 to 10.0.2.2:9670\n", lines());
        // Three bytes are too few for an id.
        EXPECT_EQ(ask("abc"), Frames{});
        // The address is on no network the card can reach, so sending the answer fails and is
        // reported.
        EXPECT_EQ(ask("from nowhere", ipv4(9, 9, 9, 9)), Frames{});
        EXPECT_TRUE(printed("discovery_main udp error\r"));
    });
}

}  // namespace
}  // namespace mv

// Spoilt frames, and a wire that loses, doubles and swaps them.
#include "net/net_config.h"
#include "net/services/bootp.h"
#include "net/services/discovery.h"
#include "tests/support/net/net_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

class BadWireTest : public NetTest {
  protected:
    // The gateway gives addresses off the subnet a next hop, so answers to spoilt source addresses
    // can leave too.
    BadWireTest() { stored[0].gateway = HOST_ADDRESS; }

    // A few frames of one kind that the card serves.
    Frames sound_frames() {
        IpPacket packet = echo_request(pattern(random() % 100));
        switch (random() % 5) {
            case 0:
                return {arp_frame(1, HOST_ADDRESS, CARD_ADDRESS),
                        arp_frame(2, HOST_ADDRESS + 1, CARD_ADDRESS)};
            case 1:
                packet = UdpPacket{.to_port = 9669, .data = pattern(8)}.ip();
                break;
            case 2:
                packet = UdpPacket{.to_port = 7, .data = pattern(random() % 200)}.ip();
                break;
        }
        // With 16 ids for thousands of rounds, fragments of different datagrams often meet under
        // one id.
        packet.id = u16(random() % 16);
        // Gives 0 to 40 bytes of no-operation options in steps of 4; 40 is the most that an IP
        // header has room for.
        packet.options = Bytes(random() % 2 * (random() % 11) * 4, 1);
        // Above 24 bytes the pieces below leave a real tail from 16 on. They arrive out of order
        // and overlap: 0-16 covers 0-8 again and half of 8-24.
        if (random() % 2 || packet.payload.size() <= 24) return Frames(4, packet.frame());
        return {packet.piece(16, 300), packet.piece(0, 8), packet.piece(8, 24), packet.piece(0, 16)};
    }
    // Default-seeded, so each test draws the same numbers in every run and a failure can be
    // repeated; a draw added or moved changes the frames after it.
    std::mt19937 random;
};

TEST_F(BadWireTest, MutatedFramesDoNoHarm) {
    run_network([&] {
        discovery_start(20);
        CardPort port(7);
        size_t delivered = 0;
        send_mutations([&] { return sound_frames(); }, 8000, 14,
                       [&] { delivered += port.received().size(); });
        EXPECT_GT(delivered, 200u) << "the mutations should get past the first checks";
        sleep_s(1);
        port.received();
        expect_unharmed();
    });
}

TEST_F(BadWireTest, MutatedBootpRepliesDoNoHarm) {
    run_network([&] {
        neighbours.serve_udp([&](const UdpPacket& request) {
            const UdpPacket reply = {HOST_ADDRESS, 67, CARD_ADDRESS, 68,
                                     Bytes(request.data).replace(0, 1, "\2")};
            // Four damaged copies go out for each request, so a reply that is refused can be
            // followed by one that gets further.
            for (int i = 0; i < 4; ++i) neighbours.send(mutated(reply.frame(), random, 42));
        });
        for (int round = 0; round < 200; ++round, clear_console()) bootp();
        // A damaged reply may have been accepted, so the address is set again before the closing
        // check.
        set_address(CARD_ADDRESS, SUBNET_MASK, DEFAULT_UNIT);
        sleep_ms(10);
        expect_unharmed();
    });
}

TEST_F(BadWireTest, HasTheFaultsThatItCounts) {
    run_network([&] {
        CardPort port(7);
        wire.faults = {.lose = 0.02, .twice = 0.02, .swap = 0.02};
        std::vector<Bytes> arrived;
        for (u32 i = 0; i < 500; ++i) {
            // The datagrams carry rising big-endian numbers, whose byte order is also their
            // numeric order. The last one waits longer, for stragglers.
            answers_to({UdpPacket{.to_port = 7, .data = be32(i)}.frame()}, i == 499 ? 10 : 1);
            for (const Bytes& data : port.received()) arrived.push_back(data);
        }
        unsigned late = 0;
        // Arrivals 3, 5, 4, 6 count one step back; a doubled frame gives two equal neighbours and
        // counts none.
        for (size_t i = 1; i < arrived.size(); ++i) late += arrived[i] < arrived[i - 1];
        EXPECT_TRUE(wire.lost && wire.doubled && late && late <= wire.swapped);
        EXPECT_EQ(arrived.size(), 500 - wire.lost + wire.doubled);
    });
}

}  // namespace
}  // namespace mv

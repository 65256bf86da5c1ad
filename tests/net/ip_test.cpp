/*
 * Drives the card's IP layer from outside: frames go in over the wire, and the tests compare what
 * comes back, what a CardPort receives and what the console says. The first tests cover the checks
 * on incoming headers, the addresses the card answers to and delivery to itself. The next ones cut
 * datagrams into pieces to test how they are joined, timed out and limited. The last ones store or
 * add routes and read the chosen neighbour from the frame that leaves. Stored routes must be
 * written before start_network(), which reads them. Many tests end by checking that the buffers
 * came back.
 */
#include "net/ip/ip.h"

#include <algorithm>

#include "fs/settings/nvcfg.h"
#include "net/ifmgr.h"
#include "net/ip/route.h"
#include "net/net_config.h"
#include "tests/support/net/net_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using Datagrams = std::vector<Bytes>;

class IpTest : public NetTest {
  protected:
    // A UDP datagram for port 7. Its IP payload is 8 bytes longer than size, and the offsets given
    // to piece() count from the UDP header.
    static IpPacket datagram(size_t size, u16 id = 1) {
        IpPacket packet = UdpPacket{.to_port = 7, .data = pattern(size)}.ip();
        packet.id = id;
        return packet;
    }
    // The neighbour that a datagram is sent to; 0 when there is no way.
    u32 next_hop(u32 address) {
        if (CardPort(7).send("x", address) < 0) return 0;
        return number_at(answers_to({}).at(0), 2, 4);
    }
};

TEST_F(IpTest, DropsWhatIsNotSound) {
    run_network([&] {
        const Frame echo = echo_request("data").frame();
        // Changes bytes of the IP packet and makes the checksums right again, so that the frame
        // fails for the changed field. The cases that call replace() directly are those that want
        // a wrong checksum.
        const auto changed = [&](size_t offset, const Bytes& bytes) {
            return with_checksums(Frame(echo).replace(14 + offset, bytes.size(), bytes));
        };
        // The lengths sit right at the limits: 19 of 20 header bytes; a header of 24 bytes with 20
        // there, and one of 16; a total of 47 where the smallest Ethernet frame carries 46; a
        // total of 19; and 27, which leaves 7 of the 8 bytes of an ICMP header.
        const std::pair<Frame, const char*> cases[] = {
            {echo.substr(0, 14 + 19), "ip_input: too short to be an ip packet\n"},
            {changed(0, "\x46").substr(0, 14 + 20), "ip_input: too short, headers incomplete\n"},
            {changed(0, "\x44"), "ip_input: too short, headers incomplete\n"},
            {Frame(echo).replace(14 + 4, 2, be16(1)), "ip_input: checksum failed: fffe\n"},
            {changed(2, be16(47)), ""},
            {changed(2, be16(19)), ""},
            {changed(9, "\x2F"), ""},
            {changed(2, be16(27)), "icmp_input: too short\n"},
            {Frame(echo).replace(14 + 28, 1, "D"), "icmp_input: checksum error\n"},
            {changed(20, "\x0D"), ""},  // asks for the time
            {IpPacket{.payload = be32(7) + "\1\2\3"}.frame(), ""},
            {IpPacket{.protocol = PROTOCOL_UDP}.frame(), ""},
            {echo_request("", ipv4(10, 0, 2, 255)).frame(), ""},  // the answers would go to everybody
            {echo_request("", BROADCAST_ADDRESS).frame(), ""},
            {echo_request("", ipv4(224, 0, 0, 1)).frame(), ""},
        };
        CardPort port(7);
        for (const auto& [frame, message] : cases) {
            EXPECT_EQ(answers_to({frame}, 10), Frames{});
            // Every text ends with an empty message, so for those cases the second half demands a
            // console with at most one character.
            EXPECT_TRUE(lines().ends_with(message) && (*message || lines().size() < 2)) << message << lines();
            clear_console();
        }
        EXPECT_EQ(port.received(), Datagrams{});
        expect_all_buffers_back();
    });
}

TEST_F(IpTest, AnswersEchoesToItsAddressesFromItsOwn) {
    run_network([&] {
        // Besides its own address the card takes the broadcast addresses of the subnet and of the
        // whole class A network, with the host part all ones or all zeros.
        const std::pair<u32, bool> destinations[] = {{CARD_ADDRESS, true},
                                                     {ipv4(10, 0, 2, 255), true},
                                                     {ipv4(10, 0, 2, 0), true},
                                                     {ipv4(10, 0, 0, 0), true},
                                                     {ipv4(10, 255, 255, 255), true},
                                                     {BROADCAST_ADDRESS, true},
                                                     {0, true},
                                                     {CARD_ADDRESS + 1, false},
                                                     {ipv4(10, 0, 3, 255), false},
                                                     {ipv4(224, 0, 0, 1), false}};
        u16 id = 0;
        for (const auto& [to, answered] : destinations) {
            IpPacket request = echo_request("odd", HOST_ADDRESS, to);
            request.ttl = 9;
            request.service = 0x10;
            request.fragment = 0x4000;
            request.options = Bytes(4 * (id % 3), 1);
            // The reply comes from the card's own address even when the request went to a
            // broadcast. It keeps the request's ttl, service and fragment bits but drops its
            // options.
            const IpPacket reply = {CARD_ADDRESS, HOST_ADDRESS,          1, 0x10, 9, id, 0x4000,
                                    "",           icmp_message(0, "odd")};
            const Frame expected = reply.frame().replace(0, 12, mac_of(HOST_ADDRESS) + CARD_MAC);
            // The bool serves as a count: one expected frame, or none.
            EXPECT_EQ(answers_to({request.frame()}), Frames(answered, expected)) << hex(to);
            // The card numbers the datagrams it sends, so the expected id rises only after an
            // answer.
            id += answered;
        }
        // Without an address of its own the card accepts datagrams for any address.
        set_address(0, SUBNET_MASK, 0);
        CardPort port(7);
        answers_to({UdpPacket{.to = ipv4(9, 9, 9, 9), .to_port = 7, .data = "no filter"}.frame()});
        EXPECT_EQ(port.received(), Datagrams{"no filter"});
    });
}

TEST_F(IpTest, DeliversToItselfWithoutTheWire) {
    run_network([&] {
        CardPort server(7), client(0);
        for (const u32 self : {LOOPBACK_ADDRESS, CARD_ADDRESS}) {
            EXPECT_EQ(client.send("there", self, 7), 5);
            EXPECT_EQ(server.received(), Datagrams{"there"});
            // The client took port 0 and so has no number known beforehand; the server answers to
            // the address and port it saw as the sender.
            server.send("and back", server.sender.address, server.sender.port);
            EXPECT_EQ(client.received(), Datagrams{"and back"});
            EXPECT_EQ(client.sender.address, self);
        }
        // Another loopback address is accepted for sending but reaches neither the server nor, as
        // checked below, the wire.
        EXPECT_EQ(client.send("not for it", ipv4(127, 0, 0, 5), 7), 10);
        EXPECT_EQ(server.received(), Datagrams{});
        EXPECT_EQ(client.send("by which port?", ipv4(239, 1, 1, 1)), -1);
        EXPECT_EQ(answers_to({}), Frames{});
        expect_all_buffers_back();
    });
}

// ---- Fragments

TEST_F(IpTest, JoinsFragmentsInAnyOrderAndWithAnyOverlap) {
    run_network([&] {
        CardPort port(7);
        std::mt19937 random;
        for (u16 round = 0; round < 300; ++round) {
            const size_t size = 20 + random() % 3000;
            IpPacket whole = datagram(size, round);
            // One flag for each block of 8 bytes, the unit of fragment offsets, rounded up: 20
            // bytes of data and the UDP header make 28, so 4 blocks with the last half full.
            std::vector<bool> covered((size + 8 + 7) / 8);
            while (std::ranges::count(covered, false)) {
                // Nothing may be delivered while a block is still missing.
                ASSERT_EQ(port.received(), Datagrams{}) << round;
                const size_t gap = size_t(std::ranges::find(covered, false) - covered.begin());
                // Two times in three the piece starts anywhere, which gives overlaps and repeats;
                // otherwise it starts at the first gap, which makes sure that the loop ends.
                const size_t begin = random() % 3 ? random() % covered.size() : gap;
                // A piece has 1 to 180 blocks, at most 1440 bytes, so it fits a frame together
                // with its header. One that starts at 0 stops a block early, or it could be the
                // whole datagram and no fragment.
                const size_t end = std::min({begin + 1 + random() % 180, covered.size() - !begin});
                std::fill(covered.begin() + begin, covered.begin() + end, true);
                whole.options = Bytes(4 * (random() % 3), 1);
                answers_to({whole.piece(begin * 8, end * 8)}, 1);
            }
            ASSERT_EQ(port.received(), Datagrams{pattern(size)}) << round;
        }
        expect_all_buffers_back();
    });
}

TEST_F(IpTest, KeepsDatagramsApartAndGivesUpAfterTenSeconds) {
    run_network([&] {
        CardPort port(7);
        const IpPacket late = datagram(2000);
        // Each of the four differs from the first datagram in one part of what identifies it: id,
        // source, destination or protocol. Their second halves must not complete its first half.
        std::vector<IpPacket> others(4, late);
        others[0].id++;
        others[1].from++;
        others[2].to = BROADCAST_ADDRESS;
        others[3].protocol = 6;
        answers_to({late.frames()[0]});
        for (const IpPacket& other : others) answers_to({other.frames()[1]});
        EXPECT_EQ(port.received(), Datagrams{});
        // 9.4 seconds is still within the limit, so the missing half completes the datagram. The
        // 600 ms that follow take the other halves past ten seconds, and their buffers must be
        // free by then.
        answers_to({}, 9400);
        answers_to({late.frames()[1]});
        EXPECT_EQ(port.received(), Datagrams{pattern(2000)});
        sleep_ms(600);
        expect_all_buffers_back();
    });
}

TEST_F(IpTest, RefusesChainsThatNobodyCanTake) {
    run_network([&] {
        CardPort port(7);
        // The fragments are joined, but an echo request in more than one buffer gets neither an
        // answer nor a message.
        EXPECT_EQ(answers_to(echo_request(pattern(3000)).frames()), Frames{});
        EXPECT_EQ(lines(), "");
        // 65507 bytes of data with 8 of UDP and 20 of IP header make 65535, the longest datagram
        // there can be.
        answers_to(datagram(65507).frames(), 20);
        EXPECT_TRUE(printed("overflow 0 + 65535\r")) << "the longest one is put together";
        expect_all_buffers_back();

        clear_console();
        IpPacket with_options = datagram(65507, 2);
        // Four bytes of options push the same data past 65535, as one more byte of data does in
        // the next case.
        with_options.options = Bytes(4, 1);
        for (const IpPacket& too_long : {with_options, datagram(65508, 3), datagram(66000, 4)})
            answers_to(too_long.frames(), 20);
        EXPECT_FALSE(printed("udp_input"));
        expect_unharmed();
    });
}

TEST_F(IpTest, FloodsOfFragmentsLeaveRoomForOthers) {
    run_network([&] {
        CardPort port(7);
        const IpPacket large = datagram(10'000);
        for (const bool one_datagram : {true, false}) {
            for (u16 i = 0; i < 300; ++i) {
                // First 8-byte pieces of one datagram with gaps of 8 between them, so that none
                // join; then the first pieces of 300 different datagrams.
                answers_to({one_datagram ? large.piece(16 * i, 16 * i + 8) : datagram(100, i).piece(0, 8)},
                           1);
                // Of 256 buffers the receive ring holds 64, so at most 52 may be tied up in
                // unfinished datagrams.
                ASSERT_GE(mbuf_free_count(), 140u);
            }
            // A whole datagram must still get through while the unfinished pieces lie there.
            answers_to(datagram(8000, 999).frames());
            EXPECT_EQ(port.received(), Datagrams{pattern(8000)});
        }
        expect_unharmed();
    });
}

// ---- Routes

constexpr u32 ROUTER = ipv4(10, 0, 2, 3), OTHER_ROUTER = ipv4(10, 0, 2, 4);

TEST_F(IpTest, TakesTheFirstStoredRouteThatMatches) {
    stored[0].gateway = HOST_ADDRESS;
    run_before_network([&] {
        // Entry 4 is empty and passed over in silence. The gateway of entry 5 is on no interface's
        // network. Entry 29 has no mask and gets that of its address class, 255.255.0.0.
        const std::pair<u32, nvcfg_route_t> routes[] = {
            {2, {ipv4(11, 0, 0, 0), 0xFF000000, ROUTER}},
            {3, {ipv4(11, 1, 0, 0), 0xFFFF0000, OTHER_ROUTER}},
            {4, {}},
            {5, {ipv4(12, 0, 0, 0), 0, ipv4(9, 9, 9, 9)}},
            {29, {ipv4(172, 16, 0, 0), 0, OTHER_ROUTER}},
        };
        for (const auto& [entry, route] : routes) commit_route_settings(&route, entry);
        // Record 6306 is that of entry 6; 5 bytes are too few for a route.
        nv_store(6306, "short", 5, 0, 0);
        start_network();
        EXPECT_PRED_FORMAT2(testing::IsSubstring,
                            "Retrieved route(#3): dst(11.1.0.0),mask(255.255.0.0),gw(10.0.2.4)\n"
                            " Route add: can not find matching interface\n"
                            "Error: can not add route entry #5\n   dst(12.0.0.0),mask(0.0.0.0),gw(9.9.9.9)\n"
                            "Error: failed to restore route entry #6(nv returns wrong length 5)\n",
                            lines());
        // Entry 3 fits more closely, but entry 2 comes first and wins.
        EXPECT_EQ(next_hop(ipv4(11, 1, 2, 3)), ROUTER);
        EXPECT_EQ(next_hop(ipv4(172, 16, 9, 9)), OTHER_ROUTER);
        // Outside 172.16, so it goes to the default gateway.
        EXPECT_EQ(next_hop(ipv4(172, 17, 0, 1)), HOST_ADDRESS);
        EXPECT_EQ(next_hop(ipv4(10, 0, 2, 77)), ipv4(10, 0, 2, 77));
        set_gateway(ROUTER);
        EXPECT_EQ(next_hop(ipv4(172, 17, 0, 1)), ROUTER);

        clear_console();
        Routemgr::instance().Print();
        EXPECT_EQ(lines().substr(lines().find("default:")),
                  "default:0.0.0.0\t0.0.0.0\t10.0.2.3\t0\t\n"
                  "rt[0]:11.0.0.0\t255.0.0.0\t10.0.2.3\t0\t\n"
                  "rt[1]:11.1.0.0\t255.255.0.0\t10.0.2.4\t0\t\n"
                  "rt[2]:172.16.0.0\t255.255.0.0\t10.0.2.4\t0\t\n"
                  "Total routes: 4\n");
    });
}

TEST_F(IpTest, FollowsChangesOfTheRoutes) {
    run_network([&] {
        constexpr u32 NETWORK = ipv4(11, 0, 0, 0), FAR = ipv4(11, 0, 0, 1), ANY = Routemgr::FIRST_FREE_SLOT;
        Routemgr& routes = Routemgr::instance();
        EXPECT_EQ(next_hop(FAR), 0u);
        // Refused in turn: no gateway, no destination, and slot 30, one past the last of the
        // table.
        EXPECT_EQ(routes.Add(0u, NETWORK, 0, ANY), ROUTE_REFUSED);
        EXPECT_EQ(routes.Add(ROUTER, 0, 0xFF000000, ANY), ROUTE_REFUSED);
        EXPECT_EQ(routes.Add(ROUTER, NETWORK, 0, 30), ROUTE_REFUSED);
        // A route to an interface has no router, so the destination itself is the next hop.
        EXPECT_EQ(routes.Add(Ifmgr::instance().Get_ifnet(0), NETWORK, 0), ROUTE_OK);
        EXPECT_EQ(next_hop(FAR), FAR);

        route cache = {};
        EXPECT_EQ(routes.Lookup(&cache), ROUTE_REFUSED);
        cache.ro_dst = socket_address(ipv4(239, 1, 1, 1));
        EXPECT_EQ(routes.Lookup(&cache), ROUTE_MULTICAST);
        cache.ro_dst = socket_address(FAR);
        ASSERT_EQ(routes.Lookup(&cache), ROUTE_OK);
        // The cache still points to the slot that is emptied here; Lookup() must notice this and
        // not use the old route.
        routes.Delete(0u);
        EXPECT_EQ(routes.Lookup(&cache), ROUTE_NOT_FOUND) << "the cache's slot is empty";

        // Equal routes are not merged, so thirty of them fill the table.
        for (u32 slot = 0; slot < 30; ++slot) EXPECT_EQ(routes.Add(ROUTER, NETWORK, 0, ANY), ROUTE_OK);
        EXPECT_EQ(routes.Add(ROUTER, NETWORK, 0, ANY), ROUTE_TABLE_FULL);
        EXPECT_EQ(routes.Change_gateway(ROUTER, ROUTER), ROUTE_REFUSED);
        EXPECT_EQ(routes.Change_gateway(OTHER_ROUTER, ROUTER), ROUTE_NOT_FOUND);
        EXPECT_EQ(routes.Change_gateway(ROUTER, OTHER_ROUTER), ROUTE_OK);
        EXPECT_EQ(next_hop(FAR), OTHER_ROUTER);
        // A new gateway of 0 removes the routes. As any route left over would still lead to FAR,
        // finding no way shows that both changes reached all thirty.
        EXPECT_EQ(routes.Change_gateway(OTHER_ROUTER, 0), ROUTE_OK);
        EXPECT_EQ(next_hop(FAR), 0u);
        expect_all_buffers_back();
    });
}

}  // namespace
}  // namespace mv

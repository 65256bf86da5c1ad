#include "net/ether/arp.h"

#include "net/ifmgr.h"
#include "net/netutil.h"
#include "tests/support/net/net_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

class ArpTest : public NetTest {
  protected:
    ArpTest() { neighbours.answer_arp = false; }

    static Frame from_card(u16 operation, u32 target) {
        const bool request = operation == 1;
        return ethernet_frame(request ? EVERY_MAC : mac_of(target), CARD_MAC, 0x0806,
                              be32(0x00010800) + "\6\4" + be16(operation) + CARD_MAC + be32(CARD_ADDRESS) +
                                  (request ? Bytes(6, 0) : mac_of(target)) + be32(target));
    }
    // The MAC that a datagram goes to at once, or "asks".
    Bytes way_to(u32 address) {
        CardPort(7).send("x", address);
        const Frames heard = answers_to({});
        return heard.size() != 1                   ? "silent"
               : heard[0] == from_card(1, address) ? "asks"
                                                   : heard[0].substr(0, 6);
    }
};

TEST_F(ArpTest, TheLastDatagramWaitsForAnyWordFromTheNeighbour) {
    run_network([&] {
        const struct {
            u16 operation;
            u32 target;
            bool answered;
        } words[] = {{2, CARD_ADDRESS, false}, {1, CARD_ADDRESS, true}, {1, CARD_ADDRESS + 1, false}};
        CardPort port(7);
        u32 host = ipv4(10, 0, 2, 100);
        for (const auto& word : words) {
            port.send("first", ++host);
            port.send("second", host);
            EXPECT_EQ(answers_to({}), Frames{from_card(1, host)});
            const Frames heard = answers_to({arp_frame(word.operation, host, word.target)});
            ASSERT_EQ(heard.size(), 1u + word.answered);
            EXPECT_EQ(heard[0] == from_card(2, host), word.answered);
            EXPECT_TRUE(heard.back().starts_with(mac_of(host) + CARD_MAC));
            EXPECT_EQ(UdpPacket::in(heard.back())->data, "second");
        }
        expect_all_buffers_back();
    });
}

TEST_F(ArpTest, EntriesComeAndGo) {
    run_network([&] {
        EXPECT_EQ(answers_to({arp_frame(1, HOST_ADDRESS, CARD_ADDRESS + 1)}), Frames{});
        EXPECT_EQ(way_to(HOST_ADDRESS), "asks") << "a request for another host makes no entry";
        sleep_s(1);
        expect_all_buffers_back();
        EXPECT_EQ(answers_to({arp_frame(2, HOST_ADDRESS, CARD_ADDRESS)}), Frames{})
            << "too late for the datagram";
        EXPECT_EQ(way_to(HOST_ADDRESS), mac_of(HOST_ADDRESS));
        answers_to({arp_frame(1, HOST_ADDRESS, CARD_ADDRESS + 1).replace(22, 6, "\2moved")});
        for (int tick = 0; tick < 1797; ++tick) arp_timer();
        sleep_ms(500);
        EXPECT_EQ(way_to(HOST_ADDRESS), "\2moved");
        sleep_s(1);
        EXPECT_EQ(way_to(HOST_ADDRESS), "asks");
        EXPECT_EQ(arp_delete(HOST_ADDRESS), 1);
        expect_all_buffers_back();

        for (const u32 all : {BROADCAST_ADDRESS, ipv4(10, 0, 2, 255), ipv4(10, 0, 2, 0)})
            EXPECT_EQ(way_to(all), EVERY_MAC);
    });
}

TEST_F(ArpTest, AFullTableForgetsTheOldest) {
    stored[0].mask = 0xFFFF0000;
    run_network([&] {
        const u32 first = ipv4(10, 0, 8, 1);
        for (u32 i = 0; i < 256; ++i) answers_to({arp_frame(1, first + i, CARD_ADDRESS)});
        sleep_s(1);
        for (u32 i = 0; i <= 256; ++i)
            if (i != 5) answers_to({arp_frame(1, first + i, CARD_ADDRESS)});
        for (const u32 kept : {first, first + 255, first + 256}) EXPECT_EQ(way_to(kept), mac_of(kept));
        EXPECT_EQ(way_to(first + 5), "asks");
    });
}

TEST_F(ArpTest, AnswersToSilentNeighboursLeaveBuffersForOthers) {
    run_network([&] {
        answers_to({arp_frame(1, HOST_ADDRESS, CARD_ADDRESS)});
        const u32 free_before = mbuf_free_count();
        for (u32 host = 20; host < 250; ++host)
            answers_to({echo_request("x", ipv4(10, 0, 2, host)).frame()}, 1);
        EXPECT_EQ(way_to(HOST_ADDRESS), mac_of(HOST_ADDRESS));
        EXPECT_LE(free_before - mbuf_free_count(), 32u);
        EXPECT_EQ(way_to(ipv4(10, 0, 2, 250)), "asks") << "a new neighbour is still looked for";
        expect_unharmed();
    });
}

TEST_F(ArpTest, DropsWhatIsNotForEthernetAndIp) {
    run_network([&] {
        const Frame sound = arp_frame(1, HOST_ADDRESS, CARD_ADDRESS);
        const std::pair<Frame, const char*> cases[] = {
            {sound.substr(0, 21), ""},
            {sound.substr(0, 41), ""},
            {Frame(sound).replace(18, 1, "\x80"), ""},
            {Frame(sound).replace(18, 1, "\x08"), "hardware type/length is wrong 1/8\n"},
            {Frame(sound).replace(15, 1, "\x06"), "hardware type/length is wrong 6/6\n"},
            {Frame(sound).replace(17, 1, "\x01"), "protocol type/length is wrong\n"},
            {Frame(sound).replace(19, 1, "\x02"), "protocol type/length is wrong\n"},
        };
        for (const auto& [frame, message] : cases) {
            EXPECT_EQ(answers_to({frame}, 10), Frames{});
            EXPECT_TRUE(lines().ends_with(message) && (*message || lines().size() < 2)) << lines();
            clear_console();
        }

        mbuf* const m = m_get_packet(20);
        m->mh_if = Ifmgr::instance().Get_ifnet(0);
        const sockaddr_in foreign = {16, 2, 0, HOST_ADDRESS, {}};
        EXPECT_EQ(ether_output(m, &foreign), NET_FAMILY_NOT_SUPPORTED);
        expect_all_buffers_back();
    });
}

}  // namespace
}  // namespace mv

// The stack's start, the Ethernet driver and its queues, on the card's controllers.
#include "net/etsec/etsec.h"

#include "board/chips/ethernet/etsec.h"
#include "net/ifmgr.h"
#include "net/net_config.h"
#include "net/net_lock.h"
#include "net/netproc.h"
#include "tests/support/net/net_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

class EtsecTest : public NetTest {
  protected:
    // Each request carries its index as four bytes of data, so a reply shows which request it
    // belongs to.
    static Frames echoes(size_t count) {
        Frames frames;
        for (u32 i = 0; i < count; ++i) frames.push_back(echo_request(be32(i)).frame());
        return frames;
    }
    bool answers() { return answers_to(echoes(1)).size() == 1; }
    // Without a link the driver must hold no buffers, its receive ring included, so nothing else
    // may keep one when this is called. The console is cleared between the two halves, which
    // leaves only the messages of the new link to look at.
    void replug() {
        wire.plug(false);
        sleep_ms(600);
        EXPECT_EQ(mbuf_free_count(), MBUF_COUNT);
        clear_console();
        wire.plug(true);
        sleep_ms(600);
    }
};

TEST_F(EtsecTest, StartsWithWhatIsStoredAndAnnouncesIt) {
    environment = {
        {"MAC", "02:00:00:00:00:01"}, {"MAC1", "02:00:00:00:00:02"}, {"MAC2", "02:00:00:00:00:03"}};
    // The stored broadcast address ends in 127 instead of the subnet's usual 255, so finding it
    // again below shows that it was read and not worked out.
    stored[0] = {{}, CARD_ADDRESS, SUBNET_MASK, HOST_ADDRESS, ipv4(10, 0, 2, 127), 0};
    neighbours.answer_arp = false;
    run_before_network([&] {
        start_network();
        for (const char* line :
             {"net_init\nnetworking starting\netsec: init MAC0 02:00:00:00:00:01\n",
              "etsec1: advertise 1000base-T FD 1000base-T HD 100base-TX FD 100base-TX HD\n",
              " route-add: set default gateway(10.0.2.2), interface[0]\n Retrieving route table",
              "networking started\netsec0: status 796d: link detected\n"
              "etsec0: link partner ability 01e1 100base-TX FD 100base-TX HD 10base-T FD 10base-T HD\n"
              "etsec0: 1000base-T status 0c00 1000base-T FD 1000base-T HD\netsec0: speed=1000 duplex=1\n@0x"})
            EXPECT_PRED_FORMAT2(testing::IsSubstring, line, lines());
        EXPECT_FALSE(printed("BOOTP"));
        EXPECT_EQ(net_if_count(), 2u);
        EXPECT_EQ(get_broadcast(0), ipv4(10, 0, 2, 127));
        EXPECT_EQ(get_broadcast(1), BROADCAST_ADDRESS);
        // Two interfaces exist, but just 64 buffers are gone: port 1 has no link and so no filled
        // ring.
        EXPECT_EQ(mbuf_free_count(), MBUF_COUNT - 64) << "one ring";

        // An ARP packet whose sender and target address are both the card's own: Ethernet (1),
        // IPv4 (0x0800), address lengths 6 and 4. It goes out first as a request with an empty
        // target MAC, then as a reply.
        const auto announcement = [](u16 operation, const Bytes& target_mac, u32 address) {
            return ethernet_frame(EVERY_MAC, CARD_MAC, 0x0806,
                                  be32(0x00010800) + "\6\4" + be16(operation) + CARD_MAC + be32(address) +
                                      target_mac + be32(address));
        };
        for (const u32 address : {CARD_ADDRESS, CARD_ADDRESS + 1}) {
            // The first round looks at what the start itself announced, so the address is set only
            // for the second; setting it earlier would announce it twice.
            if (address != CARD_ADDRESS) set_address(address, SUBNET_MASK, DEFAULT_UNIT);
            EXPECT_EQ(answers_to({}),
                      (Frames{announcement(1, Bytes(6, 0), address), announcement(2, CARD_MAC, address)}));
        }
    });
}

TEST_F(EtsecTest, BeginsAtTheFirstUnit) {
    // Unit 3 gets the MAC ending in 01 because the test's frames are addressed to that one; with
    // another, answers() would fail.
    environment = {
        {"NPORTS", "2"}, {"ENET", "3"}, {"MAC1", "02:00:00:00:00:02"}, {"MAC3", "02:00:00:00:00:01"}};
    stored = {{3, fixed_address(CARD_ADDRESS)}};
    options.first_unit = 3;
    Wire other(3, neighbours);
    run_before_network([&] {
        start_network();
        EXPECT_EQ(net_if_count(), 1u);
        EXPECT_TRUE(printed("Ifmgr::In_init no hardware for if 2\r"));
        EXPECT_TRUE(answers());
    });
}

// Four units, three of them unfit: unit 0 has no MAC, unit 1 has one of five bytes, and unit 2 has
// an unknown phy. The last is still attached and counted but not started, which makes the count
// two. The driver numbers what it attaches, so its etsec0 is unit 2 here.
TEST_F(EtsecTest, SkipsThePortsThatItCantUse) {
    environment = {{"NPORTS", "4"},
                   {"MAC1", "02:00:00:00:00"},
                   {"MAC2", "02:00:00:00:00:03"},
                   {"MAC3", "02:00:00:00:00:01"}};
    stored = {{3, fixed_address(CARD_ADDRESS)}};
    board::phy(2).id = 0x01410D00;
    board::phy(3).id = 0x002060B1;
    Neighbours nobody;
    Wire unusable(2, nobody), last(3, neighbours);
    run_before_network([&] {
        start_network();
        EXPECT_TRUE(printed("etsec: no MAC0\r"));
        EXPECT_TRUE(printed("etsec0: unrecognized phy id 001410d00, interface unusable\r"));
        EXPECT_EQ(net_if_count(), 2u);
        EXPECT_FALSE(board::etsec_running(2));
        // The order of the writes counts as well. In register 4, 0x0181 offers 100base-TX in full
        // (0x0100) and half duplex (0x0080), and no 10 Mb/s.
        const decltype(board::Phy::written) set_up = {{28, 0x8801}, {28, 0xA413}, {28, 0xB4E0},
                                                      {28, 0xB8E3}, {4, 0x0181},  {0, 0x1340}};
        EXPECT_EQ(board::phy(3).written, set_up);
        EXPECT_TRUE(answers());
        // The send reports its 24 bytes as sent although unit 0 has no interface.
        EXPECT_EQ(CardPort(7).send("there is no default port", BROADCAST_ADDRESS), 24);
    });
}

// Four rings of 64 would take all 256 buffers of the pool and leave none for replies, so the rings
// must be smaller when there are more ports. A hundred rounds on each port with no shortage show
// that they are.
TEST_F(EtsecTest, FourPortsLeaveBuffersForSending) {
    environment["NPORTS"] = "9";
    // Deques, because adding to one does not move the elements that are already there.
    std::deque<Neighbours> hosts(4);
    std::deque<Wire> wires;
    for (u32 unit = 0; unit < 4; ++unit) {
        environment["MAC" + std::to_string(unit)] = "02:00:00:00:00:01";
        // Every port has the same MAC, so the subnets 10.0.0 to 10.0.3 are what tells the ports
        // apart.
        stored[unit] = fixed_address(ipv4(10, 0, unit, 15));
        wires.emplace_back(unit, hosts[unit]);
    }
    run_before_network([&] {
        start_network();
        EXPECT_TRUE(printed("NPORTS is 9, using 4"));
        for (u32 round = 0; round < 100; ++round) {
            for (u32 unit = 0; unit < 4; ++unit)
                hosts[unit].send(echo_request("x", ipv4(10, 0, unit, 2), ipv4(10, 0, unit, 15)).frame());
            sleep_ms(1);
        }
        for (Neighbours& host : hosts) EXPECT_EQ(host.heard().size(), 100u);
        EXPECT_FALSE(printed("out of mbufs"));
        EXPECT_EQ(etsec_attach(0xE0028000, {1, 2, 3}, 10, BROADCAST_MAC, false, -1, -1), nullptr);
        EXPECT_TRUE(printed("etsec: unsupported unit @ 0xe0028000\r"));
    });
}

TEST_F(EtsecTest, SetsThePhysDelaysWhenAsked) {
    // Attaches the controllers directly, without starting the stack. The last argument picks the
    // phy, as the writes to phy 2 show; nothing answers at 7, so its id reads as all ones.
    run([] {
        etsec_attach(0xE0024000, {33, 34, 38}, 10, BROADCAST_MAC, true, -1, 2);
        EXPECT_TRUE(printed("etsec0: marvell 88e1111, register 20 updated from 0x0000 to 0x0082\r"));
        EXPECT_EQ(board::phy(2).written, (decltype(board::Phy::written){{20, 0x0082}, {0, 0x9140}}));
        EXPECT_EQ(etsec_mii_read(0, 0, 4), 0x0181);
        etsec_attach(0xE0025000, {39, 40, 44}, 10, BROADCAST_MAC, true, -1, 7);
        EXPECT_TRUE(printed("etsec1: unrecognized phy id 0ffffffff, interface unusable\r"));

        board::etsec_raise(0, 0x00040000);
        sleep_ms(1);
        etsec_mii_read(0, 0, 1);
        EXPECT_TRUE(printed(": error event 00040400\r"));
    });
}

TEST_F(EtsecTest, FollowsTheCableAndThePartner) {
    run_network([&] {
        const struct {
            u16 partner, gigabit;
            u64 tx_stop, rx_stop;
            const char* result;
        } cases[] = {
            {0x01E1, 0x0400, 1000, 1000, "speed=1000 duplex=0"},
            {0x01E1, 0x0000, 1000, 9000, "speed=100 duplex=1"},
            {0x0081, 0x0000, 9000, 1000, "speed=100 duplex=0"},
            {0x0061, 0x0000, 1000, 1000, "speed=0 duplex=0"},  // the card doesn't offer 10 Mb/s
            {0x0001, 0x0800, 1000, 1000, "speed=1000 duplex=1"},
        };
        for (const auto& c : cases) {
            board::etsec_stop_times(0, c.tx_stop, c.rx_stop);
            board::phy(0).partner = c.partner;
            board::phy(0).gigabit_partner = c.gigabit;
            // The partner's registers are set before this, since the new link is what makes the
            // driver read them. It also clears the console, so that the result printed belongs to
            // this case.
            replug();
            EXPECT_TRUE(printed(c.result)) << lines();
            EXPECT_EQ(answers(), !printed("speed=0")) << c.result;
        }
        wire.plug(false);
        sleep_ms(600);
        EXPECT_TRUE(printed("etsec0: status 7949: link loss detected\r"));
        // With the link down a send still reports its length, but the buffer must come back
        // instead of waiting for the cable.
        EXPECT_EQ(CardPort(7).send("lost"), 4);
        EXPECT_EQ(mbuf_free_count(), MBUF_COUNT);
    });
}

TEST_F(EtsecTest, SendsMoreThanItsRingHoldsWhileTheProcessorIsBusy) {
    run_network([&] {
        ASSERT_TRUE(answers());
        CardPort port(7);
        for (u32 i = 0; i < 100; ++i) port.send(be32(i));
        // More than the ring takes at once is waiting in the software queue.
        EXPECT_GT(Ifmgr::instance().Get(0)->tx_queue.count(), 0u);
        // Spins instead of sleeping, so the queue has to move on into the ring while this thread
        // keeps running.
        spin_us(5000);
        const Frames heard = neighbours.heard();
        ASSERT_EQ(heard.size(), 100u);
        for (u32 i = 0; i < 100; ++i) EXPECT_EQ(UdpPacket::in(heard[i])->data, be32(i));
        // Headers of 14, 20 and 8 bytes and 4 of data make 46; 14 zeros fill the frame up to the
        // minimum of 60.
        EXPECT_EQ(heard[0].substr(46), Bytes(14, 0)) << "the padding shows nothing of earlier packets";
        expect_all_buffers_back();
    });
}

TEST_F(EtsecTest, PausesWhileTheStackIsBusyAndLosesOnlyWhatFindsNoRoom) {
    run_network([&] {
        ASSERT_TRUE(answers());
        // Some 30 frames get past the ring before the pause and 64 more wait in it. So 40 all
        // survive, while of 120 there remain 94 and the last 26 are lost.
        for (const auto& [sent, kept] : {std::pair(40u, 40u), std::pair(120u, 30u + 64)}) {
            clear_console();
            {
                // Holding the net lock keeps the stack from handling frames. It must be released
                // before the replies are collected, or none would come.
                const net_guard busy;
                answers_to(echoes(sent), 20);
            }
            const Frames replies = answers_to({}, 100);
            ASSERT_EQ(replies.size(), kept);
            // The last reply has the number kept - 1, so it is the newest frames that are lost and
            // not those already waiting.
            EXPECT_EQ(IpPacket::in(replies.back())->payload, icmp_message(0, be32(kept - 1)));
            EXPECT_TRUE(printed(" rx pause 29\r") && printed(" rx resume 7\r"));
            EXPECT_EQ(times_printed("rx pause"), times_printed("rx resume"));
            EXPECT_EQ(printed(" restart rx ("), kept < sent);
            EXPECT_TRUE(answers());
            expect_all_buffers_back();
        }

        // What the card sends to itself is not held back by a pause.
        CardPort port(7);
        {
            const net_guard busy;
            // This thread may send while it holds the lock, because the net lock nests. The queue
            // grows to 33, past the length at which frames from the wire are paused.
            for (u32 i = 0; i < 40; ++i) port.send("x", CARD_ADDRESS, 8);
            EXPECT_EQ(Ifmgr::instance().Get(0)->rx_queue.count(), 33u);
        }
        expect_all_buffers_back();
    });
}

TEST_F(EtsecTest, APauseEndsWithTheLink) {
    run_network([&] {
        ether_softc* const port = Ifmgr::instance().Get(0);
        // A wakeup that does nothing leaves the received frames in the queue, so the port is still
        // paused when the cable is pulled.
        port->wakeup = [](void*) {};
        answers_to(echoes(40), 20);
        ASSERT_TRUE(port->rx_paused);
        wire.plug(false);
        sleep_ms(600);
        port->wakeup = nullptr;
        // The queued frames came without a real wakeup, so one is given by hand. They must be
        // handled before replug(), which expects every buffer to be free.
        netproc_wakeup();
        sleep_s(1);
        replug();
        EXPECT_TRUE(answers());
    });
}

TEST_F(EtsecTest, RecoversFromAnEmptyPool) {
    run_network([&] {
        ASSERT_TRUE(answers());
        mbuf_queue taken;
        while (mbuf* const m = m_get()) taken.push(m);
        CardPort port(7);
        EXPECT_EQ(port.send("x"), -1);
        // Each echo uses up a ring buffer that can't be replaced, and the buffer freed after the
        // reply is taken away as well. A hundred rounds are more than the 64 that the ring holds,
        // so it runs dry.
        for (u32 i = 0; i < 100; ++i) {
            answers_to(echoes(1));
            if (mbuf* const m = m_get()) taken.push(m);
        }
        EXPECT_TRUE(printed("rx out of mbufs\r"));
        // Five buffers are too few for the ring, which must not take them all: the send that
        // follows needs one.
        for (u32 i = 0; i < 5; ++i) m_freem(taken.pop());
        sleep_ms(600);
        EXPECT_EQ(port.send("the ring has left these"), 23);
        while (mbuf* const m = taken.pop()) m_freem(m);
        sleep_ms(600);
        expect_unharmed(1);
    });
}

TEST_F(EtsecTest, TakesOnlySoundFramesThatAreForIt) {
    run_network([&] {
        const Frame echo = echo_request("x").frame();
        // In turn: another MAC, a length (1500) where the type belongs, the type of IPv6, a frame
        // one byte short of its header, and one that is too long. All are dropped without a
        // message.
        const Frames others = {
            Frame(echo).replace(5, 1, "\7"),
            Frame(echo).replace(12, 2, be16(0x05DC)),
            Frame(echo).replace(12, 2, be16(0x86DD)),
            echo.substr(0, 13),
            echo + Bytes(2000, 0),  // cut short by the controller
        };
        EXPECT_EQ(answers_to(others), Frames{});
        EXPECT_EQ(lines(), "");
        expect_all_buffers_back();
    });
}

TEST_F(EtsecTest, AnIdlePortShowsThatItIsThere) {
    options.keep_alive = true;
    run_network([&] {
        const Frame sign = ethernet_frame(Bytes("\x01\x80\xC2\0\0\2", 6), CARD_MAC, 0, Bytes(64, 0));
        // The echo after ten seconds starts the idle time anew; counted from the link, the sign
        // would already come within the next 15 seconds. It comes between 15 and 16 seconds after
        // the echo and then about every 15, which makes two in the last 31.
        sleep_s(10);
        ASSERT_TRUE(answers());
        EXPECT_EQ(answers_to({}, 15'000), Frames{});
        EXPECT_EQ(answers_to({}, 1'000), Frames{sign});
        EXPECT_EQ(answers_to({}, 31'000), Frames(2, sign));
    });
}

TEST_F(EtsecTest, PrintsFrames) {
    run_network([&] {
        for (const Frame& frame : {echo_request("x").frame(), arp_frame(1, HOST_ADDRESS, CARD_ADDRESS)}) {
            mbuf* const m = m_get_packet(u32(frame.size()));
            memcpy(mtod(m), frame.data(), frame.size());
            ether_print("rx", "early", m);
            ether_print_if("rx", "late", m);
        }
        const std::string ethernet = " da=02:00:00:00:00:01 sa=52:55:0a:00:02:02 0800";
        EXPECT_TRUE(lines().starts_with("rx early" + ethernet + "\nrx late if@")) << lines();
        // The ARP frame is printed last, so an end that belongs to the echo shows that neither
        // function prints anything for ARP.
        EXPECT_TRUE(lines().ends_with(ethernet + " s=10.0.2.2 d=10.0.2.15 proto=1\n")) << lines();
    });
}

}  // namespace
}  // namespace mv

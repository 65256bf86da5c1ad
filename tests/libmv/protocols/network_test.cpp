/*
 * Drives the card's time client, its GPI servers and its monitoring data server through a
 * simulated network, mostly with input they must refuse or survive. The time client is fed
 * hand-made answers to a captured request, the GPI servers talk to real TCP clients, and the
 * monitoring server gets fragmented datagrams built by the helpers in the middle. Each test ends
 * with good input after the bad, to show that the service still works. State carries over within a
 * test, so the steps depend on their order.
 */
#include "fs/settings/nvcfg.h"
#include "libmv/protocols/gpi_servers.h"
#include "libmv/protocols/time/daylight_saving.h"
#include "libmv/protocols/time/sntp_client.h"
#include "libmv/protocols/time/sntp_time.h"
#include "libmv/protocols/wsr_data.h"
#include "libmv/protocols/wsr_server.h"
#include "sw/menus/sntp_menu.h"
#include "tests/support/net/host_stream.h"
#include "tests/support/net/net_test.h"
#include "tests/support/net/slirp_host.h"
#include "tests/support/serial_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using Protocols = NetTest;
constexpr u16 SETTING = 900, OTHER_SETTING = 901;
constexpr u32 STRANGER = ipv4(10, 0, 2, 9);

TEST_F(Protocols, ATimeServerSetsTheClockOnceForEachRequest) {
    card.time_limit = 0;
    run_network([&] {
        constexpr u32 YEAR_2005 = 1'104'537'600, YEAR_2040 = 2'208'988'800;
        const auto now = [] { return sntp_to_unix_time(sntp_timestamp()); };
        std::vector<UdpPacket> requests;
        neighbours.serve_udp([&](const UdpPacket& packet) { requests.push_back(packet); });
        EXPECT_EQ(sntp_init(20, SETTING, OTHER_SETTING), -1);

        start_serial_ports();
        // The keys are typed before the handler is called, so they are already waiting when the
        // menu asks for them.
        for (const auto& [item, keys] :
             {std::pair(0, "10.0.2.2\r"), {1, "1\r3\r0\r1\r2\r"}, {2, "0\r13\r"}}) {
            type(keys);
            sntp_menu.children[item]->handler(nullptr);
        }
        sntp_menu.save();
        sntp_set_dst_start(&DST_DEFAULT_START);
        ASSERT_EQ(sntp_init(20, SETTING, OTHER_SETTING), 0);
        clear_console();
        sntp_menu.handler(nullptr);
        EXPECT_NE(
            lines().find("Month: Mar\nWeek: Last\nDay of Week: Sunday\nHour: 2\n\nDaylight Savings End Time\n"
                         "Mode: Day of Week\nMonth: Nov\n"),
            std::string::npos)
            << lines();
        sleep_ms(10);
        ASSERT_EQ(requests.size(), 1u);

        // The protocol counts seconds from 1900 in 32 bits, which run over in 2036. The sum for
        // 2040 wraps to 123'010'304, so the client has to recognise a small number as a date after
        // the overflow.
        const Bytes time = be32(YEAR_2040 + SECONDS_UNTIL_1970) + be32(0);
        // A 48-byte answer: 0x24 is version 4 in server mode, followed by stratum 1. Bytes 24 to
        // 31 must repeat the transmit time found at byte 40 of the request, and the receive and
        // transmit times follow.
        const Bytes sound = "\x24\x01" + Bytes(22, 0) + requests[0].data.substr(40) + time + time;
        const auto answer = [&](const Bytes& data, u32 from = HOST_ADDRESS) {
            UdpPacket reply = requests[0].reply(data);
            reply.from = from;
            answers_to({reply.frame()});
        };
        // Each change spoils one property: 0x23 is client mode, 0xE4 says the server's clock is
        // not synchronised, 0x14 is version 2, stratum 0 is no usable source, and a change in byte
        // 31 breaks the match with the request. The clock must still show 2005 after these, after
        // a short answer and after one from another address.
        for (const auto& [at, byte] : {std::pair(0, 0x23), {0, 0xE4}, {0, 0x14}, {1, 0}, {31, 1}})
            answer(Bytes(sound).replace(at, 1, 1, char(byte)));
        answer(sound.substr(0, 47));
        answer(sound, STRANGER);
        EXPECT_EQ(now(), YEAR_2005);
        for (int twice = 0; twice < 2; ++twice) {
            answer(sound);
            EXPECT_EQ(now(), YEAR_2040);
        }
        sleep_s(59);
        EXPECT_EQ(requests.size(), 1u);
        sleep_s(31);
        EXPECT_EQ(requests.size(), 2u);
    });
}

TEST_F(Protocols, GpiServersPushToTheirNewestClient) {
    SlirpHost slirp;
    wire.connect(slirp);
    card.time_limit = 0;
    run_network([&] {
        gpic_notify();
        gpic_start(20);
        vgpic_start(20);
        gpic_notify();
        HostStream first, second, virtuals;
        // Connects a client and pushes again and again until something arrives, because a push
        // made before the server has accepted the client does not reach it.
        const auto call = [&](HostStream& client, u16 port, const std::function<void()>& push) {
            client.connect(slirp.forward_tcp(port));
            client.send(Bytes(25, 'x'));
            Bytes got;  // only a message shows that it has been accepted
            eventually([&] {
                push();
                sleep_ms(300);
                return !(got = client.receive_some()).empty();
            });
            return got;
        };
        EXPECT_EQ(call(first, GPI_PORT, gpic_notify).substr(0, 8), Bytes(8, 0));
        EXPECT_EQ(call(second, GPI_PORT, gpic_notify).substr(0, 8), Bytes(8, 0));
        first.receive(0x1000);
        EXPECT_TRUE(first.ends());
        const VgpiMessage message = {1, 2, 3};
        EXPECT_EQ(call(virtuals, VGPI_PORT, [&] { vgpic_send(message); }).substr(0, 512),
                  "\1\2\3" + Bytes(509, 0));

        constexpr size_t FROM_PORT = 34, TO_PORT = 36;  // in a frame
        u32 peer = 0;
        bool vanished = false;
        // Remembers the client port of the current GPI connection, then loses that connection's
        // frames in both directions. Frames of a client on another port still pass. The push
        // before the switch makes sure that a port has been seen.
        wire.loses = [&](const Frame& frame, bool to_card) {
            if (number_at(frame, to_card ? TO_PORT : FROM_PORT, 2) != GPI_PORT) return false;
            const u32 port = number_at(frame, to_card ? FROM_PORT : TO_PORT, 2);
            if (!vanished) peer = port;
            return vanished && port == peer;
        };
        gpic_notify();
        sleep_ms(300);
        vanished = true;
        for (int n = 0; n < 3000; ++n) gpic_notify();  // more than its ring holds
        sleep_ms(300);
        HostStream third;
        // The server may still be stuck with data for the vanished client. A new client has to be
        // served within ten seconds all the same, without waiting for the old connection to give
        // up.
        const u64 start = uptime_ms();
        EXPECT_EQ(call(third, GPI_PORT, gpic_notify).substr(0, 8), Bytes(8, 0));
        EXPECT_LT(uptime_ms() - start, 10'000u);
    });
}

// ---- Monitoring data

Bytes field(const Bytes& name, u32 size, u32 elements) {
    return "<field><name>" + name + "</name><size>" + std::to_string(size) + "</size><elem>" +
           std::to_string(elements) + "</elem></field>";
}
Bytes schema(u32 records, const Bytes& fields) {
    return "<schema><elem>" + std::to_string(records) + "</elem>" + fields + "</schema>";
}

// Cuts a message into datagrams that share a fresh number and count up their index. The length
// field covers the whole message, not the piece: 13 bytes stand before the text and 1 behind it,
// hence the 14.
Frames fragments(u32 from, bool data, const Bytes& message, size_t each = 100) {
    static u32 number = 0;
    ++number;
    Frames frames;
    for (size_t at = 0; at < message.size(); at += each) {
        const Bytes datagram = "\2" + be32(0) + be32(number) + char(at / each) + char(data) +
                               be16(u32(message.size()) + 14) + message.substr(at, each) + "\3";
        frames.push_back(UdpPacket{from, 5000, CARD_ADDRESS, WSR_PORT, datagram}.frame());
    }
    return frames;
}

Bytes values(u32 source, u32 count = 768) {
    static WsrTable table;
    wsr_data_copy(table);
    return Bytes(reinterpret_cast<char*>(&table[wsr_field_key(source, 0)]), count);
}

TEST_F(Protocols, MonitoringDataReachesItsSourcesShareOfTheTable) {
    run_network([&] {
        const auto source = [](u32 n) { return ipv4(10, 0, 2, 20 + n); };
        ASSERT_TRUE(wsr_server(20, SETTING));
        for (u32 n = 0; n < 9; ++n) EXPECT_EQ(wsr_add_source(source(n)), n < 8);
        wsr_save_sources();
        wsr_clear_sources();
        u8 stored[36];
        ASSERT_EQ(nvcfg_read(SETTING, stored, sizeof stored), 36);
        stored[3] = 200;  // more than the list has room for
        nvcfg_store(SETTING, stored, sizeof stored);
        wsr_load_sources();
        // The list is full with its eight sources, so the stored count of 200 must have been cut
        // down on loading.
        EXPECT_FALSE(wsr_add_source(STRANGER));

        // A record of this schema has 4 + 2 + 1 = 7 bytes, and the unknown first field is skipped.
        // Of "....abc....def....ghi" the table gets "abcdef"; the third record exceeds the two
        // announced. The schema for 9 records sent afterwards does not replace this one.
        const Bytes sound =
            schema(2, field("Other", 4, 1) + field("Audio Rms", 2, 1) + field("Audio Traps", 1, 1));
        Bytes too_many;
        for (int n = 0; n < 33; ++n) too_many += field("Audio Peak", 1, 1);
        answers_to(fragments(source(1), true, "early"));
        answers_to(fragments(source(1), false, schema(2, too_many), 1000));
        EXPECT_TRUE(printed("from [10 0 2 21] with message [too many fields]"));
        answers_to(fragments(source(1), false, sound));
        answers_to(fragments(source(1), false, schema(9, field("Audio Peak", 1, 1))));
        answers_to(fragments(source(1), true, "....abc....def....ghi", 5));
        answers_to(fragments(STRANGER, true, "....xyz"));
        constexpr char SILENCE = 60;
        EXPECT_EQ(values(1, 7), Bytes("abcdef") + SILENCE);

        // Counts of 2^32 - 1 must not carry the writing beyond the source's 768 bytes. The peak
        // starts at the second byte, so 767 of the 2000 bytes fit, and the neighbour's "abc"
        // stays.
        answers_to(fragments(source(0), false, schema(~0u, field("Audio Peak", 4, ~0u))));
        answers_to(fragments(source(0), true, Bytes(2000, 'x'), 1000));
        EXPECT_EQ(values(0), SILENCE + Bytes(767, 'x'));
        EXPECT_EQ(values(1, 3), "abc");

        u32 turn = 0;
        send_mutations(
            [&] {
                // Sources 2 to 6 take the damage, which leaves the values of 0 and 1 for the
                // checks afterwards.
                ++turn;
                return fragments(source(2 + turn % 5), turn % 3, turn % 3 ? pattern(200) : sound, 400);
            },
            3000, 42);
        answers_to(fragments(source(1), true, "....new"));
        EXPECT_EQ(values(1, 6), "newdef");

        wsr_clear_sources();
        // Source 0 returns to its old place and keeps its values. The second place changes hands,
        // so it starts silent and needs a schema of its own.
        for (const u32 address : {source(0), STRANGER}) wsr_add_source(address);
        EXPECT_EQ(values(1, 2), Bytes(2, SILENCE));
        answers_to(fragments(STRANGER, false, schema(1, field("Audio Peak", 1, 1))));
        answers_to(fragments(STRANGER, true, "p"));
        EXPECT_EQ(values(1, 3), SILENCE + Bytes("p\0", 2));
        EXPECT_EQ(values(0, 3), SILENCE + Bytes("xx"));
    });
}

}  // namespace
}  // namespace mv

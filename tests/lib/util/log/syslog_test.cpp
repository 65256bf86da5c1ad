/*
 * Sends log messages through mlog and syslog over the simulated card's network and compares the
 * UDP datagrams that leave it. The fixture gives the card a fixed address, and sent_by runs one
 * call, drives the network and returns the last datagram as text. The log's server, port, host
 * name, mask and level persist between calls, so the steps of a test depend on their order.
 */
#include "lib/util/log/syslog.h"

#include "board/processor/clock.h"
#include "lib/util/log/mlog.h"
#include "tests/support/net/net_test.h"

namespace mv {
namespace {

class SyslogTest : public NetTest {
  protected:
    static constexpr u32 ADDRESS = ipv4(10, 1, 2, 3);
    static constexpr u16 FIRST_FREE_PORT = 49152;

    SyslogTest() { stored[0] = fixed_address(ADDRESS, 0xFF000000); }

    // The last datagram, behind the server's last octet and its port.
    std::string sent_by(const std::function<void()>& call) {
        call();
        const Frames frames = answers_to({});
        if (frames.empty()) return "";
        const UdpPacket last = UdpPacket::in(frames.back()).value();
        EXPECT_EQ(last.from, ADDRESS);
        EXPECT_EQ(last.from_port, FIRST_FREE_PORT);
        return std::to_string(last.to & 0xFF) + ":" + std::to_string(last.to_port) + " " + last.data;
    }
};

TEST_F(SyslogTest, SendsADatagramForEachMessage) {
    // The log's calendar has months of 30 days: 13 * 30 + 5 days are month 13, which wraps round
    // to February, and day 5. A clock at 0 therefore reads Jan 0.
    board::clock_now = ((((13 * 30 + 5) * 24 + 2) * 60 + 3) * 60 + 4) * board::TICKS_PER_S;
    card.time_limit = 0;
    run_network([&] {
        mlog_stderr_off();
        EXPECT_EQ(mlog_open_syslog(nullptr), -1) << "no server is set";
        EXPECT_EQ(mlog_set_syslog_server("10.0.0.7", 0), 0x0A000007u);
        EXPECT_EQ(sent_by([] { mlog_error("closed"); }), "");
        EXPECT_EQ(mlog_open_syslog(nullptr), 0);
        // 11 is facility 1 times 8 plus severity 3, an error. The 0x1B below brings its own
        // facility: 27 is 3 * 8 + 3.
        const std::string begin = "7:514 <11>Feb  5 02:03:04 ";
        EXPECT_EQ(sent_by([] { mlog_error("Fan %d: 100%%\n", 3); }),
                  begin + "10.1.2.3 dravon[test]: Fan 3: 100%\n");
        // The host name ends at the blank, since a blank separates the fields of the header. Until
        // a name is set, the card's address stands there.
        mlog_set_hostname("studio 4");
        EXPECT_EQ(sent_by([] { mlog("fans", 0x1B, "slow"); }),
                  "7:514 <27>Feb  5 02:03:04 studio fans : slow");

        mlog_set_syslog_level(3);
        EXPECT_EQ(sent_by([] { mlog_warning("not urgent"); }), "");
        // Bit n of the mask lets severity n pass, so 0xF7 stops errors, which the level 3 still
        // lets through. The call returns the mask before it.
        EXPECT_EQ(syslog_set_mask(0xF7), 0xFFu);
        EXPECT_EQ(sent_by([] { mlog_error("masked"); }), "");
        EXPECT_EQ(syslog_set_mask(0xFF), 0xF7u);

        const std::string large(1023, 'x');
        EXPECT_EQ(sent_by([&] { mlog_error("%s", large.c_str()); }), begin + "studio dravon[test]: " + large);
        const std::string sent = sent_by([&] { syslog("fans", 0xB, "%s%s", large.c_str(), large.c_str()); });
        // 6 counts the "7:514 " that sent_by puts in front; 1472 is an Ethernet payload of 1500
        // less 20 bytes of IP and 8 of UDP header.
        EXPECT_EQ(sent.size(), 6 + 1472u) << "it is cut to what a frame carries";
        mlog_close_all();
        EXPECT_TRUE(CardPort(FIRST_FREE_PORT).bound()) << "still attached";
        EXPECT_FALSE(mlog_is_active());
        EXPECT_EQ(sent_by([] { syslog(nullptr, 0, "closed"); }), "");
    });
}

TEST_F(SyslogTest, ReportsPrioritiesThatAreNone) {
    run_network([&] {
        syslog_set_server_ip(0x0A000008);
        syslog_set_port(1000);
        EXPECT_STREQ(syslog_get_server_text(), "10.0.0.8");
        ASSERT_EQ(syslog_open("card", SYSLOG_ATTACH, 0x80), 0);
        syslog_set_mask(1 << 3);
        // 0x1400 has severity 0, which the mask stops, so the report with severity 3 is the last
        // datagram. Its 35 is 4 * 8 + 3.
        const std::string report = sent_by([] { syslog(nullptr, 0x1400, "x"); });
        EXPECT_TRUE(report.starts_with("8:1000 <35>Jan  0 00:00:00 10.1.2.3 card: ")) << report;
        EXPECT_TRUE(report.ends_with("syslog: unknown facility/priority: 1400")) << report;
        const std::string plain = sent_by([] { syslog(nullptr, 3, runtime_format{"%mdisk %d%m"}, 1); });
        // A priority without a facility gets the one given on opening: 0x80 + 3 is 131.
        EXPECT_TRUE(plain.starts_with("8:1000 <131>")) << plain;
        EXPECT_TRUE(plain.ends_with("card: disk 1")) << plain;
    });
}

TEST_F(SyslogTest, StaysClosedWhenItCantBeBound) {
    run_network([&] {
        mlog_set_syslog_server("10.0.0.7", 0);
        // One endpoint for each port from 49152 to 65535, 16384 in all, leaves none for the log.
        std::vector<udp_endpoint> others(0x10000 - FIRST_FREE_PORT);
        for (u32 i = 0; i < others.size(); ++i) {
            udp_attach(&others[i]);
            others[i].local.port = u16(FIRST_FREE_PORT + i);
        }
        EXPECT_EQ(mlog_open_syslog("card"), -1);
        EXPECT_FALSE(mlog_syslog_is_open());
        EXPECT_TRUE(printed("udp: no port available"));
        EXPECT_EQ(CardPort(7).next, &others.back()) << "still attached";
        EXPECT_EQ(mlog_set_syslog_server("none", 0), 0u);
        // This frees port 65535, so the second failure is due to the server that "none" has unset.
        udp_detach(&others.back());
        EXPECT_EQ(mlog_open_syslog("card"), -1);
    });
}

}  // namespace
}  // namespace mv

#include "lib/util/log/syslog.h"

#include "board/processor/clock.h"
#include "lib/util/log/mlog.h"
#include "net/ifmgr.h"
#include "net/net_config.h"
#include "net/udp.h"
#include "tests/support/card_test.h"

namespace mv {

// The network, for the whole program: it keeps the last datagram.
static std::string sent;
static int attached, bind_result;

int udp_attach(udp_endpoint*) { return ++attached, 0; }
int udp_detach(udp_endpoint*) { return --attached, 0; }
int udp_bind(udp_endpoint*, const sockaddr_in* local, u32) {
    EXPECT_EQ(local->address, 0x0A010203u);
    EXPECT_EQ(local->port, 0);
    return bind_result;
}
int udp_sendto(udp_endpoint*, const void* data, u32 n, int, const sockaddr_in* to, u32) {
    sent = std::to_string(to->address & 0xFF) + ":" + std::to_string(to->port) + " " +
           std::string(static_cast<const char*>(data), n);
    return int(n);
}
int udp_recvfrom_nowait(udp_endpoint*, void*, u32, int, sockaddr_in*, u32*) { return 0; }
procure_object* udp_recv_waitobj(udp_endpoint* e) { return &e->rcv_wait; }
void udp_recv_cancel(udp_endpoint*) {}

namespace {

class SyslogTest : public CardTest {
  protected:
    void run_with_address(Body body) {
        run([&] {
            static ether_softc port;
            Ifmgr::instance().Init_add_if(0, &port, true);
            set_address(0x0A010203, 0xFF000000, DEFAULT_UNIT);
            body();
        });
    }
};

std::string sent_by(const std::function<void()>& call) {
    sent.clear();
    call();
    return sent;
}

TEST_F(SyslogTest, SendsADatagramForEachMessage) {
    board::clock_now = ((((13 * 30 + 5) * 24 + 2) * 60 + 3) * 60 + 4) * board::TICKS_PER_S;
    card.time_limit = 0;
    run_with_address([] {
        mlog_stderr_off();
        EXPECT_EQ(mlog_open_syslog(nullptr), -1) << "no server is set";
        EXPECT_EQ(mlog_set_syslog_server("10.0.0.7", 0), 0x0A000007u);
        EXPECT_EQ(sent_by([] { mlog_error("closed"); }), "");
        EXPECT_EQ(mlog_open_syslog(nullptr), 0);
        const std::string begin = "7:514 <11>Feb  5 02:03:04 ";
        EXPECT_EQ(sent_by([] { mlog_error("Fan %d: 100%%\n", 3); }),
                  begin + "10.1.2.3 dravon[test]: Fan 3: 100%\n");
        mlog_set_hostname("studio 4");
        EXPECT_EQ(sent_by([] { mlog("fans", 0x1B, "slow"); }),
                  "7:514 <27>Feb  5 02:03:04 studio fans : slow");

        mlog_set_syslog_level(3);
        EXPECT_EQ(sent_by([] { mlog_warning("not urgent"); }), "");
        EXPECT_EQ(syslog_set_mask(0xF7), 0xFFu);
        EXPECT_EQ(sent_by([] { mlog_error("masked"); }), "");
        EXPECT_EQ(syslog_set_mask(0xFF), 0xF7u);

        const std::string large(1023, 'x');
        EXPECT_EQ(sent_by([&] { mlog_error("%s", large.c_str()); }), begin + "studio dravon[test]: " + large);
        mlog_close_all();
        EXPECT_EQ(attached, 0);
        EXPECT_FALSE(mlog_is_active());
        EXPECT_EQ(sent_by([] { syslog(nullptr, 0, "closed"); }), "");
    });
}

TEST_F(SyslogTest, ReportsPrioritiesThatAreNone) {
    run_with_address([] {
        syslog_set_server_ip(0x0A000008);
        syslog_set_port(1000);
        EXPECT_STREQ(syslog_get_server_text(), "10.0.0.8");
        ASSERT_EQ(syslog_open("card", SYSLOG_ATTACH, 0x80), 0);
        syslog_set_mask(1 << 3);
        const std::string report = sent_by([] { syslog(nullptr, 0x1400, "x"); });
        EXPECT_TRUE(report.starts_with("8:1000 <35>Jan  0 00:00:00 10.1.2.3 card: ")) << report;
        EXPECT_TRUE(report.ends_with("syslog: unknown facility/priority: 1400")) << report;
        const std::string plain = sent_by([] { syslog(nullptr, 3, runtime_format{"%mdisk %d%m"}, 1); });
        EXPECT_TRUE(plain.starts_with("8:1000 <131>")) << plain;
        EXPECT_TRUE(plain.ends_with("card: disk 1")) << plain;
    });
}

TEST_F(SyslogTest, StaysClosedWhenItCantBeBound) {
    run_with_address([] {
        mlog_set_syslog_server("10.0.0.7", 0);
        bind_result = -1;
        EXPECT_EQ(mlog_open_syslog("card"), -1);
        EXPECT_FALSE(mlog_syslog_is_open());
        EXPECT_EQ(attached, 0);
        EXPECT_EQ(mlog_set_syslog_server("none", 0), 0u);
        bind_result = 0;
        EXPECT_EQ(mlog_open_syslog("card"), -1);
    });
}

}  // namespace
}  // namespace mv

// The stack against others: Linux with its tools and servers, and libslirp.
#include <arpa/inet.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "fs/devfile/devfile.h"
#include "net/net_config.h"
#include "net/services/discovery.h"
#include "tests/support/host.h"
#include "tests/support/net/net_test.h"
#include "tests/support/net/slirp_host.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using testing::IsSubstring;

// The callers empty the stored settings first, so the address can only come from the server's
// offer.
void expect_offered_address() {
    u32 address = 0, mask = 0;
    get_address(&address, &mask, DEFAULT_UNIT);
    EXPECT_EQ(address, CARD_ADDRESS);
    EXPECT_EQ(mask, 0xFF000000) << "the one of its class";
}

void expect_file_by_tftp(const std::string& folder) {
    const Bytes content = pattern(100'000);
    std::ofstream(folder + "/image") << content;
    // Lets a server that runs as another user read the file.
    std::filesystem::permissions(folder + "/image", std::filesystem::perms(0644));
    devfile_init();
    tftp_server_addr = HOST_ADDRESS;
    devfile_t f;
    // A refused open must leave the handle fit for the next one.
    EXPECT_EQ(devfile_open(&f, "tftp:missing", 'r'), -1);
    ASSERT_EQ(devfile_open(&f, "tftp:image", 'r'), 0);
    // One byte more than the file has, so the count returned shows that the read stops at the end
    // by itself.
    Bytes read(content.size() + 1, 0);
    EXPECT_EQ(devfile_read(&f, 0, read.data(), u32(read.size())), int(content.size()));
    EXPECT_TRUE(read.starts_with(content));
    EXPECT_EQ(devfile_close(&f), 0);
}

// A UDP socket of the host.
class HostPort {
  public:
    // Takes over the socket and closes it at the end. With port 0 the kernel chooses one, so
    // number is read back after the bind.
    HostPort(int socket, u32 address, u16 port) : _socket(socket) {
        ::sockaddr_in own = named(address, port);
        socklen_t size = sizeof own;
        EXPECT_EQ(::bind(_socket, reinterpret_cast<sockaddr*>(&own), size), 0);
        ::getsockname(_socket, reinterpret_cast<sockaddr*>(&own), &size);
        number = ntohs(own.sin_port);
        // Linux refuses to send to a broadcast address without this option.
        const int on = 1;
        ::setsockopt(_socket, SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
    }
    ~HostPort() { close(_socket); }

    void send(const Bytes& data, u32 address, u16 port) {
        const ::sockaddr_in to = named(address, port);
        EXPECT_GE(
            ::sendto(_socket, data.data(), data.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to),
            0);
    }
    Bytes receive(u32 ms = 5000) {
        char data[2048];
        // Polls and sleeps in card time instead of blocking, so that the card's threads can run
        // and produce the datagram. An empty datagram counts as received, and "nothing" is
        // returned only when time runs out.
        for (const u64 end = uptime_ms() + ms; uptime_ms() < end; sleep_ms(1))
            if (const ssize_t n = ::recv(_socket, data, sizeof data, MSG_DONTWAIT); n >= 0)
                return {data, size_t(n)};
        return "nothing";
    }
    u16 number;

  private:
    static ::sockaddr_in named(u32 address, u16 port) { return {AF_INET, htons(port), {htonl(address)}, {}}; }
    int _socket;
};

TEST_F(LinuxNetTest, AnswersPingAndArping) {
    run_network([&] {
        // One byte, then a full frame (1472 + 8 of ICMP + 20 of IP = 1500) with a fill pattern,
        // then the record route option, then a broadcast.
        for (const char* how :
             {"-s 1 10.0.2.15", "-s 1472 -p a55a 10.0.2.15", "-R 10.0.2.15", "-b 10.0.2.255"}) {
            const std::string said = linux_host.run("ping -n -c 3 -i 0.01 -w 10 " + std::string(how));
            // Sequence number 3 is the last of the three pings sent.
            EXPECT_PRED_FORMAT2(IsSubstring, "bytes from 10.0.2.15: icmp_seq=3", said);
            for (const char* complaint : {"BAD CHECKSUM", "wrong data", "DUP!", "truncated"})
                EXPECT_PRED_FORMAT2(testing::IsNotSubstring, complaint, said);
        }
        EXPECT_PRED_FORMAT2(IsSubstring, "Unicast reply from 10.0.2.15 [02:00:00:00:00:01]",
                            linux_host.run("arping -f -w 10 -I host 10.0.2.15"));
    });
}

TEST_F(LinuxNetTest, IsDiscoveredAndTakesFragments) {
    run_network([&] {
        ASSERT_EQ(discovery_start(20), 0);
        // The card answers to port 9670, whatever port the request came from.
        HostPort tool(linux_host.open_socket(AF_INET, SOCK_DGRAM), HOST_ADDRESS, 9670);
        for (const u32 to : {CARD_ADDRESS, ipv4(10, 0, 2, 255), BROADCAST_ADDRESS}) {
            // The destination serves as the request id, so an answer to an earlier round can't
            // pass for this one.
            tool.send(be32(to) + "anybody?", to, 9669);
            EXPECT_EQ(tool.receive(), be32(to));
        }

        CardPort port(7);
        // With the UDP header this is 16,008 bytes. At 1480 to a fragment it takes eleven.
        tool.send(pattern(16'000), CARD_ADDRESS, 7);
        // A small request behind the large datagram: once its answer is here, the fragments have
        // been taken in too.
        tool.send("last", CARD_ADDRESS, 9669);
        EXPECT_EQ(tool.receive(), "last");
        EXPECT_EQ(port.received(), std::vector{pattern(16'000)});
    });
}

TEST_F(LinuxNetTest, GetsItsAddressAndAFileFromDnsmasq) {
    // Without stored settings the card has to ask the network for its address.
    stored.clear();
    linux_host.start(
        "dnsmasq --no-daemon --conf-file=/dev/null --port=0 --interface=host --leasefile-ro "
        "--dhcp-range=10.0.2.0,static --dhcp-host=02:00:00:00:00:01,10.0.2.15 --enable-tftp "
        "--tftp-root=$PWD");
    // The card asks for 17 seconds only, and a busy machine may need longer to start the server.
    host("timeout 60 sh -c 'until grep -s TFTP " + linux_host.folder() + "/log; do sleep 0.1; done'");
    run_network([&] {
        expect_offered_address();
        // Without an address the transfer can't work, so the test stops here and shows the
        // server's log.
        ASSERT_FALSE(HasFailure()) << linux_host.run("cat log");
        expect_file_by_tftp(linux_host.folder());
        linux_host.run("ping -c 1 -w 10 10.0.2.15");
    });
}

TEST_F(NetTest, GetsItsAddressAndAFileFromSlirp) {
    const std::string folder = new_folder();
    SlirpHost slirp(folder);
    wire.connect(slirp);
    stored.clear();
    run_network([&] {
        expect_offered_address();
        expect_file_by_tftp(folder);
    });
    std::filesystem::remove_all(folder);
}

TEST_F(NetTest, ReachesLoopbackThroughSlirpAndNothingElse) {
    SlirpHost slirp;
    wire.connect(slirp);
    // Loopback lies outside the card's network; the host is made its gateway.
    stored[0].gateway = HOST_ADDRESS;
    run_network([&] {
        HostPort peer(::socket(AF_INET, SOCK_DGRAM, 0), LOOPBACK_ADDRESS, 0);
        CardPort port(7);
        // The send itself succeeds. That the broadcast goes nowhere shows below, where "out" is
        // the first thing the peer receives.
        EXPECT_EQ(port.send("to all", BROADCAST_ADDRESS, peer.number), 6);
        // Slirp passes what is sent to the host's address on to the loopback address of the
        // machine.
        EXPECT_EQ(port.send("out", HOST_ADDRESS, peer.number), 3);
        EXPECT_EQ(peer.receive(), "out");
        // The number returned is the host port that slirp forwards to port 7 of the card.
        peer.send("in", LOOPBACK_ADDRESS, slirp.forward_udp(7));
        for (int ms = 0; ms < 5000 && !port.rcvq_head; ++ms) sleep_ms(1);
        EXPECT_EQ(port.received(), std::vector<Bytes>{"in"});
    });
}

}  // namespace
}  // namespace mv

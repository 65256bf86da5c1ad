// Long streams in both directions at once, with Linux and through libslirp.
#include <sys/socket.h>

#include "net/services/tcp_socket.h"
#include "tests/support/net/host_stream.h"
#include "tests/support/net/net_test.h"
#include "tests/support/net/slirp_host.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {
namespace {

constexpr u16 PORT = 80;
constexpr size_t MB = 1'000'000;

struct Transfer {
    const size_t size;
    std::function<void(size_t received)> card_has = [](size_t) {};  // in the card's reader
    std::function<bool()> host_reads = [] { return true; };
    TCPSocket card = {};

    void card_listens(HostStream& host, u16 port, u32 address) {
        TCPSocket listener;
        listener.listenAt(socket_address(0, PORT));
        host.connect(port, address);
        EXPECT_EQ(listener.accept(&card, nullptr, nullptr), 0);
        listener.close();
        exchange(host);
    }
    void card_connects(HostStream& host, u32 listening_address) {
        card.create();
        ASSERT_EQ(card.connect(HOST_ADDRESS, host.listen(listening_address)), 0);
        host.accept();
        exchange(host);
    }

  private:
    void exchange(HostStream& host) {
        const Bytes both = pattern(size + 7), down = both.substr(7), up = both.substr(0, size);
        Bytes at_card, at_host;
        start_thread("writer", 22, [&] { EXPECT_EQ(card.send(up.data(), s32(size)), int(size)); });
        start_thread("reader", 22, [&] {
            char piece[5000];
            for (int count; at_card.size() < size && (count = card.recv(piece, sizeof piece)) > 0;)
                card_has(at_card.append(piece, size_t(count)).size());
        });
        for (size_t sent = 0; at_card.size() < size || at_host.size() < size;) {
            const size_t before = at_card.size() + at_host.size();
            ASSERT_TRUE(eventually([&] {
                sent += host.send_some(down.data() + sent, size - sent);
                if (host_reads()) at_host += host.receive_some();
                return at_card.size() + at_host.size() > before;
            })) << "stuck at "
                << at_card.size() << " and " << at_host.size();
        }
        EXPECT_TRUE(at_card == down);
        EXPECT_TRUE(at_host == up);
        card.close();
        EXPECT_TRUE(host.ends());
    }
};

TEST_F(LinuxNetTest, TenMegabytesCrossEachWayWhenTheCardListens) {
    run_network([&] {
        HostStream host(linux_host.open_socket(AF_INET, SOCK_STREAM));
        Transfer{10 * MB}.card_listens(host, PORT, CARD_ADDRESS);
    });
}

TEST_F(LinuxNetTest, TenMegabytesCrossEachWayWhenTheCardConnects) {
    run_network([&] {
        HostStream host(linux_host.open_socket(AF_INET, SOCK_STREAM));
        Transfer{10 * MB}.card_connects(host, HOST_ADDRESS);
    });
}

class SlirpTransferTest : public NetTest {
  protected:
    SlirpTransferTest() {
        wire.connect(slirp);
        card.time_limit = 0;
    }
    SlirpHost slirp;
    Transfer transfer{2 * MB};
    HostStream host;
};

TEST_F(SlirpTransferTest, FramesAreLostDoubledAndSwapped) {
    run_network([&] {
        wire.faults = {.lose = 0.01, .twice = 0.01, .swap = 0.01};
        transfer.card_listens(host, slirp.forward_tcp(PORT), LOOPBACK_ADDRESS);
        EXPECT_TRUE(wire.lost > 20 && wire.doubled > 20 && wire.swapped > 20);
        host.close();
        sleep_s(5);
        expect_all_buffers_back();
    });
}

TEST_F(SlirpTransferTest, TheReadersStallUntilTheWindowsClose) {
    run_network([&] {
        unsigned closed[2] = {};  // by the card, by the host
        wire.loses = [&](const Frame& frame, bool to_card) {
            closed[to_card] += !is_arp(frame) && !number_at(frame, 48, 2);
            return false;
        };
        size_t stalls = 0;
        transfer.card_has = [&](size_t received) {
            if (received > stalls * MB && ++stalls <= 2) sleep_s(12);
        };
        transfer.host_reads = [&] { return closed[true] >= 3; };
        transfer.card_connects(host, LOOPBACK_ADDRESS);
        EXPECT_GE(closed[false], 2u);
    });
}

TEST_F(SlirpTransferTest, TheCableIsPulledAndPutBack) {
    run_network([&] {
        bool pulled = false;
        transfer.card_has = [&](size_t received) {
            if (received < MB / 2 || std::exchange(pulled, true)) return;
            wire.plug(false);
            sleep_s(10);
            wire.plug(true);
        };
        transfer.card_connects(host, LOOPBACK_ADDRESS);
        EXPECT_TRUE(printed("*** TCP RETX --> 10.0.2.2:"));
    });
}

}  // namespace
}  // namespace mv

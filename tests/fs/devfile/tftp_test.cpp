#include <algorithm>
#include <deque>
#include <functional>
#include <map>

#include "fs/devfile/devfile.h"
#include "tests/support/card_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

struct Datagram {
    u32 address;
    u16 port;
    std::string bytes;
};

// A server with one file. A test puts datagrams on the wire before its answers, or loses some.
struct Server {
    std::string file;
    u32 block_size = 512;
    std::vector<std::string> received;
    std::vector<Datagram> before_each;
    std::function<bool()> lost = [] { return false; };

    std::deque<Datagram> wire;
    u16 port = 2000;

    void answer(u16 to, const std::string& packet) {
        received.push_back(packet);
        if (lost()) return;
        const bool request = packet[1] == 1;
        if (request) ++port;
        if (to != (request ? 69 : port) || packet[1] == 5) return;
        const u32 block = request ? 1 : u32(u8(packet[2]) << 8 | u8(packet[3])) + 1;
        if ((block - 1) * block_size > file.size()) return;
        wire.insert(wire.end(), before_each.begin(), before_each.end());
        send(3, block, file.substr((block - 1) * block_size, block_size));
    }
    void send(int opcode, u32 block, const std::string& data) {
        wire.push_back({tftp_server_addr, port, packet(opcode, block) + data});
    }
    static std::string packet(int opcode, u32 block) {
        return {0, char(opcode), char(block >> 8), char(block)};
    }
};
Server& server() {
    static auto* one = new Server;
    return *one;
}
int attached;

}  // namespace

int udp_attach(udp_endpoint* e) {
    ++attached;
    procure_object_init(&e->rcv_wait, 0);
    return 0;
}
int udp_bind(udp_endpoint*, const sockaddr_in* address, u32 length) {
    return address->length == 16 && length == 16 && !address->family && !address->port ? 0 : -1;
}
int udp_detach(udp_endpoint*) {
    --attached;
    server().wire.clear();
    return 0;
}
int udp_sendto(udp_endpoint* e, const void* data, u32 n, int, const sockaddr_in* to, u32) {
    EXPECT_EQ(to->address, tftp_server_addr);
    server().answer(to->port, {static_cast<const char*>(data), n});
    while (e->rcv_wait.count < int(server().wire.size())) procure_signal_one(&e->rcv_wait);
    return int(n);
}
int udp_recvfrom_nowait(udp_endpoint*, void* buffer, u32 n, int, sockaddr_in* from, u32*) {
    if (server().wire.empty()) return 0;
    const Datagram d = server().wire.front();
    server().wire.pop_front();
    *from = {16, 0, d.port, d.address, {}};
    return int(d.bytes.copy(static_cast<char*>(buffer), n));
}
procure_object* udp_recv_waitobj(udp_endpoint* e) { return &e->rcv_wait; }
void udp_recv_cancel(udp_endpoint*) {}

namespace {

class TftpTest : public CardTest {
  protected:
    void run_with_file(u32 size, Body body) {
        run([&] {
            devfile_init();
            std::string& file = server().file;
            for (u32 i = 0; i < size; ++i) file += char(i * 7 + i / 512);
            body();
            EXPECT_EQ(attached, 0);
        });
    }
    static std::string read(devfile_t* f, u32 offset, u32 count) {
        std::string text(count, 0);
        const int n = devfile_read(f, offset, text.data(), count);
        return n < 0 ? "failed" : text.substr(0, size_t(n));
    }
    static std::string content(u32 chunk) {
        devfile_t f;
        if (devfile_open(&f, "tftp:name", 'r')) return "not opened";
        std::string text, piece;
        while (!(piece = read(&f, u32(text.size()), chunk)).empty()) text += piece;
        EXPECT_EQ(devfile_close(&f), 0);
        EXPECT_EQ(read(&f, 0, 1), "failed");
        EXPECT_EQ(devfile_close(&f), -1);
        return text;
    }
    static constexpr auto packet = Server::packet;
};

TEST_F(TftpTest, FilesOfEverySizeStreamThrough) {
    run_with_file(1600, [] {
        const std::string whole = server().file;
        for (const u32 size : {0u, 1u, 511u, 512u, 513u, 1024u, 1600u})
            for (const u32 chunk : {1u, 100u, 512u, 2000u}) {
                server().file = whole.substr(0, size);
                server().received.clear();
                ASSERT_EQ(content(chunk), server().file) << size << " bytes by " << chunk;
                std::vector<std::string> expected = {std::string("\0\1name\0octet\0", 13)};
                for (u32 block = 1; block <= size / 512 + 1; ++block) expected.push_back(packet(4, block));
                EXPECT_EQ(server().received, expected);
            }
    });
}

TEST_F(TftpTest, BackwardsTheTransferBeginsAgain) {
    run_with_file(1600, [] {
        const std::string& file = server().file;
        devfile_t f;
        ASSERT_EQ(devfile_open(&f, "tftp:name", 'r'), 0);
        EXPECT_EQ(read(&f, 1000, 100), file.substr(1000, 100));
        EXPECT_EQ(read(&f, 1100, 10), file.substr(1100, 10));
        EXPECT_EQ(server().received.size(), 3u);
        server().received.clear();
        EXPECT_EQ(read(&f, 500, 20), file.substr(500, 20));
        EXPECT_EQ(server().received[0], packet(5, 3)) << "the server is told, it had more to send";
        EXPECT_EQ(server().received[1][1], 1);
        EXPECT_EQ(read(&f, 1599, 5), file.substr(1599));
        EXPECT_EQ(read(&f, 1600, 5), "");
        EXPECT_EQ(read(&f, 1700, 5), "");
        EXPECT_EQ(read(&f, 10 * 512, 5), "");

        server().lost = [] { return true; };
        EXPECT_EQ(read(&f, 0, 1), "failed");
        EXPECT_EQ(devfile_close(&f), -1) << "a restart that failed has closed it";
    });
}

TEST_F(TftpTest, OnlyTheWantedBlockOfTheServerCounts) {
    run_with_file(1600, [] {
        const std::string data = packet(3, 1) + "wrong", good = server().file;
        const u32 host = tftp_server_addr;
        server().before_each = {{host + 1, 2001, data},
                                {host, 2001, packet(3, 9) + "wrong"},
                                {host, 2001, packet(4, 1)},
                                {host, 2001, std::string("\0\3", 2)},
                                {host, 2001, ""}};
        EXPECT_EQ(content(300), good);
        EXPECT_TRUE(printed("unexpected, keep waiting"));

        // Once the transfer runs, another port is a foreign one too.
        server().before_each.clear();
        devfile_t f;
        ASSERT_EQ(devfile_open(&f, "tftp:name", 'r'), 0);
        server().before_each = {{host, 69, packet(3, 2) + "wrong"}};
        EXPECT_EQ(read(&f, 512, 512), good.substr(512, 512));
        devfile_close(&f);
    });
}

TEST_F(TftpTest, LostAndRepeatedDatagramsAreMadeGood) {
    run_with_file(1600, [] {
        int count = 0;
        server().lost = [&] { return ++count % 3; };
        EXPECT_EQ(content(1600), server().file);
        EXPECT_TRUE(printed("no response, reack"));

        server().lost = [] { return false; };
        devfile_t f;
        ASSERT_EQ(devfile_open(&f, "tftp:name", 'r'), 0);
        server().received.clear();
        server().lost = [] {
            const bool first = server().received.size() == 1;
            if (first) server().send(3, 1, server().file.substr(0, 512));
            return first;
        };
        EXPECT_EQ(read(&f, 600, 3), server().file.substr(600, 3));
        EXPECT_EQ(server().received, (std::vector<std::string>{packet(4, 1), packet(4, 1)}));
        EXPECT_TRUE(printed("retransmit, reack"));
        devfile_close(&f);
    });
}

TEST_F(TftpTest, GivesUpAfterTenAttemptsOrAnError) {
    run_with_file(10, [] {
        devfile_t f;
        server().lost = [] { return true; };
        const u64 start = uptime_ms();
        EXPECT_EQ(devfile_open(&f, "tftp:name", 'r'), -1);
        EXPECT_NEAR(double(uptime_ms() - start), 100'000, 100);
        EXPECT_EQ(server().received.size(), 10u);
        EXPECT_TRUE(printed("timeout"));

        server().lost = [] {
            server().send(5, 1, "File not found");
            return true;
        };
        EXPECT_EQ(devfile_open(&f, "tftp:name", 'r'), -1);
        EXPECT_EQ(server().received.size(), 11u);
    });
}

TEST_F(TftpTest, ABlockThatIsTooLongIsCut) {
    run_with_file(1600, [] {
        server().block_size = 800;
        const std::string& file = server().file;
        EXPECT_EQ(content(2000), file.substr(0, 512) + file.substr(800, 512));
    });
}

}  // namespace
}  // namespace mv

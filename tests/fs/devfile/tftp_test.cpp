/*
 * Runs the "tftp" device against a small server on the simulated wire. What the card sends reaches
 * Server::answer(), which notes it in received, asks lost() whether to drop it, and otherwise
 * sends the block that is wanted next. Tests change the server's fields between the calls and then
 * compare both the bytes read and the datagrams received. run_with_file() also checks at the end
 * that the client's ports are free and its network buffers are back.
 */
#include <functional>
#include <set>

#include "fs/devfile/devfile.h"
#include "tests/support/net/net_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

// Sender and raw payload of a datagram to the client; the payload may be malformed on purpose.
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
    // Asked once for each datagram, when it is already in received. Some tests also send something
    // of their own from here.
    std::function<bool()> lost = [] { return false; };

    Neighbours* wire;
    // Goes up with each request, so the first transfer of a new Server comes from 2001.
    u16 port = 2000, client_port = 0;
    std::set<u16> client_ports;

    void answer(const UdpPacket& datagram) {
        EXPECT_EQ(datagram.to, tftp_server_addr);
        client_ports.insert(client_port = datagram.from_port);
        const std::string& packet = datagram.data;
        received.push_back(packet);
        if (lost()) return;
        // The second byte is the low half of the opcode: 1 is a read request, 3 data, 4 an
        // acknowledgement, 5 an error.
        const bool request = packet[1] == 1;
        if (request) ++port;
        // Requests go to port 69, everything later to the transfer's own port. An error gets no
        // answer.
        if (datagram.to_port != (request ? 69 : port) || packet[1] == 5) return;
        // Acknowledging block n asks for n + 1.
        const u32 block = request ? 1 : u32(u8(packet[2]) << 8 | u8(packet[3])) + 1;
        // No answer after the final short block. With 1024 bytes, block 3 starts right at the end
        // and is sent empty, while block 4 would start at 1536.
        if ((block - 1) * block_size > file.size()) return;
        for (const Datagram& other : before_each) send(other);
        send(3, block, file.substr((block - 1) * block_size, block_size));
    }
    void send(int opcode, u32 block, const std::string& data) {
        send({tftp_server_addr, port, packet(opcode, block) + data});
    }
    void send(const Datagram& d) {
        wire->send(UdpPacket{d.address, d.port, CARD_ADDRESS, client_port, d.bytes}.frame());
    }
    static std::string packet(int opcode, u32 block) {
        // The braces make a string of exactly four characters, zeros included.
        return {0, char(opcode), char(block >> 8), char(block)};
    }
};
Server& server() {
    static auto* one = new Server;
    return *one;
}

class TftpTest : public NetTest {
  protected:
    void run_with_file(u32 size, Body body) {
        tftp_server_addr = HOST_ADDRESS;
        server().wire = &neighbours;
        neighbours.serve_udp([](const UdpPacket& datagram) { server().answer(datagram); });
        run_network([&] {
            devfile_init();
            std::string& file = server().file;
            // The bytes are appended, so the file has to be empty before. i * 7 alone repeats
            // after 256 bytes and would make the blocks equal; i / 512 adds one more per block, so
            // a mixed-up block is noticed.
            for (u32 i = 0; i < size; ++i) file += char(i * 7 + i / 512);
            body();
            sleep_ms(2);
            // Binding a port succeeds only when the client has let go of it.
            for (const u16 port : server().client_ports)
                EXPECT_TRUE(CardPort(port).bound()) << "still attached";
            expect_all_buffers_back();
        });
    }
    static std::string read(devfile_t* f, u32 offset, u32 count) {
        std::string text(count, 0);
        const int n = devfile_read(f, offset, text.data(), count);
        return n < 0 ? "failed" : text.substr(0, size_t(n));
    }
    // Reads piece by piece until nothing more comes, then checks that a closed file can be neither
    // read nor closed again.
    static std::string content(u32 chunk) {
        devfile_t f;
        if (devfile_open(&f, "tftp:name", 'r')) return "not opened";
        std::string text, piece;
        while (!(piece = read(&f, u32(text.size()), chunk)).empty()) text += piece;
        EXPECT_EQ(devfile_close(&f), 0);
        EXPECT_EQ(read(&f, 0, 1), "failed");
        EXPECT_EQ(devfile_close(&f), -1);
        sleep_ms(2);  // the last acknowledgement is under way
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
                // The length is given because of the zeros inside: 2 for the opcode, 5 for the
                // name and 6 for the mode.
                std::vector<std::string> expected = {std::string("\0\1name\0octet\0", 13)};
                // A file ends with a block of less than 512 bytes, which may be empty: 511 bytes
                // take one block, 512 take two and 1600 take four. The size of the reads must not
                // change what the server gets.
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
        // The request and the acknowledgements of blocks 1 and 2. Bytes 1000 to 1099 lie in blocks
        // 2 and 3, and 1100 is still in block 3, so the second read sends nothing.
        EXPECT_EQ(server().received.size(), 3u);
        server().received.clear();
        // Byte 500 is in block 1, which is gone by now, so the transfer has to start anew.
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
        // In turn: another host, a block far ahead, an acknowledgement, a datagram cut short and
        // an empty one. Apart from the first they come from the right address and port, so their
        // content has to rule them out.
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
        // Set after the open, so that it comes before block 2. Its block number is the wanted one;
        // only the port is wrong.
        server().before_each = {{host, 69, packet(3, 2) + "wrong"}};
        EXPECT_EQ(read(&f, 512, 512), good.substr(512, 512));
        devfile_close(&f);
    });
}

TEST_F(TftpTest, LostAndRepeatedDatagramsAreMadeGood) {
    run_with_file(1600, [] {
        int count = 0;
        // Anything but a multiple of 3 is lost, so every third datagram gets an answer.
        server().lost = [&] { return ++count % 3; };
        EXPECT_EQ(content(1600), server().file);
        EXPECT_TRUE(printed("no response, reack"));

        server().lost = [] { return false; };
        devfile_t f;
        ASSERT_EQ(devfile_open(&f, "tftp:name", 'r'), 0);
        server().received.clear();
        server().lost = [] {
            // answer() has noted the datagram already, so 1 means the first since the clear().
            // That acknowledgement is lost and block 1 comes again instead. The client must repeat
            // its acknowledgement, and only the second one brings block 2.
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
        // Ten attempts of ten seconds each.
        EXPECT_NEAR(double(uptime_ms() - start), 100'000, 100);
        EXPECT_EQ(server().received.size(), 10u);
        EXPECT_TRUE(printed("timeout"));

        server().lost = [] {
            server().send(5, 1, "File not found");
            return true;
        };
        EXPECT_EQ(devfile_open(&f, "tftp:name", 'r'), -1);
        // One more than before: an error ends the attempt at once, without repeats.
        EXPECT_EQ(server().received.size(), 11u);
    });
}

TEST_F(TftpTest, ABlockThatIsTooLongIsCut) {
    run_with_file(1600, [] {
        server().block_size = 800;
        const std::string& file = server().file;
        // The server cuts the file at 0 and 800 and the client keeps 512 bytes of each block. A
        // block that was cut still counts as a full one, so the transfer goes on until the empty
        // third block.
        EXPECT_EQ(content(2000), file.substr(0, 512) + file.substr(800, 512));
    });
}

}  // namespace
}  // namespace mv

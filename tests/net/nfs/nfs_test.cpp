// The client against a server that the test plays, with one file in an endless directory.
#include "net/nfs/nfs.h"

#include "net/netutil.h"
#include "tests/support/net/net_test.h"
#include "zyk/timebase.h"

namespace mv {

static nfs_client client;
static nfs_file file;

// Plays port mapper, mount server and NFS server at once: answer() picks the role by the port
// called, and result() builds the NFS replies. Each reply then passes through on_the_way, which a
// test replaces to spoil, cut or multiply it.
class NfsTest : public NetTest {
  protected:
    Bytes content = pattern(10'000);
    // Caps the data in one read reply. A lower value gives short answers, and 0 gives one that has
    // neither data nor the end mark.
    u32 most_read = 8192;
    std::string calls;  // reads and writes
    std::function<Frames(UdpPacket reply)> on_the_way = [](UdpPacket reply) { return reply.ip().frames(); };

    void run_mounted(Body body) {
        // The function is looked up again for each call, so a test may change on_the_way in the
        // middle of its body.
        neighbours.serve_udp(
            [this](const UdpPacket& call) { neighbours.send(on_the_way(call.reply(answer(call)))); });
        run_network([&] {
            ASSERT_EQ(mount(), 0);
            ASSERT_EQ(nfs_open(&client, &file, "a//b"), 0);
            body();
        });
    }
    static int mount(const char* server = "//10.0.2.2/pictures") {
        const nfs_mount_spec spec = {server, "dravon", 6, 500, 100};
        return nfs_mount(&spec, &client);
    }
    // Gives "failed" for an error, so that it can be told from the empty result at the end of the
    // file.
    static Bytes read(u64 offset, u32 length) {
        Bytes bytes(length, 0);
        const int count = nfs_read(&client, &file, offset, bytes.data(), length);
        return count < 0 ? "failed" : bytes.substr(0, size_t(count));
    }

  private:
    // XDR form: the length, the bytes, then zeros up to a multiple of four. Five bytes get -5 & 3
    // = 3 zeros.
    static Bytes opaque(const Bytes& b) { return be32(u32(b.size())) + b + Bytes(-b.size() & 3, 0); }

    Bytes answer(const UdpPacket& call) {
        // The fixed parts of an RPC call take 40 bytes. Only the credentials, whose length is at
        // 28, are added, so the verifier has to be empty.
        const Bytes arguments = call.data.substr(40 + number_at(call.data, 28, 4));
        // Echoes the call's transaction id and marks a reply. The 16 zeros say accepted, an empty
        // verifier and success.
        const Bytes accepted = call.data.substr(0, 4) + be32(1) + Bytes(16, 0);
        // The client has to call from a reserved port.
        EXPECT_LT(call.from_port, 1024);
        if (call.to_port == 111) return accepted + be32(number_at(arguments, 0, 4) == 100003 ? 2049 : 635);
        if (call.to_port == 635) return accepted + be32(0) + opaque("root") + be32(1) + be32(1);
        return accepted + be32(0) + result(number_at(call.data, 20, 4), arguments);
    }

    Bytes result(u32 procedure, const Bytes& arguments) {
        const Bytes absent = be32(0), handle = opaque("file");
        // Skips the handle's length word and its padded bytes: 4 + 4 = 8 for "file". The offset
        // has 64 bits, of which the low half is taken; for a directory the same place holds the
        // cookie.
        const size_t after_handle = 4 + (number_at(arguments, 0, 4) + 3) / 4 * 4;
        const u32 offset = number_at(arguments, after_handle + 4, 4),
                  count = number_at(arguments, after_handle + 8, 4);
        if (procedure == 6) {
            calls += "read " + std::to_string(offset) + ", ";
            const Bytes data =
                content.substr(std::min<size_t>(offset, content.size()), std::min(count, most_read));
            // Attributes, count, end mark and data. The end mark is set only if this reply reaches
            // the end of content.
            return absent + be32(u32(data.size())) + be32(offset + data.size() >= content.size()) +
                   opaque(data);
        }
        if (procedure == 7) {
            calls += "write " + std::to_string(count) + ", ";
            // In front of the data stand the offset (8), count, stability and data length (4
            // each), 20 bytes in all.
            content.replace(offset, count, arguments.substr(after_handle + 20, count));
            return absent + absent + be32(count) + be32(2) + Bytes(8, 0);
        }
        // A lookup returns its handle bare, the others behind a 1 that says it is present. The
        // zeros stand for attributes left out.
        if (procedure != 17) return (procedure == 3 ? handle : be32(1) + handle) + absent + absent + absent;
        Bytes list = absent + "verifier";
        // Three entries from the cookie on, each named by its number and pointing to the next. The
        // list closes without the end mark, so the directory goes on for ever.
        for (u32 i = offset; i < offset + 3; ++i)
            list += be32(1) + Bytes(8, 0) + opaque(std::to_string(i) + Bytes(i == 7 ? 300 : 0, 'x')) +
                    be32(0) + be32(i + 1) + absent + absent;
        return list + be32(0) + be32(0);
    }
};

TEST_F(NfsTest, ReadsByBlocksAndWritesByChunks) {
    run_mounted([&] {
        // Crosses the border at 8192 and so needs two blocks. The read at 12,000 falls into the
        // second one and causes no further call.
        EXPECT_EQ(read(8190, 100), content.substr(8190, 100));
        EXPECT_EQ(read(12'000, 10), "");
        EXPECT_EQ(nfs_write(&client, &file, 7000, Bytes(2500, 'w').data(), 2500), 2500);
        EXPECT_EQ(read(9000, 3), "www");
        // The last read asks for block 8192 again, because the write before it has changed bytes
        // there.
        EXPECT_EQ(calls, "read 0, read 8192, write 1024, write 1024, write 452, read 8192, ");
        most_read = 3000;
        EXPECT_TRUE(read(10, 20'000) == content.substr(10)) << "a short answer is not the end";
        most_read = 0;
        EXPECT_EQ(read(0, 1), "failed");
        EXPECT_EQ(nfs_close(&client, &file), 0);
        EXPECT_EQ(nfs_close(&client, &file), -1);
    });
}

TEST_F(NfsTest, ListsInBatchesAndTellsAFailureFromTheEnd) {
    run_mounted([&] {
        nfs_dirent entry;
        for (const u32 index : {0, 1, 10, 4}) {
            ASSERT_EQ(nfs_dirread(&client, &file, index, &entry), 1);
            EXPECT_EQ(entry.name, std::to_string(index));
        }
        ASSERT_EQ(nfs_dirread(&client, &file, 7, &entry), 1);
        EXPECT_EQ(entry.name, "7" + Bytes(254, 'x'));
        on_the_way = [](UdpPacket reply) {
            // The cut falls inside the first entry: 24 bytes of RPC header, 4 of status, 4 of
            // attributes and 8 of verifier come before it.
            reply.data.resize(60);
            return reply.ip().frames();
        };
        EXPECT_EQ(nfs_dirread(&client, &file, 9, &entry), -1);
    });
}

TEST_F(NfsTest, TakesOnlyItsServersAnswerAndGivesUpAfterTenAttempts) {
    run_mounted([&] {
        u32 attempts = 0;
        on_the_way = [&](UdpPacket reply) {
            // Odd attempts come from a wrong address, even ones carry a wrong transaction id.
            // Neither may end the wait.
            ++attempts % 2 ? reply.from++ : reply.data[3]++;
            return reply.ip().frames();
        };
        fattr3 attributes;
        const u32 start = tb_now_ms32();
        EXPECT_EQ(nfs_stat(&client, "a", &attributes), NET_TIMEOUT);
        EXPECT_NEAR(tb_now_ms32() - start, 50'000, 100);
        EXPECT_EQ(attempts, 10u);
        EXPECT_STREQ(client.rpc.error, "timed out");

        on_the_way = [](UdpPacket reply) {
            // Overwrites the reply state with "denied" and the reason with "authentication error",
            // both 1.
            reply.data.replace(8, 8, be32(1) + be32(1));
            return reply.ip().frames();
        };
        EXPECT_EQ(nfs_stat(&client, "a", &attributes), NET_CONNECTION_REFUSED);
        EXPECT_STREQ(client.rpc.error, "denied, authentication error");
    });
}

TEST_F(NfsTest, RefusesWhatNamesNoExportOrFile) {
    run_mounted([&] {
        for (const char* path : {"", "a/"}) EXPECT_EQ(nfs_create(&client, &file, path), -1) << path;
        nfs_unmount(&client);
        EXPECT_EQ(nfs_open(&client, &file, ""), -1);
        for (const char* server : {"/10.0.2.2/a", "//10.0.2.2", "//server/a", "//10.0.2.2.2.2.2.2.2.2/a"})
            EXPECT_EQ(mount(server), -1) << server;
    });
}

TEST_F(NfsTest, FailsToMountWhileTheStackIsIdle) {
    run([] { EXPECT_EQ(mount(), -1); });
}

TEST_F(NfsTest, SurvivesMutatedReplies) {
    run_mounted([&] {
        std::mt19937 random(1);
        // Keeps a read reply within one Ethernet frame, which the mutation below works on.
        most_read = 1200;
        on_the_way = [&](UdpPacket reply) {  // the sound one follows, so that no call waits long
            // 42 is the length of the Ethernet, IP and UDP headers together, so the numbers passed
            // lie within the RPC message.
            return Frames{mutated(reply.frame(), random, 42 + random() % 80), reply.frame()};
        };
        for (u32 round = 0; round < 400; ++round) {
            nfs_dirent entry;
            // Mounts anew now and then, as a spoilt reply may have left the client with a useless
            // mount.
            if (round % 8 == 0) mount();
            if (nfs_create(&client, &file, "a/b") == 0) nfs_write(&client, &file, 0, "data", 4);
            if (nfs_open(&client, &file, "a") == 0) read(random() % 11'000, 2000);
            if (nfs_opendir(&client, &file, "") == 0) nfs_dirread(&client, &file, random() % 9, &entry);
        }
        on_the_way = [](UdpPacket reply) { return reply.ip().frames(); };
        ASSERT_EQ(mount(), 0);
        ASSERT_EQ(nfs_open(&client, &file, "a"), 0);
        // The server applied the writes to content too, so the two must still agree.
        EXPECT_TRUE(read(0, 10'000) == content);
        nfs_unmount(&client);
        expect_unharmed();
    });
}

}  // namespace mv

/*
 * Tests buffered and plain streams over the card in memory. The two random tests make the same
 * calls on an EFileBuf and on a simple model, a string with a position, and compare after each
 * step, for several buffer sizes. Other tests count the card's reads, follow a write error until
 * close() reports it, and check which card file a name given to EFileStream leads to.
 * run_with_card() calls devfile_init() before the body opens anything.
 */
#include "fs/streams/file_stream.h"

#include <random>

#include "lib/util/log/log_file.h"
#include "tests/support/card_test.h"
#include "tests/support/storage/memory_card.h"

namespace mv {
namespace {

class FileStreamTest : public CardTest {
  protected:
    void run_with_card(Body body) {
        run([&] {
            devfile_init();
            body();
        });
    }
    // The bytes take values up to 255, so a stream that mixed up 0xFF with its -1 for "nothing"
    // would be caught.
    static std::string text(u32 size) {
        std::string t(size, 0);
        for (char& c : t) c = char(below(256));
        return t;
    }
    // Gives 0 to n - 1, and n may not be 0. The generator has its default seed and is shared by
    // the tests, so the same tests in the same order see the same numbers again.
    static u32 below(u32 n) {
        static std::minstd_rand random;
        return u32(random() >> 8) % n;
    }
};

TEST_F(FileStreamTest, WithoutABufferEachByteIsReadByItself) {
    run_with_card([] {
        memory_card().files["dir/abc"] = "abc";
        EFileBuf f;
        EXPECT_FALSE(f.is_open());
        // The backslash is turned into the slash that the card's name has.
        ASSERT_EQ(f.open("cf:dir\\abc", 'r'), 0);
        for (const char c : {'a', 'b', 'c'}) EXPECT_EQ(f.sbumpc(), c);
        EXPECT_TRUE(f.is_open());
        EXPECT_EQ(f.sbumpc(), -1);
        EXPECT_FALSE(f.is_open()) << "at its end a stream counts as closed";
        EXPECT_TRUE(f.opened());
        // An entry is offset+count. The fourth read, at 3, is the one that finds the end.
        EXPECT_EQ(memory_card().reads, (std::vector<std::string>{"0+1", "1+1", "2+1", "3+1"}));
        EXPECT_EQ(f.close(), 0);
        // Closing twice is no error here, unlike with devfile_close().
        EXPECT_EQ(f.close(), 0);
        EXPECT_EQ(f.sbumpc(), -1);
    });
}

TEST_F(FileStreamTest, ReadsWhateverTheBufferAndTheOrderOfCalls) {
    run_with_card([] {
        // From no buffer at all, over some smaller than the file's 200 bytes, to one that holds
        // the whole file.
        for (const u32 size : {0u, 1u, 5u, 64u, 300u}) {
            const std::string content = memory_card().files["file"] = text(200);
            std::vector<u8> buffer(size);
            EFileBuf f;
            f.setbuf(buffer.data(), size);
            ASSERT_EQ(f.open("cf:file", 'r'), 0);
            EXPECT_EQ(f.sputc('x'), -1);
            EXPECT_EQ(f.xsputn("x", 1), 0u) << "it was opened for reading";
            u32 at = 0;
            // The model's next byte, or -1 at the end and beyond it.
            auto next = [&] { return at < content.size() ? int(u8(content[at])) : -1; };
            for (int step = 0; step < 5000; ++step) {
                const u32 n = below(40);
                switch (below(7)) {
                    case 0:
                        ASSERT_EQ(f.sgetc(), next());
                        break;
                    case 1: {
                        ASSERT_EQ(f.sbumpc(), next());
                        at += next() != -1;
                        break;
                    }
                    case 2: {
                        std::string got(n, 0);
                        got.resize(f.xsgetn(got.data(), n));
                        // substr() throws for a start beyond the end, and seeks do lead there,
                        // hence the condition.
                        ASSERT_EQ(got, at < content.size() ? content.substr(at, n) : "");
                        at += u32(got.size());
                        break;
                    }
                    case 3:
                        // Up to 219 in a file of 200 bytes: a seek beyond the end succeeds, and
                        // the reads after it find nothing.
                        ASSERT_EQ(f.seek(at = below(220), 0), at);
                        break;
                    case 4:
                        ASSERT_EQ(f.seek(n, 1), at += n);
                        break;
                    case 5:
                        // Seeking from the end isn't done: the answer is the old position, and the
                        // following steps go on from there.
                        ASSERT_EQ(f.seek(n, 2), at);
                        break;
                    // A byte can be put back only if it is the one before the position. At 200,
                    // the end, the last byte is accepted and the position becomes 199; at 0 or
                    // from 201 on both calls must fail. The wrong byte, c + 1, is tried first and
                    // may not move the position.
                    case 6: {
                        const bool before = at && at <= content.size();
                        const u8 c = u8(before ? content[at - 1] : 0);
                        ASSERT_EQ(f.sputbackc(u8(c + 1)), -1);
                        ASSERT_EQ(f.sputbackc(c), before ? c : -1);
                        at -= before;
                    }
                }
            }
        }
    });
}

TEST_F(FileStreamTest, WritesWhateverTheBufferAndTheOrderOfCalls) {
    run_with_card([] {
        for (const u32 size : {0u, 1u, 5u, 64u}) {
            // The old content has to vanish with the open, since the model starts empty.
            memory_card().files["file"] = "what was there before";
            std::string expected;
            std::vector<u8> buffer(size);
            EFileBuf f;
            ASSERT_EQ(f.open("cf:file", 'w'), 0);
            f.setbuf(buffer.data(), size);
            EXPECT_EQ(f.sgetc(), -1);
            u32 at = 0;
            // Does the write on the model and hands the data on for the real call. With 10 bytes
            // there, 5 bytes at position 8 overwrite two and make the string 13 long.
            auto write = [&](const std::string& data) {
                expected.resize(std::max(expected.size(), at + data.size()));
                expected.replace(at, data.size(), data);
                at += u32(data.size());
                return data;
            };
            for (int step = 0; step < 2000; ++step) {
                switch (below(8)) {
                    case 0:
                        // The + 1 allows the very end, but nothing beyond it, so replace() in
                        // write() stays within the string.
                        ASSERT_EQ(f.seek(at = below(u32(expected.size()) + 1), 0), at);
                        break;
                    case 1: {
                        const std::string data = write(text(below(20)));
                        ASSERT_EQ(f.xsputn(data.data(), u32(data.size())), data.size());
                        break;
                    }
                    case 2: {
                        ASSERT_EQ(f.sync(), 0);
                        ASSERT_EQ(memory_card().files["file"], expected);
                        break;
                    }
                    // Five of the eight numbers end here, so that single bytes often fill the
                    // buffer.
                    default:
                        ASSERT_NE(f.sputc(u8(write(text(1))[0])), -1);
                }
            }
            ASSERT_EQ(f.close(), 0);
            EXPECT_EQ(memory_card().files["file"], expected);
        }
    });
}

TEST_F(FileStreamTest, AFullCardIsNoticedByTheLastCall) {
    run_with_card([] {
        memory_card().largest_file = 10;
        u8 buffer[8];
        EFileBuf f;
        f.setbuf(buffer, sizeof buffer);
        ASSERT_EQ(f.open("cf:file", 'w'), 0);
        EXPECT_EQ(f.xsputn("012345", 6), 6u);
        // Eleven bytes for a card that takes ten. The last one is accepted into the buffer, so its
        // loss can't show before close().
        for (const char c : {'6', '7', '8', '9', 'a'}) EXPECT_EQ(f.sputc(u8(c)), c);
        EXPECT_EQ(f.close(), -1);
        EXPECT_EQ(memory_card().files["file"], "0123456789");

        ASSERT_EQ(f.open("cf:file", 'w'), 0);
        // Here the call itself tells that two bytes are missing, so close() has nothing more to
        // report. The failure of the previous file doesn't carry over either.
        EXPECT_EQ(f.xsputn("0123456789ab", 12), 10u);
        EXPECT_EQ(f.close(), 0);

        ASSERT_EQ(f.open("cf:file", 'w'), 0);
        f.setbuf(buffer, sizeof buffer);
        EXPECT_EQ(f.xsputn("0123456789", 10), 10u);
        EXPECT_EQ(f.sputc('a'), 'a');
        // The seek moves away from the byte that found no room, but close() still has to report
        // it.
        f.seek(0, 0);
        EXPECT_EQ(f.close(), -1);

        ASSERT_EQ(f.open("cf:file", 'w'), 0);
        f.setbuf(buffer, sizeof buffer);
        // At least 12 of the 20 bytes must leave the buffer of 8 while the limit is 10, so one
        // write has failed before the limit is raised. The stream has to remember that.
        for (int i = 0; i < 20; ++i) f.sputc('x');
        memory_card().largest_file = 100;
        EXPECT_EQ(f.close(), -1) << "the bytes before are missing";
    });
}

TEST_F(FileStreamTest, FileObjectsAreOnTheCard) {
    run_with_card([] {
        EFileStream f;
        const std::string longest(124, 'n');
        // A leading slash and "cf:" are dropped, but "comp:" is no device to this class and stays
        // part of the card file's name.
        for (const std::string name : {"/a", "a", "cf:a", "/cf:a", "comp:a", longest.c_str()}) {
            memory_card().files.clear();
            ASSERT_EQ(f.open(name.c_str(), 'w'), 0) << name;
            EXPECT_EQ(f.write("text", 4), 4);
            EXPECT_EQ(f.close(), 0);
            // The names for "a" have at most 5 characters, while "comp:a" has 6 and is expected
            // unchanged, like the longest one.
            const std::string expected = name.size() < 6 ? "a" : name;
            EXPECT_EQ(memory_card().files, (std::map<std::string, std::string>{{expected, "text"}}));
        }
        EXPECT_EQ(f.open((longest + "n").c_str(), 'w'), -1) << "a cut name could be another file's";
        EXPECT_EQ(memory_card().files.size(), 1u);

        char got[3] = {};
        ASSERT_EQ(f.open(longest.c_str(), 'r'), 0);
        EXPECT_EQ(f.size(), 4u);
        EXPECT_EQ(f.seek(2, 0), 2);
        EXPECT_EQ(f.read(got, 3), 2);
        EXPECT_STREQ(got, "xt");
        EXPECT_EQ(f.read(got, 1), 0);
        // Unlike an EFileBuf, this one still counts as open at its end.
        EXPECT_TRUE(f.is_open());
        f.close();
        EXPECT_FALSE(f.is_open());

        EXPECT_EQ(log_file_open("log.txt"), 0);
        log_file_write("One line\n");
        log_file_write("and another\n");
        log_file_close();
        EXPECT_EQ(memory_card().files["log.txt"], "One line\nand another\n");
    });
}

}  // namespace
}  // namespace mv

/*
 * Runs texts through the two compressing stream buffers and back, over memory buffers that stand
 * in for a file. compressed() and decompressed() do a full round with one coder, and the tests
 * vary what surrounds them: buffer sizes, one coder stacked on the other, a target that runs full,
 * and damaged input. The exact bytes of a few short texts are fixed too, since a round trip alone
 * wouldn't notice a changed format.
 */
#include "fs/streams/ecompbuf.h"

#include <memory>
#include <random>

#include "tests/support/card_test.h"
#include "tests/support/random_texts.h"

namespace mv {
namespace {

// Both coders with buffers of a size.
struct Coders {
    explicit Coders(u32 size, u32 window = 65536)
        : in(size),
          out(size),
          work(window),
          adhc(in.data(), size, out.data(), size, 0),
          lz(work.data(), window, in.data(), size, out.data(), size, 0) {}
    // The buffers must be declared before the coders, which get pointers to them when they are
    // built; resizing or copying would break those pointers. Both coders share `in` and `out`, so
    // just one of a pair can be in use at a time.
    std::vector<u8> in, out, work;
    EAdhcBuf adhc;
    ELzBuf lz;
};

// The limit for both directions: compressed data must fit into it, and decompressed() reads no
// more than this.
constexpr u32 ROOM = 1 << 20;

std::string compressed(ECompBuf& coder, const std::string& text) {
    const auto memory = std::make_unique<u8[]>(ROOM);
    EMemBuf m;
    m.attach(memory.get(), ROOM);
    coder.open(&m, 'w');
    EXPECT_EQ(coder.xsputn(text.data(), u32(text.size())), text.size());
    EXPECT_EQ(coder.finish(), 0);
    EXPECT_EQ(coder.close(), 0);
    // What was written lies between the start of the put area and the put pointer.
    return {m.pbase, m.pptr};
}

std::string decompressed(ECompBuf& coder, const std::string& data) {
    EMemBuf m;
    m.attach_content(data.data(), u32(data.size()));
    coder.open(&m, 'r');
    std::string text(ROOM, 0);
    text.resize(coder.xsgetn(text.data(), ROOM));
    // A coder that gets to the end of its data is no longer open. It may still be open if the read
    // stopped because ROOM was full.
    EXPECT_TRUE(text.size() == ROOM || !coder.is_open());
    return text;
}

std::string hex(const std::string& bytes) {
    std::string text;
    for (const char c : bytes) {
        char digits[3];
        // Without the cast a negative char would be widened with ones, and 0x80 would come out as
        // "ff".
        std::snprintf(digits, sizeof digits, "%02x", u8(c));
        text += digits;
    }
    return text;
}

std::string random_text(u32 size, u32 letters) {
    std::minstd_rand random(size + letters);
    std::string text(size, 0);
    // The product makes some values much more frequent than others. With 3 letters the results are
    // 0, 1, 2, 3, 4 and 6, and a third or more of them are 0.
    for (char& c : text) c = char(random() % letters * (random() % 3 + 1));
    return text;
}

// As the stream manager writes its state.
std::string description(u32 size) {
    std::string text;
    for (u32 id = 0; text.size() < size; ++id)
        text += "\nobj VideoStream " + std::to_string(id) +
                " {\n    width = " + std::to_string(id * 77 % 1920) +
                "\n    height = 1080\n    crop = [0, 0, 10000, 10000]\n}\n";
    return text.substr(0, size);
}

TEST(CompBuf, TheStoredFormatsAreThese) {
    static const struct {
        const char *text, *adhc, *lz;
    } cases[] = {
        {"", "0000000080", ""},
        {"a", "0000000030c0", "000161"},
        {"aa", "0000000030a8", "00026161"},
        {"aaaaaaaaaa", "0000000030bfe8", "000461616161ffff0006"},
        {"abcabcabcX", "00000000308c518f4f216080", "0006616263616263fffd0003000158"},
        {"The cat, the cat!", "000000002a0d119410631c30a3a0165f8366da10d8",
         "000d546865206361742c2074686520fff70003000121"},
    };
    // One pair serves all the cases, so each open() has to start afresh after the text before.
    Coders c(64);
    for (const auto& [text, adhc, lz] : cases) {
        EXPECT_EQ(hex(compressed(c.adhc, text)), adhc) << text;
        EXPECT_EQ(hex(compressed(c.lz, text)), lz) << text;
    }
}

TEST(CompBuf, EveryTextComesBackWhateverTheBuffers) {
    const std::string texts[] = {"",
                                 "x",
                                 random_text(3000, 256),
                                 random_text(3000, 3),
                                 description(6000),
                                 std::string(100'000, 'a'),
                                 std::string(3, '\0') + "\xFF"};
    for (const u32 size : {5u, 64u, 1024u, 65536u})
        for (const std::string& text : texts) {
            // Reading uses other buffer sizes than writing, 1024 after 5 and 7 after the rest, so
            // the stored bytes can't depend on them.
            Coders c(size), other(size == 5 ? 1024 : 7);
            EXPECT_EQ(decompressed(other.adhc, compressed(c.adhc, text)), text) << size;
            EXPECT_EQ(decompressed(other.lz, compressed(c.lz, text)), text) << size;
        }
    // A window that is smaller than the text wraps.
    Coders small(1024, 100);
    // The 6000 bytes go round a window of 100 sixty times.
    EXPECT_EQ(decompressed(small.lz, compressed(small.lz, texts[4])), texts[4]);
}

TEST(CompBuf, OneCoderOverTheOther) {
    const std::string text = description(61440);
    std::string record(20000, 0);
    EMemBuf m;
    m.attach(record.data(), u32(record.size()));
    // Two pairs are needed, since both coders are open at once and those of one pair share their
    // buffers.
    Coders upper(65536), lower(65536);
    lower.adhc.open(&m, 'w');
    upper.lz.open(&lower.adhc, 'w');
    EXPECT_EQ(upper.lz.xsputn(text.data(), u32(text.size())), text.size());
    // The upper coder closes first, because what it still holds has to go through the lower one
    // before that is finished.
    EXPECT_EQ(upper.lz.close(), 0);
    EXPECT_EQ(lower.adhc.finish(), 0);
    EXPECT_EQ(lower.adhc.close(), 0);

    lower.adhc.open(&m, 'r');
    upper.lz.open(&lower.adhc, 'r');
    // Asks for one byte more than the text has, so that output which is too long would show.
    std::string got(text.size() + 1, 0);
    got.resize(upper.lz.xsgetn(got.data(), u32(got.size())));
    EXPECT_EQ(got, text);
}

TEST(CompBuf, AStreamThatTakesNoMoreIsNoticed) {
    const std::string text = random_text(1000, 256);
    u8 memory[100];
    EMemBuf m;
    m.attach(memory, sizeof memory);
    Coders c(64), large(4096);
    c.adhc.open(&m, 'w');
    // Text with 256 letters hardly shrinks, so 100 bytes of memory and buffers of 64 are used up
    // long before the 1000 are taken.
    EXPECT_LT(c.adhc.xsputn(text.data(), 1000), 200u);
    m.attach(memory, sizeof memory);
    EXPECT_EQ(c.adhc.finish(), -1) << "there is room again, but bytes are missing";
    large.lz.open(&m, 'w');
    // The 1000 bytes fit into a buffer of 4096, so nothing has reached the full stream yet and the
    // failure shows in close().
    EXPECT_EQ(large.lz.xsputn(text.data(), 1000), 1000u);
    EXPECT_EQ(large.lz.close(), -1);
}

TEST(CompBuf, WrongStreamsEnd) {
    Coders c(64);
    // In the table above "a" is 0000000030c0. This differs from it in the third byte, and the next
    // one lacks the last byte. The lengths are given because the strings contain zeros.
    EXPECT_EQ(decompressed(c.adhc, std::string("\0\0\1\0\x30\xC0", 6)), "") << "a wrong header";
    EXPECT_EQ(decompressed(c.adhc, std::string("\0\0\0\0\x30", 5)), "") << "no end";
    const std::string good("\0\2ab", 4);
    for (const std::string& bad :
         {std::string("\0\0", 2), std::string("\xFF\xFD\0\1", 4), std::string("\xFF\xFF\0\0", 4),
          std::string("\x80\0\0\1", 4), std::string("\xFF\xFF\0", 3), std::string("\0\5", 2)})
        EXPECT_EQ(decompressed(c.lz, good + bad), "ab") << hex(bad);
}

TEST(CompBuf, SurvivesRandomTexts) {
    // The same coders read all the texts, so a damaged one also tests what it leaves behind for
    // the next.
    Coders c(1024);
    std::vector<std::string> samples;
    for (const std::string& text : {description(600), random_text(300, 9)}) {
        samples.push_back(compressed(c.adhc, text));
        samples.push_back(compressed(c.lz, text));
    }
    read_random_texts(samples, [&](const char* text, unsigned length) {
        for (ECompBuf* coder : {static_cast<ECompBuf*>(&c.adhc), static_cast<ECompBuf*>(&c.lz)}) {
            EMemBuf m;
            m.attach_content(text, length);
            coder->open(&m, 'r');
            // A few damaged bytes could stand for a very long text, so reading stops after 5000
            // bytes if no end comes first.
            for (int left = 5000; left && coder->sbumpc() != -1;) --left;
        }
    });
}

using CompBufOnCard = CardTest;

TEST_F(CompBufOnCard, ClosesOnce) {
    run([] {
        Coders c(64);
        EXPECT_EQ(decompressed(c.adhc, compressed(c.adhc, "text")), "text");
        // Reading to the end has already made is_open() false, yet the first close() still
        // succeeds and the second is the one refused.
        EXPECT_EQ(c.adhc.close(), 0);
        EXPECT_EQ(c.adhc.sgetc(), -1);
        EXPECT_EQ(c.adhc.close(), -1);
        EXPECT_TRUE(printed("ECompBuf::close allready closed(0x")) << lines();
    });
}

}  // namespace
}  // namespace mv

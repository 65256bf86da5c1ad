/*
 * Checks the shared reading and writing of EStreamBuf through a small subclass with tiny buffers,
 * and then EMemBuf, which keeps everything in one block of memory. The base calls underflow() when
 * its get area is empty and overflow() when its put area is full, so areas of three and four bytes
 * make even short transfers cross several refills.
 */
#include "fs/streams/stream_buf.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

namespace mv {
namespace {

// Reads "abcdefgh" three bytes at a time; what is written goes out four bytes at a time, twelve in all.
class Chunks : public EStreamBuf {
  public:
    u8 in[3], out[4];
    const char* source = "abcdefgh";
    std::string sent;

    Chunks() {
        pbase = pptr = out;
        epptr = out + sizeof out;
    }
    bool is_open() const override { return true; }
    int underflow() override {
        if (!*source) return -1;
        eback = gptr = egptr = in;
        while (*source && egptr < in + sizeof in) *egptr++ = u8(*source++);
        return *gptr;
    }
    int overflow(int c) override {
        // Refuses before anything is sent, so the put area stays full and the next byte is refused
        // as well.
        if (sent.size() + size_t(pptr - pbase) > 12) return -1;
        sent.append(pbase, pptr);
        pptr = pbase;
        // -1 means that there is no byte to add, which is how sync() empties the area.
        if (c != -1) *pptr++ = u8(c);
        return 0;
    }
    int sync() override { return overflow(-1); }
};

TEST(StreamBuf, ReadsAcrossRefills) {
    Chunks s;
    char got[10] = {};
    EXPECT_EQ(s.sbumpc(), 'a');
    EXPECT_EQ(s.sgetc(), 'b');
    EXPECT_EQ(s.sputbackc('x'), -1);
    // Just the byte that was read can be put back; 'x' was refused above.
    EXPECT_EQ(s.sputbackc('a'), 'a');
    EXPECT_EQ(s.xsgetn(got, 5), 5u);
    EXPECT_STREQ(got, "abcde");
    EXPECT_EQ(s.xsgetn(got, 9), 3u);
    EXPECT_EQ(std::memcmp(got, "fgh", 3), 0);
    EXPECT_EQ(s.sbumpc(), -1);
}

TEST(StreamBuf, WritesAcrossFullPutAreas) {
    Chunks s;
    EXPECT_EQ(s.sputc('0'), '0');
    EXPECT_EQ(s.xsputn("123456789", 9), 9u);
    EXPECT_EQ(s.sync(), 0);
    EXPECT_EQ(s.sent, "0123456789");
    // Ten bytes have gone out. Four more fit into the put area, but sending them would make 14,
    // over the limit of 12.
    EXPECT_EQ(s.xsputn("abcdef", 6), 4u) << "the stream takes no more when its put area is full";
}

TEST(MemBuf, ReadsBackWhatWasWritten) {
    char memory[12], got[12];
    EMemBuf m;
    EXPECT_FALSE(m.is_open());
    EXPECT_EQ(m.attach(nullptr, 12), nullptr);
    EXPECT_EQ(m.attach(memory, 0), nullptr);
    EXPECT_EQ(m.setbuf(memory, sizeof memory), &m);
    EXPECT_EQ(m.setbuf(got, sizeof got), nullptr) << "it has a buffer already";
    EXPECT_EQ(m.sbumpc(), -1);

    EXPECT_EQ(m.open('w'), &m);
    EXPECT_EQ(m.xsputn("0123456789", 10), 10u);
    EXPECT_EQ(m.open('r'), &m);
    EXPECT_EQ(m.xsgetn(got, sizeof got), 10u);
    EXPECT_EQ(std::memcmp(got, "0123456789", 10), 0);
    EXPECT_EQ(m.sbumpc(), -1);

    // Ten of the 12 bytes are in use. Opening for reading went back to the start for reads, but
    // writes go on behind what is there.
    EXPECT_EQ(m.xsputn("\xFF-cd", 4), 2u) << "a full buffer takes no more";
    EXPECT_EQ(m.sputc('c'), -1);
    // The byte 0xFF comes back as 255, distinct from the -1 that marks the end.
    EXPECT_EQ(m.sbumpc(), 0xFF) << "the readable end follows the write pointer";
    EXPECT_EQ(m.open('a'), nullptr);
}

TEST(MemBuf, SeekStaysWithinWhatWasWritten) {
    char memory[8], got[8];
    EMemBuf m;
    m.attach(memory, sizeof memory);
    m.xsputn("abc", 3);
    m.open('r');
    EXPECT_EQ(m.seek(1), 0);
    EXPECT_EQ(m.sbumpc(), 'b');
    // Three bytes were written, so 3 is the very end. 4 lies within the memory but behind the
    // text, and the largest offset would wrap if it were simply added to a pointer.
    for (u32 offset : {3u, 4u, 8u, 100u, 0xFFFFFFFFu}) {
        m.seek(offset);
        EXPECT_EQ(m.sbumpc(), -1) << offset;
        EXPECT_EQ(m.xsgetn(got, sizeof got), 0u) << offset;
    }
}

}  // namespace
}  // namespace mv

#include "fs/settings/nv_buf.h"

#include <string>

#include "fs/settings/nvcfg.h"
#include "tests/support/card_test.h"
#include "tests/support/storage/card_flash.h"

namespace mv {
namespace {

class NvBufTest : public CardTest {
  protected:
    void run_with_settings(Body body) {
        run([&] {
            open_settings();
            clear_console();
            body();
        });
    }
    static std::string rest(ENVBuf& b) {
        std::string text;
        for (int c; (c = b.sbumpc()) != -1;) text += char(c);
        return text;
    }
};

TEST_F(NvBufTest, OnlyACommitStoresTheRecord) {
    run_with_settings([] {
        u8 buffer[100];
        ENVBuf b;
        EXPECT_EQ(b.setbuf(buffer, sizeof buffer), &b);
        EXPECT_EQ(b.open(5200, 'r'), -1) << "there is none yet";
        EXPECT_FALSE(b.is_open());

        ASSERT_EQ(b.open(5200, 'w'), 0);
        EXPECT_EQ(b.xsputn("lost", 4), 4u);
        b.cancel();
        EXPECT_EQ(b.open(5200, 'r'), -1);

        ASSERT_EQ(b.open(5200, 'w'), 0);
        EXPECT_EQ(b.xsputn("0123456789", 10), 10u);
        EXPECT_EQ(rest(b), "");
        EXPECT_EQ(b.commit(), 0);
        b.cancel();
        EXPECT_EQ(b.commit(), 0);

        ASSERT_EQ(b.open(5200, 'r'), 0);
        EXPECT_EQ(b.sbumpc(), '0');
        EXPECT_EQ(nvcfg_store(5200, "new", 3), 0);
        EXPECT_EQ(rest(b), "123456789");
        EXPECT_EQ(b.reload(), 3);
        EXPECT_EQ(rest(b), "new");
        EXPECT_EQ(b.sputc('x'), -1) << "it was opened for reading";
        EXPECT_EQ(b.commit(), 0);
        EXPECT_EQ(b.open(5201, 'r'), -1);
        EXPECT_FALSE(b.is_open()) << "the record before is closed all the same";
        EXPECT_EQ(rest(b), "");
        char stored[10];
        EXPECT_EQ(nvcfg_read(5200, stored, sizeof stored), 3);
    });
}

TEST_F(NvBufTest, WhatDoesNotFitIsReported) {
    run_with_settings([] {
        static u8 buffer[0x10000];
        ENVBuf b;
        EXPECT_EQ(b.setbuf(buffer, 0x10000), nullptr);
        EXPECT_NE(lines().find(", streamsize 65536): streamsize too large (>= 64Kb)\n"), std::string::npos)
            << lines();
        clear_console();
        b.setbuf(buffer, 100);
        ASSERT_EQ(b.open(7, 'w'), 0);
        EXPECT_EQ(b.xsputn(std::string(100, 'x').data(), 100), 100u);
        EXPECT_EQ(lines(), "");
        EXPECT_EQ(b.sputc('y'), -1);
        EXPECT_EQ(lines(), "NVBUF OVERFLOW[7]\n");
        EXPECT_EQ(b.commit(), 0);
        EXPECT_EQ(nvcfg_read(7, buffer, sizeof buffer), 100);
    });
}

}  // namespace
}  // namespace mv

/*
 * Checks the helpers that turn addresses and error codes into text and back, the slot allocator,
 * and the log printer. The helpers are plain functions called directly, with literal values in and
 * out. The log tests need a clock, a current thread and a console, so they run on CardTest and
 * look for their line among what was printed.
 */
#include "net/netutil.h"

#include "bsp/time/tod.h"
#include "bsp/time/ts_printf.h"
#include "tests/support/card_test.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {
namespace {

TEST(NetUtil, AddressesAsText) {
    // The pointer is kept on purpose: inet_ntoa reuses its storage, and this checks that eight
    // results can be in use at once.
    const char* const first = inet_ntoa(0x0A010203);
    EXPECT_STREQ(first, "10.1.2.3");
    for (u32 i = 0; i < 7; ++i) inet_ntoa(0xFFFFFFFF - i);
    EXPECT_STREQ(first, "10.1.2.3") << "overwritten by the seven calls after it";
    EXPECT_STREQ(inet_ntoa(0xFFFFFFFF), "255.255.255.255");

    EXPECT_EQ(inet_addr("10.1.2.3"), 0x0A010203u);
    // Any of these separators will do, and the fifth number is ignored.
    EXPECT_EQ(inet_addr("10/1 2-3.4"), 0x0A010203u);
    // Parts are added, not masked: 300 is 0x12C, so its carry turns the 3 before it into 4.
    EXPECT_EQ(inet_addr("1.2.3.300"), 0x0102042Cu);
    EXPECT_EQ(inet_addr("192.168"), 0xC0A80000u);
    EXPECT_EQ(inet_addr(""), 0u);
}

TEST(NetUtil, RefusesUnsoundAddresses) {
    u32 address = 7;
    for (const char* text : {"", "1.2.3", "1..2.3", "1.2.3.", "1.2.3.256", "1.2.3.2560", "1.2.3.4294967297",
                             "1,2,3,4", " 1.2.3.4", "1.2.3.a"}) {
        EXPECT_EQ(inet_aton(text, &address), 0) << text;
    }
    EXPECT_EQ(address, 7u);
    // A suffix behind a slash is accepted, unlike the letter in "1.2.3.a".
    EXPECT_EQ(inet_aton("192.168.0.255/24", &address), 1);
    EXPECT_EQ(address, 0xC0A800FFu);

    u8 mac[6] = {9, 9, 9, 9, 9, 9};
    for (const char* text :
         {"00-11-22-aa-bb-cc", "00:11:22:aa:bb", "00:11:22:aa:bb:100", "00:11:22:aa:bb:", "0g:1:2:3:4:5"}) {
        EXPECT_EQ(ether_aton(text, mac), -1) << text;
    }
    EXPECT_EQ(mac[0], 9);
    EXPECT_EQ(ether_aton("00:11:22:aA:B:cc", mac), 0);
    EXPECT_EQ(memcmp(mac, "\x00\x11\x22\xAA\x0B\xCC", 6), 0);
}

TEST(NetUtil, ErrorTexts) {
    EXPECT_STREQ(strerror(1), "timeout");
    EXPECT_STREQ(strerror(12), "invalid parameter");
    EXPECT_STREQ(strerror(25), "no such device or address");
    EXPECT_STREQ(strerror(32), "resource busy");
    for (int code : {0, 33, -1}) EXPECT_STREQ(strerror(code), "unknown");
}

TEST(NetUtil, SlotsGoRound) {
    u32 used[4] = {}, count = 0, cursor = 0;
    auto alloc = [&] { return slot_alloc(4, used, &count, &cursor); };
    for (int slot : {0, 1, 2, 3, -1}) EXPECT_EQ(alloc(), slot);
    slot_free(1, used, &count);
    slot_free(1, used, &count);  // twice is once
    EXPECT_EQ(count, 3u);
    EXPECT_EQ(alloc(), 1);
    // The last slot given was 1, so the search meets 2 first, passes 3, which is taken, and wraps
    // to 0.
    slot_free(0, used, &count);
    slot_free(2, used, &count);
    EXPECT_EQ(alloc(), 2) << "the search begins at the last slot";
    EXPECT_EQ(alloc(), 0);
    EXPECT_EQ(alloc(), -1);
}

using NetUtilOnTheCard = CardTest;

TEST_F(NetUtilOnTheCard, LogLinesCarryTimeAndThread) {
    run([] {
        // The three whole days drop out of the printed time, and 1000 microseconds show as .0010.
        tod_set({86400 * 3 + 9 * 3600 + 5 * 60 + 7, 1000});
        ts_printf("link %s\n", "up");
        puts("");
        EXPECT_TRUE(printed(" 9:05:07.0010")) << console();
        EXPECT_TRUE(printed(" [test]: link up\r\n")) << console();

        // The sixteen bytes bring no terminator along, so the prefix has to stop by length.
        memcpy(kthread_self()->name, "sixteen letters!", 16);
        ts_printf("%d.", 1);
        EXPECT_TRUE(printed("[sixteen letters!]: 1.")) << console();

        clear_console();
        static u32 taken;
        ts_print_hook = [](const char*, format_args args) { taken = args.count; };
        ts_printf("%d %d", 1, 2);
        EXPECT_EQ(taken, 2u);
        EXPECT_EQ(console(), "");
    });
}

TEST_F(NetUtilOnTheCard, LogLinesBeforeTheFirstThread) {
    end_of_boot([] { ts_printf("early"); });
    EXPECT_TRUE(printed(" []: early")) << console();
}

}  // namespace
}  // namespace mv

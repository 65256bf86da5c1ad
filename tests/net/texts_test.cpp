// The texts of result codes, and length-prefixed texts.
#include "net/netutil.h"
#include "net/pstring.h"
#include "net/services/error_codes.h"
#include "tests/support/card_test.h"

namespace mv {
namespace {

using NetTextsTest = CardTest;

TEST_F(NetTextsTest, NamesEveryCodeAndNoOther) {
    run([] {
        for (u32 code = 0; code <= 40; ++code) EXPECT_EQ(ctlerr_entry(code)->code, code);
        EXPECT_EQ(ctlerr_entry(41), nullptr);
        EXPECT_STREQ(ctlerr_description(0), "Success");
        EXPECT_STREQ(ctlerr_description(6), "Window does not exist");
        EXPECT_STREQ(ctlerr_description(41), "Unknown error code");
        EXPECT_STREQ(errno_name(NET_ADDRESS_NOT_AVAILABLE), "EADDRNOTAVAI");
        EXPECT_STREQ(errno_name(NET_IN_PROGRESS), "EINPROGRESS");
        for (const int code : {-1, 23}) EXPECT_STREQ(errno_name(code), "Unknown");
        clear_console();
        ctlerr_print("set", 30);
        ctlerr_print(nullptr, 0);
        EXPECT_EQ(lines(), "set: System is locked(30)\nOK(0)\n");
    });
}

TEST_F(NetTextsTest, PacksTextsAsFarAsTheyFit) {
    run([] {
        const std::string longest(254, 'x'), too_long(255, 'y');
        const char* const texts[] = {"ab", "c", longest.c_str(), "", too_long.c_str()};
        const char* found[5];
        char packed[600];
        EXPECT_EQ(pstring_pack(packed, 6, texts, 5), 4u);
        EXPECT_EQ(pstring_pack(packed, 7, texts, 5), 7u);
        ASSERT_EQ(pstring_pack(packed, sizeof packed, texts, 5), 265u);
        EXPECT_EQ(pstring_len(packed + 7), 255u);
        EXPECT_EQ(pstring_unpack(packed, 265, found, 1), 1u);
        EXPECT_EQ(pstring_unpack(packed, 262, found, 5), 2u);
        ASSERT_EQ(pstring_unpack(packed, 265, found, 5), 4u);
        for (int i = 0; i < 4; ++i) EXPECT_STREQ(found[i], texts[i]);

        std::string text = too_long + '\0', longer = too_long + "y";
        EXPECT_EQ(pstring_from_cstr(text.data()), 0);
        EXPECT_EQ(text, "\xFF" + too_long);
        EXPECT_EQ(pstring_from_cstr(longer.data()), -1);
        clear_console();
        pstring_selftest();
        EXPECT_EQ(lines(), "len of pstring 12\nnum_args 3\n");
    });
}

}  // namespace
}  // namespace mv

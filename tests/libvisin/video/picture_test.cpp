/*
 * Checks three picture helpers: the average level worked out from a sum of luma, the check of a
 * captured WSS word, and the packing of scaler geometry into registers.
 */
#include <map>

#include "libvisin/video/apl.h"
#include "libvisin/video/scaler_window.h"
#include "libvisin/video/wss_check.h"
#include "tests/support/card_test.h"

namespace mv::visin {
namespace {

TEST(PictureLevel, RunsFromBlackToWhite) {
    const struct {
        u32 luma, plain, with_setup;
    } cases[] = {{0, 0, 75}, {16, 0, 75}, {126, 502, 539}, {235, 1000, 1000}};
    for (const auto& c : cases) {
        // The sum is that of an evenly grey picture. Luma 16 to 235 maps to 0 to 1000, so 126
        // gives 110 * 1000 / 219 = 502; with setup the scale starts at 75.
        EXPECT_EQ(apl_from_luma_sum(u64(c.luma) * 1920 * 1080, 1920, 1080, false), c.plain);
        EXPECT_EQ(apl_from_luma_sum(u64(c.luma) * 720 * 480, 720, 480, true), c.with_setup);
    }
    // No lines means no pixels to divide by, and the answer is black with setup.
    EXPECT_EQ(apl_from_luma_sum(1000, 720, 0, true), 75u);
}

TEST(WssCheck, TakesOneCheckByteAndNoticesEveryWrongBit) {
    std::vector<u32> sound;
    u16 result;
    for (u32 check = 0; check < 256; ++check) {
        const u32 capture = check << 24 | 0xF5'FA'ED;
        ASSERT_TRUE(wss_check(capture, &result));
        // A wrong check byte still returns true; 0xC000 in the result is what marks it.
        if (result == 0xC000) continue;
        EXPECT_EQ(result, 0xADA5);
        sound.push_back(capture);
    }
    ASSERT_EQ(sound.size(), 1u);
    for (u32 bit = 0; bit < 32; ++bit) {
        wss_check(sound[0] ^ 1u << bit, &result);
        EXPECT_EQ(result, 0xC000) << bit;
    }
    EXPECT_FALSE(wss_check(0, &result));
    EXPECT_EQ(result, 0);
}

TEST_F(CardTest, ScalerWindowWritesEvenWidthsAndShowsItself) {
    run([] {
        // Static, so that the lambda can reach it without a capture. Instance 2, register 1 gets
        // key 201.
        static std::map<u32, u32> registers;
        InputScalerWindow window(
            2, [](u32 instance, u32 reg, u32 value) { registers[100 * instance + reg] = value; });
        window.setInput({1, 2, true, 0, 720, 288, 8, 3, 705, 281});
        window.setOutput({4, 5, 6, false, 1, 321, 181, 330, 190});
        window.setOptions({true, false, false, true});
        window.writeWindow();
        // Widths are made even, then stored less one: 321 becomes 319 and 705 becomes 703. Heights
        // just lose one.
        EXPECT_EQ(registers,
                  (std::map<u32, u32>{{201, 319 << 11 | 703}, {202, 180 << 11 | 280}, {219, 3 << 11 | 8}}));
        clear_console();
        window.dumpInput();
        window.dumpOutput();
        window.dumpOptions();
        EXPECT_EQ(lines(),
                  "src1:ip2:int1:if0:wif720:hif288:xis8:yis3:wic705:hic281\n"
                  "strm4:lsid5:op6:int0:of1:wo321:ho181:wob330:hob190\n"
                  "osd1:thumb0:mono0:crop1\n");
    });
}

}  // namespace
}  // namespace mv::visin

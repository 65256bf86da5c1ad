/*
 * Compares digests with known vectors and with the host's sha256sum, feeding the data in pieces of
 * several sizes because the result must not depend on how it is divided. The 32-byte values are
 * then taken to hex text and back.
 */
#include "lib/util/digests/sha256.h"

#include <gtest/gtest.h>

#include <string>

#include "lib/util/digests/bytes32.h"
#include "tests/support/host.h"

namespace mv {
namespace {

std::string digest(const std::string& data, size_t piece) {
    sha256_ctx ctx;
    sha256_init(&ctx);
    for (size_t at = 0; at < data.size(); at += piece) {
        sha256_update(&ctx, data.data() + at, u32(std::min(piece, data.size() - at)));
    }
    u8 id[32];
    sha256_final(&ctx, id);
    char text[65];
    return hex_encode32(id, text);
}

TEST(Sha256, AgreesWithThePublishedVectors) {
    EXPECT_EQ(digest("", 1), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
    EXPECT_EQ(digest("abc", 3), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
}

TEST(Sha256, AgreesWithSha256sumAroundTheBlocksEnds) {
    std::string data;
    // A block has 64 bytes, and padding needs one byte and an 8-byte length: 55 still fits, 56
    // takes another block, and so do 119 and 120. Sizes must rise, as the data only grows.
    for (size_t size : {1, 55, 56, 63, 64, 65, 119, 120, 128, 100000}) {
        while (data.size() < size) data += char(data.size() * data.size() >> 3);
        const std::string expected = host("sha256sum", data).substr(0, 64);
        for (size_t piece : {1, 63, 64, 1000})
            EXPECT_EQ(digest(data, piece), expected) << size << " by " << piece;
    }
}

TEST(Sha256, CountsBeyond32Bits) {
    sha256_ctx ctx;
    sha256_init(&ctx);
    // 0xFFFFFFC0 + 65 is 2^32 + 1, so the low word wraps to 1 and carries 1.
    ctx.length_low = 0xFFFFFFC0;
    const u8 block[65] = {};
    sha256_update(&ctx, block, 65);
    EXPECT_EQ(ctx.length_low, 1u);
    EXPECT_EQ(ctx.length_high, 1u);
}

TEST(Bytes32, AreReadFromTheTextThatTheyAreWrittenAs) {
    u8 id[32], back[32];
    for (u32 i = 0; i < 32; ++i) id[i] = u8(i * 37);
    char text[65];
    const std::string digits = hex_encode32(id, text);
    EXPECT_EQ(digits.size(), 64u);
    EXPECT_TRUE(hex_decode32(back, (digits + " and more").c_str()));
    EXPECT_TRUE(bytes32_equal(id, back));

    clear32(back);
    EXPECT_TRUE(bytes32_is_zero(back));
    EXPECT_EQ(hex_encode32(back, text), std::string(64, '0'));
    // Bytes are written as they are read: 63 digits fill 31 bytes before the failure, and the last
    // keeps its 0.
    EXPECT_FALSE(hex_decode32(back, digits.substr(0, 63).c_str()));
    EXPECT_EQ(back[30], id[30]);
    EXPECT_EQ(back[31], 0);
    EXPECT_FALSE(bytes32_equal(id, back));
    EXPECT_FALSE(bytes32_is_zero(back));
}

}  // namespace
}  // namespace mv

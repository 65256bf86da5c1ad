#include "lib/util/digests/sha256.h"

#include <bit>
#include <cstring>

#include "lib/util/bytes.h"
#include "lib/util/number.h"

namespace mv {
namespace {

constexpr u32 BLOCK = 64;
constexpr u32 LENGTH_AT = BLOCK - 8;  // where the last block holds the length in bits

constexpr u32 first_hash[8] = {0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a,
                               0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19};
constexpr u32 round_constants[64] = {
    0x428a2f98, 0x71374491, 0xb5c0fbcf, 0xe9b5dba5, 0x3956c25b, 0x59f111f1, 0x923f82a4, 0xab1c5ed5,
    0xd807aa98, 0x12835b01, 0x243185be, 0x550c7dc3, 0x72be5d74, 0x80deb1fe, 0x9bdc06a7, 0xc19bf174,
    0xe49b69c1, 0xefbe4786, 0x0fc19dc6, 0x240ca1cc, 0x2de92c6f, 0x4a7484aa, 0x5cb0a9dc, 0x76f988da,
    0x983e5152, 0xa831c66d, 0xb00327c8, 0xbf597fc7, 0xc6e00bf3, 0xd5a79147, 0x06ca6351, 0x14292967,
    0x27b70a85, 0x2e1b2138, 0x4d2c6dfc, 0x53380d13, 0x650a7354, 0x766a0abb, 0x81c2c92e, 0x92722c85,
    0xa2bfe8a1, 0xa81a664b, 0xc24b8b70, 0xc76c51a3, 0xd192e819, 0xd6990624, 0xf40e3585, 0x106aa070,
    0x19a4c116, 0x1e376c08, 0x2748774c, 0x34b0bcb5, 0x391c0cb3, 0x4ed8aa4a, 0x5b9cca4f, 0x682e6ff3,
    0x748f82ee, 0x78a5636f, 0x84c87814, 0x8cc70208, 0x90befffa, 0xa4506ceb, 0xbef9a3f7, 0xc67178f2};

constexpr u32 mix(u32 v, int a, int b, int c) { return std::rotr(v, a) ^ std::rotr(v, b) ^ std::rotr(v, c); }
constexpr u32 mix_shifted(u32 v, int a, int b, int c) { return std::rotr(v, a) ^ std::rotr(v, b) ^ v >> c; }

}  // namespace

void sha256_init(sha256_ctx* ctx) {
    ctx->length_low = ctx->length_high = 0;
    memcpy(ctx->hash, first_hash, sizeof first_hash);
}

void sha256_transform(sha256_ctx* ctx, const u8 block[64]) {
    u32 w[16];  // the last 16 words of the message schedule
    u32 s[8];   // the working variables a to h; each round moves their names by one
    memcpy(s, ctx->hash, sizeof s);
#pragma GCC unroll 64
    for (u32 i = 0; i < 64; ++i) {
        if (i < 16) {
            w[i] = load_be32(block + 4 * i);
        } else {
            w[i % 16] += mix_shifted(w[(i - 15) % 16], 7, 18, 3) + w[(i - 7) % 16] +
                         mix_shifted(w[(i - 2) % 16], 17, 19, 10);
        }
        const u32 a = s[(64 - i) % 8], b = s[(65 - i) % 8], c = s[(66 - i) % 8];
        const u32 e = s[(68 - i) % 8], f = s[(69 - i) % 8], g = s[(70 - i) % 8];
        u32 &d = s[(67 - i) % 8], &h = s[(71 - i) % 8];
        h += mix(e, 6, 11, 25) + ((e & f) ^ (~e & g)) + round_constants[i] + w[i % 16];
        d += h;
        h += mix(a, 2, 13, 22) + ((a & b) ^ (a & c) ^ (b & c));
    }
    for (u32 i = 0; i < 8; ++i) ctx->hash[i] += s[i];
}

void sha256_update(sha256_ctx* ctx, const void* data, u32 length) {
    const u8* from = static_cast<const u8*>(data);
    u32 used = ctx->length_low % BLOCK;
    ctx->length_low += length;
    ctx->length_high += ctx->length_low < length;
    while (length) {
        const u32 taken = min(length, BLOCK - used);
        if (taken == BLOCK) {
            sha256_transform(ctx, from);
        } else {
            memcpy(ctx->block + used, from, taken);
            if (used + taken == BLOCK) sha256_transform(ctx, ctx->block);
        }
        from += taken;
        length -= taken;
        used = 0;
    }
}

void sha256_final(sha256_ctx* ctx, u8 digest[32]) {
    static constexpr u8 padding[BLOCK] = {0x80};
    const u64 bits = (u64(ctx->length_high) << 32 | ctx->length_low) * 8;
    const u32 used = ctx->length_low % BLOCK;
    sha256_update(ctx, padding, (used < LENGTH_AT ? LENGTH_AT : LENGTH_AT + BLOCK) - used);
    u8 length[8];
    store_be64(length, bits);
    sha256_update(ctx, length, sizeof length);
    for (u32 i = 0; i < 8; ++i) store_be32(digest + 4 * i, ctx->hash[i]);
}

}  // namespace mv

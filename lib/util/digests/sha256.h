// SHA-256 over a stream of bytes: init, any number of updates, final.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct sha256_ctx {
    u32 length_low, length_high;  // bytes so far
    u32 hash[8];
    u8 block[64];
};

void sha256_init(sha256_ctx* ctx);
void sha256_update(sha256_ctx* ctx, const void* data, u32 length);
void sha256_final(sha256_ctx* ctx, u8 digest[32]);
void sha256_transform(sha256_ctx* ctx, const u8 block[64]);

}  // namespace mv

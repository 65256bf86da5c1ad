// LZ coding for small texts: runs of bytes as they are, and matches with what came before. Both sides keep
// the last bytes in a window, memory of the caller's. Lengths say what there is and come back as what was
// used; the end of the input ends the stream.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct lz_t {
    u8* window;  // a ring
    u32 size, start, fill;
    bool encoding;
    u32 run, match, distance;  // decoder: what is left of the current token
};

void lz_init_encoder(lz_t* z, void* window, u32 size);
void lz_init_decoder(lz_t* z, void* window, u32 size);
// 0, or less when the coder is set up for the other or the next token is wrong.
int lz_encode(lz_t* z, const u8* in, u32* in_length, u8* out, u32* out_length);
int lz_decode(lz_t* z, const u8* in, u32* in_length, u8* out, u32* out_length);

}  // namespace mv

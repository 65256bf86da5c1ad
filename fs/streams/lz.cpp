#include "fs/streams/lz.h"

#include <assert.h>

#include <cstring>

#include "lib/util/bytes.h"
#include "lib/util/number.h"

namespace mv {

// A token begins with a word: the length of a run, or minus the distance of a match, whose length follows.
constexpr u32 MAX_RUN = 32767, MAX_DISTANCE = 32766, MAX_MATCH = 65535;
constexpr int WRONG_MODE = -1, WRONG_TOKEN = -3;

static void init(lz_t* z, void* window, u32 size, bool encoding) {
    assert(window && size);
    *z = {};
    z->window = static_cast<u8*>(window);
    z->size = size;
    z->encoding = encoding;
}
void lz_init_encoder(lz_t* z, void* window, u32 size) { init(z, window, size, true); }
void lz_init_decoder(lz_t* z, void* window, u32 size) { init(z, window, size, false); }

static void append(lz_t* z, u8 byte) {
    z->window[(z->start + z->fill) % z->size] = byte;
    if (z->fill < z->size) {
        ++z->fill;
    } else {
        z->start = (z->start + 1) % z->size;
    }
}

// The byte so far back in the window.
static u8 back(const lz_t* z, u32 distance) {
    const u32 at = z->start + z->fill - distance;
    return z->window[at < z->size ? at : at - z->size];
}

// ---- Encoder

namespace {
struct lz_input {
    const lz_t* z;
    const u8* next;
    u32 left;

    // The byte at an offset from the next one; what lies before that is in the window.
    u8 operator[](s32 i) const { return i < 0 ? back(z, u32(-i)) : next[i]; }

    // The longest match, the nearest of equal ones.
    u32 match(u32* distance) const {
        u32 best = 0;
        const u32 most = min(left, MAX_MATCH);
        for (u32 d = 1; d <= min(z->fill, MAX_DISTANCE) && best < most; ++d) {
            if ((*this)[s32(best - d)] != next[best]) continue;
            u32 length = 0;
            while (length < most && (*this)[s32(length - d)] == next[length]) ++length;
            if (length <= best) continue;
            best = length;
            *distance = d;
        }
        return best;
    }

    // Whether the four bytes up to an offset came before.
    bool repeats(s32 last) const {
        const s32 reach = min(last - 3 + s32(z->fill), s32(MAX_DISTANCE));
        for (s32 d = 1; d <= reach; ++d) {
            s32 i = last;
            while (i > last - 4 && (*this)[i] == (*this)[i - d]) --i;
            if (i == last - 4) return true;
        }
        return false;
    }
    u32 run() const {
        const u32 most = min(left, MAX_RUN);
        for (u32 n = 1; n < most; ++n) {
            if (repeats(s32(n))) return n;
        }
        return most;
    }
};
}  // namespace

int lz_encode(lz_t* z, const u8* in, u32* in_length, u8* out, u32* out_length) {
    const u32 room = *out_length;
    u32 taken = 0, made = 0;
    while (z->encoding && taken < *in_length && room - made >= 5) {
        const lz_input input{z, in + taken, *in_length - taken};
        u32 distance = 0, n = input.match(&distance);
        if (n) {
            store_be16(out + made, u16(-distance));
            store_be16(out + made + 2, u16(n));
            made += 4;
        } else {
            n = input.run();
            if (n > room - made - 2) {
                if (made) break;
                n = room - 2;
            }
            store_be16(out + made, u16(n));
            memcpy(out + made + 2, in + taken, n);
            made += 2 + n;
        }
        for (; n; --n) append(z, in[taken++]);
    }
    *in_length = taken;
    *out_length = made;
    return z->encoding ? 0 : WRONG_MODE;
}

// ---- Decoder

// Reads a token; returns the bytes that it takes, 0 when there are too few, or less than 0.
static int read_token(lz_t* z, const u8* in, u32 left) {
    if (left < 2) return 0;
    const u16 word = load_be16(in);
    if (word && word <= MAX_RUN) {
        z->run = word;
        return 2;
    }
    const u32 distance = 0x10000 - word;
    if (distance > min(z->fill, MAX_DISTANCE)) return WRONG_TOKEN;
    if (left < 4) return 0;
    const u32 length = load_be16(in + 2);
    if (!length) return WRONG_TOKEN;
    z->distance = distance;
    z->match = length;
    return 4;
}

int lz_decode(lz_t* z, const u8* in, u32* in_length, u8* out, u32* out_length) {
    if (z->encoding) return WRONG_MODE;
    u32 taken = 0, made = 0;
    int token = 1;
    while (made < *out_length) {
        if (z->match) {
            --z->match;
            out[made] = back(z, z->distance);
        } else if (z->run && taken < *in_length) {
            --z->run;
            out[made] = in[taken++];
        } else {
            if (z->run || (token = read_token(z, in + taken, *in_length - taken)) <= 0) break;
            taken += u32(token);
            continue;
        }
        append(z, out[made++]);
    }
    *in_length = taken;
    *out_length = made;
    return token < 0 && !made ? token : 0;
}

}  // namespace mv

// Adaptive Huffman coding: both sides begin with the same small tree and change it alike with every byte. A
// stream is four zero bytes, then codes from the most significant bit on, the last one that of END. Lengths
// say what there is and come back as what was used; a call may end anywhere within a code.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct adhc_t {
    static constexpr u32 MAX = 256;  // symbols from here on are not bytes
    enum : u16 { NYT = MAX, END, INTERNAL_NODE };

    // The tree's nodes by falling weight, the root first. Siblings are neighbours, the right one in front,
    // and keep their places when what hangs there is exchanged.
    struct node_t {
        u32 weight;
        u16 symbol;
        u16 right;  // INTERNAL_NODE: its children are here and behind
        u16 parent;
    } nodes[(MAX + 2) * 2];
    u32 next_allocation_node;
    u16 leaf[MAX + 2];  // by symbol; 0: not seen yet

    u8 byte;   // being filled or emptied
    u32 bits;  // of it, in use
    bool ended;

    u8 pending[MAX + 16];  // encoder: bits still to write, the last one first
    u32 pending_count;

    u32 header_left;  // decoder: zero bytes still to come
    u32 at;           // the node that the code has led to
    u32 raw_left;     // bits of a new byte
    u8 raw;
};

void adhc_init_encoder(adhc_t* h);
void adhc_encode(adhc_t* h, const u8* in, u32* in_length, u8* out, u32* out_length);
void adhc_finish(adhc_t* h, u8* out, u32* out_length);  // ends the stream; repeat it until nothing comes

void adhc_init_decoder(adhc_t* h);
// 1: nothing comes any more, because of the end or a bad header.
int ahuff_decode(adhc_t* h, const u8* in, u32* in_length, u8* out, u32* out_length);

}  // namespace mv

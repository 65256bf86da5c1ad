#include "fs/streams/adhc.h"

#include <assert.h>

namespace mv {

constexpr u32 HEADER_BYTES = 4, MAX = adhc_t::MAX;

// ---- The tree

static void put(adhc_t* h, u32 at, u16 symbol, u16 right) {
    h->nodes[at].symbol = symbol;
    h->nodes[at].right = right;
    if (symbol == adhc_t::INTERNAL_NODE) {
        h->nodes[right].parent = h->nodes[right + 1].parent = u16(at);
    } else {
        h->leaf[symbol] = u16(at);
    }
}

// The last node, that of NYT, becomes the parent of the symbol's leaf and of NYT.
static void split(adhc_t* h, u16 symbol) {
    const u32 inner = h->next_allocation_node - 1, leaf = inner + 1, nyt = inner + 2;
    h->next_allocation_node += 2;
    // clang-format off
    assert(h->next_allocation_node < (MAX +2) *2);
    // clang-format on
    put(h, inner, adhc_t::INTERNAL_NODE, u16(leaf));
    put(h, leaf, symbol, 0);
    put(h, nyt, adhc_t::NYT, 0);
    h->nodes[inner].weight = h->nodes[leaf].weight = 1;
    h->nodes[nyt].weight = 0;
}

static void init_tree(adhc_t* h) {
    *h = {};
    h->next_allocation_node = 1;
    split(h, adhc_t::END);
}

// Counts a node and all above it. Before its weight grows, a node takes the first place of those that weigh
// the same, unless its parent is there.
static void increment(adhc_t* h, u32 n) {
    adhc_t::node_t* const nodes = h->nodes;
    for (;; n = nodes[n].parent) {
        u32 first = n;
        while (first && nodes[first - 1].weight == nodes[n].weight) --first;
        if (first != n && first != nodes[n].parent) {
            const adhc_t::node_t one = nodes[n], other = nodes[first];
            put(h, n, other.symbol, other.right);
            put(h, first, one.symbol, one.right);
            n = first;
        }
        ++nodes[n].weight;
        if (!n) return;
    }
}

static void add_ref(adhc_t* h, u16 symbol) {
    if (h->leaf[symbol]) {
        increment(h, h->leaf[symbol]);
    } else {
        const u32 inner = h->leaf[adhc_t::NYT];
        split(h, symbol);
        increment(h, h->nodes[inner].parent);
    }
}

// ---- Encoder

static void push_bits(adhc_t* h, u32 value, u32 count) {
    for (; count; --count, value >>= 1) h->pending[h->pending_count++] = value & 1;
}

static void transmit(adhc_t* h, u16 symbol) {
    u32 n = h->leaf[symbol];
    if (!n) {
        push_bits(h, symbol, 8);
        n = h->leaf[adhc_t::NYT];
    }
    for (; n; n = h->nodes[n].parent) push_bits(h, n, 1);  // right children have odd places
}

static u32 write_pending(adhc_t* h, u8* out, u32 room) {
    u32 made = 0;
    while (h->pending_count && made < room) {
        h->byte = u8(h->byte << 1 | h->pending[--h->pending_count]);
        if (++h->bits < 8) continue;
        out[made++] = h->byte;
        h->bits = 0;
    }
    return made;
}

void adhc_init_encoder(adhc_t* h) {
    init_tree(h);
    push_bits(h, 0, HEADER_BYTES * 8);
}

void adhc_encode(adhc_t* h, const u8* in, u32* in_length, u8* out, u32* out_length) {
    u32 taken = 0, made = write_pending(h, out, *out_length);
    for (; taken < *in_length && !h->pending_count; ++taken) {
        transmit(h, in[taken]);
        add_ref(h, in[taken]);
        made += write_pending(h, out + made, *out_length - made);
    }
    *in_length = taken;
    *out_length = made;
}

void adhc_finish(adhc_t* h, u8* out, u32* out_length) {
    u32 made = write_pending(h, out, *out_length);
    if (!h->pending_count && !h->ended) {
        push_bits(h, 0, 8);  // fills the last byte, or is one of its own
        transmit(h, adhc_t::END);
        h->ended = true;
        made += write_pending(h, out + made, *out_length - made);
    }
    *out_length = made;
}

// ---- Decoder

void adhc_init_decoder(adhc_t* h) {
    init_tree(h);
    h->header_left = HEADER_BYTES;
}

// Follows the code by a bit; returns the symbol it leads to, or INTERNAL_NODE when more bits are needed.
static u16 receive(adhc_t* h, u32 bit) {
    if (h->raw_left) {
        h->raw = u8(h->raw << 1 | bit);
        return --h->raw_left ? u16(adhc_t::INTERNAL_NODE) : h->raw;
    }
    h->at = h->nodes[h->at].right + !bit;
    const u16 symbol = h->nodes[h->at].symbol;
    if (symbol == adhc_t::INTERNAL_NODE) return symbol;
    h->at = 0;
    if (symbol != adhc_t::NYT) return symbol;
    h->raw_left = 8;
    return adhc_t::INTERNAL_NODE;
}

int ahuff_decode(adhc_t* h, const u8* in, u32* in_length, u8* out, u32* out_length) {
    u32 taken = 0, made = 0;
    while (made < *out_length && !h->ended) {
        if (!h->bits) {
            if (taken == *in_length) break;
            h->byte = in[taken++];
            if (h->header_left) {
                --h->header_left;
                h->ended = h->byte != 0;
                continue;
            }
            h->bits = 8;
        }
        const u16 symbol = receive(h, h->byte >> --h->bits & 1);
        if (symbol == adhc_t::INTERNAL_NODE) continue;
        h->ended = symbol == adhc_t::END;
        if (h->ended) break;
        out[made++] = u8(symbol);
        add_ref(h, symbol);
    }
    *in_length = taken;
    *out_length = made;
    return h->ended && !made;
}

}  // namespace mv

/*
 * Hands out packet buffers from a static pool and works on the chains built of them. m_get() pops
 * a buffer off the free list and m_freem() pushes a whole chain back, both under the pool's own
 * lock. The functions that read or change a packet's contents take no lock and leave that to its
 * owner.
 */
#include "net/mbuf.h"

#include <assert.h>

#include <cstring>

#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "net/net_lock.h"
#include "zyk/kprintf.h"

namespace mv {

void mbuf_queue::push(mbuf* m) {
    m->m_nextpkt = nullptr;
    (_head ? _last->m_nextpkt : _head) = m;
    _last = m;
    ++_count;
}

mbuf* mbuf_queue::pop() {
    mbuf* const m = _head;
    if (!m) return nullptr;
    // When this empties the queue, _last keeps its old value, which push() ignores while _head is
    // null.
    _head = m->m_nextpkt;
    m->m_nextpkt = nullptr;
    --_count;
    return m;
}

// ---- The pool

static mbuf pool[MBUF_COUNT];
static constinit mbuf_queue free_list;

static checked_lock* mbuf_lock() {
    static checked_lock l;
    return &l;
}
static s32 pool_lock(const char* file, s32 line) { return lock(mbuf_lock(), file, line); }
static void pool_unlock(const char* file, s32 line, s32 token) { unlock(mbuf_lock(), file, line, token); }
using pool_guard = checked_guard<pool_lock, pool_unlock>;

void mbuf_init() {
    const pool_guard guard;
    free_list = {};
    for (mbuf& m : pool) free_list.push(&m);
}

void mbuf_sync() { const pool_guard guard; }
u32 mbuf_free_count() { return free_list.count(); }

mbuf* m_get(u32 spare) {
    const pool_guard guard;
    if (free_list.count() <= spare) return nullptr;
    mbuf* const m = free_list.pop();
    // Clears only the fields: the data area keeps the bytes of its last use.
    std::memset(m, 0, offsetof(mbuf, m_area));
    m->m_data = m->m_area;
    return m;
}

mbuf* m_get_packet(u32 length) {
    mbuf* const m = length <= MBUF_DATA_SIZE - LINK_HEADER_RESERVE ? m_get() : nullptr;
    if (!m) return nullptr;
    m->m_data += LINK_HEADER_RESERVE;
    m->m_len = s32(length);
    return m;
}

void m_freem(mbuf* m) {
    const pool_guard guard;
    // push() leaves m_next alone, so it still leads on after the buffer has joined the free list.
    for (; m; m = m->m_next) free_list.push(m);
}

mbuf* dtom(const void* inside) {
    return &pool[(static_cast<const u8*>(inside) - reinterpret_cast<const u8*>(pool)) / sizeof(mbuf)];
}

// ---- What is in a buffer

void m_adj(mbuf* m, s32 n) {
    if (n < 0) {
        m->m_len = max(m->m_len + n, 0);
    } else if (n >= m->m_len) {
        m->m_len = 0;
    } else {
        m->m_data += n;
        m->m_len -= n;
    }
}

u8* m_prepend(mbuf* m, u32 n) {
    assert(u32(m->m_data - m->m_area) >= n);
    m->m_len += s32(n);
    return m->m_data -= n;
}

void m_cat(mbuf* m, mbuf* n) {
    while (m->m_next) m = m->m_next;
    m->m_next = n;
}

u32 m_count(const mbuf* m) {
    u32 count = 0;
    for (; m; m = m->m_next) ++count;
    return count;
}

// For offset 120 and length 20 over buffers of 100 and 50 bytes, the first is skipped whole and
// leaves offset 20, and the second gives its bytes 20 to 39.
void m_copydata(const mbuf* m, u32 offset, u32 length, void* to) {
    for (u8* next = static_cast<u8*>(to); m && length; m = m->m_next) {
        const u32 skipped = min(offset, u32(m->m_len)), run = min(length, u32(m->m_len) - skipped);
        std::memcpy(next, m->m_data + skipped, run);
        offset -= skipped;
        next += run;
        length -= run;
    }
}

void m_dump(const char* label, const mbuf* m) {
    constexpr s32 ROW = 32, MOST = 256;
    const u8* const data = mtod(m);
    kprintf("%s: %p = { %p, %d }\n", label, m, static_cast<const void*>(data), m->m_len);
    for (s32 row = 0; row < min(m->m_len, MOST); row += ROW) {
        kprintf("%04x:", row);
        for (s32 i = row; i < row + ROW; ++i) {
            if (i % 2 == 0) putchar(' ');
            i < m->m_len ? kprintf("%02x", data[i]) : kprintf("  ");
        }
        kprintf("  ");
        for (s32 i = row; i < min(row + ROW, m->m_len); ++i)
            putchar(data[i] > ' ' && data[i] <= '~' ? data[i] : '.');
        putchar('\n');
    }
}

// ---- The checksum

u16 in_cksum(const void* data, u32 length) {
    const u8* bytes = static_cast<const u8*>(data);
    u64 sum = 0;
    // A 32-bit word adds the same as its two halves once the carries are folded in, because
    // 0x10000 counts as 1 there.
    for (; length >= 4; bytes += 4, length -= 4) sum += load_be32(bytes);
    // An odd last byte counts as a high byte: 12 34 56 in hex gives 0x1234 + 0x5600 = 0x6834.
    for (u32 i = 0; i < length; ++i) sum += u32(bytes[i]) << (i % 2 ? 0 : 8);
    while (sum >> 16) sum = (sum & 0xFFFF) + (sum >> 16);
    return u16(sum);
}

void in_cksum_store(u8* data, u32 length, u32 field) {
    // The field lies within the summed data, so it must be zero while the sum is made.
    store_be16(data + field, 0);
    store_be16(data + field, u16(~in_cksum(data, length)));
}

}  // namespace mv

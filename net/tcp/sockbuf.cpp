/*
 * Moves bytes through a ring whose size is a power of two. The counters run freely: the difference
 * of two is a byte count even after they wrap, and their low bits are the place in sb_data.
 * Writers advance sb_in, readers sb_out or sb_mark, and sbreserve has to come before all of it.
 */
#include "net/tcp/sockbuf.h"

#include <cstring>
#include <utility>

#include "lib/util/number.h"
#include "net/net_lock.h"

namespace mv {

void sbreserve(sockbuf* sb, u32 size) {
    sb->sb_size = u16(size);
    sb->sb_in = sb->sb_out = sb->sb_mark = 0;
    procure_object_init(&sb->sb_wait, 0);
    mutex_init(&sb->sb_mutex);
}

static void copy_out(const sockbuf* sb, u32 position, void* to, u32 length) {
    const u32 at = position & (sb->sb_size - 1u), run = min(length, sb->sb_size - at);
    std::memcpy(to, sb->sb_data + at, run);
    std::memcpy(static_cast<u8*>(to) + run, sb->sb_data, length - run);
}

u32 sbwrite_ahead(sockbuf* sb, u32 position, const void* data, u32 length) {
    // A position behind sb_in wraps to a huge gap and is refused. With a size of 16, sb_in 10 and
    // sb_out 4, 9 bytes are free, so position 12 can take 7.
    const u32 gap = position - sb->sb_in;
    if (gap >= sbspace(sb) || !length) return 0;
    length = min(length, sbspace(sb) - gap);
    const u32 at = position & (sb->sb_size - 1u), run = min(length, sb->sb_size - at);
    std::memcpy(sb->sb_data + at, data, run);
    std::memcpy(sb->sb_data, static_cast<const u8*>(data) + run, length - run);
    return length;
}

u32 sbappend(sockbuf* sb, const void* data, u32 length) {
    length = sbwrite_ahead(sb, sb->sb_in, data, length);
    sb->sb_in += length;
    return length;
}

u32 sbread(sockbuf* sb, void* to, u32 length) {
    length = min(length, sb_cc(sb));
    if (to) copy_out(sb, sb->sb_out, to, length);
    sb->sb_out += length;
    // Reading past the mark drags it along, so it never points at bytes that are gone.
    if (s32(sb->sb_mark - sb->sb_out) < 0) sb->sb_mark = sb->sb_out;
    return length;
}

u32 sbread_marked(sockbuf* sb, void* to, u32 length) {
    length = min(length, sb->sb_in - sb->sb_mark);
    if (to) copy_out(sb, sb->sb_mark, to, length);
    sb->sb_mark += length;
    return length;
}

void sbcopy_to_mbuf(mbuf* m, const sockbuf* sb, u32 offset, u32 length) {
    copy_out(sb, sb->sb_out + offset, mtod(m) + m->m_len, length);
    m->m_len += s32(length);
}

void sbwait(sockbuf* sb) {
    // Set before the net lock goes, so a wake-up in between leaves its signal for procure_one.
    sb->sb_flags = SB_WAITING;
    const net_pause pause;
    procure_one(&sb->sb_wait, "p:sbwait");
}

void sbwakeup(sockbuf* sb) {
    if (std::exchange(sb->sb_flags, 0)) procure_signal_one(&sb->sb_wait);
}

}  // namespace mv

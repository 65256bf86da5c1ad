// A socket's ring of bytes in one direction, with the means to wait for it. The net lock guards it; one
// thread at a time waits on it.
#pragma once
#include "net/mbuf.h"
#include "zyk/kmutex.h"
#include "zyk/procure.h"

namespace mv {

constexpr u32 SB_MAX = 16384;
constexpr u32 SB_WAITING = 1;  // the next wake-up clears it and signals sb_wait

struct sockbuf {
    u16 sb_size;        // a power of two; the ring holds one byte less
    u32 sb_in, sb_out;  // bytes ever written and read
    u32 sb_mark;        // a second reader's count, between the two
    u32 sb_flags;
    u32 sb_lowat;  // the bytes, or the room, that are worth a look
    procure_object sb_wait;
    kmutex_t sb_mutex;  // held through a whole send or receive; taken before the net lock
    u8* sb_data;        // SB_MAX bytes
};

void sbreserve(sockbuf* sb, u32 size);  // and empties it
inline u32 sb_cc(const sockbuf* sb) { return (sb->sb_in - sb->sb_out) & (sb->sb_size - 1u); }
inline u32 sbspace(const sockbuf* sb) { return sb->sb_size ? sb->sb_size - 1u - sb_cc(sb) : 0; }

// These return the bytes that there was room for, or that there were.
u32 sbappend(sockbuf* sb, const void* data, u32 length);
u32 sbwrite_ahead(sockbuf* sb, u32 position, const void* data, u32 length);  // sb_in stays behind it
u32 sbread(sockbuf* sb, void* to, u32 length);                               // to null: drops them
u32 sbread_marked(sockbuf* sb, void* to, u32 length);                        // they stay in the ring
void sbcopy_to_mbuf(mbuf* m, const sockbuf* sb, u32 offset, u32 length);     // behind its data

void sbwait(sockbuf* sb);  // gives up the net lock meanwhile
void sbwakeup(sockbuf* sb);
inline void sb_lock(sockbuf* sb) { mutex_lock(&sb->sb_mutex); }
inline void sb_unlock(sockbuf* sb) { mutex_unlock(&sb->sb_mutex); }

}  // namespace mv

// Joins the numbered fragments of one datagram message, which must arrive in order. Newer messages replace
// older ones; a fragment that does not fit the storage is refused, and its message never completes.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct frag_buffer {
    u32 capacity;
    u32 length;  // gathered so far
    u32 total;   // announced
    u32 messageId;
    u32 lastIndex;
    u32 window;  // an id further back than this is that of a sender who started again
    u8* storage;
};

void frag_buffer_init(frag_buffer* b, u32 window, u32 capacity, void* storage);
void frag_buffer_add(frag_buffer* b, u32 messageId, u32 fragmentIndex, u32 total, u32 length,
                     const void* data);
// Gives a complete message out, once; it stays in the storage until the next fragment comes.
bool frag_buffer_take(frag_buffer* b, u32* length, u8** data);

}  // namespace mv

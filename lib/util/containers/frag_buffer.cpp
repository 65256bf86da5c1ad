#include "lib/util/containers/frag_buffer.h"

#include <cstring>

namespace mv {

void frag_buffer_init(frag_buffer* b, u32 window, u32 capacity, void* storage) {
    *b = {capacity, 0, 0, 0, 0, window, static_cast<u8*>(storage)};
}

void frag_buffer_add(frag_buffer* b, u32 messageId, u32 fragmentIndex, u32 total, u32 length,
                     const void* data) {
    if (messageId < b->messageId) {
        if (b->messageId - messageId <= b->window) return;
        frag_buffer_init(b, b->window, b->capacity, b->storage);
    }
    const bool next = messageId == b->messageId && fragmentIndex == b->lastIndex + 1;
    const bool first = messageId > b->messageId && fragmentIndex == 0;
    if (!next && !first) return;

    const u32 start = first ? 0 : b->length;
    if (length > b->capacity - start) return;
    memcpy(b->storage + start, data, length);
    b->length = start + length;
    b->lastIndex = fragmentIndex;
    if (first) {
        b->messageId = messageId;
        b->total = total;
    }
}

bool frag_buffer_take(frag_buffer* b, u32* length, u8** data) {
    if (!b->length || b->length != b->total) return false;
    if (length) *length = b->length;
    if (data) *data = b->storage;
    b->length = 0;
    return true;
}

}  // namespace mv

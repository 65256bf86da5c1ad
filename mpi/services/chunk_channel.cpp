#include "mpi/services/chunk_channel.h"

#include <algorithm>

#include "lib/util/bytes.h"
#include "lib/util/number.h"

namespace mv {

bool ChunkChannel::send(u8 type, u8 flags, u8 more, const void* data, u32 length) {
    u32 sent = 0;
    do {
        const u32 count = min(length - sent, SIZE - HEADER);
        std::copy_n(static_cast<const u8*>(data) + sent, count, _chunk + HEADER);
        sent += count;
        _chunk[0] = type;
        _chunk[1] = flags | (sent < length ? more : 0);
        store_be16(_chunk + 2, u16(count));
        sendPlain(_chunk, HEADER + count);
        if (_chunk[1] && waitInExchange() < 0) return false;
    } while (sent < length);
    return true;
}

}  // namespace mv

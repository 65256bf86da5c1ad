// Reads a packet from front to back. Past its end there are zeros and empty stretches, and the reader has
// failed for good: so read a whole record first, then ask.
#pragma once
#include <span>

#include "lib/util/types.h"

namespace mv {

using ByteSpan = std::span<const u8>;

class ByteReader {
  public:
    explicit ByteReader(ByteSpan bytes) : _rest(bytes) {}

    ByteSpan bytes(size_t count) {
        _failed |= count > _rest.size();
        if (_failed) return {};
        const ByteSpan taken = _rest.first(count);
        _rest = _rest.subspan(count);
        return taken;
    }
    u32 number(u32 size) {  // big-endian
        u32 value = 0;
        for (const u8 byte : bytes(size)) value = value << 8 | byte;
        return value;
    }
    u8 byte() { return u8(number(1)); }
    bool failed() const { return _failed; }

  private:
    ByteSpan _rest;
    bool _failed = false;
};

}  // namespace mv

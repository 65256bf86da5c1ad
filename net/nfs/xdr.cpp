#include "net/nfs/xdr.h"

#include <cstring>

#include "lib/util/bytes.h"
#include "lib/util/number.h"

namespace mv {

void Xdr::transfer(void* bytes, u32 length) {
    if (!require(length <= _size - _position)) return;
    if (_direction == ENCODE)
        bytes ? std::memcpy(_buffer + _position, bytes, length) : std::memset(_buffer + _position, 0, length);
    else if (bytes)
        _chain ? m_copydata(_chain, _position, length, bytes)
               : (void)std::memcpy(bytes, _buffer + _position, length);
    _position += length;
}

void Xdr::fixed(void* bytes, u32 length) {
    transfer(bytes, length);
    transfer(nullptr, -_position & 3);
}

void Xdr::code(u32& value) {
    u8 bytes[4];
    store_be32(bytes, value);
    transfer(bytes, sizeof bytes);
    value = load_be32(bytes);
}

void Xdr::code(u64& value) {
    u32 high = u32(value >> 32), low = u32(value);
    (*this)(high, low);
    value = u64(high) << 32 | low;
}

void Xdr::code(bool& value) {
    u32 word = value;
    code(word);
    value = _ok && word;
}

void Xdr::opaque(void* bytes, u32& length, u32 most) {
    code(length);
    if (!require(length <= most)) length = 0;
    fixed(bytes, length);
}

void Xdr::text(char* text, u32 size) {
    u32 length = _direction == ENCODE ? u32(std::strlen(text)) : 0;
    code(length);
    const u32 kept = min(length, size - 1);
    transfer(text, kept);
    fixed(nullptr, length - kept);
    text[kept] = 0;
}

}  // namespace mv

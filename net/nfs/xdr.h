// The XDR form of values (RFC 4506). A type has one coder, `void xdr(Xdr&, T&)`, for both directions. The
// first failure stays: later calls do nothing, and whoever made the coder asks ok() at the end.
#pragma once
#include <type_traits>

#include "net/mbuf.h"

namespace mv {

class Xdr {
  public:
    enum Direction { ENCODE, DECODE };
    Xdr(Direction direction, void* buffer, u32 size)
        : _direction(direction), _buffer(static_cast<u8*>(buffer)), _size(size) {}
    explicit Xdr(const mbuf* received) : _direction(DECODE), _chain(received), _size(received->m_pktlen) {}

    bool ok() const { return _ok; }
    bool require(bool met) { return _ok = _ok && met; }
    u32 position() const { return _position; }

    // Numbers, flags and whatever has a coder, one after the other.
    template <class... T>
    void operator()(T&... values) {
        (code(values), ...);
    }
    void fixed(void* bytes, u32 length);  // decoded to null, they are skipped
    void opaque(void* bytes, u32& length, u32 most);
    void text(char* text, u32 size);  // a longer one is cut when it is decoded
    template <class T, u32 MOST>
    void array(T (&elements)[MOST], u32& count) {
        code(count);
        for (u32 i = 0; require(count <= MOST) && i < count; ++i) code(elements[i]);
    }

  private:
    void code(u32& value);
    void code(u64& value);
    void code(bool& value);
    template <class T>
    void code(T& value) {
        xdr(*this, value);
    }
    void transfer(void* bytes, u32 length);

    const Direction _direction;
    u8* const _buffer = nullptr;
    const mbuf* const _chain = nullptr;
    const u32 _size;
    u32 _position = 0;
    bool _ok = true;
};

struct xdr_void {};
inline void xdr(Xdr&, xdr_void&) {}

template <class T>
struct xdr_optional {
    bool present = false;
    T value = {};
};
template <class T>
void xdr(Xdr& x, xdr_optional<T>& optional) {
    x(optional.present);
    if (optional.present) x(optional.value);
}

// Any value with its coder, for code that is no template.
class xdr_value {
  public:
    template <class T, class = std::enable_if_t<!std::is_same_v<T, xdr_value>>>
    xdr_value(T& value) : _value(&value), _coder([](Xdr& x, void* v) { x(*static_cast<T*>(v)); }) {}
    friend void xdr(Xdr& x, xdr_value& v) { v._coder(x, v._value); }

  private:
    void* _value;
    void (*_coder)(Xdr&, void*);
};

}  // namespace mv

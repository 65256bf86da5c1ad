#include "net/services/socket_buf.h"

#include "lib/util/number.h"
#include "net/services/tcp_socket.h"

namespace mv {

int ESocketBuf::open(TCPSocket* socket, char mode) {
    sock = socket;
    read_mode = mode != 'w';
    eof = false;
    return 0;
}

int ESocketBuf::close() {
    const int result = opened() ? sync() : 0;
    sock = nullptr;
    eof = true;
    pb_count = 0;
    gptr = egptr;
    pptr = pbase;
    return result;
}

EStreamBuf* ESocketBuf::setbuf(void* buffer, u32 size) {
    if (eback || pbase || pb_count) return nullptr;
    eback = pbase = pptr = static_cast<u8*>(buffer);
    gptr = egptr = epptr = eback + size;
    return this;
}

// ---- Reading

int ESocketBuf::receive(void* buffer, u32 n) {
    const int count = opened() ? sock->recv(buffer, s32(n)) : -1;
    if (count == 0 && n) eof = true;
    return count;
}

int ESocketBuf::showmanyc() const {
    return eof && !pb_count && gptr == egptr ? 0 : max(int(egptr - gptr), 1);
}

int ESocketBuf::uflow() {
    if (pb_count) {
        if (--pb_count == 0) egptr = _held_egptr;
        return pb_store[pb_count];
    }
    u8 c;
    return receive(&c, 1) == 1 ? c : -1;
}

int ESocketBuf::underflow() {
    if (pb_count) return pb_store[pb_count - 1];
    if (eback == epptr) {  // no buffer
        const int c = uflow();
        return c < 0 ? -1 : pbackfail(u8(c));
    }
    const int count = receive(eback, u32(epptr - eback));
    if (count <= 0) return -1;
    gptr = eback;
    egptr = eback + count;
    return *gptr;
}

int ESocketBuf::pbackfail(u8 c) {
    if (!opened() || pb_count == sizeof pb_store || (pb_count && gptr < egptr)) return -1;
    if (!pb_count) _held_egptr = egptr;
    egptr = gptr;
    return pb_store[pb_count++] = c;
}

int ESocketBuf::read(void* buffer, u32 n) {
    u32 done = 0;
    while (done < n && (gptr < egptr || pb_count)) static_cast<u8*>(buffer)[done++] = u8(sbumpc());
    return done ? int(done) : receive(buffer, n);
}

// ---- Writing

int ESocketBuf::overflow(int c) {
    if (read_mode) return eof;
    if (!opened() || sock->send(pbase, s32(pptr - pbase)) < 0) return -1;
    pptr = pbase;
    const u8 byte = u8(c);
    return c == -1 || sock->send(&byte, 1) == 1 ? 0 : -1;
}

int ESocketBuf::sync() { return read_mode ? 0 : overflow(-1); }

int ESocketBuf::write(const void* data, u32 n) {
    return opened() && sync() == 0 ? sock->send(data, s32(n)) : -1;
}

u32 ESocketBuf::xsputn(const void* data, u32 n) { return u32(max(write(data, n), 0)); }

}  // namespace mv

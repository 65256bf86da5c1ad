#include "fs/streams/file_buf.h"

#include "lib/util/number.h"

namespace mv {

int FileBuf::begin(int result, char mode) {
    _open = result >= 0;
    _writing = _open && mode == 'w';
    _lost = false;
    move_to(0);
    return _open ? 0 : -1;
}

void FileBuf::end() {
    if (_open) eback = gptr = egptr = pbase = pptr = epptr = nullptr;
    _open = _writing = false;
    _at_end = true;
}

// Drops what was read ahead. The put area of a stream that is read stays full, so that it takes nothing.
void FileBuf::move_to(u32 position) {
    eback = gptr = egptr = pbase;
    pptr = _writing ? pbase : epptr;
    _position = position;
    _at_end = !_open;
}

u32 FileBuf::seek(u32 offset, int whence) {
    sync();
    move_to(whence == 0 ? offset : whence == 1 ? next() + offset : next());
    return _position;
}

int FileBuf::showmanyc() const { return gptr < egptr ? int(egptr - gptr) : !_at_end; }

int FileBuf::underflow() {
    if (_at_end || _writing) return -1;
    u8 byte;
    const u32 size = u32(epptr - pbase);
    const int n = size ? read_at(_position, pbase, size) : read_at(_position, &byte, 1);
    if (n == 0) _at_end = true;
    if (n <= 0) return -1;
    if (!size) return byte;
    gptr = eback;
    egptr = eback + n;
    _position += u32(n);
    return *gptr;
}

int FileBuf::uflow() {
    const int c = underflow();
    if (c == -1) return -1;
    if (gptr < egptr) {
        ++gptr;
    } else {
        ++_position;
    }
    return c;
}

u32 FileBuf::xsgetn(void* buffer, u32 n) {
    u8* const to = static_cast<u8*>(buffer);
    u32 done = EStreamBuf::xsgetn(to, min(n, u32(egptr - gptr)));
    while (n - done > u32(epptr - pbase) && !_at_end && !_writing) {
        const int read = read_at(_position, to + done, n - done);
        if (read <= 0) break;
        move_to(_position + u32(read));
        done += u32(read);
    }
    return done + EStreamBuf::xsgetn(to + done, n - done);
}

int FileBuf::pbackfail(u8 c) {
    const u32 position = next();
    u8 before;
    if (position == 0 || _writing || read_at(position - 1, &before, 1) != 1 || before != c) return -1;
    move_to(position - 1);
    return c;
}

u32 FileBuf::peek(void* buffer, u32 n) {
    const int result = read_at(_position, buffer, n);
    return result < 0 ? 0 : u32(result);
}

u32 FileBuf::write(const void* data, u32 n) {
    const int written = write_at(_position, data, n);
    if (written < 0) return 0;
    _position += u32(written);
    return u32(written);
}

int FileBuf::overflow(int c) {
    if (!_writing || _lost) return -1;
    const u32 pending = u32(pptr - pbase);
    pptr = pbase;
    _lost = pending && write(pbase, pending) != pending;
    if (_lost) return -1;
    const u8 byte = u8(c);
    return c == -1 || write(&byte, 1) == 1 ? 0 : -1;
}

u32 FileBuf::xsputn(const void* data, u32 n) { return overflow(-1) == 0 ? write(data, n) : 0; }

EStreamBuf* FileBuf::setbuf(void* buffer, u32 size) {
    if (pbase) return nullptr;
    pbase = static_cast<u8*>(buffer);
    epptr = pbase + size;
    move_to(_position);
    return this;
}

}  // namespace mv

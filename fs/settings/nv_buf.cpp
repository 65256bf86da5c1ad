/*
 * Lends the stream code a memory buffer for one settings record. After setbuf, open aims the get
 * or put pointers at that buffer and, for reading, fills it through nvcfg_read; commit passes the
 * bytes between pbase and pptr to nvcfg_store.
 */
#include "fs/settings/nv_buf.h"

#include "fs/settings/nvcfg.h"
#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {

EStreamBuf* ENVBuf::setbuf(void* buffer, u32 size) {
    if (size >= 0x10000) {
        kprintf("ENVBuf::setbuf(%p, streamsize %lu): streamsize too large (>= 64Kb)\n", buffer, size);
        return nullptr;
    }
    _buffer = static_cast<u8*>(buffer);
    _size = size;
    return this;
}

int ENVBuf::open(u16 id, char mode) {
    _id = id;
    _writing = mode == 'w';
    eback = gptr = egptr = pbase = pptr = epptr = _buffer;
    if (_writing) epptr = _buffer + _size;
    // A record of 40 bytes gives min(40, 0) = 0 and opens; a -1 stays and leaves the stream
    // closed.
    const int result = _writing ? 0 : min(reload(), 0);
    _open = result == 0;
    return result;
}

int ENVBuf::reload() {
    const int n = nvcfg_read(_id, _buffer, int(_size));
    gptr = _buffer;
    egptr = _buffer + (n > 0 ? n : 0);
    return n;
}

int ENVBuf::commit() { return _open && _writing ? nvcfg_store(_id, pbase, int(pptr - pbase)) : 0; }

int ENVBuf::cancel() {
    eback = gptr = egptr = pbase = pptr = epptr = nullptr;
    _open = false;
    return 0;
}

int ENVBuf::overflow(int) {
    kprintf("NVBUF OVERFLOW[%d]\n", _id);
    return -1;
}

}  // namespace mv

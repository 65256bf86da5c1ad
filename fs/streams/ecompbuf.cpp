#include "fs/streams/ecompbuf.h"

#include <assert.h>

#include <cstring>

#include "zyk/kprintf.h"

namespace mv {

ECompBuf::ECompBuf(void* in, u32 in_size, void* out, u32 out_size, u32 putback_size_)
    : out_(static_cast<u8*>(out)), out_size_(out_size) {
    assert(in);
    assert(out);
    assert(in_size);
    assert(out_size);
    assert(putback_size_ < out_size_);
    pbase = pptr = static_cast<u8*>(in);
    epptr = pbase + in_size;
}

int ECompBuf::open(EStreamBuf* stream, char mode) {
    compress_ = mode != 'r';
    _stream = stream;
    if (compress_) {
        init_encoder();
    } else {
        init_decoder();
    }
    eback = gptr = egptr = out_;
    pptr = pbase;
    _open = true;
    _at_end = _lost = false;
    return 0;
}

int ECompBuf::close() {
    if (!_open) {
        kprintf("ECompBuf::close allready closed(%p)\n", this);
        return -1;
    }
    const int result = sync();
    gptr = egptr;
    _open = false;
    _at_end = true;
    return result;
}

int ECompBuf::showmanyc() const { return gptr < egptr ? int(egptr - gptr) : !_at_end; }

// Takes bytes from the front of the put area. When reading, that is where compressed bytes wait.
void ECompBuf::drop(u32 n) {
    pptr -= n;
    memmove(pbase, pbase + n, u32(pptr - pbase));
}

int ECompBuf::send(u32 n) {
    _lost = _lost || (n && _stream->xsputn(out_, n) != n);
    return _lost ? -1 : int(n);
}

int ECompBuf::encode_some() {
    u32 taken = u32(pptr - pbase), made = out_size_;
    if (encode(pbase, &taken, out_, &made) < 0) return -1;
    drop(taken);
    return send(made);
}

int ECompBuf::overflow(int c) {
    assert(compress_);
    do {
        const int made = encode_some();
        if (made < 0 || (made == 0 && pptr == epptr)) return -1;
    } while (pptr == epptr);
    if (c != -1) *pptr++ = u8(c);
    return 0;
}

// Until nothing comes out any more.
int ECompBuf::sync() {
    if (!_open || !compress_) return 0;
    int made;
    do made = encode_some();
    while (made > 0);
    return made == 0 && pptr == pbase ? 0 : -1;
}

int ECompBuf::underflow() {
    assert(!compress_);
    while (!_at_end) {
        pptr += _stream->xsgetn(pptr, u32(epptr - pptr));
        u32 taken = u32(pptr - pbase), made = out_size_;
        const int result = decode(pbase, &taken, out_, &made);
        drop(taken);
        gptr = out_;
        egptr = out_ + made;
        if (made) return *gptr;
        _at_end = result || !taken;
    }
    return -1;
}

int EAdhcBuf::finish() {
    if (!compress_) return 0;
    if (sync() < 0) return -1;
    u32 n;
    do {
        n = out_size_;
        adhc_finish(&_coder, out_, &n);
        if (send(n) < 0) return -1;
    } while (n);
    return 0;
}

}  // namespace mv

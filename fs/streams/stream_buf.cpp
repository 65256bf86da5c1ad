#include "fs/streams/stream_buf.h"

#include <cstring>

#include "lib/util/number.h"

namespace mv {

u32 EStreamBuf::xsgetn(void* buffer, u32 n) {
    u8* to = static_cast<u8*>(buffer);
    u32 done = 0;
    while (done < n) {
        if (gptr < egptr) {
            u32 run = min(n - done, u32(egptr - gptr));
            std::memcpy(to + done, gptr, run);
            gptr += run;
            done += run;
        } else {
            int c = uflow();
            if (c == -1) break;
            to[done++] = u8(c);
        }
    }
    return done;
}

int EStreamBuf::sputc(u8 c) { return pptr < epptr ? *pptr++ = c : overflow(c); }

int EStreamBuf::uflow() { return underflow() == -1 ? -1 : *gptr++; }

u32 EStreamBuf::xsputn(const void* data, u32 n) {
    const u8* from = static_cast<const u8*>(data);
    u32 done = 0;
    while (done < n) {
        if (pptr < epptr) {
            u32 run = min(n - done, u32(epptr - pptr));
            std::memcpy(pptr, from + done, run);
            pptr += run;
            done += run;
        } else {
            if (overflow(from[done]) == -1) break;
            done++;
        }
    }
    return done;
}

EMemBuf* EMemBuf::attach(void* memory, u32 bytes) {
    if (!memory || !bytes) return nullptr;
    buffer = static_cast<u8*>(memory);
    size = bytes;
    eback = gptr = egptr = pbase = pptr = buffer;
    epptr = buffer + size;
    return this;
}

void EMemBuf::attach_content(const void* memory, u32 bytes) {
    buffer = static_cast<u8*>(const_cast<void*>(memory));
    size = bytes;
    eback = gptr = pbase = buffer;
    egptr = pptr = epptr = buffer + size;
}

EMemBuf* EMemBuf::open(char mode) {
    if (mode == 'r') egptr = pptr;
    return mode == 'r' || mode == 'w' ? this : nullptr;
}

int EMemBuf::seek(u32 offset) {
    gptr = eback + min(offset, u32(pptr - eback));
    return 0;
}

int EMemBuf::underflow() {
    egptr = pptr;
    return gptr < egptr ? *gptr : -1;
}

EStreamBuf* EMemBuf::setbuf(void* memory, u32 bytes) { return buffer ? nullptr : attach(memory, bytes); }

}  // namespace mv

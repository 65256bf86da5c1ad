// Stream buffers: bytes read through a get area and written through a put area, which the subclass refills
// and empties. Bytes are 0 to 255, -1 is the end of the stream. An object belongs to one thread at a time; it
// is static or part of another object, and `delete` on one does not compile.
#pragma once
#include "lib/util/types.h"

namespace mv {

class EStreamBuf {
  public:
    u8* eback = nullptr;  // get area: its start, the next byte, its end
    u8* gptr = nullptr;
    u8* egptr = nullptr;
    u8* pbase = nullptr;  // put area: its start, the next free byte, its end
    u8* pptr = nullptr;
    u8* epptr = nullptr;

    int sbumpc() { return gptr < egptr ? *gptr++ : uflow(); }   // takes the next byte
    int sgetc() { return gptr < egptr ? *gptr : underflow(); }  // looks at it
    int sputbackc(u8 c) { return gptr > eback && gptr[-1] == c ? *--gptr : pbackfail(c); }

    virtual int sputc(u8 c);  // returns c, or the result of overflow when the put area is full
    virtual bool is_open() const = 0;
    virtual int showmanyc() const { return 0; }  // 0 at the end, else at least 1
    virtual int uflow();                         // refills the get area and takes the next byte
    virtual int underflow() { return -1; }       // refills it and returns the next byte without taking it
    virtual int pbackfail(u8) { return -1; }     // steps back over the byte before, which must be this one
    virtual int overflow(int) { return -1; }     // empties the put area, then writes the byte unless it is -1
    virtual EStreamBuf* setbuf(void*, u32) { return nullptr; }  // null: the buffer was not taken
    virtual u32 xsgetn(void* buffer, u32 n);                    // returns the bytes read, fewer at the end
    virtual u32 xsputn(const void* data, u32 n);                // returns the bytes taken
    virtual int sync() = 0;                                     // 0, or -1 when not everything went out

  protected:
    ~EStreamBuf() = default;
};

// A stream over the caller's memory: what was written can be read back.
class EMemBuf : public EStreamBuf {
  public:
    u32 size = 0;
    u8* buffer = nullptr;

    EMemBuf* attach(void* memory, u32 bytes);  // both areas start at its beginning; null without memory
    void attach_content(const void* memory, u32 bytes);  // only to be read
    EMemBuf* open(char mode);  // 'r' reads what was written, 'w' goes on writing, else null
    int seek(u32 offset);      // of the next byte read; returns 0

    bool is_open() const override { return buffer; }
    int underflow() override;
    EStreamBuf* setbuf(void* memory, u32 bytes) override;  // attach, but only the first time
    int sync() override { return 0; }
};

}  // namespace mv

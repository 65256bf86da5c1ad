// What the streams over files share. A file opened with 'w' is only written, any other only read. Without a
// buffer (setbuf) each byte is a transfer of its own. At the end of the file a stream counts as closed.
#pragma once
#include "fs/streams/stream_buf.h"

namespace mv {

class FileBuf : public EStreamBuf {
  public:
    u32 seek(u32 offset, int whence);  // 0: from the start, 1: from the next byte; returns where that is now
    bool opened() const { return _open; }
    // At the place of the next transfer, past the buffer; only writing moves it.
    u32 peek(void* buffer, u32 n);
    u32 write(const void* data, u32 n);

    bool is_open() const override { return showmanyc(); }
    int showmanyc() const override;
    int uflow() override;
    int underflow() override;
    int pbackfail(u8 c) override;
    int overflow(int c) override;
    EStreamBuf* setbuf(void* buffer, u32 size) override;  // only the first time until the file is closed
    u32 xsgetn(void* buffer, u32 n) override;             // what is larger than the buffer goes past it
    u32 xsputn(const void* data, u32 n) override;         // always past it
    int sync() override { return _writing ? overflow(-1) : 0; }

  protected:
    ~FileBuf() = default;
    // For the subclass's open and close: what opening the file returned, and the end of it.
    int begin(int result, char mode);  // returns 0 or -1
    void end();

    virtual int read_at(u32 offset, void* buffer, u32 n) = 0;
    virtual int write_at(u32 offset, const void* data, u32 n) = 0;

  private:
    void move_to(u32 position);
    u32 next() const { return _position - u32(egptr - gptr); }

    u32 _position = 0;  // of the next transfer
    bool _open = false;
    bool _at_end = true;
    bool _writing = false;
    bool _lost = false;  // bytes that it had taken: it takes no more
};

}  // namespace mv

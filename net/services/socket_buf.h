// A connected TCPSocket as a stream, to be read or to be written. It works without a buffer too, byte by
// byte. The socket stays its owner's to close.
#pragma once
#include "fs/streams/stream_buf.h"

namespace mv {

class TCPSocket;

class ESocketBuf final : public EStreamBuf {
  public:
    ~ESocketBuf() { close(); }

    int open(TCPSocket* socket, char mode);  // 'w' writes, all else reads; returns 0
    int close();                             // -1: not everything went out
    bool opened() const { return sock; }
    int read(void* buffer, u32 n);  // what has come, like a recv
    int write(const void* data, u32 n);

    bool is_open() const override { return opened() && showmanyc(); }
    int showmanyc() const override;
    int uflow() override;
    int underflow() override;
    int pbackfail(u8 c) override;
    int overflow(int c) override;
    EStreamBuf* setbuf(void* buffer, u32 size) override;
    u32 xsputn(const void* data, u32 n) override;
    int sync() override;

  private:
    int receive(void* buffer, u32 n);

    TCPSocket* sock = nullptr;
    bool eof = true;
    bool read_mode = true;
    // Bytes that come before the get area, the next one last: one that was looked at, one that was put back.
    u8 pb_store[2];
    u32 pb_count = 0;
    u8* _held_egptr = nullptr;  // the get area looks empty while there are any
};

}  // namespace mv

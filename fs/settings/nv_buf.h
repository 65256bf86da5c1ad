// A stream over one record of the settings. What was written is stored by commit() alone.
#pragma once
#include "fs/streams/stream_buf.h"

namespace mv {

class ENVBuf final : public EStreamBuf {
  public:
    int open(u16 id, char mode);  // 'w' begins an empty record; less than 0: there is none to read
    int commit();
    int cancel();  // closes
    int reload();
    bool is_read() const { return !_writing; }

    bool is_open() const override { return _open; }
    int overflow(int c) override;
    EStreamBuf* setbuf(void* buffer, u32 size) override;  // before open; null for 64 KB and more
    int sync() override { return 0; }

  private:
    u8* _buffer = nullptr;
    u32 _size = 0;
    u16 _id = 0;
    bool _open = false;
    bool _writing = false;
};

}  // namespace mv

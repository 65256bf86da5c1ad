// A stream over one file of the flash store, which holds a word of 0, the data's length, and the data. What
// is written waits in the buffer, which so bounds the file, until finalise() and close() store it.
#pragma once
#include "fs/sffs/file_handler.h"
#include "fs/streams/stream_buf.h"

namespace mv {

class ESFFSBuf final : public EStreamBuf {
  public:
    ~ESFFSBuf() { close(); }

    int open(const char* name, char mode);  // any mode but 'w' reads; 0 or -1
    int finalise();                         // -1 too when the buffer has overflowed: the old file stays
    int close();                            // as FileHandler::close

    bool is_open() const override { return _open; }
    int underflow() override;
    int overflow(int c) override;
    EStreamBuf* setbuf(void* buffer, u32 size) override;  // once, before open; a multiple of 8 bytes
    int sync() override { return 0; }

  private:
    void resetAreas();
    bool readHeader(char mode);

    FileHandler _handle;
    char _name[129] = {};
    bool _open = false;
    bool _created = false;
    bool _lost = false;  // not all that was written will be in the file
    bool _atEnd = true;
    bool _reading = true;
    u32 _position = 0;  // in the data, behind what the get area holds
    u32 _length = 0;
    u8* _buffer = nullptr;
    u32 _size = 0;
};

}  // namespace mv

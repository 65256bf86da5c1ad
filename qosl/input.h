// Where the parser's tokens come from: a text that is read piece by piece. It can't be rewound.
#pragma once
#include "qosl/lexer.h"

namespace mv {

class EStreamBuf;

class QoslLineInput {
  public:
    qosl_position position;  // of the next character

    QoslLineInput() = default;
    QoslLineInput(const QoslLineInput&) = delete;

    virtual token_t* nextToken();  // valid until the next call; at the end and after a fault always the same

  protected:
    ~QoslLineInput() = default;
    // Stores up to `size` characters; returns their number, 0 or less at the end.
    virtual int fill(char* to, u32 size) = 0;

  private:
    bool refill();

    token_t _token;
    char _buffer[2550];
    const char* _readPos = _buffer;
    const char* _endPos = _buffer;
};

// Reads an open stream, which gets its buffer from here if it has none: close it before this object goes.
class QoslStreamInput final : public QoslLineInput {
  public:
    int attachInput(EStreamBuf* stream);  // -1 when the stream isn't open

  private:
    int fill(char* to, u32 size) override;

    EStreamBuf* _stream = nullptr;
    u8 _streamBuffer[255];
};

}  // namespace mv

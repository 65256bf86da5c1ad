/*
 * Feeds the lexer from a sliding buffer: nextToken skips what is no token, refills while less than
 * the longest token is left, and then cuts one token off.
 */
#include "qosl/input.h"

#include <cstring>

#include "fs/streams/stream_buf.h"

namespace mv {

// Moves what is left to the buffer's start and reads on behind it.
bool QoslLineInput::refill() {
    const u32 left = u32(_endPos - _readPos);
    memmove(_buffer, _readPos, left);
    _readPos = _buffer;
    const int count = fill(_buffer + left, sizeof _buffer - left);
    _endPos = _buffer + left + (count > 0 ? count : 0);
    return count > 0;
}

token_t* QoslLineInput::nextToken() {
    do {
        // Skipping is repeated after each refill, as a comment may go on in the new text.
        _readPos = qosl_skip(position, _readPos, _endPos);
    } while (u32(_endPos - _readPos) < QOSL_LONGEST_TOKEN && refill());
    const int consumed = qosl_lex(position, _readPos, u32(_endPos - _readPos), &_token);
    // After a fault nothing is consumed, so the next call meets the same fault again.
    if (consumed > 0) _readPos += consumed;
    return &_token;
}

int QoslStreamInput::attachInput(EStreamBuf* stream) {
    if (!stream->is_open()) return -1;
    _stream = stream;
    stream->setbuf(_streamBuffer, sizeof _streamBuffer);
    return 0;
}

int QoslStreamInput::fill(char* to, u32 size) { return _stream ? int(_stream->xsgetn(to, size)) : -1; }

}  // namespace mv

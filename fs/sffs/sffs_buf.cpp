/*
 * Reads or writes one file of the store through a single buffer. Writing fills it from byte 8 on,
 * and finalise() then puts the header in front, creates the file and writes it in one go. Reading
 * takes the header in open(), and underflow() refills the buffer from its start. setbuf() has to
 * come before open(), and finalise() before close(), which otherwise drops the data.
 */
#include "fs/sffs/sffs_buf.h"

#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "zyk/kprintf.h"

namespace mv {

using sffs::GROUP;
constexpr u32 FILE_HEADER = 8;

EStreamBuf* ESFFSBuf::setbuf(void* buffer, u32 size) {
    if (_buffer || !buffer) return nullptr;
    if (size < FILE_HEADER || size % GROUP) {
        kprintf("ESFFSBuf::setbuf(%p, %u): size is not a multiple of %d\n", buffer, size, GROUP);
        return nullptr;
    }
    _buffer = static_cast<u8*>(buffer);
    _size = size;
    resetAreas();
    return this;
}

void ESFFSBuf::resetAreas() {
    eback = _buffer;
    // The get area is empty but reaches to the buffer's end, so the first underflow() reads a
    // whole buffer.
    gptr = egptr = epptr = _buffer + _size;
    pbase = pptr = _buffer + FILE_HEADER;
}

bool ESFFSBuf::readHeader(char mode) {
    u8 header[FILE_HEADER];
    const int n = _handle.readWrite(header, sizeof header, 1, true);
    if (n == 1) {
        _length = load_be32(header + 4);
        return true;
    }
    kprintf("ESFFSBuf::open(%s, %c): read file header failed: %d\n", _name, mode, n * int(sizeof header));
    // close() does nothing while _open is false, so the handle is closed here.
    _handle.close();
    return false;
}

int ESFFSBuf::open(const char* name, char mode) {
    if (_open) {
        kprintf("Stream already open for file %s\n", _name);
        return -1;
    }
    if (!_buffer || !name) return -1;
    strrcpy(_name, name, sizeof _name);
    _reading = mode != 'w';
    _created = _lost = false;
    _position = 0;
    resetAreas();
    if (_reading) epptr = pptr;  // both areas are the same memory
    // A file to be written is not touched before finalise().
    _open = !_reading || (_handle.open(_name) == 0 && readHeader(mode));
    _atEnd = !_open;
    return _open ? 0 : -1;
}

int ESFFSBuf::underflow() {
    if (gptr < egptr) return *gptr;
    if (_atEnd || !_reading) return -1;
    const u32 chunk = u32(egptr - eback);
    if (chunk % GROUP) kprintf("%s:chunk %lu is not a multiple of %d\n", __func__, chunk, GROUP);
    const int read = _handle.readWrite(eback, 1, chunk, true);
    if (read < 0) {
        kprintf("ESFFSBuf::underflow(): read error: %d\n", read);
        return -1;
    }
    // Five bytes of data make a file of 16. After the header 8 are read, and min(8, 5 - 0) leaves
    // out the 3 of filler.
    const u32 n = min(u32(read), _length - _position);  // without the filler
    _position += n;
    _atEnd = n == 0 || _position == _length;
    gptr = eback;
    egptr = eback + n;
    return n ? *gptr : -1;
}

int ESFFSBuf::overflow(int c) {
    // The buffer is not emptied half-way, so one byte too many spoils the whole file.
    if (c != -1) _lost = true;
    return -1;
}

int ESFFSBuf::finalise() {
    if (!_open || _reading) return 0;
    // The file is created only once; a later call just tells whether anything was lost.
    if (_lost || _created) return _lost ? -1 : 0;
    const u32 length = u32(pptr - pbase), size = round_up(FILE_HEADER + length, GROUP);
    store_be32(_buffer, 0);
    store_be32(_buffer + 4, length);
    if (const int error = _handle.create(_name, size)) {
        kprintf("ESFFSBuf::finalise(): error (%d) creating %s\n", error, _name);
        return -1;
    }
    _created = true;
    // The stored length is fixed now, so the put area is closed.
    epptr = pptr;
    const u32 written = u32(_handle.readWrite(_buffer, GROUP, size / GROUP, false)) * GROUP;
    _lost = written < size;
    if (_lost) kprintf("ESFFSBuf::finalise(): error (%d) writing %s\n", written, _name);
    return _lost ? -1 : 0;
}

int ESFFSBuf::close() {
    if (!_open) return 0;
    _open = false;
    _atEnd = true;
    gptr = egptr;
    epptr = pptr;
    return _reading || _created ? _handle.close() : 0;
}

}  // namespace mv

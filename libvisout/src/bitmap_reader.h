// Uncompressed BMP files of 24 or 32 bits, read into surfaces. Read the header, ask `bitmapFits`, give the
// surface the header's size and no gap between rows, then read the picture. Results are 0 or -1; what was
// read before a failure stays. A reader holds a stream of 33 KB.
#pragma once
#include <span>

#include "fs/streams/file_stream.h"
#include "libvisout/src/oxu/surface.h"

namespace mv {

struct bitmap_header_t {
    u16 bfType;
    u32 bfSize;
    u16 bfReserved1, bfReserved2;
    u32 bfOffBits;
    u32 biSize;
    u32 biWidth;
    s32 biHeight;
    u16 biPlanes, biBitCount;
    u32 biCompression, biSizeImage;
    s32 biXPelsPerMeter, biYPelsPerMeter;
    u32 biClrUsed, biClrImportant;
};

// Whether the picture has pixels, and no more than these. The console is told of one that is too large.
bool bitmapFits(const bitmap_header_t& header, u32 max_pixels);

struct BitmapReader {
    bool ok = true;               // the last header was whole
    bitmap_header_t header = {};  // of readOwnHeader
    EFileBuf stream;
    u8 streamBuffer[256];

    // After readHeader: the file's next row, counted from the bottom of the picture.
    int readLine(u32 line, const surface_t& surface, const bitmap_header_t& header);
    // Or a part of that row, from column x on. The next part begins where this one ends.
    bool readPart(u32 x, std::span<Colour> pixels, const bitmap_header_t& header);
    // Or all of them, in 24 bits unless a header says 32. A picture without any alpha becomes opaque.
    int readPixels(const surface_t& surface, const bitmap_header_t* header, float* progress = nullptr);
    void close() { stream.close(); }

    static bool hasBitCount(u32 bits, const bitmap_header_t& header) { return header.biBitCount == bits; }

    // Little-endian; they add their bytes to `count`, and clear `ok` at the end of the stream.
    u8 readU8(EStreamBuf& from, u32& count) { return u8(readField(from, 1, count)); }
    s8 readS8(EStreamBuf& from, u32& count) { return s8(readU8(from, count)); }
    u16 readU16(EStreamBuf& from, u32& count) { return u16(readField(from, 2, count)); }
    s16 readS16(EStreamBuf& from, u32& count) { return s16(readU16(from, count)); }
    u32 readU32(EStreamBuf& from, u32& count) { return readField(from, 4, count); }
    s32 readS32(EStreamBuf& from, u32& count) { return s32(readU32(from, count)); }
    bitmap_header_t readFields(EStreamBuf& from, u32& count);
    void readOwnHeader(EStreamBuf& from, u32& count) { header = readFields(from, count); }

  private:
    u32 readField(EStreamBuf& from, u32 bytes, u32& count);
};

// Fails only if the file doesn't open: see the reader's `ok`.
int readHeader(BitmapReader* reader, const char* path, bitmap_header_t* header, bool closeAfter);
// `progress` goes from 0 to 1.
int readBitmap(BitmapReader* reader, const char* path, const surface_t& surface, bitmap_header_t* header,
               float* progress = nullptr);
int readBitmap(BitmapReader* reader, const char* path, const surface_t& surface);
// The blue of a 24-bit picture becomes the alpha of the surface, as far as both reach from their top left.
int readBitmapAlphaMask(BitmapReader* reader, const char* path, const surface_t& surface,
                        bitmap_header_t* header);

}  // namespace mv

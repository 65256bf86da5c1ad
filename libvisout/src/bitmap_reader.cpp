/*
 * Reads a BMP file strictly forwards, from its header to its last row. openPicture reads the
 * header and skips to the pixels, isAccepted judges the format, and readRow then takes the rows
 * one by one, handing each pixel to a function that stores a colour or merges an alpha. Nothing
 * seeks, so lines and parts must be asked for in the order of the file. The reader's `ok` tells
 * whether all fields since the start of the last header could be read.
 */
#include "libvisout/src/bitmap_reader.h"

#include <algorithm>
#include <span>

#include "lib/util/bmp_header.h"
#include "zyk/kprintf.h"

namespace mv {

// Pixels asked of the stream at a time. At 4 bytes each the block on the stack is 64 bytes, which
// also has room for the padding of a row, at most 3.
constexpr u32 BLOCK_PIXELS = 16;

// The height is signed, and a negative one counts as no pixels. Code behind this test can
// therefore cast it to unsigned.
static bool hasPixels(const bitmap_header_t& h) { return h.biWidth > 0 && h.biHeight > 0; }

bool bitmapFits(const bitmap_header_t& h, u32 max_pixels) {
    const bmp_fault fault = bmp_judge_size(h.biWidth, h.biHeight, max_pixels);
    if (fault == BMP_TOO_LARGE)
        kprintf("Bitmap size exceeds maximum size, w:%u h:%u max:%u\n", h.biWidth, u32(h.biHeight),
                max_pixels);
    return fault == BMP_SOUND;
}

// ---- Headers

u32 BitmapReader::readField(EStreamBuf& from, u32 bytes, u32& count) {
    // Bytes that aren't read stay 0, so one little-endian load serves all three widths: 42 4d
    // gives 0x4d42.
    u8 field[4] = {};
    if (from.xsgetn(field, bytes) != bytes) ok = false;
    // Counts the bytes even when the stream has ended, or the loop in openPicture that skips to
    // the pixels would not advance.
    count += bytes;
    return load_le32(field);
}

bitmap_header_t BitmapReader::readFields(EStreamBuf& from, u32& count) {
    ok = true;
    // The initialisers of a braced list are evaluated from left to right, so this order is the
    // order of the fields in the file, 54 bytes in all.
    return {
        .bfType = readU16(from, count),
        .bfSize = readU32(from, count),
        .bfReserved1 = readU16(from, count),
        .bfReserved2 = readU16(from, count),
        .bfOffBits = readU32(from, count),
        .biSize = readU32(from, count),
        .biWidth = readU32(from, count),
        .biHeight = readS32(from, count),
        .biPlanes = readU16(from, count),
        .biBitCount = readU16(from, count),
        .biCompression = readU32(from, count),
        .biSizeImage = readU32(from, count),
        .biXPelsPerMeter = readS32(from, count),
        .biYPelsPerMeter = readS32(from, count),
        .biClrUsed = readU32(from, count),
        .biClrImportant = readU32(from, count),
    };
}

// Leaves the stream at the first pixel. False if the file doesn't open.
static bool openPicture(BitmapReader* reader, EFileBuf& file, const char* operation, const char* path,
                        bitmap_header_t* header) {
    file.close();
    file.setbuf(reader->streamBuffer, sizeof reader->streamBuffer);
    if (const int error = file.open(path, 'r')) {
        kprintf("%s: %s: error %d\n", operation, path, error);
        return false;
    }
    // The count stands at 54 after the header, so with bfOffBits at 138 the loop skips 84 bytes.
    // BMP_LATEST_PIXEL bounds it when the offset is absurd, and an offset below 54 skips nothing.
    // A file that ends on the way still returns true, but with the reader's `ok` cleared.
    u32 count = 0;
    *header = reader->readFields(file, count);
    while (count < min(header->bfOffBits, BMP_LATEST_PIXEL)) reader->readU8(file, count);
    return true;
}

// Without closeAfter the stream stays open at the first pixel, where readLine, readPart and
// readPixels carry on.
int readHeader(BitmapReader* reader, const char* path, bitmap_header_t* header, bool closeAfter) {
    if (!openPicture(reader, reader->stream, "readHeader", path, header)) return -1;
    if (closeAfter) reader->close();
    return 0;
}

// ---- Pixels

// Hands pixel(x, bytes) each of the row's pixels from x up to `end`, and skips the padding behind the last.
template <class F>
static bool readRow(EStreamBuf& from, u32 x, u32 end, u32 width, u32 pixel_bytes, F pixel) {
    u8 block[4 * BLOCK_PIXELS];
    while (x < end) {
        const u32 wanted = min(BLOCK_PIXELS, end - x),
                  got = from.xsgetn(block, wanted * pixel_bytes) / pixel_bytes;
        for (u32 i = 0; i < got; ++i) pixel(x++, block + i * pixel_bytes);
        // The whole pixels that did arrive have been handed over by now; a broken one at the end
        // is dropped.
        if (got < wanted) return false;
    }
    // Rows are filled up to a multiple of 4 bytes: 5 pixels of 3 bytes make 15, and -15 % 4 is 1
    // in unsigned arithmetic. A part that ends inside the row must not skip anything, since the
    // next part goes on from there.
    const u32 padding = end == width ? -(width * pixel_bytes) % 4 : 0;
    return from.xsgetn(block, padding) == padding;
}

static bool isSizeOf(const surface_t& surface, const bitmap_header_t& h) {
    // Widths are compared in 64 bits, so that a surface width of -1 doesn't equal an unsigned
    // 0xffffffff.
    return hasPixels(h) && s64(h.biWidth) == surface.width && h.biHeight == surface.height;
}

// The caller keeps x plus the size of the span within the width of the picture. Any bit count but
// 32 is read as 24.
bool BitmapReader::readPart(u32 x, std::span<Colour> pixels, const bitmap_header_t& h) {
    const bool alpha = hasBitCount(32, h);
    const auto store = [&, first = x](u32 column, const u8* b) {
        // The file stores blue first. Alpha goes from 0..255 to 0..128 with rounding that keeps 1
        // at 1 and takes 255 to 128, so only a 0 in the file becomes 0, which showIfAllClear
        // relies on.
        pixels[column - first] = Colour(b[2], b[1], b[0], alpha ? (A_MAX * b[3] + 128) / 255 : A_MAX);
    };
    return readRow(stream, x, x + u32(pixels.size()), h.biWidth, alpha ? 4 : 3, store);
}

int BitmapReader::readLine(u32 line, const surface_t& surface, const bitmap_header_t& h) {
    if (!isSizeOf(surface, h) || line >= u32(h.biHeight)) return -1;
    Colour* const pixels = static_cast<Colour*>(surface.pixels);
    return readPart(0, {pixels + std::size_t(u32(h.biHeight) - 1 - line) * h.biWidth, h.biWidth}, h) ? 0 : -1;
}

// The fourth byte of a pixel is reserved in many files, and 0. Nobody draws a picture that can't be seen.
static void showIfAllClear(const surface_t& surface) {
    const std::span pixels(static_cast<Colour*>(surface.pixels), std::size_t(surface.width) * surface.height);
    // The first pixel with any alpha settles it, which in a 24-bit picture is the very first. This
    // needs the whole picture, so only readPixels can do it.
    if (std::ranges::any_of(pixels, &Colour::getAlpha)) return;
    for (Colour& pixel : pixels) pixel.setAlpha(A_MAX);
}

int BitmapReader::readPixels(const surface_t& surface, const bitmap_header_t* given, float* progress) {
    // Without a given header the bit count stays 0, which readPart takes for 24 bits.
    bitmap_header_t h = {};
    h.biWidth = u32(surface.width);
    h.biHeight = surface.height;
    if (given) h = *given;
    if (!isSizeOf(surface, h)) return -1;
    if (progress) *progress = 0;
    for (s32 y = h.biHeight - 1; y >= 0; --y) {
        if (readLine(u32(h.biHeight - 1 - y), surface, h)) return -1;
        // For a height of 10, the first row reports 0 and the last 1. Row 0 is handled apart so
        // that a height of 1 doesn't divide by 0.
        if (progress) *progress = y ? 1 - float(y) / float(h.biHeight - 1) : 1;
    }
    showIfAllClear(surface);
    return 0;
}

static bool mergeMask(EStreamBuf& from, const surface_t& surface, const bitmap_header_t& h) {
    if (!hasPixels(h)) return false;
    for (s32 y = h.biHeight - 1; y >= 0; --y) {
        const auto merge = [&](u32 x, const u8* b) {
            // Pixels outside the surface are still read from the file, to keep the stream in step,
            // and then dropped.
            if (y >= surface.height || s64(x) >= surface.width) return;
            u32& pixel = static_cast<u32*>(surface.pixels)[std::size_t(y) * u32(surface.pitch / 4) + x];
            // Only the low byte, the alpha, is replaced; 255 becomes 128 and 127 becomes 63.
            set_field(pixel, 0, 8, A_MAX * b[0] / 255);
        };
        if (!readRow(from, 0, h.biWidth, h.biWidth, 3, merge)) return false;
    }
    return true;
}

// ---- Whole files

static bool isAccepted(const BitmapReader* reader, const bitmap_header_t& h, bool as_mask) {
    // Comes first because the fields mean nothing if the header was cut short. A mask must be a
    // multiple of 4 wide, which at 3 bytes per pixel leaves its rows without padding.
    if (!reader->ok)
        puts("bitmap format unrecognized");
    else if (!as_mask && !bmp_bits_fit(h.biBitCount))
        kprintf("not a 24/32bit bitmap, it is %dbit\n", h.biBitCount);
    else if (as_mask && h.biBitCount != 24)
        kprintf("not a 24bit bitmap, it is %dbit\n", h.biBitCount);
    else if (as_mask && h.biWidth % 4)
        kprintf("bitmap format error: width (%u) is not a multiple of 4\n", h.biWidth);
    else
        return true;
    return false;
}

static int outcome(bool loaded, const char* path) {
    if (!loaded) kprintf("%s: could not load bitmap\n", path);
    return loaded ? 0 : -1;
}

int readBitmap(BitmapReader* reader, const char* path, const surface_t& surface, bitmap_header_t* header,
               float* progress) {
    if (!openPicture(reader, reader->stream, "readBitmap", path, header)) return -1;
    // The format is judged before any pixel is stored, so a rejected file leaves the surface as it
    // was. The header is filled in either way.
    const bool loaded =
        isAccepted(reader, *header, false) && reader->readPixels(surface, header, progress) == 0;
    reader->close();
    return outcome(loaded, path);
}

int readBitmap(BitmapReader* reader, const char* path, const surface_t& surface) {
    bitmap_header_t header;
    return readBitmap(reader, path, surface, &header);
}

int readBitmapAlphaMask(BitmapReader* reader, const char* path, const surface_t& surface,
                        bitmap_header_t* header) {
    // The mask has a stream of its own; the reader lends only its buffer and `ok`.
    EFileBuf file;
    if (!openPicture(reader, file, "readBitmapAlphaMask", path, header)) return -1;
    return outcome(isAccepted(reader, *header, true) && mergeMask(file, surface, *header), path);
}

}  // namespace mv

#include "layout/resources/clock_faces.h"

#include <cstring>
#include <iterator>
#include <span>
#include <utility>

#include "lib/util/bytes.h"
#include "lib/util/containers/arena.h"
#include "zyk/kprintf.h"

namespace mv {

constexpr u32 NUM_SIZES = std::size(CLOCK_FACE_SIZES);
static ClockFace faces[NUM_SIZES];

// ---- Files

// A DRC file is this header and the rows of a square picture, from the top. All numbers are big-endian.
enum : u32 { DRC_VERSION = 4, DRC_SIZE = 8, DRC_STORED_WORD = 10, DRC_STORED_BYTES = 12, DRC_PIXELS = 16 };
constexpr char DRC_MAGIC[] = {'D', 'R', 'C', 0x1A};

static bool refuse(const char* name, const char* reason) {
    kprintf("%s: %s\n", name, reason);
    return false;
}

bool load_clock(ClockFace* face, const char* name) {
    BitmapImage& picture = face->pictures[CLOCK_FACE_1];
    picture.clear();
    card_devfile_t file;  // closes itself
    if (const int error = devfile_open(&file, name, 'r'); error < 0) {
        kprintf("%s: failed(%d) to open %s\n", "load_clock", error, name);
        return false;
    }
    u8 header[DRC_PIXELS] = {};
    devfile_read(&file, 0, header, sizeof header);
    if (std::memcmp(header, DRC_MAGIC, sizeof DRC_MAGIC)) return refuse(name, "not an DRC file");
    if (load_be32(header + DRC_VERSION) != 1) return refuse(name, "not an DRC version 1 file");
    face->storedFields[0] = load_be16(header + DRC_STORED_WORD);
    for (u32 i = 0; i < 3; ++i) face->storedFields[1 + i] = header[DRC_STORED_BYTES + i];

    bitmap_header_t square = {};
    square.biWidth = square.biHeight = load_be16(header + DRC_SIZE);
    square.biBitCount = 32;
    BitmapImage read = picture;
    if (!read.takeHeader(square)) return false;
    const std::span pixels(static_cast<Colour*>(read.surface.pixels), square.biWidth * square.biWidth);
    if (devfile_read(&file, DRC_PIXELS, pixels.data(), u32(pixels.size_bytes())) != int(pixels.size_bytes()))
        return refuse(name, "DRC file is cut short");
    for (Colour& pixel : pixels) pixel.word = load_be32(&pixel);
    picture = read;
    return true;
}

bool loadFace2(ClockFace* face, const char* fillName, const char* maskName) {
    BitmapImage& picture = face->pictures[CLOCK_FACE_2];
    picture.clear();
    BitmapImage read = picture;
    BitmapReader reader;
    bitmap_header_t mask;
    if (!read.read(fillName) || readBitmapAlphaMask(&reader, maskName, read.surface, &mask)) return false;
    read.isRGBA32 = true;
    picture = read;
    return true;
}

// ---- All of them

static constexpr u32 pixelsOfAllSizes() {
    u32 sum = 0;
    for (const s32 size : CLOCK_FACE_SIZES) sum += u32(size * size);
    return sum;
}

static void loadFace(ClockFace* face, u32 kind, s32 size) {
    char name[32], mask[32];
    ksnprintf(mask, sizeof mask, "cf:clock1_%d_mask.bmp", size);
    if (kind == CLOCK_FACE_1) {
        ksnprintf(name, sizeof name, "cf:clock-%03d.drc", size);
        load_clock(face, name);
    } else {
        ksnprintf(name, sizeof name, "cf:clock1_%d_fill.bmp", size);
        loadFace2(face, name, mask);
    }
}

void loadClockFaces() {
    static Colour areas[NUM_CLOCK_FACES][pixelsOfAllSizes()];
    if (static bool loaded; std::exchange(loaded, true)) return;
    for (const u32 kind : {CLOCK_FACE_1, CLOCK_FACE_2}) {
        Arena arena;
        arena.init(areas[kind], sizeof areas[kind]);
        for (u32 i = NUM_SIZES; i-- > 0;) {
            const u32 count = u32(CLOCK_FACE_SIZES[i] * CLOCK_FACE_SIZES[i]);
            Colour* pixels = nullptr;
            arena.alloc(count * sizeof(Colour), &pixels);
            faces[i].pictures[kind] = BitmapImage(pixels, count);
            loadFace(&faces[i], kind, CLOCK_FACE_SIZES[i]);
        }
    }
}

bool faceLoaded(u32 sizeIndex, u32 kind) { return sizeIndex < NUM_SIZES && faces[sizeIndex].has(kind); }

const ClockFace& pickFace(s32 width, s32 height) {
    u32 i = 0;
    while (i + 1 < NUM_SIZES && (CLOCK_FACE_SIZES[i] + CLOCK_FACE_SIZES[i + 1]) / 2 < min(width, height)) ++i;
    return faces[i];
}

}  // namespace mv

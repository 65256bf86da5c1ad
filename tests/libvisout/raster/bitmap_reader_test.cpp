/*
 * Reads BMP files from an emulated card and compares the surfaces pixel by pixel with what went
 * into the files. Good files come from netpbm, an independent writer; faulty ones are made from
 * them by patching header fields or cutting off the end. Each test builds its files first, then
 * run_with mounts a volume that holds them and runs the checks, which use cf: paths. The console
 * text is part of the result, so it is compared too.
 */
#include "libvisout/src/bitmap_reader.h"

#include "fs/devfile/devfile.h"
#include "lib/util/bytes.h"
#include "tests/libvisout/raster/canvas.h"
#include "tests/support/host.h"
#include "tests/support/storage/compact_flash_test.h"

namespace mv {
namespace {

// Byte offsets in the BMP header. BITS is a 16-bit field and the others are 32-bit, all
// little-endian, so with needs two kinds of store.
enum Field { OFFSET = 10, WIDTH = 18, HEIGHT = 22, BITS = 28 };

// Takes the file by value, so the good file it is made from stays intact for the next case.
Bytes with(Bytes file, Field field, u32 value) {
    field == BITS ? store_le16(&file[field], u16(value)) : store_le32(&file[field], value);
    return file;
}
Bytes cut(const Bytes& file, size_t size) { return {file.begin(), file.begin() + size}; }

// Random opaque pixels, and the file that netpbm makes of them.
struct Picture {
    Picture(s32 width, s32 height) : width(width), height(height), pixels(any_pixels(width * height)) {
        std::string ppm = "P3 " + std::to_string(width) + " " + std::to_string(height) + " 255\n";
        // A 24-bit file has no alpha, so the expected pixels are made opaque (128) before their
        // red, green and blue go into the text.
        for (u32& pixel : pixels) {
            pixel = with_alpha(pixel, 128);
            for (const int shift : {24, 16, 8}) ppm += std::to_string(channel(pixel, shift)) + "\n";
        }
        const std::string bmp = host("ppmtobmp -quiet -bpp 24", ppm);
        file.assign(bmp.begin(), bmp.end());
    }
    s32 width, height;
    Pixels pixels;
    Bytes file;
};

// On the heap and without room to spare: the sanitizer sees a write beside it.
struct Target {
    // The stride is in bytes, hence 4 * width. The surface points into pixels, so a copied Target
    // would still draw into the first one's memory.
    Target(s32 width, s32 height)
        : pixels(width * height), surface{width, height, 4 * width, pixels.data()} {}
    Pixels pixels;
    surface_t surface;
};

class BitmapFiles : public CompactFlashTest {
  protected:
    // The order matters: the files go onto the volume before it is mounted, and devfile_init runs
    // before the body opens a path.
    void run_with(const Files& files, Body body) {
        make_volume("", 4096);
        put(files);
        run_mounted([&] {
            devfile_init();
            body();
        });
    }
    static inline BitmapReader reader;
    bitmap_header_t header;
};

TEST_F(BitmapFiles, NetpbmsPicturesAreReadWholeOrByRows) {
    std::map<std::string, Picture> pictures;
    Files files;
    // Rows in the file are padded to 4 bytes. These widths give 1, 3, 0, 1 and 2 bytes of padding,
    // so each possible amount occurs. They also differ from each other, because the width alone
    // names the file.
    for (const Size size : {Size{1, 1}, {3, 2}, {16, 3}, {17, 5}, {130, 40}}) {
        const std::string name = std::to_string(size.w) + ".bmp";
        files[name] = pictures.try_emplace("cf:" + name, size.w, size.h).first->second.file;
    }
    run_with(files, [&] {
        for (const auto& [path, picture] : pictures) {
            Target whole(picture.width, picture.height), by_rows(picture.width, picture.height);
            float progress = -1;
            EXPECT_EQ(readBitmap(&reader, path.c_str(), whole.surface, &header, &progress), 0);
            EXPECT_EQ(whole.pixels, picture.pixels) << path;
            EXPECT_EQ(progress, 1);
            EXPECT_FALSE(reader.stream.opened());

            EXPECT_EQ(readHeader(&reader, path.c_str(), &header, false), 0);
            EXPECT_EQ(header.bfSize, picture.file.size());
            // Goes one line too far on purpose: the line after the last must return -1, print
            // nothing and leave the surface alone.
            for (s32 line = 0; line <= picture.height; ++line)
                EXPECT_EQ(reader.readLine(line, by_rows.surface, header), line < picture.height ? 0 : -1);
            EXPECT_EQ(by_rows.pixels, picture.pixels) << path;
        }
        reader.close();
        EXPECT_EQ(lines(), "");
    });
}

TEST_F(BitmapFiles, AlphaIsRoundedAndPixelsStartAt1024AtTheLatest) {
    // The header claims that the pixels start at 2000, but they are put at 1024, where the reader
    // must look for them. Each is stored as blue, green, red, alpha. Alpha goes from 0..255 to
    // 0..128 with rounding: 127 * 128 / 255 = 63.7 becomes 64, or 0x40.
    Bytes file = with(with(Picture(3, 1).file, BITS, 32), OFFSET, 2000);
    file.resize(1024);
    file.insert(file.end(), {1, 2, 3, 255, 4, 5, 6, 127, 7, 8, 9, 0});
    Bytes clear = file;
    // Bytes 1027 and 1031 are the alphas of the first two pixels and the third is 0 already. When
    // no pixel has any alpha, the picture is read as opaque.
    clear[1027] = clear[1031] = 0;
    run_with({{"a.bmp", file}, {"clear.bmp", clear}}, [&] {
        Target target(3, 1);
        EXPECT_EQ(readBitmap(&reader, "cf:a.bmp", target.surface), 0);
        EXPECT_EQ(target.pixels, (Pixels{0x03020180, 0x06050440, 0x09080700}));
        EXPECT_EQ(readBitmap(&reader, "cf:clear.bmp", target.surface), 0);
        EXPECT_EQ(target.pixels, (Pixels{0x03020180, 0x06050480, 0x09080780})) << "nobody would see it";
    });
}

TEST_F(BitmapFiles, AMaskGivesItsBlueAsAlphaAsFarAsTheSurfaceReaches) {
    const Picture mask(20, 4);
    run_with({{"mask.bmp", mask.file}}, [&] {
        // The same size as the mask, smaller, and larger. Where the surface is larger, the pixels
        // beyond the mask keep their old alpha 0x44; the colour bytes stay 0x112233 everywhere.
        for (const Size size : {Size{20, 4}, {7, 2}, {23, 6}}) {
            Target target(size.w, size.h);
            std::fill(target.pixels.begin(), target.pixels.end(), 0x11223344);
            EXPECT_EQ(readBitmapAlphaMask(&reader, "cf:mask.bmp", target.surface, &header), 0);
            for (s32 i = 0; i < size.w * size.h; ++i) {
                const s32 x = i % size.w, y = i / size.w;
                const u32 alpha = x < 20 && y < 4 ? 128 * channel(mask.pixels[y * 20 + x], 8) / 255 : 0x44;
                EXPECT_EQ(target.pixels[i], 0x11223300 | alpha);
            }
        }
    });
}

TEST_F(BitmapFiles, FaultyFilesAreRefusedWithTheirReason) {
    // 54 bytes of header and 3 rows of 12 bytes, 90 in all. So a cut at 40 ends inside the header,
    // one at 60 inside the first row, and an offset of 500 lies past the end.
    const Bytes good = Picture(4, 3).file;
    const struct {
        Bytes file;
        bool as_mask;
        // What is printed before the line that names the path. Empty means that the file is
        // refused with that line alone.
        std::string complaint;
    } cases[] = {
        {cut(good, 40), false, "bitmap format unrecognized\n"},
        {with(good, OFFSET, 500), true, "bitmap format unrecognized\n"},
        {with(good, BITS, 16), false, "not a 24/32bit bitmap, it is 16bit\n"},
        {with(good, BITS, 32), true, "not a 24bit bitmap, it is 32bit\n"},
        {with(good, WIDTH, 10), true, "bitmap format error: width (10) is not a multiple of 4\n"},
        {cut(good, good.size() - 1), false, ""},
        {cut(good, 60), true, ""},
        {with(good, HEIGHT, -3), false, ""},
        {with(good, HEIGHT, -3), true, ""},
        {with(good, HEIGHT, 2), false, ""},
        {with(good, HEIGHT, INT32_MAX), false, ""},
        {with(good, HEIGHT, INT32_MAX), true, ""},
        {with(good, WIDTH, 0), true, ""},
        {with(good, WIDTH, 5), false, ""},
        {with(good, WIDTH, 0xfffffffc), true, ""},
    };
    Files files;
    // Each file is named after its index in cases, and the loop below builds the same name again.
    for (const auto& c : cases) files[std::to_string(&c - cases)] = c.file;
    run_with(files, [&] {
        Target target(4, 3);
        for (const auto& c : cases) {
            const std::string path = "cf:" + std::to_string(&c - cases);
            EXPECT_EQ(c.as_mask ? readBitmapAlphaMask(&reader, path.c_str(), target.surface, &header)
                                : readBitmap(&reader, path.c_str(), target.surface, &header),
                      -1);
            EXPECT_EQ(lines(), c.complaint + path + ": could not load bitmap\n");
            clear_console();
        }
        // cf:0 is the file cut to 40 bytes. The return value only says that it could be opened; ok
        // says whether the header is usable.
        EXPECT_EQ(readHeader(&reader, "cf:0", &header, true), 0);
        EXPECT_FALSE(reader.ok);
        EXPECT_EQ(readHeader(&reader, "cf:none", &header, true), -1);
        EXPECT_TRUE(printed("readHeader: cf:none: error -1"));
    });
}

TEST_F(BitmapFiles, TheCapacityCheckDoesNotWrap) {
    run([&] {
        const auto fits = [](u32 width, s32 height) {
            bitmap_header_t h = {};
            h.biWidth = width;
            h.biHeight = height;
            return bitmapFits(h, 4096);
        };
        clear_console();
        // 64 * 64 is exactly the 4096 allowed. 65536 * 65536 is 2^32, which would be 0 in 32 bits
        // and seem to fit. A width of 0 is refused without a message, so the console holds just
        // one line.
        EXPECT_TRUE(fits(64, 64));
        EXPECT_FALSE(fits(0, 64));
        EXPECT_FALSE(fits(65536, 65536));
        EXPECT_EQ(lines(), "Bitmap size exceeds maximum size, w:65536 h:65536 max:4096\n");
        EXPECT_FALSE(fits(4097, 1));
        EXPECT_FALSE(fits(1, -1));
    });
}

}  // namespace
}  // namespace mv

// Draws the pictures of a new card's CompactFlash: make_pictures FOLDER FONT
// These are the two dials of the analog clock in all their sizes, with numerals in the font, and image_1.bmp.
#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <numbers>
#include <string>
#include <vector>

namespace {

constexpr int DIAL_SIZES[] = {48, 64, 96, 128, 192, 256, 320, 512};

struct Pixel {
    double r, g, b;    // 0 to 255
    double alpha = 1;  // 0 to 1
};

Pixel mixed(Pixel from, Pixel to, double part) {
    part = std::clamp(part, 0.0, 1.0);
    return {std::lerp(from.r, to.r, part), std::lerp(from.g, to.g, part), std::lerp(from.b, to.b, part),
            from.alpha};
}

struct Picture {
    int width, height;
    std::vector<Pixel> pixels = std::vector<Pixel>(width * height);

    Pixel& at(int x, int y) { return pixels[y * width + x]; }
};

// ---- Dials. Lengths count in radii of the picture. They are light, as the clock's hands are dark.

struct Mark {
    double inner, outer, width;
};

struct Dial {
    double face;         // its radius; the rim lies round it
    Pixel centre, edge;  // of the face
    Pixel rim_top, rim_bottom;
    Pixel ink;
    Mark minute, hour;
    double numerals, numeral_size;  // the radius of their centres; 0: it has none
};

// The second hand reaches 0.92 on the first, 0.8 on the second.
// clang-format off
constexpr Dial OFFICE = {0.955, {255, 255, 255}, {243, 244, 246}, {92, 98, 108}, {52, 56, 64}, {24, 26, 32},
                         {0.875, 0.925, 0.011}, {0.835, 0.925, 0.032}, 0.685, 0.22};
constexpr Dial STATION = {0.87, {253, 251, 244}, {234, 231, 220}, {208, 212, 218}, {104, 110, 120}, {20, 20, 24},
                          {0.775, 0.83, 0.017}, {0.63, 0.83, 0.052}, 0, 0};
// clang-format on
constexpr double RIM = 0.99;
constexpr int SMALLEST_WITH_MINUTES = 96, SMALLEST_WITH_ALL_NUMERALS = 64;

// How much of a pixel a band covers; all in pixels.
double covered(double at, double low, double high) {
    return std::max(0.0, std::min(at + 0.5, high) - std::max(at - 0.5, low));
}

// x and y count pixels from the centre.
Pixel dial_pixel(const Dial& dial, int size, double x, double y) {
    const double unit = size / 2.0, radius = std::hypot(x, y), step = std::numbers::pi / 30;
    Pixel pixel = mixed(dial.centre, dial.edge, std::pow(radius / (dial.face * unit), 3));

    const double angle = std::atan2(x, -y);
    for (const int minutes : {1, 5}) {
        if (minutes == 1 && size < SMALLEST_WITH_MINUTES) continue;
        const Mark& mark = minutes == 1 ? dial.minute : dial.hour;
        const double off = std::remainder(angle, minutes * step), half = std::max(mark.width * unit, 0.8) / 2;
        pixel = mixed(pixel, dial.ink,
                      covered(radius * std::sin(off), -half, half) *
                          covered(radius * std::cos(off), mark.inner * unit, mark.outer * unit));
    }

    // The rim's colour goes on where nothing is seen, so that a stretched picture gets no fringe.
    const Pixel rim = mixed(dial.rim_top, dial.rim_bottom, (1 + y / unit) / 2);
    pixel = mixed(pixel, rim, covered(radius, dial.face * unit, size));
    pixel = mixed(pixel, dial.ink, 0.6 * covered(radius, dial.face * unit, (dial.face + 0.012) * unit));
    pixel.alpha = covered(radius, -1, RIM * unit);
    return pixel;
}

// With the middle of its ink at x and y.
void draw_text(Picture& picture, FT_Face font, const std::string& text, double x, double y, Pixel ink) {
    constexpr FT_Int32 AS_DESIGNED = FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP;
    const FT_GlyphSlot glyph = font->glyph;
    FT_Pos advance = 0, left = 0, right = 0;  // in 64ths of a pixel
    FT_Set_Transform(font, nullptr, nullptr);
    for (const char c : text) {
        FT_Load_Char(font, c, AS_DESIGNED);
        if (advance == 0) left = glyph->metrics.horiBearingX;
        right = advance + glyph->metrics.horiBearingX + glyph->metrics.width;
        advance += glyph->advance.x * 9 / 10;
    }
    FT_Vector pen = {std::lround(64 * x) - (left + right) / 2,
                     -std::lround(64 * y) - glyph->metrics.horiBearingY / 2};
    for (const char c : text) {
        FT_Set_Transform(font, nullptr, &pen);
        FT_Load_Char(font, c, AS_DESIGNED | FT_LOAD_RENDER);
        const FT_Bitmap& mask = glyph->bitmap;
        for (int row = 0; row < int(mask.rows); ++row) {
            for (int column = 0; column < int(mask.width); ++column) {
                Pixel& pixel = picture.at(glyph->bitmap_left + column, row - glyph->bitmap_top);
                pixel = mixed(pixel, ink, mask.buffer[row * mask.pitch + column] / 255.0);
            }
        }
        pen.x += glyph->advance.x * 9 / 10;
    }
}

Picture draw_dial(const Dial& dial, int size, FT_Face font) {
    const double unit = size / 2.0;
    Picture picture{size, size};
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            picture.at(x, y) = dial_pixel(dial, size, x + 0.5 - unit, y + 0.5 - unit);
    if (dial.numerals == 0) return picture;

    // A small dial has fewer of them, larger and further in.
    const bool all = size >= SMALLEST_WITH_ALL_NUMERALS;
    const double radius = (all ? dial.numerals : 0.6) * unit,
                 height = (all ? dial.numeral_size : 0.36) * unit;
    FT_Set_Char_Size(font, 0, std::lround(64 * height), 72, 72);
    for (int hour = 12; hour > 0; hour -= all ? 1 : 3) {
        const double angle = hour * std::numbers::pi / 6;
        draw_text(picture, font, std::to_string(hour), unit + radius * std::sin(angle),
                  unit - radius * std::cos(angle), dial.ink);
    }
    return picture;
}

// ---- Colour bars over a grey scale. Layouts name it by its digest: it is the same on every host.

Picture draw_bars() {
    Picture picture{320, 180};
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            const int bar = 7 - x / 40;
            const auto level = [&](int bit) { return y < 135 ? (bar & bit ? 191.0 : 0.0) : x / 20 * 17.0; };
            picture.at(x, y) = {level(2), level(4), level(1)};
        }
    }
    return picture;
}

// ---- Files

void write(const std::string& path, const std::string& bytes) {
    std::ofstream file(path, std::ios::binary);
    file << bytes;
    file.close();
    if (!file) throw std::runtime_error("can't write " + path);
}

char byte(double value) { return char(std::lround(value)); }

std::string drc_file(const Picture& picture) {
    std::string bytes = {'D', 'R', 'C', 0x1A, 0, 0, 0, 1, char(picture.width >> 8), char(picture.width)};
    bytes.resize(16);
    for (const Pixel& p : picture.pixels) bytes += {byte(p.r), byte(p.g), byte(p.b), byte(128 * p.alpha)};
    return bytes;
}

// Of 24 bits. The width is a multiple of 4, so rows need no padding.
std::string bmp_file(Picture picture) {
    constexpr int HEADERS = 54, INFO_HEADER = 40, ONE_PLANE_OF_24_BITS = 24 << 16 | 1;
    const int length = 3 * picture.width * picture.height;
    std::string bytes = "BM";
    for (const int word : {HEADERS + length, 0, HEADERS, INFO_HEADER, picture.width, picture.height,
                           ONE_PLANE_OF_24_BITS, 0, length})
        bytes += {char(word), char(word >> 8), char(word >> 16), char(word >> 24)};
    bytes.resize(HEADERS);
    for (int y = picture.height - 1; y >= 0; --y)
        for (int x = 0; x < picture.width; ++x)
            bytes += {byte(picture.at(x, y).b), byte(picture.at(x, y).g), byte(picture.at(x, y).r)};
    return bytes;
}

Picture mask_of(Picture picture) {
    for (Pixel& p : picture.pixels) p.r = p.g = p.b = 255 * p.alpha;
    return picture;
}

}  // namespace

int main(int argc, char** argv) try {
    if (argc != 3) throw std::runtime_error("make_pictures FOLDER FONT");
    const std::string folder = std::string(argv[1]) + "/";
    FT_Library library;
    FT_Face font;
    if (FT_Init_FreeType(&library) || FT_New_Face(library, argv[2], 0, &font))
        throw std::runtime_error(std::string("can't read ") + argv[2]);

    for (const int size : DIAL_SIZES) {
        const std::string number = std::to_string(size);
        write(folder + (size < 100 ? "clock-0" : "clock-") + number + ".drc",
              drc_file(draw_dial(OFFICE, size, font)));
        const Picture second = draw_dial(STATION, size, font);
        write(folder + "clock1_" + number + "_fill.bmp", bmp_file(second));
        write(folder + "clock1_" + number + "_mask.bmp", bmp_file(mask_of(second)));
    }
    write(folder + "image_1.bmp", bmp_file(draw_bars()));
    FT_Done_FreeType(library);
} catch (const std::exception& e) {
    std::fprintf(stderr, "%s\n", e.what());
    return 1;
}

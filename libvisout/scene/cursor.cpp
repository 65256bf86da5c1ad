#include "libvisout/scene/cursor.h"

#include "libvisout/src/bitmap_image.h"
#include "libvisout/src/oxu/graphics.h"

namespace mv {

// ---- The picture

static Colour picture_pixels[Cursor::MAX_PIXELS];
static surface_t picture = {0, 0, 0, picture_pixels};

constexpr s32 ARROW_SIZE = 32;
// Black, yellow and shadow.
// clang-format off
static constexpr char arrow[ARROW_SIZE][ARROW_SIZE + 1] = {
    "YYYYYYYYYYYYYYYY................",
    "YKKKKKKKKKKKKKKY................",
    "YKKKKKKKKKKKKKYSSSSS............",
    "YKKKKKKKKKKKKKYSSSSS............",
    "YKKKKKKKKKKKKYSSSSS.............",
    "YKKKKKKKKKKKKYSSSSS.............",
    "YKKKKKKKKKKKYSSSSS..............",
    "YKKKKKKKKKKKYSSSSS..............",
    "YKKKKKKKKKKYSSSSS...............",
    "YKKKKKKKKKKKYSSSS...............",
    "YKKKKKKKKKKKKYSS................",
    "YKKKKKKKYKKKKKYSS...............",
    "YKKKKKYYSYKKKKKYSS..............",
    "YKKKYYSSSSYKKKKKYSS.............",
    "YKYYSSSSSSSYKKKKKYSS............",
    "YY..SSSSSS..YKKKKKYSS...........",
    "....SSSS.....YKKKKKYSS..........",
    "....SS........YKKKKKYSS.........",
    "...............YKKKKKYSS........",
    "................YKKKKKYSS.......",
    ".................YKKKKKYSS......",
    "..................YKKKKKYSS.....",
    "...................YKKKKKYSS....",
    "....................YKKKKKYSS...",
    ".....................YKKKKKYSS..",
    "......................YKKKKYSSS.",
    ".......................YKKYSSSSS",
    "........................YYSSSSSS",
    "...........................SSSS.",
    "............................SS..",
    "................................",
    "................................",
};
// clang-format on

static void use_arrow() {
    picture = {ARROW_SIZE, ARROW_SIZE, ARROW_SIZE * sizeof(Colour), picture_pixels};
    for (s32 i = 0; i < ARROW_SIZE * ARROW_SIZE; ++i) {
        const char c = arrow[i / ARROW_SIZE][i % ARROW_SIZE];
        picture_pixels[i] = c == 'K'   ? Colour::BLACK
                            : c == 'Y' ? Colour::YELLOW
                            : c == 'S' ? Colour::HALF_BLACK
                                       : Colour::TRANSPARENT;
    }
}

static bool read_files(BitmapImage& image) {
    constexpr const char *FILL = "cf:cursor_fill.bmp", *MASK = "cf:cursor_mask.bmp";
    BitmapReader reader;
    bitmap_header_t header;
    return readHeader(&reader, FILL, &header, true) == 0 && reader.ok && image.takeHeader(header) &&
           readBitmap(&reader, FILL, image.surface) == 0 && readHeader(&reader, MASK, &header, true) == 0 &&
           readBitmapAlphaMask(&reader, MASK, image.surface, &header) == 0;
}

void Cursor::load() {
    BitmapImage image(picture_pixels, MAX_PIXELS);
    if (read_files(image))
        picture = image.surface;
    else
        use_arrow();
}

// ---- One cursor

Cursor::Cursor() { picture = {0, 0, 0, picture_pixels}; }

int Cursor::onEvent(const PointerEvent& event) {
    if (event.kind == PointerEvent::VISIBILITY) setVisible(event.first == 1);
    if (event.kind == PointerEvent::MOTION) setPosition({event.first, event.second});
    return 0;
}

void Cursor::drawAt(GfxCanvas* canvas, Point p) {
    const Rect r = {p.x, p.y, picture.width, picture.height};
    _saved = {picture.width, picture.height, picture.pitch, _savedPixels};
    Graphics::readRenderTarget(_saved, r);
    Graphics::setAlphaBlendMode(BLEND_COMPOSITE);
    Graphics::setBitmap(BITMAP_ALPHA, picture, A_MAX, Colour::TRANSPARENT);
    Graphics::blit(p.x, p.y);
    Graphics::setAlphaBlendMode(BLEND_OVER);
    canvas->addDirtyRect(r);
}

void Cursor::restoreAt(GfxCanvas* canvas, Point p) {
    if (_saved.width <= 0 || _saved.height <= 0) return;
    Graphics::setBitmap(BITMAP_OPAQUE, _saved, A_MAX, Colour::TRANSPARENT);
    Graphics::blit(p.x, p.y);
    canvas->addDirtyRect({p.x, p.y, _saved.width, _saved.height});
}

void Cursor::draw(GfxCanvas* canvas) {
    if (!_visible) return;
    drawAt(canvas, _position);
    _drawn = true;
    _drawnPosition = _position;
}

void Cursor::erase(GfxCanvas* canvas) {
    if (_drawn) restoreAt(canvas, _drawnPosition);
    _drawn = false;
}

void Cursor::drawCrosshair(GfxCanvas* canvas, Point p) {
    constexpr s32 THICKNESS = 2;
    const Size target = Graphics::renderTargetSize();
    const Rect lines[] = {{0, p.y, target.w, THICKNESS}, {p.x, 0, THICKNESS, target.h}};
    for (const Rect& line : lines) {
        Graphics::fillRectXOR(line);
        canvas->addDirtyRect(line);
    }
}

}  // namespace mv

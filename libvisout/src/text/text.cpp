#include "libvisout/src/text/text.h"

#include "board/door.h"
#include "libvisout/src/oxu/glyphs.h"
#include "libvisout/src/oxu/graphics.h"
#include "libvisout/src/oxu/raster/blit.h"

namespace mv::Text {

static u32 nth_index(u32 n, u32 count, bool reverse) { return reverse ? count - 1 - n : n; }

// ---- Measuring

s32 glyphAdvance(u32 code, FontRef font) {
    const Glyph* glyph = FontManager::getGlyph(font, code);
    return glyph ? glyph->advance : 0;
}

s32 lineExtent(FontRef font) {
    const FontMetrics* metrics = FontManager::getFont(font);
    return metrics ? metrics->extent : 0;
}

s32 aligned(s32 start, s32 room, s32 size, s32 alignment) {
    const s64 slack = s64(room) - size;
    return to_integer<s32>(start + (alignment == ALIGN_START    ? 0
                                    : alignment == ALIGN_CENTRE ? slack / 2
                                                                : slack));
}

void measure(FontRef font, bool reverse, u32 count, const u32* codes, Size* size) {
    *size = {0, count ? lineExtent(font) : 0};
    for (u32 n = 0; n < count; ++n) {
        const u32 i = nth_index(n, count, reverse);
        const Glyph* glyph = FontManager::getGlyph(font, codes[i]);
        if (!glyph) break;
        size->w += i == count - 1 ? glyph->left + glyph->width : glyph->advance;
        if (i == 0) size->w -= glyph->left;
    }
}

void measureStacked(FontRef font, u32 count, const u32* codes, Size* size) {
    *size = {0, lineExtent(font) * s32(count)};
    for (u32 i = 0; i < count; ++i) size->w = max(size->w, glyphAdvance(codes[i], font));
}

void measureLine(FontRef font, bool stacked, s32 direction, u32 count, const u32* codes, Size* size) {
    if (stacked)
        measureStacked(font, count, codes, size);
    else
        measure(font, direction == RIGHT_TO_LEFT, count, codes, size);
}

// ---- Playback

namespace {

struct GlyphRun {
    u32 font;
    Point at;
    Colour colour;
    bool reverse;
    u32 count;
    u32 codes;  // their address in the command buffer; 0 if they did not fit
};

enum Form { ROW, ROW_WITH_ICONS, STACK, COMPACT_STACK };

// Draws the characters of a run one by one, moving along their baselines.
class Pen {
  public:
    Pen(GraphicsState* s, Point at, Colour colour) : _s(s), _at(at), _colour(colour) {}

    // The ink of a string's first character begins right at the pen.
    void inRow(u32 code, bool first) {
        const Glyph* glyph = FontManager::getGlyph(_s->font, code);
        if (!glyph) return;
        if (first) _at = moved(_at, -glyph->left, 0);
        draw(*glyph, 0);
        _at = moved(_at, glyph->advance, 0);
    }

    // Returns the glyph's height above the baseline.
    s32 inStack(u32 code) {
        const Glyph* glyph = FontManager::getGlyph(_s->font, code);
        if (!glyph) return 0;
        draw(*glyph, -(glyph->advance / 2));
        return glyph->top;
    }
    void down(s32 rows) { _at = moved(_at, 0, rows); }

    void icon(u32 index) {
        const EmoticonBitmap* icon = Emoticons::getBitmap(_s->font, index);
        if (!icon) return;
        GR_setBitmap(_s, BITMAP_ALPHA, {icon->width, icon->height, s32(icon->pitch), icon->pixels},
                     Colour::TRANSPARENT, A_MAX);
        GR_blit(_s, moved(_at, 0, -icon->height));
        _at = moved(_at, icon->width, 0);
    }

  private:
    void draw(const Glyph& glyph, s32 dx) {
        GR_drawGlyph(_s, moved(_at, dx + glyph.left, -glyph.top), _colour, glyph);
    }

    GraphicsState* _s;
    Point _at;
    Colour _colour;
};

template <Form form>
void play_run(GraphicsState* s, const void* data) {
    const auto& run = *static_cast<const GlyphRun*>(data);
    const FontRef font = FontRef::fromWord(run.font);
    const FontMetrics* metrics = FontManager::getFont(font);
    const u32* codes = to_pointer<const u32>(run.codes);
    if (!metrics || !codes) return;

    GR_setFont(s, font);
    Pen pen(s, moved(run.at, 0, metrics->ascent), run.colour);
    for (u32 n = 0; n < run.count; ++n) {
        const u32 i = nth_index(n, run.count, run.reverse);
        u32 icon, length;
        if (form == STACK || form == COMPACT_STACK) {
            const s32 top = pen.inStack(codes[i]);
            pen.down(form == STACK ? metrics->extent : top);
        } else if (form == ROW_WITH_ICONS && !run.reverse &&
                   Emoticons::find(run.count - i, codes + i, &icon, &length)) {
            pen.icon(icon);
            n += length - 1;
        } else {
            pen.inRow(codes[i], i == 0);
        }
    }
}

// ---- Recording

template <Form form>
void queue(FontRef font, Point at, Colour colour, bool reverse, u32 count, const u32* codes) {
    auto* run = static_cast<GlyphRun*>(Graphics::allocAvatar(play_run<form>, sizeof(GlyphRun)));
    *run = {font.word(), at,    colour,
            reverse,     count, to_address(Graphics::setData(u64(count) * sizeof *codes, codes))};
}

}  // namespace

void queueDraw(FontRef font, Point at, Colour colour, bool reverse, u32 count, const u32* codes) {
    queue<ROW>(font, at, colour, reverse, count, codes);
}
void queueDrawWithIcons(FontRef font, Point at, Colour colour, bool reverse, u32 count, const u32* codes) {
    queue<ROW_WITH_ICONS>(font, at, colour, reverse, count, codes);
}
void queueDrawStacked(FontRef font, Point at, Colour colour, bool reverse, u32 count, const u32* codes) {
    queue<STACK>(font, at, colour, reverse, count, codes);
}
void queueDrawStackedCompact(FontRef font, Point at, Colour colour, u32 count, const u32* codes) {
    queue<COMPACT_STACK>(font, at, colour, false, count, codes);
}

void queueDrawCentered(FontRef font, bool stacked, s32 direction, const Rect& rect, Colour colour, u32 count,
                       const u32* codes) {
    Size size;
    measureLine(font, stacked, direction, count, codes, &size);
    const Point at = {aligned(rect.x, rect.w, stacked ? 0 : size.w, ALIGN_CENTRE),
                      aligned(rect.y, rect.h, size.h, ALIGN_CENTRE)};
    (stacked ? queueDrawStacked : queueDraw)(font, at, colour, direction == RIGHT_TO_LEFT, count, codes);
}

}  // namespace mv::Text

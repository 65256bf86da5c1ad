// Every stage but the OSD treats columns and lines apart. So each column and each line of a page is followed
// back through the stages once, to a column or line of the input's picture or to a mark.
#include "board/fpga/scalers/pipeline.h"

#include <algorithm>
#include <cmath>

#include "board/fpga/bt709.h"
#include "board/fpga/scalers/scaler_pictures.h"

namespace board {
namespace {

using namespace field;

// ---- From a page back to the input

// Where a pixel's column and line both have a mark, the lower one holds: it comes from the later stage.
enum Mark : int { NOT_WRITTEN = -3, BORDER = -2, NOT_DELIVERED = -1 };
// The values also serve as factors in scale(), where they select bit fields.
enum Direction { ACROSS, DOWN };

// A stage in one direction: it delivers `size` pixels, the first of which it took from `first`.
struct Cut {
    int64_t first, size;
    // A mark from a later stage would become NOT_DELIVERED here, so callers that hold marks have
    // to keep them out.
    int64_t source_of(int64_t n) const { return n >= 0 && n < size ? first + n : int64_t(NOT_DELIVERED); }
};

// Pixel n is the one at (n + 1/2) * step among the first `in`.
struct Scale {
    static constexpr unsigned FRACTION_BITS = 16;
    int64_t in, out, step;
    int64_t source_of(int64_t n) const {
        if (n < 0 || n >= out) return NOT_DELIVERED;
        // The doubled n keeps the half pixel in whole numbers, hence one more bit in the shift. A
        // step of 1.5, which is 0x18000, takes pixels 0, 2 and 3 for n = 0, 1 and 2. Places past
        // the input count as not delivered.
        return Cut{0, in}.source_of((2 * n + 1) * step >> (FRACTION_BITS + 1));
    }
};

Cut read(const Pipeline& p, Direction d) {
    // Count fields hold one less than the count, here and in the other stages.
    if (d == DOWN) return {p[READ_FIRST_LINE], p[READ_LINES] + 1};
    return {p[READ_FIRST_BURST] * BURST_PIXELS, (p[READ_BURSTS] + 1) * BURST_PIXELS};
}

Cut crop(const Pipeline& p, Direction d) {
    if (d == DOWN) return {p[CROP_TOP], p[CROP_BOTTOM] - p[CROP_TOP]};
    // A right edge of 0 stands for the end of the line: with a total of 1919 and a left edge of 0,
    // all 1920 columns remain. The right and bottom edges are themselves outside the cut.
    return {p[CROP_LEFT], (p[CROP_RIGHT] ? p[CROP_RIGHT] : p[CROP_TOTAL] + 1) - p[CROP_LEFT]};
}

Scale scale(const Pipeline& p, Direction d) {
    constexpr unsigned STEP_BITS = 22, PRESCALE_WORD = 4, PRESCALE_BIT = 16;
    // The two steps are 22 bits each, and the one for lines crosses from the first word into the
    // second, so the words are joined before shifting.
    const uint64_t steps = uint64_t(p.parameters[1]) << 32 | p.parameters[0];
    const unsigned prescale = p.parameters[PRESCALE_WORD] >> (PRESCALE_BIT + 2 * d) & 3;
    // Each prescale count doubles the step: 0x10000 with a prescale of 1 takes every second pixel.
    const int64_t step = (steps >> STEP_BITS * d & ((1 << STEP_BITS) - 1)) << prescale;
    if (d == DOWN) return {p[IN_HEIGHT] + 1, p[OUT_HEIGHT] + 1, step};
    return {p[IN_WIDTH] + 1, p[OUT_WIDTH] + 1, step};
}

// Where the scaled picture lies in the border's field.
Cut framed(const Pipeline& p, Direction d) {
    if (d == DOWN) return {p[BORDER_TOP], p[OUT_HEIGHT] + 1};
    // Without a right edge the scaled picture keeps its full width.
    return {p[BORDER_LEFT], p[BORDER_RIGHT] ? p[BORDER_RIGHT] - p[BORDER_LEFT] : p[OUT_WIDTH] + 1};
}

int64_t written(const Pipeline& p, Direction d, unsigned burst_pixels) {
    // Only columns are limited by what is written; lines get a bound that std::min never picks.
    return d == DOWN ? INT64_MAX : (p[WRITE_BURSTS] + 1) * burst_pixels;
}

int64_t size_of(const OutputPage& page, Direction d) {
    return std::min(page.scaler[d == DOWN ? BORDER_HEIGHT : BORDER_WIDTH] + 1,
                    written(page.scaler, d, page.burst_pixels));
}

// Goes on from the places that the output's reader took from the input's page, through that page's
// own scaler and crop. Marks set by the later stages stay as they are.
void follow_into(const InputPage& page, Direction d, std::vector<int64_t>& places) {
    const Cut line{0, written(page.scaler, d, BURST_PIXELS)}, cropped = crop(page.scaler, d);
    const Scale scaled = scale(page.scaler, d);
    // An input without a format sets no limit of its own. INT32_MAX still fits the int that
    // follow() returns.
    const Cut picture{0, !page.frame.format ? INT32_MAX
                         : d == DOWN        ? page.frame.height()
                                            : page.frame.width()};
    for (int64_t& n : places)
        if (n >= 0) n = picture.source_of(cropped.source_of(scaled.source_of(line.source_of(n))));
}

// For `count` columns or lines of a page, the input's or a mark.
std::vector<int> follow(const OutputPage& page, Direction d, unsigned first, unsigned count) {
    const Cut inside = framed(page.scaler, d), cropped = crop(page.scaler, d), taken = read(page.reader, d);
    const Scale scaled = scale(page.scaler, d);
    // Places beyond the page's size are never visited below and keep this mark.
    std::vector<int64_t> places(count, NOT_WRITTEN);
    for (int64_t n = first, end = std::min<int64_t>(first + count, size_of(page, d)); n < end; ++n) {
        // This is tested first because only places inside the frame count from its corner; the
        // stages before it know nothing of the border.
        if (n < inside.first || n >= inside.first + inside.size)
            places[n - first] = BORDER;
        else
            places[n - first] = taken.source_of(cropped.source_of(scaled.source_of(n - inside.first)));
    }
    if (page.source)
        follow_into(*page.source, d, places);
    else
        for (int64_t& n : places) n = std::min<int64_t>(n, 0);  // black everywhere
    // With a source, values that are not marks are columns or lines of the input's picture;
    // without one they are all 0.
    return {places.begin(), places.end()};
}

// ---- Colours

using namespace bt709;

Rgb border_colour(const Pipeline& p) {
    // The fields count quarters of an 8-bit level. Luma at 4 * LUMA_BLACK with both chromas at 4 *
    // NO_CHROMA gives black.
    const double y = (p[BORDER_Y] / 4.0 - LUMA_BLACK) / LUMA_GAIN;
    const double r = y + (p[BORDER_CR] / 4.0 - NO_CHROMA) / CR_GAIN;
    const double b = y + (p[BORDER_CB] / 4.0 - NO_CHROMA) / CB_GAIN;
    // Green has no field of its own: it is what remains of luma after the shares of red and blue.
    return {level(r), level((y - RED_SHARE * r - BLUE_SHARE * b) / GREEN_SHARE), level(b)};
}

// Two neighbours share one pair of colour differences, so four bytes carry two pixels.
std::array<uint8_t, 4> cr_y_cb_y(Rgb first, Rgb second) {
    return {cr(first, second), luma(first), cb(first, second), luma(second)};
}

// ---- Painting

void paint_marks(Picture& picture, const std::vector<int>& columns, const std::vector<int>& lines,
                 Rgb border) {
    const auto colour = [border](int mark) { return mark == BORDER ? border : FAULT_COLOUR; };
    // Marked columns are gathered once, so that good lines touch just those pixels instead of
    // testing every column again.
    std::vector<unsigned> marked;
    for (unsigned x = 0; x < picture.width; ++x)
        if (columns[x] < 0) marked.push_back(x);
    for (unsigned y = 0; y < picture.height; ++y) {
        Rgb* const line = &picture.at(0, y);
        if (lines[y] < 0) std::fill_n(line, picture.width, colour(lines[y]));
        // This has to follow the fill of the line, for a column's mark may be the lower one: a
        // border line crossed by a column that was not written shows the fault colour there.
        for (const unsigned x : marked) line[x] = colour(std::min(columns[x], lines[y]));
    }
}

// A cell with a code is its character on black.
void paint_osd(Picture& picture, const Pipeline& p, int64_t width, int64_t height) {
    constexpr unsigned CODE_BITS = 7, FONT_LINES = 32;
    // The field holds one less than the position, modulo its range, so its highest value means 0.
    const auto start = [](int64_t before) { return (before + 1) % (1 << LENGTH); };
    const int64_t left = start(p[OSD_LEFT]), top = start(p[OSD_TOP]), columns = p[OSD_COLUMNS] + 1;
    // Each dot is repeated: a font width field of 15 with a wider field of 1 gives cells of 16 * 2
    // = 32 pixels.
    const int64_t wider = p[FONT_WIDER] + 1, cell_width = (p[FONT_WIDTH] + 1) * wider;
    const int64_t taller = p[FONT_TALLER] + 1, cell_height = (p[FONT_HEIGHT] + 1) * taller;
    // The text ends at the written page and at the picture, whichever comes first, so the last
    // cell may be cut.
    const int64_t right = std::min({left + columns * cell_width, width, int64_t(picture.width)});
    const int64_t bottom = std::min({top + (p[OSD_ROWS] + 1) * cell_height, height, int64_t(picture.height)});
    for (int64_t y = top; y < bottom; ++y) {
        // Cells lie row after row; this is the first one of the row that y falls in.
        const uint32_t* cell = p.cells->data() + (y - top) / cell_height * columns;
        const int64_t glyph_line = (y - top) % cell_height / taller;
        for (int64_t x = left; x < right; x += cell_width, ++cell) {
            const unsigned code = *cell % (1 << CODE_BITS);
            // A cell with code 0 leaves the picture below it visible.
            if (!code) continue;
            // Each character has 32 words, one for a line of dots. Without a font its cell is just
            // black.
            const uint32_t dots = p.font ? (*p.font)[code * FONT_LINES + glyph_line] : 0;
            const Rgb colour = osd_colour(*cell >> CODE_BITS);
            // The leftmost dot is bit 31: with doubled dots, n = 5 is dot 2, which is bit 29.
            for (int64_t n = 0; n < std::min(cell_width, right - x); ++n)
                picture.at(x + n, y) = dots >> (31 - n / wider) & 1 ? colour : Rgb{};
        }
    }
}

}  // namespace

// The order of painting matters: marks replace what the test card has at their places, and the OSD
// comes last because it also covers the border. Each direction is followed only once, so the work
// back through the stages grows with width plus height.
Picture page_picture(const OutputPage& page, unsigned width, unsigned height) {
    const std::vector<int> columns = follow(page, ACROSS, 0, width), lines = follow(page, DOWN, 0, height);
    Picture picture = test_card(page.source ? page.source->frame : InputFrame{}, columns, lines);
    if (picture.empty()) return picture;
    paint_marks(picture, columns, lines, border_colour(page.scaler));
    if (page.scaler[OSD_ON] && page.scaler.cells)
        paint_osd(picture, page.scaler, size_of(page, ACROSS), size_of(page, DOWN));
    return picture;
}

// Follows a single pixel the way page_picture follows whole pages, but leaves the OSD out of
// account. The lower mark decides here too, so a fault in one direction wins over a border in the
// other.
PixelOrigin page_pixel_origin(const OutputPage& page, unsigned x, unsigned y) {
    const int column = follow(page, ACROSS, x, 1)[0], line = follow(page, DOWN, y, 1)[0];
    const int mark = std::min(column, line);
    if (mark < 0 && mark != BORDER) return {PixelOrigin::FAULT};
    if (mark == BORDER || !page.source) return {PixelOrigin::BLACK};
    const InputFrame& frame = page.source->frame;
    // This has to come before the division, which needs the size that a format gives.
    if (!frame.format) return {PixelOrigin::DARK_INPUT, frame.input};
    // The position is that of the pixel's middle as a share of the picture: column 959 of 1920
    // gives 959.5 / 1920, just under one half.
    return {PixelOrigin::INPUT, frame.input, (column + 0.5) / frame.width(), (line + 0.5) / frame.height()};
}

std::string page_captions(const OutputPage& page) {
    constexpr unsigned CODE_BITS = 7;
    std::string text;
    if (!page.scaler[OSD_ON] || !page.scaler.cells) return text;
    // The cell memory has to hold at least this many entries, as first() does not check.
    const int64_t cells = (page.scaler[OSD_COLUMNS] + 1) * (page.scaler[OSD_ROWS] + 1);
    // Empty cells are dropped, so neighbouring captions run together without a gap.
    for (const uint32_t cell : std::span(*page.scaler.cells).first(cells))
        if (const char code = char(cell % (1 << CODE_BITS))) text += code;
    return text;
}

void write_page_bytes(const OutputPage& page, std::span<uint8_t> memory) {
    constexpr uint64_t LINE_BYTES = 4096;
    // At two bytes a pixel a line holds 2048 of them. The width is that of the written bursts, not
    // of the border's field, so pixels past the field are stored too, in the fault colour.
    const int64_t width = std::min<int64_t>(written(page.scaler, ACROSS, page.burst_pixels), LINE_BYTES / 2);
    const Picture picture = page_picture(page, width, size_of(page, DOWN));
    uint64_t line = page.scaler[WRITE_ADDRESS] * PORT_ADDRESS_BYTES;
    // A line that would reach past the end of memory is not begun.
    for (unsigned y = 0; y < picture.height && line + LINE_BYTES <= memory.size(); ++y, line += LINE_BYTES) {
        // The last pixel of an odd line has no partner to share its colour with.
        const int64_t last = size_of(page, ACROSS) - 1;
        // Pixels go in pairs, so the width has to be even. If the page is 1919 wide, its last
        // pixel is 1918, the first of a pair, and is paired with itself.
        for (unsigned x = 0; x < picture.width; x += 2)
            std::ranges::copy(cr_y_cb_y(picture.at(x, y), picture.at(x == last ? x : x + 1, y)),
                              &memory[line + 2 * x]);
    }
}

}  // namespace board

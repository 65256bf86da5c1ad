// Two fonts are linked in place of the font manager: a few block letters, and a teletype whose glyphs are
// single pixels that tell their character, so that a canvas reads as text.
#include "libvisout/src/text/text.h"

#include <cmath>
#include <random>

#include "libvisout/src/oxu/graphics_kernel.h"
#include "libvisout/src/text/characters.h"
#include "tests/support/video/drawing_test.h"

namespace mv {
namespace {

// NO_FONT is known to neither lookup below, so both return null for it.
constexpr FontRef BLOCKS = {0, 1}, TELETYPE = {1, 0}, NO_FONT = {2, 0};

u8 solid[] = {128, 128, 128, 128}, angle[] = {128, 0, 128, 0, 128, 128};
// top counts up from the baseline and advance is the step to the next letter. L has an empty
// column before its ink and two after: 1 + 2 + 2 = 5.
const std::map<u32, Glyph> block_letters = {
    {'L', {.left = 1, .top = 3, .advance = 5, .width = 2, .height = 3, .pitch = 2, .mask = angle}},
    {'W', {.left = 0, .top = 2, .advance = 3, .width = 2, .height = 2, .pitch = 2, .mask = solid}},
    {'j', {.left = 1, .top = 1, .advance = 2, .width = 1, .height = 2, .pitch = 1, .mask = solid}},
};

std::u32string typed = U".";  // a teletype pixel's alpha is a place in this
// Characters are added on first use and never removed, so each keeps its alpha. Place 0 is the
// dot, which makes a pixel of alpha 0 read as empty. The places have to fit a byte.
u8 teletype_alpha(char32_t code) {
    if (typed.find(code) == typed.npos) typed += code;
    return u8(typed.find(code));
}

}  // namespace

const FontMetrics* FontManager::getFont(FontRef font) {
    static const FontMetrics blocks = {3, -1, 4, 5}, teletype = {1, 0, 1, 1};
    return font == BLOCKS ? &blocks : font == TELETYPE ? &teletype : nullptr;
}

const Glyph* FontManager::getGlyph(FontRef font, u32 code) {
    // A character outside the map, such as the question mark used below, has no glyph in this
    // font.
    if (font == BLOCKS && block_letters.contains(code)) return &block_letters.at(code);
    if (font != TELETYPE) return nullptr;
    // The teletype glyph has one mask byte, rewritten by each call, so a glyph must be used before
    // the next is fetched.
    static u8 alpha;
    static const Glyph pixel = {0, 1, 1, 1, 1, 1, &alpha};
    alpha = teletype_alpha(code);
    return &pixel;
}

bool Emoticons::find(u32 count, const u32* codes, u32* index, u32* length) {
    // The count is checked first, since codes[1] may lie past the end. On failure index and length
    // are left untouched.
    if (count < 2 || codes[0] != ':' || (codes[1] != ')' && codes[1] != '(')) return false;
    *index = codes[1] == '(';
    *length = 2;
    return true;
}

// The frown is missing.
const EmoticonBitmap* Emoticons::getBitmap(FontRef font, u32 index) {
    static u32 pixels[2];
    static const EmoticonBitmap large = {1, 2, 1, pixels}, small = {1, 1, 1, pixels};
    // The block icon is green and two pixels high. The teletype icon is one pixel whose word is
    // nothing but an alpha, so it reads back as ☺ like any typed character.
    pixels[0] = pixels[1] = font == BLOCKS ? Colour::GREEN.word : teletype_alpha(U'☺');
    return index ? nullptr : font == BLOCKS ? &large : &small;
}

namespace {

using namespace Text;
using Codes = std::u32string;
constexpr Colour W = Colour::WHITE;

// char32_t and u32 are equally wide. The pointer is good only as long as the string lives.
const u32* codes(const Codes& text) { return reinterpret_cast<const u32*>(text.data()); }
u32 count(const Codes& text) { return u32(text.size()); }

using TextTest = DrawingTest;

TEST_F(TextTest, SizeIndices) {
    // Values on both sides of several steps, such as 35 and 36. -1 and 1000 show that the index is
    // held within 0 to 10.
    const std::pair<s32, int> cases[] = {{-1, 0}, {11, 0},  {12, 1},   {35, 5},
                                         {36, 6}, {143, 9}, {144, 10}, {1000, 10}};
    for (auto [pixels, index] : cases) EXPECT_EQ(fontSizeIndex(pixels), index) << pixels;
}

TEST_F(TextTest, ALineIsAsWideAsItsInk) {
    // Width runs from the first ink to the last: LWj advances 5 + 3 + 2 = 10, less the empty
    // column before L, gives 9. A character without a glyph ends the sum, so LW?j is 5 + 3 - 1 =
    // 7. Stacked, it still takes a cell: 3 * 4 = 12 high.
    const struct {
        Codes text;
        Size size;
        s32 direction = LEFT_TO_RIGHT;
        bool stacked = false;
        FontRef font = BLOCKS;
    } cases[] = {
        {U"", {0, 0}},
        {U"L", {2, 4}},
        {U"LWj", {9, 4}},
        {U"LW?j", {7, 4}},
        {U"LW?j", {2, 4}, RIGHT_TO_LEFT},
        {U"WL?", {5, 12}, LEFT_TO_RIGHT, true},
        {U"L", {0, 0}, LEFT_TO_RIGHT, false, NO_FONT},
    };
    for (const auto& c : cases) {
        Size size;
        measureLine(c.font, c.stacked, c.direction, count(c.text), codes(c.text), &size);
        EXPECT_EQ(size, c.size) << "case " << &c - cases;
    }
}

TEST_F(TextTest, Runs) {
    const auto run = [](auto queue, Codes text, Point at, bool reverse = false, FontRef font = BLOCKS) {
        return [=] {
            // Playback comes after this temporary is gone, so a queue function has to copy the
            // characters and not keep the pointer.
            queue(font, at, W, reverse, count(text), codes(Codes(text)));
        };  // a copy that ends at once
    };
    const auto centred = [](bool stacked, Rect rect, Codes text) {
        return [=] { queueDrawCentered(BLOCKS, stacked, LEFT_TO_RIGHT, rect, W, count(text), codes(text)); };
    };
    expect_scenes({
        {"a row", run(queueDraw, U"L?Wj", {0, 0}), "#........ #...##... ##..##..# ........#"},
        {"reversed", run(queueDraw, U"Lj", {0, 0}, true), "..#.. ..#.. .###. .#..."},
        {"no font", run(queueDraw, U"L", {0, 0}, false, NO_FONT), ".. .."},
        {"far away", run(queueDraw, U"LL", {INT32_MAX, INT32_MAX}), ".. .."},
        {"icons", run(queueDrawWithIcons, U":):(W:", {0, 0}), ".... G##. G##."},
        {"no icons in reverse", run(queueDrawWithIcons, U":)W", {0, 0}, true), "... ##. ##."},
        {"stacked", run(queueDrawStacked, U"W?j", {1, -1}), "## ## .. .. .. .. .. .. .. .# .#"},
        {"stacked in reverse", run(queueDrawStacked, U"jW", {1, -1}, true), "## ## .. .. .. .# .#"},
        {"compact",
         [] {
             // Letters follow by the height of their ink with a row between, and the missing one
             // takes no room: j starts at row 2 + 1 = 3. With full cells, as in the stacked case,
             // it starts at row 9.
             queueDrawStackedCompact(BLOCKS, {1, -1}, W, 3, codes(U"W?j"));
         },
         "## ## .. .# .#"},
        {"centred", centred(false, {1, 0, 5, 6}, U"W"), "..... ..... ..##. ..##."},
        {"centred on too little", centred(false, {1, 1, 0, 0}, U"W"), "##. ##. ..."},
        {"a centred stack", centred(true, {0, 0, 5, 8}, U"WW"), ".... .##. .##. .... .... .##."},
        {"its text did not fit the buffer",
         [&] {
             // Leaves fewer than 200 bytes, while 2000 characters need 8000, so the text must be
             // dropped whole.
             Graphics::setData(CommandBuffer::SIZE - 200, nullptr);
             run(queueDraw, Codes(2000, 'W'), {0, 0})();
         },
         ".. .. .."},
    });
}

// clang-format off
TEST_F(TextTest, CharacterByCharacter) {
    const auto styled = [](TextStyle style, Rect rect, Codes text) {
        return [=] { drawStyled(codes(text), count(text), rect, style, W, BLOCKS); };
    };
    expect_scenes({
        {"bearings are not applied, and the glyph stays the bitmap", [] {
            Graphics::setFont(BLOCKS);
            // L starts in column 0 although its bearing is 1, since this call places the bitmap
            // itself.
            Graphics::drawChar({0, 0}, 'L', Colour::RED);
            Graphics::drawChar({1, 0}, '?', W);
            // Draws the L again: drawChar left it as the current bitmap, and the character without
            // a glyph did not replace it.
            Graphics::blit(3, 0);
         }, "R..R. R..R. RR.RR"},
        {"scaled from the next size below", [] {
            Graphics::setCoordSpacePixels();
            Graphics::setColour(Colour::RED);
            Graphics::setTexturing(true);
            Graphics::setVectorFont(BLOCKS.slot, 12);
            // The 2 by 3 letter comes out three times as large, 6 by 9. From y = -4 its upper six
            // rows end at row 1 and its foot fills rows 2 to 4.
            Graphics::drawVectorChar({1, -4}, 'L');
            Graphics::drawVectorChar({0, 0}, '?');
            Graphics::draw(PRIMITIVE_QUADS, 0, 4);
         }, ".RRR.... .RRR.... .RRRRRR. .RRRRRR. .RRRRRR. ........"},
        {"a string", [] { drawString(codes(U"j?W"), 3, {0, 0}, W, BLOCKS); }, "..## .### .#.."},
        {"to the bottom right", styled({ALIGN_END, ALIGN_END}, {0, 0, 6, 3}, U"Wj"), "...... .##... .##..#"},
        {"stacked", styled({ALIGN_CENTRE, ALIGN_START, 1}, {0, 0, 5, 9}, U"Wj"), ".##. .##. .... ..#. ..#."},
        {"stacked at a point", [] { drawStackedAt(codes(U"Wj"), 2, {0, 1}, W, BLOCKS); }, ".. ## ## .. .#"},
    });
}
// clang-format on

TEST_F(TextTest, AnyTextAnywhereStaysWithinTheClipRectangle) {
    // The generator has its default seed, so the rounds repeat on each run and a reported round
    // can be found again.
    std::mt19937 dice;
    const auto any = [&]<class T>(std::initializer_list<T> list) {
        return list.begin()[dice() % list.size()];
    };
    // Mostly -4 to 11, around the canvas, and about once in six an extreme that tempts sums to
    // overflow.
    const auto n = [&] { return dice() % 6 ? s32(dice() % 16) - 4 : any({INT32_MIN, -70000, INT32_MAX}); };
    const auto f = [&] { return dice() % 6 ? float(dice() % 16) : any({NAN, INFINITY, -1e30f, 3e9f}); };
    run([&] {
        constexpr s32 SIZE = 12;
        constexpr Rect CLIP = {3, 2, 6, 7};
        s32 drawn = 0;
        for (int round = 0; round < 300; ++round) {
            Codes text(any({0, 5, 40, 600}), 0);
            // Even rounds draw from the first 7 characters, letters and a missing glyph. Odd
            // rounds use all 16, which adds spaces, line ends, icons, a digit and Arabic.
            for (char32_t& code : text) code = U"LWjLWj? \n:):(1\u0644\u0627"[dice() % (round % 2 ? 16 : 7)];
            const TextStyle style = {n(), n(), s32(dice() % 2), s32(dice() % 2)};
            const Rect rect = {n(), n(), n(), n()};
            begin(SIZE, SIZE);
            Graphics::setCoordSpacePixels();
            // The clip goes in before the random offset. After it, the clip would move along and
            // could not be compared with CLIP.
            Graphics::pushChildClipRect(CLIP);
            Graphics::pushOffset({n(), n()});
            for (auto draw : {drawWrappedWithIcons, drawWordWrapped})
                draw(BLOCKS, style, rect, W, count(text), codes(text));
            drawWrapped(BLOCKS, style, rect, W, count(text), codes(text));
            queueDrawCentered(BLOCKS, style.stacked, style.direction, rect, W, count(text), codes(text));
            drawStyled(codes(text), count(text), rect, style, W, BLOCKS);
            Graphics::setTexturing(dice() % 2);
            Graphics::setVectorFont(BLOCKS.slot, f());
            Graphics::drawVectorChar({f(), f()}, 'L');
            Graphics::flush();
            for (s32 i = 0; i < SIZE * SIZE; ++i) {
                // The canvas starts black, so any other colour is something that was drawn.
                if (pixels[i / SIZE][i % SIZE] == Colour::BLACK) continue;
                ++drawn;
                ASSERT_TRUE(rect_contains({i % SIZE, i / SIZE, 1, 1}, CLIP)) << "round " << round;
            }
        }
        // Guards against an empty success: if nearly nothing were drawn, the check above would
        // hold without meaning anything.
        EXPECT_GT(drawn, 300);
    });
}

struct LinesTest : DrawingTest {
    using Draw = void (*)(FontRef, const TextStyle&, const Rect&, Colour, u32, const u32*);
    // drawWrapped takes a further, optional argument, and a function pointer carries no defaults.
    // This gives it the type of Draw.
    static void plain(FontRef font, const TextStyle& style, const Rect& rect, Colour colour, u32 n,
                      const u32* text) {
        drawWrapped(font, style, rect, colour, n, text);
    }

    struct Page {
        Codes text;
        Codes rows;  // parted by '|', '.' where nothing is drawn
        TextStyle style = {};
    };

    // Each text in a rectangle as large as its page.
    void expect_pages(Draw draw, const std::vector<Page>& pages) {
        run([&] {
            for (const auto& [text, rows, style] : pages) {
                // The first bar gives the width, and each row but the last adds one bar: 19
                // characters with a width of 4 make 20 / 5 = 4 rows. All rows must therefore be
                // equally long.
                const s32 w = s32(std::min(rows.find('|'), rows.size())), h = s32(rows.size() + 1) / (w + 1);
                // The canvas and the text rectangle share an origin other than zero, so code that
                // ignores the position of the rectangle shows up.
                begin(w, h, {7, 9});
                // Replacing keeps the alpha of each glyph as it is. Blending would change it, and
                // with it the character read back.
                Graphics::setAlphaBlendMode(BLEND_REPLACE);
                Graphics::clearSurface(Colour::TRANSPARENT);
                draw(TELETYPE, style, {7, 9, w, h}, W, count(text), codes(text));
                Graphics::flush();
                Codes shown;
                for (s32 y = 0; y < h; ++y) {
                    if (y) shown += '|';
                    // at throws for an alpha that is no place in typed, so a spoilt pixel cannot
                    // pass for a character.
                    for (s32 x = 0; x < w; ++x) shown += typed.at(pixels[y][x].getAlpha());
                }
                EXPECT_EQ(shown, rows);
            }
        });
    }
};

TEST_F(LinesTest, LinesAndColumnsAreAligned) {
    // Seven characters centred on two start at (2 - 7) / 2, which is -2 in whole numbers, so c and
    // d show. A line holds 256 characters: after 255 times a, b still fits and cd moves to the
    // next.
    expect_pages(plain, {
                            {U"abc\n\nd", U"abc.|....|d...|...."},
                            {U"abc\nd", U"......|.abc..|..d...|......|......", {ALIGN_CENTRE, ALIGN_CENTRE}},
                            {U"abc\nd", U"....|.abc|...d", {5, -1}},
                            {U"abcdefg", U"cd", {ALIGN_CENTRE}},
                            {U"ab :)", U"ab :)", {.direction = RIGHT_TO_LEFT}},
                            {U"abc\nd", U".a.|.bd|.c.", {ALIGN_END, ALIGN_CENTRE, 1}},
                            {U"ab\nd", U"bd|a.", {ALIGN_START, ALIGN_START, 1, RIGHT_TO_LEFT}},
                            {Codes(255, 'a') + U"bcd", U"aab|.cd", {ALIGN_END}},
                            {Codes(255, 'a') + U"b\nc", U"ab|.c", {ALIGN_END}},
                            {Codes(13, '\n') + U"a\nb\nc\nd", U"a|b|.", {ALIGN_START, ALIGN_END}},
                        });
}

TEST_F(LinesTest, HebrewAndArabicRunFromTheRightAroundLatinAndNumbers) {
    const Codes salam = U"\u0633\u0644\u0627\u0645";  // seen, lam, alef, meem
    // Written as seen from left to right, so the order is the reverse of salam.
    const Codes shown = U"\uFEE1\uFEFC\uFEB3";  // meem alone, lam and alef as one, seen at the beginning
    // Direction is settled for the whole text. BBC ONE! has no Hebrew, but the alef on the line
    // above makes it run from the right, which puts its exclamation mark on the left. Marks that
    // steer the order leave no pixel.
    expect_pages(plain,
                 {
                     {U"12 " + salam + U" (345) {6}", U"{6} (345) " + shown + U" 12."},
                     {salam + U"\n70", shown + U"|70."},
                     {U"CAM 12 \u05D0\u05D1 (12:30)", U"(12:30) \u05D1\u05D0 CAM 12"},
                     {U"\u05D0\nBBC ONE!", U".......\u05D0|!BBC ONE", {ALIGN_END}},
                     {salam + U" \u0661\u0662 BBC", U"BBC \u0661\u0662 " + shown},
                     {U"\u05D0\u200F\u202Dab\u202C", U"ab\u05D0", {ALIGN_END}},
                     {salam + Codes(251, U'\u05D0') + U"\u05D1\u05D2\u05D3", U"\u05D1\u05D0\u05D0|..."},
                 });
}

TEST_F(LinesTest, IconsTakeTheRoomOfOneAscent) {
    // After 255 characters one place is left in the line, too little for the two of a smile, which
    // moves on whole. Stacked text shows the characters themselves instead of an icon.
    expect_pages(drawWrappedWithIcons, {
                                           {U"a:)b\n:", U".a☺b|...:", {ALIGN_END}},
                                           {Codes(255, 'a') + U":)", U"aa|.☺", {ALIGN_END}},
                                           {U"ab", U"ba", {ALIGN_START, ALIGN_START, 0, RIGHT_TO_LEFT}},
                                           {U":)", U":|)", {ALIGN_START, ALIGN_START, 1}},
                                       });
}

TEST_F(LinesTest, WordsWrapAtTheWidth) {
    // The space at a break is dropped. In a width of 3 the word bcde is not broken: its e is lost
    // at the edge and f starts the next line. Stacked text draws nothing here.
    expect_pages(drawWordWrapped, {
                                      {U"ab cd efg  h", U"ab cd|efg..|h...."},
                                      {U"  ab   \n c", U"..ab|...c", {ALIGN_END}},
                                      {U"ab:)cd:):)", U"ab☺|cd☺|☺.."},
                                      {U"a bcde f", U"a..|bcd|f.."},
                                      {Codes(255, 'a') + U"bcd e", U"..|ab|.e", {ALIGN_END}},
                                      {U"a", U".", {ALIGN_START, ALIGN_START, 1}},
                                  });
}

TEST_F(LinesTest, TheBlockIsMeasuredByAdvancesAndLineSpacing) {
    const Codes text = U"Lj?\nW";
    const auto box_of = [&](FontRef font, TextStyle style) {
        // Filled with ones, so that the zeros expected without a font prove that the box was
        // written.
        Rect box = {1, 1, 1, 1};
        drawWrapped(font, style, {10, 20, 4, 100}, W, count(text), codes(text), &box);
        return std::vector{box.x, box.y, box.w, box.h};
    };
    const auto size_of = [&](FontRef font, s32 stacked) {
        Size size;
        measureWrapped(font, {0, 0, stacked}, {}, count(text), codes(text), &size);
        return size;
    };
    run([&] {
        // The first line advances 5 + 2 = 7, and two lines take 5 + 4 = 9. Aligned to the end, x
        // is 10 + 4 - 7 = 7, left of the rectangle; centred, y is 20 + 91 / 2 = 65.
        EXPECT_EQ(box_of(BLOCKS, {ALIGN_END, ALIGN_CENTRE}), (std::vector{7, 65, 7, 9}));
        EXPECT_EQ(box_of(NO_FONT, {}), (std::vector{0, 0, 0, 0}));
        EXPECT_EQ(size_of(BLOCKS, 0), (Size{7, 9}));
        // Stacked, each line is a column 4 wide, and the longer one has three cells of 4, the
        // missing glyph included.
        EXPECT_EQ(size_of(BLOCKS, 1), (Size{8, 12}));
        EXPECT_EQ(size_of(NO_FONT, 1), (Size{0, 0}));
    });
}

}  // namespace
}  // namespace mv

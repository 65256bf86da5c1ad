/*
 * Runs the firmware's font code on a simulated card and holds its results against references
 * computed in the test. Glyph masks are compared with what FreeType renders from the same font
 * file, by amount of ink and centre of ink, because the two need not agree pixel by pixel. The
 * cache tests recognise an entry by its address: the same pointer means the same entry, so an
 * entry handed to a new code shows which glyph was given up. The last two tests bring up
 * FontManager themselves, once without a font and once with too little memory for the masks.
 */
#include <algorithm>

#include "layout/resources/glyph_cache.h"
#include "tests/layout/resources/resource_test.h"
#include "zyk/memory/pmem.h"

namespace mv {
namespace {

using namespace FontManager;
using Glyphs = ResourceTest;

// The pixels that a mask covers, and their middle as seen from the pen.
struct Ink {
    Ink(const u8* mask, s32 width, s32 height, s32 pitch, s32 left, s32 top, double full) {
        // Here i counts pixels without the row padding: i / width is the row and i % width the
        // column, and only the row is multiplied by pitch. With width 10 and pitch 16, i = 23
        // reads byte 2 * 16 + 3 = 35. A width of 0 never reaches the divisions, as the loop then
        // has no rounds.
        for (s32 i = 0; i < width * height; ++i) {
            const double part = mask[i / width * pitch + i % width] / full;
            amount += part;
            x += part * (left + i % width);
            // Rows run downwards while top is measured upwards from the baseline, hence the
            // subtraction.
            y += part * (top - i / width);
        }
        // Turns the weighted sums into a centre. A mask without ink would divide by zero and give
        // NaN, so each character measured must leave some ink.
        x /= amount;
        y /= amount;
    }
    double amount = 0, x = 0, y = 0;
};

TEST_F(Glyphs, HaveTheInkAndThePlaceThatFreeTypeGivesThem) {
    const std::string file = get("font_2.knt");
    FT_Library library;
    FT_Face face;
    ASSERT_EQ(FT_Init_FreeType(&library), 0);
    // FreeType reads a memory face in place and makes no copy, so file has to live as long as face
    // is used.
    ASSERT_EQ(FT_New_Memory_Face(library, (const u8*)file.data(), file.size(), 0, &face), 0);
    run([&] {
        for (u16 size = 1; size < NUM_FONT_SIZES; ++size) {
            FT_Set_Pixel_Sizes(face, 0, FONT_SIZES[size]);
            const FontMetrics& metrics = *getFont({1, size});
            // FreeType's size metrics and advances are in 1/64 pixel, while the firmware's are in
            // whole pixels. An ascent of 20 must therefore meet 1280.
            EXPECT_EQ(metrics.ascent * 64, face->size->metrics.ascender);
            EXPECT_EQ(metrics.descent * 64, face->size->metrics.descender);
            EXPECT_EQ(metrics.extent, metrics.ascent - metrics.descent);
            EXPECT_EQ(metrics.line_spacing * 64, face->size->metrics.height);
            for (const u32 code : {U'F', U'p', U'7', U'א'}) {
                SCOPED_TRACE(std::to_string(FONT_SIZES[size]) + " pixels, code " + std::to_string(code));
                ASSERT_EQ(FT_Load_Char(face, code, FT_LOAD_RENDER), 0);
                // FreeType has one glyph slot per face, and each FT_Load_Char overwrites it. f is
                // valid only until the next load, so the comparison is finished within the round.
                const FT_GlyphSlotRec& f = *face->glyph;
                const Glyph& g = *getGlyph({1, size}, code);
                // The two masks have different full values, 255 for FreeType and A_MAX for the
                // cache. Dividing by them makes the amounts comparable.
                const Ink sharp(f.bitmap.buffer, f.bitmap.width, f.bitmap.rows, f.bitmap.pitch, f.bitmap_left,
                                f.bitmap_top, 255);
                const Ink soft(g.mask, g.width, g.height, g.pitch, g.left, g.top, A_MAX);
                EXPECT_EQ(g.advance * 64, f.advance.x);
                EXPECT_NEAR(soft.amount / sharp.amount, 1, 0.02);
                EXPECT_NEAR(soft.x, sharp.x, 0.1);
                EXPECT_NEAR(soft.y, sharp.y, 0.1);
            }
        }
        EXPECT_EQ(getScaleMetrics(1)->ascent, getFont({1, 10})->ascent);

        const Glyph& h = *getGlyph({1, 10}, 'H');  // down its left stem, across the sharp top
        std::vector<u32> column;
        // Column 8 of the mask, rows 0 to 3. The stem's top edge does not jump from 0 to 128 but
        // passes through 16 and 112, which is the softening that the tolerances above allow for.
        for (u32 y = 0; y < 4; ++y) column.push_back(h.mask[y * h.pitch + 8]);
        EXPECT_EQ(column, (std::vector<u32>{0, 16, 112, 128}));

        ASSERT_EQ(FT_Load_Char(face, U'‱', FT_LOAD_RENDER), 0);
        const Glyph& wide = *getGlyph({1, 10}, U'‱');
        EXPECT_EQ(wide.width, 144);
        // A glyph wider than 144 pixels loses the excess equally on both sides, so its left edge
        // moves right by half of it. If FreeType's bitmap were 160 wide, left would grow by 8.
        EXPECT_EQ(wide.left, face->glyph->bitmap_left + s32(face->glyph->bitmap.width - 144) / 2);

        EXPECT_TRUE(getGlyph({1, 0}, 0xFFFFFFFF)) << "the font's own sign for what it lacks";
        // Slot and size are both checked against their limits. As the three lookups are joined by
        // ||, a single one that returns something fails the line.
        EXPECT_FALSE(getGlyph({NUM_SLOTS, 0}, 'A') || getGlyph({0, NUM_FONT_SIZES}, 'A') || getFont({0, 11}));
    });
}

TEST_F(Glyphs, ReplaceThoseThatWereLeastUsedInTheLastPeriod) {
    run([] {
        constexpr u32 N = GlyphCache::ENTRIES_PER_SIZE;
        const auto glyph = [](u32 code, u16 slot = 0) { return getGlyph({slot, 0}, code); };
        const Glyph *const a = glyph('A'), *const next = glyph('A' + N), *const other = glyph('A', 1);
        GlyphCache::dumpSize({0, 0});
        // The dump shows that N is 480, since 545 is 65 + N. The second code lands at index 66,
        // right after 'A', so codes that are N apart can be held side by side.
        EXPECT_TRUE(printed("[idx:65 code:65 ascii: A bitmap:8x8]") && printed("[idx:66 code:545 "));
        EXPECT_TRUE(a != next && a != other && glyph('A') == a && glyph('A' + N) == next);

        GlyphCache::clear();
        std::vector<const Glyph*> entries;
        // Fills the size completely, so each further code has to take over an existing entry.
        // entries[code] remembers the address that code got.
        for (u32 code = 0; code < N; ++code) entries.push_back(glyph(code));
        ageGlyphCache(120'000);
        for (u32 code = 0; code < N; ++code) {
            // After this loop and the single call below it, codes 7 and 100 have no use in the
            // period, 300 has one and the others have two.
            if (code == 7 || code == 100 || code == 300) continue;
            glyph(code);
            glyph(code);
        }
        glyph(300);
        ageGlyphCache(120'000);
        // These uses fall into the period that has just begun. Replacement goes by the finished
        // one, so 100 still counts as unused.
        for (u32 n = 0; n < 5; ++n) glyph(100);  // too late
        // The unused entries 100 and 7 go first, then 300 with its single use. Code 50 keeps its
        // entry although N + 50 was asked for.
        EXPECT_EQ(glyph(N + 50), entries[100]);
        EXPECT_EQ(glyph(N + 51), entries[7]);
        EXPECT_EQ(glyph(N + 200), entries[300]);
        EXPECT_EQ(glyph(50), entries[50]);
    });
}

TEST(GlyphSizes, NearestTakesTheSmallerOfTwo) {
    // The pairs sit on both sides of a boundary: 10 still gives index 0 and 11 gives 1, 120 gives
    // 9 and 121 gives 10. Values beyond either end take the first or last index.
    const std::pair<s32, u32> cases[] = {{-5, 0}, {10, 0}, {11, 1}, {120, 9}, {121, 10}, {9999, 10}};
    for (const auto& [pixels, index] : cases) EXPECT_EQ(GlyphCache::nearestSize(pixels), index) << pixels;
}

// Two emoticons back to back: a smile at offset 0 and a frown at offset 2. Offset 1 starts with
// ')', which begins neither.
constexpr u32 FACES[] = {':', ')', ':', '('};

TEST_F(Glyphs, EmoticonsFillTheirSizeAndSmileOrFrown) {
    run([] {
        u32 index, length;
        // The && matters: index and length are not initialised and may be read only once find has
        // returned true.
        EXPECT_TRUE(Emoticons::find(4, FACES, &index, &length) && index == 0 && length == 2);
        EXPECT_TRUE(Emoticons::find(2, FACES + 2, &index, &length) && index == 1);
        // One character is too short. The three from offset 1 contain a frown in their second
        // place, but find matches only at the start of the text.
        EXPECT_FALSE(Emoticons::find(1, FACES, &index, &length) ||
                     Emoticons::find(3, FACES + 1, &index, &length));
        EXPECT_FALSE(Emoticons::getBitmap({0, 0}, 2) || Emoticons::getBitmap({0, NUM_FONT_SIZES}, 0));

        for (u16 size = 0; size < NUM_FONT_SIZES; ++size) {
            const s32 d = FONT_SIZES[size];
            ASSERT_GT(getFont({0, size})->ascent, d);
            for (const u32 frown : {0, 1}) {
                const EmoticonBitmap& face = *Emoticons::getBitmap({5, size}, frown);
                const auto at = [&](double x, double y) {
                    // Positions are fractions of the side, so the same points serve each size.
                    // With d = 36, at(0.66, 0.34) is column 23 of row 12, pixel 455.
                    return Colour(face.pixels[s32(y * d) * d + s32(x * d)]);
                };
                EXPECT_TRUE(face.width == d && face.height == d && face.pitch == u32(d));
                EXPECT_EQ(at(0, 0).getAlpha(), 0u);
                // Below 36 pixels only the dimensions and the clear corner are checked.
                if (d < 36) continue;
                EXPECT_EQ(at(0.5, 0.1), Colour::YELLOW);
                EXPECT_EQ(at(0.66, 0.34), Colour::BLACK);
                // The middle of the mouth tells the faces apart: a smile is dark at 0.75 of the
                // height, a frown higher up at 0.67.
                EXPECT_EQ(at(0.5, 0.75).getRed() < 100, !frown);
                EXPECT_EQ(at(0.5, 0.67).getRed() < 100, frown);
            }
        }
    });
}

TEST_F(Glyphs, AreNotThereWithoutAnyFont) {
    CardTest::run([] {
        FontManager::init(25);
        u32 index, length;
        EXPECT_FALSE(Emoticons::find(2, FACES, &index, &length) || Emoticons::getBitmap({0, 0}, 0));
        EXPECT_FALSE(GlyphCache::selfTestAllSizes({0, 0}, "none"));
        EXPECT_TRUE(printed("FontManager: test failed for name:\"none\" slot:0 size:0 char:0\r"));
    });
}

TEST_F(Glyphs, AreNotThereWithoutTheirMemory) {
    const std::string font = get("font_1.knt");
    CardTest::run([&] {
        while (pmem_try_alloc(GlyphCache::MEMORY_BYTES, 32)) continue;
        // The loop above has used up the blocks of the cache's size. Giving back one page less
        // leaves room for smaller allocations, but not for the cache.
        pmem_free(0x40000000, GlyphCache::MEMORY_BYTES - PAGE_BYTES);
        setFallbackFont(font.size(), font.data());
        FontManager::init(25);
        EXPECT_TRUE(printed("Error: failed to allocate font memory!"));
        // Metrics do not depend on the glyph memory, so the font is still found while its glyphs
        // are null.
        EXPECT_TRUE(getFont({0, 3}));
        EXPECT_FALSE(getGlyph({0, 3}, 'A'));
    });
}

}  // namespace
}  // namespace mv

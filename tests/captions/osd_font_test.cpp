// CAPTION_FONT_PNG=FILE writes the fonts of the first test into a picture.
#include "captions/osd/osd_font.h"

#include <bit>
#include <set>

#include "captions/osd/caption_codes.h"
#include "tests/support/host.h"
#include "tests/support/started_card.h"
#include "tools/png_file.h"

namespace mv {
namespace {

using CaptionFont = StartedCard;
using Words = std::vector<u32>;
// The buffer is filled with this pattern beforehand, so words that the renderer did not write can
// be told from blank ones.
constexpr u32 FONT_WORDS = 16384 / 4, UNTOUCHED = 0xA5A5A5A5;

Words font_of(u32 width, u32 height, u32 option = 0) {
    Words font(FONT_WORDS, UNTOUCHED);
    osd_font_render(TAVOSDFontGenerator::instance(), 0, width, height, font.data(), option);
    return font;
}
// A glyph is one word for each of its lines, and the glyphs follow one another by code without
// gaps.
Words glyph(const Words& font, u32 height, u32 code) {
    return {font.begin() + code * height, font.begin() + (code + 1) * height};
}

void paint(board::Picture& picture, u32 top, const Words& font, u32 width, u32 height) {
    // Puts 32 glyphs beside each other with one pixel between the cells. At 16 x 26, code 33
    // starts at x = 17 and 27 lines below the top. Bit 31 of a word is the leftmost pixel.
    for (u32 word = 0; word < CAPTION_CODES * height; ++word) {
        const u32 code = word / height;
        for (u32 x = 0; x < width; ++x)
            picture.at(code % 32 * (width + 1) + x, top + code / 32 * (height + 1) + word % height) =
                font[word] >> (31 - x) & 1 ? board::Rgb{255, 255, 255} : board::Rgb{};
    }
}

TEST_F(CaptionFont, FillsItsCellsAndStaysInThem) {
    start([] {
        // Wide enough for 32 cells of the largest width with their gaps. The five sizes take 4 *
        // (5 + 13 + 27 + 23 + 33) = 404 lines.
        board::Picture picture(32 * 33, 420, {0, 0, 160});
        u32 top = 0;
        for (const auto& [width, height] : {std::pair{4u, 4u}, {9, 12}, {16, 26}, {29, 22}, {32, 32}}) {
            SCOPED_TRACE(testing::Message() << width << " x " << height);
            const Words font = font_of(width, height);
            paint(picture, std::exchange(top, top + 4 * (height + 1)), font, width, height);
            // Nothing may be written behind the last glyph.
            for (u32 word = CAPTION_CODES * height; word < FONT_WORDS; ++word)
                ASSERT_EQ(font[word], UNTOUCHED);
            std::set<Words> different;
            u32 widest = 0;
            for (u32 code = 0; code < CAPTION_CODES; ++code) {
                u32 columns = 0;
                // All lines laid over each other leave a bit for every column that is used
                // anywhere in the glyph.
                for (const u32 line : glyph(font, height, code)) columns |= line;
                // Both are counts of blank columns. At width 16 the cell ends at bit 16, so a last
                // used bit of 18 leaves 18 - 16 = 2 on the right. A negative value means that
                // pixels lie beyond the cell.
                const s32 left = std::countl_zero(columns), right = std::countr_zero(columns) - (32 - width);
                EXPECT_GE(right, 0) << code;
                // In smaller cells letters may run together or vanish, so only the right edge is
                // checked there.
                if (width < 16) continue;
                EXPECT_EQ(columns == 0, code == 0 || code == ' ') << code;
                if (!columns) continue;
                EXPECT_NEAR(left, right, 2) << code;
                widest = std::max(widest, width - left - right);
                different.insert(glyph(font, height, code));
            }
            if (width >= 16) {
                // Code 0 and the space are blank and were left out; all others must differ from
                // each other.
                EXPECT_EQ(different.size(), CAPTION_CODES - 2);
                EXPECT_GE(widest, width - 2);
            }
        }
        if (const char* file = getenv("CAPTION_FONT_PNG")) write_png(picture, file);
        // Sizes out of range are drawn as the nearest allowed one, from 4 to 32 each way.
        EXPECT_EQ(font_of(0, 1), font_of(4, 4));
        EXPECT_EQ(font_of(33, 1000), font_of(32, 32));

        constexpr u32 GERMAN = 4;
        // The national option changes which character a code is drawn as: here the code of the
        // grave accent gives the degree sign.
        const Words german = font_of(16, 26, GERMAN);
        EXPECT_EQ(glyph(german, 26, '`'), glyph(german, 26, caption_code(u'°')));
        EXPECT_EQ(lines(), "");
    });
}

TEST_F(CaptionFont, RefusesAFontOfFixedSize) {
    // A well-formed bitmap font with a single glyph takes the place of the file, so it is refused
    // for its fixed size and not for being unreadable.
    host("cd " + card.folder + " && mcopy -o -i compactflash - ::cc_font.ttf",
         "STARTFONT 2.1\nFONT dot\nSIZE 8 75 75\nFONTBOUNDINGBOX 1 1 0 0\nCHARS 1\nSTARTCHAR A\nENCODING 65\n"
         "SWIDTH 500 0\nDWIDTH 1 0\nBBX 1 1 0 0\nBITMAP\n80\nENDCHAR\nENDFONT\n");
    start([] {
        // Clears what starting the card has printed, so the message found below comes from
        // drawing.
        clear_console();
        EXPECT_EQ(font_of(16, 26), Words(FONT_WORDS, UNTOUCHED));
        EXPECT_NE(lines().find("Not scalable\n"), std::string::npos);
    });
}

TEST_F(CaptionFont, IsBlankWithoutAGoodFile) {
    // Text instead of a font, then no file, then a card without content. The order matters: the
    // second deletes what the first wrote, and the third empties the image that both need.
    for (const char* command : {"echo text | mcopy -o -i compactflash - ::cc_font.ttf",
                                "mdel -i compactflash ::cc_font.ttf", ": > compactflash"}) {
        host("cd " + card.folder + " && " + command);
        start([] { EXPECT_EQ(font_of(16, 26), Words(FONT_WORDS, UNTOUCHED)); });
    }
}

}  // namespace
}  // namespace mv

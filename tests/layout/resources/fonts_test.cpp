/*
 * Checks how fonts are loaded from the card, verified against their digests, reloaded while the
 * card runs, and replaced by the fallback font when they fail. Most tests write a font and its
 * digest, ask for a reload and then look at glyphs, labels or console lines. A reload is done in
 * the background, so reload() waits for the change to be reported. While a slot is procured, its
 * reload has to wait for release().
 */
#include <random>

#include "board/chips/pci/ata_controller.h"
#include "layout/resources/glyph_cache.h"
#include "libvisout/src/text/text.h"
#include "tests/layout/resources/resource_test.h"
#include "zyk/memory/pmem.h"

namespace mv {
namespace {

using namespace FontManager;

constexpr u16 REGULAR = 2;  // the slot of a new card that has the same face as the fallback font
constexpr Rect LEFT = {0, 0, 200, 40}, RIGHT = {200, 0, 200, 40}, THIRD = {400, 0, 200, 40};

class Fonts : public ResourceTest {
  protected:
    static std::string name(u32 slot, const char* ending = ".knt") {
        // Slots count from 0 and files from 1: slot 0 is font_1.knt.
        return "font_" + std::to_string(slot + 1) + ending;
    }
    static void reload(u32 slot) {
        // reloadFont() returns before the work is done. takeChanged() also clears what it reports,
        // so a test that wants to see the change itself has to call reloadFont() directly.
        EXPECT_EQ(reloadFont(slot), 0);
        while (!takeChanged(slot, FOR_JSON_RPC)) sleep_ms(5);
    }
    static std::string mask(u16 slot) {
        const Glyph* const glyph = getGlyph({slot, 6}, 'g');
        // No glyph gives an empty string, which differs from the mask of any glyph that has
        // pixels.
        return glyph ? std::string(glyph->mask, glyph->mask + glyph->width * glyph->height) : "";
    }
};

TEST_F(Fonts, OfANewCardHaveTheDigestsOfSha256sum) {
    std::vector<std::string> sums;
    // The sums are taken from the card's files by another program, so they do not depend on the
    // code under test.
    for (u32 slot = 0; slot < NUM_SLOTS; ++slot) sums.push_back(sha256sum(get(name(slot))));
    switch_on([&] {
        for (const char* word : {"font", "clock", "Manifest"}) EXPECT_FALSE(printed(word)) << word;
        dump();
        for (u16 slot = 0; slot < NUM_SLOTS; ++slot) {
            Digest digest;
            EXPECT_TRUE(getFontInfo(slot, digest));
            EXPECT_EQ(digest.text(), sums[slot]);
            EXPECT_EQ(findByDigest(digest), slot);
            // The line says md5, but the digits are those of sha256sum.
            EXPECT_TRUE(
                printed("  Font:" + std::to_string(slot + 1) + " exists:1 loaded:1 md5:" + sums[slot]));
        }
        // An unknown digest gives slot 0, so a result of 0 does not tell whether the font was
        // found.
        EXPECT_EQ(findByDigest(Digest("12")), 0);
        EXPECT_FALSE(getFontInfo(NUM_SLOTS, Digest()));
    });
}

TEST_F(Fonts, AreTheFallbackFontWithAnEmptySlot) {
    empty_slot();
    switch_on([] {
        for (u16 slot = 0; slot < NUM_SLOTS; ++slot) {
            EXPECT_FALSE(getFontInfo(slot, Digest()));
            EXPECT_TRUE(printed("Error: failed to load font cf:" + name(slot) + "\r"));
            EXPECT_TRUE(GlyphCache::selfTest({slot, 2}, "fallback"));
        }
        add_label(1, LEFT, "Camera 1");
        // The empty label is there for comparison: the two areas differ if the text was drawn.
        add_label(2, RIGHT, "");
        pass();
        EXPECT_NE(pixels_in(LEFT), pixels_in(RIGHT));
    });
}

TEST_F(Fonts, HaveAllTheirGlyphsAfterTheCardHasLeftItsSlot) {
    switch_on([] {
        // From here on glyphs can no longer come from the card, so they have to be in memory
        // already.
        board::compact_flash_socket().pull();
        sleep_s(2);
        for (const u32 code : {'Q', 'z', '&'}) EXPECT_TRUE(FontManager::getGlyph({1, 7}, code));
    });
}

TEST_F(Fonts, ThatAreDamagedGiveWayToTheFallbackFont) {
    // The bold font is sound in itself, so where it is written unchanged, a failure comes from the
    // digest alone.
    const std::string bold = get(name(3)), sum = sha256sum(bold), cut = bold.substr(0, 3000), text(5000, 'x');
    const std::string dots =
        "STARTFONT 2.1\nFONT a\nSIZE 8 75 75\nFONTBOUNDINGBOX 1 1 0 0\nCHARS 1\nSTARTCHAR a\n"
        "ENCODING 97\nSWIDTH 1 0\nDWIDTH 1 0\nBBX 1 1 0 0\nBITMAP\n80\nENDCHAR\nENDFONT\n";
    const struct {
        std::optional<std::string> font, digest;
        // The message after a reload is the same as at the start unless a case gives another.
        const char *at_start, *at_reload = at_start;  // % is the font's path
    } cases[] = {
        {{}, sum, "Error: failed to load font %", "Error: font file % not found!"},
        {bold, {}, "Error: failed to load font %", "Error: font file % not found!"},
        {bold + " ", sum, "Error: checksum mismatch for %!\r", "Error: checksum mismatch for %!!!!!!!!\r"},
        {bold, host("tr a-f A-F", sum), "Error: checksum mismatch for %!"},
        {bold, sum.substr(0, 40), "Error: checksum mismatch for %!"},
        {"", sha256sum(""), "Error: failed to load font %"},
        {text, sha256sum(text), "%: not a supported font file format"},
        {cut, sha256sum(cut), "Error: failed to load font %"},
        {dots, sha256sum(dots), "%: not a scalable face"},
    };
    const auto for_each = [&](auto action) {
        // The nine cases take slots 3 to 11, one each, so all of them can lie on one card.
        for (u32 i = 0; i < std::size(cases); ++i) action(u16(3 + i), cases[i]);
    };
    // The message is taken by value because the path is put into it in place of the percent sign.
    const auto expect_fallback = [&](u16 slot, std::string message) {
        EXPECT_TRUE(printed(message.replace(message.find('%'), 1, "cf:" + name(slot)))) << message;
        EXPECT_FALSE(isLoaded(slot)) << slot;
        EXPECT_TRUE(mask(slot) == mask(REGULAR)) << slot;
    };

    run([&] {
        for_each([&](u16 slot, const auto& c) {
            // The fonts have to differ from the fallback before the damage, or the same comparison
            // afterwards would prove nothing.
            EXPECT_TRUE(mask(slot) != mask(REGULAR));
            c.font ? write(name(slot), *c.font) : erase(name(slot));
            c.digest ? write(name(slot, ".sha256"), *c.digest) : erase(name(slot, ".sha256"));
            reload(slot);
            expect_fallback(slot, c.at_reload);
        });
    });
    // The damaged files are still on the card, so this start meets the same cases while loading.
    switch_on([&] { for_each([&](u16 slot, const auto& c) { expect_fallback(slot, c.at_start); }); });
}

TEST_F(Fonts, WithRandomBytesChangedDoNoHarm) {
    const std::string sound = get(name(0));
    run([&] {
        std::minstd_rand random;
        u32 opened = 0;
        reload(0);
        // Measured after one reload, so that it compares like with like at the end, when the sound
        // font is loaded again.
        const u32 memory = pmem_available();
        for (u32 round = 0; round < 20; ++round) {
            std::string font = sound;
            // Even rounds change 600 bytes among the first 30,000, odd ones 12 among the first
            // 600.
            const u32 reach = round % 2 ? 600 : 30'000;  // the list of tables and the metrics; the outlines
            for (u32 n = 0; n < reach / 50; ++n) font[random() % reach] = char(random());
            write(name(0), font);
            // The digest is made to fit the damaged font; otherwise the checksum would turn it
            // away before its contents are read.
            write(name(0, ".sha256"), sha256sum(font));
            reload(0);
            opened += isLoaded(0);
            for (u16 size = 0; size < NUM_FONT_SIZES; size += 5) {
                for (u32 code = 'A'; code < 'K'; ++code) {
                    const Glyph* const glyph = getGlyph({0, size}, code);
                    EXPECT_TRUE(!glyph || max(glyph->width, glyph->height) <= FONT_SIZES[size]);
                }
            }
        }
        // If no damaged font had opened, the glyph checks above would have had nothing but the
        // fallback to look at.
        EXPECT_GT(opened, 0u);
        write(name(0), sound);
        write(name(0, ".sha256"), sha256sum(sound));
        reload(0);
        EXPECT_GE(pmem_available(), memory);
    });
}

TEST_F(Fonts, AreReloadedOnceTheirWriterHasLetGo) {
    const std::string light = get(name(5)), sum = sha256sum(light);
    run([&] {
        add_label(1, LEFT, "Camera 1");
        // Names its font by digest and so shows what the first label has to look like after the
        // reload.
        add_label(2, RIGHT, "Camera 1", Digest(sum));
        pass();
        const std::vector<u32> in_light = pixels_in(RIGHT);
        EXPECT_NE(pixels_in(LEFT), in_light);

        EXPECT_TRUE(FontManager::procure(0));
        EXPECT_FALSE(FontManager::procure(0) || FontManager::procure(NUM_SLOTS));
        EXPECT_EQ(reloadFont(NUM_SLOTS), -1);
        EXPECT_EQ(reloadFont(0), 0);
        sleep_ms(1500);
        // Neither the font nor its glyphs are given out while the slot is procured, and no change
        // is reported yet.
        EXPECT_FALSE(getFont({0, 0}) || getGlyph({0, 4}, 'C') || isLoaded(0) || takeChanged(0, FOR_JSON_RPC));
        write(name(0), light);
        // What follows the digest in its file is to be ignored.
        write(name(0, ".sha256"), sum + "  more\n");
        release(0);
        sleep_ms(1000);
        EXPECT_EQ(lines(),
                  "Start reloading font cf:font_1.knt\nFM: font locked waiting...\n"
                  "FM: font locked waiting...\nReloaded font cf:font_1.knt\n");
        EXPECT_EQ(findByDigest(Digest(sum)), 0) << "the lower of two";

        pass();
        EXPECT_EQ(pixels_in(LEFT), in_light);
        // Each reader has its own note of the change: the pass has used up that of the displays,
        // while that for JSON-RPC is still there and can be taken once.
        EXPECT_FALSE(takeChanged(0, FOR_DISPLAYS) || takeChanged(0, 2) || takeChanged(1, FOR_JSON_RPC));
        EXPECT_TRUE(takeChanged(0, FOR_JSON_RPC));
        EXPECT_FALSE(takeChanged(0, FOR_JSON_RPC));
        EXPECT_TRUE(FontManager::procure(0));
    });
}

// Its glyphs lie all over the file, and are first asked for at playback: the renderer often waits for the
// card in the middle of one, and without a display's lock.
struct WideText : TestBox {
    using TestBox::TestBox;
    // Asks for a new drawing at every update, so text is being drawn all through the reloads.
    void update(u32, float) override { invalidate(); }
    void draw(const Rect& clip) override {
        TestBox::draw(clip);
        u32 codes[40];
        // Odd places take Latin codes from 'A' up, even ones codes from 0x410 on, so neighbouring
        // characters come from distant parts of the font.
        for (u32 i = 0; i < 40; ++i) codes[i] = i % 2 ? 'A' + i : 0x410 + i;
        Text::queueDraw({0, 1}, {rect.x, rect.y}, Colour::BLACK, false, 40, codes);
    }
};

TEST_F(Fonts, AreReloadedOverAndOverWhileTextIsDrawn) {
    run([] {
        // Static, so that it outlasts the body while it still hangs in the display's tree.
        static WideText text(THIRD);
        DisplayGuard(0).root->addAbsChild(&text);
        add_label(1, LEFT, "Camera 1");
        setRenderPaused(false);
        sleep_ms(200);
        const std::vector<u32> before = pixels_in({0, 0, 600, 40});
        const u32 memory = pmem_available();

        std::minstd_rand random;
        for (u32 round = 0; round < 60; ++round) {
            reloadFont(0);
            // Three rounds of four wait until the font is back. The fourth waits 7 ms at most, so
            // the next request can arrive while the reload is still going on.
            if (round % 4 == 3)
                sleep_ms(random() % 8);  // the next request meets the thread at work
            else
                while (!getFont({0, 0})) sleep_ms(1);
            sleep_ms(random() % 25);
        }
        sleep_ms(500);
        EXPECT_TRUE(isLoaded(0));
        EXPECT_EQ(pixels_in({0, 0, 600, 40}), before);
        // Exactly as much as before: 60 reloads must neither lose memory nor leave a second copy
        // of the font.
        EXPECT_EQ(pmem_available(), memory);
    });
}

}  // namespace
}  // namespace mv

/*
 * Stores small bitmaps in the card's compact flash image and checks how the root of a display
 * loads, places and replaces them as its background. Tests that need files call put before run
 * starts the card with a body. There set overrides mode, colour and image, when_loaded waits for
 * the reading to end and captures the output, and the capture is compared with colours worked out
 * from ramps. A picture is found by its digest, which put writes beside the bitmap and Digest
 * rebuilds from the slot.
 */
#include <algorithm>

#include "board/chips/pci/ata_controller.h"
#include "json/json_writer.h"
#include "layout/layout_theme.h"
#include "lib/util/bytes.h"
#include "libvisout/wall/display_wall_sys.h"
#include "tests/libvisout/scene/bitmap_files.h"
#include "tests/support/started_card.h"
#include "zyk/clock.h"
#include "zyk/timebase.h"

namespace mv {
namespace {

constexpr Rect SCREEN = {0, 0, 1280, 720};
// The ramps end at 5 * 50 = 250 and 6 * 39 = 234, so neither wraps in a byte and a colour tells
// its column and row.
constexpr s32 WIDTH = 51, HEIGHT = 40;

board::Rgb ramps(s32 x, s32 y) { return {u8(5 * x), u8(6 * y), 77}; }

// The picture in slot n has the digest "nnnn...".
struct Digest {
    // Slot 2 gives 32 bytes of 0x22, the same as the 64 digits "2" that put writes. The two agree
    // for slots 0 to 9 only, as put uses a single character.
    explicit Digest(u32 slot) { std::fill_n(bytes, 32, slot * 0x11); }
    operator const u8*() const { return bytes; }
    u8 bytes[32];
};

class Backgrounds : public StartedCard {
  protected:
    // The lone dash makes mcopy read the file from its standard input. The digest is made up from
    // the slot and not computed from the bitmap.
    void put(u32 slot, const std::string& file) {
        const std::string name = " - ::background_" + std::to_string(slot);
        host("mcopy -i " + card.folder + "/compactflash" + name + ".bmp", file);
        host("mcopy -i " + card.folder + "/compactflash" + name + ".sha256",
             std::string(64, char('0' + slot)));
    }
    void run(Body body) { EXPECT_EQ(start(body), board::End::FINISHED); }

    // Static, like the helpers below, so that bodies and table entries without a capture can call
    // it.
    static void set(u32 display, u32 mode, u32 slot, Colour colour = Colour::ORANGE) {
        const DisplayGuard guard(display);
        guard.root->setModeOverride(true, mode);
        guard.root->setColourOverride(true, colour);
        guard.root->setImageOverride(true, Digest(slot));
    }
    static const Background& root(u32 display) { return *LayoutMgr::getDisplayRoot(display); }
    // Waits only while the state is LOADING, so it returns after a failure too. The second wait is
    // for the picture to reach the output.
    static board::Picture when_loaded(u32 display) {
        while (root(display).loadState() == Background::LOADING) sleep_ms(20);
        wait_until_shown();
        return board::output_picture(display);
    }
    static void make_card_slow() {  // each transfer takes half a second
        board::compact_flash_socket().on_sector = [](u32) { return board::AtaSocket::LOST_INTERRUPT; };
    }
    static std::string json(u32 display) {
        char text[200] = {};
        JsonBufferWriter writer(sizeof text, text);
        root(display).toJson(writer);
        return text;
    }

    const std::string sound = bitmap_file(WIDTH, HEIGHT, ramps);
};

TEST_F(Backgrounds, AppearCentredTiledAndStretched) {
    put(1, sound);
    run([] {
        set(0, BACKGROUND_CENTERED, 1);
        set(1, BACKGROUND_TILED, 1);
        set(2, BACKGROUND_STRETCHED, 1);

        // Half of 1280 - 51, rounded down, is 614, and half of 720 - 40 is 340.
        const auto centred = [](s32 x, s32 y) {
            return rect_contains({x, y, 1, 1}, {614, 340, WIDTH, HEIGHT}) ? ramps(x - 614, y - 340)
                                                                          : rgb(Colour::ORANGE);
        };
        const auto tiled = [](s32 x, s32 y) { return ramps(x % WIDTH, y % HEIGHT); };
        EXPECT_EQ(difference(when_loaded(0), {500, 0, 300, 720}, centred), "");
        EXPECT_EQ(difference(when_loaded(1), {0, 600, 1280, 120}, tiled), "");
        const board::Picture stretched = when_loaded(2);
        // The 50 steps of 5 are spread over 1280 columns, so red at x 640 should be near 125, and
        // green at y 360 near 117.
        for (const Point p : {Point{0, 0}, {13, 9}, {640, 360}, {1279, 719}}) {
            EXPECT_NEAR(stretched.at(p.x, p.y).r, 5.0 * (WIDTH - 1) * p.x / 1280, 1.5);
            EXPECT_NEAR(stretched.at(p.x, p.y).g, 6.0 * (HEIGHT - 1) * p.y / 720, 1.5);
        }
        // On a wall of the picture's own size stretching changes nothing, so every pixel can be
        // compared exactly.
        DisplayWallSys::instance().setCanvas(3, 0, 0, WIDTH, HEIGHT);
        set(3, BACKGROUND_STRETCHED, 1);
        EXPECT_EQ(difference(when_loaded(3), {0, 0, WIDTH, HEIGHT}, ramps), "") << "it has that size";

        set(1, BACKGROUND_TILED, 0);
        EXPECT_EQ(difference(when_loaded(1), SCREEN, Colour::ORANGE), "")
            << "no picture, and not the last one";
    });
}

TEST_F(Backgrounds, KeepNobodyWaitingForTheirCard) {
    put(1, sound);
    run([] {
        make_card_slow();
        const u64 start = tb_now();
        set(0, BACKGROUND_TILED, 1);
        set(1, BACKGROUND_COLOUR, 0, Colour::RED);
        wait_until_shown();
        // One transfer alone takes 500 ms, so this holds only if neither the overrides nor the
        // drawing wait for the card.
        EXPECT_LT(tb_elapsed_ms(start), 100);
        EXPECT_EQ(root(0).loadState(), Background::LOADING);
        EXPECT_EQ(difference(board::output_picture(0), SCREEN, Colour::ORANGE), "");
        EXPECT_EQ(difference(board::output_picture(1), SCREEN, Colour::RED), "");
        EXPECT_EQ(when_loaded(0).at(7, 9), ramps(7, 9));
        EXPECT_EQ(root(0).progress(), 1);
    });
}

TEST_F(Backgrounds, LeaveMemoryAloneThatWasTakenFromThemWhileTheyWereRead) {
    put(1, sound);
    run([] {
        static Colour pixels[WIDTH * HEIGHT];
        static BitmapImage picture(pixels, std::size(pixels));
        u32 state;
        float progress;
        make_card_slow();
        Background::startLoad(0, Digest(1), &picture, &state, &progress);
        sleep_ms(100);
        Background::cancelLoad(0);
        EXPECT_EQ(state, Background::FAILED);
        // Long enough for ten slow transfers, so a reader that went on after the cancel would be
        // caught writing into pixels.
        sleep_s(5);
        EXPECT_EQ(std::ranges::count(pixels, Colour()), WIDTH * HEIGHT);
    });
}

TEST_F(Backgrounds, FromDamagedFilesLeaveTheColour) {
    const auto sized = [&](u32 width, u32 height) {
        std::string file = sound;
        store_le32(reinterpret_cast<u8*>(&file[18]), width);
        store_le32(reinterpret_cast<u8*>(&file[22]), height);
        return file;
    };
    // The sound file has 54 bytes of headers and 40 rows of 156 bytes, 6294 in all: 3000 bytes
    // lose pixels, 30 cut the headers. 3841 x 2160 is 8296560 pixels, 2160 over the limit, while
    // 0x10000 squared is 2^32 and would be 0 in 32 bits. A negative height, which in this format
    // means rows stored from the top, is refused too.
    const std::pair<std::string, const char*> cases[] = {
        {sound.substr(0, 3000), "BGM: background image failed to load.\n"},
        {sound.substr(0, 30), "BGM: background image not loaded.\n"},
        {sized(3841, 2160), "w:3841 h:2160 max:8294400\nBGM: background image not loaded.\n"},
        {sized(0x10000, 0x10000), "BGM: background image not loaded.\n"},
        {sized(WIDTH, 0), "BGM: background image not loaded.\n"},
        {sized(WIDTH, -HEIGHT), "BGM: background image not loaded.\n"},
        {"", "BGM: background not found.\n"},
    };
    // The seventh entry gets no file, which makes it the case of a background that is not found.
    for (u32 slot = 1; slot <= 6; ++slot) put(slot, cases[slot - 1].first);
    put(8, sound);
    run([&] {
        for (u32 slot = 1; slot <= 7; ++slot) {
            clear_console();
            set(0, BACKGROUND_TILED, slot);
            EXPECT_EQ(difference(when_loaded(0), {0, 0, 99, 99}, Colour::ORANGE), "") << slot;
            EXPECT_EQ(root(0).loadState(), Background::FAILED);
            EXPECT_TRUE(lines().ends_with(cases[slot - 1].second)) << lines();
        }
        // No load is waited for here. The last round has i = 199, which is odd, so the sound file
        // of slot 8 must win.
        for (u32 i = 0; i < 200; ++i) set(0, BACKGROUND_TILED, i % 2 ? 8 : 3);  // no file stays open
        EXPECT_EQ(when_loaded(0).at(7, 9), ramps(7, 9));
    });
}

TEST_F(Backgrounds, AreReadAgainOnlyWhenTheyMustBe) {
    put(1, sound);
    put(2, sound.substr(0, 3000));
    // The entries are one sequence and depend on their order. A new mode or colour keeps the
    // loaded picture, but after a spell of plain colour it is read again, and so is one whose last
    // reading failed.
    const struct {
        void (*change)();
        bool read;
    } cases[] = {
        {[] { set(0, BACKGROUND_TILED, 1); }, true},
        {[] { set(0, BACKGROUND_CENTERED, 1, Colour::RED); }, false},
        {[] {
             LayoutMgr::broadcastEvent({LayoutEvent::BACKGROUND, 1, {2}, {3}});
         },
         false},
        {[] { set(0, BACKGROUND_COLOUR, 1); }, false},
        {[] { set(0, BACKGROUND_TILED, 1); }, true},
        {[] {
             // This event carries the digest in use in its after field, so the picture is read
             // again though no override has changed.
             LayoutEvent event = {LayoutEvent::BACKGROUND, 0, {}, {}};
             std::copy_n(Digest(1).bytes, 32, event.after);
             LayoutMgr::broadcastEvent(event);
         },
         true},
        {[] { set(0, BACKGROUND_TILED, 2); }, true},
        {[] { set(0, BACKGROUND_TILED, 2, Colour::RED); }, true},  // it could not be read
    };
    run([&] {
        for (const auto& c : cases) {
            c.change();
            // Checked straight after the change, so a needed read has to show as LOADING by the
            // time the change returns.
            EXPECT_EQ(root(0).loadState() == Background::LOADING, c.read) << &c - cases;
            while (root(0).loadState() == Background::LOADING) sleep_ms(20);
        }
    });
}

TEST_F(Backgrounds, FollowTheThemeWhereTheLayoutGivesNothing) {
    run([] {
        EXPECT_EQ(json(0), "");
        DisplayGuard(1).root->setColourOverride(true, Colour(0xAB, 0, 0, 40));
        LayoutTheme theme = *getLayoutTheme(0);
        theme.background.colour = Colour::HALF_GREEN;
        LayoutTheme::set(0, theme);
        LayoutTheme::set(1, theme);
        EXPECT_EQ(when_loaded(0).at(5, 5), rgb(Colour::GREEN)) << "and nothing of the blue before";
        EXPECT_EQ(when_loaded(1).at(5, 5), (board::Rgb{0xAB, 0, 0}));
        // The alpha of 40 is not kept: the colour is shown opaque and reported with 80
        // hexadecimal.
        EXPECT_EQ(json(1), R"("background":{"bg_colour":"ab000080"})");

        set(1, Background::parseMode("stretched"), 2);
        // With the flag false the red passed along is ignored and the theme's colour returns,
        // while mode and image stay overridden.
        DisplayGuard(1).root->setColourOverride(false, Colour::RED);
        EXPECT_EQ(root(1).style().colour, Colour::HALF_GREEN);
        EXPECT_EQ(json(1), R"("background":{"bg_mode":"stretched","image":")" + std::string(64, '2') + "\"}");
        EXPECT_EQ(Background::parseMode("Tiled"), BACKGROUND_COLOUR);
    });
}

TEST_F(Backgrounds, SpanTheWallOfWhichACanvasIsAPart) {
    put(1, sound);
    run([] {
        // The wall is 2000 wide and this canvas begins at 1280, so only its first 720 columns lie
        // on the wall. Tiles are counted from the wall's corner: 1280 % 51 is 5, so the canvas
        // starts with column 5 of the picture.
        DisplayWallSys::instance().setCanvas(0, 1280, 0, 2000, 720);
        set(0, BACKGROUND_TILED, 1);
        const board::Picture picture = when_loaded(0);
        EXPECT_EQ(picture.at(0, 3), ramps(1280 % WIDTH, 3));
        EXPECT_EQ(picture.at(720, 3), rgb(Colour::ORANGE)) << "beyond the wall";
    });
}

TEST_F(Backgrounds, OfDisplaysWithoutACanvasCannotSpoilThatOfAGrid) {
    put(1, sound);
    run([] {
        set(1, BACKGROUND_TILED, 1);
        DisplayWallSys::instance().setWallMode(WALL_2X2);
        wait_until_shown();
        EXPECT_NE(root(1).loadState(), Background::LOADING);
        set(1, BACKGROUND_TILED, 1);
        when_loaded(1);
        EXPECT_EQ(root(1).loadState(), Background::FAILED);
        set(0, BACKGROUND_TILED, 1);
        when_loaded(0);
        // Output 3 begins at 1280, 720 on the wall, so its pixel 0, 1 shows column 5 and row 1 of
        // the picture set on display 0.
        EXPECT_EQ(board::output_picture(3).at(0, 1), ramps(1280 % WIDTH, 721 % HEIGHT));
    });
}

}  // namespace
}  // namespace mv

// Translucent colours must look as if they had been laid over what is below, one after the other and each
// pixel once, whether that is video or a background.
#include "layout/objects/analog_clock.h"
#include "layout/objects/image_obj.h"
#include "layout/objects/label_obj.h"
#include "layout/objects/meters/level_bar.h"
#include "layout/objects/meters/sur_sound_obj.h"
#include "layout/objects/rect_obj.h"
#include "layout/objects/table_obj.h"
#include "layout/objects/video/video_display.h"
#include "tests/layout/resources/resource_test.h"

namespace mv {
namespace {

constexpr Rect PLACE = {20, 10, 120, 80}, VIDEO = {0, 0, 80, 200};  // the object lies half over video
constexpr Colour VIDEO_COLOUR = {200, 40, 90, A_MAX};

using Light = std::array<double, 3>;
// Doubles, so that sums and shares are compared without being rounded or cut at 255.
Light light(Colour c) { return {double(c.getRed()), double(c.getGreen()), double(c.getBlue())}; }

// As the outputs add the graphics to the video.
Light seen(s32 x, s32 y) {
    // The drawn colour is added as it is, so it must already be multiplied by its alpha. An opaque
    // pixel takes nothing from the video, which is why the same sum serves beyond the video's
    // edge.
    const Colour c = LayoutTest::drawn(x, y);
    Light sum = light(c);
    for (u32 i = 0; i < 3; ++i) sum[i] += light(VIDEO_COLOUR)[i] * (A_MAX - c.getAlpha()) / A_MAX;
    return sum;
}

// One kind of object: how to make it, which style of the theme it is drawn with, and the colours
// of that style that take part. The functions are plain pointers, so the lambdas cannot capture
// anything.
struct Case {
    const char* name;
    void (*create)();
    Style& (*look)(LayoutTheme&);
    std::vector<Colour Style::*> layers;  // in the order in which they are painted
};

struct Frame {
    s32 radius, width;
};

// The order of the layers matters, as the expected picture is painted in just this order. An
// object that draws a further colour needs it listed here, or made transparent in show().
const std::vector<Case> CASES = {
    {"box",
     [] { LayoutTest::add<RectObj>(2, PLACE); },
     [](LayoutTheme& t) -> Style& { return t.rect[0]; },
     {&Style::bgColour, &Style::bdrColour}},
    {"label",
     [] {
         auto* const label = LayoutTest::add<LabelObj>(2, PLACE);
         label->setClass(CLASS_LABEL);
         label->setText("Wj8");
         label->setFontSize(6);
     },
     [](LayoutTheme& t) -> Style& { return t.label[CLASS_LABEL][0]; },
     {&Style::bgColour, &Style::textColour, &Style::bdrColour}},
    {"window without a source",
     [] { LayoutTest::add<VideoDisplay>(2, PLACE); },
     [](LayoutTheme& t) -> Style& { return t.video[0]; },
     {&Style::bgColour, &Style::bdrColour}},
    {"window",
     [] {
         auto* const video = LayoutTest::add<VideoDisplay>(2, PLACE);
         video->setSource(0, false);
         video->setGraticules({true, true, true, true, true});
     },
     [](LayoutTheme& t) -> Style& { return t.video[0]; },
     {&Style::bdrColour, &Style::curtainColour, &Style::lineColour, &Style::safe90Colour,
      &Style::safe80Colour, &Style::crosshairColour}},
    {"blocked window",
     [] {
         auto* const video = LayoutTest::add<VideoDisplay>(2, PLACE);
         video->setSource(0, false);
         video->setBlockContent(true);
     },
     [](LayoutTheme& t) -> Style& { return t.video[0]; },
     {&Style::blockColour, &Style::bdrColour}},
    {"window without video",
     [] { LayoutTest::add<VideoDisplay>(2, PLACE)->setSource(15, false); },
     [](LayoutTheme& t) -> Style& { return t.video[0]; },
     {&Style::vidlossColour, &Style::bdrColour}},
    {"table",
     [] {
         auto* const table = LayoutTest::add<TableObj>(2, PLACE);
         table->setDimensions(3, 3);
         table->setCellText(1, 1, "Wj");
     },
     [](LayoutTheme& t) -> Style& { return t.table; },
     {&Style::hdrColour, &Style::bgColour, &Style::textColour, &Style::bdrColour}},
    {"level bar",
     [] {
         auto* const bar = LayoutTest::add<LevelBar>(2, PLACE);
         for (const u32 channel : {0, 1}) {
             bar->setChannelName(channel, "j");
             bar->setThresholds(channel, 0.5, 0.8);
             // Channel 0 gets 0.3, below both thresholds, and channel 1 gets 0.6, between 0.5 and
             // 0.8.
             bar->setLevel(channel, 0.3f + 0.3f * channel, 0);
             bar->setChannelState(channel, 0);
         }
     },
     [](LayoutTheme& t) -> Style& { return t.levelBar; },
     {&Style::okFg, &Style::warnFg, &Style::errFg, &Style::okBg, &Style::warnBg, &Style::errBg,
      &Style::minorColour, &Style::bgColour, &Style::textColour}},
    {"surround display",
     [] { LayoutTest::add<SurSoundObj>(2, PLACE); },
     [](LayoutTheme& t) -> Style& { return t.surSound; },
     {&Style::bgColour, &Style::bdrColour, &Style::okBg, &Style::warnBg, &Style::errBg, &Style::textColour}},
};

// Compares what the renderer draws with a simple model. cover() measures the shape of each layer,
// paint() lays the layers one by one over a picture without them, and expect_painted() compares
// the result with the real drawing.
class Translucency : public ResourceTest {
  protected:
    // The window has a border width of its own because the window cases change the theme's video
    // style, which must not put a frame around this one. Its order of -1 keeps it below the object
    // under test.
    static void add_video() {
        VideoDisplay* const video = add<VideoDisplay>(1, VIDEO);
        video->setStyleEnabled(LEVEL_NORMAL, true);
        video->setStyleBdrWidth(LEVEL_NORMAL, 0);
        video->setSource(0, false);
        video->setZOrder(-1);
    }

    // Each layer in its colour.
    static void show(const Case& c, Frame frame, const BackgroundStyle& background,
                     const std::vector<Colour>& colours) {
        // The theme is carried over from call to call: a field that is not set here keeps what an
        // earlier call gave it.
        LayoutTheme theme = *getLayoutTheme(0);
        theme.background = background;
        Style& look = c.look(theme);
        look.radius = frame.radius;
        look.bdrWidth = frame.width;
        look.lineWidth = 3;
        look.vidlossMode = VIDLOSS_COLOUR;
        look.lvlbarMode = LVLBAR_CONTIGUOUS;
        look.bdrShape = look.winShape = 0;
        // These are cleared before the layers are set, so a case that lists okFg still gets its
        // colour, while in the surround display, which doesn't list it, it stays unseen.
        look.okFg = look.warnFg = look.errFg = look.subWufColour = look.scaleColour = Colour::TRANSPARENT;
        for (u32 i = 0; i < c.layers.size(); ++i) look.*c.layers[i] = colours[i];
        LayoutTheme::set(0, theme);
        // A background picture may take several passes to load. The state is asked after a pass,
        // and one more pass then draws what has been loaded.
        do pass();
        while (LayoutMgr::getDisplayRoot(0)->loadState() == Background::LOADING);
        pass();
    }

    // Row by row: entry 125 is column 5 of row 1, thus the pixel at 25, 11.
    static std::vector<Light> picture() {
        std::vector<Light> pixels;
        for (s32 i = 0; i < PLACE.w * PLACE.h; ++i)
            pixels.push_back(seen(PLACE.x + i % PLACE.w, PLACE.y + i / PLACE.w));
        return pixels;
    }

    // How much of each pixel a layer covers: it is seen alone, in white on black.
    static std::vector<double> cover(const Case& c, Frame frame, u32 layer) {
        // With the other layers transparent, what is not black comes from this layer alone. The
        // top byte of a pixel is 255 where white covers it fully, and a value of 51 on a smoothed
        // edge means a share of 0.2.
        std::vector<Colour> colours(c.layers.size(), Colour::TRANSPARENT);
        colours[layer] = Colour::WHITE;
        show(c, frame, {BACKGROUND_COLOUR, Colour::BLACK, {}}, colours);
        std::vector<double> shares;
        for (const u32 pixel : pixels_in(PLACE)) shares.push_back((pixel >> 24) / 255.0);
        return shares;
    }

    // Moves each channel towards the colour by cover times alpha. A channel of 100 under a colour
    // of 200, half covered and at half of the full alpha, becomes 100 + 100 * 0.5 * 0.5 = 125.
    static void paint(std::vector<Light>& pixels, const std::vector<double>& cover, Colour colour) {
        for (u32 p = 0; p < pixels.size(); ++p)
            for (u32 k = 0; k < 3; ++k)
                pixels[p][k] += (light(colour)[k] - pixels[p][k]) * cover[p] * colour.getAlpha() / A_MAX;
    }

    static void expect_painted(const Case& c, Frame frame, const std::vector<BackgroundStyle>& backgrounds) {
        // The shape of a layer does not depend on the background, so it is measured once for each
        // frame and used for all of them.
        std::vector<std::vector<double>> covers;
        std::vector<Colour> colours;
        for (u32 i = 0; i < c.layers.size(); ++i) {
            covers.push_back(cover(c, frame, i));
            // Different for each layer, so that a wrong order shows. Layer 0 is 250, 0, 50 with
            // alpha 50, layer 3 is 160, 14, 110 with alpha 83. With the nine layers of the level
            // bar red still ends at 10, above zero.
            colours.emplace_back(250 - 30 * i, 90 * i % 256, 50 + 20 * i, 50 + 11 * i % 60);
        }
        for (const BackgroundStyle& background : backgrounds) {
            // The expectation starts from the object with transparent colours, so the background
            // and the video need no model of their own.
            show(c, frame, background, std::vector(colours.size(), Colour::TRANSPARENT));
            std::vector<Light> expected = picture();
            for (u32 i = 0; i < colours.size(); ++i) paint(expected, covers[i], colours[i]);
            show(c, frame, background, colours);
            const std::vector<Light> is = picture();
            for (u32 i = 0; i < 3 * is.size(); ++i) {
                const s32 p = s32(i / 3);
                // Each layer may add a rounding error, so the tolerance grows with their number: 4
                // for two layers, 11 for nine.
                ASSERT_NEAR(is[p][i % 3], expected[p][i % 3], 2.0 + colours.size())
                    << "over background " << &background - backgrounds.data() << " at " << p % PLACE.w << ", "
                    << p / PLACE.w;
            }
        }
    }
};

TEST_F(Translucency, OfEveryColourIsThatOfASlowPainter) {
    // The first 54 bytes are the two headers of a BMP file. The field at offset 28 is the bits per
    // pixel; with 32 each pixel has a fourth byte, which is 0 here, and rows need no padding.
    std::string clear = bitmap(2, 2).substr(0, 54);
    store_le16(&clear[28], 32);
    for (const u8 grey : {40, 90, 160, 250}) clear += {char(grey), char(grey), char(255 - grey), 0};
    put_picture("background_2", clear, '2');
    run([&] {
        constexpr Colour CLEAR_GREY = {0xC0, 0xC0, 0xC0, 0};
        std::vector<BackgroundStyle> backgrounds = {{BACKGROUND_COLOUR, Colour::ORANGE, {}}};
        for (const u32 mode :
             {BACKGROUND_COLOUR, BACKGROUND_CENTERED, BACKGROUND_TILED, BACKGROUND_STRETCHED}) {
            // The colour has alpha 0, so these backgrounds differ from the opaque orange one that
            // comes first, whose index in a failure message is 0.
            backgrounds.push_back({mode, CLEAR_GREY, {}});
            std::copy_n(digest('2').bytes, 32, backgrounds.back().image);
        }
        for (const Case& c : CASES) {
            LayoutMgr::clearDisplay(0);
            add_video();
            c.create();
            // Square corners, then round ones, then a border of 9 that is wider than its radius of
            // 4.
            for (const Frame frame : {Frame{0, 5}, {24, 5}, {4, 9}}) {
                SCOPED_TRACE(std::string(c.name) + " with radius " + std::to_string(frame.radius));
                expect_painted(c, frame, backgrounds);
            }
        }
    });
}

// Of what has edges and lines that cross.
TEST_F(Translucency, OfEveryShapeIsThatOverBlackAndOverWhite) {
    put_picture("image_2", translucent_green(), '2');
    put_picture("video_loss_2", translucent_green(), '2');
    void (*const create[])() = {
        [] { add<ImageObj>(2, PLACE)->setImage(digest('2')); },
        [] { add<AnalogClock>(2, PLACE)->setTime(10, 9, 36); },
        [] { add<SurSoundObj>(2, PLACE); },
        [] {
            // The window's own style asks for the picture, since input 15 has no video and the
            // loss picture is what gets drawn.
            Styles styles;
            styles[LEVEL_NORMAL].enabled = true;
            styles[LEVEL_NORMAL].set(KEY_VIDLOSS_MODE, VIDLOSS_IMAGE);
            styles[LEVEL_NORMAL].setDigest(KEY_VIDLOSS_IMAGE, digest('2'));
            VideoDisplay* const video = add<VideoDisplay>(2, PLACE);
            video->setStyles(styles);
            video->setSource(15, false);
        },
    };
    run([&] {
        // Draws the current objects over a plain background. The surround display gets a third of
        // the full alpha in its areas, as it would otherwise hide what is below; the other objects
        // are not touched by this.
        const auto over = [](Colour colour) {
            LayoutTheme theme = *getLayoutTheme(0);
            theme.background.colour = colour;
            for (const auto part : {&Style::bgColour, &Style::okFg, &Style::warnFg, &Style::okBg,
                                    &Style::errBg, &Style::scaleColour, &Style::subWufColour})
                (theme.surSound.*part).setAlpha(A_MAX / 3);
            LayoutTheme::set(0, theme);
            pass();
            return picture();
        };
        for (const auto& make : create) {
            LayoutMgr::clearDisplay(0);
            make();
            // Both are taken before the video is added, so that the plain background lies under
            // the whole object.
            const std::vector<Light> dark = over(Colour::BLACK), bright = over(Colour::WHITE);
            // If black and white gave the same picture, nothing would shine through and the
            // comparison below would prove nothing.
            ASSERT_TRUE(dark != bright) << "object " << &make - create;
            add_video();
            const std::vector<Light> is = over(Colour::ORANGE);
            for (u32 i = 0; i < 3 * is.size(); ++i) {
                const u32 p = i / 3, k = i % 3;
                const s32 x = PLACE.x + s32(p) % PLACE.w;
                const Colour below = x < VIDEO.w ? VIDEO_COLOUR : Colour::ORANGE;
                // The difference between bright and dark is the share that shines through. With 40
                // over black and 168 over white, a channel of 200 below must give 40 + 128 * 200 /
                // 255, about 140.4.
                ASSERT_NEAR(is[p][k], dark[p][k] + (bright[p][k] - dark[p][k]) * light(below)[k] / 255, 4)
                    << "object " << &make - create << " at " << p % PLACE.w << ", " << p / PLACE.w;
            }
        }
    });
}

}  // namespace
}  // namespace mv

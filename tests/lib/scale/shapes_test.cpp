// Pictures that keep their shape, whatever part of them and of their window can be seen.
#include "tests/lib/scale/scalers_test.h"
#include "tests/support/video/fault_log.h"

namespace mv {
namespace {

using Shapes = ScalersTest;
constexpr u32 ASPECT_SOURCE_WSS = 1;

// The place is in what can be seen of the window, by default of 480 by 270. All around it is black.
struct Case {
    const char* name;
    std::string signal;  // with an AFD the shape goes by that, else by the standard
    // Fields left out keep the request's defaults. A crop counts in ten-thousandths of the input,
    // so {0, 2500, 10000, 2500} goes with the part {0, 0.25, 1, 0.25}. The visible area counts in
    // pixels of the window.
    ScaledWindows::Request request;
    // For "a crop beyond two edges" the right half of the input would fill x 120 to 360 of the
    // window. The visible area begins at 200 and 90, so 80 of those 240 columns and 90 of the 270
    // lines are lost. What is left is 160 by 180 at the corner, and the part begins at 0.5 + 0.5 /
    // 3 = 2/3 across and at 1/3 down.
    Rect place;
    InputPart part = {};
    u32 wss = 0;  // or by this code
};

// clang-format off
const Case cases[] = {
    {"HD", "1080i50", {.height = 360}, {0, 45, 480, 270}},
    {"SD", "625i50", {}, {60, 0, 360, 270}},
    {"half a picture", "1080i50", {.crop = {0, 0, 5000, 10000}}, {120, 0, 240, 270}, {0, 0, 0.5, 1}},
    {"a strip", "1080i50", {.crop = {0, 2500, 10000, 2500}}, {0, 101, 480, 68}, {0, 0.25, 1, 0.25}},
    {"a corner of SD", "625i50", {.crop = {2500, 5000, 5000, 5000}}, {60, 0, 360, 270}, {0.25, 0.5, 0.5, 0.5}},
    {"beyond the left edge", "1080i50", {.visible = {240, 0, 240, 270}}, {0, 0, 240, 270}, {0.5, 0, 0.5, 1}},
    {"SD beyond the left edge", "625i50", {.visible = {150, 0, 330, 270}}, {0, 0, 270, 270}, {0.25, 0, 0.75, 1}},
    {"SD beyond the right edge", "625i50", {.visible = {0, 0, 240, 270}}, {60, 0, 180, 270}, {0, 0, 0.5, 1}},
    {"beyond the lower edge", "1080i50", {.height = 480, .visible = {0, 0, 480, 240}}, {0, 105, 480, 135}, {0, 0, 1, 0.5}},
    {"a crop beyond two edges", "1080i50", {.crop = {5000, 0, 5000, 10000}, .visible = {200, 90, 280, 180}},
     {0, 0, 160, 180}, {2 / 3.0, 1 / 3.0, 1 / 3.0, 2 / 3.0}},

    {"4:3 full frame", "625i50 afd=8", {}, {60, 0, 360, 270}},
    {"4:3", "625i50 afd=9", {}, {60, 0, 360, 270}},
    {"16:9 letterbox", "625i50 afd=10", {}, {0, 0, 480, 270}, {0, 0.125, 1, 0.75}},
    {"14:9 letterbox", "625i50 afd=11", {}, {30, 0, 420, 270}, {0, 0.07, 1, 0.86}},
    {"16:9 letterbox, 14:9 safe", "625i50 afd=14", {}, {0, 0, 480, 270}, {0, 0.125, 1, 0.75}},
    {"16:9 letterbox, 4:3 safe", "625i50 afd=15", {}, {0, 0, 480, 270}, {0, 0.125, 1, 0.75}},
    {"16:9 full frame", "1080i50 afd=8", {}, {0, 0, 480, 270}},
    {"4:3 pillarbox", "1080i50 afd=9", {}, {60, 0, 360, 270}, {0.125, 0, 0.75, 1}},
    {"16:9", "1080i50 afd=10", {}, {0, 0, 480, 270}},
    {"14:9 pillarbox", "1080i50 afd=11", {}, {30, 0, 420, 270}, {0.0625, 0, 0.875, 1}},
    {"16:9, 14:9 safe", "1080i50 afd=14", {}, {0, 0, 480, 270}},
    {"16:9, 4:3 safe", "1080i50 afd=15", {}, {0, 0, 480, 270}},
    {"half a letterbox", "625i50 afd=10", {.crop = {5000, 0, 5000, 10000}}, {120, 0, 240, 270}, {0.5, 0.125, 0.5, 0.75}},
    {"a pillarbox beyond the left edge", "1080i50 afd=9", {.visible = {240, 0, 240, 270}}, {0, 0, 180, 270}, {0.5, 0, 0.375, 1}},
    {"16:9 letterbox", "625i50", {}, {0, 0, 480, 270}, {0, 0.125, 1, 0.75}, 6},
    {"16:9 at the top", "625i50", {}, {0, 0, 480, 270}, {0, 0, 1, 0.75}, 7},
};
// clang-format on

// How much wider than high a circle is.
double stretch_of(const Case& c) {
    // An AFD or WSS code changes the part that is shown, not the shape of the whole frame, so the
    // standard alone decides here.
    const double frame = c.signal.starts_with("625i50") ? 4 / 3.0 : 16 / 9.0;
    // Scales the place up to the size the whole frame would have, then compares that with the
    // frame's shape. The 14:9 letterbox gives 420 / (270 / 0.86) = 1.338, and divided by 4/3 that
    // is 1.003.
    return c.place.w / c.part.width / (c.place.h / c.part.height) / frame;
}

TEST_F(Shapes, CirclesStayRoundAndNothingIsLost) {
    std::string signals;
    // Signals name the inputs from 1, while a request counts them from 0, so the case at index 0
    // feeds "1 on" and opens input 0.
    for (const Case& c : cases) signals += std::to_string(&c - cases + 1) + " on " + c.signal + "\n";
    start_with(signals, [](ScaledWindows& wall) {
        std::vector<Window*> windows;
        for (const Case& c : cases) {
            Request request = c.request;
            request.input = &c - cases;
            // The windows alternate between displays 0 and 1.
            request.display = request.input % 2;
            // A case with neither a code nor an AFD must take its shape from the standard, or the
            // plain SD and HD cases would not test that path.
            const bool decodes = c.wss || c.signal.find("afd") != std::string::npos;
            visin::VideoInput& video = video_input(request.input);
            video.changeSettings()->aspectMode =
                decodes ? visin::ASPECT_FROM_DECODER : visin::ASPECT_FROM_STANDARD;
            video.setAspectSource(c.wss ? ASPECT_SOURCE_WSS : visin::ASPECT_SOURCE_AFD);
            video.ancillary()->wss[0] = c.wss;
            // The windows are looked up again by case index after the frames have run, so there
            // must be one entry for every case, in table order.
            windows.push_back(&wall.open(request));
        }
        wall.frames(60);
        for (const Case& c : cases) {
            SCOPED_TRACE(c.name);
            const Window& window = *windows[&c - cases];
            const board::Picture picture = wall.picture(window);
            // This checks the table against itself, without the picture. The tolerance is for
            // places rounded to whole pixels: the strip is 68 lines high instead of 67.5, which
            // gives 0.993.
            EXPECT_NEAR(stretch_of(c), 1, 0.02);
            EXPECT_TRUE(shows_input(picture, c.place, window.input, c.part));
            // Black pixels are counted over the whole picture, so black inside the place fails as
            // surely as colour outside it. For "SD" 129600 - 97200 = 32400 must be black, two bars
            // of 60 columns.
            EXPECT_EQ(count_pixels(picture, {}), picture.width * picture.height - c.place.w * c.place.h);
        }
        EXPECT_EQ(lines(), "");
    });
}

}  // namespace
}  // namespace mv

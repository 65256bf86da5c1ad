// The layouts of a new card, as they are seen. With LAYOUT_PICTURES=FOLDER each is written there as a PNG
// file; a change of the demo that is meant is taken over by copying its demo.png to docs/wall.png.
#include "sw/app/default_layouts.h"

#include <fstream>

#include "layout/objects/video/video_display.h"
#include "libmv/protocols/names.h"
#include "libmv/protocols/time/sntp_time.h"
#include "libmv/protocols/umd_store.h"
#include "tests/layout/documents/document_test.h"
#include "tests/support/video/fault_log.h"
#include "tests/support/video/shown_input.h"
#include "tools/png_file.h"

namespace mv {

// The order matters: expect_all_shown passes a name's place, counted from 1, to
// load_default_layout, and compares the result with the archived file of that name. DEMO is such a
// place too.
static constexpr const char* NAMES[] = {"fullscreen", "2x2", "3x3", "4x4", "demo"};
constexpr s32 DEMO = 5;
// 20,000 whole days in seconds plus 36,576 for 10:09:36, which makes 1,728,036,576.
constexpr u64 TEN_PAST_TEN = 20'000 * 86400 + 10 * 3600 + 9 * 60 + 36;

class DefaultLayout : public DocumentTest {
  public:
    // What a new card is told at its start.
    static void go_on_air() {
        std::ifstream start(source_path("tools/new-card/start"));
        char name[32];
        u32 input;
        // A line such as name 3 "Studio" names input 2, as the script counts from 1. Both
        // conversions must succeed, so other lines are passed over, and %31 leaves room for the
        // terminator in the 32 bytes.
        for (std::string line; std::getline(start, line);)
            if (std::sscanf(line.c_str(), "name %u \"%31[^\"]", &input, name) == 2)
                input_name_set(input - 1, name);
        // Each input gets an update of its own, initialised anew, so the second does not carry the
        // first tally along.
        for (const u32 n : {0, 1}) {
            constexpr s32 LIT = 2;
            UmdUpdate update = {};
            umd_update_init(&update);
            update.tally[n] = LIT;
            umd_apply_update_one(&update, names_get_umd_id(n, 0));
        }
        sntp_set_time(TEN_PAST_TEN);
        settle_faults();
    }

    static board::Picture settled(const std::string& name) {
        setRenderPaused(false);
        sleep_ms(200);
        // The time that go_on_air set has run on since. Set again 100 ms before the picture is
        // read, it lets clocks show the same second in each run.
        sntp_set_time(TEN_PAST_TEN);
        sleep_ms(100);
        const board::Picture picture = board::output_picture(0);
        if (const char* folder = getenv("LAYOUT_PICTURES"))
            write_png(picture, folder + ("/" + name + ".png"));
        return picture;
    }

    static void expect_inputs(const board::Picture& picture) {
        const std::vector<u32> all = ids();
        const DisplayGuard display(0);
        for (const u32 id : all) {
            const auto* const video = objectAs<VideoDisplay>(LayoutMgr::findObject(0, id));
            if (!video) continue;
            const board::InputSignal& signal = board::input_signal(video->getSource());
            if (!signal.on || signal.picture == signal.BLACK) continue;
            // The middle, which no child covers.
            const Rect& r = video->rect;
            // For a window of 640 x 360 at 0, 0 this is {160, 90, 320, 180}, so the input is
            // compared with a quarter cut off at each side.
            const Rect middle = {r.x + r.w / 4, r.y + r.h / 4, r.w / 2, r.h / 2};
            EXPECT_TRUE(shows_input(picture, middle, video->getSource(), {0.25, 0.25, 0.5, 0.5, 0.02})) << id;
        }
    }

    static void expect_all_shown(const std::string& suffix, s32 percent) {
        go_on_air();
        for (s32 layout = 1; const std::string name : NAMES) {
            SCOPED_TRACE(name);
            clear_console();
            load_default_layout(1, layout++);
            expect_inputs(settled(name + suffix));
            EXPECT_EQ(std::ranges::count(lines(), '\n'), 1) << lines();

            const std::string sizes = "[.. | objects | select(.x) | [.x, .y, .width, .height]]";
            const std::string file = source_path("tools/new-card/archive/layout_" + name + ".json");
            // The archived files hold sizes for 720 lines: at 150 percent a width of 1280 is
            // expected as 1920.
            const std::string scaled = " | map(map(. * " + std::to_string(percent) + " / 100))";
            EXPECT_EQ(ask(sizes), host("jq -cj '" + sizes + scaled + "' " + file));
        }
    }
};

TEST_F(DefaultLayout, ShowTheirInputsAt720p) {
    run([] { expect_all_shown("_720", 100); });
}

TEST_F(DefaultLayout, ShowTheirInputsAt1080p) {
    run([] {
        set_raster(RASTER_1080P);
        expect_all_shown("_1080", 150);
    });
}

// The light that goes round a test card may be a frame ahead or behind.
static bool moves_at(Point p) {
    const auto* const video = objectAs<VideoDisplay>(LayoutMgr::getDisplayRoot(0)->pickChildAt(p));
    if (!video) return false;
    const board::InputFrame frame{u32(video->getSource()), board::input_signal(video->getSource()).format};
    const Rect& r = video->rect;
    // Multiplied before it is divided, as these are whole numbers: 160 pixels into a window 320
    // wide, a frame of 1920 gives column 960.
    return board::test_card_moves_at(frame, (p.x - r.x) * frame.width() / r.w,
                                     (p.y - r.y) * frame.height() / r.h);
}

TEST_F(DefaultLayout, TheDemoLooksAsInTheReadme) {
    run([] {
        constexpr u64 CARD_TIME_MS = 16'000;
        constexpr int SHADES = 16, PIXELS = 100;  // that may be off
        go_on_air();
        load_default_layout(1, DEMO);
        // Past this time the unsigned difference below would wrap round to a huge sleep.
        ASSERT_LT(uptime_ms(), CARD_TIME_MS);
        sleep_ms(CARD_TIME_MS - uptime_ms());
        const board::Picture seen = settled("demo");
        const std::string file = host("pngtopnm " + source_path("docs/wall.png"));
        ASSERT_EQ(file.size(), pnm(seen).size());
        // The pixels end the PNM file, so counting back from its end skips the header without
        // parsing it. The equal sizes asserted above keep the pointer inside the text.
        const auto* const stored =
            reinterpret_cast<const board::Rgb*>(file.data() + file.size()) - seen.pixels.size();
        int off = 0;
        for (s32 n = 0, width = seen.width; const board::Rgb a : seen.pixels) {
            const board::Rgb b = stored[n];
            // A channel may be 16 shades off, 17 counts. Only a pixel that differs is looked up
            // with moves_at, from its place: with a width of 1280, n = 1290 is the point 10, 1.
            off += std::max({abs(a.r - b.r), abs(a.g - b.g), abs(a.b - b.b)}) > SHADES &&
                   !moves_at({n % width, n / width});
            ++n;
        }
        EXPECT_LE(off, PIXELS);
    });
}

TEST(DefaultLayouts, AreWhatTheirScriptWrites) {
    const std::string folder = new_folder(), tools = source_path("tools/new-card/");
    // A file that differs, or has 65536 bytes or more, ends the shell there: exit passes on the
    // status of the failed check, and the folder is left for a look.
    host(tools + "layouts.sh " + folder + " && cd " + folder + " && for file in *; do cmp $file " + tools +
         "archive/$file && [ $(wc -c < $file) -lt 65536 ] || exit; done; rm -r " + folder);
}

}  // namespace mv

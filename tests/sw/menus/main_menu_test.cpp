/*
 * Types keys at the main menu of a started card and checks the pages that come back, then the
 * pictures that result from changed resolutions. The pages run in one session from the table's top
 * to its bottom, so settings made by one page are seen by a later one. The second test confirms
 * new resolutions at a moment when the canvases are locked, and compares size and colour of all
 * four outputs afterwards.
 */
#include "layout/renderer.h"
#include "lib/output/display_output.h"
#include "libvisout/wall/display_wall_sys.h"
#include "tests/support/started_card.h"
#include "tests/support/video/scene.h"
#include "zyk/clock.h"

namespace mv {
namespace {

class MainMenuTest : public StartedCard {
  protected:
    // What the console shows while these keys are typed, '/' for the return key.
    static std::string answer(const std::string& keys) {
        // Cleared once before the first key, so the result covers all the menus that the keys lead
        // through.
        clear_console();
        // Keys go in singly with 30 ms between them, which gives a menu time to print its prompt
        // before the next answer is echoed.
        for (const char key : keys) {
            type({key == '/' ? '\r' : key});
            sleep_ms(30);
        }
        return lines();
    }
};

// The order matters. The pages for display 7 set its text, colour 2 and justification 1, then give
// an unusable colour and an empty justification; the last page shows 000000AA, 1 and "CAM 1", so
// the bad answers changed nothing.
constexpr struct {
    // shown may be any part of the answer, which is why "2/3/0/" appears twice, for the head and
    // the tail of one long list. Many answers lie just past a limit: output 0 and 5 around 1 to 4,
    // resolution 62 after the last index 61, refresh rate 8 after 7, display 4096 after 4095.
    const char *keys, *shown;
} pages[] = {
    {"/", R"(
Invalid entry!!

 --------------------------------------------------------- 
|                        Main Menu                        |
|                       (MV-5 1.0.0)                      |
 --------------------------------------------------------- 
(1) Network Configuration
(2) Display Subsystem
(3) Under Monitor Display Setup
(4) Engineering/Debug

(X) Exit
> )"},
    {"1/", R"(
|                  Network Configuration                  |
|                       (MV-5 1.0.0)                      |
 --------------------------------------------------------- 
 ------------------------------------------------ 
ENET: 0  MAC: 00:00:00:00:00:00

 ------------------------------------------------ 

(S) Save and Exit
(X) Exit
> )"},
    {"1/s/", "> s\nNo changes, not saving............\n\n ---"},
    {"2/", R"(
|                    Display Subsystem                    |
|                       (MV-5 1.0.0)                      |
 --------------------------------------------------------- 
(1) Dump Gfxout Info
(2) Show Canvas Settings
(3) Set Resolution
(4) Set Refresh Rate

(X) Exit
> )"},
    {"2/3/0/", "> 3\n Index | Resolution\n-------|-----------\n     0 | xga\n     1 | sxga\n"},
    {"2/3/0/", "    61 | wqhd\n\nOutput: 0\nInvalid output!\n\n ---"},
    {"2/3/5/", "Output: 5\nInvalid output!\n\n ---"},
    {"2/3/4/62/", "Output: 4\nRes: 62\nInvalid res!\n\n ---"},
    {"2/3/4//", "Output: 4\nRes: \nInvalid res!\n\n ---"},
    {"2/4/x/", "Refresh rate: x\nInvalid refresh rate!\n\n ---"},
    {"2/4/8/", R"(
 Index | Refresh
-------|--------
     0 | 60.00 Hz
     1 | 59.94 Hz
     2 | 50.00 Hz
     3 | 48.00 Hz
     4 | 47.95 Hz
     5 | 30.00 Hz
     6 | 29.97 Hz
     7 | 25.00 Hz

Refresh rate: 8
Invalid refresh rate!
)"},
    {"3/", R"(
|               Under Monitor Display Setup               |
|                       (MV-5 1.0.0)                      |
 --------------------------------------------------------- 
 ------------------------------------------------ 
 UMD Reader[1]:
 Protocol: Image Video
 --------------
 UMD Reader[2]:
 Protocol: Image Video
 --------------
 UMD Reader[3]:
 Protocol: Image Video
 --------------
 UMD Reader[4]:
 Protocol: Image Video
 ------------------------------------------------ 
(1) Print UMD State
(2) Set UMD Line
(3) Set UMD Colour
(4) Set UMD Justification

(X) Exit
> )"},
    {"3/1/4095/", R"(

UMD 4095

flash period:       0
tally flash period: 0
tally 1 state: 0
tally 2 state: 0
tally 3 state: 0
tally 4 state: 0
umd line 1
  color:  00000000
  color2: 00000000
  just:   0
  text:   ""
)"},
    {"4/",
     "(29) Test Macroblock Fault Trigger\n(30) DisplayPort TX Testing\n(31) Show FPGA Build Information\n"},
    {"4/25/4/1/x/", "Global timer index (1-4) > 1\nGlobal time: 00:00:00\n\n ---"},
    {"3/1/4096/", "\nProtocol id (zero based) > 4096\nInvalid protocol id!\n\n ---"},
    {"3/1//", "\nProtocol id (zero based) > \nInvalid protocol id!\n\n ---"},
    {"3/2/4096/", "\nProtocol id (zero based) > 4096\nInvalid protocol id!\n\n ---"},
    {"3/2/7/CAM 1/", "> 7\n\nText > CAM 1\n"},
    {"3/3/4096/", "\nProtocol id (zero based) > 4096\nInvalid protocol id!\n\n ---"},
    {"3/4/4096/", "\nProtocol id (zero based) > 4096\nInvalid protocol id!\n\n ---"},
    {"3/3/7/2/", "> 7\nColour > 2\n"},
    {"3/3/7/x/", "> 7\nColour > x\n\n ---"},
    {"3/4/7/1/", "> 7\nJustification > 1\n"},
    {"3/4/7//", "> 7\nJustification > \n\n ---"},
    {"3/1/7/", "umd line 1\n  color:  000000AA\n  color2: 00000000\n  just:   1\n  text:   \"CAM 1\"\n"},
};

TEST_F(MainMenuTest, ShowsItsPages) {
    start([] {
        for (const auto& page : pages) {
            EXPECT_NE(answer(page.keys).find(page.shown), std::string::npos) << page.keys << lines();
            // Goes back to the main menu for the next page's keys. One x too many does no harm,
            // since leaving the main menu only prints it again.
            answer("x/x/");
        }
    });
}

TEST_F(MainMenuTest, SetsResolutionsAlsoWhileAPassWaitsForItsDma) {
    const board::End end = start([] {
        const Colour colours[] = {Colour::RED, Colour::GREEN, Colour::YELLOW, Colour::CYAN};
        // Each output gets a flat colour of its own, so a picture on the wrong output or of the
        // wrong extent shows up in the comparison at the end. The guard lasts for this statement
        // only.
        for (u32 out = 0; out < 4; ++out) DisplayGuard(out).root->setColourOverride(true, colours[out]);
        const kmutex_t& canvases = *DisplayWallSys::canvasMutex();
        // The keys come without the final return, so the prompt is filled in but not confirmed.
        // The return key is sent once a redraw of everything holds the canvas mutex, and the
        // result is true if no thread was seen queued for that mutex until it was released.
        const auto confirm_during_a_pass = [&](const char* keys) {
            answer(keys);
            // The mutex has an owner as soon as the pass has begun, and the short sleeps let it
            // get there.
            for (requestInvalidateAll(); !canvases.owner;) sleep_us(200);
            type("\r");
            bool frame_waits = false;
            // Looks every 200 us for as long as the mutex is held. A single sighting of a waiter
            // is enough to fail.
            for (; canvases.owner; sleep_us(200)) frame_waits |= !DLLIST_empty(&canvases.waiters);
            // Time for the confirmed change to be carried out before the next keys are typed.
            sleep_ms(100);
            return !frame_waits;
        };
        // The first 2 opens the display menu, and the keys then set outputs 1 and 2 to resolution
        // 16. The menu stays open, so the following strings start directly with its entry 3.
        answer("2/3/1/16/3/2/16/");                    // 1080p: a whole pass now outlasts a frame
        EXPECT_TRUE(confirm_during_a_pass("3/3/10"));  // 1366 by 768
        EXPECT_TRUE(confirm_during_a_pass("3/4/56"));  // too large for one of four
        // Entry 4 of the same menu with index 2 of the refresh list, 50.00 Hz. The frame rate
        // below is counted in thousandths, hence 50000.
        answer("4/2/");                                // 50 Hz
        wait_until_shown();
        EXPECT_EQ(output_frame_rate_num(), 50000u);
        // Output 4 is expected at 1280 by 720, as the resolution asked for it above must not take
        // effect. The console counts outputs from 1, this array and the loop from 0.
        const Rect sizes[] = {{0, 0, 1920, 1080}, {0, 0, 1920, 1080}, {0, 0, 1366, 768}, {0, 0, 1280, 720}};
        for (u32 out = 0; out < 4; ++out) {
            const board::Picture picture = board::output_picture(out);
            EXPECT_EQ(std::pair(picture.width, picture.height),
                      std::pair(u32(sizes[out].w), u32(sizes[out].h)));
            // difference returns an empty string when the whole area has the given colour.
            EXPECT_EQ(difference(picture, sizes[out], colours[out]), "") << out;
        }
    });
    EXPECT_EQ(end, board::End::FINISHED);
}

}  // namespace
}  // namespace mv

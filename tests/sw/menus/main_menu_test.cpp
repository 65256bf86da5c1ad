#include "lib/output/display_output.h"
#include "sw/sdi/visout_hardware.h"
#include "tests/support/display_test.h"
#include "tests/support/started_card.h"
#include "zyk/clock.h"

namespace mv {
namespace {

class MainMenuTest : public StartedCard {
  protected:
    // What the console shows while these keys are typed, '/' for the return key.
    static std::string answer(const std::string& keys) {
        clear_console();
        for (const char key : keys) {
            type({key == '/' ? '\r' : key});
            sleep_ms(30);
        }
        return lines();
    }
};

constexpr struct {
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
 Protocol: None
 --------------
 UMD Reader[2]:
 Protocol: None
 --------------
 UMD Reader[3]:
 Protocol: None
 --------------
 UMD Reader[4]:
 Protocol: None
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
  text:   ")"},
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
};

TEST_F(MainMenuTest, ShowsItsPages) {
    start([] {
        for (const auto& page : pages) {
            EXPECT_NE(answer(page.keys).find(page.shown), std::string::npos) << page.keys << lines();
            answer("x/x/");
        }
    });
}

TEST_F(MainMenuTest, SetsResolutions) {
    start([] {
        answer("2/3/1/16/3/2/10/3/3/56/4/2/");  // 1080p, 1366 by 768, too large for one of four; 50 Hz
        mutex_guard guard(DisplayWallSys::canvasMutex());
        DisplayTest::apply();
        EXPECT_EQ(output_frame_rate_num(), 50000u);
        const Rect sizes[] = {{0, 0, 1920, 1080}, {0, 0, 1366, 768}, {0, 0, 1280, 720}, {0, 0, 1280, 720}};
        for (u32 out = 0; out < 4; ++out) {
            visout::hw_set_layer_alpha(out, A_MAX);
            DisplayTest::paint(out);
            DisplayTest::canvas(out).markAllDirty();
            DisplayTest::transfer();
            EXPECT_EQ(DisplayTest::difference(out, out, sizes[out]), "") << out;
        }
    });
}

}  // namespace
}  // namespace mv

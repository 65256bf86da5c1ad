// ./look, as a process of its own beside a card.
#include <filesystem>
#include <fstream>

#include "board/host/card_folder.h"
#include "sw/sdi/tav_hardware.h"
#include "tests/support/host.h"
#include "tests/support/started_card.h"
#include "tests/support/video/display_test.h"
#include "tests/support/video/shown_input.h"
#include "zyk/clock.h"

namespace mv {

namespace fs = std::filesystem;

// Gives each test a new folder, with the card's folder and one for pictures in it. The command
// runs inside the latter, so relative names lead there and stray files show up in its listing.
class Look : public DisplayTest {
  protected:
    Look() {
        card.time_limit = 0;
        card.folder = folder + "/" + std::string(120, 'c');  // too long for a socket's address
        fs::create_directories(folder + "/pictures");
        board::card_folder_make(card.folder);
    }
    ~Look() override { fs::remove_all(folder); }

    std::string command(const std::string& arguments) {
        return "cd " + folder + "/pictures && " + build_path("look") + " " + card.folder + " " + arguments;
    }
    // What it says and its exit code, while the card goes on.
    std::string look(const std::string& arguments) {
        // The old answer goes first, or the wait below would end at once with it.
        const std::string said = folder + "/said";
        fs::remove(said);
        // The command runs in the background because the card has to go on to answer it. The
        // output and exit code gather under another name and get the awaited one when complete, so
        // the loop never finds half an answer.
        host("(" + command(arguments) + "; echo $?; mv " + said + ".new " + said + ") >" + said +
             ".new 2>&1 &");
        while (!fs::exists(said)) {
            // The first sleep lets the card's other tasks run, the second gives the host's
            // processes real time.
            sleep_ms(10);
            usleep(1000);
        }
        return host("cat " + said);
    }
    const std::string folder = new_folder();
};

TEST_F(Look, WritesWhatAnOutputShows) {
    run_displays([this] {
        paint(0);
        paint(3);
        transfer();
        // Nothing but the exit code means that it had nothing to say.
        EXPECT_EQ(look(""), "0\n");
        EXPECT_TRUE(host("pngtopnm " + folder + "/pictures/wall.png") == pnm(board::output_picture(0)));

        // The second name keeps hold of the old file, as an open viewer would. A picture written
        // in place would change under it, while a new file moved over the name leaves the two
        // names apart.
        fs::create_hard_link(folder + "/pictures/wall.png", folder + "/in-a-viewer");
        EXPECT_EQ(look("4 wall.png"), "0\n");
        // The command counts outputs from 1 and the board from 0, so 4 is the picture painted on
        // 3.
        EXPECT_TRUE(host("pngtopnm " + folder + "/pictures/wall.png") == pnm(board::output_picture(3)));
        EXPECT_FALSE(fs::equivalent(folder + "/pictures/wall.png", folder + "/in-a-viewer"))
            << "written in place";
        // No half-made file is left beside the picture.
        EXPECT_EQ(host("ls " + folder + "/pictures"), "wall.png\n");
    });
}

TEST_F(Look, FindsAStartedCardBlue) {
    run([this] {
        start_firmware();
        EXPECT_EQ(look("2"), "0\n");
        EXPECT_TRUE(host("pngtopnm " + folder + "/pictures/wall.png") == pnm({1280, 720, {0, 0, 255}}));
    });
}

TEST_F(Look, SaysWhyItFails) {
    int exit_code = 0;
    // No card runs yet, so this calls the host directly: look() waits by the card's clock.
    EXPECT_EQ(host(command(""), "", &exit_code), "No card is running there; ./run starts one.\n");
    EXPECT_EQ(exit_code, 1);
    run_displays([this] {
        hw_set_output_reg1a(1, false);
        EXPECT_EQ(look("2"), "Output 2 shows no picture.\n1\n");
        EXPECT_EQ(look("5"), "Output 5 shows no picture.\n1\n");
        EXPECT_EQ(look("1 no/such.png"), "Can't write no/such.png.\n1\n");
        // A number below the first output is a wrong call, with an exit code other than the 1 of a
        // failed try.
        EXPECT_TRUE(look("0").ends_with("\n64\n"));
        EXPECT_EQ(host("ls " + folder + "/pictures"), "");
    });
}

}  // namespace mv

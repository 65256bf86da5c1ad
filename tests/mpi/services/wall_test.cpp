// The real programs, as a newcomer types them.
#include <cstring>

#include "tests/support/controlled_card.h"
#include "tests/support/video/shown_input.h"

namespace mv {

class Programs : public ControlledCard {
  protected:
    void switch_on(const std::string& options = "") {
        host("timeout 100 " + build_path("card") + " --fast --card " + card.folder + " " + options + " >" +
             path("console") + " 2>" + path("errors") + " </dev/null & echo $! >" + path("pid"));
        until("it is on", [&] { return says("regions").starts_with("handle"); });
    }
    ~Programs() override { host("kill $(cat " + path("pid") + ")"); }

    std::string says(const std::string& command) {
        return host(build_path("talk") + " " + card.folder + " " + command, "", &exit_code);
    }
    board::Picture look(int output = 1) {  // black while there is none, as after a start
        const std::string pixels =
            host(build_path("look") + " " + card.folder + " " + std::to_string(output) + " " + path("png") +
                     " && pngtopnm " + path("png"),
                 "", &exit_code);
        board::Picture picture(1280, 720);
        for (size_t i = 0, at = pixels.size() - 3 * picture.pixels.size(); at < pixels.size(); at += 3)
            picture.pixels[i++] = {u8(pixels[at]), u8(pixels[at + 1]), u8(pixels[at + 2])};
        return picture;
    }
    static void until(const char* what, const std::function<bool()>& condition) {
        for (int tries = 0; !condition(); usleep(50'000)) ASSERT_LT(++tries, 200) << what;
    }

    int exit_code = 0;
};

constexpr board::Rgb RED_TALLY = {0xFF, 0x20, 0x28}, GREEN_TALLY = {0x20, 0xE0, 0x50};

TEST_F(Programs, ANewCardShowsAWallThatTalkChanges) {
    switch_on();
    const auto has_tallies = [&] {
        const board::Picture wall = look();
        return count_pixels(wall, RED_TALLY) > 300 && count_pixels(wall, GREEN_TALLY) > 300;
    };
    until("the demo is up", has_tallies);
    EXPECT_EQ(host("cat " + path("errors")), "");
    EXPECT_EQ(says("rpc get.input.name '{\"input_id\":1}' | jq -j .result.name"), "Programme");
    until("its clock shows the host's time", [&] {
        constexpr int DAY = 24 * 60;
        const std::string text =
            says("rpc get.output.layout.window.text '{\"output_id\":1,\"window_id\":902}' | jq -j .result");
        int hour, minute;
        if (std::sscanf(text.c_str(), "%d:%d", &hour, &minute) != 2) return false;
        const int ahead = (hour * 60 + minute - int(std::time(nullptr) / 60 % DAY) + DAY + 1) % DAY;
        return ahead < 30;  // the card does not wait for the host's clock
    });

    EXPECT_EQ(says("layout 1 fullscreen"), "");
    EXPECT_EQ(says("source 1 1 3"), "");
    const std::string place =
        says("layout 1 | jq -j '.windows.\"1\" | \"\\(.x) \\(.y) \\(.width) \\(.height)\"'");
    Rect window;
    std::istringstream(place) >> window.x >> window.y >> window.w >> window.h;
    const Rect middle = {window.x + window.w / 4, window.y + window.h / 4, window.w / 2, window.h / 2};
    until("input 3 is shown", [&] { return shows_input(look(), middle, 2, {0.25, 0.25, 0.5, 0.5}); });
    EXPECT_EQ(count_pixels(look(), RED_TALLY), 0u);
    EXPECT_EQ(says("tally 3 red"), "");
    until("its tally is lit", [&] { return count_pixels(look(), RED_TALLY) > 300; });
    const auto lettering = [&] { return count_pixels(look(), {0, 560, 1280, 160}, {0xF2, 0xF4, 0xF8}); };
    const unsigned before = lettering();
    EXPECT_EQ(says("name 3 'HHHHHHHHHHHHHHHH'"), "");
    until("its name has changed", [&] { return lettering() > before + 500; });

    const std::string misspelt = file_with(R"({"windos": {}})");
    EXPECT_EQ(says("layout 2 " + misspelt + " 2>&1"), misspelt + " has no windows.\r\n");
    EXPECT_EQ(says("source 1 99 3"), "Window not found\n");
    EXPECT_EQ(exit_code, 1);

    EXPECT_EQ(says("reboot"), "");
    until("it starts again", [&] { return host("grep -c ' Date: ' " + path("console")) == "2\n"; });
    until("the demo is back", [&] { return says("time").empty() && has_tallies(); });
}

TEST_F(Programs, TheStartFilePassesOverWhatTheCardLacks) {
    file_with(json("{'windows': {'77': {'type': 'rect'}}}"), "mine.json");
    file_with(
        "layout 4 4x4\nname 36 Last\n\n  # a comment\nlayout 1 none\nname 2 \"Two words\" # another\n"
        "rpc set.input.name '{\"input_id\": 3, \"name\": \"Quoted\"}'\nlayout 1 mine.json\n",
        "start");
    switch_on("--product 10");
    until("its last line has run",
          [&] { return says("layout 1 | jq -c '.windows | keys'") == "[\"77\"]\n"; });
    EXPECT_EQ(host("cat " + path("errors")), path("start") + ": layout 1 none: Can't read none.\r\n");
    EXPECT_EQ(says("rpc get.input.name '{\"input_id\":2}' | jq -j .result.name"), "Two words");
    EXPECT_EQ(says("rpc get.input.name '{\"input_id\":3}' | jq -j .result.name"), "Quoted");
}

class NoWall : public Programs, public testing::WithParamInterface<const char*> {};
TEST_P(NoWall, AndNoComplaint) {
    switch_on(GetParam());
    EXPECT_EQ(host("cat " + path("errors")), "");
    if (!std::strcmp(GetParam(), "--bare")) {
        until("it answers", [&] { return says("layout 1").starts_with('{'); });
        EXPECT_EQ(says("layout 1 | jq -c .windows"), "{}\n");
    }
}
INSTANTIATE_TEST_SUITE_P(, NoWall, testing::Values("--bare", "--dip 9"));

}  // namespace mv

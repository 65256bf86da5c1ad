// Every product and every safe mode, and settings on a card whose process is killed.
#include <sys/mman.h>

#include <csignal>
#include <ctime>
#include <filesystem>
#include <random>

#include "board/fpga/inputs/input_signal.h"
#include "sw/leddm/leddm.h"
#include "sw/netcfg.h"
#include "tests/support/controlled_card.h"
#include "tests/support/video/shown_input.h"
#include "tools/start_player.h"

namespace mv {

struct Product {
    unsigned code, inputs, outputs;
};
static void PrintTo(const Product& p, std::ostream* out) { *out << p.code; }
class Products : public ControlledCard, public testing::WithParamInterface<Product> {};

// Plays the start file on each product and looks for input 0 in the first window of every output.
// Then the highest input goes to the last output, which shows that the product's counts hold at
// their upper ends.
TEST_P(Products, ComeUpWithTheirWalls) {
    // Where the start file puts the first window of outputs 0 to 3.
    constexpr Rect FIRST_WINDOWS[] = {
        {16, 56, 768, 432}, {72, 56, 560, 316}, {56, 48, 384, 216}, {88, 56, 264, 150}};
    // Compares the middle half of a window with the middle half of the input. For output 0, a
    // window of 768 x 432 at 16, 56, that is 384 x 216 at 208, 164.
    const auto shows = [&](unsigned output, unsigned input) {  // labels and bars lie round the middle
        const auto [x, y, w, h] = FIRST_WINDOWS[output];
        return shows_input(wall(output), {x + w / 4, y + h / 4, w / 2, h / 2}, input, {0.25, 0.25, 0.5, 0.5});
    };
    const auto [code, inputs, outputs] = GetParam();
    card.product = code;
    start([&] {
        // The player reports its errors on stderr, so an empty capture means that the whole file
        // was accepted.
        testing::internal::CaptureStderr();
        tools::play_start_file(card.folder);
        sleep_s(1);
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
        for (unsigned output = 0; output < outputs; ++output) EXPECT_TRUE(shows(output, 0)) << output;

        // Commands count inputs and outputs from 1, shows() from 0. On product 5, input 37 is
        // refused, and "source 4 1 36" has to appear as shows(3, 35).
        const std::string last = std::to_string(inputs), none = std::to_string(inputs + 1);
        EXPECT_EQ(talk({"tally", none, "red"}), "refused: Input not found");
        board::input_signal_set(last + " on 1080i50 moving");
        EXPECT_EQ(talk({"source", std::to_string(outputs), "1", last}), "");
        sleep_s(3);  // some inputs have to find another standard
        EXPECT_TRUE(shows(outputs - 1, inputs - 1));
    });
}
constexpr Product PRODUCTS[] = {{2, 32, 2},  {3, 18, 2},  {4, 32, 2},  {5, 36, 4},  {6, 8, 2},   {7, 4, 1},
                                {8, 36, 4},  {9, 32, 4},  {10, 16, 2}, {11, 32, 4}, {12, 36, 4}, {13, 32, 4},
                                {14, 16, 2}, {15, 32, 4}, {16, 36, 4}, {17, 16, 2}, {19, 36, 4}, {20, 32, 2}};
INSTANTIATE_TEST_SUITE_P(, Products, testing::ValuesIn(PRODUCTS));

TEST_F(ControlledCard, SaysThatItsStartFileCantBeRead) {
    start([&] {
        const std::string file = path("start");
        std::filesystem::remove(file);
        for (const char* const instead : {"nothing", "a folder"}) {
            testing::internal::CaptureStderr();
            tools::play_start_file(card.folder);
            sleep_s(1);
            EXPECT_EQ(testing::internal::GetCapturedStderr(), "Can't read " + file + ".\r\n") << instead;
            // Prepares the second round, in which a folder has the file's name. After that round
            // the folder exists already, which create_directory doesn't treat as an error.
            std::filesystem::create_directory(file);
        }
    });
}

TEST_F(ControlledCard, ShowsAllItsInputsOnOneOutput) {
    constexpr s32 INPUTS = 36, IN_A_ROW = 6, WIDTH = 208, HEIGHT = 120;
    card.product = 8;
    start([&] {
        board::input_signal_set("all on 1080i50 moving");
        std::ostringstream windows;
        // Six rows of six windows, 1248 x 720 in all. Input 8 is n = 7, thus column 1 and row 1,
        // at 208, 120.
        for (s32 n = 0; n < INPUTS; ++n)
            windows << (n ? "," : "") << "'" << n + 1 << "':{'type':'video','src':" << n + 1
                    << ",'x':" << n % IN_A_ROW * WIDTH << ",'y':" << n / IN_A_ROW * HEIGHT
                    << ",'width':" << WIDTH << ",'height':" << HEIGHT << "}";
        show(windows.str());
        sleep_s(3);  // some inputs have to find another standard
        const board::Picture picture = wall();
        for (s32 n = 0; n < INPUTS; ++n) {
            // Again the middle half: for n = 7 it is 104 x 60 at 260, 150.
            const Rect middle = {n % IN_A_ROW * WIDTH + WIDTH / 4, n / IN_A_ROW * HEIGHT + HEIGHT / 4,
                                 WIDTH / 2, HEIGHT / 2};
            EXPECT_TRUE(shows_input(picture, middle, u32(n), {0.25, 0.25, 0.5, 0.5})) << n;
        }
    });
}

// Settings can be read and written in safe mode, but there is no RPC channel. The answer to
// NVERASE is the DIP value in four bytes, the highest first, so 14 comes as 00 00 00 0E. After
// NVERASE_DONE the card wants a reboot.
TEST_F(ControlledCard, AnswersInEachSafeMode) {
    for (const unsigned dip : {9, 10, 14}) {
        card.dip = dip;
        start([&] {
            EXPECT_EQ(talk({"get", "genlockLocked"}), "0\n");
            EXPECT_EQ(talk({"set", "inputName", "0", "Crane"}), "");
            EXPECT_EQ(peer().ask(tools::REBOOT_CHANNEL, "NVERASE"), tools::big_endian(dip, 4));
            EXPECT_EQ(peer().ask(tools::REBOOT_CHANNEL, "NVERASE_DONE"), "NVERASE_DONE");
            EXPECT_TRUE(leddm_reboot_needed);
            EXPECT_FALSE(peer().has_channel(tools::RPC_CHANNEL));
        });
    }
}

// SIGKILL can't be caught, so the process ends wherever it is, with nothing flushed or tidied up.
// The time has to be above 0, which would disarm the timer, and below a second, as it goes into
// the nanoseconds alone.
static void kill_this_process_in(long nanoseconds) {
    sigevent kill = {};
    kill.sigev_notify = SIGEV_SIGNAL;
    kill.sigev_signo = SIGKILL;
    timer_t timer;
    const itimerspec when = {{}, {0, nanoseconds}};
    ASSERT_EQ(timer_create(CLOCK_MONOTONIC, &kill, &timer), 0);
    timer_settime(timer, 0, &when, nullptr);
}

// The card saves one address after the other, as its front panel would, so that the kill meets the flash at
// work.
TEST_F(StartedCard, HasTheOldSettingOrTheNewAfterAKill) {
    // Shared memory, because the bodies run in processes that get killed: what they write here has
    // to reach the test and the next start.
    volatile u32& saved =
        *static_cast<u32*>(mmap(nullptr, 4, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    const auto save_next = [&] {
        const u32 next = netcfg_get_ip(0) + 1;
        // Octet 0 is the highest byte: 0x0A000102 is set as 10, 0, 1, 2.
        for (u32 octet = 0; octet < 4; ++octet) netcfg_set_ip_octet(octet, next >> (24 - 8 * octet) & 0xFF);
        netcfg_save();
        // Comes after the save, so a kill between the two leaves the flash one ahead of this
        // count.
        saved = next;
    };
    // The difference is unsigned, so an address older than the one noted fails too: 9 - 10 wraps
    // round to 4294967295.
    const auto check = [&] { ASSERT_LE(netcfg_get_ip(0) - saved, 1u) << saved << " was saved"; };
    card.product = 7;
    card.time_limit = 0;
    // Gives the flash and the count a common beginning before the first check.
    start([&] { save_next(); });
    std::random_device random;
    for (int kills = 0; kills < 5; ++kills) {
        // From 1 ns to 50 ms, so that the kills fall on different moments of the saving.
        const long moment = 1 + random() % 50'000'000;
        const auto save_until_killed = [&] {
            ASSERT_NO_FATAL_FAILURE(check());
            kill_this_process_in(moment);
            for (;;) save_next();
        };
        start(save_until_killed, KILLED);
    }
    // The loop checks at the beginning of each start, so the last kill needs one more.
    start(check);
}

}  // namespace mv

// The whole program that ./run starts, and the whole start-up in a test's own process.
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "fs/settings/nvcfg.h"
#include "sw/app/init_main.h"
#include "tests/support/host.h"
#include "tests/support/started_card.h"
#include "tools/patterns.h"

namespace mv {

// Runs the built program as a process of its own on the test's card folder. The fixture's folder
// outlives a run, so a test can run once to fill it, change files, and run again.
class CardProgram : public PowerTest {
  protected:
    // What the console shows.
    std::string run(const std::string& options) {
        // The test's options stand last because they may repeat one given here, and the later one
        // has to win: "--product 8" replaces the 5, and a second --card replaces the folder.
        return host(
            build_path("card") + " --fast --seconds 60 --product 5 --card " + card.folder + " " + options, "",
            &exit_code);
    }

    // Belongs to the latest run; the next one overwrites it, so check it before running again.
    int exit_code = -1;
};

// Addresses and times differ from build to build and from card to card.
static std::string masked(std::string text) {
    // A bare hexadecimal word is masked at exactly eight digits, so that shorter numbers stay in
    // the comparison, while 0x1f400 and 0x0001f400 both become "########". The masks for times are
    // as wide as what they replace, which keeps columns in line.
    static constexpr struct {
        const char *what, *mask;
    } masks[] = {{R"(\b(0x[0-9a-f]{5,8}|[0-9a-f]{8})\b)", "########"},
                 {R"([ \d]\d:\d\d:\d\d\.\d{6})", "hh:mm:ss.uuuuuu"},
                 {R"(20\d\d-\d\d-\d\d \d\d:\d\d:\d\d)", "yyyy-mm-dd hh:mm:ss"}};
    for (const auto& m : masks) text = tools::replaced(text, m.what, m.mask);
    return text;
}

TEST_F(CardProgram, StartsWithTheStoredText) {
    const std::string stored = source_path("tests/sw/app/console.txt"),
                      shown = std::filesystem::absolute("console.txt");
    // The stream is a temporary, closed at the end of this statement, so diff below reads a
    // complete file. The file stays in the working directory for the cp that a failure suggests.
    std::ofstream(shown) << masked(run("--stop-at ' Date: '")) << "\n";
    EXPECT_EQ(exit_code, 0);
    // diff returns 0 for equal files and prints its differences straight into the test's output.
    EXPECT_EQ(std::system(("diff -u " + stored + " " + shown).c_str()), 0)
        << "If the change is meant: cp " << shown << " " << stored;
}

// One start: its options, a text that has to appear and one that must not. The second is sought in
// the output up to the stop, so --stop-at has to lie behind the place where it would appear.
struct Start {
    const char *options, *shown, *not_shown;
};
static void PrintTo(const Start& s, std::ostream* out) { *out << s.options; }
class Starts : public CardProgram, public testing::WithParamInterface<Start> {};

TEST_P(Starts, AsItsSwitchesAndArgumentsSay) {
    const std::string text = run(GetParam().options);
    EXPECT_EQ(exit_code, 0) << text;
    EXPECT_NE(text.find(GetParam().shown), std::string::npos) << text;
    EXPECT_EQ(text.find(GetParam().not_shown), std::string::npos) << text;
}
// DIP values 9, 10 and 14 warn and reach safe mode before the FPGAs are loaded, while 8 loads them
// without a warning. NvReset resets the settings, but nvreset1 is merely listed: a longer word
// that begins alike must not count.
INSTANTIATE_TEST_SUITE_P(
    , Starts,
    testing::Values(
        Start{"--product 8 --stop-at ' Date: '", "found an FPGA[1]", "reset NV settings"},
        Start{"--product 10 --stop-at ' Date: '", "found an FPGA[0]", "found an FPGA[1]"},
        Start{
            "--dip 9 --stop-at '- Safe Mode'",
            "dip=0x9\n\n\n\tWARNING: DIP SWITCHES CONFIGURED FOR ALL SETTINGS NV ERASE\n\nPlease using Linux",
            "Loading FPGA(s)"},
        Start{"--dip 10 --stop-at '- Safe Mode'", "CONFIGURED FOR LOW LEVEL NV ERASE\n", "Loading FPGA(s)"},
        Start{"--dip 14 --stop-at '- Safe Mode'", "CONFIGURED FOR HIGH LEVEL NV ERASE\n", "Loading FPGA(s)"},
        Start{"--dip 8 --stop-at ' Date: '", "dip=0x8\nLoading FPGA(s)", "WARNING"},
        Start{"--arg nvreset1 --arg NvReset --stop-at ' Date: '", "reset NV settings\nNV settings reset\n",
              "WARNING"},
        Start{"--arg nvreset1 --stop-at 'NV Storage'", "1. nvreset1\n", "reset NV settings"}));

TEST_F(CardProgram, StartsAgainAfterAPanic) {
    // This first run creates the flash file that the next step cuts down to 256 KB.
    run("--stop-at A");
    std::filesystem::resize_file(card.folder + "/flash", 0x40000);  // no archive
    // Four seconds replace the usual 60: enough for a panic, the restart and the second panic.
    const std::string text = run("--seconds 4");
    EXPECT_EQ(exit_code, 1);
    const char* expected[] = {"7170SP BSP\n",
                              "kobu_init failed\n",
                              "Using default revision '1.0.0dev1'\n",
                              "Loading Spartan FPGA...\n",
                              "panic[init]: abort\n",
                              "ID NAME             S REASON",
                              " init             R",
                              "STACK TRACEBACK:\n",
                              "END OF LINE\n",
                              "7170SP BSP\n",
                              "panic[init]: abort\n"};
    // The search goes on behind each hit, so the texts have to come in this order. That is what
    // makes the second "7170SP BSP" proof of a restart: it has to follow the first panic's
    // traceback.
    size_t at = 0;
    for (const char* line : expected) {
        at = text.find(line, at);
        ASSERT_NE(at, std::string::npos) << "No " << line << "in:\n" << text;
        at += strlen(line);
    }
}

TEST_F(CardProgram, RefusesAFolderThatIsNoCards) {
    const std::string f = card.folder;
    // foreign has a file but no .virtual-card. The other two have that mark, but in linked the
    // flash points to nothing, and in taken a folder has the name .copying.
    host("cd " + f + R"(
        mkdir -p foreign linked taken/.copying
        touch foreign/notes linked/.virtual-card taken/.virtual-card
        ln -s gone linked/flash)");
    const std::pair<std::string, const char*> cases[] = {
        {f + "/foreign", "is not a card's folder."},
        {f + "/foreign --fresh", "is not a card's folder."},
        {f + "/foreign/notes", "is not a folder."},
        {f + "/foreign/notes/below", "can't hold a card: Not a directory."},
        {f + "/linked", "flash is a link to nothing."},
        {f + "/taken", "can't hold a card: Is a directory."},
        {"''", "needs a name."},
    };
    for (const auto& [folder, why] : cases) {
        EXPECT_NE(run("--card " + folder).find(why), std::string::npos) << folder;
        EXPECT_EQ(exit_code, 64);
    }
    // Being refused has to leave the folder as it was, even with --fresh.
    EXPECT_EQ(host("ls -A " + f + "/foreign"), "notes\n");
}

TEST_F(CardProgram, AFreshCardLeavesWhatPeopleWroteInItsFolder) {
    const std::string f = card.folder + "/";
    run("--stop-at A");
    // Two files of a user's own, a line added to a file of the card, and a plain file where the
    // card wants a folder.
    host("cd " + f +
         "; echo '# my wall' >start; echo {} >mine.json; echo 5 frozen >>inputs; touch converter-1");
    run("--fresh --stop-at A");
    EXPECT_EQ(exit_code, 0);
    // The user's start and mine.json survive, and the added line is gone, so grep counts 0. ls
    // would print one name for a plain file; nine words show that converter-1 is a folder again.
    EXPECT_EQ(
        host("cd " + f + "; cat start mine.json; grep -c '^5 frozen' inputs; ls converter-1 2>&1 | wc -w"),
        "# my wall\n{}\n0\n9\n");
}

// Mounts small file systems without being root: unshare -r makes the user root in a new user
// namespace, and -m keeps the mounts in a namespace that goes with its processes. Where the system
// refuses this, the tests are passed over with its message.
class SmallDisk : public CardProgram {  // in a namespace of the test's own
  protected:
    void SetUp() override {
        int refused;
        const std::string why = host("unshare -rm true", "", &refused);
        if (refused) pass_over(why);
    }
};

TEST_F(SmallDisk, StopsTheCardWhenItIsFull) {
    // The command begins with a semicolon so that it can be appended twice. The second start meets
    // the folder that the first left on the full disk, and has to end with the same message.
    const std::string small = card.folder + "/small",
                      start = "; " + build_path("card") + " --fast --seconds 60 --stop-at ' Date: ' --card " +
                              small + "/card 2>&1 | tail -n 1";
    for (const char* megabytes : {"1", "16"}) {
        const std::string mount =
            "mkdir -p " + small + "; mount -t tmpfs -o size=" + megabytes + "m small " + small;
        EXPECT_EQ(host("unshare -rm sh", mount + start + start),
                  "No space in " + small + "/card.\nNo space in " + small + "/card.\n")
            << megabytes;
    }
}

TEST_F(SmallDisk, StopsACommandWhenItIsFull) {
    const std::string small = card.folder + "/small";
    std::filesystem::create_directory(small);
    // The log is created first so that grep finds it at once. Filling waits for the main menu,
    // when the card is up; cat then writes zeros until the disk is full, and talk finds no room
    // left.
    EXPECT_EQ(
        host("unshare -rm sh", "mount -t tmpfs -o size=64m small " + small + "; cd " + small + "; >log; " +
                                   build_path("card") + R"( --fast --card card >log 2>&1 </dev/null & card=$!
        until grep -q 'Main Menu' log; do sleep 0.1; done
        cat /dev/zero >rest 2>/dev/null
        )" + build_path("talk") + " card alarms 2>&1; kill $card"),
        "No space for the card's shared memory.\n");
}

TEST_F(CardProgram, ListsItsProductsAndRefusesOthers) {
    // The row reads 36 inputs, 4 outputs, and the products that have both, as in PRODUCTS in
    // whole_card_test.cpp.
    EXPECT_NE(run("--help").find("  36       4      5 8 12 16 19\n"), std::string::npos);
    EXPECT_EQ(run("--product 99"), "There is no product 99. --help lists them.\n");
    EXPECT_EQ(exit_code, 64);
}

TEST_F(CardProgram, CompletesAFolderThatWasLeftHalfMade) {
    // The mark without the card's files, and a half-written .copying, are what an interrupted
    // creation leaves. Here .copying is a file and can be replaced; as a folder it gets the card
    // refused.
    host("cd " + card.folder + "; touch .virtual-card; echo half >.copying");
    run("--stop-at 'Loading FPGA(s)'");
    EXPECT_EQ(exit_code, 0);
}

TEST_F(CardProgram, NobodyTalksToACardThatWasLeft) {
    run("--stop-at 'Loading FPGA(s)'");
    // The folder is still complete after its process has ended, so talk has to notice that nobody
    // answers.
    EXPECT_EQ(host(build_path("talk") + " " + card.folder + " regions", "", &exit_code),
              "No card is running there; ./run starts one.\n");
}

TEST_F(StartedCard, KeepsItsSettingsUntilTheyAreReset) {
    static constexpr u32 VALUE = 0x12345678;
    start([] {
        EXPECT_EQ(nvcfg_store(77, &VALUE, sizeof VALUE), 0);
        nvcfg_flush();
    });
    // Begins with 0, so that a setting that isn't there reads as 0 and not as a leftover of the
    // stack.
    auto read = [] {
        u32 value = 0;
        nvcfg_read(77, &value, sizeof value);
        return value;
    };
    start([&] { EXPECT_EQ(read(), VALUE); });
    // Has to be set before the start, whose body already expects the setting to be gone.
    nv_reset_requested = 1;
    start([&] { EXPECT_EQ(read(), 0u); });
}

}  // namespace mv

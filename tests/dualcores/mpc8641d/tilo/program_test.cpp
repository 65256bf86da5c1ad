// The whole program that ./run starts.
#include <filesystem>

#include "tests/dualcores/mpc8641d/tilo/boot_files.h"
#include "tests/support/storage/power.h"
#include "tools/patterns.h"

namespace tilo {

// Each test runs the built loader as a process of its own and judges it by its output, its exit
// code or what it leaves in the card's folder.
class LoaderProgram : public PowerTest {
  protected:
    std::string run(const std::string& options, const std::string& keys = "") {
        return host(loader + " --fast " + options, keys, &exit_code);
    }
    // Writes the text to the current folder and lets diff compare it with the stored file, so a
    // failure shows the changed lines. Backspaces become < to be visible there.
    void expect_stored(const std::string& name, const std::string& text) {
        const std::string stored = source_path("tests/dualcores/mpc8641d/tilo/" + name),
                          shown = std::filesystem::absolute(name);
        // The stream is a temporary, so the file is closed and complete before diff reads it.
        std::ofstream(shown) << tools::replaced(text, "\b", "<");
        EXPECT_EQ(std::system(("diff -u " + stored + " " + shown).c_str()), 0)
            << "If the change is meant: cp " << shown << " " << stored;
    }

    const std::string loader = build_path("loader") + " --seconds 60 --product 5 --card " + card.folder;
    int exit_code = -1;
};

TEST_F(LoaderProgram, BootsBothCoresAndLeavesKeysFromAPipeToTheRuntime) {
    const std::string text = run("--bare --arg more --stop-at ' Date: '", "unread");
    EXPECT_EQ(exit_code, 0) << text;
    // If the banner is missing, find returns npos, substr gives the whole text and the diff shows
    // it.
    expect_stored("console-0.txt", text.substr(0, text.find("A7170SP BSP")));
    expect_stored("console-1.txt", file_bytes(card.folder + "/console-1"));
    EXPECT_HAS(text, "Device tree pointer: [0xdffd000]");
    EXPECT_HAS(text, "1. comp:zyk.dtb\n2. more\n");
    EXPECT_EQ(host("fdtget " + card.folder + "/linux.dtb -tbx /chosen env_NPORTS"), "32\n");
}

TEST_F(LoaderProgram, TheRuntimeFreesTheFlashLockAndAResetLeadsToTheLoader) {
    // od prints the one word at byte 4096 + 4 * 553 = 6308, that of lock 553. All ones and all
    // zeros look the same in either byte order.
    const std::string lock = "od -An -tx4 -N4 -j$((4096 + 4 * 553)) " + card.folder + "/shared-memory";
    // Stopped this early, the program leaves the lock taken; the longer run below gets far enough
    // to free it.
    run("--bare --dip 9 --stop-at '- Safe Mode'");
    EXPECT_EQ(host(lock), " ffffffff\n");
    run("--bare --dip 9 --seconds 25");
    EXPECT_EQ(host(lock), " 00000000\n");

    std::ofstream(card.folder + "/start") << "text through-the-pools\nreboot\n";
    // sed drops everything before the marker and quits at the next loader banner, so the banner of
    // the first start can't satisfy the check.
    const std::string text = host(loader + " --fast | sed '/through-the-pools/,$!d; /Tilo loader/q'");
    EXPECT_TRUE(text.ends_with("Tilo loader: version 1.008\n")) << text;
}

TEST_F(LoaderProgram, AfterAPanicTheBannerComesAgain) {
    std::string keys;
    for (int i = 0; i < 300; ++i) keys += "test ipi\r";  // until no interrupt vector is left
    const std::string text =
        host(loader + " --fast --prompt | sed '/END OF LINE/,$!d; /Tilo loader/q'", keys);
    EXPECT_HAS(text, "performing software initiated hardware reset\nTilo loader: version 1.008\n");
}

TEST_F(LoaderProgram, BootsFromTheNetworksFolderOnly) {
    run("--seconds 0.1");
    host("mkdir " + card.folder + "/tftp && cp " + build_path("boot/runtime") + " " + card.folder +
         "/tftp/new");
    // Both paths lead to the same existing file, so the first one can't fail for want of a file.
    const std::string text = run("--prompt --stop-at 'mpi_init'", "boot tftp:../tftp/new\nboot tftp:new\n");
    EXPECT_HAS(text, "COULD NOT OPEN FILE[tftp:../tftp/new]");
    EXPECT_HAS(text, "Device tree pointer: [0x0]");

    // Opening the stream is enough to leave an empty file, whatever it held before.
    std::ofstream(card.folder + "/flash");
    EXPECT_HAS(run(""), "no system.conf. --fresh makes a new card.\n");
}

TEST_F(LoaderProgram, TwoCommandLinesMeet) {
    // One loader runs for each core, on the same card folder, with its output in the file zero or
    // one. shown waits up to 20 seconds for a text in such a file, so each side types its next
    // command only when the output shows that the time has come.
    const std::string script = "loader='" + loader + " --prompt'; cd " + card.folder + R"(
        $loader --fast --seconds 0.1 >/dev/null 2>&1 </dev/null
        shown() { timeout 20 sh -c "until grep -qs '$2' $1; do sleep 0.02; done"; }
        { printf 'test bsp\rtest message 0\rtest int\r'; shown one 'core 1$'; printf 'mpi test2 3000\renv show ZERO\r'
          shown zero 'received message'; printf 'md.l d0100300 1\rquit\r'
        } | $loader --stop-at Exiting >zero &
        shown zero 'turn on interrupt'
        { printf 'mpi test2 3000\r'; shown zero 'ZERO is not set'; printf 'shm send hello\rquit\r'
        } | $loader --core 1 --stop-at Exiting >one
        wait; cat zero)";
    const std::string text = host("bash", script);
    EXPECT_HAS(text, "received message[6]:\n\thello\n");
    // 0x1770 is 6000, the sum of the 3000 given to mpi test2 on each core.
    EXPECT_HAS(text, "d0100300: 00001770");
}

TEST_F(LoaderProgram, CoreOneStartsAgainAfterItHasDiedWhileItLoaded) {
    // The files loaded and waited hold back the keys of core 0: it takes lock 553 only after the
    // waiting core 1 has finished, and quits only after another core 1 has waited for it. $! is
    // the last process of a pipeline, so kill -9 hits the loader that holds the lock, which gets
    // no chance to free it.
    const std::string script = "cd " + card.folder + "; loader='" + loader + R"( --fast'
        $loader --seconds 0.1 >/dev/null 2>&1 </dev/null
        { timeout 60 sh -c 'until [ -e loaded ]; do sleep 0.02; done'; printf 'mpi test1 lock 553\r'
          timeout 60 sh -c 'until [ -e waited ]; do sleep 0.02; done'; printf 'quit\r'
        } | $loader --prompt --stop-at Exiting >zero &
        until grep -qs '=>' zero; do sleep 0.02; done
        $loader --core 1 --stop-at 'LOADING KERNEL' >/dev/null && $loader --core 1 --stop-at 'TRANSFER CONTROL'
        printf 'mpi test1 lock 553\r' | $loader --core 1 --prompt >holder & holder=$!
        until grep -qs 'Lock semaphore' holder; do sleep 0.02; done
        $loader --core 1 --stop-at 'end decompress' >waiting & waiting=$!
        until grep -qs 'Waiting for the flash lock' waiting; do sleep 0.02; done
        kill -9 $holder; wait $waiting; cat waiting
        touch loaded
        until grep -qs 'Lock semaphore' zero; do sleep 0.02; done
        $loader --core 1 --stop-at 'Waiting for the flash lock'
        touch waited
        wait)";
    const std::string text = host("bash", script);
    EXPECT_HAS(text, "TRANSFER CONTROL");
    EXPECT_HAS(text, "end decompress");
    EXPECT_HAS(text, "Waiting for the flash lock");
}

}  // namespace tilo

/*
 * Runs each start in a forked child and reads its end from the exit status. What the body changes
 * in memory is lost with the child; the folder stays.
 */
#include "tests/support/storage/power.h"

#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "board/host/code_place.h"
#include "tests/support/host.h"

namespace mv {

// Shares the exit status with the end, so values of End must stay below 0x40.
constexpr int FAILED = 0x40;

PowerTest::PowerTest() { card.folder = new_folder(); }

PowerTest::~PowerTest() { std::filesystem::remove_all(card.folder); }

board::End PowerTest::start(Body body) {
    // Otherwise the child would inherit buffered output and print it a second time.
    fflush(nullptr);
    const pid_t process = fork();
    if (process == 0) {
        alarm(HANGS_AFTER_S);
        const int end = int(end_of(std::move(body)));
        const std::string text = lines();
        if (const size_t panic = text.find("panic["); panic != text.npos)
            puts(board::with_code_places(text.substr(panic - std::min<size_t>(panic, 3'000), 20'000)).c_str());
        // _exit doesn't flush the streams.
        fflush(nullptr);
        _exit(end | (HasFailure() ? FAILED : 0));
    }
    int status = 0;
    waitpid(process, &status, 0);
    if (WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL) return KILLED;
    EXPECT_TRUE(WIFEXITED(status) && !(WEXITSTATUS(status) & FAILED)) << "See the messages above.";
    return board::End(WEXITSTATUS(status) & ~FAILED);
}

}  // namespace mv

// Clients of a card die at random moments, one after the other, each amid something else. None of them may be
// noticed by the next. KILLED_CLIENTS=1000 kills that many.
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <csignal>
#include <ctime>
#include <fstream>

#include "mpi/shm.h"
#include "tests/support/host.h"
#include "tests/support/started_card.h"
#include "tests/support/texts.h"
#include "tools/soak/dice.h"
#include "tools/soak/judges.h"
#include "tools/talk.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using std::to_string;
using std::chrono::steady_clock, std::chrono::nanoseconds, std::chrono::milliseconds;
using tools::Words;

class DyingClients : public StartedCard {
  protected:
    DyingClients() { card.time_limit = 0; }

    std::string path(const std::string& name) const { return card.folder + "/" + name; }
    std::string file_with(const std::string& name, const std::string& content) const {
        std::ofstream(path(name), std::ios::binary) << content;
        return path(name);
    }

    // Each is a process of its own, and says what ./talk prints.
    struct Death {
        int signal;
        nanoseconds after;
    };
    // Runs the commands in a forked child, one after the other, and returns what they print. The
    // first one that is refused ends the list: the rest is not sent, and "refused: " with the
    // reason closes the text. The clients share one file of answers, so they have to run one at a
    // time. A client that is killed leaves that file cut off or, if it dies before it opens it,
    // with the answers of the one before: what it returns then means nothing.
    std::string client(const std::vector<Words>& commands, const Death* death = nullptr) const {
        const std::string answers = path("answers");
        const pid_t process = fork();
        if (process == 0) {
            // Armed in the child, since timers are not passed on by fork, and before any work, so
            // that the delay also covers the opening of the file and the connection.
            if (death) die(*death);
            std::ofstream file(answers);
            try {
                for (const Words& command : commands) file << tools::talk_to(card.folder, command);
            } catch (const std::exception& error) {
                file << "refused: " << error.what();
            }
            // Closed by hand, since _exit runs no destructors and what is still buffered would be
            // lost. _exit also keeps the child from running the exit handlers of the test program
            // it is a copy of.
            file.close();
            _exit(0);
        }
        waitpid(process, nullptr, 0);
        return file_bytes(answers);
    }
    // Returns at once: the signal comes later, in the middle of whatever the process is doing by
    // then.
    static void die(const Death& death) {
        sigevent event{};
        event.sigev_notify = SIGEV_SIGNAL;
        event.sigev_signo = death.signal;
        timer_t timer;
        // The empty interval makes it ring once. The extra nanosecond is there because a time of
        // zero would disarm the timer: a delay of 0 becomes 0 s and 1 ns, one of 2,500,000 ns
        // becomes 0 s and 2,500,001 ns.
        const itimerspec when = {
            {}, {death.after.count() / 1'000'000'000, death.after.count() % 1'000'000'000 + 1}};
        if (timer_create(CLOCK_MONOTONIC, &event, &timer) || timer_settime(timer, 0, &when, nullptr)) abort();
    }

    // The card and its clients are two processes, which wait for each other.
    enum Stage { STARTING, STARTED, WALLS_SENT, WALLS_SEEN, WALLS_SENT_AGAIN };
    // Mapped before main, hence before any fork, and shared: every process of the test sees the
    // same variable. A new mapping is filled with zeros, which is STARTING.
    static inline std::atomic<Stage>& stage = *static_cast<std::atomic<Stage>*>(
        mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
};

// The locks whose byte does not read as zero, in ascending order, so that two lists can be
// compared as they are. The byte of lock 3 is at 0xD000000C.
std::vector<u32> held_locks() {
    std::vector<u32> held;
    for (u32 lock = 0; lock < mpi_get_system_regions(); ++lock)
        if (shm_read(to_pointer<u8>(0xD0000000 + 4 * lock))) held.push_back(lock);
    return held;
}

TEST_F(DyingClients, LeaveNothingToTheNext) {
    const unsigned kills = number_from_environment("KILLED_CLIENTS", 10);
    host("cd " + card.folder + " && mcopy -i compactflash ::IMAGE_1.BMP ::FONT_1.KNT .");
    const std::string some_file = file_with("some", std::string(150'000, 's')), received = path("received"),
                      long_request = file_with(
                          "long", "{\"input_id\":5,\"name\":\"Long\"" + std::string(100'000, ' ') + "}");
    // Puts back what the works below change on outputs 1 to 4 and at input 5. It is sent before
    // the first census and again after the last death, so both see the same walls.
    const std::vector<Words> walls = {{"layout", "1", "demo"}, {"layout", "2", "2x2"}, {"layout", "3", "3x3"},
                                      {"layout", "4", "4x4"},  {"name", "5", "Five"},  {"tally", "5", "off"}};
    // Each of them also runs to its end once before the first census. What they leave behind for
    // good, such as the file SOME on the card, is therefore there in both.
    const Words works[] = {{"layout", "1", "4x4"},
                           {"layout", "2"},
                           {"source", "4", "1", "7"},
                           {"name", "5", "Somebody"},
                           {"tally", "5", "red"},
                           {"rpc", "set.input.name", long_request},
                           {"updates"},
                           {"alarms"},
                           {"set", "clearEthernetStats", "1", "1", "1"},
                           {"ls"},
                           {"get", "IMAGE_1.BMP", received},
                           {"put", some_file, "SOME"},
                           {"load", "image_8", path("IMAGE_1.BMP")},
                           {"load", "font_12", path("FONT_1.KNT")},
                           {"thumbnail", "3", received},
                           {"time"},
                           {"text", "good night"},
                           {"regions"}};

    // The right answers to these are not written down here but learnt from the card before the
    // first death.
    const std::vector<Words> resolutions = {{"get", "videoResolution", "2"},
                                            {"get", "videoResolution", "35"}},
                             losses = {{"alarms", "video loss"}};
    std::string known_resolutions, known_losses;
    // One client asks all five groups of questions in one go. The name and the file depend on the
    // number, so that an answer left over from an earlier round does not pass. The known answers
    // are copied at each call and must have been learnt before the first.
    const auto judge_answers = [&](unsigned number) {
        const std::string n = to_string(number), file = file_with("next", repeated(number % 50, n));
        std::vector<std::pair<std::vector<Words>, std::string>> questions = {
            {{{"name", "30", n}, {"rpc", "get.input.name", R"({"input_id":30})"}},
             R"({"id":1,"error":null,"result":{"name":")" + n + "\"}}\n"},
            {{{"put", file, "NEXT"}, {"get", "NEXT", received}}, ""},
            {resolutions, known_resolutions},
            {losses, known_losses},
            {{{"thumbnail", "3", path("picture")}}, ""}};
        // Another question comes first after each death: number 7 begins with the third group, the
        // resolutions. The expected text is put together in the same order.
        std::rotate(questions.begin(), questions.begin() + number % 5, questions.end());
        std::vector<Words> commands;
        std::string expected;
        for (const auto& [asked, answer] : questions) {
            commands.insert(commands.end(), asked.begin(), asked.end());
            expected += answer;
        }
        EXPECT_EQ(client(commands), expected);
        EXPECT_EQ(file_bytes(received), file_bytes(file));
        // Of the thumbnail only the size is judged, as its content may change.
        EXPECT_EQ(file_bytes(path("picture")).size(), 172'854u);
    };

    // Runs in the process of the clients: first all works undisturbed, to learn durations and
    // answers, then the deaths, then the walls again for the second look.
    const auto play = [&] {
        while (stage != STARTED) usleep(10'000);
        EXPECT_EQ(client(walls), "");
        std::vector<nanoseconds> durations;
        for (const Words& work : works) {
            const auto start = steady_clock::now();
            client({work});
            durations.push_back(steady_clock::now() - start);
        }
        known_resolutions = client(resolutions);
        known_losses = client(losses);
        judge_answers(0);
        EXPECT_EQ(client(walls), "");
        const std::string regions = client({{"regions"}});
        // From here until WALLS_SEEN no client may run, or the card would take its census while
        // something changes.
        stage = WALLS_SENT;
        while (stage != WALLS_SEEN) usleep(10'000);

        tools::Dice dice(number_from_environment("KILL_SEED", 1));
        // Ends at the first failure, so that the trace names the death after which it was noticed.
        for (unsigned number = 1; number <= kills && !HasFailure(); ++number) {
            const size_t n = dice.below(std::size(works));
            // Two of the four choices are SIGKILL, which no process can catch. The moment lies
            // within the time the work took undisturbed: one of 40 ms is hit between 0 and just
            // below 40 ms. If the work is faster this time, the client may finish before its
            // signal.
            const Death death = {dice.of({SIGKILL, SIGKILL, SIGINT, SIGTERM}),
                                 nanoseconds(dice.below(durations[n].count()))};
            SCOPED_TRACE(to_string(number) + ": signal " + to_string(death.signal) + " after " +
                         to_string(death.after.count() / 1000) + " us of " +
                         to_string(durations[n].count() / 1000) + " in " + testing::PrintToString(works[n]));
            client({works[n]}, &death);
            judge_answers(number);
        }
        EXPECT_EQ(client(walls), "");
        EXPECT_EQ(client({{"regions"}}), regions);
        stage = WALLS_SENT_AGAIN;
    };
    // Ends a process that waits for a stage that never comes: after 120 s with 10 kills. Alarms
    // are not passed on by fork, so the child sets its own.
    alarm(100 + 2 * kills);
    const pid_t clients = fork();
    if (clients == 0) {
        alarm(100 + 2 * kills);
        play();
        stage = WALLS_SENT_AGAIN;
        // Failures in the child are unknown to the parent's test; the exit status is what carries
        // them over.
        _exit(HasFailure());
    }

    start([&] {
        alarm(100 + 2 * kills);
        // The two seconds after the stage let the card finish what the last client set off, before
        // anything is counted.
        const auto reach = [](Stage next) {
            while (stage != next) sleep_ms(10);
            sleep_s(2);
        };
        stage = STARTED;
        reach(WALLS_SENT);
        // All three are taken before WALLS_SEEN, which sets the clients going again.
        const tools::Census census = tools::take_census();
        const tools::Walls pictures = tools::look_at_walls();
        const std::vector<u32> locks = held_locks();
        stage = WALLS_SEEN;
        reach(WALLS_SENT_AGAIN);
        EXPECT_EQ(tools::compare(census, tools::take_census()), tools::Findings());
        EXPECT_EQ(tools::compare_walls(pictures, new_folder()), tools::Findings());
        EXPECT_EQ(locks, held_locks());
    });
    int status = 0;
    // A child that its alarm has ended gives a status other than 0 as well.
    waitpid(clients, &status, 0);
    EXPECT_EQ(status, 0) << "See the messages above.";
}

}  // namespace
}  // namespace mv

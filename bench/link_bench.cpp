/*
 * Times a message to another process and back. The first use forks: the child runs the firmware's
 * side of the channel and returns whatever comes, while this process asks through a Peer and
 * compares the answer.
 */
#include <benchmark/benchmark.h>
#include <signal.h>
#include <sys/prctl.h>
#include <unistd.h>

#include "board/host/pace.h"
#include "mpi/channel_client.h"
#include "tools/peer.h"
#include "zyk/clock.h"

namespace mv {
namespace {

constexpr u32 CHANNEL = 5, LONGEST = 65535;

[[noreturn]] void send_everything_back() {
    static Mpi_channel_client client;
    static u8 buffer[LONGEST];
    board::pace_keep();
    mpi_init();
    utils_init();
    mpi_channel_client_open(&client, CHANNEL, LONGEST, buffer);
    for (;;) {
        const int length = mpi_channel_client_wait(&client);
        mpi_channel_client_send(&client, u32(length), buffer);
    }
}

// The firmware goes on in a process of its own; this one plays the other core.
tools::Peer& other_core() {
    static tools::Peer* const peer = [] {
        if (fork() == 0) {
            // The child's loop has no end, so it is to be killed when its parent goes.
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            send_everything_back();
        }
        return new tools::Peer(board::core_link());
    }();
    return *peer;
}

void message_there_and_back_between_two_processes(benchmark::State& state) {
    const std::string message(size_t(state.range(0)), 'x');
    tools::Peer& peer = other_core();
    for (auto _ : state)
        if (peer.ask(CHANNEL, message) != message) state.SkipWithError("it came back changed");
}
// Real time, because the child's share of the work does not show in this process's processor time.
BENCHMARK(message_there_and_back_between_two_processes)->Arg(1024)->Arg(LONGEST)->UseRealTime();

}  // namespace
}  // namespace mv

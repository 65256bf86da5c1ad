// Another process fetches all nine alarm tables. The aim is one frame of the card, 16 ms.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include "snmp/object_list.h"
#include "tests/support/host.h"
#include "tools/agent.h"

namespace mv {
namespace {

// The card is the other process here: the one that ./run starts.
void nine_alarm_tables(benchmark::State& state) {
    const std::string folder = new_folder();
    const std::string process = host(build_path("card") + " --fast --seconds 600 --card " + folder +
                                     " </dev/null >/dev/null 2>&1 & echo $!");
    while (!board::CoreLink::is_up(folder)) usleep(1000);
    board::CoreLink link(folder, board::CoreLink::JOIN);
    const tools::Turn turn(link);
    tools::Peer peer(link);
    const auto fetch = [&] {
        for (const unsigned table : ALARM_TABLES) tools::alarm_table(peer, table);
    };
    fetch();  // the first waits until the firmware has started
    for (auto _ : state) fetch();
    host("kill " + process + "rm -r " + folder);
}
BENCHMARK(nine_alarm_tables)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(50);

}  // namespace
}  // namespace mv

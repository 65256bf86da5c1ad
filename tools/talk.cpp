// Talks to a running card as its other core does: talk FOLDER COMMAND [ARGUMENT]...
#include <cstdio>
#include <stdexcept>

#include "tools/peer.h"

using tools::Peer;

static void text(Peer& peer, char** arguments) {
    const std::string text = *arguments;
    peer.send(0, {text.c_str(), text.size() + 1});  // with its end
    peer.wait_until_read(0);
}

static void regions(Peer& peer, char**) {
    constexpr const char* cores[] = {"", "0", "1", "0, 1"};
    std::printf("%6s  %-26s %8s  %-7s  %s\n", "handle", "name", "bytes", "open on", "news from");
    for (const Peer::Region& r : peer.regions())
        std::printf("%6u  %-26s %8u  %-7s  %s\n", r.handle, r.name.c_str(), r.length, cores[r.opened_by & 3],
                    cores[r.written_by & 3]);
}

struct Command {
    const char *name, *arguments;
    int count;
    const char* text;
    void (*run)(Peer& peer, char** arguments);
};
// clang-format off
static constexpr Command commands[] = {
    {"text",    "TEXT", 1, "prints TEXT on the card's console",  text},
    {"regions", "",     0, "lists the memory that both cores share", regions},
};
// clang-format on

static int help() {
    std::puts("Talks to the card that ./run has started, as the processor's other core does.");
    for (const Command& command : commands)
        std::printf("  ./talk %-7s %-5s %s\n", command.name, command.arguments, command.text);
    return 64;
}

int main(int argc, char** argv) try {
    for (const Command& command : commands) {
        if (argc != 3 + command.count || std::string(argv[2]) != command.name) continue;
        if (!board::CoreLink::is_up(argv[1])) throw std::runtime_error("No card runs in that folder.");
        board::CoreLink link(argv[1], board::CoreLink::JOIN);
        Peer peer(link);
        command.run(peer, argv + 3);
        return 0;
    }
    return help();
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}

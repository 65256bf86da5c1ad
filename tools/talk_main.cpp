// The program behind ./talk: talk FOLDER COMMAND [ARGUMENT]...
#include <cstdio>

#include "tools/talk.h"

using namespace tools;

int main(int argc, char** argv) try {
    const Words words(argv + std::min(argc, 2), argv + argc);
    if (!talk_knows(words)) return std::fputs(talk_help().c_str(), stdout), 64;
    if (!board::CoreLink::is_up(argv[1]))
        throw std::runtime_error("No card is running there; ./run starts one.");
    const Turn turn(argv[1]);
    board::CoreLink link(argv[1], board::CoreLink::JOIN);
    Peer peer(link);
    peer.drop_unread();
    std::fputs(talk(peer, words).c_str(), stdout);
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}

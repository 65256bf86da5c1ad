// The program behind ./talk: talk FOLDER COMMAND [ARGUMENT]...
#include <cstdio>

#include "tools/talk.h"

using namespace tools;

int main(int argc, char** argv) try {
    const Words words(argv + std::min(argc, 2), argv + argc);
    if (!talk_knows(words)) {
        std::fputs(talk_help(words).c_str(), stdout);
        return 64;
    }
    std::fputs(talk_to(argv[1], words).c_str(), stdout);
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}

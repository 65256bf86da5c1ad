// The program behind ./look: look FOLDER [OUTPUT [FILE]]
#include "board/host/look.h"

#include <cstdio>
#include <cstdlib>
#include <stdexcept>

#include "tools/png_file.h"

using namespace board;

// Sends the output's number, counted from 0, and receives width and height, then the pixels. If
// any of these transfers fails, it throws.
static Picture look_at(const std::string& folder, unsigned output) {
    const LookAddress address(folder);
    const LookConnection card(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0), 10);
    if (connect(card.fd, address.get(), sizeof address.name) != 0)
        throw std::runtime_error("No card is running there; ./run starts one.");
    unsigned size[2];
    if (card.put(&output, sizeof output) && card.get(size, sizeof size)) {
        Picture picture(size[0], size[1]);
        if (card.get(picture.pixels.data(), picture.pixels.size() * sizeof(Rgb))) return picture;
    }
    throw std::runtime_error("The card doesn't answer.");
}

static int help() {
    std::puts("Writes what an output of the card that ./run has started shows, as a PNG file.");
    std::puts("  ./look [--card DIR] [OUTPUT [FILE]]    outputs count from 1; by default 1, to wall.png");
    // Becomes the exit status, so a wrong command line differs from a failure, which gives 1.
    return 64;
}

int main(int argc, char** argv) try {
    char* end = nullptr;
    const long output = argc > 2 ? std::strtol(argv[2], &end, 10) : 1;
    // With no OUTPUT given, end stays null. An empty word reads as 0 and is refused as below 1.
    // The last test refuses what an int can't hold: 4294967297 would otherwise be cut to 1.
    if (argc < 2 || argc > 4 || (end && *end) || output < 1 || output != int(output)) return help();
    const Picture picture = look_at(argv[1], output - 1);
    if (picture.empty()) throw std::runtime_error("Output " + std::to_string(output) + " shows no picture.");
    write_png(picture, argc > 3 ? argv[3] : "wall.png");
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}

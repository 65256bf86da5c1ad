#include "board/host/look.h"

#include "board/card.h"
#include "board/fpga/outputs/output_picture.h"

namespace board {

static int listen_in(const std::string& folder) {
    const LookAddress address(folder);
    unlink(address.name.sun_path);  // that of an earlier start
    const int listener = socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (bind(listener, address.get(), sizeof address.name) != 0 || listen(listener, SOMAXCONN) != 0)
        std::perror("Nobody can look at this card");
    return listener;
}

void look_answer() {
    if (card_options().folder.empty() || card_options().core) return;
    static const int listener = listen_in(card_options().folder);
    const int caller = accept(listener, nullptr, nullptr);
    if (caller < 0) return;
    const LookConnection connection(caller, 1);
    unsigned output;
    if (!connection.get(&output, sizeof output)) return;
    const Picture picture = output_picture(output);
    const unsigned size[] = {picture.width, picture.height};
    if (connection.put(size, sizeof size))
        connection.put(picture.pixels.data(), picture.pixels.size() * sizeof(Rgb));
}

}  // namespace board

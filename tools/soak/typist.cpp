// Somebody at the console who reads the menus as they come, opens what is harmless and answers at random.
#include <sstream>
#include <utility>

#include "board/chips/duart.h"
#include "bsp/serial/serial_ports.h"
#include "sw/menus/menu.h"
#include "tools/patterns.h"
#include "tools/side_by_side.h"
#include "tools/soak/operators.h"

namespace tools {
namespace {

// The labels of harmless items. Others write registers, remove files, reset, or change the walls for good, or
// have whole requests printed, which the line takes seconds for.
constexpr const char* HARMLESS =
    "(Dump|Show|show|Print|Profile|Check|Display|Set UMD|Set Re|Set one|Frame Sync|Under "
    "Monitor)(?!.*(labels|Commands)).*|"
    ".* (Debug|Theme)|Engineering/Debug|Network Configuration|Compact Flash Menu|GPIO System|Test Font|"
    "Video Input CRC|Retimer Status|DisplayPort TX Testing|global time value|Summary Dump";

bool shows_menu(const Workshop& w) { return w.screen.find("(X) Exit") != w.screen.npos; }

// Lines that were typed ahead of a slow page would choose any item. So this types signs and takes them back
// until a prompt has shown the last one; pages that wait for a key may swallow some. Some print for minutes.
void wait_for_prompt(const Workshop& w) {
    constexpr unsigned REST_MS = 15, PATIENCE = 20, MOST_TRIES = 200;
    for (unsigned tries = 0; tries < MOST_TRIES; ++tries) {
        const std::string sign(1, "~^_`|"[tries % 5]);
        board::duart_type(0, sign + "\b");
        size_t shown = 0;
        for (unsigned quiet = 0; quiet < PATIENCE; ++quiet) {
            SideBySide::pause_ms(REST_MS);
            if (w.screen.find(sign + "\b \b") != w.screen.npos) return;
            if (std::exchange(shown, w.screen.size()) != w.screen.size()) quiet = 0;
        }
        const bool all_read = !board::duart_keys_wait(0) && !mv::serial_port_rx_count(mv::MENU_PORT);
        if (tries && all_read) return;  // a prompt that shows nothing
    }
    throw LinkError("The menus read no keys. They show:\n" + w.screen);
}

void type_line(Workshop& w, const std::string& line) {
    w.screen.clear();
    board::duart_type(0, line + "\r");
    wait_for_prompt(w);
}

// A page asks for what it needs, or waits for a key.
void answer_until_menu(Workshop& w, Dice& dice) {
    for (unsigned answers = 0; !shows_menu(w); ++answers) {
        if (answers == 200) throw LinkError("The menus do not come back. They show:\n" + w.screen);
        type_line(w, dice.one_in(8) ? dice.of({"", "x", "-1", "99999999999", "1\b\b2"})
                                    : std::to_string(dice.one_in(2) ? dice.between(1, 4) : dice.up_to(70)));
    }
}

std::vector<std::string> harmless_items(const std::string& screen) {
    std::vector<std::string> numbers;
    std::istringstream lines(screen);
    for (std::string line; std::getline(lines, line, '\r');) {
        unsigned number;
        int label = 0;
        std::sscanf(line.c_str(), " (%u) %n", &number, &label);
        if (label && matches(line.substr(label, 80), HARMLESS)) numbers.push_back(std::to_string(number));
    }
    return numbers;
}

}  // namespace

void walk_menus(Workshop& w, Dice& dice) {
    type_line(w, "");  // the menu once more
    for (unsigned steps = 1 + dice.up_to(24); steps > 0; --steps) {
        answer_until_menu(w, dice);
        const std::vector<std::string> items = harmless_items(w.screen);
        type_line(w, items.empty() || dice.below(items.size() + 2) < 2 ? "x" : dice.of(items));
    }
    answer_until_menu(w, dice);
}

}  // namespace tools

// Somebody at the console who reads the menus as they come, opens what is harmless and answers at random.
#include <algorithm>
#include <sstream>

#include "board/chips/duart.h"
#include "tools/side_by_side.h"
#include "tools/soak/operators.h"

namespace tools {
namespace {

// How the labels of harmless items begin. No others are chosen: they write registers, format or reset.
constexpr std::string_view HARMLESS[] = {
    "Network Configuration",
    "Display Subsystem",
    "Under Monitor",
    "Engineering/Debug",
    "Dump ",
    "Show ",
    "Print ",
    "Set UMD",
    "Set Resolution",
    "Set Refresh Rate",
};

bool shows_menu(const Workshop& w) { return w.screen.find("(X) Exit") != w.screen.npos; }

void type_line(Workshop& w, const std::string& line) {
    w.screen.clear();
    board::duart_type(0, line + "\r");
    for (unsigned rests = 0; rests < 10 && !shows_menu(w); ++rests) SideBySide::pause_ms(20);
}

// A page asks for what it needs, or waits for a key.
void answer_until_menu(Workshop& w, Dice& dice) {
    for (unsigned answers = 0; !shows_menu(w); ++answers) {
        if (answers == 200) throw LinkError("The menus do not come back. They show:\n" + w.screen);
        type_line(w, dice.one_in(8) ? dice.of({"", "x", "-1", "99999999999", "1\b\b2"})
                                    : std::to_string(dice.up_to(70)));
    }
}

std::vector<std::string> harmless_items(const std::string& screen) {
    std::vector<std::string> numbers;
    std::istringstream lines(screen);
    for (std::string line; std::getline(lines, line, '\r');) {
        unsigned number;
        int label = 0;
        std::sscanf(line.c_str(), " (%u) %n", &number, &label);
        const auto begins = [&](std::string_view words) { return line.substr(label).starts_with(words); };
        if (label && std::ranges::any_of(HARMLESS, begins)) numbers.push_back(std::to_string(number));
    }
    return numbers;
}

}  // namespace

void walk_menus(Workshop& w, Dice& dice) {
    type_line(w, "");  // the menu once more
    for (unsigned steps = 1 + dice.up_to(12); steps > 0; --steps) {
        answer_until_menu(w, dice);
        const std::vector<std::string> items = harmless_items(w.screen);
        type_line(w, items.empty() || dice.one_in(4) ? "x" : dice.of(items));
    }
    answer_until_menu(w, dice);
}

}  // namespace tools

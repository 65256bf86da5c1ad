// What the card's two programs share: one table of options, and how they end. `loader` starts where the card
// starts and hands over to `card`, which is the runtime alone.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "board/boot/boot_monitor.h"
#include "board/card.h"

namespace board {

struct Options {
    CardOptions card{.folder = "card", .product = 8, .time_limit = 0};
    bool fast = false, fresh = false, bare = false, prompt = false;
    bool released = false;  // this is core 1, started by core 0's loader
    std::string stop_at;
    std::vector<std::string> arguments;  // more of them for the runtime's main
    std::vector<std::string> again;      // the options that hold for the next program
    std::optional<HandedProgram> handed;
};
Options parse_options(char** argv);

void take_folder(const Options& options);
[[noreturn]] void refuse(const std::string& why);
[[noreturn]] void leave(int code);

std::string program_path(const std::string& name);  // of "card" or "loader"
// Replaces this process by that program, with the same card and what is left of its time.
[[noreturn]] void start_program(const std::string& name, const Options& options,
                                const std::optional<HandedProgram>& handed = {});
[[noreturn]] void finish(End end, const Options& options, const std::string& started_first);

}  // namespace board

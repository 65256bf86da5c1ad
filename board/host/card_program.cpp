// The program `card`: the runtime on a virtual card, by itself or as the loader has handed it over.
#include "board/host/card_folder.h"
#include "board/host/program.h"
#include "board/host/terminal.h"
#include "tools/start_player.h"
#include "zyk/kernel.h"

using namespace board;

static void power_up(void* argument) {
    const Options& options = *static_cast<Options*>(argument);
    HandedProgram program = options.handed
                                ? *options.handed
                                : HandedProgram{0, 0, {"runtime"}, card_environment(options.card), true};
    // Arguments of the command line go behind those already there, so "runtime" or the handed
    // program's own stay in front. The count passed below is taken after this.
    program.arguments.insert(program.arguments.end(), options.arguments.begin(), options.arguments.end());
    char** environment = card_low_copy(program.environment);
    mv::entry(int(program.arguments.size()), card_low_copy(program.arguments), environment, nullptr,
              reinterpret_cast<void*>(uintptr_t(program.device_tree)));
}

// The folder is taken before the start file is played or the card runs, as both use it. `joins`
// has to be set before card_run gets the options, and `options` must outlive that call, since
// power_up works through a pointer to it.
int main(int, char** argv) {
    Options options = parse_options(argv);
    if (options.card.core) refuse("The runtime runs on core 0 only.");
    options.card.joins = options.handed.has_value();
    take_folder(options);
    if (!options.bare) tools::play_start_file(options.card.folder);
    terminal_open(!options.fast, options.stop_at);
    const End end = card_run(options.card, power_up, &options);
    terminal_close();
    finish(end, options, options.handed ? "loader" : "card");
}

// The program `loader`: one core of a virtual card from its reset on. Core 1 is a process of its own.
#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>

#include "board/chips/duart.h"
#include "board/host/card_folder.h"
#include "board/host/core_link.h"
#include "board/host/program.h"
#include "board/host/terminal.h"
#include "dualcores/mpc8641d/tilo/main.h"
#include "mpi/mpi.h"

using namespace board;

static Options options;
static std::optional<HandedProgram> runtime;

// Core 0 stands still meanwhile: one of the two orders that the card allows, and the same at every start.
static void run_core_1() {
    const std::string loader = program_path("loader"), console = card_file(options.card, "console-1"),
                      product = std::to_string(options.card.product);
    const pid_t child = fork();
    if (child) return void(waitpid(child, nullptr, 0));
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    dup2(open("/dev/null", O_RDONLY), STDIN_FILENO);
    dup2(open(console.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0666), STDOUT_FILENO);
    dup2(STDOUT_FILENO, STDERR_FILENO);
    execl(loader.c_str(), "loader", "--released", "--core", "1", "--fast", "--seconds", "60", "--card",
          options.card.folder.c_str(), "--product", product.c_str(), nullptr);
    _Exit(1);
}

static void on_program(const HandedProgram& program) {
    if (program.is_runtime && options.card.core == 0) {
        runtime = program;
    } else {
        std::printf("The card can't run the program at %08x. Its device tree is at %08x, and it gets:\n",
                    program.entry, program.device_tree);
        for (const auto& texts : {program.arguments, program.environment})
            for (const std::string& text : texts) std::printf("    %s\n", text.c_str());
    }
    card_end(End::LEFT);
}

static void on_kernel(const HandedKernel& kernel) {
    std::ofstream(card_file(options.card, "linux.dtb"), std::ios::binary) << kernel.blob;
    std::printf("The card can't run the kernel at %08x. Its device tree at %08x is saved as linux.dtb.\n",
                kernel.entry, kernel.device_tree);
    card_end(End::LEFT);
}

static void on_strobe() {  // where a loader holds no lock
    if (options.released && clock_now > 5 * TICKS_PER_S) card_end(End::LEFT);
}

// The next program of core 1 gives back what this one holds when it is killed.
static void on_lock(uint32_t lock, bool taken) {
    taken ? core_link().note_held(lock) : core_link().strike_held(lock);
}

// Another one may end with the lock that this one waits for.
static void free_left_locks() {
    static auto* const again = new Event(free_left_locks);
    core_link().free_left_locks();
    again->in(TICKS_PER_S / 10);
}

static void power_up(void*) {
    const LoaderArguments arguments = boot_monitor_start(card_environment(options.card));
    if (!boot_monitor_has("system.conf") && !options.prompt) {
        terminal_close();
        const bool has_runtime = boot_monitor_has("spartan") && boot_monitor_has("tav_top");
        refuse("This card's flash has no system.conf. --fresh makes a new card" +
               std::string(has_runtime ? ", --no-loader starts this one." : "."));
    }
    if (options.card.core) free_left_locks();
    if (options.prompt) duart_type(options.card.core, "\n");  // stops the countdown, and means nothing more
    tilo::entry(0, nullptr, arguments.environment, arguments.auxiliary);
}

int main(int, char** argv) {
    options = parse_options(argv);
    options.card.joins = options.card.core != 0;
    if (!options.card.joins)
        take_folder(options);
    else if (!CoreLink::is_up(options.card.folder))
        refuse("No card runs in " + options.card.folder + ".");
    core_link_unnoticed = options.released;
    if (options.card.core) mv::mpi_lock_witness = on_lock;
    boot_hooks() = {on_program, on_kernel, run_core_1, on_strobe, {}, {}};

    terminal_open(!options.fast, options.stop_at, options.card.core, options.prompt || isatty(STDIN_FILENO));
    const End end = card_run(options.card, power_up, nullptr);
    terminal_close();
    if (runtime) start_program("card", options, runtime);
    if (options.released) leave(0);
    finish(end, options, "loader");
}

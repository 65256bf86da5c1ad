// A card as the boot monitor leaves it, with the loader started up to its configuration. The console is
// CardTest's. `files`, by their whole paths, come before a new card's boot files.
#pragma once
#include <fstream>
#include <map>

#include "board/boot/boot_monitor.h"
#include "board/host/card_folder.h"
#include "dualcores/mpc8641d/tilo/main.h"
#include "tests/support/card_test.h"
#include "tests/support/host.h"

namespace tilo {

inline std::string boot_file(const std::string& name) { return file_bytes(build_path("boot/" + name)); }

class LoaderTest : public CardTest {
  protected:
    // The body runs after tilo_start, on an empty console; it calls core_bring_up for the shared memory.
    board::End end_of_loader(Body body) {
        board::boot_hooks().file = [this](const std::string& path) {
            if (files.contains(path)) return std::optional(files[path]);
            const bool made = path.starts_with("comp:") && !boot_file(path.substr(5)).empty();
            return made ? std::optional(boot_file(path.substr(5))) : std::nullopt;
        };
        return end_of_boot([&] {
            const board::LoaderArguments arguments = board::boot_monitor_start(environment);
            take_over(arguments.environment, arguments.auxiliary);
            tilo_start();
            clear_console();
            body();
        });
    }
    void run_loader(Body body) { EXPECT_EQ(end_of_loader(std::move(body)), board::End::FINISHED) << lines(); }
    static std::string taken() {  // what was printed since the last time
        const std::string text = lines();
        clear_console();
        return text;
    }

    std::map<std::string, std::string> files;
    std::vector<std::string> environment = board::card_environment(card);
};

}  // namespace tilo

/*
 * Runs a table of named steps in order, then calls utils_init.
 */
#include "sw/init_main.h"

#include "bsp/serial_ports.h"
#include "mpi/channel.h"
#include "zyk/kprintf.h"

namespace mv {

static void configure_serial_ports() {
    serial_ports_init();
    serial_ports_apply_defaults();
    serial_ports_enable(1);
}

struct start_step {
    const char* text;
    void (*run)();
};
static constexpr start_step steps[] = {
    {"Configuring Serial Ports", configure_serial_ports},
};

u32 init_main(void*) {
    for (const start_step& step : steps) {
        // The name goes out before the step runs, so a step that hangs is the last one named.
        kprintf("%-40s", step.text);
        step.run();
        puts("\t\t[ OK ]");
    }
    utils_init();
    return 0;
}

}  // namespace mv

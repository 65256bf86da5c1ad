// What differs between the programs that share the kernel's and the board's code. The loader names its own
// record first of all; what a record leaves null is done as in the runtime.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct program_t {
    void (*console_putc)(char c);
    void (*console_write)(const char* text, u32 length);
    void (*after_assertion)();  // these two do not return
    void (*after_panic)();
    void (*after_machine_check)();  // more lines for a dump
    void (*after_cpu_registers)();
    bool has_ipi;        // interrupt source 17 is the first inter-processor interrupt
    bool lacks_threads;  // handlers are called from the interrupt exception
};
inline constinit program_t this_program{};

}  // namespace mv

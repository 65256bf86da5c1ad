#include "mpi/flash_lock.h"

#include <utility>

#include "zyk/clock.h"
#include "zyk/critical.h"

namespace mv {

// Nobody on the other core takes part yet: it is kept among this core's threads.
static bool held;

static bool take() {
    const critical_section once;
    return !std::exchange(held, true);
}

void mpi_flash_lock() {
    while (!take()) sleep_ms(1);
}

void mpi_flash_unlock() { held = false; }

}  // namespace mv

/*
 * Passes each flash operation to the one driver whose chips were found, holding the inter-core
 * flash lock for the length of that call. flash_init has to come first, since it picks the driver;
 * until then the calls return zero or null, and flash_block_locked returns -1. The lock is taken
 * anew for each call, so a sequence such as unlock, program and lock is not one unit here.
 */
#include "fs/flash/flash.h"

#include "fs/flash/flash_driver.h"
#include "mpi/flash_lock.h"
#include "zyk/kprintf.h"

namespace mv {

static constexpr const flash_driver_t* drivers[] = {&intel_c3_driver, &intel_p3x_driver};
static const flash_driver_t* driver;  // of the chips that were found

static void find_driver(u32 base) {
    const mpi_flash_guard guard;
    // The first match ends the search. Later drivers must not attach after it, because their
    // attach skips identification once nor.size is set and would accept the wrong chips.
    for (const flash_driver_t* candidate : drivers)
        if (!driver && candidate->attach(base) == 0) driver = candidate;
}

void flash_init(u32 base, u32) {
    static bool initialised;
    if (initialised) return;
    // Set before the search, so a search that found nothing is not repeated.
    initialised = true;
    puts("flash_init");
    find_driver(base);
    if (!driver) puts("warning: no flash driver found");
}

// The argument types come from the member pointer alone; type_identity_t keeps a plain 0 from
// being deduced as int.
template <class R, class... A>
static R locked(R (*flash_driver_t::*operation)(A...), std::type_identity_t<A>... a) {
    if (!driver) return R{};
    const mpi_flash_guard guard;
    return (driver->*operation)(a...);
}

u32 flash_size() { return locked(&flash_driver_t::size, 0); }
u32 flash_block_start(u32 offset) { return locked(&flash_driver_t::block_start, offset); }
u32 flash_block_size(u32 offset) { return locked(&flash_driver_t::block_size, offset); }
u32 flash_region_start(u32 offset) { return locked(&flash_driver_t::region_start, offset); }
u32 flash_region_size(u32 offset) { return locked(&flash_driver_t::region_size, offset); }
int flash_unlock_block(u32 block_start) { return locked(&flash_driver_t::unlock_block, block_start); }
int flash_erase_block(u32 block_start) { return locked(&flash_driver_t::erase_block, block_start); }
int flash_program(u32 offset, const void* data, u32 n) {
    return locked(&flash_driver_t::program, offset, data, n);
}
int flash_program_byte(u32 offset, u8 value) { return flash_program(offset, &value, 1); }
int flash_lock_block(u32 block_start) { return locked(&flash_driver_t::lock_block, block_start); }
int flash_block_locked(u32 offset) {
    // Without this check, locked() would return 0, which means unlocked.
    return driver ? locked(&flash_driver_t::block_locked, flash_block_start(offset)) : -1;
}
const u8* flash_map(u32 offset, u32 n) { return locked(&flash_driver_t::map, offset, n); }
int flash_unmap(const void* address, u32 n) { return locked(&flash_driver_t::unmap, address, n); }

}  // namespace mv

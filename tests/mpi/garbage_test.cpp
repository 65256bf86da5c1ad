// Whatever the other core writes, the firmware stays inside the shared window, which has untouchable memory
// on both sides.
#include <cstring>
#include <random>

#include "lib/util/bytes.h"
#include "mpi/channel.h"
#include "mpi/region.h"
#include "mpi/shm.h"
#include "tests/mpi/link_test.h"

namespace mv {

// Plays an other core that writes nonsense into the tables while the firmware works with them. The
// generator has its default seed, so the values drawn are the same in every run.
class Garbage : public LinkTest {
  protected:
    u32 any(u32 limit) { return u32(_random()) % limit; }

    // Mixes plain numbers with addresses just below, inside and at the end of the window, because
    // checks of ranges tend to fail at the edges.
    u32 nonsense() {
        const u32 window = board::CoreLink::ADDRESS, end = window + board::CoreLink::BYTES;
        const u32 values[] = {0,
                              ~0u,
                              any(5000),
                              u32(_random()),
                              end - any(100),
                              window - any(100),
                              window + any(board::CoreLink::BYTES),
                              to_address(shm_region(any(shm_regions()))),
                              to_address(mpi_shm_get_mem(_handle))};
        return values[any(std::size(values))];
    }

    // Damages the control area, a region's entry or the 28 bytes in front of a block. Places are
    // not aligned, so one store may hit parts of two fields. Half of the entries chosen are the
    // channel's own, which the calls use most.
    void scribble() {
        u8* const entry = shm_region(any(2) ? any(shm_regions()) : u32(_handle));
        u8* const block = static_cast<u8*>(_block) - 28;
        u8* const places[] = {pshm_control_area + 4 + any(0x3C), entry + any(REGION_BYTES - 4),
                              block + any(28)};
        store_be32(places[any(std::size(places))], nonsense());
    }

    void moved(int bytes) { _moved += bytes > 0; }

    static constexpr u32 TABLES = 0x124800;  // from the control area to the first block
    std::minstd_rand _random;
    int _moved = 0;
    int _handle = 0;
    void* _block = nullptr;
};

TEST_F(Garbage, NeverLeadsOutOfTheWindow) {
    run_linked([this] {
        utils_init();
        const Mpi_channel* const channel = mpi_create_channel(1, 3000, [](Mpi_channel* c) {
            static char message[5000];
            return mpi_shm_get(c->m_recv_handle, message, sizeof message, 0, &c->m_lock);
        });
        ASSERT_NE(channel, nullptr);
        _handle = channel->m_recv_handle;
        // Bit 1 is this core and bit 2 the other. Without both, reading would be refused as not
        // opened. This has to come before the copy below, so that each restoring brings it back.
        store_be32(shm_region(u32(_handle)) + REGION_OPENED_BY, 3);
        _block = mod_malloc(100);
        static char data[100'000];
        const std::string fresh(reinterpret_cast<char*>(pshm_control_area), TABLES);
        for (int round = 0; round < 20'000; ++round) {
            // Damage adds up over 20 rounds at most before the tables are restored.
            if (round % 20 == 0) std::memcpy(pshm_control_area, fresh.data(), TABLES);
            scribble();
            const int handle = any(4) ? _handle : int(nonsense());
            const u32 size = any(sizeof data), offset = nonsense();
            u32 length = nonsense();
            switch (any(10)) {
                // clang-format off
                case 0: moved(mpi_shm_send(handle, data, size, &shm_pool_lock)); break;
                case 1: moved(mpi_shm_get(handle, data, size, 0, &shm_pool_lock)); break;
                case 2: moved(mpi_shm_send_offset(handle, data, size, offset)); break;
                case 3: moved(mpi_shm_get_offset(handle, data, size, 0, offset)); break;
                case 4: mpi_shm_open("another", &length); break;
                case 5: mpi_shm_close(handle); break;
                case 6: mod_free(_block); break;
                case 7: if (void* block = mod_malloc(any(5000))) _block = block; break;
                // Keeps the former block when none is to be had, so scribble() never starts from
                // null.
                case 8: board::core_link().message_write(0, u32(handle)); break;
                case 9: sleep_ms(1); break;
                    // clang-format on
            }
            clear_console();
        }
        // Garbage that was merely refused would prove little, so enough calls must really have
        // moved bytes.
        EXPECT_GT(_moved, 1000) << "too little gets through";
    });
}

}  // namespace mv

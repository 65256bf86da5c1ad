// The pools' control area: who comes first sets it up, everybody else attaches to it.
#include "mpi/shm.h"

#include <cstring>

#include "board/door.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "mpi/channel.h"
#include "mpi/precondition.h"
#include "mpi/region.h"
#include "mpi/shm_heap.h"
#include "zyk/kprintf.h"

namespace mv {

constexpr u32 REGION_MAGIC_VALUE = 0x6AE528C1;
constexpr u32 TEST_REGION_LENGTH = 2000;
constexpr u32 OVERHEAD = 0x144B;  // of the pool area, beside the table of regions

static constexpr u32 shipped_blocks[SHM_POOLS] = {4096, 4096, 2048, 2048, 64, 32, 16, 8, 8, 4, 4, 4, 4, 2, 0};

u8* pshm_control_area;
Mpi_mutex shm_pool_lock;
static u8* regions;
static u32 region_count;
static int test_handle = -1;

u32 shm_read(const u8* field) {
    const u32 value = __atomic_load_n(reinterpret_cast<const u32*>(field), __ATOMIC_RELAXED);
    return load_be32(&value);
}
void shm_write(u8* field, u32 value) {
    u32 bytes;
    store_be32(&bytes, value);
    __atomic_store_n(reinterpret_cast<u32*>(field), bytes, __ATOMIC_RELAXED);
}
void mpi_sync() { __atomic_thread_fence(__ATOMIC_SEQ_CST); }

// ---- The table of regions. Its place and size were checked when this core attached.

u32 shm_regions() { return region_count; }
u8* shm_region(u32 handle) { return handle < region_count ? regions + handle * REGION_BYTES : nullptr; }
u8* shm_region_at(u32 address) {
    if (!regions) return nullptr;
    const u32 distance = address - to_address(regions);
    return distance % REGION_BYTES == 0 ? shm_region(distance / REGION_BYTES) : nullptr;
}

// Every entry is free, the last one first in the list.
static void write_region_table() {
    const u32 table = to_address(regions);
    for (u32 k = 0; k < region_count; ++k) {
        u8* entry = shm_region(k);
        const u32 address = table + k * REGION_BYTES;
        shm_write(entry + REGION_MAGIC, REGION_MAGIC_VALUE);
        shm_write(entry + REGION_HANDLE, k);
        shm_write(entry + REGION_PREVIOUS, k + 1 < region_count ? address + REGION_BYTES : 0);
        shm_write(entry + REGION_NEXT, k ? address - REGION_BYTES : 0);
    }
    shm_write(pshm_control_area + m_regions, region_count);
    shm_write(pshm_control_area + m_free_regions, table + (region_count - 1) * REGION_BYTES);
    shm_write(pshm_control_area + m_free_region_count, region_count);
    shm_write(pshm_control_area + m_region_table, table);
}

// ---- Both ways in

struct pool_layout {
    u32 blocks[SHM_POOLS];
    u32 regions;  // one for each block
    u8* first_block;
};

static bool read_layout(pool_layout& layout) {
    const u32 order = shm_read(pshm_control_area + m_start_pool_order);
    const u32 pools = shm_read(pshm_control_area + m_total_pools);
    if (order != STARTING_POOL_ORDER || pools != SHM_POOLS) {
        kprintf("share memory pool number[%d:%d] and starting order[%d:%d] do not match\n", pools, SHM_POOLS,
                order, STARTING_POOL_ORDER);
        return false;
    }
    for (u32 i = 0; i < SHM_POOLS; ++i) {
        layout.blocks[i] = shm_read(pshm_control_area + m_block_counts + 4 * i);
        if (layout.blocks[i] <= shipped_blocks[i]) continue;
        kprintf("%s: pool[%d] has too many blocks[%d] > [%d]\n", "mod_init", i, layout.blocks[i],
                shipped_blocks[i]);
        return false;
    }
    return true;
}

static bool place_blocks(pool_layout& layout, u32 size) {
    u32 bytes = 0;
    for (u32 i = 0; i < SHM_POOLS; ++i) {
        layout.regions += layout.blocks[i];
        bytes += layout.blocks[i] << (STARTING_POOL_ORDER + i);
    }
    const u32 overhead = layout.regions * REGION_BYTES + OVERHEAD;
    require(size > overhead, "length > round_val");
    if (bytes > size - overhead) {
        kprintf("%s: not enough memory size for the pool\n", "mod_mem_init");
        return false;
    }
    const u32 area = to_address(pshm_control_area);
    layout.first_block = pshm_control_area + (((area + overhead) & ~1023u) - area);
    return true;
}

static void set_up(const pool_layout& layout) {
    const u32 area = to_address(pshm_control_area);
    regions = pshm_control_area + (round_up(area + mpi_this_program->region_table, 32) - area);
    region_count = layout.regions;
    shm_heaps_format();
    write_region_table();
    shm_write(pshm_control_area + m_start_pool_order, STARTING_POOL_ORDER);
    shm_write(pshm_control_area + m_total_pools, SHM_POOLS);
    for (u32 i = 0; i < SHM_POOLS; ++i)
        shm_write(pshm_control_area + m_block_counts + 4 * i, layout.blocks[i]);
    shm_write(pshm_control_area + m_inited, 1);
}

static bool find_regions(const pool_layout& layout) {
    const u32 area = to_address(pshm_control_area), table = shm_read(pshm_control_area + m_region_table);
    const u32 room = u32(layout.first_block - pshm_control_area) - layout.regions * REGION_BYTES;
    if (table % 4 != 0 || table - area < SHM_END || table - area > room) {
        kprintf("%s: region table[0x%x] is not in the pool area\n", "mod_init", table);
        return false;
    }
    regions = pshm_control_area + (table - area);
    region_count = layout.regions;
    return true;
}

static bool join(u32 size) {
    pool_layout layout{};
    const bool first = shm_read(pshm_control_area + m_inited) == 0;
    if (first)
        memcpy(layout.blocks, shipped_blocks, sizeof shipped_blocks);
    else if (!read_layout(layout))
        return false;
    if (!place_blocks(layout, size)) return false;
    if (!first && !find_regions(layout)) return false;
    if (!shm_heaps_init(layout.blocks, layout.first_block)) {
        puts("init memory heap failed.");
        return false;
    }
    if (first)
        set_up(layout);
    else
        memset(pshm_control_area + m_sync, 0, SHM_END - m_sync);
    return true;
}

static bool join_at(u32 address, u32 size) {
    const mpi_guard guard(&shm_pool_lock);
    pshm_control_area = to_pointer<u8>(address);
    const bool joined = join(size);
    if (!joined) pshm_control_area = nullptr;
    return joined;
}

int mod_init(u32 address, u32 size) {
    if (pshm_control_area) {
        kprintf("%s: mod memory pool was inited before\n", "mod_init");
        return -1;
    }
    if (Mpi_mutex_init(&shm_pool_lock, MPI_LOCK_POOLS) != 0) {
        kprintf("%s: can not init share memory lock\n", "mod_init");
        return -1;
    }
    mpi_channel_table_clear();
    if (!join_at(address, size)) {
        Mpi_mutex_destroy(&shm_pool_lock);
        return -1;
    }
    u32 length = TEST_REGION_LENGTH;
    test_handle = mpi_shm_open("mpi_shm_test", &length);
    mpi_default_channel_init();
    return 0;
}

int mpi_get_shm_test_handle() { return test_handle; }

void print_control_info() {
    if (!pshm_control_area) return;
    const u8* area = pshm_control_area;
    kprintf(
        "%s: control pointer[%p],start order[%d], total pools[%d],block infor start[%p], free:busy[%d:%d]\n",
        "print_control_info", area, shm_read(area + m_start_pool_order), shm_read(area + m_total_pools),
        regions, shm_read(area + m_free_region_count), shm_read(area + m_open_region_count));
}

}  // namespace mv

// The pools of the shared memory: blocks of 1 KB to 8 MB that both cores hand out and take back. Whether a
// block is in use stands in its header alone. What the other core writes is read once and checked before use.
#pragma once
#include "lib/util/types.h"
#include "mpi/mpi.h"

namespace mv {

enum : u32 { STARTING_POOL_ORDER = 10, SHM_POOLS = 15, MAX_POOL_NUMBER = 100 };

// The control area at the start of the pool area, by offset. Numbers are big-endian; addresses are those of
// the shared window.
enum ShmControlArea : u32 {
    m_inited = 0x000,
    m_start_pool_order = 0x004,
    m_total_pools = 0x008,
    m_regions = 0x00C,
    m_free_regions = 0x010,  // address of the first entry, then their number
    m_free_region_count = 0x014,
    m_open_regions = 0x018,
    m_open_region_count = 0x01C,
    m_region_table = 0x020,
    m_block_counts = 0x024,
    m_sync = 0x1B4,  // from here on a field for channel 9 and one for channel 10
    m_start_page = 0x1B6,
    m_page_count = 0x1B8,
    m_page_states = 0x1BA,
    SHM_END = 0x2BA,  // of what is in use
};

// An entry of the table of regions, by offset.
enum ShmRegionEntry : u32 {
    REGION_MAGIC = 0x00,
    REGION_HANDLE = 0x04,
    REGION_LENGTH = 0x10,
    REGION_MEMORY = 0x14,
    REGION_PREVIOUS = 0x18,
    REGION_NEXT = 0x1C,
    REGION_NAME = 0x20,
    REGION_OPENED_BY = 0x40,
    REGION_WRITTEN_BY = 0x44,
    REGION_VALID_LENGTH = 0x48,
    REGION_OFFSET = 0x4C,
    REGION_BYTES = 0x60,
};

// A word of the shared memory. The other core may change it at any time: keep what was read, don't read
// twice.
u32 shm_read(const u8* field);
void shm_write(u8* field, u32 value);
void mpi_sync();  // a full memory barrier

int mod_init(u32 address, u32 size);  // sets the pools up or attaches to them; 0 or -1
void* mod_malloc(u32 size);           // null when no pool can serve
void mod_free(void* address);

extern u8* pshm_control_area;    // null until attached
extern Mpi_mutex shm_pool_lock;  // MPI_LOCK_POOLS
u32 shm_regions();               // entries of the table; 0 until attached
u8* shm_region(u32 handle);      // null past the table's end
u8* shm_region_at(u32 address);  // the entry that a list's link names; null when it names none
// How many bytes may be used from an address on that mod_malloc returned on either core; 0 when it is none.
u32 shm_block_room(u32 address);

int mpi_get_shm_test_handle();

void print_control_info();
int print_heap(u32 pool);
int print_all_heaps();

// Page states and flash messages of channels 9 and 10.
int mpi_get_page_busy_state(s32 pageId, s32 channel);
int mpi_update_page_busy_state(s32 pageId, s32 state, s32 channel);
int mpi_isRequiredPagesAvailable(s32 startId, s32 count, s32 channel);
void mpi_set_flashmsg_start_page(s32 startPageIdx, s32 channel);
int mpi_get_flashmsg_start_page(s32 channel);
void mpi_set_flashmsg_page_count(s32 pageCount, s32 channel);
int mpi_get_flashmsg_page_count(s32 channel);
void mpi_dec_flashmsg_page_count(s32 channel);
void mpi_set_linux_sync_msg(s32 msg, s32 channel);
int mpi_get_linux_sync_msg(s32 channel);

}  // namespace mv

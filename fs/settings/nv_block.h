// One of the two flash blocks that hold the settings: its state, then records back to back. Every step only
// clears bits, so that a cut of the power leaves what was there before it or after it. Calls return false
// when the flash refuses.
#pragma once
#include "lib/util/types.h"

namespace mv {

enum nv_block_state : u8 {  // in the order of a block's life
    NV_BLOCK_FREE = 0xFF,
    NV_BLOCK_FILLING = 0xFB,  // with the other block's records; it has them all once that one is retired
    NV_BLOCK_ACTIVE = 0xF9,
    NV_BLOCK_RETIRED = 0xF8,
};

enum nv_record_state : u8 {
    NV_RECORD_FREE = 0xFF,
    NV_RECORD_HEADER = 0x7F,  // its header is being written
    NV_RECORD_DATA = 0x3F,    // its header is whole, its data is being written
    NV_RECORD_VALID = 0x1F,
    NV_RECORD_DELETED = 0x0F,
};

constexpr u32 NV_FIRST_RECORD = 4;  // the offset behind the block's own header
constexpr u32 NV_HEADER_SIZE = 6;

struct nv_record {
    u8 state, sum;
    u16 id, size;
};
u8 nv_record_sum(u16 id, const u8* data, u16 size);

struct nv_block {
    int file = -1;  // a descriptor on the flash
    u32 start = 0, size = 0;
    nv_block_state state = NV_BLOCK_RETIRED;
    u32 last_offset = 0;  // where the next record goes; `size` when the block takes none

    void open(int on_file, u32 at, u32 bytes);
    bool has_records() const { return state == NV_BLOCK_ACTIVE || state == NV_BLOCK_FILLING; }
    bool set_state(nv_block_state to);
    bool erase();
    bool start_empty();    // erases the block and makes it active
    void count_as_full();  // until it is erased
    bool is_blank(u32 from);

    nv_record read_record(u32 offset);
    bool read_data(u32 offset, u8* data, u16 bytes);  // of the record at that offset
    bool append_record(u16 id, const u8* data, u16 bytes);
    bool delete_record(u32 offset);

  private:
    nv_block_state read_state();
    bool read(u32 offset, void* data, u32 n);
    bool write(u32 offset, const void* data, u32 n);
    bool write_byte(u32 offset, u8 value) { return write(offset, &value, 1); }
    bool write_record(u16 id, const u8* data, u16 bytes);
};

}  // namespace mv

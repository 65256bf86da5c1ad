#include "fs/settings/nv_block.h"

#include "fs/flash/flash.h"
#include "lib/util/bytes.h"

namespace mv {

constexpr u32 STARTED_EMPTY = 1;  // the byte that is 0x01 when the block got no other block's records

u8 nv_record_sum(u16 id, const u8* data, u16 size) {
    u32 sum = (id >> 8) + id + (size >> 8) + size;
    for (u32 i = 0; i < size; ++i) sum += data[i];
    return u8(sum);
}

void nv_block::open(int on_file, u32 at, u32 bytes) {
    *this = {.file = on_file, .start = at, .size = bytes, .last_offset = NV_FIRST_RECORD};
    state = read_state();
}

bool nv_block::read(u32 offset, void* data, u32 n) {
    bf_seek(file, start + offset);
    return bf_read(file, data, n) == int(n);
}

bool nv_block::write(u32 offset, const void* data, u32 n) {
    return bf_write_at(file, data, n, start + offset) == int(n);
}

bool nv_block::is_blank(u32 from) {
    bf_seek(file, start + from);
    return bf_blank(file, size - from);
}

nv_block_state nv_block::read_state() {
    u8 byte = 0;
    read(0, &byte, 1);
    const auto value = nv_block_state(byte | 0xF8);
    const bool known = value == NV_BLOCK_FREE || value == NV_BLOCK_FILLING || value == NV_BLOCK_ACTIVE;
    return known ? value : NV_BLOCK_RETIRED;
}

// The flash has the last word: a step that ends with an error may have changed the byte all the same.
bool nv_block::set_state(nv_block_state to) {
    write_byte(0, to);
    state = read_state();
    return state == to;
}

// Only as a whole: an erase block that reaches further holds somebody else's data, the other block's perhaps.
bool nv_block::erase() {
    const bool alone = flash_block_start(start) == start && flash_block_size(start) <= size;
    count_as_full();
    if (!alone || bf_erase_at(file, size, start) != int(size)) return false;
    state = NV_BLOCK_FREE;
    last_offset = NV_FIRST_RECORD;
    return true;
}

bool nv_block::start_empty() {
    if (erase() && write_byte(STARTED_EMPTY, 0x01) && set_state(NV_BLOCK_ACTIVE)) return true;
    count_as_full();
    return false;
}

void nv_block::count_as_full() {
    state = NV_BLOCK_RETIRED;
    last_offset = size;
}

nv_record nv_block::read_record(u32 offset) {
    u8 header[NV_HEADER_SIZE] = {};
    read(offset, header, sizeof header);
    return {header[0], header[1], load_be16(header + 2), load_be16(header + 4)};
}

bool nv_block::read_data(u32 offset, u8* data, u16 bytes) {
    return read(offset + NV_HEADER_SIZE, data, bytes);
}

bool nv_block::write_record(u16 id, const u8* data, u16 bytes) {
    u8 header[NV_HEADER_SIZE] = {NV_RECORD_HEADER, nv_record_sum(id, data, bytes)};
    store_be16(header + 2, id);
    store_be16(header + 4, bytes);
    const u32 at = last_offset;
    return write_byte(at, NV_RECORD_HEADER) && write(at + 1, header + 1, NV_HEADER_SIZE - 1) &&
           write_byte(at, NV_RECORD_DATA) && write(at + NV_HEADER_SIZE, data, bytes) &&
           write_byte(at, NV_RECORD_VALID);
}

// After a failure nobody knows what is there: the block takes no more.
bool nv_block::append_record(u16 id, const u8* data, u16 bytes) {
    const u32 end = last_offset + NV_HEADER_SIZE + bytes;
    if (end > size) return false;
    const bool written = write_record(id, data, bytes);
    last_offset = written ? end : size;
    return written;
}

bool nv_block::delete_record(u32 offset) {
    if (write_byte(offset, NV_RECORD_DELETED)) return true;
    last_offset = size;
    return false;
}

}  // namespace mv

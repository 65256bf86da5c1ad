// Descriptors on the flash. Every access is cut into pieces that the device can read, program or erase in one
// go, and leaves the erase blocks locked.
#include <assert.h>

#include <cstring>

#include "fs/flash/flash.h"
#include "lib/util/number.h"
#include "zyk/kmutex.h"

namespace mv {

// Marks a slot as closed. A start of 0 could not do that, because open descriptors begin there.
constexpr u32 FREE = 0xFFFFFFFF;
struct bf_file {
    u32 start = FREE;
    u32 size = 0;
    u32 position = 0;
};
static bf_file files[MAX_BF_FILE];
static kmutex_t bf_mutex;

static bf_file* open_file(int d) {
    return d >= 0 && d < MAX_BF_FILE && files[d].start != FREE ? &files[d] : nullptr;
}

// Has to run before the other descriptor calls: it closes each slot and sets up the mutex that
// opening and access take.
void bf_init() {
    for (bf_file& f : files) f = {};
    mutex_init(&bf_mutex);
}

int bf_open(const char*, int) {
    const u32 size = flash_size();
    const mutex_guard guard(&bf_mutex);
    for (int d = 0; d < MAX_BF_FILE; ++d) {
        if (open_file(d)) continue;
        // The name and flags play no part: a descriptor spans the whole flash. Without a device
        // the size is 0, so the open succeeds but reads return 0 bytes.
        files[d] = {0, size, 0};
        return d;
    }
    return -1;
}

int bf_close(int d) {
    bf_file* f = open_file(d);
    if (!f) return -1;
    const mutex_guard guard(&bf_mutex);  // bf_open looks for a free one
    *f = {};
    return 0;
}

// Accepts a position past the end as it is; next_piece then finds nothing there, and reads and
// writes return 0.
int bf_seek(int d, u32 position) {
    bf_file* f = open_file(d);
    if (!f) return -1;
    f->position = position;
    return 0;
}

int bf_tell(int d) {
    const bf_file* f = open_file(d);
    return f ? int(f->position) : -1;
}

int bf_size(int d) {
    assert(d >= 0 && d < MAX_BF_FILE);
    const bf_file* f = open_file(d);
    return f ? int(f->size) : -1;
}

// How much of the next n bytes lies in one erase block and, unless erasing, in one region.
static u32 next_piece(const bf_file& f, u32 n, bool erasing) {
    if (f.position >= f.size) return 0;
    const u32 at = f.start + f.position;
    u32 left = min(n, f.size - f.position);
    // With 0x40 bytes wanted at 0x3FFF0 and a block that ends at 0x40000, 0x10 are left; the other
    // 0x30 form the next piece.
    left = min(left, flash_block_start(at) + flash_block_size(at) - at);
    return erasing ? left : min(left, flash_region_start(at) + flash_region_size(at) - at);
}

// Hands the next n bytes to `use` piece by piece, until it returns false. Returns how many it took.
template <class Use>
static int bf_access(bf_file& f, u32 n, Use use) {
    // Held for the whole run and not per piece, so that no write or erase from this layer comes
    // between two pieces.
    const mutex_guard guard(&bf_mutex);
    u32 done = 0;
    for (bool more = true; more;) {
        const u32 count = next_piece(f, n - done, false);
        if (count == 0) break;
        const u8* bytes = flash_map(f.start + f.position, count);
        more = use(bytes, count);
        flash_unmap(bytes, count);
        // Moves on even when `use` has just asked to stop, so the position ends up behind the
        // piece that stopped it.
        f.position += count;
        done += count;
    }
    return int(done);
}

int bf_read(int d, void* buffer, u32 n) {
    bf_file* f = open_file(d);
    if (!f) return -1;
    u8* to = static_cast<u8*>(buffer);
    return bf_access(*f, n, [&](const u8* bytes, u32 count) {
        std::memcpy(to, bytes, count);
        to += count;
        return true;
    });
}

// Looks no further than the piece with the first byte that is not 0xFF. When there are no bytes to
// look at, as at the end of the flash, the answer is 1.
int bf_blank(int d, u32 n) {
    bf_file* f = open_file(d);
    if (!f) return -1;
    bool blank = true;
    bf_access(*f, n, [&](const u8* bytes, u32 count) {
        for (u32 i = 0; i < count && blank; ++i) blank = bytes[i] == 0xFF;
        return blank;
    });
    return blank;
}

// Writes the data, or erases the blocks that begin in the range. Returns how many bytes went well.
static int bf_program(bf_file& f, const void* data, u32 n, bool erasing) {
    const mutex_guard guard(&bf_mutex);
    const u8* from = static_cast<const u8*>(data);
    u32 done = 0;
    while (const u32 count = next_piece(f, n - done, erasing)) {
        const u32 at = f.start + f.position, block = flash_block_start(at);
        int result = 0;
        flash_unlock_block(block);
        if (!erasing) {
            // A piece that starts inside a block is passed over but still counted. With
            // 0x20000-byte blocks, erasing 0x30000 bytes from 0x30000 skips 0x10000, then erases
            // the block at 0x40000 and returns 0x30000. A block that begins in the range goes
            // entirely, even if the range ends inside it.
            result = flash_program(at, from + done, count);
        } else if (at == block) {
            result = flash_erase_block(block);
        }
        // Comes before the check of the result, so that a failed piece leaves its block locked
        // too. The position then stays at the start of that piece.
        flash_lock_block(block);
        if (result < 0) break;
        f.position += count;
        done += count;
    }
    return int(done);
}

int bf_write(int d, const void* data, u32 n) {
    bf_file* f = open_file(d);
    return f ? bf_program(*f, data, n, false) : -1;
}

int bf_erase(int d, u32 n) {
    bf_file* f = open_file(d);
    if (!f) return -1;
    // The work is done on a copy, so the descriptor's position stays put and a bf_write can follow
    // at the same place.
    bf_file scratch = *f;
    return bf_program(scratch, nullptr, n, true);
}

int bf_erase_at(int, u32 n, u32 offset) {
    bf_file scratch{0, flash_size(), offset};
    return bf_program(scratch, nullptr, n, true);
}

int bf_write_at(int, const void* data, u32 n, u32 offset) {
    bf_file scratch{0, flash_size(), offset};
    return bf_program(scratch, data, n, false);
}

int bf_update(int d, const void* data, u32 n, u32 offset, u32 block_size) {
    const u8* from = static_cast<const u8*>(data);
    u32 done = 0;
    while (done < n && block_size) {
        // Cuts at multiples of block_size. From 0x30000 with blocks of 0x20000, the first 0x10000
        // bytes are written without an erase, so they must land on blank flash; the next piece
        // starts at 0x40000 and is erased first.
        const u32 at = offset + done, count = min(n - done, block_size - at % block_size);
        // Erases the full block_size even if less data is left, so what stood behind the data in
        // that block is lost.
        if (at % block_size == 0 && u32(bf_erase_at(d, block_size, at)) < block_size) break;
        const u32 written = u32(bf_write_at(d, from + done, count, at));
        done += written;
        if (written < count) break;
    }
    return int(done);
}

int bf_update_128k(int d, const void* data, u32 n, u32 offset) {
    return bf_update(d, data, n, offset, 0x20000);
}

}  // namespace mv

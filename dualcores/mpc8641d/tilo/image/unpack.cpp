/*
 * Feeds a bzip2 file to the library in pieces of at most 2048 bytes and lets it write straight
 * into the caller's region. The library's callbacks reach their three slots through the stream's
 * opaque pointer. The memory map links those slots' records, which live in the frame of
 * unpack_bzip2, so the stream has to be ended there before the frame goes.
 */
#include "dualcores/mpc8641d/tilo/image/unpack.h"

#define BZ_NO_STDIO
#include <bzlib.h>

#include "dualcores/mpc8641d/tilo/image/image.h"
#include "dualcores/mpc8641d/tilo/utils.h"
#include "zyk/timebase.h"

namespace tilo {

struct Allocations {  // the library needs no more in its small mode
    struct {
        mem_region region;
        bool used;
    } slots[3];
};

static void* image_bz_alloc(void* state, int count, int size) {
    constexpr u32 ALIGNMENT = 16;  // the library keeps pointers there
    const u32 bytes = u32(count) * u32(size);
    for (auto& slot : static_cast<Allocations*>(state)->slots) {
        if (slot.used) continue;
        // The slot counts as used only once the allocation succeeded. After a failure the null
        // pointer makes the library report BZ_MEM_ERROR.
        slot.used = mem_alloc(&slot.region, bytes, ALIGNMENT) == 0;
        if (slot.used) return memory_at(slot.region.start);
        kprintf("UNABLE TO ALLOCATE %d BYTES\n", bytes);
        return nullptr;
    }
    kprintf("UNABLE TO SERVICE ALLOCATION REQUEST FOR %d BYTES\n", bytes);
    return nullptr;
}

static void image_bz_free(void* state, void* address) {
    for (auto& slot : static_cast<Allocations*>(state)->slots) {
        if (!slot.used || memory_at(slot.region.start) != address) continue;
        slot.used = false;
        return mem_release(&slot.region);
    }
    kprintf("UNABLE TO FREE ALLOCATION AT %08x\n", address_to_print(address));
}

// BZ_STREAM_END, or what went wrong.
static int decompress(bz_stream* stream, u32 file, u64 position) {
    constexpr u32 PAUSE_AFTER_READ = 2250, PAUSE_AFTER_CALL = 750;
    char piece[2048];
    for (u32 spinner = 0;;) {
        const int count = read_with_progress(file, piece, sizeof piece, position, &spinner);
        if (count < 0) kprintf("ERROR READING DATA AT %u\n", position);
        // No bytes left before the library saw the end of its stream means a file cut short.
        if (count <= 0) return count ? count : BZ_UNEXPECTED_EOF;
        delay_iterations(PAUSE_AFTER_READ);
        // Advances by what was really read, so a short read skips nothing: 2048 bytes at 64 lead
        // to 2112.
        position += u32(count);
        stream->next_in = piece;
        stream->avail_in = u32(count);
        const int result = BZ2_bzDecompress(stream);
        delay_iterations(PAUSE_AFTER_CALL);
        if (result != BZ_OK) return result;
        // BZ_OK with input left over means that the output is full, as the library otherwise
        // consumes the whole piece.
        if (stream->avail_in) return BZ_OUTBUFF_FULL;
    }
}

int unpack_bzip2(u32 file, u64 position, const mem_region& region) {
    constexpr int QUIET = 0, SMALL_MEMORY = 1;  // the library's own messages would not reach the console
    puts("bz2 decompress");
    Allocations allocations{};
    bz_stream stream{};
    stream.bzalloc = image_bz_alloc;
    stream.bzfree = image_bz_free;
    stream.opaque = &allocations;
    if (const int result = BZ2_bzDecompressInit(&stream, QUIET, SMALL_MEMORY); result != BZ_OK) {
        kprintf("ERROR STARTING DECOMPRESSION %d\n", result);
        return result;
    }
    // Set once: the library moves next_out and lowers avail_out itself, so the pieces' output
    // joins up.
    stream.next_out = reinterpret_cast<char*>(memory_at(region.start));
    stream.avail_out = region.bytes();
    const int result = decompress(&stream, file, position);
    if (result < 0) kprintf("ERROR DECOMPRESSING DATA %d\n", result);
    puts("end decompress...");
    // Needed after a failure too, since this is what gives the working memory back through
    // image_bz_free.
    const int ended = BZ2_bzDecompressEnd(&stream);
    puts("kernel decompressed");
    if (ended != BZ_OK) kprintf("ERROR ENDING DECOMPRESSION %d\n", ended);
    return result == BZ_STREAM_END ? 0 : -1;
}

}  // namespace tilo

// For a library that is built without standard I/O.
extern "C" void bz_internal_error(int code) { mv::kprintf("BZ INTERNAL ERROR %d\n", code); }

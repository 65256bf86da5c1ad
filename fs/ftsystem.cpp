/*
 * Gives FreeType its memory and its files on this platform. Allocations come from pmem with a
 * header in front that records size and address, because ft_free is handed only a pointer while
 * pmem_free needs the size. Streams read the flash through bf descriptors, one per open stream,
 * until FreeType calls the close hook. A caller makes a library, opens a stream and hands both to
 * ft_open_face.
 */
#include "fs/ftsystem.h"

#include FT_MODULE_H

#include <cstring>

#include "board/door.h"
#include "fs/flash/flash.h"
#include "zyk/kmutex.h"
#include "zyk/memory/pmem.h"
#include "zyk/panic.h"

namespace mv {

// ---- Memory

namespace {

// The alignment also pads the header to 32 bytes, so the block behind it is aligned to 32 as well.
struct alignas(32) BlockHeader {
    u32 size;  // of what follows
    u32 self;  // its own address
};

kmutex_t* allocator_mutex() {
    static ready_mutex mutex;
    return &mutex;
}

}  // namespace

// The first call constructs the mutex, so this does it ahead of any allocation.
void ft_system_init() { allocator_mutex(); }

void* ft_alloc(FT_Memory, long size) {
    // The upper limit also keeps the sum below from wrapping: 0x7FFFFFFF + 32 still fits in a u32.
    if (size < 0 || u64(size) > INT32_MAX) return nullptr;
    const u32 whole = sizeof(BlockHeader) + u32(size);
    const mutex_guard guard(allocator_mutex());
    const u32 address = pmem_try_alloc(whole, alignof(BlockHeader));
    if (!address) return nullptr;
    auto* const header = static_cast<BlockHeader*>(memset(to_pointer(address), 0, whole));
    header->size = u32(size);
    header->self = address;
    return header + 1;
}

// Takes only pointers that ft_alloc returned, and not null, as it steps back to the header without
// looking.
void ft_free(FT_Memory, void* block) {
    BlockHeader* const header = static_cast<BlockHeader*>(block) - 1;
    const u32 address = to_address(header);
    const mutex_guard guard(allocator_mutex());
    // The alignment is tested first, so that a misaligned header is never read.
    if (address % alignof(BlockHeader) || header->self != address)
        __assert_func(__FILE__, __LINE__, __func__, "*(p + 1) == (unsigned)p");
    // Has to be read before the fill below overwrites the size. That fill also spoils `self`, so a
    // second free of the block fails the check above while the memory has not been reused.
    const u32 whole = sizeof(BlockHeader) + header->size;
    memset(header, 0xFF, whole);
    pmem_free(address, whole);
}

void* ft_realloc(FT_Memory memory, long cur_size, long new_size, void* block) {
    // A block never shrinks; its header keeps the old size, so ft_free still returns all of it.
    if (new_size <= cur_size) return block;
    void* const larger = ft_alloc(memory, new_size);
    // The old block stays valid and still belongs to the caller.
    if (!larger) return nullptr;
    memcpy(larger, block, size_t(cur_size));
    ft_free(memory, block);
    return larger;
}

FT_Memory FT_New_Memory() {
    const u32 address = pmem_try_alloc(sizeof(FT_MemoryRec_), 32);
    if (!address) return nullptr;
    const FT_Memory memory = to_pointer<FT_MemoryRec_>(address);
    *memory = {nullptr, ft_alloc, ft_free, ft_realloc};
    return memory;
}

// Matches FT_New_Memory, which takes the record straight from pmem without a BlockHeader; ft_free
// would not do here.
void FT_Done_Memory(FT_Memory memory) { pmem_free(to_address(memory), sizeof *memory); }

// ---- Libraries and faces

FT_Library ft_library_new() {
    const FT_Memory memory = FT_New_Memory();
    if (!memory) return nullptr;
    FT_Library library;
    if (FT_New_Library(memory, &library)) {
        FT_Done_Memory(memory);
        return nullptr;
    }
    // FT_New_Library registers no modules itself, and without them no font format could be opened.
    FT_Add_Default_Modules(library);
    return library;
}

FT_Error ft_open_face(FT_Library library, FT_Stream stream, FT_Face* face) {
    FT_Open_Args arguments = {};
    arguments.flags = FT_OPEN_STREAM;
    // The stream remains the caller's: FreeType closes it along with the face but does not free
    // the structure.
    arguments.stream = stream;
    return FT_Open_Face(library, &arguments, 0, face);
}

// ---- The stream

// FreeType would take -1 for a very large count.
static unsigned long stream_read(FT_Stream stream, unsigned long offset, u8* buffer, unsigned long count) {
    const int descriptor = int(stream->descriptor.value);
    bf_seek(descriptor, u32(offset));
    const int got = bf_read(descriptor, buffer, u32(count));
    // FreeType also calls this with a count of 0 just to seek, and takes 0 as success then.
    return got < 0 ? 0 : u32(got);
}

static void stream_close(FT_Stream stream) {
    bf_close(int(stream->descriptor.value));
    stream->descriptor.value = 0;
    stream->size = 0;
    stream->base = nullptr;
}

FT_Error FT_Stream_Open(FT_Stream stream, const char* path) {
    if (!stream) return FT_Err_Invalid_Stream_Handle;
    const int descriptor = bf_open(path);
    if (descriptor < 0) return FT_Err_Cannot_Open_Resource;
    // A null base makes FreeType fetch data through `read` instead of from memory.
    stream->base = nullptr;
    // This is the size of the whole flash, as bf_open ignores the path; stream offsets are flash
    // offsets.
    stream->size = u32(bf_size(descriptor));
    stream->pos = 0;
    stream->descriptor.value = descriptor;
    // Only the pointer is kept, so the path must live as long as anyone uses it.
    stream->pathname.pointer = const_cast<char*>(path);
    stream->read = stream_read;
    stream->close = stream_close;
    return FT_Err_Ok;
}

}  // namespace mv

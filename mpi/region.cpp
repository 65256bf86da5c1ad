#include "mpi/region.h"

#include <cstring>

#include "board/door.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "mpi/precondition.h"
#include "mpi/shm.h"
#include "zyk/critical.h"
#include "zyk/kprintf.h"
#include "zyk/program.h"

namespace mv {

constexpr u32 NAME_BYTES = 32;

// Who has a region open, or has written into it: a bit for each core.
static u32 own_bit() { return 1u << mpi_core(); }
static u32 other_bit() { return 1u << (1 - mpi_core()); }

static bool has(const u8* field, u32 bits) { return shm_read(field) & bits; }
static void set(u8* field, u32 bits) { shm_write(field, shm_read(field) | bits); }
static void clear(u8* field, u32 bits) { shm_write(field, shm_read(field) & ~bits); }

// Holds the pools' lock, or another. The handler of a program without threads takes the pools' lock too, and
// would wait for ever for the code that it interrupted.
namespace {
class region_guard {
  public:
    explicit region_guard(Mpi_mutex* mutex = &shm_pool_lock)
        : _interrupts(this_program.lacks_threads ? kernel_critical_enter() : 0), _mutex(mutex) {
        Mpi_lock(mutex);
    }
    ~region_guard() {
        Mpi_unlock(_mutex);
        kernel_critical_leave(_interrupts);
    }
    region_guard(const region_guard&) = delete;

  private:
    const u32 _interrupts;
    Mpi_mutex* const _mutex;
};
}  // namespace

// ---- The lists of free and of open entries. A list is the offset of its head in the control area, its count
// follows. The links are the other core's word: none is followed further than there are entries.

static u8* head(u32 list) { return pshm_control_area + list; }
static u8* count(u32 list) { return pshm_control_area + list + 4; }
static u8* next(const u8* entry) { return shm_region_at(shm_read(entry + REGION_NEXT)); }

template <class Wanted>
static u8* find(u32 list, Wanted wanted) {
    u8* entry = shm_region_at(shm_read(head(list)));
    for (u32 left = shm_regions(); entry && left; --left, entry = next(entry))
        if (wanted(entry)) return entry;
    return nullptr;
}

static void push(u32 list, u8* entry) {
    const u32 address = to_address(entry), old = shm_read(head(list));
    shm_write(entry + REGION_PREVIOUS, 0);
    shm_write(entry + REGION_NEXT, old);
    if (u8* second = shm_region_at(old)) shm_write(second + REGION_PREVIOUS, address);
    shm_write(head(list), address);
    shm_write(count(list), shm_read(count(list)) + 1);
}

static void unlink(u32 list, u8* entry) {
    u8* const before = shm_region_at(shm_read(entry + REGION_PREVIOUS));
    u8* const after = next(entry);
    shm_write(before ? before + REGION_NEXT : head(list), after ? to_address(after) : 0);
    if (after) shm_write(after + REGION_PREVIOUS, before ? to_address(before) : 0);
    shm_write(count(list), shm_read(count(list)) - 1);
}

// ---- Opening and closing

static int handle_of(const u8* entry) { return int((entry - shm_region(0)) / REGION_BYTES); }

static u32 usable_length(const u8* entry) {
    return min(shm_read(entry + REGION_LENGTH), shm_block_room(shm_read(entry + REGION_MEMORY)));
}

static int create(const char* name, u32 length) {
    u8* const entry = shm_region_at(shm_read(head(m_free_regions)));
    if (!entry) return REGION_BAD_HANDLE;
    const void* memory = mod_malloc(length);
    if (!memory) return REGION_NO_BLOCK;
    unlink(m_free_regions, entry);
    push(m_open_regions, entry);
    shm_write(entry + REGION_MEMORY, to_address(memory));
    shm_write(entry + REGION_LENGTH, length);
    set(entry + REGION_OPENED_BY, own_bit());
    strrcpy(reinterpret_cast<char*>(entry + REGION_NAME), name, NAME_BYTES);
    return handle_of(entry);
}

int mpi_shm_open(const char* name, u32* length) {
    require(pshm_control_area, "pshm_control_area");
    require(name && length, "name && length");
    if (*length == 0) return REGION_BAD_HANDLE;
    const region_guard guard;
    u8* const entry = find(m_open_regions, [name](const u8* e) {
        return !std::strncmp(reinterpret_cast<const char*>(e + REGION_NAME), name, NAME_BYTES);
    });
    if (!entry) return create(name, *length);
    const u32 found = usable_length(entry);
    if (found < *length) return REGION_TOO_SHORT;
    *length = found;
    set(entry + REGION_OPENED_BY, own_bit());
    return handle_of(entry);
}

static int refuse(const char* operation, int handle, int error) {
    if (error == REGION_NOT_OPENED) kprintf("%s: handle[%d] was not opened\n", operation, handle);
    if (error == REGION_NO_MEMORY) kprintf("%s: handle[%d] has NULL memory pointer\n", operation, handle);
    if (error == REGION_NOT_UPDATED) kprintf("%s: handle[%d] was not updated by peer\n", operation, handle);
    return error;
}

int mpi_shm_close(int handle) {
    require(pshm_control_area, "pshm_control_area");
    u8* const entry = shm_region(u32(handle));
    if (!entry) return REGION_BAD_HANDLE;
    if (!has(entry + REGION_OPENED_BY, own_bit())) return refuse(__func__, handle, REGION_NOT_OPENED);

    const region_guard guard;
    clear(entry + REGION_OPENED_BY, own_bit());
    if (has(entry + REGION_OPENED_BY, other_bit())) return 0;
    entry[REGION_NAME] = 0;
    shm_write(entry + REGION_LENGTH, 0);
    clear(entry + REGION_WRITTEN_BY, own_bit());
    const u32 memory = shm_read(entry + REGION_MEMORY);
    if (shm_block_room(memory)) mod_free(to_pointer(memory));
    shm_write(entry + REGION_MEMORY, 0);

    const u32 open = shm_read(count(m_open_regions));
    if (!open || !find(m_open_regions, [entry](const u8* e) { return e == entry; })) {
        const char* why = open ? "failed to remove" : "since it's empty";
        kprintf("%s: handle[%d],not in busy list? %s\n", __func__, handle, why);
        return REGION_NOT_LISTED;
    }
    unlink(m_open_regions, entry);
    push(m_free_regions, entry);
    return 0;
}

void* mpi_shm_get_mem(int handle) {
    require(pshm_control_area, "pshm_control_area");
    const u8* const entry = shm_region(u32(handle));
    if (!entry) return nullptr;
    if (!has(entry + REGION_OPENED_BY, own_bit())) {
        refuse(__func__, handle, REGION_NOT_OPENED);
        return nullptr;
    }
    const u32 memory = shm_read(entry + REGION_MEMORY);
    return shm_block_room(memory) ? to_pointer(memory) : nullptr;
}

// ---- Copies

namespace {
struct region {  // what may be touched
    u8* entry;
    u8* memory;
    u32 length;
};
}  // namespace

constexpr s64 NO_OFFSET = -1;

// 0 when `opened_by` has the region open and it has bytes from the offset on; else why not.
static int look_up(const char* operation, int handle, s64 offset, u32 opened_by, region* found) {
    require(pshm_control_area, "pshm_control_area", operation);
    u8* const entry = shm_region(u32(handle));
    if (!entry) return REGION_BAD_HANDLE;
    const u32 length = shm_read(entry + REGION_LENGTH), memory = shm_read(entry + REGION_MEMORY);
    if (offset >= length) return REGION_TOO_SHORT;
    const u32 room = shm_block_room(memory);
    if (!room) return refuse(operation, handle, REGION_NO_MEMORY);
    if (!has(entry + REGION_OPENED_BY, opened_by)) return refuse(operation, handle, REGION_NOT_OPENED);
    if (offset >= room) return REGION_TOO_SHORT;
    *found = {entry, to_pointer<u8>(memory), min(length, room)};
    return 0;
}

static u32 write(const region& r, const void* data, u32 length, u32 offset) {
    const u32 bytes = min(length, r.length - offset);
    if (bytes) std::memcpy(r.memory + offset, data, bytes);
    shm_write(r.entry + REGION_VALID_LENGTH, bytes);
    shm_write(r.entry + REGION_OFFSET, offset);
    set(r.entry + REGION_WRITTEN_BY, own_bit());
    return bytes;
}

int mpi_shm_send(int handle, const void* data, u32 length, Mpi_mutex* mutex) {
    region r;
    int result = look_up(__func__, handle, NO_OFFSET, own_bit(), &r);
    if (result == 0) {
        const region_guard guard(mpi_this_program->plain ? &shm_pool_lock : mutex);
        result = int(write(r, data, length, 0));
    }
    mpi_sync();
    return result;
}

static int send_offset(const char* name, int handle, const void* data, u32 length, u32 offset) {
    region r;
    int result = look_up(name, handle, offset, own_bit(), &r);
    if (result == 0) result = int(write(r, data, length, offset));
    mpi_sync();
    return result;
}
int mpi_shm_send_offset_nolock(int handle, const void* data, u32 length, u32 offset) {
    return send_offset(__func__, handle, data, length, offset);
}
int mpi_shm_send_offset(int handle, const void* data, u32 length, u32 offset) {
    const region_guard guard;
    return send_offset(__func__, handle, data, length, offset);
}

int mpi_shm_get(int handle, void* buffer, u32 size, int check, Mpi_mutex* mutex) {
    mpi_sync();
    if (!buffer || !size) return REGION_NO_BUFFER;
    region r;
    if (const int error = look_up(__func__, handle, NO_OFFSET, other_bit(), &r)) return error;
    const region_guard guard(mpi_this_program->plain ? &shm_pool_lock : mutex);
    if (check && !has(r.entry + REGION_WRITTEN_BY, other_bit()))
        return refuse(__func__, handle, REGION_NOT_UPDATED);
    const u32 offset = min(shm_read(r.entry + REGION_OFFSET), r.length);
    const u32 bytes = min(min(shm_read(r.entry + REGION_VALID_LENGTH), size), r.length - offset);
    std::memcpy(buffer, r.memory + offset, bytes);
    shm_write(r.entry + REGION_VALID_LENGTH, 0);
    shm_write(r.entry + REGION_OFFSET, 0);
    clear(r.entry + REGION_WRITTEN_BY, other_bit());
    return int(bytes);
}

static int get_offset(const char* name, int handle, void* buffer, u32 size, int check, u32 offset) {
    mpi_sync();
    if (!buffer || !size) return REGION_NO_BUFFER;
    region r;
    if (const int error = look_up(name, handle, offset, other_bit(), &r)) return error;
    if (check && !has(r.entry + REGION_WRITTEN_BY, other_bit()))
        return refuse(name, handle, REGION_NOT_UPDATED);
    const u32 bytes = min(size, r.length - offset);
    std::memcpy(buffer, r.memory + offset, bytes);
    clear(r.entry + REGION_WRITTEN_BY, other_bit());
    return int(bytes);
}
int mpi_shm_get_offset_nolock(int handle, void* buffer, u32 size, int check, u32 offset) {
    return get_offset(__func__, handle, buffer, size, check, offset);
}
int mpi_shm_get_offset(int handle, void* buffer, u32 size, int check, u32 offset) {
    const region_guard guard;
    return get_offset(__func__, handle, buffer, size, check, offset);
}

bool mpi_shm_unread(int handle) {
    const u8* const entry = shm_region(u32(handle));
    return entry && has(entry + REGION_WRITTEN_BY, own_bit()) && shm_read(entry + REGION_VALID_LENGTH);
}

}  // namespace mv

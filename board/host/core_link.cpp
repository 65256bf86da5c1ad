#include "board/host/core_link.h"

#include <fcntl.h>
#include <linux/futex.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>

#include "board/host/fail.h"

namespace board {

struct alignas(4096) CoreLink::Registers {  // in front of the window, in the same file
    std::atomic<uint64_t> message[4];       // with FULL until it is read
    std::atomic<uint32_t> enabled, changes, joined, exchange;
    std::atomic<uint64_t> held[64];  // lock words, each with the process that holds it in the upper half
};
constexpr uint64_t FULL = uint64_t(1) << 32;

static std::string file_of(const std::string& folder) { return folder + "/shared-memory"; }

// Each process that has the window holds a lock on a byte of the file, for as long as it lives: a card on the
// first, everybody on the one of his number, and who has the turn on the last. That tells who is there from
// what somebody has left behind.
constexpr off_t CARD = 0, TURN = off_t(1) << 32;

static flock lock_on(off_t byte, short type) {
    flock lock{};
    lock.l_type = type;
    lock.l_start = byte;
    lock.l_len = 1;
    return lock;
}
static bool hold(int file, off_t byte, short type = F_RDLCK) {
    flock lock = lock_on(byte, type);
    return fcntl(file, F_OFD_SETLK, &lock) == 0;
}
static bool is_held(int file, off_t byte) {  // by others
    flock lock = lock_on(byte, F_WRLCK);
    return fcntl(file, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}

bool CoreLink::is_up(const std::string& folder) {
    const int file = open(file_of(folder).c_str(), O_RDWR);
    const bool held = is_held(file, CARD);
    close(file);
    return held;
}

// A fresh window is a new file: a process that is still about from before keeps the old one to itself.
static int open_file(const std::string& folder, CoreLink::Start start, size_t bytes) {
    const std::string name = file_of(folder), made = name + ".new";
    const bool fresh = start == CoreLink::FRESH;
    const int file = fresh ? open(made.c_str(), O_RDWR | O_CREAT | O_TRUNC | O_CLOEXEC, 0666)
                           : open(name.c_str(), O_RDWR | O_CLOEXEC);
    if (file < 0) fail(name);
    if (start != CoreLink::JOIN) hold(file, CARD);
    if (fresh && (ftruncate(file, off_t(bytes)) != 0 || rename(made.c_str(), name.c_str()) != 0)) fail(name);
    return file;
}

uint8_t* lonely_memory(size_t bytes, int file) {
    constexpr size_t REACH = size_t(1) << 32;
    void* room =
        mmap(nullptr, REACH + bytes + REACH, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (room == MAP_FAILED) fail("The card's memory");
    const int kind = MAP_SHARED | MAP_FIXED | MAP_NORESERVE | (file < 0 ? MAP_ANONYMOUS : 0);
    void* place = mmap(static_cast<uint8_t*>(room) + REACH, bytes, PROT_READ | PROT_WRITE, kind, file, 0);
    if (place == MAP_FAILED) fail("The card's memory");
    return static_cast<uint8_t*>(place);
}

CoreLink::CoreLink(const std::string& folder, Start start)
    : _file(folder.empty() ? -1 : open_file(folder, start, sizeof(Registers) + BYTES)) {
    void* place = lonely_memory(sizeof(Registers) + BYTES, _file);
    _registers = static_cast<Registers*>(place);
    _memory = reinterpret_cast<uint8_t*>(_registers + 1);
    free_left_locks();  // before the number of this process is taken: one that has ended may have had it
    _process = getpid();
    hold(_file, _process);
    if (start == JOIN) {
        _registers->joined = 1;
        changed();
    }
}

bool CoreLink::has_room(const uint8_t* place, uint32_t bytes) const {
    const off_t at = place - reinterpret_cast<uint8_t*>(_registers);
    return _file < 0 || fallocate(_file, 0, at, bytes) == 0 || errno != ENOSPC;
}

// ---- What core 1's programs leave behind

static void replace_one(std::atomic<uint64_t>* notes, size_t count, uint64_t before, uint64_t after) {
    for (size_t i = 0; i < count; ++i)
        if (uint64_t found = before; notes[i].compare_exchange_strong(found, after)) return;
}
uint64_t CoreLink::held_by_us(uint32_t lock) const { return uint64_t(_process) << 32 | lock; }

void CoreLink::note_held(uint32_t lock) {
    replace_one(_registers->held, std::size(_registers->held), 0, held_by_us(lock));
}
void CoreLink::strike_held(uint32_t lock) {
    replace_one(_registers->held, std::size(_registers->held), held_by_us(lock), 0);
}

void CoreLink::free_left_locks() {
    if (_file < 0) return;
    for (std::atomic<uint64_t>& note : _registers->held) {
        uint64_t left = note;
        const auto holder = int(left >> 32);
        if (!left || holder == _process || is_held(_file, holder)) continue;
        if (!note.compare_exchange_strong(left, 0)) continue;
        __atomic_store_n(reinterpret_cast<uint32_t*>(_memory) + uint32_t(left), 0, __ATOMIC_RELEASE);
        changed();
    }
}

std::atomic<uint32_t>& CoreLink::exchange() const { return _registers->exchange; }

bool CoreLink::take_turn() { return hold(_file, TURN, F_WRLCK); }
void CoreLink::end_turn() { hold(_file, TURN, F_UNLCK); }

// ----

bool CoreLink::joined() const { return _registers->joined; }

void CoreLink::message_write(unsigned slot, uint32_t value) {
    _registers->message[slot] = FULL | value;
    changed();
}

uint32_t CoreLink::message_read(unsigned slot) {
    const uint64_t message = _registers->message[slot].fetch_and(~FULL);
    changed();
    return uint32_t(message);
}

uint32_t CoreLink::message_status() const {
    uint32_t status = 0;
    for (unsigned slot = 0; slot < 4; ++slot) status |= uint32_t(_registers->message[slot] >> 32) << slot;
    return status;
}
uint32_t CoreLink::message_enabled() const { return _registers->enabled; }
void CoreLink::message_enable(uint32_t slots) {
    _registers->enabled = slots;
    changed();
}

void CoreLink::changed() {
    ++_registers->changes;
    syscall(SYS_futex, &_registers->changes, FUTEX_WAKE, INT32_MAX, nullptr, nullptr, 0);
    if (on_change) on_change();
}

uint32_t CoreLink::changes() const { return _registers->changes; }
void CoreLink::wait_for_change(uint32_t seen, uint32_t microseconds) const {
    const timespec limit{microseconds / 1'000'000, microseconds % 1'000'000 * 1000L};
    syscall(SYS_futex, &_registers->changes, FUTEX_WAIT, seen, &limit, nullptr, 0);
}

}  // namespace board

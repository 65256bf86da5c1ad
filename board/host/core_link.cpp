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
    std::atomic<uint32_t> enabled, changes, joined;
};
constexpr uint64_t FULL = uint64_t(1) << 32;

static std::string file_of(const std::string& folder) { return folder + "/shared-memory"; }

// The card's process holds a lock on the file for as long as it has the window: that tells a running card
// from what one has left behind.
static void hold(int file) {
    flock lock{};
    lock.l_type = F_RDLCK;
    fcntl(file, F_OFD_SETLK, &lock);
}

bool CoreLink::is_up(const std::string& folder) {
    const int file = open(file_of(folder).c_str(), O_RDWR);
    flock lock{};
    lock.l_type = F_WRLCK;
    const bool held = fcntl(file, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
    close(file);
    return held;
}

// A fresh window is a new file: a process that is still about from before keeps the old one to itself.
static int open_file(const std::string& folder, CoreLink::Start start, size_t bytes) {
    const std::string name = file_of(folder), made = name + ".new";
    const bool fresh = start == CoreLink::FRESH;
    const int file =
        fresh ? open(made.c_str(), O_RDWR | O_CREAT | O_TRUNC, 0666) : open(name.c_str(), O_RDWR);
    if (file < 0) fail(name);
    if (start != CoreLink::JOIN) hold(file);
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

CoreLink::CoreLink(const std::string& folder, Start start) {
    constexpr size_t size = sizeof(Registers) + BYTES;
    const int file = folder.empty() ? -1 : open_file(folder, start, size);
    void* place = lonely_memory(size, file);
    if (file >= 0) close(file);
    _registers = static_cast<Registers*>(place);
    _memory = reinterpret_cast<uint8_t*>(_registers + 1);
    if (start == JOIN) {
        _registers->joined = 1;
        changed();
    }
}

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

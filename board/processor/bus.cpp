#include "board/processor/bus.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "board/processor/cpu.h"

namespace board {

struct Attached {
    Device* device;
    uint64_t address, end;
};

static std::vector<Attached>& windows() {  // narrowest first; never destroyed
    static auto* list = new std::vector<Attached>;
    return *list;
}

void bus_attach(Device& device, uint64_t address, uint64_t size) {
    auto wider = [size](const Attached& a) { return a.end - a.address > size; };
    auto& list = windows();
    list.insert(std::find_if(list.begin(), list.end(), wider), {&device, address, address + size});
    cpu_forget_windows();
}

void bus_detach(Device& device) {
    std::erase_if(windows(), [&](const Attached& a) { return a.device == &device; });
    cpu_forget_windows();
}

namespace {
class Nothing : public Device {  // an address without a device reads as all ones
    uint64_t read(uint64_t, unsigned) override { return UINT64_MAX; }
    void write(uint64_t, unsigned, uint64_t) override {}
};
}  // namespace

Window bus_find(uint64_t address) {
    static Nothing nothing;
    Window found{&nothing, 0, UINT64_MAX, 0};
    for (const Attached& a : windows()) {
        if (address >= a.address && address < a.end) {
            found.device = a.device;
            found.base = a.address;
            found.low = std::max(found.low, a.address);
            found.high = std::min(found.high, a.end);
            break;
        }
        if (a.end <= address) found.low = std::max(found.low, a.end);  // a narrower neighbour cuts the window
        if (a.address > address) found.high = std::min(found.high, a.address);
    }
    return found;
}

uint64_t bus_address_of(const void* pointer) {
    const auto* byte = static_cast<const uint8_t*>(pointer);
    for (const Attached& a : windows()) {
        const uint8_t* memory = a.device->memory();
        if (memory && byte >= memory && byte < memory + (a.end - a.address))
            return a.address + (byte - memory);
    }
    return NO_ADDRESS;
}

uint64_t PlainRegisters::read(uint64_t offset, unsigned size) {
    uint64_t value = 0;
    for (unsigned i = 0; i < size && offset + i < _size; ++i) value = value << 8 | _bytes[offset + i];
    return value;
}

void PlainRegisters::write(uint64_t offset, unsigned size, uint64_t value) {
    for (unsigned i = size; i-- > 0; value >>= 8)
        if (offset + i < _size) _bytes[offset + i] = uint8_t(value);
}

static uint8_t* fresh_bytes(uint64_t size) {
    void* bytes =
        mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (bytes == MAP_FAILED) {
        std::perror("registers of the card");
        std::abort();
    }
    return static_cast<uint8_t*>(bytes);
}

namespace {
class PlainMemory : public PlainRegisters {
  public:
    using PlainRegisters::PlainRegisters;
    uint8_t* memory() override { return _bytes; }
};
}  // namespace

Device& plain_registers(uint64_t size) { return *new PlainRegisters(fresh_bytes(size), size); }
Device& plain_memory(uint64_t size) { return plain_memory(fresh_bytes(size), size); }
Device& plain_memory(uint8_t* bytes, uint64_t size) { return *new PlainMemory(bytes, size); }

}  // namespace board

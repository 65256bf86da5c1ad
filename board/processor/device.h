// A device of the virtual card: what answers in a window of physical addresses. Devices never call the
// firmware or the door; they change lines and registers, and the processor takes interrupts when the door
// call ends.
#pragma once
#include <cstdint>

namespace board {

class Device {
  public:
    virtual ~Device() = default;
    // `size` is 1, 2, 4 or 8 bytes; the value is the number that the processor's register holds.
    virtual uint64_t read(uint64_t offset, unsigned size) = 0;
    virtual void write(uint64_t offset, unsigned size, uint64_t value) = 0;
    // Memory that firmware and bus masters may use in place, or null.
    virtual uint8_t* memory() { return nullptr; }
};

// Registers without a meaning of their own: they remember the last write.
class PlainRegisters : public Device {
  public:
    PlainRegisters(uint8_t* bytes, uint64_t size) : _bytes(bytes), _size(size) {}
    uint64_t read(uint64_t offset, unsigned size) override;
    void write(uint64_t offset, unsigned size, uint64_t value) override;

  protected:
    uint8_t* _bytes;  // big-endian, so that accesses of different widths agree

  private:
    uint64_t _size;
};
// With bytes of their own, which cost the host no memory before they are used; never destroyed.
Device& plain_registers(uint64_t size);
Device& plain_memory(uint64_t size);                  // bus masters use it in place
Device& plain_memory(uint8_t* bytes, uint64_t size);  // with the caller's

}  // namespace board

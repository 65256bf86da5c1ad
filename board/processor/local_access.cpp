#include "board/processor/local_access.h"

#include "board/chips/pci/pci_express.h"

namespace board {

// Window n has its base at 0x08 + 0x20 n (in pages of 4 KiB) and its attributes 8 bytes above it.
class LocalAccess : public Device {
  public:
    LocalAccess() {  // both memory banks, 1 GiB each, as the loader leaves them
        _registers.write(0x28, 4, 0x00000000);
        _registers.write(0x30, 4, 0x80F0001D);
        _registers.write(0x48, 4, 0x00040000);
        _registers.write(0x50, 4, 0x8160001D);
    }
    uint64_t read(uint64_t offset, unsigned size) override { return _registers.read(offset, size); }
    void write(uint64_t offset, unsigned size, uint64_t value) override {
        _registers.write(offset, size, value);
        pex_windows_changed();
    }

    bool leads_to(LocalTarget target, uint64_t address, uint64_t size) {
        for (unsigned n = 0; n < 10; ++n) {
            const uint64_t base = _registers.read(0x08 + 0x20 * n, 4) << 12;
            const uint64_t attributes = _registers.read(0x10 + 0x20 * n, 4);
            const uint64_t end = base + (uint64_t(2) << (attributes & 0x3F));
            if ((attributes >> 31) && address >= base && address + size <= end)
                return (attributes >> 20 & 0x1F) == target;
        }
        return false;
    }

  private:
    uint8_t _bytes[0x200] = {};
    PlainRegisters _registers{_bytes, sizeof _bytes};
};

static LocalAccess& unit() {
    static auto& windows = *new LocalAccess;
    return windows;
}
Device& local_access_windows() { return unit(); }
bool local_access_leads_to(LocalTarget target, uint64_t address, uint64_t size) {
    return unit().leads_to(target, address, size);
}

}  // namespace board

/*
 * Turns the processor's accesses to the controllers' registers into configuration cycles on the
 * PCI tree, and keeps the tree's devices at the right places on the processor's bus. A write of
 * configuration data or of an outbound window may move a BAR, so it ends in pex_windows_changed().
 * That function follows each BAR from its PCI address through the bridges, the outbound windows
 * and the local access windows, and attaches its device where this path comes out.
 */
#include "board/chips/pci/pci_express.h"

#include <map>

#include "board/chips/pci/pci_tree.h"
#include "board/processor/bus.h"
#include "board/processor/local_access.h"

namespace board {

enum : uint32_t {
    CONFIG_ADDR = 0x000,
    CONFIG_DATA = 0x004,
    PME_MES_DR = 0x020,
    OUTBOUND = 0xC00,
    INBOUND = 0xD00
};
enum : uint32_t { ERR_DR = 0xE00, ERR_CAP_STAT = 0xE20, NO_SUCH_FUNCTION = 0x00020000 };

class PexController : public Device {
  public:
    explicit PexController(unsigned index) : _index(index) {}

    uint64_t read(uint64_t offset, unsigned size) override {
        if (offset != CONFIG_DATA) return _registers.read(offset, size);
        // The data register shows the dword with its bytes reversed: 0x12345678 reads as
        // 0x78563412. Writes swap it back.
        if (const PciFunction* f = addressed()) return __builtin_bswap32(f->config_read(config_offset()));
        // A scan of the bus meets many empty places: each reads as all ones and leaves its bit in
        // the error register.
        _registers.write(ERR_DR, 4, _registers.read(ERR_DR, 4) | NO_SUCH_FUNCTION);
        return UINT32_MAX;
    }

    void write(uint64_t offset, unsigned size, uint64_t value) override {
        if (offset == CONFIG_DATA) {
            if (PciFunction* f = addressed())
                f->config_write(config_offset(), __builtin_bswap32(uint32_t(value)));
            // The write may have changed a BAR, a command register or a bridge's window, and all
            // of them decide where devices answer.
            pex_windows_changed();
        } else if (offset == ERR_DR || offset == ERR_CAP_STAT || offset == PME_MES_DR) {
            // Writing a one clears the bit, and a zero leaves it as it is.
            _registers.write(offset, size, _registers.read(offset, size) & ~value);
        } else {
            _registers.write(offset, size, value);
            if (offset >= OUTBOUND && offset < INBOUND) pex_windows_changed();
        }
    }

    // Where the processor reaches a range of bus addresses.
    uint64_t processor_address(bool io, uint64_t address, uint64_t size) {
        uint64_t found = io ? PciFunction::NOWHERE : address;  // window 0 passes the rest on as it is
        // Windows 1 to 4. If several of them hold the range, the last one wins.
        for (unsigned window = OUTBOUND + 0x20; window <= OUTBOUND + 0x80; window += 0x20) {
            // The registers hold addresses without their low 12 bits.
            const uint64_t target = (_registers.read(window + 4, 4) << 32 | _registers.read(window, 4)) << 12;
            const uint64_t base = _registers.read(window + 8, 4) << 12;
            const uint64_t attributes = _registers.read(window + 0x10, 4);
            // The size field n means 2 << n bytes: 27 gives 256 MB.
            const uint64_t end = target + (uint64_t(2) << (attributes & 0x3F));
            const bool is_io = (attributes >> 12 & 0xF) == 8;
            // The whole range must lie in the window; a BAR that sticks out is not found through
            // it.
            if ((attributes >> 31) && is_io == io && address >= target && address + size <= end)
                found = base + (address - target);
        }
        const auto target = _index == 0 ? TARGET_PEX1 : TARGET_PEX2;
        // A window is of no use unless a local access window sends the address it gives to this
        // very controller.
        return local_access_leads_to(target, found, size) ? found : PciFunction::NOWHERE;
    }

  private:
    uint32_t config_address() { return uint32_t(_registers.read(CONFIG_ADDR, 4)); }
    // Bits 24 to 27 of the address extend the offset beyond 0xFF: 0x84010004 means offset 0x404 on
    // bus 1.
    unsigned config_offset() { return (config_address() >> 16 & 0xF00) | (config_address() & 0xFC); }
    PciFunction* addressed() {
        const uint32_t a = config_address();
        if (_index == 0 || !(a >> 31)) return nullptr;
        return pci_function_at(a >> 16 & 0xFF, a >> 11 & 0x1F, a >> 8 & 7);
    }

    unsigned _index;
    uint8_t _bytes[0x1000] = {};
    PlainRegisters _registers{_bytes, sizeof _bytes};
};

static PexController& controller(unsigned index) {
    static PexController* const both[] = {new PexController(0), new PexController(1)};
    return *both[index];
}
Device& pex_controller(unsigned index) { return controller(index); }

static uint64_t where(const PciSlot& slot, const PciFunction::Bar& bar) {
    const bool io = bar.kind & PciFunction::IO;
    const uint64_t address = slot.function.address(bar);
    // NOWHERE is tested first, since adding the size to it would wrap around.
    if (address == PciFunction::NOWHERE || !slot.reached_by(io, address, address + bar.size - 1))
        return PciFunction::NOWHERE;
    return controller(1).processor_address(io, address, bar.size);
}

void pex_windows_changed() {
    // Where each device is attached at the moment. Devices that haven't moved stay untouched, and
    // a new entry starts at NOWHERE, so nothing is detached that was never attached.
    static auto& places = *new std::map<Device*, uint64_t>;
    for (const PciSlot* slot : pci_slots()) {
        for (const PciFunction::Bar& bar : slot->function.bars()) {
            const uint64_t now = where(*slot, bar);
            auto [place, is_new] = places.try_emplace(bar.device, PciFunction::NOWHERE);
            if (place->second == now) continue;
            if (place->second != PciFunction::NOWHERE) bus_detach(*bar.device);
            if (now != PciFunction::NOWHERE) bus_attach(*bar.device, now, bar.size);
            place->second = now;
        }
    }
}

}  // namespace board

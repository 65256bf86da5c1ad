/*
 * Prints a controller's registers for debugging, either the whole table by name or one outbound
 * window with its addresses decoded; both functions read through pex_read and change no settings.
 */
#include "bsp/pci/pex_registers.h"
#include "zyk/kprintf.h"

namespace mv {

struct pex_register {
    const char* name;
    // Counted from the start of the controller's own block, so that one table serves both
    // controllers.
    u32 offset;
};
// clang-format off
static constexpr pex_register pex_registers[] = {
    {"PEX_CONFIG_ADDR", PEX_CONFIG_ADDR}, {"PEX_CONFIG_DATA", PEX_CONFIG_DATA},
    {"PEX_OTB_CPL_TOR", 0x00C}, {"PEX_CONFIG_RTY_TOR", 0x010}, {"PEX_CONFIG", 0x014},
    {"PEX_PME_MES_DR", 0x020}, {"PEX_PME_MES_DISR", 0x024}, {"PEX_PME_MES_IER", 0x028}, {"PEX_PMCR", 0x02C},
    {"PEX_IP_BLK_REV1", 0xBF8}, {"PEX_IP_BLK_REV2", 0xBFC},
    {"PEXOTAR0", 0xC00}, {"PEXOTEAR0", 0xC04}, {"PEXOWAR0", 0xC10},
    {"PEXOTAR1", 0xC20}, {"PEXOTEAR1", 0xC24}, {"PEXOWBAR1", 0xC28}, {"PEXOWAR1", 0xC30},
    {"PEXOTAR2", 0xC40}, {"PEXOTEAR2", 0xC44}, {"PEXOWBAR2", 0xC48}, {"PEXOWAR2", 0xC50},
    {"PEXOTAR3", 0xC60}, {"PEXOTEAR3", 0xC64}, {"PEXOWBAR3", 0xC68}, {"PEXOWAR3", 0xC70},
    {"PEXOTAR4", 0xC80}, {"PEXOTEAR4", 0xC84}, {"PEXOWBAR4", 0xC88}, {"PEXOWAR4", 0xC90},
    {"PEXITAR3", 0xDA0}, {"PEXIWBAR3", 0xDA8}, {"PEXIWBEAR3", 0xDAC}, {"PEXIWAR3", 0xDB0},
    {"PEXITAR2", 0xDC0}, {"PEXIWBAR2", 0xDC8}, {"PEXIWBEAR2", 0xDCC}, {"PEXIWAR2", 0xDD0},
    {"PEXITAR1", 0xDE0}, {"PEXIWBAR1", 0xDE8}, {"PEXIWAR1", 0xDF0},
    {"PEX_ERR_DR", PEX_ERR_DR}, {"PEX_ERR_EN", PEX_ERR_EN}, {"PEX_ERR_DISR", 0xE10},
    {"PEX_ERR_CAP_STAT", 0xE20}, {"PEX_ERR_CAP_R0", 0xE28}, {"PEX_ERR_CAP_R1", 0xE2C},
    {"PEX_ERR_CAP_R2", 0xE30}, {"PEX_ERR_CAP_R3", 0xE34},
};
// clang-format on

void pex_dump_registers(const pex_controller* c) {
    kprintf("pci 0x%05x:\n", c->ccsr_offset);
    // The row for PEX_CONFIG_DATA goes through whatever PEX_CONFIG_ADDR holds at that moment; the
    // configuration accesses leave it without CONFIG_CYCLE.
    for (const pex_register& r : pex_registers)
        kprintf("%-20s [%03x] = 0x%08x\n", r.name, r.offset, pex_read(c, r.offset));
}

// `window` is the offset of the window's first register, such as 0xC20 for window 1, not its
// number.
void pex_dump_outbound(const pex_controller* c, u32 window) {
    const u32 translation = pex_read(c, window), extended = pex_read(c, window + 0x04);
    const u32 base = pex_read(c, window + 0x08), attributes = pex_read(c, window + 0x10);
    // The raw values come first, then the same as addresses. A base of 0x00080000 pages is
    // 0x80000000, and attributes that end in 0x1B mean 2 << 27, or 0x10000000 bytes.
    kprintf("PEXOT %05x: %08x %08x %08x %08x\n", window, translation, extended, base, attributes);
    kprintf("PEXOT %05x: mpx window %010qx pci target %010qx size %010qx\n", window,
            u64(base & 0xFFFFFF) * PEX_PAGE, (u64(extended) << 32 | translation) * PEX_PAGE,
            window_size(attributes));
}

}  // namespace mv

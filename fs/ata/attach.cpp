/*
 * Brings up the device on a channel and settles how fast to talk to it. The bus starts at the
 * slowest timing, both sides' modes are compared, and the faster timing is set in the controller
 * and in the device. A second identify then tests the new setting before size and geometry are
 * taken from it. The result is 0 or an error code, and the channel's description counts only after
 * a 0. The calling thread sleeps during the reset.
 */
#include <bit>

#include "fs/ata/commands.h"
#include "lib/util/number.h"
#include "lib/util/text.h"

namespace mv {

struct transfer_modes {  // the fastest of each kind; negative: none
    int pio, mwdma, udma;
};

static transfer_modes modes_of(const ata_identity& id) {
    // The highest set bit is the fastest mode: 0b111 gives 2, and no bits give -1, which stands
    // for none.
    auto fastest = [](u32 modes) { return int(std::bit_width(modes)) - 1; };
    // Word 64 means something only if bit 1 of word 53 is set. Its bits 0 and 1 stand for PIO
    // modes 3 and 4, hence the 3 added below; without them PIO mode 0 is assumed.
    const u32 advanced_pio = id.words[53] & 2 ? id.words[64] & 3 : 0;
    return {advanced_pio ? 3 + fastest(advanced_pio) : 0, fastest(id.words[63] & 0x07),
            fastest(id.words[88] & 0x7F)};
}

static void print_modes(const ata_softc* ch, const char* whose, const transfer_modes& modes) {
    char mwdma[32] = "", udma[32] = "";
    if (modes.mwdma >= 0) ksnprintf(mwdma, sizeof mwdma, ", DMA mode %d", modes.mwdma);
    if (modes.udma >= 0) ksnprintf(udma, sizeof udma, ", UltraDMA mode %d", modes.udma);
    ata_printf(ch, "ata%u: %s PIO mode %d%s%s\n", ch->unit, whose, modes.pio, mwdma, udma);
}

static void set_device_modes(ata_softc* ch, const transfer_modes& modes) {
    constexpr u8 SET_TRANSFER_MODE = 3;
    // The upper bits of the mode's code name its kind: PIO 4 is sent as 0x0C, multiword DMA 2 as
    // 0x22 and UltraDMA 5 as 0x45. A nonzero result means that the device did not accept it.
    auto refused = [ch](int mode) { return ata_set_features(ch, SET_TRANSFER_MODE, 0, 0, u32(mode)); };
    if (modes.pio > 0 && refused(modes.pio > 2 ? modes.pio | 0x08 : modes.pio)) return;
    if (modes.mwdma >= 0 && refused(modes.mwdma | 0x20)) return;
    ch->use_dma = modes.mwdma >= 0;
    // UltraDMA is asked for last because it takes the place of the multiword mode just set. If it
    // is refused, use_dma stays as the multiword mode left it.
    if (modes.udma >= 0 && !refused(modes.udma | 0x40)) ch->use_dma = 1;
}

static void reset_bus(ata_softc* ch) {
    // Assert, then release, with 100 ms after each. The pauses are kept even when the controller
    // has no bus_reset.
    for (const int asserted : {1, 0}) {
        if (ch->ops->bus_reset) ch->ops->bus_reset(ch, asserted);
        sleep_ms(100);
    }
}

u32 ata_attach_device(ata_softc* ch) {
    ch->ops->set_timing(ch, 0, -1, -1);
    reset_bus(ch);
    if (ata_wait(ch, ATA_BUSY, 32'000) == ATA_TIMEOUT) return ATA_TIMEOUT;
    if (const u32 result = ata_soft_reset(ch)) return result;

    ata_identity id;
    ata_identify(ch, &id);
    const transfer_modes ours = {ch->max_pio, ch->max_mwdma, ch->max_udma}, its = modes_of(id);
    // A kind counts only if both sides have it: a negative on either side makes the minimum
    // negative. UltraDMA 5 against 2 gives 2.
    const transfer_modes modes = {min(ours.pio, its.pio), min(ours.mwdma, its.mwdma),
                                  min(ours.udma, its.udma)};
    print_modes(ch, "controller supports", ours);
    print_modes(ch, "target supports", its);
    ch->ops->set_timing(ch, modes.pio, modes.mwdma, modes.udma);
    set_device_modes(ch, modes);
    print_modes(ch, "using", modes);

    // This is the test of the new modes: data that cannot be read at the chosen speed shows here,
    // before anybody relies on the device.
    if (const u32 result = ata_identify(ch, &id)) {
        ata_soft_reset(ch);
        return result;
    }
    ch->sec_size = 512;
    ch->num_sec = id.num_sec;
    strrcpy(ch->serial, id.serial, sizeof ch->serial);
    ch->cylinders = id.words[1];
    ch->heads = u8(id.words[3]);
    ch->sectors = u8(id.words[6]);
    ata_printf(ch, "ata%u: %u sectors of %u bytes, c/h/s is %u/%u/%u\n", ch->unit, ch->num_sec, ch->sec_size,
               ch->cylinders, ch->heads, ch->sectors);

    constexpr u32 STANDBY_AFTER = 200;  // times 5 s
    // The idle command also sets the standby timer, here to 200 times 5 s, or 1000 s without use.
    const u32 result = ata_command(ch, ATA_IDLE, STANDBY_AFTER);
    if (result) ata_soft_reset(ch);
    return result;
}

}  // namespace mv

/*
 * Drives the controller through the derived class's read and write: channel, offset and data
 * first, then a command in the control word, which is polled until done. ctrlWrite and ctrlRead
 * hold the guard for the whole sequence, since a second caller would overwrite the channel and
 * offset. tryWrite takes no guard and returns errors, so its caller handles both.
 */
#include "sw/links/StratixV_AltXcvrReconfig.h"

#include "zyk/kprintf.h"

namespace mv {

// The bits in `end` end the wait for a busy controller, too.
u32 StratixV_AltXcvrReconfig::result(u32 base, u32 end) {
    for (u32 polls = 0; polls < 100'000; ++polls) {
        const u32 control = read(base + CONTROL);
        // With end = FAILED a control word of 0x300 returns FAILED at once; with end = 0 it is
        // polled until BUSY clears.
        if (!(control & BUSY) || control & end) return control & FAILED;
        busyWait();
    }
    return BUSY;
}

void StratixV_AltXcvrReconfig::expectDone(u32 base, u32 channel) {
    const u32 error = result(base, 0);
    if (error == FAILED) fatal(__FILE__, __LINE__);
    if (error == BUSY) kprintf("Transceiver channel %u stays busy\n", channel);
}

void StratixV_AltXcvrReconfig::startWrite(u32 base, u32 channel, u32 offset, u32 data, u32 mode) {
    write(base + CHANNEL, channel);
    if (mode) write(base + CONTROL, mode);
    write(base + OFFSET, offset);
    write(base + DATA, data);
    write(base + CONTROL, mode | WRITE);
}
u32 StratixV_AltXcvrReconfig::tryWrite(u32 base, u32 channel, u32 offset, u32 data, u32 mode) {
    startWrite(base, channel, offset, data, mode);
    return result(base, FAILED);
}

void StratixV_AltXcvrReconfig::ctrlWrite(u32 base, u32 channel, u32 offset, u32 data) {
    const HWAccessGuard guard(this);
    startWrite(base, channel, offset, data, 0);
    expectDone(base, channel);
}

u32 StratixV_AltXcvrReconfig::ctrlRead(u32 base, u32 channel, u32 offset) {
    const HWAccessGuard guard(this);
    write(base + CHANNEL, channel);
    write(base + OFFSET, offset);
    write(base + CONTROL, READ);
    expectDone(base, channel);
    return read(base + DATA);
}

void StratixV_AltXcvrReconfig::setEyeBits(u32 channel, u32 bits, u32 value) {
    // Word 3 holds several fields, so the others are read and kept. The value must already be
    // shifted: rate band 2 comes as 2 << 9 = 0x400.
    ctrlWrite(EYE, channel, 3, (ctrlRead(EYE, channel, 3) & ~bits) | value);
}

}  // namespace mv

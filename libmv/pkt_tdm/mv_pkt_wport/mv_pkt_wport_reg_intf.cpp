/*
 * Turns stream numbers and settings into register numbers and words, computing the places from the
 * counts that the hardware reports. read and write obtain the layout before they touch a register,
 * and the methods for one stream check its number against it. Control, enable mask and packet
 * times are kept as shadows, so one field can change without the register being read back. Status
 * bits and debug flags are cached until invalidateFlags.
 */
#include "libmv/pkt_tdm/mv_pkt_wport/mv_pkt_wport_reg_intf.h"

#include "zyk/kprintf.h"

namespace mv {

// The numbers of the static registers. EXPECTED_STATICS follows the last of them and so is their
// count: registers 0 to 10 make 11.
enum : u32 {
    NUM_STATICS = 3,
    NUM_STREAMS,
    CONTROL,
    DEBUG_FLAGS,
    CLOCK,
    INTERRUPT_FIFO,
    VALID_PACKET_TIMES,
    INVALID_PACKET_TIMES,
    EXPECTED_STATICS
};

// ---- Layout

void ZAQacketWritePortRegIntf::readLayout() {
    // Set before the first read, since read calls layout, which would otherwise call this function
    // again without end.
    _layoutRead = true;
    _layout.statics = u32(read(NUM_STATICS));
    if (_layout.statics != EXPECTED_STATICS)
        kprintf(
            "ZAQacketWritePortRegIntf:WARNING:%s:%d: SW and HW disagree on number of static registers, using "
            "HW\n",
            __FILE__, __LINE__);
    _layout.streams = u32(read(NUM_STREAMS));
    // Rounds up: 64 streams need one word, 65 need two.
    _layout.bitmapWords = (_layout.streams + 63) / 64;
    _layout.capability = read(CLOCK);
    // rowReg works from statics and streams, so both must be stored by now. With 11 static
    // registers and 16 streams the rows end at 90, the bitmaps are 91 to 93, the command is 94,
    // the enable mask 95, and the statuses start at 96.
    _layout.commandReg = rowReg(ROWS, 0) + 3;  // after bitmaps of one word each
    _layout.enableReg = _layout.commandReg + 1;
    _layout.statusReg = _layout.enableReg + 1;
}

const ZAQacketWritePortRegIntf::Layout& ZAQacketWritePortRegIntf::layout() {
    if (!_layoutRead) readLayout();
    return _layout;
}

u64 ZAQacketWritePortRegIntf::read(u32 reg) {
    layout();
    u64 value = 0;
    readReg(reg, &value);
    return value;
}

void ZAQacketWritePortRegIntf::write(u32 reg, u64 value) {
    layout();
    writeReg(reg, u32(value >> 32), u32(value));
}

static bool stream_below(u32 s, u32 limit, std::source_location at = std::source_location::current()) {
    if (s >= limit)
        kprintf("ZAQacketWritePortRegIntf:ERROR:%s:%d: Stream index (%lu) is out of bounds!\n",
                at.file_name(), at.line(), s);
    return s < limit;
}

// The location defaults to that of the call, so the message names the method that was given the
// bad number.
bool ZAQacketWritePortRegIntf::checkStream(u32 s, std::source_location at) {
    return stream_below(s, layout().streams, at);
}

// ---- Streams

void ZAQacketWritePortRegIntf::setStreamStart(u32 s, u32 high, u32 low) {
    if (checkStream(s)) writeReg(rowReg(START, s), high, low);
}

int ZAQacketWritePortRegIntf::readAudioStatus(u32 s, u32* packetTime, u32* payloadBytes) {
    if (!checkStream(s)) return -1;
    // A status of 0x00050003 gives packet time 5 and (3 - 1) * 8 = 16 bytes. A count of 0 must not
    // be decremented, as it would wrap.
    const u32 status = u32(read(layout().statusReg + s)), words = status & 0xFFFF;  // one more than there are
    *packetTime = status >> 16;
    *payloadBytes = words ? (words - 1) * 8 : 0;
    return 0;
}

void ZAQacketWritePortRegIntf::requestStream(u32 s) {
    if (checkStream(s)) write(bitmapReg(REQUESTS, s), u64(1) << s % 64);
}

void ZAQacketWritePortRegIntf::setEnableMask(u32 high, u32 low) {
    _enabled = u64(high) << 32 | low;
    write(layout().enableReg, _enabled);
}

void ZAQacketWritePortRegIntf::enableStream(u32 s, bool on) {
    // The mask is one word of 64 bits, so a stream past it is refused even if the block has it;
    // the shift below would be undefined.
    if (!checkStream(s) || !stream_below(s, MAX_STREAMS)) return;
    _enabled = (_enabled & ~(u64(1) << s)) | u64(on) << s;
    write(layout().enableReg, _enabled);
}

void ZAQacketWritePortRegIntf::command(u32 s, u32 value) {
    constexpr u32 STROBE = 0x80000000;
    if (!checkStream(s)) return;
    // The value must fit in 16 bits, or it runs into the stream number. Stream 2 with value 5
    // gives 0x00020005, which is written first without and then with the strobe bit, between a
    // word of zeros and one of ones.
    const u32 word = s << 16 | value;
    const u64 steps[] = {0, word, word | STROBE, ~u64(0)};
    for (const u64 step : steps) write(layout().commandReg, step);
}

// ---- The whole port

void ZAQacketWritePortRegIntf::setValidPacketTime(u32 value, u32 index) {
    constexpr u64 FIELD = 0xFFFF;
    if (index > 2) {
        kprintf("ZAQacketWritePortRegIntf:ERROR:%s:%d: index of valid PacketTime (%u) is out of bounds!\n",
                __FILE__, __LINE__, index);
        return;
    }
    // One register holds the three times, so the other two are written again from the shadow.
    // Index 1 replaces bits 16 to 31.
    _packetTimes = (_packetTimes & ~(FIELD << 16 * index)) | (value & FIELD) << 16 * index;
    write(VALID_PACKET_TIMES, _packetTimes);
}

// The bit after those of the streams says that the FIFO was empty.
u32 ZAQacketWritePortRegIntf::drainInterrupts(u64* out, u32 max) {
    // With 16 streams this is bit 16. From 64 streams on a word has no such bit and the shift
    // would be undefined, so max alone ends the loop.
    const u64 empty = layout().streams < 64 ? u64(1) << layout().streams : 0;
    u32 count = 0;
    for (; count < max; ++count) {
        const u64 entry = read(INTERRUPT_FIFO);
        if (entry & empty) break;
        out[count] = entry;
    }
    return count;
}

void ZAQacketWritePortRegIntf::setControl(u64 mask, u64 bits) {
    // Bits outside the mask are dropped, so a field that is too wide can't spill into its
    // neighbours.
    _control = (_control & ~mask) | (bits & mask);
    _controlDirty = true;
}

void ZAQacketWritePortRegIntf::commitControl() {
    if (!_controlDirty) return;
    write(CONTROL, _control);
    // The strobes leave the shadow once written, or the next commit would repeat them. Enable and
    // packet time stay.
    _control &= ~(APPLY | INITIALISE);
    _controlDirty = false;
}

// ---- Flags

bool ZAQacketWritePortRegIntf::bitOfStream(Bitmap bitmap, u32 s) {
    if (!checkStream(s)) return false;
    CachedWord& word = _bitmaps[bitmap];
    // One word is kept for each bitmap, so asking for streams 3 and 70 in turn reads the register
    // each time.
    if (!word.valid || word.index != s / 64) word = {read(bitmapReg(bitmap, s)), s / 64, true};
    return word.bits >> s % 64 & 1;
}

const ZAQacketWritePortRegIntf::DebugFlags& ZAQacketWritePortRegIntf::getDebugFlags() {
    if (_flagsValid) return _flags;
    const u64 word = read(DEBUG_FLAGS);
    const auto flag = [word](u32 bit) { return (word >> bit & 1) != 0; };
    _flags = {
        .dataOverflow = flag(0),
        .dataUnderflow = flag(1),
        .dataPushBackError = flag(2),
        .commandOverflow = flag(3),
        .commandUnderflow = flag(4),
        .dataStarved = flag(5),
        .irqOverflow = flag(6),
        .irqUnderflow = flag(7),
        .handshakeError = flag(8),
        .interfaceDropped = u32(word >> 9 & 3),
        .interfaceDropFifoError = u32(word >> 11 & 3),
        .dataStarvedCount = u32(word >> 32 & 0x1FFFF),
        .invalidPacketTimes = u32(read(INVALID_PACKET_TIMES)),
    };
    _flagsValid = true;
    return _flags;
}

void ZAQacketWritePortRegIntf::invalidateFlags() {
    _flagsValid = false;
    for (CachedWord& word : _bitmaps) word.valid = false;
}

}  // namespace mv

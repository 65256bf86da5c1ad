#include "libmv/pkt_tdm/mv_pkt_wport/mv_pkt_wport.h"

#include <assert.h>

#include <iterator>

#include "lib/util/quotient.h"
#include "zyk/kprintf.h"

namespace mv {

ZAQacketWritePort::ZAQacketWritePort(ZAQacketWritePortRegIntf* registers, u32 addressShift, u32 addressBase)
    : _registers(*registers), _addressShift(addressShift), _addressBase(addressBase) {
    assert(addressShift < 64);
}

void ZAQacketWritePort::init() {
    constexpr u32 VALID_PACKET_TIMES[] = {6, 48, 6};
    _registers.setInitialise();
    _registers.commitControl();
    for (u32 n = 0; n < std::size(VALID_PACKET_TIMES); ++n)
        _registers.setValidPacketTime(VALID_PACKET_TIMES[n], n);
    _channels = 1;
    _lastPacketTime = _invalidPacketTimes = 0;
    for (Counters& counters : _counters) counters = {};
}

void ZAQacketWritePort::enable(bool on) {
    _registers.setEnable(on);
    _registers.commitControl();
}

void ZAQacketWritePort::setPacketTime(u64 nanoseconds) {
    _registers.setPacketTime(u32(_registers.getCapability() * nanoseconds / 1'000'000'000));
    _registers.commitControl();
}

// ---- Streams

bool ZAQacketWritePort::checkRange(u32 first, u32 count) {
    const u32 streams = _registers.getNumStreams();
    if (count > streams)
        kprintf("ZAQacketWritePort:ERROR:%s:%d: Too many streams requested (%lu)!\n", __FILE__, __LINE__,
                count);
    else if (first >= streams)
        kprintf("ZAQacketWritePort:ERROR:%s:%d: Invalid stream start (%lu)!\n", __FILE__, __LINE__, first);
    else if (count > streams - first)
        kprintf("ZAQacketWritePort:ERROR:%s:%d: Invalid streams requested (%lu,%lu)!\n", __FILE__, __LINE__,
                first, count);
    else
        return true;
    return false;
}

bool ZAQacketWritePort::getStreamState(u32 s) {
    _registers.invalidateFlags();
    return _registers.getStreamState(s);
}

int ZAQacketWritePort::getStreamStates(u32 first, u32 count, u8* out) {
    _registers.invalidateFlags();
    if (!checkRange(first, count)) return -1;
    for (u32 n = 0; n < count; ++n) out[n] = _registers.getStreamState(first + n);
    return 0;
}

void ZAQacketWritePort::apply() {
    _registers.setApplyStrobe();
    _registers.commitControl();
}

void ZAQacketWritePort::requestStream(u32 s) {
    if (!_registers.checkStream(s)) return;
    _registers.requestStream(s);
    apply();
}

int ZAQacketWritePort::requestStreams(u32 first, u32 count, const u8* selected) {
    if (!checkRange(first, count)) return -1;
    for (u32 n = 0; n < count; ++n)
        if (selected[n]) _registers.requestStream(first + n);
    apply();
    return 0;
}

void ZAQacketWritePort::setStreamAddress(u32 s, u64 address) {
    const u64 start = (address << _addressShift) + _addressBase;
    _registers.setStreamStart(s, u32(start >> 32), u32(start));
}

int ZAQacketWritePort::getStreamFill(u32 s, u64* time, u64* level, bool* linked) {
    if (!_registers.checkStream(s)) return -1;
    const u32 leader = _registers.readLinkedStream(s);
    if (!_registers.checkStream(leader) || leader >= std::size(_counters)) return -1;
    Counters& counters = _counters[leader];
    if (leader == s) {
        counters.b = _registers.readCounterB(s);  // first: it follows A
        counters.a = _registers.readCounterA(s);
    }
    if (time) *time = (counters.b - _addressBase) >> _addressShift;
    if (level) *level = counters.a - counters.b;
    if (linked) *linked = leader != s;
    return counters.b > counters.a ? -1 : 0;
}

// ---- Audio

u32 ZAQacketWritePort::readPacketTime(u32 s, u32* payloadBytes) {
    constexpr u32 KNOWN[] = {6, 12, 48, 96}, TOLERANCE = 2;
    u32 measured;
    if (!_registers.checkStream(s) ||
        _registers.readAudioStatus(_registers.readLinkedStream(s), &measured, payloadBytes) < 0)
        return 0;
    for (const u32 known : KNOWN)
        if (measured >= known - TOLERANCE && measured <= known + TOLERANCE) return _lastPacketTime = known;
    ++_invalidPacketTimes;
    if (_debugPrint)
        kprintf(
            "ZAQacketWritePort:WARNING:%s:%d: Unregcognized Audio RTP Packet Time %d is received . from "
            "stream=%d payload lenght=%d\n",
            __FILE__, __LINE__, measured, s, *payloadBytes);
    return 0;
}

u32 ZAQacketWritePort::getAudioPacketTime(u32 s) {
    u32 payloadBytes;
    return readPacketTime(s, &payloadBytes);
}

u32 ZAQacketWritePort::getAudioPacketTimeAndChannels(u32 s) {
    constexpr u32 SAMPLE_BYTES = 3;
    u32 payloadBytes = 0;
    const u32 packetTime = readPacketTime(s, &payloadBytes);
    _channels = quotient(payloadBytes, packetTime * SAMPLE_BYTES);
    return packetTime;
}

void ZAQacketWritePort::dump() {
    const ZAQacketWritePortRegIntf::DebugFlags& flags = _registers.getDebugFlags();
    const auto line = [](const char* label, u32 value) { kprintf("%-27s = %lu\n", label, value); };
    puts("Debug Flags:");
    line("Interface Dropped", flags.interfaceDropped);
    line("Interface Drop FIFO Error", flags.interfaceDropFifoError);
    line("Data Buffer Overflow", flags.dataOverflow);
    line("Data Buffer Underflow", flags.dataUnderflow);
    line("Data Buffer Push Back Error", flags.dataPushBackError);
    line("Command Buffer Overflow", flags.commandOverflow);
    line("Command Buffer Underflow", flags.commandUnderflow);
    line("Data Buffer Starved", flags.dataStarved);
    line("Data Buffer Starved Count", flags.dataStarvedCount);
    line("IRQ Buffer Overflow", flags.irqOverflow);
    line("IRQ Buffer Underflow", flags.irqUnderflow);
    line("Handshake Error", flags.handshakeError);

    kprintf("Stream Gap Error:");
    u32 gaps = 0;
    for (u32 s = 0; s < _registers.getNumStreams(); ++s)
        if (_registers.getStreamGapError(s)) kprintf("%s %lu", gaps++ ? "," : "", s);
    puts(gaps ? "" : " none");

    kprintf("Audio Packet Count with invalid packet time   = %lu\n", flags.invalidPacketTimes);
    kprintf("Audio Page Count with invalid packet time     = %u\n", _invalidPacketTimes);
    kprintf("Audio Wrong Packet Time Debug Print           = %u\n", _debugPrint);
}

}  // namespace mv

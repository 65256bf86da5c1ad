#include "captions/digital/dtv_decoder.h"

#include <utility>

namespace mv {

void DtvDecoder::selectService(u32 service, bool narrow) {
    _selected = service;
    _service.reset();
    _screen = DtvScreen(narrow);
}

u64 DtvDecoder::takeSeen() { return std::exchange(_seen, 0); }

// A packet's first byte counts its pairs, 0 for the most there can be.
void DtvDecoder::addPair(bool startsPacket, u8 first, u8 second) {
    if (startsPacket) endPacket();
    if (!startsPacket && !_length) return;
    _packet[_length++] = first;
    _packet[_length++] = second;
    if (_length % sizeof _packet == 2 * _packet[0] % sizeof _packet) endPacket();
}

// Of a packet that is cut short, the whole blocks count.
void DtvDecoder::endPacket() {
    constexpr u32 NUMBER_FOLLOWS = 7;
    const u32 length = std::exchange(_length, 0);
    for (u32 at = 1; at < length;) {
        const u32 size = _packet[at] & 31;
        u32 service = _packet[at++] >> 5;
        if (service == NUMBER_FOLLOWS && size && at < length) service = _packet[at++] & 63;
        if (!service || size > length - at) return;
        if (size) takeBlock(service, _packet + at, size);
        at += size;
    }
}

void DtvDecoder::takeBlock(u32 service, const u8* bytes, u32 size) {
    _seen |= u64(1) << service;
    if (service != _selected || !_service.put(bytes, size)) return;
    while (const u32 length = _screen.execute(_service.read, _service.count)) _service.take(length);
}

}  // namespace mv

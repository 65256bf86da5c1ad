/*
 * Each pair chooses the packet that _current points to, adds to it or ends it. While _current is
 * null, pairs without a start or continue code are ignored.
 */
#include "captions/line21/xds_assembler.h"

#include <initializer_list>

namespace mv {

void XdsAssembler::reset() {
    _store.reset();
    _current = nullptr;
    clearAll();
}

XdsPacket* XdsAssembler::findSlot(u8 xdsClass, u8 type) {
    for (XdsPacket& slot : _slots)
        if (slot.inUse && slot.xdsClass == xdsClass && slot.type == type) return &slot;
    return nullptr;
}

XdsPacket* XdsAssembler::allocSlot(u8 xdsClass, u8 type) {
    for (XdsPacket& slot : _slots) {
        if (slot.inUse) continue;
        slot.start(xdsClass, type);
        return &slot;
    }
    return nullptr;
}

void XdsAssembler::clearAll() {
    for (XdsPacket& slot : _slots) slot.clear();
}

void XdsAssembler::begin(u8 xdsClass, u8 type) {
    // A packet that starts again loses what it had so far.
    if ((_current = findSlot(xdsClass, type))) return _current->start(xdsClass, type);
    if ((_current = allocSlot(xdsClass, type))) return;
    // With all six slots taken, the unfinished packets are given up, so the next allocation can't
    // fail.
    clearAll();
    _current = allocSlot(xdsClass, type);
}

void XdsAssembler::end(u8 checksum) {
    if (checksum == _current->checksum() && xds_packet_is_valid(*_current)) _store.store(*_current);
    _current->clear();
    _current = nullptr;
}

void XdsAssembler::addBytePair(u8 b1, u8 b2) {
    if (b1 && b1 < XDS_END) {
        if (b1 & 1) return begin(b1, b2);
        // Code 2 continues class 1. A packet that isn't under way gives null, and its bytes are
        // skipped.
        _current = findSlot(b1 - 1, b2);
        return;
    }
    if (!_current) return;
    if (b1 == XDS_END) return end(b2);
    for (const u8 byte : {b1, b2})
        if (!byte || byte >= ' ') _current->addByte(byte);
}

}  // namespace mv

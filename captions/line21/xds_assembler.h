// Puts XDS packets together from pairs of bytes, without their parity, and stores the good ones. A packet may
// be interrupted by others and go on later; six can be under way.
#pragma once
#include "captions/line21/xds_items.h"

namespace mv {

class XdsAssembler {
  public:
    explicit XdsAssembler(XdsItemStore& store) : _store(store) {}
    void reset();  // the store, too
    void addBytePair(u8 b1, u8 b2);

  private:
    XdsPacket* findSlot(u8 xdsClass, u8 type);
    XdsPacket* allocSlot(u8 xdsClass, u8 type);
    void clearAll();
    void begin(u8 xdsClass, u8 type);
    void end(u8 checksum);

    XdsItemStore& _store;
    XdsPacket* _current = nullptr;
    XdsPacket _slots[6];
};

}  // namespace mv

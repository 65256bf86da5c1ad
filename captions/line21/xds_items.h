// Extended data services (CEA-608): a packet, and the ten items about programme and station that are kept.
#pragma once
#include "libvisin/video/ancillary_data.h"

namespace mv {

constexpr u8 XDS_END = 0x0F;  // the codes below it start a packet, if odd, or continue one

struct XdsPacket {
    static constexpr u32 MAX_LENGTH = 32;

    void clear() { *this = {}; }
    void start(u8 startCode, u8 typeCode) { *this = {true, startCode, typeCode}; }
    void addByte(u8 byte) {
        if (length < MAX_LENGTH) data[length++] = byte;
    }
    u8 checksum() const;

    bool inUse = false;
    u8 xdsClass = 0, type = 0;  // the class is its start code
    u8 data[MAX_LENGTH] = {};
    u32 length = 0;
};

bool xds_packet_is_valid(const XdsPacket& packet);  // it is one of the items, and has a length of that

class XdsItemStore {
  public:
    struct News {
        bool item, rating;
    };

    XdsItemStore() { reset(); }
    void reset();
    void dropRating();
    void dropAllButRating();
    void store(const XdsPacket& packet);  // ignores one that is not valid

    const visin::XdsData& items() const { return _items; }
    News takeNews();  // whether any has changed since the last call, and whether a rating was stored

  private:
    visin::XdsData _items;
    News _news;
};

}  // namespace mv

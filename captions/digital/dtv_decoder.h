// Puts the packets of digital captions (CEA-708) together from pairs of bytes and takes their service blocks
// apart. One service is drawn; of the others it is only noted that they are there.
#pragma once
#include "captions/caption_service.h"
#include "captions/digital/dtv_screen.h"

namespace mv {

class DtvDecoder {
  public:
    DtvDecoder() { _service.reset(); }
    DtvDecoder(const DtvDecoder&) = delete;
    // 1 to 63, or 0 for none. Its screen starts empty; for a picture of 4:3 it is narrow.
    void selectService(u32 service, bool narrow = false);
    void addPair(bool startsPacket, u8 first, u8 second);

    u64 takeSeen();  // bit n for service n, since the last call
    void draw(CaptionGrid& grid) const { _screen.draw(grid); }

  private:
    void endPacket();
    void takeBlock(u32 service, const u8* bytes, u32 size);

    u8 _packet[128];
    u32 _length = 0;  // 0 between packets
    u32 _selected = 0;
    u64 _seen = 0;
    captionService _service;  // holds a command whose rest is still to come
    DtvScreen _screen;
};

}  // namespace mv

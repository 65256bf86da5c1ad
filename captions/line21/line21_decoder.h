// Sorts the pairs of line 21 (CEA-608) out: each field carries two caption channels and two text services,
// the second one XDS as well. One channel is drawn; of the others it is only noted that they are there.
#pragma once
#include "captions/line21/line21_screen.h"
#include "captions/line21/xds_assembler.h"

namespace mv {

class Line21Decoder {
  public:
    static constexpr u32 CHANNELS = 4;
    struct Seen {
        u8 captions, text;  // bit 0: CC1, T1
        bool xds;
    };

    explicit Line21Decoder(XdsItemStore& items) : _xds(items) {}
    void selectChannel(u32 channel);               // 1 to 4, or 0 for none; its screen starts empty
    void eraseDisplayed();                         // as that channel's own command would
    void addPair(u32 field, u8 first, u8 second);  // as sent, with parity; fields count from 0

    Seen takeSeen();  // since the last call
    void draw(CaptionGrid& grid) const { _screen.draw(grid); }

  private:
    struct Field {
        u32 channel = 0;  // of the last control code, 1 to 4
        bool inXds = false;
        u16 repeatable = 0;  // the last pair, if it was a control code that has come once
    };

    void control(u32 field, u8 first, u8 second);
    bool note(u32 channel, bool text);

    Field _fields[2];
    bool _inText[CHANNELS + 1] = {};
    u32 _selected = 0;
    Seen _seen = {};
    Line21Screen _screen;
    XdsAssembler _xds;
};

}  // namespace mv

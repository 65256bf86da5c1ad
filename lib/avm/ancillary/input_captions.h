// The three kinds of captions of one input: their decoders, which of them is drawn into the caption buffer,
// their faults, and the XDS items that come with them. A field's data goes between `begin` and `end`.
#pragma once
#include <optional>

#include "captions/digital/dtv_decoder.h"
#include "captions/line21/line21_decoder.h"
#include "captions/teletext/wst_decoder.h"
#include "lib/avm/ancillary/avm_flags.h"
#include "lib/avm/ancillary/byte_reader.h"
#include "lib/avm/presence.h"
#include "libvisin/video_input.h"

namespace mv {

class InputCaptions {
  public:
    InputCaptions(visin::VideoInput& video, AvmFlags& flags) : _video(video), _flags(flags) {}

    void begin();
    void takeLine21(u32 field, u8 first, u8 second);  // from the line itself
    void takeCaptionData(ByteSpan triples);           // from a packet
    void takeTeletext(const WstPacket& packet);
    void end();

    void erase();  // all that waits to be shown, too

  private:
    struct Choice {
        CaptionGrid::Style style = CaptionGrid::LINE_21;
        u32 number = 0;  // of the channel or service; 0: none

        bool operator==(const Choice&) const = default;
    };
    static constexpr u32 STALE_MS = 16'000;  // without any data, after which a caption is taken down

    Choice choose() const;
    void restartTeletext();
    void draw();
    void followXds();

    visin::VideoInput& _video;
    AvmFlags& _flags;
    XdsItemStore _xds;
    Line21Decoder _line21{_xds};
    DtvDecoder _digital;
    WstDecoder _teletext;
    Choice _drawn;
    Presence _drawnData{STALE_MS}, _lineItself;
    std::optional<visin::ChangeLatch> _rating;  // from the first one on, which is no change
};

}  // namespace mv

// The readers that turn a mixer's or router's bytes into labels and tallies, as the packet service drives
// them. Only one thread may use a reader. Image Video is a stream and may be cut anywhere; the TSL protocols
// come as whole packets.
#pragma once
#include "libmv/protocols/readers/image_video.h"
#include "libmv/protocols/readers/tsl.h"
#include "libmv/protocols/readers/umd_protocol.h"

namespace mv {

// The Image Video reader of this card: its VGPI commands go to the store.
class VgpiState final : public ImageVideoReader {
  public:
    void set_vgpi_state(u32 vgpi, bool on) override;
};

inline void umd_image_video_init(ImageVideoReader* reader, u32 protocol, u32 index) {
    image_video_init(reader, protocol, index);
}
void umd_feed_bytes(ImageVideoReader* reader, u32 count, const u8* bytes);

int umd_binary_init(TslReader* reader, u32 protocol, u32 index);  // returns 0
// The packet's first message. One that is cut short is dropped.
void umd_binary_dispatch(TslReader* reader, u32 count, const u8* bytes);

}  // namespace mv

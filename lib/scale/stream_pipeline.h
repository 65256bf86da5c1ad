// Sets a pipeline of an output scaler to bring a stream's next picture into a page of the frame memory. The
// scaler's multiplexer gets the same read port, whichever of the two will list the pipeline.
#pragma once
#include "lib/scale/tav_vid_scaler.h"
#include "lib/util/geometry/rect.h"
#include "sw/sources/input_scaler.h"
#include "sw/sources/shown_picture.h"
#include "sw/sources/video_stream.h"

namespace mv {

struct StreamPipeline {
    TAVScaler& out;
    TAVScaler* mux;  // null on a card with one bank
    u32 p;

    void program(const VideoStream& stream, const ShownPicture& picture, const InputPage& from,
                 u32 to_page) const;

  private:
    TAVScaler::BorderSettings borderAround(const Rect& picture, const VideoStream& stream) const;
    void writeAll(const TAVScaler::BorderSettings& border, bool blur) const;
    void writeAddresses() const;
};

inline void calc_black_border(TAVScaler& scaler, u32 p) { scaler.calcBorderColour(p, 64, 512, 512); }

}  // namespace mv

// Which part of an input's picture a stream shows, and where. The picture fills its window unless the input
// keeps its shape. Then it is fitted into the whole window, and cut to the part of that which can be seen.
#pragma once
#include "lib/util/geometry/rect.h"
#include "sw/sources/video_stream.h"

namespace mv {

struct ShownPicture {
    VideoStream::pctcrop_t part;
    // Within the stream's width and height, the rest of which is black. A picture of which nothing can be
    // seen lies below them: a scaler has to make one, and the window is black.
    Rect place;
    Rect whole;  // where all of the window's picture lies, beyond the stream's edges too

    bool is_seen(const VideoStream& stream) const { return place.y < stream.height; }
    ShownPicture below(s32 lines) const;  // as small as a scaler can make it
};
ShownPicture shown_picture(const VideoStream& stream);

}  // namespace mv

#include "sw/sources/video_stream.h"

#include "lib/util/number.h"

namespace mv {

StreamManager& ms_stream_mgr() {
    static StreamManager streams;
    return streams;
}

template <class Change>
static int change_stream(StreamManager& streams, u16 lsid, Change change) {
    assert_held(&streams.mutex);
    VideoStream* const stream = streams.findStream(lsid);
    if (!stream) return -1;
    change(*stream);
    return 0;
}

int videostream_set_field(StreamManager& streams, u16 lsid, u32 field) {
    return change_stream(streams, lsid, [=](VideoStream& s) { s.field = field; });
}

int videostream_set_page(StreamManager& streams, u16 lsid, u32 page) {
    return change_stream(streams, lsid, [=](VideoStream& s) { s.page = page; });
}

int videostream_set_size(StreamManager& streams, u16 lsid, u16 width, u16 height) {
    return change_stream(streams, lsid, [=](VideoStream& s) {
        s.width = width;
        s.height = height;
        s.changed = true;
    });
}

bool videostream_any_needs_save(const StreamManager& streams) {
    for (const plist_elem* e = streams.activeList(); e; e = plistElemNext(e)) {
        const VideoStream& stream = *streams.streamOf(e);
        if (stream.active && videostream_needs_save(stream)) return true;
    }
    return false;
}

void videostream_print_lsid(const VideoStream& s) {
    const auto percent = [](double fraction) { return to_integer<u32>(fraction * 100); };
    kprintf("lsid%u:index%lu:src%u:cfg%u:active%u:width%u:height%u:crop l%ut%uw%uh%u:pctcrop l%ut%uw%uh%u\n",
            s.key, s.index, s.input, s.config, s.active, s.width, s.height, s.crop.x, s.crop.y, s.crop.w,
            s.crop.h, percent(s.pctcrop.x), percent(s.pctcrop.y), percent(s.pctcrop.w), percent(s.pctcrop.h));
}

}  // namespace mv

// The card's streams: one input, cropped and scaled to one size, under the LSID by which windows know it.
// Whoever looks at records or lists, or changes them, holds the stream manager's mutex, from the first word
// to the last: the work of an output frame must never see a stream with its new size and its old crop.
#pragma once
#include "libvisin/streams/stream_manager_base.h"
#include "sw/fpga_reg_if.h"
#include "zyk/kmutex.h"

namespace mv {

constexpr u32 MAX_VID_STREAMS = 128;
constexpr u32 STREAMS_PER_BANK = MAX_VID_STREAMS / MAX_BANKS;  // an LSID tells on which bank it is shown

struct VideoStream {
    static constexpr u32 NONE = 255;  // as input or config

    bool active = false;
    u32 index = 0;                   // of the record, and of its ring of pages
    bool changed = true;             // new, or of a new size
    u16 key = visin::NO_STREAM_KEY;  // the LSID
    u32 input = NONE, config = NONE;
    u16 width = 0, height = 0;  // scaled
    bool osd = false;
    bool dirty = true;  // its description is to be saved
    struct crop_t {
        s32 x = 0, y = 0, w = 0, h = 0;
    } crop;
    struct pctcrop_t {  // fractions of the input's picture
        double x = 0, y = 0, w = 1, h = 1;

        bool isSound() const { return x >= 0 && y >= 0 && w > 0 && h > 0; }
    } pctcrop;
    struct window_t {  // of which the scaled picture is the part that can be seen; without a size it is all
        s32 width = 0, height = 0;
        s32 x = 0, y = 0;  // of that part
        pctcrop_t crop;    // for the whole window
    } window;

    // An account of the output frames that nobody reads: the pages that windows show come from uc_scaler.h.
    u32 hold = 0;     // 0 lets a ring of two pages step with every output frame
    u32 counter = 0;  // those steps
    u32 field = 0, page = 0;

    bool hasSoundCrop() const { return pctcrop.isSound(); }
    pctcrop_t shownCrop() const { return hasSoundCrop() ? pctcrop : pctcrop_t{}; }
    void reset() { *this = {.index = index, .crop = {}, .pctcrop = {}, .window = {}}; }
};

struct StreamManager : visin::StreamManagerBase<VideoStream, MAX_VID_STREAMS, MAX_VID_INPUTS> {
    ready_mutex mutex;
};
StreamManager& ms_stream_mgr();

// These return 0, or -1 when there is no such stream.
int videostream_set_field(StreamManager& streams, u16 lsid, u32 field);
int videostream_set_page(StreamManager& streams, u16 lsid, u32 page);
int videostream_set_size(StreamManager& streams, u16 lsid, u16 width, u16 height);

inline bool videostream_needs_save(const VideoStream& stream) { return stream.dirty || stream.changed; }
bool videostream_any_needs_save(const StreamManager& streams);
void videostream_print_lsid(const VideoStream& stream);

}  // namespace mv

// Streams as text of the object language, and the record of the settings that keeps that text compressed:
//     obj VideoStream(7) { input=2 config=0 width=960 height=540 ... obj CropRect() { cropl=0 ... } }
// Saving and loading take the stream manager's mutex, and not while they wait for the settings; the others
// leave that to their caller.
#pragma once
#include <span>

#include "qosl/semantic.h"
#include "sw/sources/video_stream.h"

namespace mv {

class QoslWriter;

void videostream_write(const VideoStream& stream, QoslWriter& writer);
void videostream_write_all(std::span<const VideoStream> streams, QoslWriter& writer);
// For writing them without the mutex.
std::span<const VideoStream> videostream_copy_active(const StreamManager& streams,
                                                     VideoStream (&copies)[MAX_VID_STREAMS]);

// Adds the streams that a text describes; none of them if it has a syntax error. They show the whole picture:
// the fractional crop is not read.
class SemStream : public Semantics {
  public:
    explicit SemStream(StreamManager& streams) : _streams(streams) {}

    void beginParse() override { _madeCount = 0; }
    void endParse(int result) override;
    void x_startDef() override;
    void x_endDef() override;
    void x_assign(const token_t* name, const token_t* op, const token_t* value) override;

  private:
    int objectId();
    bool assignToStream(int attribute, u32 value);
    bool assignToCrop(int attribute, s32 value);

    StreamManager& _streams;
    VideoStream _read;  // the description under way
    u16 _made[MAX_VID_STREAMS];
    u32 _madeCount = 0;
};

int ms_stream_mgr_save();  // if any stream needs it. -1: the record stays as it was
int ms_stream_mgr_load();  // -1: there is no record, or it is damaged

}  // namespace mv

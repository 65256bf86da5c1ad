#include "sw/sources/stream_description.h"

#include <iterator>

#include "fs/settings/nv_buf.h"
#include "fs/settings/nv_ids.h"
#include "fs/streams/ecompbuf.h"
#include "lib/util/number.h"
#include "qosl/parser.h"
#include "qosl/writer.h"

namespace mv {

// ---- Writing

void videostream_write(const VideoStream& s, QoslWriter& writer) {
    const auto put = [&](const char* name, u32 value) { writer.writeUInt(name, value, true); };
    const auto fixed = [](double fraction) { return to_integer<u32>(fraction * 65536); };
    writer.beginObjectNumbered("obj", "VideoStream", s.key, true);
    put("input", s.input);
    put("config", s.config);
    put("width", s.width);
    put("height", s.height);
    put("osdenabled", s.osd);

    writer.beginObject("obj", "CropRect", "", true);
    put("cropl", u32(s.crop.x));
    put("cropt", u32(s.crop.y));
    put("cropw", u32(s.crop.w));
    put("croph", u32(s.crop.h));
    writer.endObject(true);

    writer.beginObject("obj", "PctCropRect", "", true);
    put("pctcropl", fixed(s.pctcrop.x));
    put("pctcropt", fixed(s.pctcrop.y));
    put("pctcropw", fixed(s.pctcrop.w));
    put("pctcroph", fixed(s.pctcrop.h));
    writer.endObject(true);
    writer.endObject(true);
}

std::span<const VideoStream> videostream_copy_active(const StreamManager& streams,
                                                     VideoStream (&copies)[MAX_VID_STREAMS]) {
    u32 count = 0;
    for (const plist_elem* e = streams.activeList(); e; e = plistElemNext(e))
        if (streams.streamOf(e)->active) copies[count++] = *streams.streamOf(e);
    return {copies, count};
}

void videostream_write_all(std::span<const VideoStream> streams, QoslWriter& writer) {
    for (const VideoStream& stream : streams) videostream_write(stream, writer);
}

// ---- Reading

namespace {

enum { STREAM, CROP_RECT, LSID, INPUT, CONFIG, WIDTH, HEIGHT, OSD, VIDCHANNEL, CROPL, CROPT, CROPW, CROPH };
constexpr token_t objects[] = {{STREAM, "VideoStream"}, {CROP_RECT, "CropRect"}};
constexpr token_t attributes[] = {
    {LSID, "lsid"},     {INPUT, "input"},    {CONFIG, "config"},         {WIDTH, "width"},
    {HEIGHT, "height"}, {OSD, "osdenabled"}, {VIDCHANNEL, "vidchannel"}, {CROPL, "cropl"},
    {CROPT, "cropt"},   {CROPW, "cropw"},    {CROPH, "croph"},
};

}  // namespace

int SemStream::objectId() {
    return depth ? findName(currentContext()->type, objects, std::size(objects)) : -1;
}

void SemStream::x_startDef() {
    if (objectId() != STREAM) return;
    _read.reset();
    _read.key = u16(min<u32>(strtoul(currentContext()->name, nullptr, 10), visin::NO_STREAM_KEY));
}

void SemStream::x_assign(const token_t* name, const token_t* op, const token_t* value) {
    const int object = objectId(), attribute = findName(name->text, attributes, std::size(attributes));
    if (object < 0) return;
    const u32 number = strtoul(value->text, nullptr, 0);
    if (object == STREAM ? assignToStream(attribute, number) : assignToCrop(attribute, s32(number))) return;
    kprintf("SemStream::assign(%s): %s %s %s\n", currentContext()->type, name->text, op->text, value->text);
}

bool SemStream::assignToStream(int attribute, u32 value) {
    if (attribute == INPUT) _read.input = value;
    if (attribute == CONFIG) _read.config = value;
    if (attribute == WIDTH) _read.width = u16(value);
    if (attribute == HEIGHT) _read.height = u16(value);
    if (attribute == OSD) _read.osd = value == 1;
    return attribute >= INPUT && attribute <= VIDCHANNEL;  // a channel is taken, and means nothing
}

bool SemStream::assignToCrop(int attribute, s32 value) {
    if (attribute < CROPL) return false;
    s32* const fields[] = {&_read.crop.x, &_read.crop.y, &_read.crop.w, &_read.crop.h};
    *fields[attribute - CROPL] = value;
    return true;
}

void SemStream::x_endDef() {
    if (objectId() != STREAM || _read.key == visin::NO_STREAM_KEY) return;
    if (_read.input == VideoStream::NONE || _read.config == VideoStream::NONE) return;
    VideoStream* const stream = _streams.allocateStream(_read.key, _read.input, _read.config);
    if (!stream) {
        kprintf("SemStream::failed to allocate stream with lsid %u\n", _read.key);
        return;
    }
    _read.index = stream->index;
    *stream = _read;
    stream->active = true;
    _made[_madeCount++] = stream->key;
}

// The parser closes the objects that were open at an error, so the last stream may be half of one.
void SemStream::endParse(int result) {
    while (result < 0 && _madeCount) _streams.deactivate(_made[--_madeCount]);
}

// ---- In the settings

namespace {

constexpr u32 RECORD_SIZE = 61440, CODER_SIZE = 64 * 1024;
ready_mutex one_at_a_time;  // who has these buffers
u8 record_buffer[RECORD_SIZE], coder_buffers[5][CODER_SIZE];

// The text passes `lz`, then `huffman`, on its way into the record.
struct Chain {
    ENVBuf record;
    EAdhcBuf huffman{coder_buffers[0], CODER_SIZE, coder_buffers[1], CODER_SIZE, 0};
    ELzBuf lz{coder_buffers[2], CODER_SIZE, coder_buffers[3], CODER_SIZE, coder_buffers[4], CODER_SIZE, 0};

    bool open(char mode, const char* caller) {
        if (!record.setbuf(record_buffer, RECORD_SIZE)) {
            kprintf("%s: NV buffer size (%u) too large\n", caller, RECORD_SIZE);
            return false;
        }
        if (record.open(NV.streams, mode) < 0) return false;
        huffman.open(&record, mode);
        lz.open(&huffman, mode);
        return true;
    }
};

}  // namespace

int ms_stream_mgr_save() {
    const mutex_guard guard(&one_at_a_time);
    static VideoStream copies[MAX_VID_STREAMS];
    std::span<const VideoStream> active;
    {
        StreamManager& streams = ms_stream_mgr();
        const mutex_guard streams_guard(&streams.mutex);
        if (!videostream_any_needs_save(streams)) return 0;
        active = videostream_copy_active(streams, copies);
    }
    Chain chain;
    if (!chain.open('w', __func__)) return -1;
    QoslWriter writer;
    writer.setStream(&chain.lz);
    videostream_write_all(active, writer);
    if (chain.lz.close() < 0 || chain.huffman.finish() < 0 || chain.huffman.close() < 0) return -1;
    return min(chain.record.commit(), 0);
}

int ms_stream_mgr_load() {
    const mutex_guard guard(&one_at_a_time);
    Chain chain;
    QoslStreamInput input;
    if (!chain.open('r', __func__) || input.attachInput(&chain.lz) < 0) return -1;
    StreamManager& streams = ms_stream_mgr();
    const mutex_guard streams_guard(&streams.mutex);
    SemStream handler(streams);
    return QoslParser(&input, &handler).parse();
}

}  // namespace mv

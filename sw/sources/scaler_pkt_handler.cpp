#include "sw/sources/scaler_pkt_handler.h"

#include <initializer_list>

#include "sw/sources/video_stream.h"

namespace mv {

static u32 global_word;
u32 scaler_pkt_get_global() { return global_word; }
void scaler_pkt_set_global(u32 value) { global_word = value; }

static void print(const scaler_pkt_t& p) {
    const auto print_rect = [](const char* name, const scaler_pkt_t::rect_t& r) {
        kprintf("  %-17s l%d:t%d:r%d:b%d\n", name, r.left, r.top, r.right, r.bottom);
    };
    kprintf("scaler pkt msg_type %u\n", p.msg_type);
    kprintf("  plink_output      %02x\n", p.plink_output);
    kprintf("  lsid              %u\n", p.lsid);
    kprintf("  spigot            %u\n", p.spigot);
    kprintf("  config            %u\n", p.config);
    kprintf("  aux_osd_enable    %u\n", p.aux_osd_enable);
    kprintf("  audio_enable      %u\n", p.audio_enable);
    print_rect("source_rect", p.source_rect);
    print_rect("final_rect", p.final_rect);
}

int ScalerPktHandler::dispatch(const scaler_pkt_t* packet) {
    assert_held(&ms_stream_mgr().mutex);
    if (!packet) return -1;
    if (_debug) print(*packet);
    switch (packet->msg_type) {
        case scaler_pkt_t::CONFIGURE:
            return configureStream(packet);
        case scaler_pkt_t::REMOVE:
            return removeStream(packet);
        case scaler_pkt_t::RESET:
            return resetStreams(packet);
        case scaler_pkt_t::CROP:
            return cropStream(packet);
        default:
            return packet->msg_type && packet->msg_type < scaler_pkt_t::CROP ? 0 : -1;
    }
}

int ScalerPktHandler::configureStream(const scaler_pkt_t* packet) {
    if (packet->spigot >= _spigotCount) return -1;
    const u16 width = u16(packet->final_rect.width()), height = u16(packet->final_rect.height());
    if (!width || !height) return 0;

    StreamManager& streams = ms_stream_mgr();
    VideoStream* stream = streams.findStream(packet->lsid);
    if (!stream) stream = streams.allocateStream(packet->lsid, packet->spigot, packet->config);
    if (!stream) return -1;
    const scaler_pkt_t::rect_t& source = packet->source_rect;
    stream->width = width;
    stream->height = height;
    stream->crop = {source.left, source.top, source.width(), source.height()};
    stream->osd = packet->aux_osd_enable & 1;
    stream->active = stream->changed = stream->dirty = true;
    return 0;
}

int ScalerPktHandler::removeStream(const scaler_pkt_t* packet) {
    ms_stream_mgr().deactivate(packet->lsid);
    return 0;
}

int ScalerPktHandler::resetStreams(const scaler_pkt_t*) {
    ms_stream_mgr().reset();
    return 0;
}

int ScalerPktHandler::cropStream(const scaler_pkt_t* packet) {
    const scaler_pkt_t::rect_t &whole = packet->source_rect, &part = packet->final_rect;
    const double width = whole.width(), height = whole.height();
    if (width <= 0 || height <= 0) return -1;
    const VideoStream::pctcrop_t crop = {(part.left - whole.left) / width, (part.top - whole.top) / height,
                                         part.width() / width, part.height() / height};
    for (const double fraction : {crop.x, crop.y, crop.w, crop.h}) {
        if (fraction < 0 || fraction > 1) return -1;
    }
    VideoStream* const stream = ms_stream_mgr().findStream(packet->lsid);
    if (!stream) return -1;
    stream->pctcrop = crop;
    stream->window = {};
    stream->dirty = true;
    return 0;
}

}  // namespace mv

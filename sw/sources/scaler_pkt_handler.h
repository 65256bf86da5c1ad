// The messages that make, change and remove the card's streams, for who holds their mutex (video_stream.h).
// The operations return 0, or -1 for a packet that they refuse.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct scaler_pkt_t {
    enum type_t : u8 { CONFIGURE = 1, REMOVE = 2, RESET = 3, CROP = 7 };  // those between mean nothing here
    struct rect_t {
        s16 left = 0, top = 0, right = 0, bottom = 0;
        s32 width() const { return right - left; }
        s32 height() const { return bottom - top; }
    };

    u8 msg_type = 0;
    u8 plink_output = 0;
    u16 lsid = 0;
    u8 spigot = 0;  // the input
    u8 config = 0;
    u8 aux_osd_enable = 0;
    u8 audio_enable = 0;
    rect_t source_rect = {}, final_rect = {};
};

class ScalerPktHandler {
  public:
    int dispatch(const scaler_pkt_t* packet);
    void setDebug(bool on) { _debug = on; }  // dispatch prints each packet

    virtual void setSpigotCount(u32 count) { _spigotCount = count; }
    virtual int configureStream(const scaler_pkt_t* packet);  // final_rect gives the scaled size
    virtual int removeStream(const scaler_pkt_t* packet);
    virtual int resetStreams(const scaler_pkt_t* packet);
    virtual int cropStream(const scaler_pkt_t* packet);  // final_rect is the part of source_rect to show

  private:
    bool _debug = false;
    u32 _spigotCount = 0;
};

// A word that every input's status packet carries.
u32 scaler_pkt_get_global();
void scaler_pkt_set_global(u32 value);

}  // namespace mv

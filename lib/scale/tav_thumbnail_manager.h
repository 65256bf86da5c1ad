// Small pictures of the inputs, one at a time. One thread requests, waits for isDone and releases; another
// calls read and then assign once in each output frame. The input is fitted into a picture whose lines have
// 2 * width bytes: [Cr, Y0, Cb, Y1] for each two pixels.
#pragma once
#include "lib/util/types.h"

namespace mv {

class TAVThumbnailManager {
  public:
    static constexpr u32 MAX_THUMBNAIL_WIDTH = 4096;  // of the line buffer
    static constexpr u32 MAX_SIDE = 2048;             // of a request: as wide as the lines of the page

    static TAVThumbnailManager& getInstance();
    void init();

    // 0, or -1: the manager is busy, or the card has no such input or size, or no thumbnail scaler.
    int request(u32 input, u32 width, u32 height, void* destination);
    int requestSync(u32 input, u32 width, u32 height, void* destination);  // also waits and releases
    bool isIdle() const { return !_busy; }
    bool isDone() const { return _done; }
    void release() { _busy = false; }
    u32 getWidth() const { return _width; }
    u32 getHeight() const { return _height; }

    void wait();    // a little, between two looks at isDone
    void assign();  // starts the scaler on a request
    void read();    // fetches what the scaler has made since

  private:
    u32 _input = 0, _width = 0, _height = 0;
    u8* _destination = nullptr;
    bool _pending = false, _ready = false, _done = false, _busy = false;
    alignas(32) u8 _line[2 * MAX_THUMBNAIL_WIDTH] = {};
};

}  // namespace mv

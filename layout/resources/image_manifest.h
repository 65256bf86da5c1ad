// The pictures on the CompactFlash card: eight slots each of backgrounds, images and video-loss images, known
// by the digest that is written beside them. Backgrounds are only listed, the others are decoded. Who looks
// at a picture holds a display's lock; slots may be listed without.
#pragma once
#include "libvisout/scene/layout_calls.h"
#include "libvisout/src/bitmap_image.h"

namespace mv {

// Slots count from 0, their files from 1. One that is out of range is empty, and never changes.
class ImageManifest {
  public:
    static constexpr u32 NUM_SLOTS = 8, MAX_PIXELS = 640 * 480;
    enum set_t : u32 { BACKGROUND, IMAGE, VIDEO_LOSS, NUM_SETS };

    static void init();

    // True for a slot with both its files, also if the picture can't be decoded.
    static bool getInfo(set_t set, u32 slot, u8 digest[32]);
    static bool exists(set_t set, u32 slot);       // its picture file
    static void reload(set_t set, u32 slot);       // no display waits for the card
    static bool takeChanged(set_t set, u32 slot);  // true once after a reload

    // Of the lowest slot with the digest. Null without a picture that can be drawn.
    static const BitmapImage* findImage(const u8 digest[32]) { return findDecoded(IMAGE, digest); }
    static const BitmapImage* findVideoLossImage(const u8 digest[32]) {
        return findDecoded(VIDEO_LOSS, digest);
    }
    static bool getBackgroundPath(const u8 digest[32], char path[BACKGROUND_PATH_SIZE]);
    static bool getBackgroundPathOfSlot(u32 slot, char path[BACKGROUND_PATH_SIZE]);

    // ---- The same, set by set
    static bool getBackgroundInfo(u32 slot, u8 digest[32]) { return getInfo(BACKGROUND, slot, digest); }
    static bool getImageInfo(u32 slot, u8 digest[32]) { return getInfo(IMAGE, slot, digest); }
    static bool getVideoLossInfo(u32 slot, u8 digest[32]) { return getInfo(VIDEO_LOSS, slot, digest); }
    static bool backgroundExists(u32 slot) { return exists(BACKGROUND, slot); }
    static bool imageExists(u32 slot) { return exists(IMAGE, slot); }
    static bool videoLossExists(u32 slot) { return exists(VIDEO_LOSS, slot); }
    static void reloadBackground(u32 slot) { reload(BACKGROUND, slot); }
    static void reloadImage(u32 slot) { reload(IMAGE, slot); }
    static void reloadVideoLoss(u32 slot) { reload(VIDEO_LOSS, slot); }
    static bool takeBackgroundChanged(u32 slot) { return takeChanged(BACKGROUND, slot); }
    static bool takeImageChanged(u32 slot) { return takeChanged(IMAGE, slot); }
    static bool takeVideoLossChanged(u32 slot) { return takeChanged(VIDEO_LOSS, slot); }

  private:
    static const BitmapImage* findDecoded(set_t set, const u8 digest[32]);
};

}  // namespace mv

// Fonts and the three kinds of pictures as the other core sees them: numbered slots, each with a digest, that
// it fills with files and has reloaded. In the order of LayoutEvent's kinds.
#pragma once
#include "layout/layout_mgr.h"
#include "layout/resources/font_manager.h"
#include "layout/resources/image_manifest.h"

namespace mv {

struct ResourceKind {
    const char* prefix;  // of its files, before the slot's number from 1
    const char* method;  // of the notification that tells of a change
    u32 slots;
    bool (*getInfo)(u32 slot, u8* digest);
    bool (*takeChanged)(u32 slot);
    void (*reload)(u32 slot);
};

constexpr ResourceKind RESOURCE_KINDS[] = {
    {"font_", "set.font", FontManager::NUM_SLOTS, FontManager::getFontInfo,
     [](u32 slot) { return FontManager::takeChanged(slot, FontManager::FOR_JSON_RPC); },
     [](u32 slot) {
         const DrawingPause pause;
         FontManager::reloadFont(slot);
     }},
    {"background_", "set.background", ImageManifest::NUM_SLOTS, ImageManifest::getBackgroundInfo,
     ImageManifest::takeBackgroundChanged, ImageManifest::reloadBackground},
    {"image_", "set.image", ImageManifest::NUM_SLOTS, ImageManifest::getImageInfo,
     ImageManifest::takeImageChanged, ImageManifest::reloadImage},
    {"video_loss_", "set.video.loss.image", ImageManifest::NUM_SLOTS, ImageManifest::getVideoLossInfo,
     ImageManifest::takeVideoLossChanged, ImageManifest::reloadVideoLoss},
};

}  // namespace mv

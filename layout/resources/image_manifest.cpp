#include "layout/resources/image_manifest.h"

#include <cstring>
#include <utility>

#include "layout/layout_mgr.h"
#include "layout/resources/digest_file.h"
#include "zyk/critical.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"

namespace mv {

namespace {

constexpr u32 NUM_SLOTS = ImageManifest::NUM_SLOTS;
using Pixels = Colour[ImageManifest::MAX_PIXELS];

// By set_t.
constexpr struct {
    const char *stem, *description;  // null: its pictures are not decoded
} SETS[] = {
    {"background", nullptr},
    {"image", "image"},
    {"video_loss", "video loss image"},
};

struct Slot {
    bool loaded = false, changed = false;
    u8 digest[32] = {};
    BitmapImage image;
} slots[ImageManifest::NUM_SETS][NUM_SLOTS];

// A slot whose picture is read anew gets the spare pixels, and leaves its own as the next spare ones.
constexpr u32 DECODED_SLOTS = 2 * NUM_SLOTS;
Pixels pixels[DECODED_SLOTS + 1];
Colour* spare = pixels[DECODED_SLOTS];

struct Path {
    Path(u32 set, u32 slot, const char* ending) {
        ksnprintf(text, sizeof text, "cf:%s_%d.%s", SETS[set].stem, slot + 1, ending);
    }
    char text[BACKGROUND_PATH_SIZE];
};

bool isLoaded(u32 set, u32 slot) { return slot < NUM_SLOTS && slots[set][slot].loaded; }

u32 slotOf(u32 set, const u8 digest[32]) {  // NUM_SLOTS: there is none
    u32 slot = 0;
    while (slot < NUM_SLOTS && !(isLoaded(set, slot) && bytes32_equal(slots[set][slot].digest, digest)))
        ++slot;
    return slot;
}

}  // namespace

// ---- Loading

bool ImageManifest::exists(set_t set, u32 slot) {
    return slot < NUM_SLOTS && CFFileStream().open(Path(set, slot, "bmp").text, 'r') == 0;
}

static Slot read(ImageManifest::set_t set, u32 slot, Colour* into) {
    Slot s;
    s.image = BitmapImage(into, ImageManifest::MAX_PIXELS);
    s.loaded = ImageManifest::exists(set, slot) && readDigestFile(Path(set, slot, "sha256").text, s.digest);
    const Path path(set, slot, "bmp");
    if (s.loaded && SETS[set].description && !s.image.read(path.text))
        kprintf("Image Manifest: failed to load %s '%s'\n", SETS[set].description, path.text);
    return s;
}

void ImageManifest::init() {
    Pixels* next = pixels;
    for (const set_t set : {BACKGROUND, IMAGE, VIDEO_LOSS})
        for (u32 slot = 0; slot < NUM_SLOTS; ++slot)
            slots[set][slot] = read(set, slot, SETS[set].description ? *next++ : nullptr);
}

void ImageManifest::reload(set_t set, u32 slot) {
    if (slot >= NUM_SLOTS) return;
    static ready_mutex one_at_a_time;
    const mutex_guard guard(&one_at_a_time);
    Slot fresh = read(set, slot, SETS[set].description ? spare : nullptr);
    fresh.changed = true;
    {
        const DrawingPause pause;
        const critical_section whole;  // requests list the slots without a lock
        std::swap(slots[set][slot], fresh);
    }
    if (SETS[set].description) spare = static_cast<Colour*>(fresh.image.surface.pixels);
}

bool ImageManifest::takeChanged(set_t set, u32 slot) {
    return slot < NUM_SLOTS && std::exchange(slots[set][slot].changed, false);
}

// ---- Looking

bool ImageManifest::getInfo(set_t set, u32 slot, u8 digest[32]) {
    if (!isLoaded(set, slot)) return false;
    std::memcpy(digest, slots[set][slot].digest, sizeof(Slot::digest));
    return true;
}

const BitmapImage* ImageManifest::findDecoded(set_t set, const u8 digest[32]) {
    const u32 slot = slotOf(set, digest);
    return slot < NUM_SLOTS && !slots[set][slot].image.isEmpty() ? &slots[set][slot].image : nullptr;
}

bool ImageManifest::getBackgroundPath(const u8 digest[32], char path[BACKGROUND_PATH_SIZE]) {
    return getBackgroundPathOfSlot(slotOf(BACKGROUND, digest), path);
}

bool ImageManifest::getBackgroundPathOfSlot(u32 slot, char path[BACKGROUND_PATH_SIZE]) {
    if (!isLoaded(BACKGROUND, slot)) return false;
    std::strcpy(path, Path(BACKGROUND, slot, "bmp").text);
    return true;
}

}  // namespace mv

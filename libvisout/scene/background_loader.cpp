// The memory of the backgrounds' pictures, and their reading. The lock here is taken inside a display's.
#include <span>

#include "board/door.h"
#include "libvisout/scene/background.h"
#include "libvisout/scene/layout_calls.h"
#include "libvisout/wall/pix_buf_allocator.h"
#include "zyk/kmutex.h"
#include "zyk/memory/pmem.h"

namespace mv {

// ---- Memory

static Colour* pool;

void Background::allocBuffers() {
    pool = to_pointer<Colour>(pmem_alloc(PixBufAllocator::CAPACITY * sizeof(Colour), 32));
}

void Background::assignBuffers(u32 count, u32 width, u32 height) {
    if (!pool) return;
    PixBufAllocator allocator(pool);
    for (u32 display = 0; display < MAX_DISPLAYS; ++display) {
        Background* const root = layout_root(display);
        if (root) layout_assert_locked(root);
        if (root && display < count) {
            root->reset();
            Colour* const pixels = allocator.allocate(u32(min<u64>(u64(width) * height, UINT32_MAX)));
            if (pixels) root->setBuffer(width, height, pixels);
        } else if (root) {
            root->setBuffer(0, 0, nullptr);  // its earlier memory is now another's
        }
    }
}

// ---- Reading

namespace {

struct Loader {
    bool active = false;
    BitmapImage* target = nullptr;
    u32 line = 0;  // the next one
    float* progress = nullptr;
    u32* state = nullptr;
    BitmapReader reader;

    void stop(u32 outcome) {
        reader.close();
        active = false;
        *state = outcome;
    }

    bool open(const char* path) {
        bitmap_header_t header;
        return readHeader(&reader, path, &header, false) == 0 && reader.ok && target->takeHeader(header);
    }

    std::span<Colour> lastRow() const {  // files begin at the bottom
        const surface_t& surface = target->surface;
        Colour* const pixels = static_cast<Colour*>(surface.pixels);
        return {pixels + std::size_t(surface.height - line) * surface.width, std::size_t(surface.width)};
    }

    void readRow() {
        if (reader.readLine(line, target->surface, target->header) < 0) {
            puts("BGM: background image failed to load.");
            return stop(Background::FAILED);
        }
        ++line;
        for (Colour& pixel : lastRow()) pixel.setAlpha(A_MAX);  // a background is opaque
        if (progress) *progress = float(line) / float(target->surface.height);
        if (line == u32(target->surface.height)) stop(Background::LOADED);
    }
};

ready_mutex lock;
Loader loaders[MAX_DISPLAYS];

}  // namespace

void Background::cancelLoad(u32 display) {
    mutex_guard guard(&lock);
    if (display < MAX_DISPLAYS && loaders[display].active) loaders[display].stop(FAILED);
}

void Background::startLoad(u32 display, const u8 image[32], BitmapImage* picture, u32* state,
                           float* progress) {
    if (display >= MAX_DISPLAYS) return;
    mutex_guard guard(&lock);
    Loader& loader = loaders[display];
    loader.reader.close();
    loader.active = true;
    loader.target = picture;
    loader.line = 0;
    loader.progress = progress;
    loader.state = state;
    *state = LOADING;

    char path[BACKGROUND_PATH_SIZE];
    if (!layout_background_path(image, path)) {
        puts("BGM: background not found.");
        loader.stop(FAILED);
    } else if (!loader.open(path)) {
        puts("BGM: background image not loaded.");
        loader.stop(FAILED);
    } else if (progress) {
        *progress = 0;
    }
}

void Background::loadStep() {
    constexpr u32 ROWS = 4;
    mutex_guard guard(&lock);
    for (Loader& loader : loaders) {
        if (!loader.active) continue;
        for (u32 i = 0; i < ROWS && loader.active; ++i) loader.readRow();
        return;
    }
}

}  // namespace mv

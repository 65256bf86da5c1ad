// The memory of the backgrounds' pictures, and the thread "backgrounds" that reads them. The lock here is
// taken inside a display's.
#include <algorithm>
#include <span>

#include "board/door.h"
#include "libvisout/scene/background.h"
#include "libvisout/scene/layout_calls.h"
#include "libvisout/wall/pix_buf_allocator.h"
#include "zyk/kmutex.h"
#include "zyk/kthread.h"
#include "zyk/memory/pmem.h"
#include "zyk/procure.h"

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

struct Load {
    bool active = false;
    u32 turn = 0;  // one more with every load of the display
    char path[BACKGROUND_PATH_SIZE] = {};
    BitmapImage* target = nullptr;
    u32* state = nullptr;
    float* progress = nullptr;

    void stop(u32 outcome) {
        active = false;
        *state = outcome;
    }
};

ready_mutex lock;  // held for moments, and never while a file is read
Load loads[MAX_DISPLAYS];
procure_object started;

// The thread's work on a load. While it waits for the card, the load may be given up, and the picture's
// memory become another display's.
class Reading {
  public:
    explicit Reading(Load& load) : _load(load) {
        const mutex_guard guard(&lock);
        _begun = load;
        if (load.active) _picture = *load.target;
    }

    void run() {
        if (!_begun.active) return;
        const char* const failure = read();
        _reader.close();
        if (failure) puts(failure);
        ifWanted([&] { _load.stop(failure ? Background::FAILED : Background::LOADED); });
    }

  private:
    template <class F>
    bool ifWanted(F action) {
        const mutex_guard guard(&lock);
        const bool wanted = _load.active && _load.turn == _begun.turn;
        if (wanted) action();
        return wanted;
    }

    const char* read() {  // null: the picture is whole, or not wanted any more
        bitmap_header_t header;
        if (readHeader(&_reader, _begun.path, &header, false) || !_reader.ok || !_picture.takeHeader(header))
            return "BGM: background image not loaded.";
        const u32 height = u32(header.biHeight);
        Colour* row = static_cast<Colour*>(_picture.surface.pixels) + std::size_t(height) * header.biWidth;
        for (u32 line = 1; line <= height; ++line) {  // files begin at the bottom
            row -= header.biWidth;
            for (u32 x = 0; x < header.biWidth; x += PART) {
                Colour part[PART];
                const std::span pixels(part, min(PART, header.biWidth - x));
                if (!_reader.readPart(x, pixels, header)) return "BGM: background image failed to load.";
                for (Colour& pixel : pixels) pixel.setAlpha(A_MAX);  // a background is opaque
                if (!ifWanted([&] { std::ranges::copy(pixels, row + x); })) return nullptr;
            }
            ifWanted([&] { *_load.progress = float(line) / float(height); });
        }
        ifWanted([&] { *_load.target = _picture; });
        return nullptr;
    }

    static constexpr u32 PART = 256;
    static inline BitmapReader _reader;

    Load &_load, _begun;
    BitmapImage _picture;
};

u32 readerThread(void*) {
    for (;;) {
        procure_one(&started, "procure");
        for (Load& load : loads) Reading(load).run();
    }
}

}  // namespace

void Background::startReader(int priority) {
    static kthread_t thread;
    procure_object_init(&started, 0);
    kthread_create(&thread, "backgrounds", priority, readerThread, nullptr);
}

void Background::cancelLoad(u32 display) {
    const mutex_guard guard(&lock);
    if (display < MAX_DISPLAYS && loads[display].active) loads[display].stop(FAILED);
}

void Background::startLoad(u32 display, const u8 image[32], BitmapImage* picture, u32* state,
                           float* progress) {
    if (display >= MAX_DISPLAYS) return;
    Load next = {.target = picture, .state = state, .progress = progress};
    next.active = layout_background_path(image, next.path);
    if (!next.active) puts("BGM: background not found.");
    {
        const mutex_guard guard(&lock);
        next.turn = loads[display].turn + 1;
        loads[display] = next;
        *state = next.active ? LOADING : FAILED;
        *progress = 0;
    }
    procure_signal_one(&started);
}

}  // namespace mv

#include "layout/resources/font_manager.h"

#include <cstring>
#include <utility>

#include "fs/objects/comp_filesys.h"
#include "fs/objects/mem_filesys.h"
#include "layout/resources/digest_file.h"
#include "layout/resources/glyph_cache.h"
#include "lib/util/digests/sha256.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "zyk/clock.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/memory/pmem.h"

namespace mv::FontManager {

namespace {

// Only `locked` has a mutex. The digest is written before the flags that announce it.
struct Slot {
    bool exists = false;  // its files were sound at the start
    bool loaded = false;
    bool changed[NUM_CHANGE_KINDS] = {};
    bool locked = false, reloadRequested = false;
    u8 digest[32] = {};
    CFFileStream file;
    MemFile fallback;  // a view of the fallback font, with a position of its own
} slots[NUM_SLOTS];

ready_mutex lockMutex;
procure_object reloadEvent;

char fallbackName[128];
u8 fallbackData[256 * 1024];

struct Path {
    explicit Path(u32 slot, const char* ending = "knt") {
        ksnprintf(text, sizeof text, "cf:font_%d.%s", slot + 1, ending);
    }
    char text[24];
};

// ---- Files

enum Check { MISSING, MISMATCH, SOUND };

bool digestOf(const char* path, u8 digest[32]) {
    CFFileStream file;
    if (file.open(path, 'r') < 0) return false;
    u8 block[4096];
    sha256_ctx hash;
    sha256_init(&hash);
    for (int n; (n = file.read(block, sizeof block)) > 0;) sha256_update(&hash, block, u32(n));
    sha256_final(&hash, digest);
    return true;
}

// The slot takes the digest of sound files. One is open at a time: each takes 33 KB of stack.
Check check(u32 slot) {
    u8 written[32], digest[32];
    if (!readDigestFile(Path(slot, "sha256").text, written) || !digestOf(Path(slot).text, digest))
        return MISSING;
    if (!bytes32_equal(digest, written)) return MISMATCH;
    std::memcpy(slots[slot].digest, digest, sizeof digest);
    return SOUND;
}

// The slot's own file if that is sound and a font, else the fallback font. Returns whether it is the own.
bool open(u32 slot, bool sound) {
    Slot& s = slots[slot];
    clearSlot(slot);
    const bool own = sound && GlyphCache::openFace(slot, &s.file, Path(slot).text);
    if (!own) GlyphCache::openFace(slot, &s.fallback, fallbackName);
    return s.loaded = own;
}

void reportFailure(u32 slot) { kprintf("Error: failed to load font %s\n", Path(slot).text); }

void shareFallback(const char* name, u32 length) {
    strrcpy(fallbackName, name, sizeof fallbackName);
    for (Slot& slot : slots) slot.fallback.setContent(fallbackData, length);
}

// ---- The thread

void reload(u32 slot) {
    const Path path(slot);
    const Check files = check(slot);
    if (open(slot, files == SOUND))
        kprintf("Reloaded font %s\n", path.text);
    else if (files == MISMATCH)
        kprintf("Error: checksum mismatch for %s!!!!!!!!\n", path.text);
    else if (files == MISSING)
        kprintf("Error: font file %s not found!\n", path.text);
    else
        reportFailure(slot);
    for (bool& changed : slots[slot].changed) changed = true;
}

u32 fontThread(void*) {
    for (;;) {
        procure_one(&reloadEvent, "procure");
        for (u32 slot = 0; slot < NUM_SLOTS; ++slot) {
            if (!slots[slot].reloadRequested) continue;
            for (; !procure(slot); sleep_s(1)) puts("FM: font locked waiting...");
            slots[slot].reloadRequested = false;  // before the files are read: a later request counts anew
            reload(slot);
            release(slot);
        }
    }
}

}  // namespace

// ---- The start

void loadFallbackFont(const char* name) {
    CompFile file;
    const int length = file.open(name, 'r') == 0 ? file.read(fallbackData, sizeof fallbackData) : 0;
    shareFallback(name, u32(max(length, 0)));
}

void setFallbackFont(u32 length, const void* data) {
    length = min<u32>(length, sizeof fallbackData);
    std::memcpy(fallbackData, data, length);
    shareFallback("default", length);
}

void init(int priority) {
    const u32 memory = pmem_try_alloc(GlyphCache::MEMORY_BYTES, 32);
    if (!memory) puts("Error: failed to allocate font memory!");
    for (u32 slot = 0; slot < NUM_SLOTS; ++slot) {
        const Check files = check(slot);
        slots[slot].exists = files == SOUND;
        if (files == MISMATCH) kprintf("Error: checksum mismatch for %s!\n", Path(slot).text);
    }
    GlyphCache::init(to_pointer(memory));
    for (u32 slot = 0; slot < NUM_SLOTS; ++slot)
        if (!open(slot, slots[slot].exists)) reportFailure(slot);
    Emoticons::render();

    static kthread_t thread;
    procure_object_init(&reloadEvent, 0);
    kthread_create(&thread, "font", priority, fontThread, nullptr);
}

// ---- Looking

bool isLoaded(u32 slot) { return slot < NUM_SLOTS && slots[slot].loaded; }

bool getFontInfo(u32 slot, u8 digest[32]) {
    if (!isLoaded(slot)) return false;
    std::memcpy(digest, slots[slot].digest, sizeof(Slot::digest));
    return true;
}

u16 findByDigest(const u8 digest[32]) {
    for (u16 slot = 0; slot < NUM_SLOTS; ++slot)
        if (isLoaded(slot) && bytes32_equal(slots[slot].digest, digest)) return slot;
    return 0;
}

void dump() {
    char text[65];
    puts("Fonts");
    for (u32 n = 0; n < NUM_SLOTS; ++n)
        kprintf("  Font:%d exists:%d loaded:%d md5:%s\n", n + 1, slots[n].exists, slots[n].loaded,
                hex_encode32(slots[n].digest, text));
}

// ---- New files

bool procure(u32 slot) {
    const mutex_guard guard(&lockMutex);
    return slot < NUM_SLOTS && !std::exchange(slots[slot].locked, true);
}

void release(u32 slot) {
    const mutex_guard guard(&lockMutex);
    if (slot < NUM_SLOTS) slots[slot].locked = false;
}

int reloadFont(u32 slot) {
    if (slot >= NUM_SLOTS) return -1;
    Slot& s = slots[slot];
    clearSlot(slot);
    s.exists = s.loaded = false;
    clear32(s.digest);
    s.reloadRequested = true;
    kprintf("Start reloading font %s\n", Path(slot).text);
    procure_signal_one(&reloadEvent);
    return 0;
}

bool takeChanged(u32 slot, u32 kind) {
    return slot < NUM_SLOTS && kind < NUM_CHANGE_KINDS && std::exchange(slots[slot].changed[kind], false);
}

}  // namespace mv::FontManager

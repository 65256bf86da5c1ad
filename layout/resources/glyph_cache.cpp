#include "layout/resources/glyph_cache.h"

#include <string_view>
#include <utility>

#include "layout/resources/font_face.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"

namespace mv {

namespace {

using FontManager::NUM_SLOTS;
using GlyphCache::ENTRIES_PER_SIZE;

constexpr u32 PERIOD_MS = 120'000;

struct Entry {
    bool used;
    u16 slot;
    u32 code;
    u32 hits, agedHits;  // in this period, and in the last whole one
    Glyph glyph;
};
using Table = Entry[ENTRIES_PER_SIZE];

ready_mutex mutex;  // of all below, and of the library
FT_Library library;
FontFace faces[NUM_SLOTS];
Table tables[NUM_FONT_SIZES];
u32 periodMs;

bool isOpen(FontRef font) {
    return font.slot < NUM_SLOTS && font.size_index < NUM_FONT_SIZES && faces[font.slot].isOpen();
}

template <class F>
void forEachEntry(F action) {
    for (Table& table : tables)
        for (Entry& entry : table) action(entry);
}

// The glyph's own entry; else the first that is free; else the first of the least used. It counts from a
// place that the code gives.
Entry* search(Table& table, u16 slot, u32 code) {
    Entry *free = nullptr, *leastUsed = nullptr;
    for (u32 n = 0; n < ENTRIES_PER_SIZE; ++n) {
        Entry& entry = table[(code % ENTRIES_PER_SIZE + n) % ENTRIES_PER_SIZE];
        if (entry.used && entry.slot == slot && entry.code == code) return &entry;
        if (!free && !entry.used) free = &entry;
        if (!leastUsed || entry.agedHits < leastUsed->agedHits) leastUsed = &entry;
    }
    return free ? free : leastUsed;
}

}  // namespace

// ---- Faces

bool GlyphCache::init(void* memory) {
    u8* mask = static_cast<u8*>(memory);
    for (u32 size = 0; size < NUM_FONT_SIZES; ++size) {
        for (Entry& entry : tables[size]) {
            entry = {};
            entry.glyph.mask = mask;
            if (mask) mask += FONT_SIZES[size] * FONT_SIZES[size];
        }
    }
    periodMs = 0;
    ft_system_init();
    library = ft_library_new();
    return library;
}

bool GlyphCache::openFace(u32 slot, ZAQFile* file, const char* path) {
    if (slot >= NUM_SLOTS) return false;
    const FontFile copy = FontFile::read(file, path);  // the renderer does not wait for that
    const mutex_guard guard(&mutex);
    return faces[slot].open(library, copy, path);
}

void FontManager::clearSlot(u32 slot) {
    if (slot >= NUM_SLOTS) return;
    const mutex_guard guard(&mutex);
    faces[slot].close();
    forEachEntry([=](Entry& entry) { entry.used &= entry.slot != slot; });
}

FT_Library FontManager::getLibrary() { return library; }

const FontMetrics* FontManager::getFont(FontRef font) {
    const mutex_guard guard(&mutex);
    return isOpen(font) ? &faces[font.slot].metrics(font.size_index) : nullptr;
}

const FontScaleMetrics* FontManager::getScaleMetrics(u32 slot) {
    const mutex_guard guard(&mutex);
    return slot < NUM_SLOTS && faces[slot].isOpen() ? &faces[slot].scaleMetrics() : nullptr;
}

// ---- Glyphs

const Glyph* FontManager::getGlyph(FontRef font, u32 code) {
    const mutex_guard guard(&mutex);
    if (!isOpen(font)) return nullptr;
    Entry& entry = *search(tables[font.size_index], font.slot, code);
    if (entry.used && entry.slot == font.slot && entry.code == code) {
        ++entry.hits;
        return &entry.glyph;
    }

    if (!entry.glyph.mask || !faces[font.slot].render(font.size_index, code, &entry.glyph)) return nullptr;
    if (std::exchange(entry.used, true)) entry.agedHits = 1;  // so that the next new glyph takes another
    entry.hits = 1;
    entry.slot = font.slot;
    entry.code = code;
    return &entry.glyph;
}

void FontManager::ageGlyphCache(u32 ms) {
    periodMs += ms;
    if (periodMs < PERIOD_MS) return;
    periodMs -= PERIOD_MS;
    const mutex_guard guard(&mutex);
    forEachEntry([](Entry& entry) { entry.agedHits = std::exchange(entry.hits, 0); });
}

// ---- For finding faults

void GlyphCache::clear() {
    const mutex_guard guard(&mutex);
    forEachEntry([](Entry& entry) { entry.used = false; });
}

void GlyphCache::dumpSize(FontRef font) {
    if (font.size_index >= NUM_FONT_SIZES) return;
    for (u32 i = 0; i < ENTRIES_PER_SIZE; ++i) {
        const Entry entry = tables[font.size_index][i];
        const char character[] = {' ', char(entry.code), 0};
        if (entry.used)
            kprintf("[idx:%d code:%d ascii:%s bitmap:%dx%d]\n", i, entry.code,
                    entry.code == '\n' ? "\\n" : character, entry.glyph.width, entry.glyph.height);
    }
}

bool GlyphCache::selfTest(FontRef font, const char* name) {
    for (const char c : std::string_view("0123456789abcdefghijklmopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ")) {
        if (FontManager::getGlyph(font, u8(c))) continue;
        kprintf("FontManager: test failed for name:\"%s\" slot:%d size:%d char:%c\n", name, font.slot,
                font.size_index, c);
        return false;
    }
    return true;
}

bool GlyphCache::selfTestAllSizes(FontRef font, const char* name) {
    for (u16 size = 0; size < NUM_FONT_SIZES; ++size)
        if (!selfTest({font.slot, size}, name)) return false;
    return true;
}

}  // namespace mv

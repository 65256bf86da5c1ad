/*
 * Reads and programs the store's flash, with one page of 0x1000 bytes kept in memory for small
 * reads and comparisons. program() and startErase() drop that page first, so that what is read
 * next comes from the flash. eraseOffset tells which erase may still run, until eraseRunning()
 * learns that it is over, and an ErasePause holds that erase up for as long as it lives.
 */
#include "fs/sffs/region.h"

#include <cstring>

#include "fs/sffs/sf2.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"

namespace mv::sffs {

constexpr u32 PAGE = 0x1000;

static u8 page[PAGE];
static u32 pageOffset = NONE;
static u32 eraseOffset = NONE;
static bool eraseSuspended;

void resetRegion() {
    pageOffset = eraseOffset = NONE;
    eraseSuspended = false;
}

// From 1 to PAGE and never 0: 8 at 0x1FF8, but 0x1000 at 0x2000. The loops below thus end just
// when n reaches 0.
static u32 leftInPage(u32 offset) { return PAGE - offset % PAGE; }

// The bytes stay only until another page is fetched, and end with the page.
static const u8* cached(u32 offset) {
    if (pageOffset != offset - offset % PAGE) {
        pageOffset = offset - offset % PAGE;
        sf2_read(pageOffset, page, PAGE);
    }
    return page + offset % PAGE;
}

void cachedRead(u32 offset, void* to, u32 n) {
    if (n <= leftInPage(offset)) {
        std::memcpy(to, cached(offset), n);
    } else {
        sf2_read(offset, to, n);
    }
}

u64 readGroup(u32 offset) { return load_be64(cached(offset)); }

bool isErased(u32 offset, u32 n) {
    while (const u32 piece = min(n, leftInPage(offset))) {
        const u8* const bytes = cached(offset);
        // The first byte is erased, and each is like the next.
        if (bytes[0] != 0xFF || std::memcmp(bytes, bytes + 1, piece - 1) != 0) return false;
        offset += piece;
        n -= piece;
    }
    return true;
}

static bool holds(u32 offset, const u8* data, u32 n) {
    while (const u32 piece = min(n, leftInPage(offset))) {
        if (std::memcmp(cached(offset), data, piece) != 0) return false;
        offset += piece;
        data += piece;
        n -= piece;
    }
    return true;
}

// A step can end with an error and still have cleared its bits.
bool program(u32 offset, const void* data, u32 n) {
    // Otherwise holds() could compare with bytes from before the programming.
    pageOffset = NONE;
    return sf2_program(offset, data, n) || holds(offset, static_cast<const u8*>(data), n);
}

bool programFirmly(u32 offset, const void* data, u32 n) {
    const ErasePause pause;
    for (u32 tries = 3; tries; --tries)
        if (program(offset, data, n) && holds(offset, static_cast<const u8*>(data), n)) return true;
    return false;
}

bool programErased(u32 offset, const void* data, u32 n) {
    return isErased(offset, n) && program(offset, data, n);
}

void startErase(u32 offset) {
    // Has to come first, as it clears eraseOffset too. The cached page may lie in the block.
    resetRegion();
    eraseOffset = offset;
    sf2_erase_start(offset);
}

bool eraseRunning() {
    if (eraseOffset != NONE && sf2_erase_done()) eraseOffset = NONE;
    return eraseOffset != NONE;
}

// A pause inside another finds eraseSuspended set and does nothing, so only the outer one resumes
// the erase.
ErasePause::ErasePause() : _suspendedHere(!eraseSuspended && eraseRunning()) {
    if (!_suspendedHere) return;
    sf2_erase_suspend(eraseOffset);
    eraseSuspended = true;
}

ErasePause::~ErasePause() {
    if (!_suspendedHere) return;
    sf2_erase_resume(eraseOffset);
    eraseSuspended = false;
}

}  // namespace mv::sffs

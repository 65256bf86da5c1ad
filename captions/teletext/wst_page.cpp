#include "captions/teletext/wst_page.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "captions/teletext/wst_codes.h"

namespace mv {
namespace {

enum Row : u32 { HEADER = 0, ENHANCEMENTS = 26, LINKS = 27, PAGE_DATA = 28 };

u32 store_row(WstPage& page, u32 row, u32 firstColumn, const u8* bytes) {
    u32 errors = 0;
    for (u32 column = firstColumn; column < WstPage::COLUMNS; ++column) {
        const bool good = isOddParity(bytes[column]);
        page.text[row][column] = good ? bytes[column] & 0x7F : ' ';
        if (!good) errors += WST_CORRECTED;
    }
    page.nationalOptionShown = page.nationalOption[0];
    page.nationalOptionNext = page.nationalOption[1];
    return errors;
}

u32 store_header(WstPage& page, const u8* bytes) {
    constexpr u8 ERASE = 8;
    u8 nibbles[WstPage::HEADER_NIBBLES];
    const u32 errors = wst_decode_nibbles(bytes, sizeof nibbles, nibbles);
    if (wst_failed(errors)) return errors;
    memcpy(page.header, nibbles, sizeof nibbles);
    if (nibbles[3] & ERASE) resetPage(page);
    page.nationalOption[0] = page.nationalOption[1] = nibbles[7] >> 1;
    return errors + store_row(page, HEADER, WstPage::HEADER_NIBBLES, bytes);
}

u32 store_enhancements(u32 (&triplets)[13], const u8* bytes) {
    u32 errors = 0;
    for (u32 n = 0; n < std::size(triplets); ++n) triplets[n] = decodeHamming2418(bytes + 3 * n, &errors);
    return errors;
}

// A link's magazine is given as its difference from the page's.
u32 store_links(WstPage& page, const u8* bytes) {
    u32 errors = 0;
    for (u32& link : page.links) {
        u8 c[6];
        const u32 own = wst_decode_nibbles(bytes, sizeof c, c);
        if (!wst_failed(own))
            link = u32(page.magazine ^ ((c[5] >> 1 & 6) | c[3] >> 3)) << 24 | wst_page_id(c);
        errors += own;
        bytes += sizeof c;
    }
    return errors;
}

u32 store_coding(WstPage& page, const u8* bytes) {
    u32 errors = 0;
    const u32 first = decodeHamming2418(bytes, &errors);
    decodeHamming2418(bytes + 3, &errors);
    if (!wst_failed(errors)) page.pageCoding = first & 15;
    return errors;
}

}  // namespace

u32 wst_decode_nibbles(const u8* bytes, u32 count, u8* nibbles) {
    u32 errors = 0;
    for (u32 n = 0; n < count; ++n) nibbles[n] = decodeHamming84(bytes[n], &errors);
    return errors;
}

u32 WstPage::decodePacket(u32 address, const WstPacket& packet) {
    const u32 row = address >> 3;
    const u8* const bytes = packet + 2;
    magazine = address & 7;
    if (row == HEADER) return store_header(*this, bytes);
    if (row < ROWS) return store_row(*this, row, 0, bytes);
    if (row < ENHANCEMENTS || row > PAGE_DATA) return 0;

    u32 errors = 0;
    const u32 designation = decodeHamming84(bytes[0], &errors);
    if (wst_failed(errors)) return errors;
    if (row == ENHANCEMENTS) return errors + store_enhancements(enhancements[designation], bytes + 1);
    if (row == Row::LINKS && designation <= 3) return errors + store_links(*this, bytes + 1);
    if (row == PAGE_DATA && designation == 0) return errors + store_coding(*this, bytes + 1);
    return errors;
}

bool WstPage::endsBefore(const WstPacket& packet) const {
    u8 address[2];
    return !wst_failed(wst_decode_nibbles(packet, sizeof address, address)) && address[0] == magazine &&
           !address[1];
}

int resetPage(WstPage& page) {
    memset(page.text, ' ', sizeof page.text);
    std::ranges::fill(page.links, WstPage::NO_LINK);
    page.pageCoding = 0;
    return 0;
}

u32 packHeaderPageId(const WstPage& page) { return u32(page.magazine) << 24 | wst_page_id(page.header); }

}  // namespace mv

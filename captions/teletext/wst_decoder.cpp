#include "captions/teletext/wst_decoder.h"

#include <algorithm>
#include <utility>

#include "captions/teletext/wst_codes.h"
#include "zyk/kprintf.h"

namespace mv {

bool wst_debug_headers, wst_debug_gpi;
u32 wst_packet_count;

void WstPageList::push(IWstPageWatcher*& head, IWstPageWatcher& watcher) {
    watcher.active = false;
    watcher.next = std::exchange(head, &watcher);
}

u32 WstPageWatcher::process(u32 address, u32, const WstPacket& packet) {
    changed = true;
    return _page->decodePacket(address, packet);
}

void WstDecoder::watch(u32 pageNumber) {
    _table.init();
    _page = {};
    init(_page);
    _watcher = {wst_page_id(pageNumber), &_page};
    WstPageList::push(_table.watchers, _watcher);
}

// ---- The magazines

void WstMagazineTable::init() {
    constexpr u32 NO_PAGE = 255;
    *this = {};
    std::ranges::fill(_currentPage, NO_PAGE);
}

void WstMagazineTable::flushMagazine(u32 magazine) {
    for (IWstPageWatcher* w = std::exchange(_active[magazine], nullptr); w; w = w->nextActive) {
        w->active = false;
        w->markComplete(_currentPage[magazine]);
    }
}

u32 WstMagazineTable::beginPage(u32 magazine, const WstPacket& header) {
    u8 nibbles[WstPage::HEADER_NIBBLES];
    const u32 errors = wst_decode_nibbles(header + 2, sizeof nibbles, nibbles);
    if (wst_failed(errors)) return errors;
    const u32 pageId = wst_page_id(nibbles);

    for (u32 m = 0; m < MAGAZINES; ++m)
        if (m == magazine ? !wst_same_page(pageId, _currentPage[m]) : _serialMode) flushMagazine(m);
    if (wst_debug_headers) kprintf("got WST page: %03x\n", magazine << 8 | pageId >> 16);
    for (IWstPageWatcher* w = watchers; w; w = w->next) {
        if (w->active || !w->matches(magazine << 24 | pageId)) continue;
        w->active = true;
        w->nextActive = std::exchange(_active[magazine], w);
    }
    _currentPage[magazine] = pageId;
    _serialMode = nibbles[7] & 1;
    return errors;
}

// Format A: type, length of the address, address, then what the type announces, the data and the check.
u32 WstMagazineTable::readIndependentData(const WstPacket& packet) {
    enum : u8 { REPEAT_INDICATOR = 2, CONTINUITY_INDICATOR = 4, DATA_LENGTH = 8 };
    u32 errors = 0;
    const u8 type = decodeHamming84(packet[2], &errors);
    u8 address[7];
    const u32 addressLength = decodeHamming84(packet[3], &errors) & 7;
    errors += wst_decode_nibbles(packet + 4, addressLength, address);
    if (wst_failed(errors)) return errors;

    const u32 checked = 4 + addressLength + bool(type & REPEAT_INDICATOR);
    const u32 data = checked + bool(type & CONTINUITY_INDICATOR) + bool(type & DATA_LENGTH);
    u8 gpi[2];
    errors += wst_decode_nibbles(packet + data, sizeof gpi, gpi);
    if (wst_failed(errors)) return errors;

    // Without a byte of its own, the continuity indicator is what the check leaves in both halves.
    const u16 rest = crc16Idl(0, packet + checked, WST_PACKET_BYTES - checked);
    if (type & CONTINUITY_INDICATOR ? rest != 0 : rest >> 8 != (rest & 0xFF))
        return errors + WST_UNCORRECTABLE;
    _gpi = u8(gpi[1] << 4 | gpi[0]);
    _gpiValid = true;
    if (wst_debug_gpi)
        kprintf("P31: %d%d%d%d%d%d\n", getGpi(0), getGpi(1), getGpi(2), getGpi(3), getGpi(4), getGpi(5));
    return errors;
}

u32 WstMagazineTable::processPacket(const WstPacket& packet) {
    enum Row : u32 { HEADER = 0, SERVICE_DATA = 30, INDEPENDENT_DATA = 31 };
    ++wst_packet_count;
    _gpiValid = false;
    u8 halves[2];
    u32 errors = wst_decode_nibbles(packet, sizeof halves, halves);
    if (wst_failed(errors)) return errors;
    const u32 address = u32(halves[1] << 4 | halves[0]), row = address >> 3, magazine = address & 7;

    if (row == INDEPENDENT_DATA) return errors + readIndependentData(packet);
    if (row == SERVICE_DATA && magazine == 0) {
        decodeHamming84(packet[2], &errors);
        return errors;
    }
    if (row == HEADER) errors += beginPage(magazine, packet);
    if (wst_failed(errors)) return errors;
    for (IWstPageWatcher* w = _active[magazine]; w; w = w->nextActive)
        errors += w->process(address, _currentPage[magazine], packet);
    return errors;
}

}  // namespace mv

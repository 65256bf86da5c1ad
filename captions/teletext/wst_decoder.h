// Teletext packets in; the watched page and the six GPI bits of packet 31 out. A magazine sends one page at a
// time, from its header to that of another, and a table hands its packets to those who watch that page. One
// thread does it all.
#pragma once
#include "captions/teletext/wst_page.h"

namespace mv {

extern bool wst_debug_headers, wst_debug_gpi;  // print each
extern u32 wst_packet_count;                   // of all inputs

class IWstPageWatcher {
  public:
    virtual bool matches(u32 pageId) const = 0;
    virtual u32 process(u32 address, u32 pageId, const WstPacket& packet) = 0;  // returns the errors
    virtual void markComplete(u32 pageId) = 0;

    IWstPageWatcher *next = nullptr, *nextActive = nullptr;
    bool active = false;  // its page is being sent

  protected:
    ~IWstPageWatcher() = default;
};

struct WstPageList {
    static void push(IWstPageWatcher*& head, IWstPageWatcher& watcher);
};

// Keeps one page, with whatever subcode it comes.
class WstPageWatcher final : public IWstPageWatcher {
  public:
    WstPageWatcher(u32 pageId, WstPage* page) : _pageId(pageId), _page(page) {}

    bool matches(u32 pageId) const override { return wst_same_page(pageId, _pageId); }
    u32 process(u32 address, u32, const WstPacket& packet) override;
    void markComplete(u32) override { complete = true; }

    bool changed = false, complete = false;  // a packet has come; the page has ended. The reader clears them.

  private:
    u32 _pageId;
    WstPage* _page;
};

class WstMagazineTable {
  public:
    static constexpr u32 MAGAZINES = 8, GPIS = 6;

    void init();
    u32 processPacket(const WstPacket& packet);  // returns the errors, see wst_codes.h
    void flushMagazine(u32 magazine);            // its page has ended
    u8 getGpi(u32 n) const { return n < GPIS ? _gpi >> n & 1 : 0; }
    bool isGpiValid() const { return _gpiValid; }  // the last packet brought them

    IWstPageWatcher* watchers = nullptr;

  private:
    u32 beginPage(u32 magazine, const WstPacket& header);
    u32 readIndependentData(const WstPacket& packet);

    IWstPageWatcher* _active[MAGAZINES] = {};
    u32 _currentPage[MAGAZINES] = {};  // without the magazine
    bool _serialMode = false;          // a header ends the pages of all magazines
    bool _gpiValid = false;
    u8 _gpi = 0;
};

class WstDecoder {
  public:
    static constexpr u32 SUBTITLES = 0x888;

    WstDecoder() { watch(SUBTITLES); }
    WstDecoder(const WstDecoder&) = delete;
    void watch(u32 pageNumber);  // forgets all that has come

    u32 processPacket(const WstPacket& packet) { return _table.processPacket(packet); }
    u8 getGpi(u32 n) const { return _table.getGpi(n); }
    bool isGpiValid() const { return _table.isGpiValid(); }
    const WstPage& page() const { return _page; }
    WstPageWatcher& watcher() { return _watcher; }

    static void init(WstPage& page) { resetPage(page); }
    static void reset(WstPage& page) { resetPage(page); }

  private:
    WstMagazineTable _table;
    WstPage _page;
    WstPageWatcher _watcher{0, nullptr};
};

}  // namespace mv

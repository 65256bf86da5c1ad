// The frame synchroniser of an input: which page of its ring the input writes, and which one the outputs
// read. It follows a play list, and repeats or drops a page when the one it reads is too young or too old.
// Call init first. inputEvent and outputEvent come from their interrupts and need no lock; the play list is
// built anew in one step, since either side's format may change it. Times are in us.
#pragma once
#include "libvisin/pages/play_list.h"
#include "sw/page_clock.h"

namespace mv::visin {

class VidPgMgr : public PageClock, public PlayList {
  public:
    void init(u32 num_pages, u32 id);  // the id is the input's number
    void setNumPages(u32 num_pages);

    // Rates are pictures a second, fields when interlaced; one of 0 leaves the rate as it is.
    void setInputProperties(u32 rate, bool interlaced, bool segmented, bool flag3);
    void setOutputProperties(u32 rate, bool interlaced);
    // A page may be read when it is an input period old, less both offsets. `window` is the safety margin.
    void setOffsets(u32 offset_a, u32 window, u32 offset_c);
    void enableHardwareCounter(bool on);  // the input's own counter gives the time
    // Corrects a lasting age within the margin too.
    void enableSafeAdjust(bool on) { _safeAdjustEnable = on; }
    void enableHold(bool on) { _holdEnable = on; }  // catches up as soon as a younger page is safe
    void setDebug(bool on, u32 id) {
        _debug = on;
        _debugId = id;
    }
    bool isFieldPairMode() const { return ready()._fieldPairMode; }

    void inputEvent(bool parity);
    u32 getCurWritePage() const { return writePage(0); }
    u32 getNextWritePage() const { return writePage(1); }
    u32 getNextNextWritePage() const { return writePage(2); }

    void outputEvent(bool parity);
    void getNextReadPage(u32* page, bool* parity) const;  // either may be null

    u32 getRepeatCount() const { return ready()._stats.repeats; }
    u32 getDropCount() const { return ready()._stats.drops; }
    u32 getSafeRepeatCount() const { return ready()._stats.safeRepeats; }
    u32 getSafeDropCount() const { return ready()._stats.safeDrops; }
    u32 getCurrentDifferenceUs() const { return ready()._smoothedAge; }
    u32 getMaxDifferenceUs() const { return ready()._stats.maxAge; }
    u32 getMinDifferenceUs() const { return ready()._stats.minAge; }
    u32 getMaxInputUs() const { return ready()._stats.maxInput; }
    u32 getMinInputUs() const { return ready()._stats.minInput; }
    void getThresholds(u32* low, u32* high, u32* safe_low, u32* safe_high) const;
    void resetStats() { _stats = {}; }

  private:
    static constexpr u32 SLOTS = 6, PLAY_LIST_SIZE = 30, SAFE_LIMIT = 10;
    static constexpr u32 FREE_COUNTER_WRAP = 1 << 24, INPUT_COUNTER_WRAP = 196608;

    struct format_t {
        u32 rate;
        bool interlaced, segmented = false, flag3 = false;
        bool operator==(const format_t&) const = default;
    };
    struct slot_t {
        u32 page, time;
        bool parity;
    };
    struct stats_t {
        u32 repeats = 0, drops = 0, safeRepeats = 0, safeDrops = 0;
        u32 maxAge = 0, minAge = FREE_COUNTER_WRAP;
        u32 maxInput = 0, minInput = FREE_COUNTER_WRAP;
    };
    enum pending_t : u8 { NOTHING, REPEAT, DROP };

    const VidPgMgr& ready() const;  // panics before init
    void setFormat(format_t& format, format_t wanted);
    void updateStdParams();
    u32 writePage(u32 ahead) const;
    u32 timeNow(bool is_input_event);
    bool debugging() const { return _debug && _debugId == _id; }
    void stepReadSlot(bool parity);
    void judgeAge(u32 age);
    void request(pending_t correction, u32& count);
    bool staysAtRow() const;

    u32 _id = 0;
    format_t _input = {60, true}, _output = {60, false};
    u32 _offsetA = 0, _offsetC = 0, _window = 2000;
    bool _hardwareCounter = false, _safeAdjustEnable = true, _holdEnable = false;

    u32 _numPages = SLOTS;
    u32 _writeSlot = 0, _readSlot = 0;
    slot_t _slots[SLOTS] = {};

    playout_t _playList[PLAY_LIST_SIZE] = {};
    u32 _listPos = 0;
    bool _fieldPairMode = false;
    bool _fieldSync = false;  // the list begins with a first field
    pending_t _pending = NOTHING;

    u32 _smoothedAge = 0;
    u32 _lowThreshold = 0, _highThreshold = 0, _safeLowThreshold = 0, _safeHighThreshold = 0;
    u32 _holdThreshold = 0;
    u32 _safeRepeatRun = 0, _safeDropRun = 0;  // sync points in a row beyond a safe threshold
    stats_t _stats;

    bool _debug = false;
    u32 _debugId = 0, _printedAge = 0, _lastOutputTime = 0;
    bool initialized = false;
};

}  // namespace mv::visin

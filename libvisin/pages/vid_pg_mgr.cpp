#include "libvisin/pages/vid_pg_mgr.h"

#include <assert.h>

#include "bsp/serial/late_prints.h"
#include "lib/util/number.h"
#include "zyk/critical.h"
#include "zyk/kprintf.h"

namespace mv::visin {

const VidPgMgr& VidPgMgr::ready() const {
    assert(initialized);
    return *this;
}

// ---- Settings

void VidPgMgr::init(u32 num_pages, u32 id) {
    assert(!initialized);
    *this = {};
    _id = id;
    initialized = true;
    setNumPages(num_pages);
    updateStdParams();
}

void VidPgMgr::setNumPages(u32 num_pages) {
    assert(num_pages > 0);
    _numPages = num_pages;
}

void VidPgMgr::setInputProperties(u32 rate, bool interlaced, bool segmented, bool flag3) {
    setFormat(_input, {rate, interlaced, segmented, flag3});
}

void VidPgMgr::setOutputProperties(u32 rate, bool interlaced) { setFormat(_output, {rate, interlaced}); }

void VidPgMgr::setFormat(format_t& format, format_t wanted) {
    assert(initialized);
    if (!wanted.rate) wanted.rate = format.rate;
    if (wanted == format) return;
    const critical_section whole;
    format = wanted;
    updateStdParams();
}

void VidPgMgr::setOffsets(u32 offset_a, u32 window, u32 offset_c) {
    const critical_section whole;
    _offsetA = offset_a;
    _window = window;
    _offsetC = offset_c;
    updateStdParams();
}

void VidPgMgr::enableHardwareCounter(bool on) {
    const critical_section whole;
    _hardwareCounter = on;
    updateStdParams();
}

void VidPgMgr::updateStdParams() {
    assert(initialized);
    const u32 in_period = period_us(_input.rate);
    const bool pull_down = _output.interlaced && _output.rate == PULLDOWN_RATE && _input.segmented &&
                           _input.rate == SEGMENTED_RATE;
    _fieldSync = pull_down;
    if (pull_down) {
        constexpr u32 OFFSET = 5000, WINDOW = 2000;
        build24psFTo60iPlayList(_playList, PLAY_LIST_SIZE, false);
        _fieldPairMode = true;
        _lowThreshold = in_period - OFFSET;
        _highThreshold = _lowThreshold + in_period + WINDOW;
        return;
    }
    buildPlayList(_input.rate, _output.rate, _input.interlaced, _output.interlaced, _input.flag3, _playList,
                  PLAY_LIST_SIZE, &_fieldPairMode, false);
    _lowThreshold = in_period - _offsetA - _offsetC;
    _safeLowThreshold = _lowThreshold + _window;
    _safeHighThreshold = _safeLowThreshold + (_fieldPairMode ? 2 : 1) * in_period;
    _highThreshold = _safeHighThreshold + _window;
    _holdThreshold = _lowThreshold + period_us(_output.rate);
}

void VidPgMgr::getThresholds(u32* low, u32* high, u32* safe_low, u32* safe_high) const {
    assert(initialized);
    *low = _lowThreshold;
    *high = _highThreshold;
    *safe_low = _safeLowThreshold;
    *safe_high = _safeHighThreshold;
}

u32 VidPgMgr::timeNow(bool is_input_event) {
    return _hardwareCounter ? readInputCounter(_id, is_input_event)
                            : u32(readFreeCounter() % FREE_COUNTER_WRAP);
}

// ---- The input's side

void VidPgMgr::inputEvent(bool parity) {
    const slot_t slot = {writePage(1), timeNow(true), parity};
    const s32 period = s32(slot.time - _slots[_writeSlot].time);
    _writeSlot = (_writeSlot + 1) % SLOTS;
    _slots[_writeSlot] = slot;
    if (period > 0) {  // else the counter has wrapped
        _stats.maxInput = max(_stats.maxInput, u32(period));
        _stats.minInput = min(_stats.minInput, u32(period));
    }
    if (debugging()) {  // the outputs' lines come later and wait for a quiet console, so these do too
        const late_prints printed_later;
        const critical_section whole;  // or the outputs' interrupt could print in the middle of the line
        kprintf("id %d\n", period);
    }
}

u32 VidPgMgr::writePage(u32 ahead) const { return (ready()._slots[_writeSlot].page + ahead) % _numPages; }

// ---- The outputs' side

void VidPgMgr::outputEvent(bool parity) {
    assert(initialized);
    const u32 now = timeNow(false);
    stepReadSlot(parity);
    if (_playList[_listPos].syncPoint) {
        const u32 wrap = _hardwareCounter ? INPUT_COUNTER_WRAP : FREE_COUNTER_WRAP;
        judgeAge((now - _slots[_readSlot].time + wrap) % wrap);
    }
    if (!staysAtRow()) ++_listPos;
    if (_listPos >= PLAY_LIST_SIZE || !_playList[_listPos].valid) _listPos = 0;
    if (debugging()) kprintf("od %d\n", s32(now - _lastOutputTime));
    _lastOutputTime = now;
}

void VidPgMgr::stepReadSlot(bool parity) {
    const auto move = [this](s32 step) {  // up to the page that is being written: next come the oldest
        const s32 behind = s32((_writeSlot + SLOTS - _readSlot) % SLOTS);
        _readSlot = (_readSlot + SLOTS + u32(min(step, behind))) % SLOTS;
    };
    const playout_t& row = _playList[_listPos];
    const s32 adjust = _pending == REPEAT ? row.repeatAdjust : _pending == DROP ? row.dropAdjust : 0;
    if (adjust) {
        _listPos = _pending == REPEAT ? row.repeatNext : row.dropNext;
        _pending = NOTHING;
    }
    move(row.advance + adjust);
    if (_fieldPairMode && _slots[_readSlot].parity == parity) {  // the output's next field is the other one
        move(_playList[_listPos].parityAdjust);
        _listPos = _playList[_listPos].parityNext;
    }
}

void VidPgMgr::judgeAge(u32 age) {
    _smoothedAge = (5 * age + 3 * _smoothedAge) / 8;
    if (_smoothedAge < _lowThreshold) {
        request(REPEAT, _stats.repeats);
    } else if (_smoothedAge > _highThreshold) {
        request(DROP, _stats.drops);
    } else if (_safeAdjustEnable) {
        if (_smoothedAge < _safeLowThreshold) {
            if (++_safeRepeatRun > SAFE_LIMIT) request(REPEAT, _stats.safeRepeats);
        } else if (_smoothedAge > _safeHighThreshold) {
            if (++_safeDropRun > SAFE_LIMIT) request(DROP, _stats.safeDrops);
        } else {
            _safeRepeatRun = _safeDropRun = 0;
        }
    }
    _stats.maxAge = max(_stats.maxAge, _smoothedAge);
    _stats.minAge = min(_stats.minAge, _smoothedAge);
    if (debugging()) {
        kprintf("%d %d %d\n", _smoothedAge, age, s32(_printedAge - age));
        _printedAge = age;
    }
}

void VidPgMgr::request(pending_t correction, u32& count) {
    _pending = correction;
    _safeRepeatRun = _safeDropRun = 0;
    ++count;
}

// To wait for a first field, or to take the sync point's step, which gains on the input, once more.
bool VidPgMgr::staysAtRow() const {
    if (_fieldSync && _listPos == 0 && _slots[_readSlot].parity) return true;
    return _holdEnable && _playList[_listPos].syncPoint && _pending == NOTHING && !_fieldPairMode &&
           _smoothedAge > _holdThreshold;
}

void VidPgMgr::getNextReadPage(u32* page, bool* parity) const {
    const slot_t& slot = ready()._slots[_readSlot];
    if (page) *page = slot.page;
    if (parity) *parity = slot.parity;
}

}  // namespace mv::visin

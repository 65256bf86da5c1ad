/*
 * Decides from raw samples and a clock when a fault rises and falls. update() passes true samples
 * to the kind's test(), which sets the state; from then on the latch keeps false samples from it
 * until the hold timer has run out. A true sample in between stops that timer, so the hold starts
 * over.
 */
#include "libvisin/faults/fault_hysteresis.h"

#include "lib/util/number.h"

namespace mv {

void HystTimer::init(const visin::TimeStamp* source) {
    _source = source;
    stop();
}

void HystTimer::start() {
    _start = _source->lowMilliseconds();
    _running = true;
}

bool HystTimer::expired(u32 limit_ms) {
    // Unsigned subtraction gives the right time even when the clock wraps: from 0xFFFFFFF0 to 0x10
    // is 32.
    if (_source->lowMilliseconds() - _start < limit_ms) return false;
    stop();
    return true;
}

void FaultHysteresis::update(bool raw, u32 wait, u32 hold) {
    if (raw) {
        test(true, wait);
        _latched |= _state;
        _holdTimer.stop();
    } else if (_latched && !_holdTimer.running()) {
        _holdTimer.start();
    } else if (!_latched || _holdTimer.expired(hold)) {
        _latched = false;
        test(false, wait);
    }
}

void FaultHysteresis::reset() {
    _state = _latched = false;
    clear();
    _holdTimer.stop();
}

bool FaultHystCount::test(bool raw, u32 wait) {
    if (!raw) {
        _count = 0;
        return _state = false;
    }
    if (_count >= wait) return _state = true;
    ++_count;
    return false;
}

bool FaultHystTime::test(bool raw, u32 wait) {
    if (!raw) {
        _waitTimer.stop();
        return _state = false;
    }
    if (!_waitTimer.running())
        _waitTimer.start();
    else if (_waitTimer.expired(wait))
        return _state = true;
    // The timer stops when it expires, and the next true sample starts it again. This false then
    // only says that the new wait isn't over: the state stays set, and isSet() with it.
    return false;
}

// Once the count is at LONG_ENOUGH it stays there until a false sample, even if the wait is made
// longer.
bool FrameCount::lasts(bool raw, u32 wait) {
    if (!raw)
        _count = 0;
    else if (_count != LONG_ENOUGH && ++_count >= wait)
        _count = LONG_ENOUGH;
    return _count == LONG_ENOUGH;
}

FaultHysteresis* FaultHystFactory::create(visin_fault_id_t id, const visin::TimeStamp* source) {
    switch (id) {
        case FAULT_VIDEO_LOSS:
        case FAULT_VIDEO_TYPE_CHANGE:
            return new FaultHystCount(source);
        case FAULT_VIDEO_FROZEN:
        case FAULT_VIDEO_BLACK:
            return new FaultHystFrames(source);
        case FAULT_MOTION:
            return new FaultHystFramesInverted(source);
        case FAULT_NAES_SOURCE_LOSS:  // whoever feeds these has done the waiting
        case FAULT_AMOL_SOURCE_LOSS:
        case FAULT_MACROBLOCKING:
        case FAULT_SPARE_EVENT:
        case FAULT_AFD_CHANGE:
            return new FaultHystImmediate(source);
        default:
            if (FAULT_SCTE104_GPI.has(id) || FAULT_SCTE104_EVENT.has(id))
                return new FaultHystImmediate(source);
            return new FaultHystTime(source);
    }
}

}  // namespace mv

/*
 * Models a DisplayPort receiver by its DPCD, a map of bytes, and by the signal that the
 * transmitter last passed to receive(). Nothing trains by itself: reading the lane status compares
 * the two and moves the link on, first with pattern 1, then with a higher one. Writing pattern 0
 * ends the training, and a change of rate or lanes undoes it.
 */
#include "board/fpga/outputs/dp_sink.h"

namespace board {

enum : uint32_t {
    RATE = 0x100,
    LANES = 0x101,
    PATTERN = 0x102,
    LEVELS = 0x103,
    LANE_STATUS = 0x202,
    ALIGNED = 0x204,
    REQUESTS = 0x206,
    IDENTITY = 0x500,
};

DpSink& dp_sink(unsigned output) {
    static auto* const sinks = new DpSink[4];
    return sinks[output];
}

DpSink::DpSink()
    : dpcd{{0x000, 0x12}, {0x001, 0x14}, {0x002, 0xC4}, {0x200, 1}, {REQUESTS, 0x11}, {REQUESTS + 1, 0x11}} {
    const uint8_t identity[] = {0x00, 0x60, 0xAD, 'M', 'C', '2', '9', '0', 0, 0x10, 1, 4};
    for (unsigned i = 0; i < sizeof identity; ++i) dpcd[IDENTITY + i] = identity[i];
}

void DpSink::plug(bool in) {
    _plugged = in;
    _event = 1;
    drop_link();
}

// The level is bit 2, the event lies below it: 5 after plugging in, then 4, and 1 after pulling.
uint32_t DpSink::take_status() {
    const uint32_t status = _plugged << 2 | _event;
    _event = 0;
    return status;
}

uint8_t DpSink::at(uint32_t address) const { return dpcd.contains(address) ? dpcd.at(address) : 0; }

// ---- Training

bool DpSink::link_agrees() const {
    // The low five bits are the lane count, so 0xC4 at 0x002 allows four.
    return _signal.rate == at(RATE) && _signal.rate <= at(0x001) && _signal.lanes == (at(LANES) & 0x1Fu) &&
           _signal.lanes <= (at(0x002) & 0x1Fu);
}

// The lanes are driven as it has asked for, and it was told so.
bool DpSink::levels_agree() const {
    for (unsigned lane = 0; lane < _signal.lanes && lane < 4; ++lane) {
        const unsigned swing = _signal.swing[lane], emphasis = _signal.pre_emphasis[lane];
        // A request packs a lane into four bits, a level takes a byte with the emphasis one bit
        // higher: swing 1 with emphasis 1 is 5 here and 9 below.
        if ((at(REQUESTS + lane / 2) >> lane % 2 * 4 & 0xF) != (emphasis << 2 | swing)) return false;
        if (at(LEVELS + lane) != (emphasis << 3 | swing)) return false;
    }
    return true;
}

void DpSink::train() {
    const unsigned expected = at(PATTERN) & 3;
    const bool locks = _signal.pattern == expected && link_agrees() && levels_agree();
    if (expected == 1) {
        // Pattern 1 always starts over; a later pattern counts only if this one locked before.
        _recovered = locks;
        _equalised = false;
    }
    if (expected > 1) _equalised = _recovered && locks && equalises;
}

void DpSink::receive(const Signal& signal) {
    _signal = signal;
    if (!link_agrees()) drop_link();
}

bool DpSink::linked() const { return _equalised && at(PATTERN) == 0; }
bool DpSink::gets_video() const { return linked() && _signal.pattern == 0; }

// ---- Its DPCD

uint8_t DpSink::read(uint32_t address) {
    if (address < LANE_STATUS || address > ALIGNED) return at(address);
    train();
    if (address == ALIGNED) return _equalised;
    const unsigned status = _equalised ? 7 : _recovered, first = (address - LANE_STATUS) * 2;
    // Two lanes share a byte. Four equalised lanes read 0x77 at 0x202 and 0x203; two that have
    // only recovered the clock read 0x11 and 0.
    return uint8_t((first < _signal.lanes ? status : 0) | (first + 1 < _signal.lanes ? status << 4 : 0));
}

void DpSink::write(uint32_t address, uint8_t value) {
    dpcd[address] = value;
    if (address == RATE || address == LANES) drop_link();
    if (address == PATTERN) patterns.push_back(value & 3);
}

}  // namespace board

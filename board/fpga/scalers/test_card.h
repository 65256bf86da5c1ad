// The picture that a signal carries: a test card in its input's own hue with the input's number, counted from
// 1, and a light that goes round it. It is a function of place and frame, so any part of it can be worked out
// at any size. No pixel of it is FAULT_COLOUR.
#pragma once
#include <span>

#include "board/fpga/inputs/input_signal.h"
#include "board/fpga/picture.h"

namespace board {

// One picture of a signal. A field is a whole picture.
struct InputFrame {
    unsigned input = 0;
    const SignalFormat* format = nullptr;  // null: black, and of no size
    uint64_t number = 0;

    unsigned width() const;
    unsigned height() const;
};

// The lowest bits of each pixel count the frames, so that every part of a moving picture changes. A prime:
// round times are no multiple of it.
constexpr unsigned TEST_CARD_COUNTED_FRAMES = 7;

Picture test_card(const InputFrame& frame);
// Just the pixels at these columns and lines.
Picture test_card(const InputFrame& frame, std::span<const int> columns, std::span<const int> lines);

// Whether a pixel lies on the ring where the light goes round. All others differ from frame to frame in their
// lowest bits only.
bool test_card_moves_at(const InputFrame& frame, int column, int line);

}  // namespace board

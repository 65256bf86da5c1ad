// Judges a picture, or a rectangle of it, against the test card of an input's present signal. Any frame will
// do, and any size; a crop that is some 3 % off is noticed. Inputs count from 0.
//     EXPECT_TRUE(shows_input(board::output_picture(0), {0, 0, 640, 360}, 4));
//     EXPECT_TRUE(shows_input(board::window_picture(bank, window), 4, {.left = 0.5, .width = 0.5}));
#pragma once
#include <gtest/gtest.h>

#include "board/fpga/scalers/scaler_pictures.h"
#include "lib/util/geometry/rect.h"

namespace mv {

// In fractions of the input's picture.
struct InputPart {
    double left = 0, top = 0, width = 1, height = 1;
    double slack = 0.01;  // how far from its place a detail may be; a blurred input needs 1 / 16.0
};

testing::AssertionResult shows_input(const board::Picture& picture, const Rect& where, unsigned input,
                                     const InputPart& part = {});
testing::AssertionResult shows_input(const board::Picture& picture, unsigned input,
                                     const InputPart& part = {});

// How many pixels of a rectangle have just that colour: {} is black, board::FAULT_COLOUR magenta.
unsigned count_pixels(const board::Picture& picture, const Rect& where, board::Rgb colour);
unsigned count_pixels(const board::Picture& picture, board::Rgb colour);

std::string pnm(const board::Picture& picture);  // as netpbm writes it

}  // namespace mv

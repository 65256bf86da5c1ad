// The digits of the test cards as strokes, which can be drawn at any size and weight.
#pragma once

namespace board {

constexpr float DIGIT_WIDTH = 90, DIGIT_HEIGHT = 160;  // of the box that the middle of a stroke stays in
constexpr float DIGIT_MARGIN = 20;

// How far a point is from the middle of the digit's stroke; x and y count from the box's top left corner.
// Beyond the margin round the box the answer is the margin.
float digit_distance(unsigned digit, float x, float y);

}  // namespace board

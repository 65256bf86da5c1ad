// A picture as somebody who looks at the card gets it: red, green and blue of 8 bits, line after line.
#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>

namespace board {

struct Rgb {
    uint8_t r, g, b;
    bool operator==(const Rgb&) const = default;
};

struct Picture {
    Picture(unsigned w = 0, unsigned h = 0, Rgb all = {})
        : width(w), height(h), pixels(std::size_t(w) * h, all) {}
    Rgb& at(unsigned x, unsigned y) { return pixels[std::size_t(y) * width + x]; }
    const Rgb& at(unsigned x, unsigned y) const { return pixels[std::size_t(y) * width + x]; }
    bool empty() const { return pixels.empty(); }
    bool operator==(const Picture&) const = default;

    unsigned width, height;
    std::vector<Rgb> pixels;
};

}  // namespace board

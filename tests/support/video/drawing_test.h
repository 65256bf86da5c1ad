// For tests that record drawing, play it on a small canvas and compare that with a picture in letters: rows
// are parted by spaces, a colour is its letter in `legend`, and '.' is the black that the canvas starts with.
#pragma once
#include <functional>
#include <map>
#include <vector>

#include "libvisout/src/oxu/graphics.h"
#include "tests/support/card_test.h"

namespace mv {

class DrawingTest : public CardTest {
  protected:
    static constexpr s32 SIDE = 320;  // of the memory that every canvas lies in
    static inline Colour pixels[SIDE][SIDE];

    struct Scene {
        std::string name;
        std::function<void()> record;
        std::string picture;
    };

    // Starts a recording.
    static void begin(s32 width, s32 height, Point origin = {}) {
        for (s32 y = 0; y < height; ++y) std::fill_n(pixels[y], width, Colour::BLACK);
        Graphics::setRenderTarget(origin, {width, height, sizeof pixels[0], pixels});
    }

    std::string played() const {
        Graphics::flush();
        const auto [width, height] = Graphics::renderTargetSize();
        std::string picture;
        for (s32 y = 0; y < height; ++y) {
            if (y) picture += ' ';
            for (s32 x = 0; x < width; ++x) {
                const auto known = legend.find(pixels[y][x].word);
                picture +=
                    known != legend.end() ? std::string{known->second} : "<" + hex(pixels[y][x].word) + ">";
            }
        }
        return picture;
    }

    // Each on a canvas of its picture's size.
    void expect_scenes(const std::vector<Scene>& scenes) {
        run([&] {
            for (const auto& [name, record, picture] : scenes) {
                const size_t width = std::min(picture.find(' '), picture.size());
                begin(s32(width), s32((picture.size() + 1) / (width + 1)));
                record();
                EXPECT_EQ(played(), picture) << name;
            }
        });
    }

    std::map<u32, char> legend = {{Colour::BLACK.word, '.'}, {Colour::WHITE.word, '#'},
                                  {Colour::RED.word, 'R'},   {Colour::GREEN.word, 'G'},
                                  {Colour::BLUE.word, 'B'},  {0, '0'}};
};

}  // namespace mv

// Plain nodes on the displays of a StartedCard, and a look at what the outputs then show.
//     TestBox box({10, 10, 96, 96}, Colour::RED);
//     DisplayGuard(0).root->addAbsChild(&box);
//     wait_until_shown();
//     EXPECT_EQ(board::output_picture(0).at(10, 10), rgb(Colour::RED));
#pragma once
#include <functional>
#include <ostream>
#include <string>

#include "board/fpga/outputs/output_picture.h"
#include "layout/layout_mgr.h"

namespace board {
inline void PrintTo(const Rgb& c, std::ostream* out) { *out << +c.r << "/" << +c.g << "/" << +c.b; }
}  // namespace board

namespace mv {

// A filled rectangle. With `hasVideo` it is a hole, through which the video windows are seen.
class TestBox : public ContainerNode<16> {
  public:
    explicit TestBox(const Rect& place = {}, Colour fill = Colour::WHITE) : colour(fill) { rect = place; }
    void setColour(Colour fill) {
        colour = fill;
        invalidate();
    }

    void reset() override {}
    const char* getTypeName() const override { return "Box"; }
    bool isOpaque(const Rect&) const override { return hasVideo || colour.isOpaque(); }
    void onEvent(const LayoutEvent&) override {}
    void update(u32, float) override {}
    void draw(const Rect&) override;

    Colour colour;
};

inline board::Rgb rgb(Colour c) { return {u8(c.getRed()), u8(c.getGreen()), u8(c.getBlue())}; }

void wait_until_shown();  // what has been changed so far: until a whole pass has run and its DMA has ended

// Where a picture first differs from what is expected in an area of it; empty: nowhere.
std::string difference(const board::Picture& picture, const Rect& area,
                       const std::function<board::Rgb(s32 x, s32 y)>& expected);
std::string difference(const board::Picture& picture, const Rect& area, Colour expected);

}  // namespace mv

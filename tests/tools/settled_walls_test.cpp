// What an output shows in the end follows from its layout: not from what was there before.
#include <array>
#include <fstream>
#include <iterator>

#include "tests/support/controlled_card.h"
#include "tests/support/video/shown_input.h"
#include "tools/soak/dice.h"
#include "tools/soak/documents.h"

namespace mv {
namespace {

using tools::Dice;
using tools::Members;

constexpr unsigned LAYOUTS = 20, OUTPUTS = 4;

// Overlapping windows, in each other and in panels, in every order. An output has inputs of its own: others
// would change how finely theirs are scaled.
class Layout {
  public:
    explicit Layout(unsigned number) : _dice(number), _input(8 * (number % OUTPUTS)) {}

    std::string json() {
        Members windows;
        for (int n = 0; n < 4; ++n) windows.raw(std::to_string(++_id), window(n % 2 ? "rect" : "video", 0));
        return Members().raw("windows", windows.json()).json();
    }

  private:
    std::string window(const std::string& type, int level) {
        const int most = level ? 400 : 800, x = _dice.between(-60, most), y = _dice.between(-30, most / 2);
        Members members;
        members.text("type", type).number("x", x).number("y", y).number("z_order", _dice.between(0, 5));
        members.number("width", _dice.between(100, 640)).number("height", _dice.between(60, 360));
        if (type == "video") members.number("src", ++_input);
        Members children;
        if (level < 1) children.raw(std::to_string(++_id), window("video", level + 1));
        return members.raw("children", children.json()).json();
    }

    Dice _dice;
    int _id = 0, _input;
};

class SettledWalls : public ControlledCard {
  protected:
    // Of each output, whose layout is the nth of its own.
    std::array<std::string, OUTPUTS> pictures_after(const std::array<unsigned, OUTPUTS>& n) const {
        for (unsigned output = 0; output < OUTPUTS; ++output) {
            const std::string layout = Layout(n[output] * OUTPUTS + output).json();
            EXPECT_EQ(talk({"layout", std::to_string(output + 1), file_with(layout)}), "");
        }
        sleep_ms(200);
        std::array<std::string, OUTPUTS> pictures;
        for (unsigned output = 0; output < OUTPUTS; ++output)
            pictures[output] = pnm(output ? board::output_picture(output) : wall());
        return pictures;
    }
    std::string fresh(unsigned output, unsigned n) const {
        return path("fresh-" + std::to_string(output) + "-" + std::to_string(n));
    }
};

TEST_F(SettledWalls, AreThoseOfAFreshCard) {
    constexpr unsigned EACH = LAYOUTS / OUTPUTS, CHANGES = 5;
    ASSERT_TRUE(board::input_signal_set("all on frozen"));
    for (unsigned n = 0; n < EACH; ++n)
        start([&] {
            const auto pictures = pictures_after({n, n, n, n});
            for (unsigned output = 0; output < OUTPUTS; ++output)
                std::ofstream(fresh(output, n), std::ios::binary) << pictures[output];
        });
    start([&] {
        Dice dice(1);
        for (unsigned change = 0; change < CHANGES; ++change) {
            std::array<unsigned, OUTPUTS> n;
            for (unsigned& layout : n) layout = dice.below(EACH);
            const auto pictures = pictures_after(n);
            for (unsigned output = 0; output < OUTPUTS; ++output) {
                std::ifstream file(fresh(output, n[output]), std::ios::binary);
                EXPECT_TRUE(pictures[output] == std::string(std::istreambuf_iterator(file), {}))
                    << "layout " << n[output] << " of output " << output + 1;
            }
        }
    });
}

}  // namespace
}  // namespace mv

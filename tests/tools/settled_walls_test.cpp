// What an output shows in the end follows from its layout: not from what was there before.
#include <array>
#include <fstream>
#include <iterator>

#include "tests/support/controlled_card.h"
#include "tools/soak/dice.h"
#include "tools/soak/documents.h"
#include "tools/soak/frame_judge.h"

namespace mv {
namespace {

using tools::Dice;
using tools::Members;

// So each output has 5 layouts of its own.
constexpr unsigned LAYOUTS = 20, OUTPUTS = 4;

// Overlapping windows, in each other and in panels, in every order. An output has inputs of its own: others
// would change how finely theirs are scaled.
class Layout {
  public:
    // The number alone decides the layout, as it is both the seed and, by its remainder, the
    // output. Later walls build the document again from the number and must get the same one. A
    // layout shows six inputs, counted up from here: those of output 2 are 9 to 14, so two outputs
    // never share one.
    explicit Layout(unsigned number) : _dice(number), _input(8 * (number % OUTPUTS)) {}

    std::string json() {
        Members windows;
        for (int n = 0; n < 4; ++n) windows.raw(std::to_string(++_id), window(n % 2 ? "rect" : "video", 0));
        return Members().raw("windows", windows.json()).json();
    }

  private:
    std::string window(const std::string& type, int level) {
        // Places may be negative, so that windows are also cut by the edges of the output or of
        // their parent. Children lie closer to the origin, to overlap their parent more often.
        const int most = level ? 400 : 800, x = _dice.between(-60, most), y = _dice.between(-30, most / 2);
        Members members;
        members.text("type", type).number("x", x).number("y", y).number("z_order", _dice.between(0, 5));
        members.number("width", _dice.between(100, 640)).number("height", _dice.between(60, 360));
        if (type == "video") members.number("src", ++_input);
        Members children;
        // Only the outer windows get a child, so the nesting ends at the second level.
        if (level < 1) children.raw(std::to_string(++_id), window("video", level + 1));
        return members.raw("children", children.json()).json();
    }

    Dice _dice;
    int _id = 0, _input;
};

// Where the video comes from, beneath the graphics.
std::string video_of(unsigned output) {
    // One point in every 16 by 9 pixels: 80 by 80, or 6400 points for an output.
    constexpr s32 ACROSS = 16, DOWN = 9;
    const std::vector<board::OutputWindow> slots = board::output_windows(output);
    std::string all;
    for (Point p = {0, 0}; p.y < 720; p.y += DOWN)
        for (p.x = 0; p.x < 1280; p.x += ACROSS) {
            const board::PixelOrigin from = tools::origin_at(output, tools::slot_at(slots, p), p);
            char text[64];
            std::snprintf(text, sizeof text, "%d,%d %d:%u %.4f %.4f\n", p.x, p.y, from.kind, from.input + 1,
                          from.across, from.down);
            // Black points are left out. As each line begins with its point, a missing line still
            // tells two walls apart.
            if (from.kind != board::PixelOrigin::BLACK) all += text;
        }
    return all;
}

class SettledWalls : public ControlledCard {
  protected:
    // Of each output, whose layout is the nth of its own.
    std::array<std::string, OUTPUTS> video_after(const std::array<unsigned, OUTPUTS>& n) const {
        // All four layouts are sent before the wait, so the outputs change together and settle
        // together.
        for (unsigned output = 0; output < OUTPUTS; ++output) {
            const std::string layout = Layout(n[output] * OUTPUTS + output).json();
            EXPECT_EQ(talk({"layout", std::to_string(output + 1), file_with(layout)}), "");
        }
        sleep_ms(400);
        return {video_of(0), video_of(1), video_of(2), video_of(3)};
    }
    // These files outlive the card that wrote them and are how one start hands its result to a
    // later one.
    std::string fresh(unsigned output, unsigned n) const {
        return path("fresh-" + std::to_string(output) + "-" + std::to_string(n));
    }
};

TEST_F(SettledWalls, AreThoseOfAFreshCard) {
    constexpr unsigned EACH = LAYOUTS / OUTPUTS, CHANGES = 8, PATIENCE_S = 115;
    alarm(PATIENCE_S);  // for six starts
    ASSERT_TRUE(board::input_signal_set("all on frozen"));
    // For each n a card that has shown nothing else yet: its video is the reference for the nth
    // layout of each output.
    for (unsigned n = 0; n < EACH; ++n)
        start([&] {
            const auto video = video_after({n, n, n, n});
            for (unsigned output = 0; output < OUTPUTS; ++output)
                std::ofstream(fresh(output, n)) << video[output];
        });
    start([&] {
        // A fixed seed, so every run goes through the same eight changes. Each output draws its
        // own layout, and may draw the one it has.
        Dice dice(1);
        for (unsigned change = 0; change < CHANGES; ++change) {
            std::array<unsigned, OUTPUTS> n;
            for (unsigned& layout : n) layout = dice.below(EACH);
            const auto video = video_after(n);
            for (unsigned output = 0; output < OUTPUTS; ++output) {
                std::ifstream file(fresh(output, n[output]));
                const std::string expected(std::istreambuf_iterator<char>(file), {});
                // An empty or missing reference would equal an output that shows no video at all.
                EXPECT_GT(expected.size(), 1000u);
                // Not EXPECT_EQ, which would print both texts, of up to 6400 lines each.
                EXPECT_TRUE(video[output] == expected)
                    << "layout " << n[output] << " of output " << output + 1;
            }
        }
    });
}

}  // namespace
}  // namespace mv

// A started card with windows.
#pragma once
#include "board/fpga/inputs/input_signal.h"
#include "tests/support/started_card.h"
#include "tests/support/video/scaled_windows.h"
#include "tests/support/video/shown_input.h"

namespace mv {

class ScalersTest : public StartedCard {
  protected:
    using Request = ScaledWindows::Request;
    using Window = ScaledWindows::Window;

    // Frames for a new size to pass the ring of the input's pages and reach the window.
    static constexpr u32 SETTLE = 12;

    void start_with(const std::string& signals, std::function<void(ScaledWindows&)> body) {
        ASSERT_TRUE(board::input_signal_set("all off moving\n" + signals));
        const board::End end = start([&] {
            ScaledWindows wall;
            wall.frames(1);
            body(wall);
        });
        EXPECT_EQ(end, board::End::FINISHED);
    }
};

}  // namespace mv

// A card with nothing but its DisplayPort outputs, and a look at their registers.
#pragma once
#include "board/fpga/fpga.h"
#include "board/fpga/outputs/dp_sink.h"
#include "board/fpga/outputs/fpga_outputs.h"
#include "lib/dp/tav_dp.h"
#include "tests/support/hardware_test.h"
#include "zyk/clock.h"

namespace mv {

using board::dp_sink;
using board::DpSink;

class DpTest : public HardwareTest {
  protected:
    // The body begins when the hot-plug thread has trained every link.
    void run_linked(Body body) {
        run_ready([&] {
            dp_init(16);
            sleep_ms(1000);
            clear_console();
            body();
        });
    }
    static TAVDP& dp(u32 output) { return TAVDP::getInstance(output); }
};

}  // namespace mv

// A card whose FPGAs hold the test design.
#pragma once
#include "board/fpga/fpga.h"
#include "board/fpga/test_design.h"
#include "sw/factory/tav_fpga_test.h"
#include "tests/support/hardware_test.h"
#include "zyk/clock.h"

namespace mv {

using board::fpga_registers;
using board::test_design_faults;

// Runs a test body on a card at one of two stages: run_loaded stops after the design is loaded,
// run_set_up also calls init_fpga_test. Tests that alter what init_fpga_test reads need the first.
class FactoryCard : public HardwareTest {
  protected:
    static constexpr u32 ROUNDS = 100, MEMORY_K = 128;  // 16384 words

    FactoryCard() { card.time_limit = 0; }

    static void load() {
        make_ready();
        board::fpga_load_test_design();
    }
    void run_loaded(Body body) {
        run([&] {
            load();
            body();
        });
    }
    void run_set_up(Body body) {
        run_loaded([&] {
            init_fpga_test();
            sleep_ms(1000);  // the displays' links are trained
            clear_console();
            body();
        });
    }

    // The console is cleared first, so the result holds only what is printed from the call on.
    static std::string output(const Body& call) {
        clear_console();
        call();
        return lines();
    }
    static size_t count(const std::string& part, const std::string& text) {
        size_t found = 0;
        // Moves on by one character, so overlapping matches count too: aa is twice in aaa.
        for (size_t at = 0; (at = text.find(part, at)) != std::string::npos; ++at) ++found;
        return found;
    }
};

}  // namespace mv

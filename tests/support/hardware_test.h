// A card whose hardware layer is ready: it knows its product (`card.product`), and has windows to the Spartan
// FPGA and to every bank.
//
//     TEST_F(HardwareTest, SelectsTheReference) {
//         run_ready([] { EXPECT_EQ(writes([] { hw_set_genlock_ref_select(true); }), "S:16=2"); });
//     }
#pragma once
#include "tests/support/pci_test.h"

namespace mv {

class HardwareTest : public PciTest {
  protected:
    void run_ready(Body body);
    static void power_on();    // the same card before its FPGAs are loaded
    static void make_ready();  // what run_ready does first, for a body that ends in a panic

    // What a call writes to registers, in order: "0:54=3 1:0x801b=0x48000000 S:17=15" is register 54 of bank
    // 0, register 0x801b of bank 1 and word 17 of the Spartan FPGA (C: of the CPLD). Numbers from 0x100 on
    // are hexadecimal.
    static std::string writes(const Body& call);
    struct WritingCall {
        void (*call)();
        const char* writes;
    };
    static void expect_writes(std::initializer_list<WritingCall> calls);  // one after the other

    static void set_environment(const std::vector<std::string>& lines);
    static std::vector<std::string> environment();  // of this card
};

}  // namespace mv

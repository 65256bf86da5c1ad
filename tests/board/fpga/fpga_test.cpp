// What the firmware relies on in the virtual card's FPGAs.
#include "board/fpga/fpga.h"

#include "bsp/spartan.h"
#include "sw/fpga_reg_if.h"
#include "tests/support/hardware_test.h"

namespace mv {

using Fpga = HardwareTest;

// Registers 1 and 3 take the acknowledge for what registers 2 and 4 show as pending. Of the
// pending 0x7, writing 2 clears bit 1 and leaves 0x5; the 7 in the upper half of the written word
// clears nothing.
TEST_F(Fpga, AnAcknowledgeClearsWhatIsPending) {
    run_ready([] {
        for (const u32 reg : {1, 3}) {
            board::fpga_registers(1).show(reg + 1, 0x7);
            const u64 before = fpga_read({1, reg});
            fpga_write({1, reg}, 0x7'00000002);
            EXPECT_EQ(fpga_read({1, reg + 1}), 0x5u);
            EXPECT_EQ(fpga_read({1, reg}), before) << "what was written is not what is read";
        }
    });
}

TEST_F(Fpga, RegistersWithoutARuleRememberTheLastWrite) {
    run_ready([] {
        fpga_write({0, 0}, 0x123456789ABCDEF);
        EXPECT_EQ(fpga_read({0, 0}), 0x123456789ABCDEFu);
        // The same register of the other FPGA is untouched.
        EXPECT_EQ(fpga_read({1, 0}), 0u);
    });
}

// Asks through one register and reads the answer from another: the kind goes above bit 6, the port
// below it, and the transceiver's number comes back in the low byte.
static u32 transceiver(u32 kind, u32 port) {
    fpga_write({0, 95}, kind << 6 | port);
    return fpga_read({0, 223}) & 0xFF;
}
enum : u32 { DATA_PORT, INTERLINK, OUTPUT, INPUT };

TEST_F(Fpga, FullTransceiverMap) {
    run_ready([] {
        EXPECT_EQ(fpga_read({0, 223}) >> 8, 0x12'02'05'0Cu);
        EXPECT_EQ(transceiver(DATA_PORT, 11), 11u);
        // The 12 data ports come first, so input 5 is 12 + 5 = 17. Input 6 is 19, as one number is
        // left out between them.
        EXPECT_EQ(transceiver(INPUT, 5), 17u);
        EXPECT_EQ(transceiver(INPUT, 6), 19u);
        EXPECT_EQ(transceiver(INPUT, 17), 30u);
        EXPECT_EQ(transceiver(INTERLINK, 0), 31u);
        EXPECT_EQ(transceiver(INTERLINK, 4), 35u);
    });
}

TEST_F(Fpga, TransceiverMapWithoutDataPorts) {
    card.product = 8;
    run_ready([] {
        EXPECT_EQ(fpga_read({0, 223}) >> 8, 0x12'02'08'00u);
        // With no data ports in front, input 17 is number 17. Interlinks begin at 19, so the
        // eighth is 19 + 7 = 26.
        EXPECT_EQ(transceiver(INPUT, 17), 17u);
        EXPECT_EQ(transceiver(INTERLINK, 0), 19u);
        EXPECT_EQ(transceiver(INTERLINK, 7), 26u);
    });
}

TEST_F(Fpga, AreConfiguredThroughTheSpartan) {
    run_ready([] {
        // PROGRAM has a bit for each FPGA. The low two bits of STATUS follow it, and the two above
        // tell which FPGA has taken its data. Data for the second one turns 3 into 0xB; clearing
        // PROGRAM's bit 0 then takes away only the first one's bit. Register 10 feeds both, which
        // gives 0xF.
        enum : u32 { STATUS = 8, PROGRAM = 11 };
        spartan_write(PROGRAM, 0);
        EXPECT_EQ(spartan_read(STATUS), 0u);
        spartan_write(PROGRAM, 3);
        EXPECT_EQ(spartan_read(STATUS), 3u);
        spartan_write(9, 0xFFFFFFFF);  // data for the second one only
        EXPECT_EQ(spartan_read(STATUS), 0xBu);
        spartan_write(PROGRAM, 2);
        EXPECT_EQ(spartan_read(STATUS), 0xAu);
        spartan_write(PROGRAM, 0);
        spartan_write(PROGRAM, 3);
        spartan_write(10, 0xFFFFFFFF);
        EXPECT_EQ(spartan_read(STATUS), 0xFu);
    });
}

}  // namespace mv

/*
 * Checks the register access of the video inputs on a simulated card: resets, interrupts,
 * timeouts, routing fields and ancillary data. With the usual card an input number splits into a
 * bank of 18 and a place in it, so input 20 is place 2 of bank 1; product 2 has one bank of 32
 * instead. Tests either compare the log of writes with the expected text or put values into
 * registers and look at what the functions return.
 */
#include "sw/sdi/input_hardware.h"

#include "board/fpga/fpga.h"
#include "sw/tav_dma.h"
#include "tests/support/hardware_test.h"

namespace mv {

using InputHardware = HardwareTest;

TEST_F(InputHardware, IsReset) {
    run_ready([] {
        // The registers of the inputs are 0x400 apart from 0x10000 on. Input 20 has place 2, which
        // gives 0x10000 + 2 * 0x400 + 1 = 0x10801.
        EXPECT_EQ(writes([] { hw_pulse_input_reg1(20); }), "1:0x10801=1 1:0x10801=1 1:0x10801=0");
        EXPECT_EQ(writes([] { hw_reset_input_xcvr(20); }), "1:54=0x400000000 1:54=0");
        // Input 35 is the last one, so 36 must cause no write.
        EXPECT_EQ(writes([] { hw_reset_input_xcvr(36); }), "");
    });
}

TEST_F(InputHardware, HasNoStatusWithoutASignal) {
    run_ready([] {
        // The register holds 7, yet the result must be 0 because no signal is present.
        board::fpga_registers(1).show(0x10805, 7);
        EXPECT_EQ(hw_get_input_reg5(20), 0u);
    });
}

TEST_F(InputHardware, WritesItsRegisters) {
    run_ready([] {
        // The cases run in this order on one card, and enable bits stay set. That is why the
        // acknowledgement of input 4 still carries bit 35, the enable bit of input 3. Enable bits
        // start at bit 32, and acknowledgement bits at bit 0 are set and then cleared.
        expect_writes({
            {[] { hw_enable_input_interrupt(3); }, "0:3=0x800000000"},
            {[] {
                 hw_enable_input_interrupt(35);
                 hw_enable_input_interrupt(18);
             },
             "1:3=0x2000000000000 1:3=0x2000100000000"},
            {[] { hw_ack_input_interrupt(35); }, "1:3=0x2000100020000 1:3=0x2000100000000"},
            {[] { hw_ack_input_interrupt(4); }, "0:3=0x800000010 0:3=0x800000000"},
            {[] { hw_set_input_irq_timeout(20, 40'000, 20'000); }, "1:0x10803=0x4c4b40 1:0x10806=0x2625a0"},
            {[] { hw_set_input_irq_timeout(0, 8, 0); }, "0:0x10003=0x3e8 0:0x10006=0"},
            {[] {
                 hw_set_input_anc_timing(20, 1);
                 hw_set_input_anc_timing(20, 6);
             },
             "1:0x10821=0x201 1:0x10821=0x201"},
            {[] {
                 hw_set_input_anc_timing(0, 2);
                 hw_set_input_anc_timing(0, 3);
             },
             "0:0x10021=0x1f45b 0:0x10021=0x1604"},
            {[] {
                 hw_set_input_anc_timing(0, 4);
                 hw_set_input_anc_timing(0, 5);
             },
             "0:0x10021=0x3e85b 0:0x10021=0x1602"},
            {[] { hw_calc_vid_in_page(20, 5); }, "1:0x3880b=0x11000000"},
            {[] {
                 // The value 21 arrives as 3, which is 21 - 18. The odd input's field lies five
                 // bits up, 3 << 5 = 0x60, and the even input then adds its 1 to the same word.
                 hw_set_input_field5(19, 21);
                 hw_set_input_field5(18, 1);
             },
             "1:0=0x60 1:0=0x61"},
        });
        EXPECT_EQ(lines(), " cpu 125000000\n") << "the clock is read once";
    });
}

TEST_F(InputHardware, ServesABankOf32) {
    card.product = 2;
    run_ready([] {
        expect_writes({
            {[] { hw_enable_input_interrupt(31); }, "0:3=0x8000000000000000"},
            {[] { hw_ack_input_interrupt(31); }, "0:3=0x8000000080000000 0:3=0x8000000000000000"},
            {[] {
                 // With one bank the value 31 is kept whole. Inputs 30 and 31 share a word, while
                 // input 24 has another, so its write shows neither of their fields.
                 hw_set_input_field5(31, 31);
                 hw_set_input_field5(24, 2);
                 hw_set_input_field5(30, 1);
             },
             "0:0=0x3e0 0:0=2 0:0=0x3e1"},
        });
    });
}

TEST_F(InputHardware, FindsTheLowestPendingInput) {
    run_ready([] {
        // 0x28 has bits 3 and 5 set: the lower gives 18 + 3 = 21, and the other makes input 23
        // pending. Bit 18 lies beyond the bank's inputs and counts as none.
        for (const auto& [pending, input] : {std::pair{0, -1}, {0x28, 21}, {1 << 17, 35}, {1 << 18, -1}}) {
            board::fpga_registers(1).show(4, pending);
            EXPECT_EQ(hw_get_input_interrupt_src(1), input);
            EXPECT_EQ(hw_get_input_interrupt(23), pending == 0x28);
        }
    });
}

TEST_F(InputHardware, UnpacksAncillaryWordsAsFarAsThereIsRoom) {
    run_ready([] {
        board::RuleRegisters& bank = board::fpga_registers(1);
        const auto read = [&](u64 registers, u32 room) {
            bank.show(0x1082D, registers << 3 | 7);
            clear_console();
            std::vector<u16> words(room);
            // The call takes the capacity in room and leaves there the number of words it
            // delivered: 3072 goes in and 18 comes out.
            const bool found = hw_get_prog_anc_data(20, false, words.data(), room);
            words.resize(found ? room : 0);
            return words;
        };
        // Each 64-bit register packs six words of 10 bits. Word 7, for example, goes into the
        // second register at bit 10.
        for (u64 word = 0; word < 18; ++word)
            bank.show(0x1082E + word / 6, bank.shown(0x1082E + word / 6) | (0x200 + word) << word % 6 * 10);
        EXPECT_TRUE(read(3, 18).empty()) << "nothing can be transferred yet";
        dma_init({11, 6, 11, 11});
        EXPECT_TRUE(read(0, 18).empty());
        // A room of 8 ends in the middle of the second register, so the limit must hold for words
        // and not just for whole registers.
        for (const u32 room : {3072, 18, 12, 8}) {
            const std::vector<u16> words = read(3, room);
            ASSERT_EQ(words.size(), std::min(room, 18u));
            for (u32 i = 0; i < words.size(); ++i) EXPECT_EQ(words[i], 0x200 + i);
            EXPECT_EQ(lines(), room < 18 ? "Number of anc words exceeds buffer size!\n" : "");
        }
        // Of the 600 registers announced, 512 are used, which yields 512 * 6 = 3072 words. The
        // filled register is the last of these, number 511.
        bank.show(0x1082E + 511, ~u64(0));
        EXPECT_EQ(read(600, 3072).size(), 3072u);
        EXPECT_EQ(lines(),
                  "Number of anc reg words exceeds buffer size!\nNumber of anc words exceeds buffer size!\n"
                  "511: ffffffffffffffff\n");
    });
}

}  // namespace mv

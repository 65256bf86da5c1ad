#include "sw/sdi/input_hardware.h"

#include <bit>
#include <iterator>

#include "lib/util/number.h"
#include "libvisin/input_calls.h"
#include "sw/sdi/visin/registers.h"
#include "zyk/kprintf.h"
#include "zyk/timebase.h"

namespace mv {

enum : u32 { INTERRUPT_CONTROL = 3, INTERRUPTS_PENDING = 4, AUDIO_INTERRUPTS = 5, RESETS = 54 };  // of a bank
enum : u32 {
    PULSE = 1,
    FIELD = 2,
    MAX_TIMEOUT = 3,
    STATUS = 5,
    CUTOFF_TIMEOUT = 6,
    INTERRUPT_CLOCK = 8,
    ANC_TIMING = 0x21,
    ANC_COUNT = 0x2D,
    ANC_BUFFER = 0x2E,
};

// ---- Interrupts

static u64 enabled_interrupts[MAX_BANKS];

static u64 input_bit(u32 input) { return u64(1) << visinit_input_in_bank(input); }

void hw_enable_input_interrupt(u32 input) {
    const u32 bank = visin::bank_of(input);
    enabled_interrupts[bank] |= input_bit(input) << 32;
    fpga_write({bank, INTERRUPT_CONTROL}, enabled_interrupts[bank]);
}

bool hw_any_input_interrupt(u32 bank) { return u32(fpga_read({bank, INTERRUPTS_PENDING})); }
bool hw_any_scaler_interrupt(u32 bank) { return u32(fpga_read({bank, INTERRUPT_CONTROL})); }
u64 hw_get_audio_interrupt_status(u32 bank) { return fpga_read({bank, AUDIO_INTERRUPTS}); }

s32 hw_get_input_interrupt_src(u32 bank) {
    assert(bank < cardinfo_num_banks());
    const u32 per_bank = cardinfo_inputs_per_bank();
    const u32 lowest = u32(std::countr_zero(fpga_read({bank, INTERRUPTS_PENDING})));
    return lowest < per_bank ? s32(bank * per_bank + lowest) : -1;
}

bool hw_get_input_interrupt(u32 input) {
    return fpga_read({visinit_input_to_bank(input), INTERRUPTS_PENDING}) & input_bit(input);
}

void hw_ack_input_interrupt(u32 input) {
    const u32 bank = visin::bank_of(input);
    fpga_write({bank, INTERRUPT_CONTROL}, enabled_interrupts[bank] | input_bit(input));
    fpga_write({bank, INTERRUPT_CONTROL}, enabled_interrupts[bank]);
}

void hw_set_input_irq_timeout(u32 input, u32 max_timeout_us, u32 cutoff_timeout_us) {
    static u32 irq_timeout_clk_cycles;  // a second
    if (!irq_timeout_clk_cycles) {
        irq_timeout_clk_cycles = u32(fpga_read(hw_in_reg(input, INTERRUPT_CLOCK)));
        kprintf(" cpu %d\n", irq_timeout_clk_cycles);
        assert(irq_timeout_clk_cycles > 100000000);
    }
    assert(max_timeout_us > cutoff_timeout_us);
    const auto cycles = [](u64 us) { return us * irq_timeout_clk_cycles / 1'000'000; };
    fpga_write(hw_in_reg(input, MAX_TIMEOUT), cycles(max_timeout_us));
    fpga_write(hw_in_reg(input, CUTOFF_TIMEOUT), cycles(cutoff_timeout_us));
}

u32 hw_get_input_reg2_bit0(u32 input) { return fpga_read(hw_in_reg(input, FIELD)) & 1; }

// ---- Ancillary packets

void hw_set_input_anc_timing(u32 input, u32 rate_class) {
    static constexpr struct {
        u32 a, b;
    } timings[] = {{1, 1}, {1, 1}, {91, 250}, {4, 11}, {91, 500}, {2, 11}};
    const auto& timing = timings[rate_class < std::size(timings) ? rate_class : 0];
    fpga_write(hw_in_reg(input, ANC_TIMING), timing.a | timing.b << 9);
}

void hw_input_anc_service(u32 input) { hw_set_input_anc_timing(input, visin_rate_class(input)); }

bool hw_get_prog_anc_data(u32 input, bool, u16* words, u32& count) {
    const u32 filled = u32(fpga_read(hw_in_reg(input, ANC_COUNT))) >> 3, max_size = count;
    if (!filled) return false;
    if (filled > PROG_ANC_BUF_DEPTH) puts("Number of anc reg words exceeds buffer size!");
    if (filled * PROG_ANC_WORDS_PER_READ > max_size) puts("Number of anc words exceeds buffer size!");
    // clang-format off
    assert(max_size <= PROG_ANC_BUF_DEPTH*PROG_ANC_WORDS_PER_READ);
    // clang-format on

    alignas(32) u64 block[PROG_ANC_BUF_DEPTH];
    const u32 registers = min(filled, PROG_ANC_BUF_DEPTH);
    count = 0;
    if (!visin::read_block(hw_in_reg(input, ANC_BUFFER), block, registers)) return false;
    for (u32 i = 0; i < registers; ++i) {
        for (u32 j = 0; j < PROG_ANC_WORDS_PER_READ && count < max_size; ++j)
            words[count++] = block[i] >> 10 * j & 0x3FF;
        if (block[i] == visin::UNREAD) kprintf("%02d: %08x%08x\n", i, u32(block[i] >> 32), u32(block[i]));
    }
    return true;
}

// ---- The receiver

u32 hw_get_input_reg5(u32 input) {
    return visin_signal_present(input) ? u32(fpga_read(hw_in_reg(input, STATUS))) : 0;
}

void hw_pulse_input_reg1(u32 input) {
    for (const u32 value : {1, 1, 0}) fpga_write(hw_in_reg(input, PULSE), value);
}

void hw_reset_input_xcvr(u32 input) {
    if (input >= cardinfo_num_video_inputs()) return;
    const u32 bank = visinit_input_to_bank(input);
    fpga_write({bank, RESETS}, input_bit(input) << 32);
    fpga_write({bank, RESETS}, 0);
    delay_us(20);  // a sleep would last until the next tick, for each input that looks for its rate
}

// ---- Its way into the frame buffer

void hw_calc_vid_in_page(u32 input, u32 page) {
    constexpr u32 WRITE_PAGE = 0x0B;
    assert(page < VISIN_NUM_INPUT_PAGES_PER_VID);
    const u32 first = visinit_input_in_bank(input) * VISIN_NUM_INPUT_PAGES_PER_VID;
    fpga_write(hw_in_page_reg(input, WRITE_PAGE), (first + page) << 24);
}

void hw_set_input_field5(u32 input, u32 value) {
    constexpr u32 FIELDS_PER_WORD = 6, WORDS = 6, REGISTER = 0;  // the same one for every word
    static u32 shadows[MAX_BANKS][WORDS];
    const u32 bank = visin::bank_of(input), local = visinit_input_in_bank(input);
    u32& word = shadows[bank][local / FIELDS_PER_WORD];
    set_field(word, 5 * (local % FIELDS_PER_WORD), 5, visinit_input_in_bank(value));
    fpga_write({bank, REGISTER}, word);
}

}  // namespace mv

/*
 * Raises the frame interrupt of the video outputs and keeps the windows they took over. One event
 * serves all banks: a control write with an enable bit starts it, and each run marks the outputs
 * pending, flips their field bits, updates the interrupt line and schedules the next run while
 * some bank still has an enable bit. Window parameters are collected at the moment a window number
 * is written, so they have to be written before it.
 */
#include "board/fpga/outputs/fpga_outputs.h"

#include "board/chips/mpic.h"
#include "board/fpga/fpga.h"
#include "board/fpga/fpga_design.h"
#include "board/fpga/fpga_rules.h"
#include "board/fpga/missed_fields.h"
#include "board/fpga/outputs/output_plls.h"
#include "board/fpga/spartan.h"
#include "board/processor/clock.h"

namespace board {

constexpr unsigned BANKS = 2, BLOCKS = 2;

// ---- Frames

// Bank registers: control has a bit n that acknowledges output n and a bit 32 + n that enables its interrupt.
enum : uint32_t { CONTROL = 1, PENDING = 2 };
enum : uint32_t { OUTPUT = 0x8000, OUTPUT_STRIDE = 0x4000, STATUS = 2, FIELD = 3 };

uint64_t fpga_output_register(unsigned bank, unsigned block, uint32_t index) {
    return fpga_registers(bank).written(OUTPUT + block * OUTPUT_STRIDE + index);
}

static uint64_t enabled(RuleRegisters& bank) { return bank.written(CONTROL) >> 32; }

static void update_line() {
    bool up = false;
    for (unsigned b = 0; b < fpga_banks(); ++b)
        up |= (fpga_registers(b).shown(PENDING) & enabled(fpga_registers(b))) != 0;
    constexpr unsigned SOURCE = 11;
    mpic_set_line(SOURCE, up);
}

// The first output's raster and clock time them; until its PLL runs, the card's clock mode does.
uint64_t fpga_frame_ticks() {
    // With 1125 in LINES and 2199 in the upper half of LINE_END a frame has 1125 * 2200 =
    // 2,475,000 clocks, which last 1/60 s at 148.5 MHz. If either the clock rate or the product is
    // 0, the clock mode decides.
    constexpr uint32_t LINES = 0, LINE_END = 6;
    const uint64_t clocks =
        fpga_output_register(0, 0, LINES) * (uint16_t(fpga_output_register(0, 0, LINE_END) >> 16) + 1);
    if (const double hz = output_pll_hz(0, 0); hz > 0 && clocks)
        return uint64_t(double(clocks) * TICKS_PER_S / hz + 0.5);
    constexpr uint32_t CLOCK_MODE = 56;  // 59.94, 60 or 50 Hz
    const uint64_t mode = spartan().written(CLOCK_MODE);
    return mode == 0 ? TICKS_PER_S * 1001 / 60'000 : TICKS_PER_S / (mode == 2 ? 50 : 60);
}

static uint64_t frame_began;
uint64_t fpga_frame_began() { return frame_began; }

static void end_frame();
static Event& frame_end() {
    static auto* const event = new Event(end_frame);
    return *event;
}
static void end_frame() {
    frame_began = clock_now;
    static MissedFields missed;
    // This has to come before the pending bits are set again: what is enabled and still pending
    // here was not acknowledged since it was last set.
    missed.interrupt(FieldUnit::OUTPUTS, 0, enabled(fpga_registers(0)) & fpga_registers(0).shown(PENDING));
    bool wanted = false;
    for (unsigned b = 0; b < fpga_banks(); ++b) {
        RuleRegisters& bank = fpga_registers(b);
        // A design with two outputs shows 0b11.
        bank.show(PENDING, (1u << fpga_design().outputs) - 1);
        for (uint32_t field = OUTPUT | FIELD; field < OUTPUT + BLOCKS * OUTPUT_STRIDE; field += OUTPUT_STRIDE)
            bank.show(field, bank.shown(field) ^ 1);
        wanted |= enabled(bank) != 0;
    }
    update_line();
    // The length is worked out anew for each frame, so changed timing counts from the next one.
    // Without an enable bit the event stops, and control() starts it again.
    if (wanted) frame_end().in(fpga_frame_ticks());
}

static void control(RuleRegisters& bank, uint32_t, uint64_t value) {
    // Ones in the low half clear pending bits. The upper half of the same write replaces the
    // enable bits, so 0x1'00000001 acknowledges output 0 and keeps its interrupt on, while a plain
    // 1 would switch it off.
    bank.show(PENDING, bank.shown(PENDING) & ~(value & 0xFFFFFFFF));
    update_line();
    // An event that is already scheduled stays where it is, or acknowledging would shift the end
    // of the frame.
    if (enabled(bank) && !frame_end().scheduled()) frame_end().in(fpga_frame_ticks());
}

// ---- Windows

static OutputWindow windows[BANKS][BLOCKS][OUTPUT_WINDOWS];
OutputWindow fpga_output_window(unsigned bank, unsigned block, unsigned window) {
    return windows[bank][block][window];
}

static void take_window(RuleRegisters& bank, uint32_t index, uint64_t window) {
    constexpr unsigned PIXELS_PER_BURST = 24;
    const auto reg = [&](uint32_t n) { return uint32_t(bank.written(index + n)); };
    // Index 0x8014 belongs to block 0 and 0xC014 to block 1. The value written is the slot, and
    // the registers after it hold the parameters; 79 in the fifth fetches 80 * 24 = 1920 pixels.
    windows[bank.number][(index - OUTPUT) / OUTPUT_STRIDE][window % OUTPUT_WINDOWS] = {
        .x = uint16_t(reg(1)),
        .width = uint16_t(reg(1) >> 16),
        .top = uint16_t(reg(3)),
        .height = uint16_t(reg(3) >> 16),
        .page = uint8_t(reg(4) >> 24),
        .fetched = (reg(5) + 1) * PIXELS_PER_BURST,
    };
}

void fpga_outputs(RuleRegisters& bank) {
    constexpr uint64_t BUILD_WORD = 1204;
    constexpr uint32_t WINDOW = 0x14;
    bank.add({{CONTROL, BUILD_WORD, control}});
    bank.add({{OUTPUT | STATUS, 0}, {OUTPUT | FIELD, 0}, {OUTPUT | WINDOW, 0, take_window}}, BLOCKS,
             OUTPUT_STRIDE);
}

}  // namespace board

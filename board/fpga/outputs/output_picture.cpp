/*
 * Composes what an output sends from its bank's written registers and memory. output_picture sizes
 * the picture from the timing registers, pastes the video of the windows in the order in which
 * output_windows lists them, so that a later one covers an earlier one, and mixes the graphics
 * over the result. Nothing is kept between calls.
 */
#include "board/fpga/outputs/output_picture.h"

#include <algorithm>
#include <cstring>

#include "board/fpga/fpga.h"
#include "board/fpga/fpga_design.h"

namespace board {

enum : uint32_t {
    WINDOWS_ON = 0x13,
    ON = 0x1a,
    GRAPHICS_PAGE = 0x1b,
    LINE_LENGTH = 0x1c,
    LINE_RANGE = 0x1d,
    WINDOWS_IN_FRONT = 0x42,
    LAYER_ALPHA = 0x43,
    ACTIVE_START = 0x20a,  // and the stop: of what the read port sends, in pairs of pixels
    ACTIVE_STOP = 0x20b,
};
constexpr uint64_t LINE_BYTES = 16 << 10;
// A line of 16 KiB holds 4096 graphics words of four bytes.
constexpr uint64_t MAX_SIDE = LINE_BYTES / 4;
constexpr unsigned OPAQUE = 128;

// Puts `video` with its corner at left, top, as far as it lies in the window and in the picture.
static void paste(Picture& picture, int left, int top, const OutputWindow& window, const Picture& video) {
    const int right = std::min(left + window.width, int(picture.width));
    const int bottom = std::min(top + window.height, int(picture.height));
    for (int y = std::max(top, 0); y < bottom; ++y) {
        for (int x = std::max(left, 0); x < right; ++x) {
            const unsigned u = x - left, v = y - top;
            // Where the video is smaller than its window the rest turns black, so an empty video
            // blacks out the whole window.
            picture.at(x, y) = u < video.width && v < video.height ? video.at(u, v) : Rgb{};
        }
    }
}

static void mix(Rgb& pixel, uint32_t word, unsigned layer) {
    // The graphics' colour is added without being multiplied by its own alpha; alpha only dims the
    // video. With alpha 64 and a full layer, video of 200 contributes 100. A layer of 64 halves
    // both the colour and the alpha.
    const unsigned alpha = std::min(word & 0xFF, OPAQUE) * layer / OPAQUE;
    const auto over = [&](unsigned video, unsigned shift) {
        return uint8_t(
            std::min((word >> shift & 0xFF) * layer / OPAQUE + video * (OPAQUE - alpha) / OPAQUE, 255u));
    };
    pixel = {over(pixel.r, 24), over(pixel.g, 16), over(pixel.b, 8)};
}

static void mix_graphics(Picture& picture, unsigned bank, uint64_t address, unsigned layer) {
    const uint8_t* const memory = fpga_memory(bank).memory();
    uint32_t words[MAX_SIDE];
    for (unsigned y = 0; y < picture.height && address < FPGA_MEMORY_BYTES; ++y, address += LINE_BYTES) {
        // The buffer takes MAX_SIDE words, and line_pixels keeps the picture's width within that.
        std::memcpy(words, memory + address, picture.width * sizeof *words);
        Rgb* const line = &picture.at(0, y);
        for (unsigned x = 0; x < picture.width; ++x) mix(line[x], words[x], layer);
    }
}

std::vector<OutputWindow> output_windows(unsigned output) {
    // Output numbers alternate between the banks: with two banks, output 3 is block 1 of bank 1.
    const unsigned bank = output % fpga_banks(), block = output / fpga_banks();
    const auto reg = [&](uint32_t n) { return fpga_output_register(bank, block, n); };
    std::vector<OutputWindow> shown;
    if (block >= fpga_design().outputs) return shown;
    // The windows that are not in front come first, then those in front, each group by rising
    // slot. Slots 0 to 2 on with slot 0 in front gives 1, 2, 0.
    for (const uint64_t level : {~reg(WINDOWS_IN_FRONT), reg(WINDOWS_IN_FRONT)}) {
        for (unsigned slot = 0; slot < OUTPUT_WINDOWS; ++slot) {
            if (!((reg(WINDOWS_ON) & level) >> slot & 1)) continue;
            shown.push_back(fpga_output_window(bank, block, slot));
            shown.back().top -= uint16_t(reg(LINE_RANGE) >> 16);
        }
    }
    return shown;
}

// The output makes lines in units of 16 pixels, and the display gets as many as the timing says.
static unsigned line_pixels(unsigned bank, unsigned block) {
    const auto reg = [&](uint32_t n) { return uint32_t(fpga_output_register(bank, block, n)); };
    // The sum is made in 64 bits so that a register full of ones does not wrap to 0. A value of
    // 119 makes 120 * 16 = 1920 pixels.
    const uint64_t made = std::min((reg(LINE_LENGTH) + uint64_t(1)) * 16, MAX_SIDE);
    // Equal start and stop give 0, which means no limit rather than an empty line.
    const uint64_t sent = 2 * uint64_t(reg(ACTIVE_STOP) - reg(ACTIVE_START));
    return sent ? std::min(made, sent) : made;
}

Picture output_picture(unsigned output, decltype(window_picture)* video) {
    const unsigned bank = output % fpga_banks(), block = output / fpga_banks();
    const auto reg = [&](uint32_t n) { return fpga_output_register(bank, block, n); };
    if (block >= fpga_design().outputs || !(reg(ON) & 1)) return {};

    // The upper half is the first line and the lower half the one after the last: 0x002A0462 gives
    // 1122 - 42 = 1080 lines. An end before the start leaves no lines.
    const int first_line = uint16_t(reg(LINE_RANGE) >> 16), lines = uint16_t(reg(LINE_RANGE)) - first_line;
    Picture picture(line_pixels(bank, block), std::clamp<int>(lines, 0, MAX_SIDE));
    for (const OutputWindow& window : output_windows(output))
        paste(picture, int16_t(window.x), int16_t(window.top), window, video(bank, window));
    mix_graphics(picture, bank, reg(GRAPHICS_PAGE) & 0xFF000000,
                 std::min<uint64_t>(reg(LAYER_ALPHA), OPAQUE));
    return picture;
}

}  // namespace board

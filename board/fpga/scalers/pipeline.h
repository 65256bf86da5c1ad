// What a scaler's pipeline is set to, and what it leaves in a page: not pixels but copies of these settings,
// from which the pixels are worked out when somebody looks.
#pragma once
#include <array>
#include <memory>
#include <optional>

#include "board/fpga/scalers/test_card.h"

namespace board {

// Some bits of a pipeline's register k. Lengths, totals and bursts are held as the count minus one.
struct PipelineField {
    unsigned k, first_bit, bits;
};

namespace field {
constexpr unsigned LENGTH = 13, SAMPLE = 10;  // bits
// clang-format off
constexpr PipelineField
    LISTED{17, 0, 5},
    READ_ADDRESS{10, 0, 32}, READ_FIRST_BURST{8, 0, 32}, READ_FIRST_LINE{22, 0, 32},
    READ_BURSTS{18, 0, 32}, READ_LINES{20, LENGTH, LENGTH},
    CROP_LEFT{6, 0, LENGTH}, CROP_RIGHT{6, LENGTH, LENGTH}, CROP_TOTAL{7, 0, LENGTH},
    CROP_TOP{7, LENGTH, LENGTH}, CROP_BOTTOM{24, 0, LENGTH},
    IN_WIDTH{0, 0, LENGTH}, OUT_WIDTH{0, LENGTH, LENGTH}, IN_HEIGHT{1, 0, LENGTH}, OUT_HEIGHT{1, LENGTH, LENGTH},
    BORDER_LEFT{2, 0, LENGTH}, BORDER_RIGHT{2, LENGTH, LENGTH}, BORDER_WIDTH{3, 0, LENGTH},
    BORDER_TOP{4, 0, LENGTH}, BORDER_HEIGHT{4, LENGTH, LENGTH},
    BORDER_Y{5, 0, SAMPLE}, BORDER_CB{5, SAMPLE, SAMPLE}, BORDER_CR{5, 2 * SAMPLE, SAMPLE},
    OSD_ON{9, 3, 1}, OSD_LEFT{13, 0, LENGTH}, OSD_TOP{13, LENGTH, LENGTH},
    OSD_COLUMNS{14, 0, 6}, OSD_ROWS{14, 6, 5}, FONT_WIDTH{15, 0, 5}, FONT_HEIGHT{15, 5, 5},
    FONT_WIDER{30, 0, 3}, FONT_TALLER{30, 3, 3},
    WRITE_ADDRESS{11, 0, 32}, WRITE_BURSTS{12, 0, 32};
// clang-format on
}  // namespace field

constexpr unsigned PIPELINE_REGISTERS = 32, PARAMETER_WORDS = 8;
constexpr unsigned BURST_PIXELS = 32, WINDOW_BURST_PIXELS = 24;  // the latter: of what output scalers write
constexpr unsigned PORT_ADDRESS_BYTES = 64;

// A cell has its code in bits 0 to 6, then red, green and blue. A character has 32 lines in a font.
using OsdMemory = std::array<uint32_t, 4096>;

struct Pipeline {
    int64_t operator[](PipelineField f) const {
        return registers[f.k] >> f.first_bit & ((uint64_t(1) << f.bits) - 1);
    }

    uint64_t registers[PIPELINE_REGISTERS] = {};
    uint32_t parameters[PARAMETER_WORDS] = {};
    std::shared_ptr<OsdMemory> cells, font;  // shared with pages, so copied before a change; null: zeros
};

struct InputPage {
    InputFrame frame;
    Pipeline scaler;
};

struct OutputPage {
    std::optional<InputPage> source;  // none: it had never been written
    Pipeline reader, scaler;          // they differ where a multiplexer has read
    unsigned burst_pixels;
};

// The top left corner of a page, in a size that may exceed what was written.
Picture page_picture(const OutputPage& page, unsigned width, unsigned height);

// Where a pixel comes from, without the work of painting it.
struct PixelOrigin {
    enum Kind { BLACK, FAULT, INPUT, DARK_INPUT } kind = BLACK;  // the last is black by itself
    unsigned input = 0;
    double across = 0, down = 0;  // in the input's picture, whose sides are 1
};
PixelOrigin page_pixel_origin(const OutputPage& page, unsigned x, unsigned y);
std::string page_captions(const OutputPage& page);  // their characters; empty while they are off

// The same as bytes of a frame memory, for thumbnails.
void write_page_bytes(const OutputPage& page, std::span<uint8_t> memory);

}  // namespace board

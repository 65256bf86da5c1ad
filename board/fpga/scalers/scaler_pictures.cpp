/*
 * Answers questions about the pages in a bank's frame memory by finding the stored settings and
 * passing them to the functions of pipeline.h, with a black or empty answer where no page is
 * found.
 */
#include "board/fpga/scalers/scaler_pictures.h"

#include <algorithm>

#include "board/fpga/scalers/scaler_blocks.h"

namespace board {

// A page is 16 MiB, or 0x40000 port addresses of 64 bytes, so page 2 is sought at 0x80000. Only a
// write that started exactly there is found.
static const OutputPage* find_page(unsigned bank, unsigned page) {
    constexpr uint32_t PAGE_BYTES = 16 << 20;
    return scaler_output_page(bank, page * (PAGE_BYTES / PORT_ADDRESS_BYTES));
}

Picture window_picture(unsigned bank, const OutputWindow& window) {
    const OutputPage* const page = find_page(bank, window.page);
    // Columns beyond those fetched are left out of the picture.
    const unsigned width = std::min<unsigned>(window.width, window.fetched);
    return page ? page_picture(*page, width, window.height) : Picture(width, window.height);
}

PixelOrigin window_pixel_origin(unsigned bank, const OutputWindow& window, unsigned x, unsigned y) {
    const OutputPage* const page = find_page(bank, window.page);
    return page && x < window.fetched ? page_pixel_origin(*page, x, y) : PixelOrigin{};
}

std::string window_captions(unsigned bank, const OutputWindow& window) {
    const OutputPage* const page = find_page(bank, window.page);
    return page ? page_captions(*page) : "";
}

Picture page_picture(unsigned bank, unsigned number) {
    const OutputPage* const page = find_page(bank, number);
    if (!page) return {};
    // The fields hold sizes minus one: 1919 stands for 1920 pixels.
    return page_picture(*page, page->scaler[field::BORDER_WIDTH] + 1, page->scaler[field::BORDER_HEIGHT] + 1);
}

InputFrame page_frame(unsigned bank, unsigned number) {
    const OutputPage* const page = find_page(bank, number);
    return page && page->source ? page->source->frame : InputFrame{};
}

}  // namespace board

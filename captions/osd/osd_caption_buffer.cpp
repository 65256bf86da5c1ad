/*
 * Each input has one static buffer. show() puts in a whole grid under the buffer's lock, and
 * osd_cc_take_changes() relies on its caller to hold the same lock, so that an upload doesn't mix
 * two grids. The grid's style alone sets how many of its rows and columns count.
 */
#include "captions/osd/osd_caption_buffer.h"

#include <assert.h>

#include "sw/fpga_reg_if.h"
#include "sw/sources/vidcfg.h"

namespace mv {

void OsdCaptionBuffer::show(const CaptionGrid& next) {
    const mutex_guard guard(&lock);
    grid = next;
}

OsdCaptionBuffer* osd_cc_buffer_get(u32 source) {
    static OsdCaptionBuffer buffers[MAX_VID_INPUTS];
    assert(source < MAX_VID_INPUTS);
    return &buffers[source];
}

u32 osd_cc_get_caption_type(const OsdCaptionBuffer* buffer) {
    return buffer->grid.style == CaptionGrid::DIGITAL;
}

// Half a cell stays free all round.
void osd_cc_get_layout(const OsdCaptionBuffer* buffer, osd_cc_layout_t* layout) {
    // The input's number comes from the buffer's place in the array, so a copy of a buffer won't
    // do here.
    const u32 source = u32(buffer - osd_cc_buffer_get(0));
    const vidstd_timing_t& picture = vidStdEntry(vidcfg_get_raster_standard(source)).picture;
    const u32 width = picture.activeSamples / picture.samplesPerPixel, height = picture.activeLines;
    const u32 rows = buffer->grid.rows(), columns = buffer->grid.columns();
    // A picture of 720 by 480 with 32 columns and 15 rows gets cells of 21 by 30, and origins 10
    // and 15.
    const u32 cellWidth = width / (columns + 1), cellHeight = height / (rows + 1);
    *layout = {.rows = rows,
               .columns = columns,
               .lineHeight = cellHeight,
               .cellHeight = cellHeight,
               .cellWidth = cellWidth,
               .yOrigin = cellHeight / 2,
               .xOrigin = cellWidth / 2,
               .referenceWidth = u16(width),
               .referenceHeight = u16(height)};
}

void osd_cc_take_changes(const OsdCaptionBuffer* buffer, char* codes, char* colours, u32* rows,
                         u32* columns) {
    assert_held(&buffer->lock);
    const CaptionGrid& grid = buffer->grid;
    *rows = grid.rows();
    *columns = grid.columns();
    // Written without gaps between rows. Teletext needs the most room, 24 * 40 or 960 bytes in
    // each array.
    for (u32 row = 0; row < grid.rows(); ++row) {
        for (u32 column = 0; column < grid.columns(); ++column) {
            *codes++ = char(grid.cells[row][column].code);
            *colours++ = char(grid.cells[row][column].colour);
        }
    }
}

bool wst_is_active(u32 source) { return osd_cc_buffer_get(source)->grid.style == CaptionGrid::TELETEXT; }
u32 wst_get_national_option(u32 source) { return osd_cc_buffer_get(source)->grid.nationalOption; }

}  // namespace mv

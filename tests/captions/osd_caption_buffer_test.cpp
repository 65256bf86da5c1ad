/*
 * Gives the caption buffer of one source a grid style and a raster standard on a started card, and
 * checks the layout worked out from them. Two layouts are compared number by number. For all
 * standards the grid must end within the reference picture.
 */
#include "captions/osd/osd_caption_buffer.h"

#include "sw/sources/vidcfg.h"
#include "tests/support/started_card.h"

namespace mv {
namespace {

using CaptionBuffer = StartedCard;

TEST_F(CaptionBuffer, ItsGridFitsThePictureOfEveryStandard) {
    start([] {
        constexpr u32 SOURCE = 7, NTSC = 0, HD_1080I = 2;
        const auto layout_of = [](u32 standard, CaptionGrid::Style style) {
            OsdCaptionBuffer* const buffer = osd_cc_buffer_get(SOURCE);
            osd_cc_layout_t layout;
            // Style and standard both have to be set before the layout is asked for, since it
            // depends on them.
            buffer->grid.style = style;
            vidcfg_set_raster_standard(SOURCE, visin::rasstd_t(standard));
            osd_cc_get_layout(buffer, &layout);
            return layout;
        };
        const auto sizes = [](const osd_cc_layout_t& l) {
            return std::vector<u32>{l.referenceWidth, l.referenceHeight, l.cellWidth, l.cellHeight,
                                    l.lineHeight,     l.xOrigin,         l.yOrigin};
        };
        // With 32 columns of 21 from 10 on, the grid ends at 682 of 720.
        EXPECT_EQ(sizes(layout_of(NTSC, CaptionGrid::LINE_21)),
                  (std::vector<u32>{720, 480, 21, 30, 30, 10, 15}));
        EXPECT_EQ(sizes(layout_of(HD_1080I, CaptionGrid::TELETEXT)),
                  (std::vector<u32>{1920, 1080, 46, 43, 43, 23, 21}));

        for (u32 standard = 0; standard <= VIDSTD_COUNT; ++standard) {  // the last is none
            const osd_cc_layout_t l = layout_of(standard, CaptionGrid::DIGITAL);
            // A cell of width zero would fit anywhere, so it is ruled out first. Below, rows are
            // counted by line height, which is the distance between them.
            EXPECT_TRUE(l.cellWidth && l.xOrigin + l.columns * l.cellWidth <= l.referenceWidth) << standard;
            EXPECT_TRUE(l.cellHeight && l.yOrigin + l.rows * l.lineHeight <= l.referenceHeight) << standard;
        }
    });
}

}  // namespace
}  // namespace mv

// Stands in for the inputs' caption buffers and their font, which the card doesn't have yet: every grid is
// blank. Whoever builds them deletes this.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 MAX_OSD_CANVAS_ROWS_MAX = 25, MAX_OSD_CANVAS_COLS_MAX = 44;

struct osd_cc_layout_t {  // in pixels of the reference raster
    u32 rows, columns;
    u32 lineHeight, cellHeight, cellWidth;
    u32 yOrigin, xOrigin;
    u16 referenceWidth, referenceHeight;
};

class OsdCaptionBuffer;
constexpr OsdCaptionBuffer* osd_cc_buffer_get(u32 /*source*/) { return nullptr; }
constexpr void osd_cc_lock(OsdCaptionBuffer*) {}
constexpr void osd_cc_unlock(OsdCaptionBuffer*) {}
constexpr void osd_cc_set_active(OsdCaptionBuffer*, bool) {}
constexpr u32 osd_cc_get_caption_type(OsdCaptionBuffer*) { return 0; }
constexpr void osd_cc_get_layout(OsdCaptionBuffer*, osd_cc_layout_t* layout) {
    *layout = {15, 32, 67, 67, 58, 33, 29, 1920, 1080};
}
constexpr void osd_cc_take_changes(OsdCaptionBuffer*, char* /*codes*/, char* /*colours*/, u32* rows,
                                   u32* columns) {
    *rows = 15, *columns = 32;
}

constexpr bool wst_is_active(u32 /*source*/) { return false; }
constexpr u32 wst_get_national_option(u32 /*source*/) { return 0; }

struct TAVOSDFontGenerator {
    static TAVOSDFontGenerator instance() { return {}; }
    void init() {}
};
constexpr void osd_font_render(TAVOSDFontGenerator, u32 /*source*/, u32 /*width*/, u32 /*height*/,
                               u32* /*out*/, u32 /*national_option*/) {}

}  // namespace mv

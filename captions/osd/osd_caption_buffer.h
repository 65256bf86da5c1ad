// The captions that lie ready for the scalers: a grid of cells for each input. A decoder draws a whole
// CaptionGrid aside and shows it; a scaler's upload copies the cells while it holds the buffer's lock.
#pragma once
#include "lib/util/lock_scope.h"
#include "lib/util/types.h"
#include "zyk/kmutex.h"

namespace mv {

constexpr u32 MAX_OSD_CANVAS_ROWS_MAX = 25, MAX_OSD_CANVAS_COLS_MAX = 44;

enum caption_colour_t : u8 { CC_RED = 1, CC_GREEN = 2, CC_BLUE = 4, CC_WHITE = 7 };  // they mix

struct CaptionCell {
    u8 code;  // see caption_codes.h
    u8 colour;
};

struct CaptionGrid {
    enum Style : u8 { LINE_21, TELETEXT, DIGITAL };
    static constexpr u32 ROWS[] = {15, 24, 15}, COLUMNS[] = {32, 40, 42};

    Style style = LINE_21;  // of teletext's rows the first half is shown, in double height
    u8 nationalOption = 0;
    CaptionCell cells[MAX_OSD_CANVAS_ROWS_MAX][MAX_OSD_CANVAS_COLS_MAX] = {};

    u32 rows() const { return ROWS[style]; }
    u32 columns() const { return COLUMNS[style]; }
};

struct OsdCaptionBuffer {
    void show(const CaptionGrid& next);

    CaptionGrid grid;
    ready_mutex lock;
    bool active = false;  // a scaler shows it
};

struct osd_cc_layout_t {  // in pixels of the reference raster, which is the input's picture
    u32 rows, columns;
    u32 lineHeight, cellHeight, cellWidth;
    u32 yOrigin, xOrigin;
    u16 referenceWidth, referenceHeight;  // never 0
};

OsdCaptionBuffer* osd_cc_buffer_get(u32 source);
inline void osd_cc_lock(OsdCaptionBuffer* buffer) { mutex_lock(&buffer->lock); }
inline void osd_cc_unlock(OsdCaptionBuffer* buffer) { mutex_unlock(&buffer->lock); }
using osd_cc_guard = LockScope<osd_cc_lock, osd_cc_unlock, OsdCaptionBuffer*>;
inline void osd_cc_set_active(OsdCaptionBuffer* buffer, bool active) { buffer->active = active; }
u32 osd_cc_get_caption_type(const OsdCaptionBuffer* buffer);  // 1: digital, 0: line 21 or teletext
void osd_cc_get_layout(const OsdCaptionBuffer* buffer, osd_cc_layout_t* layout);
// Copies every cell, changed or not, row after row. Hold the lock.
void osd_cc_take_changes(const OsdCaptionBuffer* buffer, char* codes, char* colours, u32* rows, u32* columns);

bool wst_is_active(u32 source);           // its buffer holds teletext
u32 wst_get_national_option(u32 source);  // 0 when it doesn't

}  // namespace mv

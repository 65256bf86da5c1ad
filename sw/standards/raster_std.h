// The rasters that an output can have. Their order is known to stored settings and to other systems.
#pragma once
#include "lib/util/types.h"

namespace mv {

using so_res_t = u32;       // a raster's index
using so_frm_rate_t = u32;  // a frame rate's

constexpr u32 RASTERS = 62;
constexpr u32 DEFAULT_RASTER = 5, DEFAULT_FRAME_RATE = 1;  // of a new card: 720p at 59.94 Hz
constexpr u32 RASTER_1080I60 = 8, RASTER_1080I50 = 35, RASTER_1080P60 = 16, RASTER_1080P50 = 17;
constexpr u16 NO_FIELD_2 = 8191;  // in the vertical sync of field 2 of a progressive raster

// Samples count from the line's first active one, lines from the field's first active one.
struct RasterStd {
    const char* name;
    u16 tspl, aspl;  // samples per line: in total, active
    u16 tlpf[2];     // lines per field
    u16 alpf[2];
    u16 hsync_start, hsync_stop;
    u16 vsync_start[2], vsync_stop[2];
    u16 vsync_h_pos[2];  // the sample where the vertical sync begins and ends
    u8 hsync_polarity, vsync_polarity;
    u16 pixels_per_clock;
    u8 interlaced;
    u16 frame_rate;  // in 0.01 Hz; of an interlaced raster its fields'
};

// An index above the table's end means raster 0; nothing is stored there.
const RasterStd& raster_std_entry(u32 index);
void raster_std_get(u32 index, RasterStd& entry);
void raster_std_set(u32 index, const RasterStd& entry);

// A size times a fraction, rounded down; lines are those of both fields. 0 for a denominator of 0.
u32 raster_hactive_scaled(u32 index, u32 numerator, u32 denominator);
u32 raster_vactive_scaled(u32 index, u32 numerator, u32 denominator);
u32 raster_htotal_scaled(u32 index, u32 numerator, u32 denominator);
u32 raster_vtotal_scaled(u32 index, u32 numerator, u32 denominator);
u64 raster_pixel_clock(u32 index, u32 numerator, u32 denominator);  // in Hz, at so many whole frames a second

// ---- Frame rates, by index: 60, 59.94, 50, 48, 47.95, 30, 29.97 and 25 Hz
constexpr u32 FRAME_RATES = 8;
u32 frame_rate_value(u32 index);          // in 0.01 Hz
const char* frame_rate_name(u32 index);   // "60.00 Hz"; null: there is none
u32 frame_rate_index(u32 hundredths_hz);  // FRAME_RATES: none matches

}  // namespace mv

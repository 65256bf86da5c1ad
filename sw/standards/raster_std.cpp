#include "sw/standards/raster_std.h"

#include "lib/util/quotient.h"

namespace mv {

// As edid-decode prints a timing: what is active, then the front porch, the sync pulse and the back porch.
struct timing {
    const char* name;
    u16 frame_rate;
    u16 width, h_front, h_sync, h_back;   // samples
    u16 height, v_front, v_sync, v_back;  // lines of a field
    bool h_positive, v_positive;
    bool interlaced = false;
};
constexpr bool P = true, N = false;  // the polarity of a sync pulse

// clang-format off
static constexpr timing timings[RASTERS] = {
    //                 rate  ------ samples ------  ----- lines -----
    {"xga",            6000, 1024,   24, 136, 160,  768,  3,  6, 29, N, N},  // 0
    {"sxga",           6000, 1280,   48, 112, 248, 1024,  1,  3, 38, P, P},
    {"uxga",           6000, 1600,   64, 192, 304, 1200,  1,  3, 46, P, P},
    {"qxga",           6000, 2048,   48,  32,  80, 1536,  3,  4, 37, P, N},
    {"wxga",           6000, 1280,   64, 128, 192,  768,  3,  7, 20, N, P},
    {"720p60",         6000, 1280,  110,  40, 220,  720,  5,  5, 20, P, P},
    {"720p50",         5000, 1280,  440,  40, 220,  720,  5,  5, 20, P, P},
    {"480p",           6000,  720,   16,  62,  60,  480,  9,  6, 30, N, N},
    {"1080i60",        6000, 1920,   88,  44, 148,  540,  2,  5, 15, P, P, true},
    {"768x1024",       6000,  768,   48,  32,  80, 1024,  3, 10, 17, P, N},
    {"1366x768",       6000, 1366,   14,  56,  64,  768,  1,  3, 28, P, P},  // 10
    {"768x1366",       6000,  768,   48,  32,  80, 1366,  3, 10, 26, P, N},
    {"576p",           5000,  720,   12,  64,  68,  576,  5,  5, 39, N, N},
    {"multi1280x1280", 6000, 1280,   48,  32,  80, 1280,  3, 10, 24, P, N},
    {"2048x768",       6000, 2048,   48,  32,  80,  768,  3, 10,  9, P, N},
    {"1920x1024",      6000, 1920,   48,  32,  80, 1024,  3, 10, 17, P, N},
    {"1080p60",        6000, 1920,   88,  44, 148, 1080,  4,  5, 36, P, P},
    {"1080p50",        5000, 1920,  528,  44, 148, 1080,  4,  5, 36, P, P},
    {"barco_xga",      6000, 1024,   48,  32,  80,  768,  3,  4, 15, P, N},
    {"barco_sxga",     6000, 1280,   48,  32,  80, 1024,  3,  7, 20, P, N},
    {"sxga+",          6000, 1400,   88, 144, 232, 1050,  3,  4, 32, N, P},  // 20
    {"wuxga",          6000, 1920,   88,  44, 148, 1200,  3,  6, 41, N, P},
    {"sony_wxga60",    6000, 1280,   48,  32,  80,  768,  3,  7, 12, P, N},
    {"sony_wxga50",    5000, 1280,   48,  32,  80,  768,  3,  7,  9, P, N},
    {"1080pwarp",      6000, 1080,   48,  32,  80, 1920,  3, 10, 42, P, N},
    {"1050x1400",      6000, 1050,   48,  32,  80, 1400,  3, 10, 27, P, N},
    {"barco_sxga+",    6000, 1400,   48,  32,  80, 1050,  3,  4, 23, P, N},
    {"multi1440x1440", 6000, 1440,   48,  32,  80, 1440,  3, 10, 28, P, N},
    {"720pwarp",       6000,  720,   48,  32,  80, 1280,  3, 10, 24, P, N},
    {"multi1400x1366", 6000, 1400,   48,  32,  80, 1366,  3, 10, 26, P, N},
    {"1680x1050",      6000, 1680,   48,  32,  80, 1050,  3,  6, 21, P, N},  // 30
    {"1280x960",       6000, 1280,   96, 112, 312,  960,  1,  3, 36, P, P},
    {"wqxga",          6000, 2560,   48,  32,  80, 1600,  3,  6, 37, P, N},
    {"1280x800",       6000, 1280,   48,  32,  80,  800,  3,  6, 14, P, N},
    {"1360x768",       6000, 1360,   64, 112, 256,  768,  3,  6, 18, P, P},
    {"1080i50",        5000, 1920,  528,  44, 148,  540,  2,  5, 15, P, P, true},
    {"1080p30",        3000, 1920,   88,  44, 148, 1080,  4,  5, 36, P, P},
    {"1080p25",        2500, 1920,  528,  44, 148, 1080,  4,  5, 36, P, P},
    {"720p30",         3000, 1280, 1760,  40, 220,  720,  5,  5, 20, P, P},
    {"720p25",         2500, 1280, 2420,  40, 220,  720,  5,  5, 20, P, P},
    {"1440x900",       6000, 1440,   48,  32,  80,  900,  3,  6, 17, P, N},  // 40
    {"1600x900",       6000, 1600,   24,  80,  96,  900,  1,  3, 96, P, P},
    {"1152x864",       6000, 1152,   48,  32,  80,  864,  3,  4, 18, P, N},
    {"1920x1440",      6000, 1920,  128, 208, 344, 1440,  1,  3, 56, N, P},
    {"2048x1152",      6000, 2048,   26,  80,  96, 1152,  1,  3, 44, P, P},
    {"2560x1080p50",   5000, 2560,  548,  44, 148, 1080,  4,  5, 36, P, P},
    {"2560x1080p60",   6000, 2560,  248,  44, 148, 1080,  4,  5, 11, P, P},
    {"svga",           6000,  800,   40, 128,  88,  600,  1,  4, 23, P, P},
    {"vga",            6000,  640,   16,  96,  48,  480, 10,  2, 33, N, N},
    {"2160p25",        2500, 3840, 1056,  88, 296, 2160,  8, 10, 72, P, P},
    {"2160p30",        3000, 3840,  176,  88, 296, 2160,  8, 10, 72, P, P},  // 50
    {"2160p50",        5000, 3840, 1056,  88, 296, 2160,  8, 10, 72, P, P},
    {"2160p60",        6000, 3840,  176,  88, 296, 2160,  8, 10, 72, P, P},
    {"4096x2160p25",   2500, 4096,  968,  88, 128, 2160,  8, 10, 72, P, P},
    {"4096x2160p30",   3000, 4096,   88,  88, 128, 2160,  8, 10, 72, P, P},
    {"4096x2160p50",   5000, 4096,  968,  88, 128, 2160,  8, 10, 72, P, P},
    {"4096x2160p60",   6000, 4096,   88,  88, 128, 2160,  8, 10, 72, P, P},
    {"720p48",         4800, 1280,  960,  40, 220,  720,  5,  5, 20, P, P},
    {"1080p48",        4800, 1920,  638,  44, 148, 1080,  4,  5, 36, P, P},
    {"2160p48",        4800, 3840, 1276,  88, 296, 2160,  8, 10, 72, P, P},
    {"3440x1440",      6000, 3440,   48,  32,  80, 1440,  3, 10, 28, P, N},  // 60
    {"wqhd",           6000, 2560,   48,  32,  80, 1440,  3,  5, 33, P, N},
};
// clang-format on

static constexpr u16 pixels_per_clock(u64 pixels_per_s) {
    return pixels_per_s <= 100'000'000 ? 1 : pixels_per_s <= 300'000'000 ? 2 : 4;
}

// Of an interlaced raster the first field is longer by a line: its vertical sync begins in mid-line.
static constexpr RasterStd raster(const timing& t) {
    const u16 samples = t.width + t.h_front + t.h_sync + t.h_back;
    const u16 lines = t.height + t.v_front + t.v_sync + t.v_back;
    const u16 h_sync = t.width + t.h_front, v_sync = t.height + t.v_front;
    RasterStd r = {.name = t.name,
                   .tspl = samples,
                   .aspl = t.width,
                   .tlpf = {lines, 0},
                   .alpf = {t.height, 0},
                   .hsync_start = h_sync,
                   .hsync_stop = u16(h_sync + t.h_sync),
                   .vsync_start = {v_sync, NO_FIELD_2},
                   .vsync_stop = {u16(v_sync + t.v_sync), NO_FIELD_2},
                   .vsync_h_pos = {h_sync, NO_FIELD_2},
                   .hsync_polarity = t.h_positive,
                   .vsync_polarity = t.v_positive,
                   .pixels_per_clock = 1,
                   .interlaced = t.interlaced,
                   .frame_rate = t.frame_rate};
    if (t.interlaced) {
        r.tlpf[0] = lines + 1;
        r.tlpf[1] = lines;
        r.alpf[1] = t.height;
        r.vsync_start[1] = r.vsync_start[0];
        r.vsync_stop[1] = r.vsync_stop[0];
        r.vsync_h_pos[1] = h_sync;
        r.vsync_h_pos[0] = (h_sync + samples / 2) % samples;
        if (r.vsync_h_pos[0] < h_sync) {
            ++r.vsync_start[0];
            ++r.vsync_stop[0];
        }
    }
    r.pixels_per_clock = pixels_per_clock(u64(samples) * lines * t.frame_rate / 100);
    return r;
}

struct raster_table {
    RasterStd entries[RASTERS];
};
static constinit raster_table rasters = [] {
    raster_table table = {};
    for (u32 i = 0; i < RASTERS; ++i) table.entries[i] = raster(timings[i]);
    return table;
}();

const RasterStd& raster_std_entry(u32 index) { return rasters.entries[index < RASTERS ? index : 0]; }
void raster_std_get(u32 index, RasterStd& entry) { entry = raster_std_entry(index); }
void raster_std_set(u32 index, const RasterStd& entry) {
    if (index < RASTERS) rasters.entries[index] = entry;
}

static u32 scaled(u32 size, u32 num, u32 den) { return den ? size * num / den : 0; }
static u32 both(const u16 (&fields)[2]) { return fields[0] + fields[1]; }
u32 raster_hactive_scaled(u32 i, u32 num, u32 den) { return scaled(raster_std_entry(i).aspl, num, den); }
u32 raster_vactive_scaled(u32 i, u32 num, u32 den) {
    return scaled(both(raster_std_entry(i).alpf), num, den);
}
u32 raster_htotal_scaled(u32 i, u32 num, u32 den) { return scaled(raster_std_entry(i).tspl, num, den); }
u32 raster_vtotal_scaled(u32 i, u32 num, u32 den) { return scaled(both(raster_std_entry(i).tlpf), num, den); }
u64 raster_pixel_clock(u32 i, u32 num, u32 den) {
    return quotient<u64>(u64(raster_std_entry(i).tspl) * both(raster_std_entry(i).tlpf) * num, den);
}

// ---- Frame rates

struct frame_rate {
    u32 value;
    const char* name;
};
static constexpr frame_rate frame_rates[FRAME_RATES] = {
    {6000, "60.00 Hz"}, {5994, "59.94 Hz"}, {5000, "50.00 Hz"}, {4800, "48.00 Hz"},
    {4795, "47.95 Hz"}, {3000, "30.00 Hz"}, {2997, "29.97 Hz"}, {2500, "25.00 Hz"},
};
u32 frame_rate_value(u32 index) { return index < FRAME_RATES ? frame_rates[index].value : 0; }
const char* frame_rate_name(u32 index) { return index < FRAME_RATES ? frame_rates[index].name : nullptr; }
u32 frame_rate_index(u32 hundredths_hz) {
    u32 index = 0;
    while (index < FRAME_RATES && frame_rates[index].value != hundredths_hz) ++index;
    return index;
}

}  // namespace mv

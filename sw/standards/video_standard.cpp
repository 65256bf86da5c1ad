#include "sw/standards/video_standard.h"

#include <array>
#include <cstring>
#include <numeric>

namespace mv {
namespace {

enum : u8 { INTERLACED = 1, SEGMENTED = 2, SD = 4, LINK = 8, ROTATED = 16 };

struct raster {
    const char* name;
    u16 rate;
    u16 samples, lines, total_samples, total_lines, first_line;
    u8 flags = 0;
    struct {  // where the signal carries something else than the picture
        u16 samples = 0, lines = 0, first_line = 0;
    } coded = {};
};

// clang-format off
constexpr raster rasters[VIDSTD_COUNT] = {
    //                rate  - active -  - total --  first
    {"525/NTSC",        60, 1440,  480, 1716,  525,  22, INTERLACED | SD, {1440, 484, 20}},  // 0
    {"625/PAL ",        50, 1440,  576, 1728,  625,  23, INTERLACED | SD},
    {"1080i/60",        60, 1920, 1080, 2200, 1125,  21, INTERLACED},
    {"720p/60 ",        60, 1280,  720, 1650,  750,  26},
    {"1080i/50",        50, 1920, 1080, 2640, 1125,  21, INTERLACED},
    {"1080p/24sF",      48, 1920, 1080, 2750, 1125,  21, INTERLACED | SEGMENTED},
    {"720p/50 ",        50, 1280,  720, 1980,  750,  26},
    {"1080p/30",        30, 1920, 1080, 2200, 1125,  42},
    {"1080p/25",        25, 1920, 1080, 2640, 1125,  42},
    {"1080p/60",        60, 1920, 1080, 2200, 1125,  42},
    {"1080p/50",        50, 1920, 1080, 2640, 1125,  42},  // 10
    {"1080p/60b",       60, 1920, 1080, 2200, 1125,  21, INTERLACED},
    {"1080p/50b",       50, 1920, 1080, 2640, 1125,  21, INTERLACED},
    {"XGA ",            60, 1024,  768, 1344,  806,  36},
    {"WXGA ",           60, 1280,  768, 1664,  798,  28},
    {"WXGA Alt ",       60, 1366,  768, 1500,  800,  32},
    {"SXGA ",           60, 1280, 1024, 1688, 1066,  42},
    {"SXGA ",           30, 1280, 1024, 1688, 1066,  42},
    {"SXGA+ ",          60, 1400, 1050, 1864, 1089,  37},
    {"SXGA+ ",          30, 1400, 1050, 1864, 1089,  37},
    {"WSXGA+ ",         60, 1680, 1050, 1840, 1080,  28},  // 20
    {"WSXGA+ ",         30, 1680, 1050, 1840, 1080,  28},
    {"UXGA ",           60, 1600, 1200, 2160, 1250,  50},
    {"UXGA ",           30, 1600, 1200, 2160, 1250,  50},
    {"WUXGA ",          60, 1920, 1200, 2080, 1235,  33, LINK},
    {"WUXGA ",          30, 1920, 1200, 2080, 1235,  33, LINK},
    {"640x400 ",        60,  640,  400,  800,  417,  15},
    {"VGA ",            60,  640,  480,  800,  525,  36},
    {"720x400 ",        60,  720,  400,  896,  420,  18},
    {"720x480 ",        60,  720,  480,  858,  525,  37},
    {"720x576 ",        60,  720,  576,  864,  625,  45},  // 30
    {"SVGA ",           60,  800,  600, 1056,  628,  28},
    {"960x600 ",        60,  800,  600, 1120,  618,  16, 0, {960, 600, 16}},
    {"1152x864 ",       60, 1152,  864, 1312,  889,  23},
    {"1152x864 ",       30, 1152,  864, 1312,  889,  23},
    {"1280x960 ",       60, 1280,  960, 1800, 1000,  40},
    {"1280x960 ",       30, 1280,  960, 1800, 1000,  40},
    {"1440x900 ",       60, 1440,  900, 1600,  926,  24},
    {"1440x900 ",       30, 1440,  900, 1600,  926,  24},
    {"1440x1440 ",      60, 1440, 1440, 1600, 1481,  39},
    {"1600x900 ",       60, 1600,  900, 1800, 1000, 100},  // 40
    {"1600x900 ",       30, 1600,  900, 1800, 1000, 100},
    {"1280x1600 ",      60, 1280, 1600, 1744, 1658,  56},
    {"1280x1600 ",      30, 1440, 1600, 1744, 1658,  56, 0, {1280, 1600, 56}},
    {"WXGA Alt ",       60, 1360,  768, 1792,  795,  25},
    {"WXGA(W) ",        60,  768, 1280,  928, 1317,  35, ROTATED},
    {"WXGA Alt(W) ",    60,  768, 1366,  928, 1405,  37, ROTATED},
    {"WXGA Alt(W) ",    60,  768, 1360,  928, 1399,  37, ROTATED},
    {"1080p/60(W) ",    60, 1080, 1920, 1240, 1975,  53, ROTATED},
    {"1080p/30(W) ",    30, 1080, 1920, 1240, 1975,  53, ROTATED},
    {"1080p/50(W) ",    50, 1080, 1920, 1240, 1966,  44, ROTATED},  // 50
    {"720p/60(W) ",     60,  720, 1280,  880, 1317,  35, ROTATED},
    {"720p/50(W) ",     50,  720, 1280,  880, 1311,  29, ROTATED},
    {"525/NTSC(CMP)",   60, 1432,  480, 1716,  525,  22, INTERLACED | SD, {1432, 484, 20}},
    {"625/PAL(CMP)",    50, 1440,  576, 1728,  625,  23, INTERLACED | SD},
    {"BARCO 1100x1125", 60, 1100, 1125, 1260, 1157,  30},
    {"BARCO 1200x1350", 60, 1200, 1350, 1360, 1389,  37},
    {"BARCO 990x1250",  60,  990, 1250, 1150, 1286,  34},
    {"2160p/30",        30, 3840, 2160, 4400, 2250,  84, LINK},
    {"2160p/25",        25, 3840, 2160, 5280, 2250,  84, LINK},
    {"2160p/30 2SI",    30, 1920, 1080, 2200, 1125,  42},  // 60
    {"2160p/25 2SI",    25, 1920, 1080, 2640, 1125,  42},
    {"2160p/60 2SI",    60, 1920, 1080, 2200, 1125,  42},
    {"2160p/50 2SI",    50, 1920, 1080, 2640, 1125,  42},
    {"2048x1080/60",    60, 2048, 1080, 2200, 1125,  42},
    {"2048x1080/50",    50, 2048, 1080, 2640, 1125,  42},
    {"2048x1080/30",    30, 2048, 1080, 2200, 1125,  42},
    {"2048x1080/25",    25, 2048, 1080, 2640, 1125,  42},
    {"2160p/60",        60, 3840, 2160, 4400, 2250,  84, LINK},
    {"2160p/50",        50, 3840, 2160, 5280, 2250,  84, LINK},
    {"1080p/24",        24, 1920, 1080, 2750, 1125,  42},  // 70
    {"720p/30 ",        30, 1280,  720, 3300,  750,  26},
    {"720p/25 ",        25, 1280,  720, 3960,  750,  26},
};
// clang-format on

// Where the fields of the three interlaced line systems begin.
struct line_system {
    u32 total_lines, field_start[2], flag_line;
};
constexpr line_system line_systems[] = {{525, {4, 266}, 5}, {625, {1, 313}, 2}, {1125, {1, 564}, 562}};

constexpr line_system line_system_of(const raster& r) {
    for (const line_system& system : line_systems) {
        if ((r.flags & INTERLACED) && system.total_lines == r.total_lines) return system;
    }
    return {r.total_lines, {1, 0}, 0};
}

constexpr vidstd_timing_t timing(const raster& r, u32 samples, u32 lines, u32 first_line) {
    const line_system system = line_system_of(r);
    const u32 fields = r.flags & INTERLACED ? 2 : 1;
    vidstd_timing_t t = {.firstActiveLine = first_line,
                         .activeSamples = samples,
                         .samplesPerPixel = r.flags & SD ? 2u : 1u,
                         .activeLines = lines,
                         .totalSamples = r.total_samples,
                         .totalLines = r.total_lines,
                         .fieldStart = {system.field_start[0], system.field_start[1]},
                         .fieldFlagLine = system.flag_line,
                         .standardDefinition = (r.flags & SD) != 0,
                         .active = {},
                         .fieldChange = {}};
    for (u32 field = 0; field < fields; ++field) {
        const u32 first = first_line - 1 + field * (t.totalLines + 1) / 2;
        t.active[field] = {first, first + lines / fields - 1};
        t.fieldChange[field] = t.fieldStart[field] > 1 ? t.fieldStart[field] - 1 : t.totalLines;
    }
    return t;
}

struct ratio {
    u32 num, den;
};

constexpr ratio aspect(const raster& r, const vidstd_timing_t& coded) {
    if (r.flags & SD) return {4, 3};
    if (r.flags & ROTATED) return {9, 16};
    if (r.samples == 2048) return {17, 9};
    const u32 common = std::gcd(coded.activeSamples, coded.activeLines);
    return {coded.activeSamples / common, coded.activeLines / common};
}

constexpr vidstd_entry_t entry(const raster& r) {
    const bool sd = r.flags & SD, four_links = r.lines == 2160;
    const vidstd_timing_t picture = timing(r, r.samples, r.lines, r.first_line);
    const vidstd_timing_t coded =
        r.coded.samples ? timing(r, r.coded.samples, r.coded.lines, r.coded.first_line) : picture;
    const ratio shape = aspect(r, coded);
    const ratio pixel = !sd ? ratio{1, 1} : r.total_lines == 525 ? ratio{10, 11} : ratio{300, 275};
    const u32 first_detection = sd ? 21 : four_links ? 18 : 9;
    vidstd_entry_t e = {.coded = coded,
                        .picture = picture,
                        .rate = r.rate,
                        .interlaced = (r.flags & INTERLACED) != 0,
                        .segmented = (r.flags & SEGMENTED) != 0,
                        .link = (r.flags & LINK) != 0,
                        .detection = {first_detection, four_links ? 20u : 10u},
                        .aspectNum = u16(shape.num),
                        .aspectDen = u16(shape.den),
                        .pixelAspectNum = pixel.num,
                        .pixelAspectDen = pixel.den,
                        .name = {}};
    for (u32 i = 0; r.name[i]; ++i) e.name[i] = r.name[i];
    return e;
}

constexpr auto entries = [] {
    std::array<vidstd_entry_t, VIDSTD_COUNT> table = {};
    for (u32 n = 0; n < VIDSTD_COUNT; ++n) table[n] = entry(rasters[n]);
    return table;
}();

u32 picture_lines(const vidstd_entry_t& e) { return e.picture.activeLines / (e.interlaced ? 2 : 1); }

bool lines_match(const vidstd_entry_t& e, u32 lines) {
    const u32 own = picture_lines(e);
    return e.picture.samplesPerPixel == 2 ? lines == own + 1 || lines == own + 2 : lines == own;
}

}  // namespace

const vidstd_entry_t& vidStdEntry(u32 n) { return entries[n < VIDSTD_COUNT ? n : 0]; }

u32 vidStdFindByTiming(u32 samples, u32 total_samples, u32 lines, u32 rate, bool ignore_total) {
    for (u32 n = 0; n < VIDSTD_COUNT; ++n) {
        const vidstd_entry_t& e = entries[n];
        if (e.picture.activeSamples == samples && (ignore_total || e.picture.totalSamples == total_samples) &&
            e.rate == rate && lines_match(e, lines))
            return n;
    }
    return VIDSTD_NONE;
}

void vidStdGetActiveSize(u32 n, u32* width, u32* height) {
    if (!width || !height) return;
    const vidstd_entry_t& e = vidStdEntry(n);
    *width = e.picture.activeSamples / e.picture.samplesPerPixel;
    *height = picture_lines(e);
}

void vidStdGetName(u32 n, char name[16]) { memcpy(name, vidStdEntry(n).name, sizeof vidstd_entry_t::name); }

}  // namespace mv

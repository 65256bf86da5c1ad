// The map of a transceiver's eye: a row for each voltage, the highest first, a column for each phase.
#include "lib/util/number.h"
#include "sw/links/StratixV_AltXcvrReconfig.h"
#include "zyk/kprintf.h"

namespace mv {

constexpr s32 TOP = 63;  // vertical positions are 63 to -63
enum : u32 { PHASES = 64, HEIGHTS = 128, MAP_SIDE = 64 };

struct eye_map {
    s32 samples[MAP_SIDE * MAP_SIDE];  // errors; negative: none could be counted
    u32 h_step, v_step;

    u32 rows() const { return HEIGHTS / v_step; }
    u32 columns() const { return PHASES / h_step; }
    s32 height(u32 row) const { return TOP - s32(row * v_step); }
    s32 at(u32 row, u32 column) const { return samples[row * MAP_SIDE + column]; }
};

// Each point together with the one `distance` columns to its right.
static void print_map(const eye_map& map, u32 columns, u32 distance) {
    for (u32 row = 0; row < map.rows(); ++row) {
        for (u32 column = 0; column < columns; ++column) {
            const s32 a = map.at(row, column), b = map.at(row, column + distance);
            putchar(a < 0 || b < 0 ? '.' : a || b ? '*' : '#');
        }
        kprintf("%02d\n", abs(map.height(row)));
    }
}

struct eye_opening {
    u32 size, line, end;  // in points of the map
};

// A line (a row or a column) counts with its narrowest stretch without errors that errors end.
static eye_opening largest_opening(const s32* samples, u32 lines, u32 line_stride, u32 points, u32 stride) {
    eye_opening largest = {};
    for (u32 line = 0; line < lines; ++line) {
        eye_opening narrowest = {};
        for (u32 point = 0, clean = 0; point < points; ++point) {
            if (samples[line * line_stride + point * stride] == 0) {
                ++clean;
                continue;
            }
            if (clean && (!narrowest.size || clean < narrowest.size)) narrowest = {clean, line, point};
            clean = 0;
        }
        if (narrowest.size > largest.size) largest = narrowest;
    }
    return largest;
}

static void print_openings(const eye_map& map) {
    const eye_opening h = largest_opening(map.samples, map.rows(), MAP_SIDE, map.columns(), 1);
    kprintf("Largest H Opening %lu/32  at H = %lu, V = %ld\n", h.size * map.h_step, h.end * map.h_step,
            map.height(h.line));
    const eye_opening v = largest_opening(map.samples, map.columns(), 1, map.rows(), MAP_SIDE);
    kprintf("Largest V Opening %lu/128 at H = %lu, V = %ld\n", v.size * map.v_step, v.line * map.h_step,
            map.height(v.end));
}

void StratixV_AltXcvrReconfig::eyeScan(u32 channel, u32 h_step, u32 v_step, u32 rate_mbps) {
    eye_map map;
    map.h_step = clamp(h_step, 1u, u32(PHASES));
    map.v_step = clamp(v_step, HEIGHTS / MAP_SIDE, u32(HEIGHTS));

    getEyeEnable(channel);  // the monitor is read before and after it is switched on
    setEyeEnable(channel, 1);
    getEyeEnable(channel);
    setEyeRateBand(channel, rate_mbps >= 7500 ? 3 : rate_mbps >= 2500 ? 2 : rate_mbps >= 1000 ? 1 : 0);

    s32* row = map.samples;
    for (s32 v = TOP; v >= -TOP; v -= s32(map.v_step), row += MAP_SIDE) {
        s32* sample = row;
        for (u32 h = 0; h < PHASES; h += map.h_step) {
            setEyeHPhase(channel, h);
            if (v < 0) setEyeVPolarity(channel, 0);
            setEyeVHeight(channel, u32(abs(v)));
            *sample++ = channelPortCheck(channel);
        }
        putchar('.');
    }
    puts("");

    print_map(map, map.columns(), 0);
    puts("Superimposed Eye");
    print_map(map, map.columns() / 2, map.columns() / 2);
    print_openings(map);
    setEyeEnable(channel, 0);
}

}  // namespace mv

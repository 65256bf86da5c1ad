// The arithmetic of an encoder core: tiles small enough for the latency, their rates, the bands' weights.
#include <cmath>
#include <initializer_list>

#include "lib/j2k/encoder/j2kenc_cfg.h"
#include "lib/util/number.h"
#include "lib/util/quotient.h"

namespace mv {

using fraction = J2KEncCfg::fraction;

// ---- Tiles

constexpr u32 MIN_N_DECOMP_LEVELS = 1, MAX_N_DECOMP_LEVELS = 5;
// The latency must span at least four of the largest tile.
constexpr fraction STAGES = 4, MIN_REAL_TIME_MIDDLE_MODE_CAP = {1, 2};

// Returns the largest tile's height; 0 when whole blocks of 8 lines make fewer tiles than that.
u32 J2KEncCfg::cut_into(u32 tiles) {
    Tiling& t = _tiling;
    // For 1080 lines in 16 tiles, 68 is rounded up to 72, and 72 lines make only 15 tiles, so this
    // count is passed over.
    const u32 height = min<u32>(round_up(quotient_up<u32>(alpf[0], tiles), 8), alpf[0]);
    if (quotient_up<u32>(alpf[0], height) < tiles) return 0;
    t.height = u16(height);
    // An exact division leaves 0 here, which the joining below turns into one full tile. In a
    // progressive format the second entry stays 0.
    for (u32 f = 0; f < MAX_N_FIELDS; ++f) t.last_height[f] = height == alpf[0] ? alpf[f] : alpf[f] % height;

    u8& n_decomp_levels = t.n_decomp_levels = MAX_N_DECOMP_LEVELS;
    while (n_decomp_levels && height < 8u << n_decomp_levels) --n_decomp_levels;
    assert(MIN_N_DECOMP_LEVELS <= n_decomp_levels);

    // For 216 lines there are 4 levels, so the last tile needs 3 << 4 = 48 lines.
    if (min(t.last_height[0], t.last_height[fields() - 1]) >= 3u << n_decomp_levels) return height;
    for (u32 f = 0; f < fields(); ++f) t.last_height[f] += t.height;  // too short: it joins the one before
    return max(t.last_height[0], t.last_height[1]);
}

const J2KEncCfg::Tiling& J2KEncCfg::calc_tiling() {
    // 3.9045 fields in mode 0, down to 0.9045 in mode 3.
    const fraction latency = fraction(4 - _latency_mode) - fraction(955, 10000);  // in fields
    const fraction lines = latency * fraction(tlpf, fields());
    u32 tiles = 0, largest;
    // The fewest tiles that fit are taken. For 1080p in mode 3, 0.9045 * 1125 / 4 allows 254
    // lines: 4 tiles of 272 are too high, 5 of 216 fit.
    do largest = cut_into(++tiles);
    while (!largest || lines / STAGES < largest);
    Tiling& t = _tiling;
    // One tile fewer if the last was joined to its neighbour and so became higher than the others.
    // After an exact division it has just their height, and the count stays.
    t.tiles = u8(tiles - (max(t.last_height[0], t.last_height[1]) > t.height));

    const fraction real_time_middle_mode_cap = fraction(1, 2) + lines / largest - STAGES;
    // The loop above ensures this: it ends with lines / largest at 4 or more, which leaves at
    // least 1/2.
    assert(real_time_middle_mode_cap >= MIN_REAL_TIME_MIDDLE_MODE_CAP);
    t.real_time_middle_mode_cap = min(real_time_middle_mode_cap, fraction(1));
    // At 50 fields a second, 0.9045 fields are 1628 ticks.
    t.latency_ticks = u32((latency * 90'000 / _rate).to_nearest());
    return t;
}

// ---- Parameters

enum parameter : u32 {
    WIDTH = 0,
    TILE_HEIGHT = 1,
    LEVELS = 8,
    BYTES_HIGH = 11,
    BYTES_LOW = 12,
    CYCLES = 13,
    TILE_PLACE = 15,
    MIDDLE_CYCLES = 21,
    MEMORY_INTERFACE = 128,  // 8 of them
    QUANTISATION = 136,      // 8 for each component
};

// With several tiles a field, units 0 to 3 are the first tile, a middle one, and the last of either field.
void J2KEncCfg::send_tiles() {
    const Tiling& t = _tiling;
    const u16 heights[] = {t.height, t.height, t.last_height[0], t.last_height[1]}, places[] = {1, 2, 3, 3};
    const bool whole = t.tiles == 1;
    // With one tile a field, units 0 and 1 are the two fields themselves; unit 1 gets height 0 if
    // the format is progressive.
    for (u32 unit = 0; unit < (whole ? 2 : 4); ++unit) {
        write_param(unit, TILE_HEIGHT, whole ? alpf[unit] : heights[unit]);
        write_param(unit, TILE_PLACE, whole ? 0 : places[unit]);
    }
    set_tiling(t.tiles, t.height, t.last_height[0], t.last_height[1]);
}

void J2KEncCfg::send_rates() {
    const Tiling& t = _tiling;
    // Bytes for one field, counting the 184 bytes that follow the header in each 188-byte
    // transport packet. 30 Mbit/s at 50 Hz give 73404, sent as 1 and 7868.
    const fraction bytes = fraction(_bit_rate) * fraction(184, 8 * 188) / _rate;
    const fraction cycles = fraction(149, 200) * _core_rate / _rate;
    const auto send_share = [&](fraction share, auto send) {
        const u64 n = (bytes * share).to_nearest();
        send(BYTES_HIGH, u16(n >> 16));
        send(BYTES_LOW, u16(n));
        send(CYCLES, u16((cycles * share).to_nearest()));
        send(MIDDLE_CYCLES, u16((cycles * t.real_time_middle_mode_cap * share).to_nearest()));
    };
    if (t.tiles == 1) return send_share(1, [&](u32 p, u16 value) { write_param_all_units(p, value); });
    u32 unit = 0;
    for (const u32 height : {t.height, t.height, t.last_height[0], t.last_height[1]}) {
        // The tile's part of one field: 112 lines of 1080i get 224 / 1080. Progressive formats
        // have 0 in alpf[1], so the same sum serves them.
        send_share({height * fields(), u32(alpf[0] + alpf[1])},
                   [&](u32 p, u16 value) { write_param(unit, p, value); });
        ++unit;
    }
}

// ---- Band weights

constexpr u32 COMPONENTS = 3, LEVEL_SLOTS = 8, BANDS = 4;

static double band_weight(u32 set, u32 component, u32 band, u32 level) {
    // The norms of the 9/7 wavelet's synthesis basis.
    static constexpr double norms[BANDS][LEVEL_SLOTS] = {
        {1.965, 4.177, 8.403, 16.9, 33.84, 67.69, 135.3, 270.6},
        {2.022, 3.989, 8.355, 17.04, 34.27, 68.63, 137.3, 274.6},
        {2.022, 3.989, 8.355, 17.04, 34.27, 68.63, 137.3, 274.6},
        {2.08, 3.865, 8.307, 17.18, 34.71, 69.59, 139.3, 278.6},
    };
    u32 gain = 64;
    if (set == 0) {
        // Component 0 is multiplied by 4 afterwards, so in band 0 all components come to 64 <<
        // level up to level 4. Set 1 skips this and keeps 64 throughout.
        gain = band == 2 ? 256 : level > 4 ? 2 : (component && band == 0 ? 64 : 16) << level;
        if (component == 0) gain *= 4;
    }
    return 16.0 * gain * gain * norms[band][level] * norms[band][level];
}

// 8 bits of exponent, then 24 of mantissa with its leading one.
static u32 weight_word(double w) {
    using std::exp2;
    // The limits keep the exponent within 0 to 255. A weight of 6 is 1.5 * 4, so its exponent is 2
    // + 128 = 130 and the word 0x82C00000.
    assert(exp2(-128.0) <= w);
    // clang-format off
    assert(exp2( 128.0) > w);
    // clang-format on
    const int e = std::ilogb(w), exponent = e + 128, mantissa = int(std::ldexp(w, 23 - e));
    assert((1 << 24) > mantissa);
    assert((1 << 8) > exponent);
    return u32(exponent) << 24 | u32(mantissa);
}

void J2KEncCfg::send_band_weights() {
    constexpr u32 WEIGHTS = 264;
    for (u32 c = 0; c < COMPONENTS; ++c)
        for (u32 level = 0; level < LEVEL_SLOTS; ++level)
            for (u32 band = 0; band < BANDS; ++band) {
                // The same weight goes to all four values of q, in two halves with the lower
                // first. That makes 768 register writes, a large part of the time that config()
                // takes.
                const u32 word = weight_word(band_weight(_weight_set, c, band, level));
                for (u32 q = 0; q < 4; ++q)
                    for (const u32 half : {0, 1})
                        write_reg(WEIGHTS, q << 26 | c << 24 | level << 21 | band << 19 | half << 18 |
                                               u16(word >> 16 * half));
            }
}

void J2KEncCfg::config() {
    struct Setting {
        u32 parameter, value;
    };
    const auto send = [this](std::initializer_list<Setting> settings) {
        for (const Setting& s : settings) write_param_all_units(s.parameter, u16(s.value));
    };
    send({{5, 3}, {9, 0}, {10, 0}, {WIDTH, appl}, {6, 0}, {7, 1}});
    // Only the first of the eight depends on the memory's width.
    for (u32 i = 0; i < 8; ++i) write_param_all_units(MEMORY_INTERFACE + i, i || MEMIF_MODE == 64 ? 3 : 2);
    write_param_all_units(3, 1);
    // calc_tiling() has to run before the lines below, which read its result from _tiling.
    set_latency_ticks(calc_tiling().latency_ticks);
    write_param_all_units(LEVELS, _tiling.n_decomp_levels);
    send_tiles();
    send_rates();
    for (u32 i = 0; i < COMPONENTS * LEVEL_SLOTS; ++i)
        write_param_all_units(QUANTISATION + i, u16((12 + min(i % LEVEL_SLOTS, 4u)) << 11));
    send({{2, 10}, {4, 2}, {14, 2 * _param14}, {16, 0}, {17, 0}, {18, 0}, {19, 3}});
    send_band_weights();
    write_reg(0, 0);
    write_reg(512, 16);
}

}  // namespace mv

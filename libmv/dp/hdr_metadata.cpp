#include "libmv/dp/hdr_metadata.h"

namespace mv {

enum : u32 {
    HEADER = 22,
    EOTF,
    DESCRIPTOR_ID,
    PRIMARIES,
    MAX_LUMINANCE = 29,
    MIN_LUMINANCE,
    LIGHT_LEVELS,
    ENABLE
};

static constexpr HdrMetadata::pair D65 = {15635, 16450};
static constexpr HdrMetadata::pair presets[][HdrMetadata::COLOURS] = {
    {{8500, 39850}, {6550, 2300}, {35400, 14600}, D65},   // BT_2020
    {{13250, 34500}, {7500, 3000}, {34000, 16000}, D65},  // DCI_P3
};

void HdrMetadata::set_header() {
    constexpr u32 TYPE = 0x87, VERSION = 1, LENGTH = 0x1A;  // of the infoframe
    _port.write64_pass(HEADER, LENGTH << 8 | VERSION, 0x481B0000 | TYPE << 8);
}

void HdrMetadata::set_enable(u32 on) { _port.write32(ENABLE, _enabled = on & 1); }
void HdrMetadata::set_eotf(u32 value) { _port.write32(EOTF, _eotf = value & 7); }
void HdrMetadata::set_descriptor_id(u32 value) { _port.write32(DESCRIPTOR_ID, _descriptor_id = value & 7); }
void HdrMetadata::set_max_luminance(u32 value) { _port.write32(MAX_LUMINANCE, _max_luminance = u16(value)); }
void HdrMetadata::set_min_luminance(u32 value) { _port.write32(MIN_LUMINANCE, _min_luminance = u16(value)); }
void HdrMetadata::set_light_levels(u32 max_cll, u32 max_fall) {
    write_pair(LIGHT_LEVELS, _light_levels = {u16(max_cll), u16(max_fall)});
}

void HdrMetadata::set_primary(colour c, u32 x, u32 y) { write_pair(PRIMARIES + u32(c), {u16(x), u16(y)}); }
void HdrMetadata::set_custom_primary(colour c, u32 x, u32 y) {
    _custom[c] = {u16(x), u16(y)};
    if (_gamut_mode == CUSTOM) set_primary(c, x, y);
}

void HdrMetadata::set_gamut_mode(u32 mode) {
    _gamut_mode = mode;
    if (mode > CUSTOM) return;
    for (u32 c = 0; c < COLOURS; ++c)
        write_pair(PRIMARIES + c, mode == CUSTOM ? _custom[c] : presets[mode][c]);
}

}  // namespace mv

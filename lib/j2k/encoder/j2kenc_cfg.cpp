// Formats, latency modes and the words that carry a parameter.
#include "lib/j2k/encoder/j2kenc_cfg.h"

#include <cstring>

#include "lib/util/number.h"

namespace mv {

// clang-format off
static constexpr struct {
    const char* name;
    u16 appl, alpf[2], tlpf;
    // Fields a second, or frames if progressive: 1080i59.94 and 1080p59.94 have the same rate
    // here.
    J2KEncCfg::fraction rate;
} formats[J2KEncCfg::N_FORMATS] = {
    {"720p59.94",  1280, { 720,   0},  750, {60000, 1001}},
    {"1080i59.94", 1920, { 540, 540}, 1125, {60000, 1001}},
    {"1080p59.94", 1920, {1080,   0}, 1125, {60000, 1001}},
    {"625i50",      720, { 305, 305},  625, 50},
    {"525i59.94",   720, { 254, 253},  525, {60000, 1001}},
    {"720p50",     1280, { 720,   0},  750, 50},
    {"1080i50",    1920, { 540, 540}, 1125, 50},
    {"1080p50",    1920, {1080,   0}, 1125, 50},
    {"720p60",     1280, { 720,   0},  750, 60},
    {"1080i60",    1920, { 540, 540}, 1125, 60},
    {"1080p60",    1920, {1080,   0}, 1125, 60},
};
// clang-format on
constexpr u32 LATENCY_MODES = 4;

J2KEncCfg::J2KEncCfg(u32 core_rate, u8 memory_bits) : _core_rate(core_rate), MEMIF_MODE(memory_bits) {
    // config() only tells 64 from the rest, so another width would pass there as 32.
    assert((32 == MEMIF_MODE) || (64 == MEMIF_MODE));
    // Gives the dimensions, which have no initial values, a valid start. It only stores, so no
    // register is touched before the subclass exists.
    set_format("720p59.94");
}

const char* J2KEncCfg::get_format_name(u32 format) {
    assert(N_FORMATS > format);
    return formats[format].name;
}

const char* J2KEncCfg::latency_name(u32 mode) {
    static constexpr const char* names[LATENCY_MODES] = {"normal", "medium", "low", "ULL"};
    // The limit makes mode 4 and above "ULL" instead of reading past the table.
    return names[min(mode, LATENCY_MODES - 1)];
}

bool J2KEncCfg::set_format(const char* name) {
    for (const auto& f : formats)
        if (!std::strcmp(f.name, name))
            return set_appl(f.appl) && set_alpf(0, f.alpf[0]) && set_alpf(1, f.alpf[1]) && set_tlpf(f.tlpf) &&
                   set_ref_rate(f.rate.num(), f.rate.den());
    return false;
}

// The type comes from `setting` alone, which lets callers pass a braced pair for a fraction.
template <class T>
static bool set_if(bool valid, T& setting, std::type_identity_t<T> value) {
    if (valid) setting = value;
    return valid;
}

bool J2KEncCfg::set_appl(u16 pixels) { return set_if(true, appl, pixels); }
bool J2KEncCfg::set_tlpf(u16 lines) { return set_if(true, tlpf, lines); }
bool J2KEncCfg::set_alpf(u32 field, u16 lines) {
    assert(MAX_N_FIELDS > field);
    return set_if(true, alpf[field], lines);
}
bool J2KEncCfg::set_ref_rate(u64 numerator, u64 denominator) {
    return set_if(true, _rate, {numerator, denominator});
}
bool J2KEncCfg::set_weight_set(u32 set) { return set_if(set <= 1, _weight_set, set); }
bool J2KEncCfg::set_param14_mode(u32 mode) { return set_if(mode <= 1, _param14, mode); }

bool J2KEncCfg::set_latency_mode(const char* name) {
    // An unknown name ends the search at 4, which is refused, so the old mode stays.
    u32 mode = 0;
    while (mode < LATENCY_MODES && std::strcmp(latency_name(mode), name)) ++mode;
    return set_if(mode < LATENCY_MODES, _latency_mode, mode);
}

// A parameter takes two words, first its address and then its value. Unit 3, parameter 13 at tag 0
// is sent as 0x7000600D, and its value follows under 0x7F01. The pair must not be split by another
// write of a parameter.
void J2KEncCfg::write_param(u32 unit, u32 parameter, u16 value) {
    constexpr u32 PARAMETERS = 16, COMMAND = 0x70, DATA = 0x7F;
    const auto send = [this](u32 kind, u32 content) {
        write_reg(PARAMETERS, kind << 24 | u32(_sequence) << 16 | content);
        // Tags run from 0 to 254 and start over; 255 is never sent. The count goes on across calls
        // and is shared by all encoders that use this object.
        _sequence = u8((_sequence + 1) % 255);
    };
    // The unit's lower three bits stand above its upper three.
    send(COMMAND, (unit & 7) << 13 | (unit >> 3 & 7) << 10 | (parameter & 0x3FF));
    send(DATA, value);
}

void J2KEncCfg::write_param_all_units(u32 parameter, u16 value) {
    for (u32 unit = 0; unit < 8; ++unit) write_param(unit, parameter, value);
}

void J2KEncCfg::clear_regs_0_512() {
    write_reg(0, 0);
    write_reg(512, 0);
}

}  // namespace mv

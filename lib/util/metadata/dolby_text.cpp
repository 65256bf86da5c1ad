/*
 * Turns unpacked Dolby fields into constant texts. dolby_fields lists what is shown, each entry
 * with a function that takes a program; most of these end in dolby_value_text, which finds the
 * table for a field by its member pointer. Tables are read through `texts`, which limits the
 * index, so larger values get the last entry. Channel labels come from a table of their own, with
 * one row for each program configuration.
 */
#include "lib/util/metadata/dolby_text.h"

#include <cstring>

#include "lib/util/format.h"
#include "lib/util/number.h"

namespace mv {
namespace {

using P = DolbyProgram;

// The last text of a table also stands for all larger values.
struct texts {
    // Converts from an array and takes the length from its type, so a table can grow without a
    // count to keep up; just its last entry must remain the one for larger values.
    const char* const* table;
    u32 last;

    template <u32 N>
    constexpr texts(const char* const (&t)[N]) : table(t), last(N - 1) {}
    constexpr const char* operator[](u32 value) const { return table[min(value, last)]; }
};

// clang-format off
constexpr const char* configurations[] = {
    "5.1+2", "5.1+1+1", "4+4", "4+2+2", "4+2+1+1", "4+4x1", "4x2", "3x2+1+1", "2+2+4x1", "2+6x1", "8x1",
    "5.1", "4+2", "4+1+1", "3x2", "2+2+1+1", "2+4x1", "6x1", "4", "2+2", "2+1+1", "4x1", "7.1", "7.1 Screen",
    "Reserved",
};
// Four bits select the text: 1 to 5 are rates, and 7 to 15 fall on the last entry.
constexpr const char* frame_rates[] = {
    "reserved", "23.98Hz", "24Hz", "25Hz", "29.97Hz", "30Hz", "reserved",
};
// Rows stand in the order of `configurations`, whose last entry, "Reserved", has none. A row with
// fewer than eight labels is filled up with null pointers, which dolby_channel_label turns into
// "N/A".
constexpr const char* channel_labels[][8] = {
    {"0L", "0R", "0C", "0LFE", "0Ls", "0Rs", "1L", "1R"},
    {"0L", "0R", "0C", "0LFE", "0Ls", "0Rs", "1C", "2C"},
    {"0L", "0R", "0C", "0S", "1L", "1R", "1C", "1S"},
    {"0L", "0R", "0C", "0S", "1L", "1R", "2L", "2R"},
    {"0L", "0R", "0C", "0S", "1L", "1R", "2C", "3C"},
    {"0L", "0R", "0C", "0S", "1C", "2C", "3C", "4C"},
    {"0L", "0R", "1L", "1R", "2L", "2R", "3L", "3R"},
    {"0L", "0R", "1L", "1R", "2L", "2R", "3C", "4C"},
    {"0L", "0R", "1L", "1R", "2C", "3C", "4C", "5C"},
    {"0L", "0R", "1C", "2C", "3C", "4C", "5C", "6C"},
    {"0C", "1C", "2C", "3C", "4C", "5C", "6C", "7C"},
    {"0L", "0R", "0C", "0LFE", "0Ls", "0Rs"},
    {"0L", "0R", "0C", "0S", "1L", "1R"},
    {"0L", "0R", "0C", "0S", "1C", "2C"},
    {"0L", "0R", "1L", "1R", "2L", "2R"},
    {"0L", "0R", "1L", "1R", "2C", "3C"},
    {"0L", "0R", "1C", "2C", "3C", "4C"},
    {"0C", "1C", "2C", "3C", "4C", "5C"},
    {"0L", "0R", "0C", "0S"},
    {"0L", "0R", "1L", "1R"},
    {"0L", "0R", "1C", "2C"},
    {"0C", "1C", "2C", "3C"},
    {"0L", "0R", "0C", "0LFE", "0Ls", "0Rs", "0Bsl", "0Bsr"},
    {"0L", "0R", "0C", "0LFE", "0Ls", "0Rs", "0Lc", "0Rc"},
};
constexpr u32 CONFIGURATIONS = sizeof channel_labels / sizeof *channel_labels;

// The empty last text catches values above 7, which three bits can't hold but a caller's record
// might.
constexpr const char* ac_modes[] = {"1+1", "1/0", "2/0", "3/0", "2/1", "3/1", "2/2", "3/2", ""};
constexpr const char* bs_modes[] = {
    "MA: CM", "MA: ME", "AS: VI", "AS: HI", "AS: D", "AS: C", "AS: E", "AS: VO", "MA: K", "",
};
constexpr const char* line_profiles[] = {
    "None", "Film, Std", "Film, Light", "Music, Std", "Music, Light", "Speech", "Reserved",
};
constexpr const char* rf_profiles[] = {
    "None", "Film, Standard", "Film, Light", "Music, Standard", "Music, Light", "Speech", "Reserved",
};
constexpr const char* stereo_mixes[] = {"Not Ind", "LRt mix", "LRo mix", "Reserved"};
constexpr const char* mix_levels[] = {
    "+3.0 dB", "+1.5 dB", "0.0 dB", "-1.5 dB", "-3.0 dB", "-4.5 dB", "-6.0 dB", "-inf dB",
};
constexpr const char* surround_modes[] = {"Not Ind", "Not DSE", "DSE", "Reserved"};
constexpr const char* centre_levels[] = {"-3.0 dB", "-4.5 dB", "-6.0 dB", "Reserved"};
constexpr const char* surround_levels[] = {"-3.0 dB", "-6.0 dB", "-inf dB", "Reserved"};
constexpr const char* switches[] = {"Disabled", "Enabled"};
constexpr const char* answers[] = {"No", "Yes"};
// With a single entry the index is always limited to 0, so any value gives this text.
constexpr const char* unsupported[] = {"Not Sup"};

// Fields without a row, such as langcod or the time codes, have no text, and dolby_value_text
// returns null for them.
constexpr struct {
    u16 P::*field;
    texts values;
} value_texts[] = {
    {&P::acmod,         ac_modes},
    {&P::bsmod,         bs_modes},
    {&P::dsurmod,       surround_modes},
    {&P::dmixmod,       stereo_mixes},
    {&P::ltrtcmixlev,   mix_levels},
    {&P::ltrtsurmixlev, mix_levels},
    {&P::lorocmixlev,   mix_levels},
    {&P::lorosurmixlev, mix_levels},
    {&P::cmixlev,       centre_levels},
    {&P::surmixlev,     surround_levels},
    {&P::lfeon,         switches},
    {&P::hpfon,         switches},
    {&P::bwlpfon,       switches},
    {&P::lfelpfon,      switches},
    {&P::sur90on,       switches},
    {&P::suratton,      switches},
    {&P::rfpremphon,    switches},
    {&P::audprodie,     answers},
    {&P::cprtb,         answers},
    {&P::origbs,        answers},
    {&P::langcode,      unsupported},
    {&P::mixlevel,      unsupported},
    {&P::roomtyp,       unsupported},
    {&P::dsurexmod,     unsupported},
    {&P::dheadphonmod,  unsupported},
    {&P::adconvtyp,     unsupported},
};
// clang-format on

const char* program_text(const P& p) {
    // Room for two digits: the five bits of a parsed program number give 1 to 32. The buffer is
    // separate from that of dialnorm_text, so both texts of one program can be held at once, but
    // not the numbers of two programs.
    static char text[3];
    ksnprintf(text, sizeof text, "%d", p.program + 1);
    return text;
}

const char* dialnorm_text(const P& p) {
    static char text[3];
    // A level of 0 is shown as 31; other values stand as they are, 27 as "27".
    ksnprintf(text, sizeof text, "%u", p.dialnorm ? p.dialnorm : 31);
    return text;
}

// With dynrnge set, dynrng1 isn't a profile number and just the fixed text is shown. Otherwise it
// selects the profile, and 6 or more reads "Reserved". rf_mode_text does the same with compre and
// compr.
const char* line_mode_text(const P& p) { return p.dynrnge ? "Dynrng Ctrl" : texts(line_profiles)[p.dynrng1]; }
const char* rf_mode_text(const P& p) { return p.compre ? "Compr Ctrl" : texts(rf_profiles)[p.compr]; }

// Binds the field at compile time, which makes it a plain function that fits the pointer in
// dolby_field.
template <u16 P::*field>
const char* plain_text(const P& p) {
    return dolby_value_text(p, field);
}

// The coding modes, one bit each, that have something to mix down.
constexpr u32 MORE_THAN_STEREO = 0xF8, WITH_CENTRE = 0xA8, WITH_SURROUND = 0xF0;

// Bit n of `modes` stands for acmod n. WITH_CENTRE, 0xA8, has bits 3, 5 and 7, the modes 3/0, 3/1
// and 3/2; so acmod 2, plain stereo, gives "Reserved" there.
template <u16 P::*field, u32 modes>
const char* mix_text(const P& p) {
    // Must come first: in a segment without xbsi the mix fields aren't unpacked and may hold
    // anything.
    if (!p.xbsi || !p.xbsi1e) return "N/A";
    // The test against 8 keeps the shift in range for a record that wasn't filled by the parser.
    const bool applies = p.acmod < 8 && modes >> p.acmod & 1;
    return applies ? dolby_value_text(p, field) : "Reserved";
}

}  // namespace

// The extern declaration in the header is what makes this table visible to other sources;
// constexpr alone would keep it local.
constexpr dolby_field dolby_fields[12] = {
    // clang-format off
    {"Program",   "program",    program_text},
    {"AC Mode",   "ac_mode",    plain_text<&P::acmod>},
    {"BS Mode",   "bs_mode",    plain_text<&P::bsmod>},
    {"Dial Norm", "dial_norm",  dialnorm_text},
    {"Line Mode", "line_mode",  line_mode_text},
    {"RF Mode",   "rf_mode",    rf_mode_text},
    {"Stero Mix", "stereo_mix", mix_text<&P::dmixmod, MORE_THAN_STEREO>},
    {"LRt C Mix", "lrt_c_mix",  mix_text<&P::ltrtcmixlev, WITH_CENTRE>},
    {"LRt S Mix", "lrt_s_mix",  mix_text<&P::ltrtsurmixlev, WITH_SURROUND>},
    {"LRo C Mix", "lro_c_mix",  mix_text<&P::lorocmixlev, WITH_CENTRE>},
    {"LRo S Mix", "lro_s_mix",  mix_text<&P::lorosurmixlev, WITH_SURROUND>},
    {"Dolby Sur", "dolby_sur",  plain_text<&P::dsurmod>},
    // clang-format on
};

const char* dolby_value_text(const DolbyProgram& program, u16 DolbyProgram::*field) {
    for (const auto& row : value_texts) {
        if (row.field == field) return row.values[program.*field];
    }
    return nullptr;
}

// The upper two bits of the byte are ignored. The result can be up to 63, so it needs a limit
// before it indexes a table.
u32 dolby_program_config_of(const u8 bytes[1]) { return bytes[0] & 63; }
const char* dolby_program_config_text(const u8 bytes[1]) {
    return texts(configurations)[dolby_program_config_of(bytes)];
}
const char* dolby_frame_rate_text(const u8 bytes[2]) { return texts(frame_rates)[bytes[1] & 15]; }

const char* dolby_channel_label(u32 configuration, u32 channel) {
    // Both limits are tested before the table is touched; configurations from 24 on have no
    // labels.
    const char* label =
        configuration < CONFIGURATIONS && channel < 8 ? channel_labels[configuration][channel] : nullptr;
    return label ? label : "N/A";
}

const char* dolby_channel_label_short(u32 configuration, u32 channel) {
    const char* label = dolby_channel_label(configuration, channel);
    // Channel 3 tells the layout for the whole configuration. In configuration 0, "0LFE" becomes
    // "LFE" while "1L" keeps its number; in configuration 2 even "0L" stays, since its channel 3
    // is "0S". "N/A" doesn't begin with 0 and passes unchanged.
    const bool has_lfe = strcmp(dolby_channel_label(configuration, 3), "0LFE") == 0;  // 5.1 and 7.1
    return has_lfe && label[0] == '0' ? label + 1 : label;
}

const char* dolby_channel_label_of(const u8 bytes[1], u32 channel) {
    return dolby_channel_label(dolby_program_config_of(bytes), channel);
}

}  // namespace mv

/*
 * Turns unpacked Dolby program fields, configurations and channel numbers into the texts shown to
 * a user. The helper shown looks up a field by its key in dolby_fields and calls its text
 * function, and program builds a program with the extended mix fields present. The tests then vary
 * one input at a time, including codes that have no name.
 */
#include "lib/util/metadata/dolby_text.h"

#include <gtest/gtest.h>

#include <string>

namespace mv {
namespace {

std::string shown(const DolbyProgram& program, const std::string& key) {
    for (const dolby_field& field : dolby_fields) {
        if (key == field.key) return field.text(program);
    }
    return "no such field";
}

DolbyProgram program(u16 acmod) {
    DolbyProgram p = {};
    // Without both flags the mix levels would read "N/A", whatever their values are.
    p.xbsi = p.xbsi1e = 1;
    p.acmod = acmod;
    p.dmixmod = 1;
    p.ltrtcmixlev = 0;
    p.lorocmixlev = 2;
    p.ltrtsurmixlev = 3;
    p.lorosurmixlev = 7;
    return p;
}

TEST(DolbyText, MixLevelsDependOnTheCodingMode) {
    const char *no = "Reserved", *mix = "LRt mix";
    // A mode is front/surround channels. A centre level has a meaning in modes 3, 5 and 7, a
    // surround level from mode 4 on, and a preferred stereo mix from mode 3 on; elsewhere the text
    // is "Reserved" although the field holds a value.
    const struct {
        u16 acmod;
        const char *mode, *stereo, *centre, *surround;
    } cases[] = {
        {0, "1+1", no, no, no},
        {1, "1/0", no, no, no},
        {2, "2/0", no, no, no},
        {3, "3/0", mix, "+3.0 dB", no},
        {4, "2/1", mix, no, "-1.5 dB"},
        {5, "3/1", mix, "+3.0 dB", "-1.5 dB"},
        {6, "2/2", mix, no, "-1.5 dB"},
        {7, "3/2", mix, "+3.0 dB", "-1.5 dB"},
        {8, "", no, no, no},
    };
    for (const auto& c : cases) {
        const DolbyProgram p = program(c.acmod);
        EXPECT_EQ(shown(p, "ac_mode"), c.mode);
        EXPECT_EQ(shown(p, "stereo_mix"), c.stereo) << c.mode;
        EXPECT_EQ(shown(p, "lrt_c_mix"), c.centre) << c.mode;
        EXPECT_EQ(shown(p, "lrt_s_mix"), c.surround) << c.mode;
    }
    DolbyProgram p = program(7);
    // The centre and surround levels share a scale: 0 is +3.0 dB, 2 is 0.0 dB, 3 is -1.5 dB and 7
    // is silence.
    EXPECT_EQ(shown(p, "lro_c_mix"), "0.0 dB");
    EXPECT_EQ(shown(p, "lro_s_mix"), "-inf dB");
    p.xbsi1e = 0;
    EXPECT_EQ(shown(p, "lro_s_mix"), "N/A");
    EXPECT_EQ(shown(p, "stereo_mix"), "N/A");
}

TEST(DolbyText, FieldsOfAProgram) {
    DolbyProgram p = {};
    // Programs are counted from 0 in the data and from 1 in the text. A dialogue level of 0 reads
    // as 31, while 9 stands for itself.
    EXPECT_EQ(shown(p, "program"), "1");
    EXPECT_EQ(shown(p, "dial_norm"), "31");
    EXPECT_EQ(shown(p, "line_mode"), "None");
    p.program = 31;
    p.dialnorm = 9;
    p.bsmod = 8;
    p.dsurmod = 2;
    p.dynrnge = 1;
    p.compr = 3;
    EXPECT_EQ(shown(p, "program"), "32");
    EXPECT_EQ(shown(p, "dial_norm"), "9");
    EXPECT_EQ(shown(p, "bs_mode"), "MA: K");
    EXPECT_EQ(shown(p, "dolby_sur"), "DSE");
    EXPECT_EQ(shown(p, "line_mode"), "Dynrng Ctrl");
    EXPECT_EQ(shown(p, "rf_mode"), "Music, Standard");
    p.compr = 200;
    EXPECT_EQ(shown(p, "rf_mode"), "Reserved");

    EXPECT_STREQ(dolby_value_text(p, &DolbyProgram::lfeon), "Disabled");
    EXPECT_STREQ(dolby_value_text(p, &DolbyProgram::roomtyp), "Not Sup");
    // A field without a table of names gives a null pointer, which a caller must check before
    // printing.
    EXPECT_EQ(dolby_value_text(p, &DolbyProgram::langcod), nullptr);
}

TEST(DolbyText, ConfigurationsAndTheirChannels) {
    // The digit in a label is the program, so 1L is the left channel of the second one in 5.1+2.
    // The short label drops it from names of two or more letters, as 0Rs becomes Rs, but 0L and 0S
    // keep it.
    const struct {
        u8 configuration;
        const char* text;
        u32 channel;
        const char *label, *short_label;
    } cases[] = {
        {0, "5.1+2", 3, "0LFE", "LFE"},     {0, "5.1+2", 6, "1L", "1L"},
        {2, "4+4", 0, "0L", "0L"},          {11, "5.1", 5, "0Rs", "Rs"},
        {11, "5.1", 6, "N/A", "N/A"},       {18, "4", 3, "0S", "0S"},
        {23, "7.1 Screen", 7, "0Rc", "Rc"}, {23, "7.1 Screen", 8, "N/A", "N/A"},
        {24, "Reserved", 0, "N/A", "N/A"},  {30, "Reserved", 0, "N/A", "N/A"},
    };
    for (const auto& c : cases) {
        // The configuration is in the low six bits and the frame rate code 4 in the low bits of
        // the second byte; the bits set above them must not change the texts.
        const u8 bytes[2] = {u8(c.configuration | 0xC0), 0xF4};
        EXPECT_STREQ(dolby_program_config_text(bytes), c.text);
        EXPECT_STREQ(dolby_channel_label_of(bytes, c.channel), c.label);
        EXPECT_STREQ(dolby_channel_label_short(c.configuration, c.channel), c.short_label);
        EXPECT_STREQ(dolby_frame_rate_text(bytes), "29.97Hz");
    }
    const u8 unknown[2] = {0, 6};
    EXPECT_STREQ(dolby_frame_rate_text(unknown), "reserved");
}

}  // namespace
}  // namespace mv

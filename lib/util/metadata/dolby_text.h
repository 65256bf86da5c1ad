// The short texts and channel labels that the layout shows for Dolby metadata.
#pragma once
#include "lib/util/metadata/dolby_metadata.h"

namespace mv {

// Here `bytes` are the program configuration and the frame rate, one byte each.
u32 dolby_program_config_of(const u8 bytes[1]);
const char* dolby_program_config_text(const u8 bytes[1]);
const char* dolby_frame_rate_text(const u8 bytes[2]);

// Program and channel, as in "0LFE"; "N/A" when the configuration has no such channel. The short label leaves
// out the number of a first program with six or more channels.
const char* dolby_channel_label(u32 configuration, u32 channel);
const char* dolby_channel_label_short(u32 configuration, u32 channel);
const char* dolby_channel_label_of(const u8 bytes[1], u32 channel);

// The fields that are shown. A text that is a number lasts until the next call.
struct dolby_field {
    const char* label;
    const char* key;
    const char* (*text)(const DolbyProgram& program);
};
extern const dolby_field dolby_fields[12];

// The text for the value of one field, &DolbyProgram::lfeon for example; null when the field has no texts.
const char* dolby_value_text(const DolbyProgram& program, u16 DolbyProgram::*field);

}  // namespace mv

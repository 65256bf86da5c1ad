// Texts for what the ancillary data and line 21 of an input say about it: ratings, time, aspect, standard.
// What takes a buffer terminates it (when size > 0) and returns the length written; the others return
// constant texts, null where a value has no name.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct tm;

int rating_text(u32 system, u32 level, u32 flags, char* buffer, u32 size);  // -1 without a buffer
int rating_system_text(u32 system, char* buffer, u32 size);
int rating_full_text(u32 system, u32 level, u32 flags, char* buffer, u32 size);

// Subtitles of wide-screen signalling below 128, the active inputs of a GPI mask above.
int gpi_state_text(u32 state, char* buffer, u32 size);
int cgms_aps_text(u32 value, char* buffer, u32 size);

int format_min_sec(u32 value, char* buffer, u32 size);
int format_hour_min_sec(u32 value, char* buffer, u32 size);
int xds_time_text(const u8 bytes[3], char* buffer, u32 size);
int xds_program_id_text(const u8 bytes[5], char* buffer, u32 size);
int xds_time_zone_text(const u8 bytes[5], char* buffer, u32 size);

// Fields of the video index; they return the text's length.
int vi_system_text(u32 value, const char** text);
int vi_afd_text(u32 value, const char** text);
int vi_aspect_code_text(u32 value, const char** text);
int vi_colour_system_text(u32 value, const char** text);
int vi_sampling_text(u32 value, const char** text);

const char* video_standard_text(u32 index);
const char* audio_data_type_text(u32 index);  // SMPTE 337
const char* wss_text(u32 index);
const char* aspect_info_text(u32 index);
// Bit 0: a 16:9 frame; bits 1 to 4: the AFD code.
const char* afd_text(u32 value);
const char* afd_code_text(u32 value);

int seconds_to_datetime(const u32* seconds, tm* fields);  // returns 0

}  // namespace mv

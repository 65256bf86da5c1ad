/*
 * Makes texts from packed metadata values: ratings, copy protection, times, video index, aspect
 * ratios and names of standards. One group of functions writes into the caller's buffer and
 * returns the length of what stands there after any cut. The vi_ group sets a pointer to a
 * constant text and returns its length, and the last group returns such a pointer directly. The
 * tables are indexed by the raw value, so their order is part of the format; `bits` takes the
 * fields out of the words.
 */
#include "lib/util/metadata/metadata_text.h"

#include <cstring>

#include "bsp/time/calendar.h"
#include "lib/util/bytes.h"
#include "lib/util/format.h"
#include "lib/util/number.h"
#include "lib/util/text.h"

namespace mv {
namespace {

// clang-format off
constexpr const char* rating_systems[] = {"MPAA", "US-TV", "CDN-E", "CDN-F"};
constexpr u32 US_TV = 1;
// First index is the system, in the order of rating_systems, second the level.
constexpr const char* ratings[][8] = {
    {"N/A", "G", "PG", "PG-13", "R", "NC-17", "X", "NOT RATED"},
    {"NONE", "TV-Y", "TV-Y7", "TV-G", "TV-PG", "TV-14", "TV-MA", "NONE"},
    {"E", "C", "C8+", "G", "PG", "14+", "18+", "INVALID"},
    {"E", "G", "8 ans +", "13 ans +", "16 ans +", "18 ans +", "INVALID", "INVALID"},
};
// Entry i belongs to bit i of the flags.
constexpr const char* us_tv_flags[] = {"FV", "V", "S", "L", "D"};

constexpr const char* subtitle_states[] = {
    "", "Not present", "Error", "No subs in teletext", "No open subtitles", "Subs in image area",
    "Subs out image area",
};
constexpr const char* copy_generations[] = {"Copy", "INV", "One copy", "No copy"};
constexpr u32 NO_COPY = 3;
constexpr const char* analog_protections[] = {"No APS", "PSP; SB=Off", "PSP; SB=2ln", "PSP; SB=4ln"};

// Three bits select a day, with 1 for Sunday, so the index can't leave the table.
constexpr const char* weekdays[] = {"INV", "Sun", "Mon", "Tue", "Wed", "Thr", "Fri", "Sat"};

constexpr const char* vi_systems[] = {
    "No Info", "525 4:3", "625 4:3", "Reserved", "Reserved", "525 16:9", "625 16:9", "Reserved",
};
constexpr const char* vi_afds[] = {
    "AR same as coded", "4:3", "16:9", "14:9", "AFD:  reserved", "4:3 S&P 14:9", "16:9 S&P 14:9", "16:9 S&P 4:3",
};
constexpr const char* vi_aspect_codes[] = {
    "4:3_0", "16:9_0", "4:3_1", "16:9_1", "4:3_2", "16:9_2", "4:3_3", "16:9_3",
    "4:3_4", "16:9_4", "4:3_5", "16:9_5", "4:3_6", "16:9_6", "4:3_7", "16:9_7",
};
// The last entry also serves the values 11 to 15, by the limit in vi_colour_system_text.
constexpr const char* vi_colour_systems[] = {
    "No Info", "RGB", "YCbCr", "YUV", "MONO", "NTSC", "PAL", "PAL-M", "SECAM", "Reserved", "No Info",
};
constexpr const char* vi_samplings[] = {
    "No Info", "4:0:0", "4:2:2", "4:2:2:4 main", "4:2:2:4 sub", "4:4:4 main", "4:4:4 sub", "4:4:4:4 main",
    "4:4:4:4 sub", "4:2:2 prog main", "4:2:2 prog sub", "4:2:0 progressive", "8:4:4 main", "8:4:4 sub",
    "4:2:2:4 single", "Reserved",
};

constexpr const char* wss_texts[] = {
    "", "Not present", "Error", "4:3 full format", "14:9 ltbox centre", "14:9 ltbox top", "16:9 ltbox centre",
    "16:9 ltbox top", ">16:9 centre", "Full /w 14:9 protect", "16:9 anamorphic", "No Info", "525 4:3", "625 4:3",
    "525 16:9", "625 16:9",
};
constexpr const char* aspect_infos[] = {
    "", "Not present", "Error", "Camera mode", "Film mode", "AP same as raster", "4:3", "16:9", "14:9",
    "4:3 /w 14:9 protect", "16:9 /w 14:9 protect", "16:9 /w 4:3 protect",
};
// The first index is the lowest bit of the value, 0 for 4:3 and 1 for 16:9, as the prefixes in
// afd_codes show. The second is the four-bit code.
constexpr const char* afds[2][16] = {
    {"", "Error", "16:9 ltbox top", "14:9 ltbox top", ">16:9 centre", "Error", "Error", "Error",
     "4:3 full format", "4:3 full format", "16:9 ltbox centre", "14:9 ltbox centre", "Error",
     "4:3 full /w 14:9 centre", "16:9 ltbox /w 14:9 centre", "16:9 ltbox /w 4:3 centre"},
    {"", "Error", "16:9 full format", "14:9 plbox centre", ">16:9 centre", "Error", "Error", "Error",
     "16.9 full format", "4:3 plbox centre", "16:9 full format", "14:9 plbox centre", "Error",
     "4:3 plbox /w 14:9 centre", "16:9 full /w 14:9 centre", "16:9 full /w 4:3 centre"},
};
constexpr const char* afd_codes[2][16] = {
    {"", "4:3  0001", "4:3  0010", "4:3  0011", "4:3  0100", "4:3  0101", "4:3  0110", "4:3  0111",
     "4:3  1000", "4:3  1001", "4:3  1010", "4:3  1011", "4:3  1100", "4:3  1101", "4:3  1110", "4:3  1111"},
    {"", "16:9  0001", "16:9  0010", "16:9  0011", "16:9  0100", "16:9  0101", "16:9  0110", "16:9  0111",
     "16:9  1000", "16:9  1001", "16:9  1010", "16:9  1011", "16:9  1100", "16:9  1101", "16:9  1110", "16:9  1111"},
};

constexpr const char* audio_data_types[] = {
    "", "PCM", "Null Data", "AC3", "Time Stamp", "Reserved", "MPEG1 L1", "MPEG1 L2/3", "MPEG2+Extension",
    "MPEG2 L1", "MPEG2 L2/3", "KLV", "Dolby E", "Captioning", "User", "EAC3",
};

// The index is the number of the standard, so an entry must not be moved, and the empty one holds
// the place of 16. The assertion below catches a lost or an added entry, but not a swap.
constexpr const char* video_standards[] = {
    "525", "625", "1080i/60", "720p/60 ", "1080i/50", "525i/59.94", "625i/50 ", "1080i/59.94",
    "1080p/30sF", "1080p/29.97sF", "1080p/25sF", "720p/59.94", "1035i/60", "1035i/59.94", "NTSC", "PAL ",
    "", "1080p/24sF", "720p/50", "1080p/60", "1080p/59.94", "1080p/50", "1080p/23.98sF", "1080p/23.98",
    "1080p/24", "1080p/25", "1080p/29.97", "1080p/30",
    "2048x1080p/23.98sF", "2048x1080p/24sF", "2048x1080p/23.98", "2048x1080p/24",
    "XGA/60", "WXGA/60", "WXGA Alt/60", "SXGA/60", "SXGA/30", "SXGA+/60", "SXGA+/30", "WSXGA+/60",
    "WSXGA+/30", "UXGA/60", "UXGA/30", "WUXGA/60", "WUXGA/30", "640x400/60", "VGA/60", "720x400/60",
    "720x480/60", "720x576/60", "SVGA/60", "960x600/60", "1152x864/60", "1152x864/30", "1280x960/60", "1280x960/30",
    "1440x900/60", "1440x900/30", "1600x900/60", "1600x900/30", "1280x1600/60", "1280x1600/30",
    "WXGA(W)/60", "WXGA(W) Alt/60",
    "1080p(W)/30", "1080p(W)/29.97", "1080p(W)/60", "1080p(W)/59.94", "1080p(W)/50",
    "720p(W)/60", "720p(W)/59.94", "720p(W)/50",
    "1440x1440/60", "2160p/30", "2160p/29.97", "2160p/25", "2160p/60", "2160p/59.94", "2160p/50",
    "2048x1080/60", "2048x1080/59.94", "2048x1080/50", "2048x1080/30", "2048x1080/29.97", "2048x1080/25",
    "720p/30", "720p/29.97", "720p/25",
};
// clang-format on
static_assert(sizeof video_standards / sizeof *video_standards == 88);

// Null tells the caller that the index is past the end; an entry that is empty is a known value
// without a text.
template <u32 N>
const char* name(const char* const (&table)[N], u32 index) {
    return index < N ? table[index] : nullptr;
}

// Counts what is in the buffer and never looks beyond `size`, so a text that was cut reports its
// shortened length.
int length(const char* buffer, u32 size) { return int(strnlen(buffer, size)); }

template <class... A>
int print(char* buffer, u32 size, format_text<A...> f, A... a) {
    ksnprintf(buffer, size, f, a...);
    return length(buffer, size);
}

const char* month_text(u32 month) {  // 1 to 12
    // Month 0 wraps to the largest u32 here; where month_name has no name, "INV" stands in.
    const char* text = month_name(month - 1);
    return text ? text : "INV";
}

// The mask applies after the shift, so it is given unshifted: bits(0x1D, 1, 3) is 14 & 3 = 2.
constexpr u32 bits(u32 value, u32 shift, u32 mask) { return value >> shift & mask; }

}  // namespace

int rating_text(u32 system, u32 level, u32 flags, char* buffer, u32 size) {
    if (!buffer) return -1;
    // An unknown system or level gives an empty text and no flags, but not an error.
    const bool known = system < 4 && level < 8;
    strrcpy(buffer, known ? ratings[system][level] : "", size);
    if (known && system == US_TV) {
        // The colon comes once, before the first flag, and spaces part the rest: system 1, level 5
        // and flags 0b01010 give "TV-14:V L".
        const char* separator = ":";
        for (u32 i = 0; i < 5; ++i) {
            if (!bits(flags, i, 1)) continue;
            strrcat(buffer, separator, size);
            strrcat(buffer, us_tv_flags[i], size);
            separator = " ";
        }
    }
    return length(buffer, size);
}

int rating_system_text(u32 system, char* buffer, u32 size) {
    return print(buffer, size, "%s", system < 4 ? rating_systems[system] : "UNKNOWN");
}

int rating_full_text(u32 system, u32 level, u32 flags, char* buffer, u32 size) {
    const int used = rating_text(system, level, flags, buffer, size);
    // Stops at a null buffer before anything is appended. Otherwise rating_text has left a
    // terminated text to add to: system 0 with level 2 becomes "PG; MPAA".
    if (used < 0) return used;
    strrcat(buffer, "; ", size);
    strrcat(buffer, system < 4 ? rating_systems[system] : "UNKNOWN", size);
    return length(buffer, size);
}

int gpi_state_text(u32 state, char* buffer, u32 size) {
    // Below 128 the value is a number in the table, and those past its end give an empty text.
    // From 128 on, the low four bits are the inputs.
    if (state < 128) {
        const char* text = name(subtitle_states, state);
        return print(buffer, size, "%s", text ? text : "");
    }
    char list[16] = "";
    u32 count = 0;
    for (u32 gpi = 1; gpi <= 4; ++gpi) {
        // GPI 1 is bit 3 and GPI 4 is bit 0, so 0x8A lists 1 and 3 and gives "GPIs 1 3 active".
        if (!bits(state, 4 - gpi, 1)) continue;
        // Each entry takes two characters, a space and a digit, and starts on the terminator of
        // the one before. Four of them need 9 of the 16 bytes.
        ksnprintf(list + 2 * count++, 3, " %d", gpi);
    }
    if (!count) return print(buffer, size, "GPIs inactive");
    return print(buffer, size, "%s%s active", count == 1 ? "GPI" : "GPIs", list);
}

int cgms_aps_text(u32 value, char* buffer, u32 size) {
    // Bits 3 and 4 are the copy state, bits 1 and 2 the analog protection, bit 0 the ASB mark.
    // 0x1D gives 3, 2 and 1: "No copy: PSP; SB=2ln ASB".
    const u32 copies = bits(value, 3, 3);
    strrcpy(buffer, value ? copy_generations[copies] : "", size);
    // The analog protection is shown just for this state; in the others its bits are passed over.
    if (copies == NO_COPY) {
        strrcat(buffer, ": ", size);
        strrcat(buffer, analog_protections[bits(value, 1, 3)], size);
    }
    if (value & 1) strrcat(buffer, " ASB", size);
    return length(buffer, size);
}

int format_min_sec(u32 value, char* buffer, u32 size) {
    // Empty only when the whole word is 0. If other bits are set while these two fields are 0, the
    // text is "0:00".
    if (!value) return print(buffer, size, "");
    // The first number lies below the second: 1 in bits 18 to 23 and 30 in bits 24 to 29 give
    // "1:30".
    return print(buffer, size, "%d:%02d", bits(value, 18, 63), bits(value, 24, 63));
}

int format_hour_min_sec(u32 value, char* buffer, u32 size) {
    if (!value) return print(buffer, size, "");
    // The order in the word isn't that of the text: seconds lie lowest, then hours, then minutes.
    // 2 << 6 | 5 << 12 | 9 gives "2:05:09". These 18 bits end where the fields of format_min_sec
    // begin, so one word can hold both.
    return print(buffer, size, "%d:%02d:%02d", bits(value, 6, 63), bits(value, 12, 63), bits(value, 0, 63));
}

// Line 21 sends six bits at a time, here packed from the top: minute, hour, day, month, weekday (three bits),
// year; the time zone has the last seven. The bits above an hour, a day or a month are flags.
int xds_time_text(const u8 bytes[3], char* buffer, u32 size) {
    const u32 v = u32(bytes[0]) << 16 | load_be16(bytes + 1);
    if (!v) return print(buffer, size, "");
    // 0x78A103 holds minute 30, hour 10, day 4 and month 3. The minute needs no mask, because v
    // has just 24 bits.
    return print(buffer, size, "%d:%02d %s %d %s", bits(v, 12, 31), v >> 18, month_text(bits(v, 0, 15)),
                 bits(v, 6, 31), v & 0x10 ? " T" : "");
}

int xds_program_id_text(const u8 bytes[5], char* buffer, u32 size) {
    // The year has six bits, and its lowest one is the top bit of the fifth byte.
    const u32 w = load_be32(bytes), year_low = bytes[4] >> 7;
    // The low year bit has to be tested as well, since it isn't part of w. The zone in the same
    // byte doesn't count.
    if (!w && !year_low) return print(buffer, size, "");
    // The masks of 31 and 15 leave out the flags above hour, day and month, which are shown at the
    // end as D, L and Z. The year counts from 1990: upper bits 9 and low bit 1 make 19, so 2009.
    return print(buffer, size, "%d:%02d %s %s %d %d %s%s%s", bits(w, 20, 31), w >> 26,
                 weekdays[bits(w, 5, 7)], month_text(bits(w, 8, 15)), bits(w, 14, 31),
                 1990 + (bits(w, 0, 31) << 1 | year_low), bits(w, 25, 1) ? "D" : "",
                 bits(w, 19, 1) ? "L" : "", bits(w, 13, 1) ? "Z" : "");
}

int xds_time_zone_text(const u8 bytes[5], char* buffer, u32 size) {
    const u32 zone = bytes[4];
    // Bit 6 must be set for a zone to be shown. Then bits 0 to 4 are the number and bit 5 adds the
    // D: 0x45 gives "5", 0x65 gives "5 D". Bit 7 belongs to the year in xds_program_id_text.
    if (!(zone & 64)) return print(buffer, size, "");
    return print(buffer, size, "%d%s", zone & 31, zone & 32 ? " D" : "");
}

// Bit 15 says that there is a value and bit 14 that its checksum was wrong. Without bit 15 the
// text is empty, whatever bit 14 says. The text is constant, so the caller may keep the pointer.
static int vi_text(u32 value, const char* field, const char** text) {
    const bool present = value & 0x8000, checksum_error = value & 0x4000;
    *text = !present ? "" : checksum_error ? "CRC Err" : field;
    return int(strlen(*text));
}

int vi_system_text(u32 value, const char** text) {
    return vi_text(value, vi_systems[bits(value, 8, 7)], text);
}
int vi_afd_text(u32 value, const char** text) { return vi_text(value, vi_afds[bits(value, 11, 7)], text); }
int vi_aspect_code_text(u32 value, const char** text) {
    // Bits 10 to 13 overlap those of vi_system_text, 8 to 10, and of vi_afd_text, 11 to 13, so one
    // word can't hold independent values for all three.
    return vi_text(value, vi_aspect_codes[bits(value, 10, 15)], text);
}
int vi_colour_system_text(u32 value, const char** text) {
    // Four bits reach 15 but the table ends at 10, so the limit has to follow its length.
    return vi_text(value, vi_colour_systems[min(bits(value, 4, 15), 10u)], text);
}
int vi_sampling_text(u32 value, const char** text) {
    return vi_text(value, vi_samplings[bits(value, 0, 15)], text);
}

const char* video_standard_text(u32 index) { return name(video_standards, index); }
const char* audio_data_type_text(u32 index) { return name(audio_data_types, index); }
const char* wss_text(u32 index) { return name(wss_texts, index); }
const char* aspect_info_text(u32 index) { return name(aspect_infos, index); }
// Both indexes are masked to the size of the table, so the result is never null. 0x15 has the low
// bit set and the code 10, which gives "16:9 full format" here and "16:9  1010" from
// afd_code_text.
const char* afd_text(u32 value) { return afds[value & 1][bits(value, 1, 15)]; }
const char* afd_code_text(u32 value) { return afd_codes[value & 1][bits(value, 1, 15)]; }

int seconds_to_datetime(const u32* seconds, tm* fields) {
    // Widened because time_to_tm64 takes a pointer to 64 bits; as the source is unsigned, times
    // after 2038 stay positive.
    const s64 since_1970 = *seconds;
    time_to_tm64(&since_1970, fields);
    return 0;
}

}  // namespace mv

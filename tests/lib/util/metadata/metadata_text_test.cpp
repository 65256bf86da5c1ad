/*
 * Formats ratings, input states, caption times, video index words and dates as text and compares
 * the results with known strings. Functions that write into a buffer go through text(), which
 * repeats the call with smaller buffers; those that return a pointer to a name are checked
 * directly. The last test compares the date conversion with the host's gmtime_r over the whole
 * 32-bit range.
 */
#include "lib/util/metadata/metadata_text.h"

#include <gtest/gtest.h>

#include <ctime>
#include <functional>
#include <string>

#include "bsp/time/calendar.h"
#include "lib/util/bytes.h"

namespace mv {
namespace {

using Format = std::function<int(char*, u32)>;

// The text in a buffer that is large enough; cut ones must hold its beginning and say so.
std::string text(const Format& format) {
    char whole[64];
    const int length = format(whole, sizeof whole);
    EXPECT_EQ(length, int(strlen(whole)));
    // A size of length loses just the last character, and length + 1 is the smallest that loses
    // none. With size 5, "PG-13; MPAA" becomes "PG-1" and the result is 4, the characters kept and
    // not those wanted.
    for (int size : {0, 1, 5, length, length + 1}) {
        char cut[65] = "################################################################";
        const int kept = std::max(0, std::min(length, size - 1));
        EXPECT_EQ(format(cut, u32(size)), kept) << whole << " in " << size;
        if (size) {
            EXPECT_EQ(cut, std::string(whole, size_t(kept))) << size;
        }
        // The first byte past the given size must be untouched; for size 0 that is the first byte
        // of the buffer.
        EXPECT_EQ(cut[size], '#') << whole << " in " << size;
    }
    return whole;
}

TEST(MetadataText, Ratings) {
    const auto rating = [](u32 system, u32 level, u32 flags) {
        return text([=](char* b, u32 n) { return rating_full_text(system, level, flags, b, n); });
    };
    EXPECT_EQ(rating(0, 3, 0x1F), "PG-13; MPAA");
    // Flag bits 0 to 4 stand for FV, V, S, L and D, so 0x0A names V and L. Systems 0 and 3 show no
    // flags, even when they are set.
    EXPECT_EQ(rating(1, 4, 0x0A), "TV-PG:V L; US-TV");
    EXPECT_EQ(rating(1, 2, 0x3F), "TV-Y7:FV V S L D; US-TV");
    EXPECT_EQ(rating(3, 2, 0xFF), "8 ans +; CDN-F");
    EXPECT_EQ(rating(1, 8, 0xFF), "; US-TV");
    EXPECT_EQ(rating(4, 0, 0), "; UNKNOWN");
    EXPECT_EQ(rating_text(0, 0, 0, nullptr, 9), -1);
    EXPECT_EQ(rating_full_text(0, 0, 0, nullptr, 9), -1);
}

TEST(MetadataText, StatesOfInputs) {
    const struct {
        int (*function)(u32, char*, u32);
        u32 value;
        const char* text;
    } cases[] = {
        {gpi_state_text, 0x88, "GPI 1 active"},
        {gpi_state_text, 0x8C, "GPIs 1 2 active"},
        {gpi_state_text, 0x8F, "GPIs 1 2 3 4 active"},
        {gpi_state_text, 0x80, "GPIs inactive"},
        {gpi_state_text, 4, "No open subtitles"},
        {gpi_state_text, 7, ""},
        {gpi_state_text, 127, ""},
        {cgms_aps_text, 0, ""},
        {cgms_aps_text, 0x1B, "No copy: PSP; SB=Off ASB"},
        {cgms_aps_text, 0x16, "One copy"},
        {cgms_aps_text, 0x01, "Copy ASB"},
        {format_min_sec, 5u << 24 | 59 << 18, "59:05"},
        {format_min_sec, 0, ""},
        {format_hour_min_sec, 7 << 12 | 23 << 6 | 9, "23:07:09"},
        {format_hour_min_sec, 0, ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(text([&](char* b, u32 n) { return c.function(c.value, b, n); }), c.text) << c.value;
    }
}

TEST(MetadataText, TimesOnLine21) {
    // These flags sit in the gaps between the fields that time() packs: T above the month, Z below
    // the day, L below the hour and D below the minute.
    enum : u32 { T = 1 << 12, Z = 1 << 13, L = 1 << 19, D = 1 << 25 };
    const auto time = [](u32 minute, u32 hour, u32 day, u32 month) {
        return minute << 26 | hour << 20 | day << 14 | month << 8;
    };
    const struct {
        int (*function)(const u8*, char*, u32);
        u32 word;
        u8 last;
        const char* text;
    } cases[] = {
        {xds_time_text, time(30, 23, 9, 12) | T, 0, "23:30 Dec 9  T"},
        {xds_time_text, time(5, 7, 31, 1), 0, "7:05 Jan 31 "},
        {xds_time_text, time(0, 0, 0, 13), 0, "0:00 INV 0 "},
        {xds_time_text, 0, 0, ""},
        {xds_program_id_text, time(59, 23, 31, 12) | D | L | Z | T | 7 << 5 | 17, 0x80,
         "23:59 Sat Dec 31 2025 DLZ"},
        {xds_program_id_text, time(1, 2, 3, 4) | 1 << 5 | 31, 0, "2:01 Sun Apr 3 2052 "},
        {xds_program_id_text, time(0, 0, 0, 15), 0, "0:00 INV INV 0 1990 "},
        {xds_program_id_text, 0, 0x80, "0:00 INV INV 0 1991 "},
        {xds_program_id_text, 0, 0x7F, ""},
        {xds_time_zone_text, 0, 0x65, "5 D"},
        {xds_time_zone_text, 0, 0x45, "5"},
        {xds_time_zone_text, 0, 0x25, ""},
    };
    for (const auto& c : cases) {
        u8 bytes[5];
        store_be32(bytes, c.word);
        bytes[4] = c.last;
        EXPECT_EQ(text([&](char* b, u32 n) { return c.function(bytes, b, n); }), c.text);
    }
}

TEST(MetadataText, VideoIndex) {
    const struct {
        int (*function)(u32, const char**);
        u32 value;
        const char* text;
    } cases[] = {
        {vi_system_text, 0x8500, "525 16:9"},       {vi_system_text, 0x0500, ""},
        {vi_system_text, 0xC500, "CRC Err"},        {vi_afd_text, 0xA000, "AFD:  reserved"},
        {vi_aspect_code_text, 0xBC00, "16:9_7"},    {vi_colour_system_text, 0x8080, "SECAM"},
        {vi_colour_system_text, 0x80F0, "No Info"}, {vi_sampling_text, 0x800E, "4:2:2:4 single"},
    };
    for (const auto& c : cases) {
        const char* text = nullptr;
        EXPECT_EQ(c.function(c.value, &text), int(strlen(c.text)));
        EXPECT_STREQ(text, c.text) << c.value;
    }
}

TEST(MetadataText, NamesByIndex) {
    const struct {
        const char* (*function)(u32);
        u32 last;
        const char* text;
    } cases[] = {
        {video_standard_text, 87, "720p/25"},
        {audio_data_type_text, 15, "EAC3"},
        {wss_text, 15, "625 16:9"},
        {aspect_info_text, 11, "16:9 /w 4:3 protect"},
    };
    for (const auto& c : cases) {
        EXPECT_STREQ(c.function(c.last), c.text);
        EXPECT_EQ(c.function(c.last + 1), nullptr);
        // The index must be compared as unsigned; as -1 it would pass a check against the last
        // entry and read before the table.
        EXPECT_EQ(c.function(0xFFFFFFFF), nullptr);
    }
    EXPECT_STREQ(video_standard_text(64), "1080p(W)/30");
    // Bit 0 tells a 16:9 picture from a 4:3 one and the format code is above it, so code 10 shows
    // as 1010.
    EXPECT_STREQ(afd_text(8 << 1 | 1), "16.9 full format");
    EXPECT_STREQ(afd_text(8 << 1), "4:3 full format");
    EXPECT_STREQ(afd_code_text(10 << 1 | 1), "16:9  1010");
    EXPECT_STREQ(afd_code_text(0xE0), "");
}

TEST(MetadataText, DatesAgreeWithTheHost) {
    // The step is a second less than a day, so no date is skipped and the time of day shifts with
    // each step. The counter has 64 bits because a 32-bit one would wrap and never exceed the
    // limit.
    for (u64 seconds = 0; seconds <= 0xFFFFFFFF; seconds += 86399) {
        const u32 since_1970 = u32(seconds);
        tm fields;
        ASSERT_EQ(seconds_to_datetime(&since_1970, &fields), 0);
        const time_t host_time = time_t(seconds);
        ::tm host;
        gmtime_r(&host_time, &host);
        ASSERT_EQ(fields.tm_sec, host.tm_sec) << seconds;
        ASSERT_EQ(fields.tm_min, host.tm_min) << seconds;
        ASSERT_EQ(fields.tm_hour, host.tm_hour) << seconds;
        ASSERT_EQ(fields.tm_mday, host.tm_mday) << seconds;
        ASSERT_EQ(fields.tm_mon, host.tm_mon) << seconds;
        ASSERT_EQ(fields.tm_year, host.tm_year) << seconds;
        // The weekday, the day of the year and the summer time flag aren't computed but set to 0.
        ASSERT_EQ(fields.tm_wday | fields.tm_yday | fields.tm_isdst, 0) << seconds;
    }
}

}  // namespace
}  // namespace mv

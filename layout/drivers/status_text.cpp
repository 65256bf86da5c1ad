#include "layout/drivers/status_text.h"

#include "bsp/time/calendar.h"
#include "layout/drivers/driver_settings.h"
#include "lib/util/format.h"
#include "lib/util/metadata/metadata_text.h"
#include "lib/util/unicode/ustr.h"
#include "libvisin/audio/audio_input.h"
#include "libvisin/input_objects.h"
#include "zyk/clock.h"

namespace mv {

namespace {

// What a row works with. Each way of giving a text answers whether there is one.
struct Item {
    const input_status_t& s;
    u32 input;
    u32 n;  // the row's number within its kind
    CodeLatch& latch;
    StatusText& out;

    const visin::VideoInput& video() const { return video_input_of(input); }

    bool chars(const char* text) { return text && (out.setBytes(text), true); }
    template <u32 N>
    bool field(const char (&text)[N]) {
        out.setBytes(text, N);
        return true;
    }
    template <u32 N>
    bool field(const u32 (&codes)[N]) {
        out.set(codes, u32_array_length(codes, N));
        return true;
    }

    template <class Fill, class... A>
    bool filled(Fill fill, const A&... values) {
        char text[128];
        return fill(values..., text, sizeof text) >= 0 && chars(text);
    }

    template <u32 MOST = StatusText::MAX_LENGTH, class... A>
    bool print(format_text<A...> format, A... values) {
        char text[MOST + 1];
        ksnprintf(text, sizeof text, format, values...);
        return field(text);
    }

    bool videoIndex(int (*lookUp)(u32, const char**)) {
        const char* text = nullptr;
        lookUp(s.videoIndex, &text);
        return chars(text);
    }

    // Without a separator for the field, neither it nor the frames are shown.
    bool packedTime(u32 time, char separator = 0) {
        const u32 hours = time >> 24 & 31, minutes = time >> 16 & 63, seconds = time >> 8 & 63;
        if (!separator) return print("%02u:%02u:%02u", hours, minutes, seconds);
        return print("%02u:%02u:%02u.%02u%c%1u", hours, minutes, seconds, time & 63, separator,
                     time >> 7 & 1);
    }

    // ---- Audience codes, of the kind `n`

    template <class Code>
    bool holds(const Code& code, u8 type) {
        constexpr u32 SHOWN_SECONDS = 20;
        const u64 now = uptime_s();
        if (code.code != 0 && code.valid && code.kind == n && code.time != latch.time)
            latch = {code.time, u16(code.code), type, now};
        if (now - latch.uptime > SHOWN_SECONDS) latch.code = 0;
        return latch.code != 0;
    }

    bool datedCode(const char* prefix, u32 since1970, const char* suffix) {
        tm t;
        seconds_to_datetime(&since1970, &t);
        return print("%s %d %02d/%2d/%4d %02d:%02d:%02d %s", prefix, latch.code, t.tm_mon + 1, t.tm_mday,
                     t.tm_year + 1900, t.tm_hour, t.tm_min, t.tm_sec, suffix);
    }

    bool naes(const char* prefix) {
        constexpr u32 YEAR_1995 = 788'918'400, DAYLIGHT = 1u << 31;
        if (!holds(s.naes, 0)) return chars(prefix);
        return datedCode(prefix, YEAR_1995 + (latch.time & ~DAYLIGHT), latch.time & DAYLIGHT ? "D" : "S");
    }

    bool watermark(const char* prefix) {
        constexpr u32 YEAR_2010 = 1'262'304'000;
        constexpr const char* TYPES[] = {"S", "D", "TIC", "BRK"};
        if (!holds(s.watermark, s.watermark.type)) return chars(prefix);
        return datedCode(prefix, YEAR_2010 + latch.time, TYPES[latch.type & 3]);
    }
};

bool never(Item&) { return false; }
bool audioType(Item& i) {
    return i.chars(audio_data_type_text(i.video().getAudioInput()->getNonPcmType(i.n)));
}
bool loudness12(Item& i) { return i.print("%d LKFS", i.s.loudness12[i.n]); }
bool loudness34(Item& i) { return i.print("%d LKFS", i.s.loudness34[i.n]); }
bool rating(Item& i) {
    const auto [system, level, flags] = i.s.contentAdvisory;
    return i.filled(rating_text, system, level, flags);
}

struct StatusMode {
    const char* name;
    bool (*text)(Item&);
    u32 n = 0;
};

// Despite their names, xds_program_id_text is that of the time of day and xds_time_text that of a programme.
// clang-format off
constexpr StatusMode MODES[] = {
    {"vid_std",          [](Item& i) { return i.chars(video_standard_text(i.s.videoStandard)); }},
    {"vitc",             [](Item& i) { return i.field(i.s.vitcText); }},
    {"vpid",             [](Item& i) { return i.print("VPID %08X", i.video().getPayloadId()); }},
    {"src_id",           never},
    {"prog_rating",      rating},
    {"network_name",     [](Item& i) { return i.field(i.s.networkName); }},
    {"call_letters",     [](Item& i) { return i.field(i.s.callLetters); }},
    {"prog_name",        [](Item& i) { return i.field(i.s.programName); }},
    {"prog_len",         [](Item& i) { return i.filled(format_min_sec, i.s.programLength); }},
    {"time_in_show",     [](Item& i) { return i.filled(format_hour_min_sec, i.s.programLength); }},
    {"time_of_day",      [](Item& i) { return i.filled(xds_program_id_text, i.s.timeOfDay); }},
    {"time_zone",        [](Item& i) { return i.filled(xds_time_zone_text, i.s.timeOfDay); }},
    {"tsid",             [](Item& i) { return i.s.tsid ? i.print("%d", s16(i.s.tsid)) : i.chars(""); }},
    {"cgms-a",           [](Item& i) { return i.filled(cgms_aps_text, i.s.cgmsA); }},
    {"prog_id",          [](Item& i) { return i.filled(xds_time_text, i.s.programId); }},
    {"eac3_1-2",         audioType, 0},
    {"eac3_3-4",         audioType, 1},
    {"eac3_5-6",         audioType, 2},
    {"eac3_7-8",         audioType, 3},
    {"eac3_9-10",        audioType, 4},
    {"eac3_11-12",       audioType, 5},
    {"eac3_13-14",       audioType, 6},
    {"eac3_15-16",       audioType, 7},
    {"loudness_g12_p1",  loudness12, 0},
    {"loudness_g12_p2",  loudness12, 1},
    {"loudness_g12_p3",  loudness12, 2},
    {"loudness_g12_p4",  loudness12, 3},
    {"loudness_g12_p5",  loudness12, 4},
    {"loudness_g12_p6",  loudness12, 5},
    {"loudness_g12_p7",  loudness12, 6},
    {"loudness_g12_p8",  loudness12, 7},
    {"loudness_g34_p1",  loudness34, 0},
    {"loudness_g34_p2",  loudness34, 1},
    {"loudness_g34_p3",  loudness34, 2},
    {"loudness_g34_p4",  loudness34, 3},
    {"loudness_g34_p5",  loudness34, 4},
    {"loudness_g34_p6",  loudness34, 5},
    {"loudness_g34_p7",  loudness34, 6},
    {"loudness_g34_p8",  loudness34, 7},
    {"wss_afd_1",        [](Item& i) { return i.chars(wss_text(i.s.wssAfd[0])); }},
    {"wss_afd_2",        [](Item& i) { return i.chars(aspect_info_text(i.s.wssAfd[1])); }},
    {"wss_afd_3",        [](Item& i) { return i.filled(gpi_state_text, i.s.wssAfd[2]); }},
    {"vid_type",         [](Item& i) { return i.videoIndex(vi_system_text); }},
    {"aspect_ratio",     [](Item& i) { return i.videoIndex(vi_afd_text); }},
    {"colour_fmt",       [](Item& i) { return i.videoIndex(vi_colour_system_text); }},
    {"samp_method",      [](Item& i) { return i.videoIndex(vi_sampling_text); }},
    {"ar_and_afd_num",   [](Item& i) { return i.videoIndex(vi_aspect_code_text); }},
    {"smpte_asp_ratio",  [](Item& i) { return i.chars(afd_text(i.s.wssAfd[0])); }},
    {"smpte_afd_code",   [](Item& i) { return i.chars(afd_code_text(i.s.wssAfd[0])); }},
    {"amol_1_min",       never},
    {"amol_2_min",       never},
    {"amol_1_max",       never},
    {"amol_2_max",       never},
    {"naes_pc",          [](Item& i) { return i.naes("PC:"); }, 0},
    {"naes_fd",          [](Item& i) { return i.naes("FD:"); }, 2},
    {"naes_wm_pc",       [](Item& i) { return i.watermark("NWPC:"); }, 0},
    {"naes_wm_fd_1",     [](Item& i) { return i.watermark("NWFD1:"); }, 1},
    {"naes_wm_fd_2",     [](Item& i) { return i.watermark("NWFD2:"); }, 2},
    {"naes_wm_fd_3",     [](Item& i) { return i.watermark("NWFD3:"); }, 3},
    {"dc_clip_name",     [](Item& i) { return i.field(i.s.clip.clipName); }},
    {"dc_clip_id",       [](Item& i) { return i.print<7>("%u", i.s.clip.clipId); }},
    {"dc_cnt_down_time", [](Item& i) { return i.packedTime(i.s.clip.countDown, '.'); }},
    {"dc_time_of_day",   [](Item& i) { return i.packedTime(i.s.clip.timeOfDay); }},
    {"dc_timecode",      [](Item& i) { return i.packedTime(i.s.clip.timeCode, ':'); }},
    {"dc_play_status",   [](Item& i) { return i.print<7>("%d %%", i.s.clip.playStatus); }},
    {"dc_ctrl_status",   [](Item& i) { return i.chars(i.s.clip.controlStatus & 1 ? "ON" : "OFF"); }},
    {"dc_playlist_name", [](Item& i) { return i.field(i.s.clip.playlistName); }},
    {"dc_play_time_rem", [](Item& i) { return i.packedTime(i.s.clip.timeRemaining, '.'); }},
    {"dc_clip_num",      [](Item& i) { return i.print("%4u of %4u", i.s.clip.clipNumber, i.s.clip.clipCount); }},
};
// clang-format on
static_assert(std::size(MODES) == NUM_STATUS_MODES);

}  // namespace

u32 statusModeFromName(const char* name) {
    u32 mode = 0;
    while (mode < NUM_STATUS_MODES && std::strcmp(MODES[mode].name, name) != 0) ++mode;
    return mode;
}

const char* statusModeName(u32 mode) { return mode < NUM_STATUS_MODES ? MODES[mode].name : nullptr; }

bool statusText(u32 mode, u32 input, const input_status_t& status, CodeLatch& latch, StatusText& out) {
    if (mode >= NUM_STATUS_MODES) return false;
    Item item = {status, input, MODES[mode].n, latch, out};
    return MODES[mode].text(item);
}

}  // namespace mv

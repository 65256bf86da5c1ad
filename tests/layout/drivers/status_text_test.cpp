#include "layout/drivers/status_text.h"

#include <cstring>
#include <map>

#include "layout/drivers/driver_settings.h"
#include "libvisin/audio/audio_input.h"
#include "tests/libvisin/inputs_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

constexpr u32 INPUT = 2;
const std::string KEPT = "(the label keeps its text)";

std::string text_of(const std::string& mode, const input_status_t& status, CodeLatch&& latch = {}) {
    StatusText item;
    if (!statusText(statusModeFromName(mode.c_str()), INPUT, status, latch, item)) return KEPT;
    return {item.codes, item.codes + item.length};
}

// Every field differs from its neighbours, and every text fills its place.
input_status_t full_status() {
    input_status_t s = {};
    s.videoStandard = 4;
    std::fill_n(s.vitcText, 16, '7');
    s.wssAfd[0] = 5;
    s.wssAfd[1] = 4;
    s.wssAfd[2] = 128 + 9;
    s.contentAdvisory[0] = 1;
    s.contentAdvisory[1] = 5;
    s.contentAdvisory[2] = 6;
    s.videoIndex = 0x8000 | 3 << 11 | 2 << 8 | 6 << 4 | 2;
    s.programLength = 30 << 24 | 1 << 18 | 12 << 12 | 2 << 6 | 45;
    s.tsid = 32769;
    std::memcpy(s.callLetters, "WXYZ12", 6);
    s.programId[0] = 15 << 2;
    s.programId[1] = 9 << 4;
    s.programId[2] = 3 << 6 | 7;
    s.timeOfDay[0] = 20 << 2;
    s.timeOfDay[4] = 64 | 5;
    s.cgmsA = 2 << 3;
    std::fill_n(s.networkName, 32, 'n');
    std::fill_n(s.programName, 32, 'p');
    for (s16 n = 0; n < 8; ++n) {
        s.loudness12[n] = s16(-20 - n);
        s.loudness34[n] = s16(-30 - n);
    }
    s.clip = {"clip", 123456789, 0xE1C2C38A, 0x04050607, 0x173B3AFF, -32768, 3, "list", 0x00000901, 12, 2};
    return s;
}

TEST_F(InputsTest, EachStatusModeShowsItsOwnField) {
    run_inputs([] {
        std::map<std::string, std::string> expected = {
            {"vid_std", "1080i/50"},
            {"vitc", std::string(16, '7')},
            {"vpid", "VPID 0589C001"},
            {"prog_rating", "TV-14:V S"},
            {"network_name", std::string(32, 'n')},
            {"call_letters", "WXYZ12"},
            {"prog_name", std::string(32, 'p')},
            {"prog_len", "1:30"},
            {"time_in_show", "2:12:45"},
            {"time_of_day", "0:20 INV INV 0 1990 "},
            {"time_zone", "5"},
            {"tsid", "-32767"},
            {"cgms-a", "One copy"},
            {"prog_id", "9:15 Jul 3 "},
            {"wss_afd_1", "14:9 ltbox top"},
            {"wss_afd_2", "Film mode"},
            {"wss_afd_3", "GPIs 1 4 active"},
            {"vid_type", "625 4:3"},
            {"aspect_ratio", "14:9"},
            {"colour_fmt", "PAL"},
            {"samp_method", "4:2:2"},
            {"ar_and_afd_num", "4:3_3"},
            {"smpte_asp_ratio", "16:9 full format"},
            {"smpte_afd_code", "16:9  0010"},
            {"naes_pc", "PC:"},
            {"naes_fd", "FD:"},
            {"naes_wm_pc", "NWPC:"},
            {"naes_wm_fd_1", "NWFD1:"},
            {"naes_wm_fd_2", "NWFD2:"},
            {"naes_wm_fd_3", "NWFD3:"},
            {"dc_clip_name", "clip"},
            {"dc_clip_id", "1234567"},
            {"dc_cnt_down_time", "01:02:03.10.1"},
            {"dc_timecode", "04:05:06.07:0"},
            {"dc_time_of_day", "23:59:58"},
            {"dc_play_status", "-32768 "},
            {"dc_ctrl_status", "OFF"},
            {"dc_playlist_name", "list"},
            {"dc_play_time_rem", "00:00:09.01.0"},
            {"dc_clip_num", "   3 of   12"},
        };
        for (const char* mode : {"src_id", "amol_1_min", "amol_2_min", "amol_1_max", "amol_2_max"})
            expected[mode] = KEPT;
        const char* const types[] = {"AC3",        "Time Stamp",      "Reserved", "MPEG1 L1",
                                     "MPEG1 L2/3", "MPEG2+Extension", "MPEG2 L1", "MPEG2 L2/3"};
        for (int n = 0; n < 8; ++n) {
            using std::to_string;
            video_input(INPUT).getAudioInput()->setNonPcmStatus(n, true, 3 + n);
            expected["eac3_" + to_string(2 * n + 1) + "-" + to_string(2 * n + 2)] = types[n];
            expected["loudness_g12_p" + to_string(n + 1)] = to_string(-20 - n) + " LKFS";
            expected["loudness_g34_p" + to_string(n + 1)] = to_string(-30 - n) + " LKFS";
        }
        video_input(INPUT).ancillary()->payloadId = 0x0589C001;

        input_status_t status = full_status();
        EXPECT_EQ(expected.size(), NUM_STATUS_MODES);
        for (const auto& [mode, text] : expected) EXPECT_EQ(text_of(mode, status), text) << mode;

        status.tsid = 0;
        status.videoStandard = 500;
        status.wssAfd[0] = 16;
        EXPECT_EQ(text_of("tsid", status), "");
        for (const char* mode : {"vid_std", "wss_afd_1", "no such mode"})
            EXPECT_EQ(text_of(mode, status), KEPT);
    });
}

TEST_F(InputsTest, AnAudienceCodeStaysForTwentyOneSeconds) {
    run_inputs([] {
        input_status_t status = {};
        CodeLatch latch;
        const auto shown = [&] { return text_of("naes_pc", status, std::move(latch)); };
        for (const naes_status_t ignored : {naes_status_t{9, 77, 1, 2}, {9, 77, 0, 0}, {9, 0, 1, 0}}) {
            status.naes = ignored;
            EXPECT_EQ(shown(), "PC:");
        }

        status.naes = {1u << 31 | 86400, 77, 1, 0};
        EXPECT_EQ(shown(), "PC: 77 01/ 2/1995 00:00:00 D");
        sleep_ms(20'000);  // the same code goes on arriving
        EXPECT_EQ(shown(), "PC: 77 01/ 2/1995 00:00:00 D");
        sleep_ms(1'000);
        EXPECT_EQ(shown(), "PC:");
        EXPECT_EQ(shown(), "PC:");

        status.naes = {3661, 78, 1, 0};
        shown();
        status.naes = {};
        EXPECT_EQ(shown(), "PC: 78 01/ 1/1995 01:01:01 S");

        status.naes = {60, 5, 1, 2};
        EXPECT_EQ(text_of("naes_fd", status), "FD: 5 01/ 1/1995 00:01:00 S");
        status.watermark = {40 * 86400, 9, 1, 2, 7};
        EXPECT_EQ(text_of("naes_wm_fd_2", status), "NWFD2: 9 02/10/2010 00:00:00 BRK");
        EXPECT_EQ(text_of("naes_wm_fd_1", status), "NWFD1:");
    });
}

}  // namespace
}  // namespace mv

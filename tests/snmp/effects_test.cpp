// What the agent's requests do to a running card.
#include <functional>
#include <random>

#include "board/fpga/fpga.h"
#include "board/fpga/inputs/input_signal.h"
#include "board/fpga/outputs/fpga_encoders.h"
#include "board/fpga/spartan.h"
#include "layout/layout_mgr.h"
#include "layout/objects/label_obj.h"
#include "lib/dp/tav_dp.h"
#include "lib/output/display_output.h"
#include "lib/output/ip/tav_udpip_encap.h"
#include "libvisin/audio/audio_input.h"
#include "libvisin/video_input.h"
#include "snmp/handlers.h"
#include "sw/sdi/input_table.h"
#include "tests/support/controlled_card.h"
#include "tools/agent.h"

namespace mv {

using namespace std::string_literals;
using namespace tools;

TEST_F(ControlledCard, TalkReadsAndSetsByNameOrNumber) {
    const std::pair<Words, const char*> dialogue[] = {
        {{"get", "fpga0Temperature"}, "400\n"},
        {{"get", "55"}, "400\n"},
        {{"get", "videoResolution", "15"}, "-\n"},
        {{"get", "videoBitRate", "1"}, "59\n"},
        {{"get", "dataPortSpeed", "11", "1"}, "10G\n"},
        {{"set", "outputTSBitRate", "1", "100000"}, ""},
        {{"get", "encVideoBitRate", "1"}, "60000\n"},
        {{"get", "layout", "0"}, "refused: The agent may not read layout."},
        {{"set", "55", "1"}, "refused: The agent may not set fpga0Temperature."},
        {{"set", "warnRegion", "0", "-1"}, "refused: warnRegion takes -40 to -2."},
        {{"get", "58"}, "refused: There is no object 58."},
        {{"get", "84", "12", "0"},
         "refused: dataPortSpeed has these indexes, each from 0 to below its size: card 12, sub 2."},
        {{"objects", "BOARD"},
         " 57  boardTemperature                                                   number                    "
         "get\n"},
    };
    start([&] {
        for (const auto& [command, answer] : dialogue) EXPECT_EQ(talk(command), answer);
        snmp_facade::snmp_debug_prints_toggle();
        clear_console();
        talk({"set", "549", "0", "10"});
        talk({"set", "dataIPAddress", "1", "1", "300.1.1.1"});
        talk({"set", "dolbyEChannelOverride2", "3", "2"});
        EXPECT_EQ(lines(),
                  "snmp_set_scte104BreakEndDurationReset input:0 val:10 \nsetDataIPAddress: 1 1 300.1.1.1\n"
                  "Invalid IP address\nsetDolbyEChannelOverride: 3(1) 2\n");
    });
}

TEST_F(ControlledCard, SetsReachLabelsOutputsAndStreams) {
    start([&] {
        const auto label = [](u32 id) {
            const auto& text = objectAs<LabelObj>(LayoutMgr::findObject(0, id))->getText();
            return std::string(text.codes, text.codes + text.length);
        };
        show(
            "'1':{'type':'video','width':320,'height':180,'src':3,'children':{"
            "'2':{'type':'label','width':200,'height':30,'data':{'type':'input_name'}}}},"
            "'3':{'type':'label','y':200,'width':200,'height':30,'data':{'type':'sntp_time'}}");
        wall();
        EXPECT_NE(label(3), "disabled");
        talk({"set", "inputName", "2", "Crane"});
        talk({"set", "100", "0"});
        wall();
        EXPECT_EQ(label(2), "Crane");
        EXPECT_EQ(label(3), "disabled");

        talk({"set", "outputResolution", "1", "1"});
        talk({"set", "outputRefreshRate", "1"});
        sleep_ms(500);  // for the new clock
        sleep_s(2);
        EXPECT_EQ(wall(1).height, 1080u);
        EXPECT_EQ(output_frame_rate_num(), 50'000u);

        talk({"set", "hDRGamut", "0", "2"});
        talk({"set", "hDRRedY", "0", "3000"});
        talk({"set", "hDRRedX", "0", "6400"});
        const u64 red = board::fpga_registers(0).written(0x8200 + 27);
        EXPECT_EQ(std::minmax(u16(red), u16(red >> 16)), std::minmax<u16>(15'000, 32'000)) << std::hex << red;
        u32 x, y;
        TAVDP::getInstance(0).get_dp_hdr_metadata_config(HDR_RED, &x, &y);
        EXPECT_EQ(std::pair(x, y), std::pair(32'000u, 15'000u));

        TAVDP::getInstance(1).disable_video(true);
        talk({"set", "hDRInfoframe", "1", "1"});
        EXPECT_EQ(board::fpga_registers(1).written(0x8200 + 25), 0x9BAA2134u)
            << "the gamut that it had all along";
        talk({"set", "hDRInfoframe", "1", "0"});
        EXPECT_EQ(board::fpga_modules(1).written(0x30 << 16) & 7, 7u) << "the output stays disabled";

        TAVUDPIPEncap::get(5)->init(0, 5, 5);
        talk({"set", "destinationIPAddress", "2", "1", "239.1.2.3"});
        TAVUDPIPEncap::get(5)->commitHeader(0);
        const std::string header = board::encapsulator_header(0, 5, 0);
        EXPECT_EQ(header.substr(0, 6) + header.substr(30, 4), "\1\0\x5E\1\2\3\xEF\1\2\3"s);
    });
}

TEST_F(ControlledCard, SetsReachAnInputsSettingsInTheirOwnCoding) {
    start([] {
        const visin::VideoInput& video = *visin_input_table()->get(20);
        const visin::VideoSettings& picture = video.settings();
        const visin::AudioSettings& sound = video.getAudioInput()->settings();
        const struct {
            const char *object, *value;
            std::function<s32()> read;
            s32 stored;
        } rows[] = {
            {"aspectRatioControl", "2", [&] { return picture.aspectMode; }, 2},
            {"aspectRatioAdjust", "3", [&] { return picture.aspectSource; }, 3},
            {"desiredVideoType", "7", [&] { return video.getExpectedStandard(); }, 7},
            {"captionDecodeService", "4", [&] { return picture.ccChanDecHD; }, 4},
            {"captionDecodeService", "5", [&] { return picture.ccChanDecHD; }, 10},
            {"wstPageNumber", "257", [&] { return video.getParam(); }, 257},
            {"levelBarType", "0", [&] { return sound.digital.levelBarType; }, 6},
            {"ppmType", "2", [&] { return sound.digital.ppmType; }, 3},
            {"dolbyEPair", "3", [&] { return sound.dolbyEPair; }, 2},
            {"dolbyEChannelOverride2", "4", [&] { return sound.dolbyEGroup[1]; }, 3},
            {"audioGroupType2", "9", [&] { return sound.loudnessAudType[1]; }, 9},
        };
        for (const auto& row : rows) {
            EXPECT_EQ(talk({"set", row.object, "20", row.value}), "");
            EXPECT_EQ(row.read(), row.stored) << row.object;
        }
        char address[16];
        for (const char* text : {"10.1.2.3", "300.1.1.1"}) talk({"set", "inputIPAddress", "20", "1", text});
        snmp_facade::getInputIPAddress(20, 1, address, sizeof address);
        EXPECT_STREQ(address, "10.1.2.3\n");
    });
}

TEST_F(ControlledCard, AlarmsRiseAndFallInTheirTables) {
    start([] {
        const auto raised = [](unsigned table, const std::string& before) {
            const std::string now = alarm_table(peer(), table);
            std::vector<size_t> entries;
            for (size_t k = 0; k < now.size(); ++k)
                if (now[k] != before[k]) entries.push_back(k);
            return entries;
        };
        using Entries = std::vector<size_t>;
        board::input_signal_set("all on 1080i50 moving audio=-26,-26");
        sleep_s(15);
        talk({"set", "videoLossDurationReset", "4", "2"});
        talk({"set", "audioSilenceDuration", "1", "20", "2"});
        talk({"set", "audioSilenceDurationReset", "1", "20", "2"});
        talk({"set", "videoBlackDuration", "6", "140"});
        for (const char* channel : {"0", "1"}) talk({"set", "audioLossDuration", channel, "4", "300"});
        sleep_ms(200);  // a count of frames starts anew with the next good one
        const std::string video = alarm_table(peer(), 501), audio = alarm_table(peer(), 505);

        for (const char* signal : {"5 off", "21 audio=-26,-90", "7 black"}) board::input_signal_set(signal);
        sleep_ms(3800);
        EXPECT_EQ(raised(501, video), (Entries{4 * 4 + 0, 4 * 6 + 1}));
        EXPECT_EQ(raised(505, audio), (Entries{60 * 20 + 21}));
        EXPECT_NE(talk({"alarms"}).find("input 21, table 505, index 21: audio silence, channel 2\n"),
                  std::string::npos);

        for (const char* signal : {"5 on", "21 audio=-26,-26"}) board::input_signal_set(signal);
        sleep_ms(1500);
        EXPECT_TRUE(alarm_table(peer(), 501)[4 * 4] && alarm_table(peer(), 505)[60 * 20 + 21]);
        sleep_ms(1200);
        EXPECT_FALSE(alarm_table(peer(), 501)[4 * 4] || alarm_table(peer(), 505)[60 * 20 + 21]);
        EXPECT_EQ(alarm_table(peer(), 501)[4 * 6 + 2], 1) << "black, later than the 42 frames of a new card";
    });
}

TEST_F(ControlledCard, LocksToAReferenceWhileTheOutputsHaveItsRate) {
    constexpr u32 FIELDS_OF_50_HZ = 11300;
    const auto genlock = [] {
        sleep_ms(500);
        return talk({"get", "genlockReferencePresent"}) + talk({"get", "genlockReferenceStandard"}) +
               talk({"get", "genlockLocked"});
    };
    start([&] {
        EXPECT_EQ(genlock(), "0\nUNKNOWN\n0\n");
        board::connect_reference(1, FIELDS_OF_50_HZ);
        EXPECT_EQ(genlock(), "1\nPAL\n0\n");
        talk({"set", "outputRefreshRate", "1"});
        sleep_ms(500);  // for the new clock
        EXPECT_EQ(genlock(), "1\nPAL\n1\n");
        board::connect_reference(1, 0);
        EXPECT_EQ(genlock(), "0\nUNKNOWN\n0\n");
    });
}

TEST_F(ControlledCard, TheStatusThreadReportsALinkAndMovesAStreamToItsPort) {
    constexpr u32 FIRST_LINKS_FAULTS = 0x20000, PORTS_OF_STREAMS = 55;
    start([] {
        EXPECT_EQ(talk({"alarms"}).find("link down"), std::string::npos);
        board::fpga_registers(0).show(FIRST_LINKS_FAULTS, 2);
        talk({"set", "inputPortSelect", "3", "2"});
        sleep_s(4);  // the modules' bytes take most of a pass
        EXPECT_NE(talk({"alarms"}).find("port 1, table 507, index 0: link down\n"), std::string::npos)
            << talk({"alarms"});
        EXPECT_EQ(board::fpga_registers(0).written(PORTS_OF_STREAMS), 1u << 3);
    });
}

TEST_F(ControlledCard, CutAndRandomRequestsDoNoHarm) {
    start([] {
        const auto result = [](const std::string& request) {
            const std::string reply = peer().ask(VARID_CHANNEL, request);
            EXPECT_EQ(reply.size(), 521u);
            return std::pair(int(s8(reply[1])), reply.substr(7, 2));
        };
        const std::string set_layout = "\1\0\7\0\xC9\0\0"s;
        EXPECT_EQ(result(set_layout + "\0\4\0\0\0\3"s), std::pair(0, "\0\5"s));
        EXPECT_EQ(result(set_layout + "\0\5\0\0\0\1"s).first, -2);
        EXPECT_EQ(result(set_layout + "\0\3\0\0\0"s).first, -2);
        EXPECT_EQ(result(set_layout).first, -1);
        EXPECT_EQ(snmp_facade::getLayout(0), 3u);
        EXPECT_EQ(result("\0\0\0\0\x3A\0\0\xFF\xFF"s), std::pair(-1, "\2\0"s));
        EXPECT_EQ(result("\1\0\0\0\x97\0\0\x0F\0"s + std::string(0xF00, 'n')), std::pair(0, "\2\0"s));
        EXPECT_EQ(peer().ask(VARID_CHANNEL, "\2abc"), "\2abc");
        const std::string no_table = big_endian(517, 8) + "unchanged";
        EXPECT_EQ(peer().ask(TRAP_CHANNEL, no_table), no_table);

        std::mt19937 random(1);
        for (int round = 0; round < 1500; ++round) {
            const bool trap = round % 8 == 0;
            std::string message = trap ? big_endian(500 + random() % 21, 8)
                                       : big_endian(random() % 2 << 16, 3) + big_endian(random() % 600, 2) +
                                             big_endian(random() % 80, 2) + big_endian(4, 2) +
                                             big_endian(random() % 9, 4);
            if (random() % 3 == 0) message[random() % message.size()] = char(random());
            if (random() % 3 == 0) message.resize(1 + random() % (random() % 4 ? 16 : 4096), 'x');
            peer().ask(trap ? TRAP_CHANNEL : VARID_CHANNEL, message);
        }
        EXPECT_EQ(talk({"get", "55"}), "400\n");
    });
}

}  // namespace mv

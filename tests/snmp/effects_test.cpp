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
#include "lib/j2k/encoder/j2k_encoder.h"
#include "lib/output/display_output.h"
#include "lib/output/ip/tav_udpip_encap.h"
#include "libvisin/audio/audio_input.h"
#include "libvisin/nielsen/nielsen_decoder.h"
#include "libvisin/video_input.h"
#include "mpeg2/mpeg2_ts_mgr.h"
#include "snmp/handlers.h"
#include "sw/sdi/input_table.h"
#include "sw/sources/input_scaler.h"
#include "tests/support/controlled_card.h"
#include "tools/agent.h"

namespace mv {

using namespace std::string_literals;
using namespace tools;

// The rows run in order against one card: outputTSBitRate has to be set to 100000 before
// encVideoBitRate can be expected to read 60000. An accepted set answers with an empty text, a get
// with its value and a newline, and a refusal has no newline. Index 12 of dataPortSpeed is the
// first one too many, as its first size is 12.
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
        // Makes the setters print their arguments. The console is cleared after it because the
        // comparison below is with the whole text.
        snmp_facade::snmp_debug_prints_toggle();
        clear_console();
        talk({"set", "549", "0", "10"});
        // The address is printed before it is rejected, so two lines are expected from this set.
        // In the line of the next one, the 2 that ends the object's name appears as index 1 in
        // brackets, counted from zero.
        talk({"set", "dataIPAddress", "1", "1", "300.1.1.1"});
        talk({"set", "dolbyEChannelOverride2", "3", "2"});
        EXPECT_EQ(lines(),
                  "snmp_set_scte104BreakEndDurationReset input:0 val:10 \nsetDataIPAddress: 1 1 300.1.1.1\n"
                  "Invalid IP address\nsetDolbyEChannelOverride: 3(1) 2\n");
    });
}

TEST_F(ControlledCard, SetsReachLabelsOutputsAndStreams) {
    start([&] {
        // The text belongs to the label, so it is copied into a string while the DisplayGuard is
        // still in scope.
        const auto label = [](u32 id) {
            const DisplayGuard display(0);
            const auto& text = objectAs<LabelObj>(LayoutMgr::findObject(0, id))->getText();
            return std::string(text.codes, text.codes + text.length);
        };
        // Label 2 shows the name of its parent's source, 3. Sources count from one and the agent's
        // indexes from zero, so it is inputName 2 that must change this label.
        show(
            "'1':{'type':'video','width':320,'height':180,'src':3,'children':{"
            "'2':{'type':'label','width':200,'height':30,'data':{'type':'input_name'}}}},"
            "'3':{'type':'label','y':200,'width':200,'height':30,'data':{'type':'sntp_time'}}");
        wall();
        // Checked before object 100 is set, so that the "disabled" found later must come from that
        // set.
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

        // Coordinates are stored times five: 6400 becomes 32000 and 3000 becomes 15000, which is
        // 0.64 and 0.30 in steps of 0.0001 and of 0.00002. Y is set before X, so a setter that
        // spoiled the other half of the register would show here.
        talk({"set", "hDRGamut", "0", "2"});
        talk({"set", "hDRRedY", "0", "3000"});
        talk({"set", "hDRRedX", "0", "6400"});
        const u64 red = board::fpga_registers(0).written(0x8200 + 27);
        // Sorting both halves accepts either order of x and y in the register; which is which is
        // settled by the metadata read below.
        EXPECT_EQ(std::minmax(u16(red), u16(red >> 16)), std::minmax<u16>(15'000, 32'000)) << std::hex << red;
        u32 x, y;
        TAVDP::getInstance(0).get_dp_hdr_metadata_config(HDR_RED, &x, &y);
        EXPECT_EQ(std::pair(x, y), std::pair(32'000u, 15'000u));

        // The video is disabled first to show that switching the infoframe on and then off does
        // not turn the output on again.
        TAVDP::getInstance(1).disable_video(true);
        talk({"set", "hDRInfoframe", "1", "1"});
        EXPECT_EQ(board::fpga_registers(1).written(0x8200 + 25), 0x9BAA2134u)
            << "the gamut that it had all along";
        talk({"set", "hDRInfoframe", "1", "0"});
        EXPECT_EQ(board::fpga_modules(1).written(0x30 << 16) & 7, 7u) << "the output stays disabled";

        // The encapsulator is initialised before the set, and the header is committed after it, so
        // that the bytes read from the board are those with the new address.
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
        // The value sent and the value stored are separate columns because many settings are
        // recoded, and not by one rule: captionDecodeService keeps 4 as 4 but turns 5 into 10,
        // levelBarType turns 0 into 6, and dolbyEPair turns 3 into 2.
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
        // The valid address goes first, so that reading it back proves that the invalid one left
        // it alone.
        for (const char* text : {"10.1.2.3", "300.1.1.1"}) talk({"set", "inputIPAddress", "20", "1", text});
        snmp_facade::getInputIPAddress(20, 1, address, sizeof address);
        EXPECT_STREQ(address, "10.1.2.3\n");
    });
}

// Each setter with an index and a value that no other place or row has.
TEST_F(ControlledCard, SetsReachOutputsEncodersAndDecodersInTheirPlaces) {
    start([] {
        // The rows reach two encapsulators: the destination objects with indexes 2 and 1 end at
        // port 5, channel 0, and the output objects with indexes 1 and 0 at port 0, channel 3.
        // Both ports must be initialised before a header is committed.
        for (const u32 port : {0, 5}) TAVUDPIPEncap::get(port)->init(0, port, port);
        MPEG2TSMgr& streams = MPEG2TSMgr::getInstance();
        streams.init();
        const auto reg = [](u32 index) { return s32(board::fpga_registers(0).written(index)); };
        // Commits the header, then reads a big-endian number from it: the bytes 0x13 and 0x8C give
        // 0x138C, which is 5004. Taking each byte as u8 keeps those from 0x80 up from becoming
        // negative and filling the higher bits.
        const auto header = [](u32 port, u32 channel, u32 at, u32 bytes) {
            TAVUDPIPEncap::get(port)->commitHeader(channel);
            s32 value = 0;
            for (const u8 byte : board::encapsulator_header(0, port, channel).substr(at, bytes))
                value = value << 8 | byte;
            return value;
        };
        // Offsets from the start of the Ethernet header: IP begins at 14, so its TTL is at 14 + 8
        // and its destination at 14 + 16. UDP begins at 34, with the destination port 2 bytes in
        // and the length 4 bytes in.
        enum : u32 { TTL = 22, DESTINATION = 30, UDP_PORT = 36, UDP_LENGTH = 38 };  // in a header
        enum : u32 { UNCOMPRESSED_PACKETS = 96, COMPRESSED_PACKETS = 97, ROUTES = 100 };
        // Records count from one, so index 20 of the Nielsen objects is record 21.
        const auto nielsen = [] { return nielsen_decoder().getSettingsRecord(21); };
        // Several registers hold one less than the value set: 3 packets per frame read as 2 in
        // bits 3 to 5, and audio select 5 as 4 from bit 2 up, with bit 1 set as well. The length
        // row has 8 bytes of UDP header and 6 transport packets of 188, together 1136. Rows for
        // the same object run in order, each read before the next set.
        const struct {
            Words words;
            std::function<s32()> read;
            s32 expected;
        } rows[] = {
            {{"outputRotation", "1", "2"}, [] { return display_output_rotation(1); }, 270},
            {{"outputAudioSelect", "2", "5"}, [&] { return reg(ROUTES + 1) & 0x7E; }, 4 << 2 | 2},
            {{"outTsPacketsPerFrame", "1", "3"}, [&] { return reg(UNCOMPRESSED_PACKETS) >> 3 & 7; }, 2},
            {{"destinationUDPPortNumber", "2", "1", "5004"}, [&] { return header(5, 0, UDP_PORT, 2); }, 5004},
            {{"destinationTTL", "2", "1", "9"}, [&] { return header(5, 0, TTL, 1); }, 9},
            {{"outputAudioEnable", "2", "1"}, [&] { return reg(ROUTES + 1) & 1; }, 1},
            {{"outputAudioEnable", "2", "0"}, [&] { return reg(ROUTES + 1) & 1; }, 0},
            {{"sdi4kFormat", "1", "2"}, [] { return display_output_4k_format(1); }, 2},
            {{"hdmiOutputAudioChannel", "5", "2", "9"},
             [&] { return reg(hw_out_reg(2, 0x200 | 39).index); },
             9 << 16 | 5},
            {{"outputIPAddress", "1", "0", "10.1.2.3"},
             [&] { return header(0, 3, DESTINATION, 4); },
             0x0A010203},
            {{"outputUDPPortNumber", "1", "0", "5006"}, [&] { return header(0, 3, UDP_PORT, 2); }, 5006},
            {{"outputTTL", "1", "0", "11"}, [&] { return header(0, 3, TTL, 1); }, 11},
            {{"encTsPacketsPerFrame", "1", "7"}, [&] { return reg(COMPRESSED_PACKETS) >> 3 & 7; }, 6},
            {{"encTsPacketsPerFrame", "1", "6"}, [&] { return header(0, 3, UDP_LENGTH, 2); }, 8 + 6 * 188},
            {{"encPmtPID", "1", "201"}, [&] { return streams.getOutputPMTPID(1); }, 201},
            {{"encVideoPID", "1", "202"}, [&] { return streams.getOutputVideoPID(1); }, 202},
            {{"encVancPID", "1", "203"}, [&] { return streams.getOutputVANCPID(1); }, 203},
            {{"encPcrPID", "1", "204"}, [&] { return streams.getOutputPCRPID(1); }, 204},
            {{"latencyMode", "1", "2"}, [] { return j2k_encoder_get_latency_mode(1); }, 2},
            {{"encAudioInputSelect", "1", "7"}, [&] { return streams.getOutputAudioSourceSelect(1); }, 7},
            {{"nielsenIpAddress", "20", "10.1.2.4"}, [&] { return nielsen().sourceAddress; }, 0x0A010204},
            {{"nielsenAudioChannel", "20", "13"}, [&] { return nielsen().audioChannel; }, 13},
            {{"nielsenCodeType", "20", "2"}, [&] { return nielsen().codeType; }, 2},
            {{"blurVideo", "20", "1"}, [] { return input_blur_get(20); }, 1},
        };
        for (const auto& row : rows) {
            // The row is constant, so the verb is put in front of a copy. This makes words[1] the
            // object's name in the messages.
            Words words = row.words;
            words.insert(words.begin(), "set");
            EXPECT_EQ(talk(words), "") << words[1];
            EXPECT_EQ(row.read(), row.expected) << words[1];
        }
    });
}

TEST_F(ControlledCard, TheTextsOfAnInputAreThoseOfItsSignal) {
    start([] {
        // The board's signals count from one, so signal 21 feeds the input with index 20. The wait
        // gives the input time to take up the new signal.
        board::input_signal_set("21 on 720p50 timecode=on afd=10");
        sleep_s(3);
        visin::VideoInput& video = *visin_input_table()->get(20);
        // The signal above is given no rating, so the advisory bytes are put straight into the
        // input's XDS data.
        const u8 tv_14_violent[3] = {1, 5, 2};
        std::ranges::copy(tv_14_violent, video.ancillary()->xds.contentAdvisory);
        talk({"set", "aspectRatioControl", "20", "1"});
        EXPECT_EQ(talk({"get", "aspectDecode", "20"}), "Auto Format 16:9\n");
        EXPECT_EQ(talk({"get", "programRating", "20"}), "TV-14:V\n");
        // The timecode keeps running, so just the hours and minutes are compared.
        EXPECT_EQ(talk({"get", "vitcData", "20"}).substr(0, 6), "10:00:");
    });
}

TEST_F(ControlledCard, AlarmsRiseAndFallInTheirTables) {
    start([] {
        // Lists the positions that differ from the earlier copy of the table, whether they rose or
        // fell. The copy must be at least as long as the table is now.
        const auto raised = [](unsigned table, const std::string& before) {
            const std::string now = alarm_table(peer(), table);
            std::vector<size_t> entries;
            for (size_t k = 0; k < now.size(); ++k)
                if (now[k] != before[k]) entries.push_back(k);
            return entries;
        };
        using Entries = std::vector<size_t>;
        // All inputs get a good signal first, with time to settle, so that the copies of the
        // tables taken below are a steady base.
        board::input_signal_set("all on 1080i50 moving audio=-26,-26");
        sleep_s(15);
        talk({"set", "videoLossDurationReset", "4", "2"});
        talk({"set", "audioSilenceDuration", "1", "20", "2"});
        talk({"set", "audioSilenceDurationReset", "1", "20", "2"});
        // Counted in frames: 140 at the 25 frames per second of 1080i50 are 5.6 seconds. That is
        // after the first check at 3.8 seconds and before the last at 6.5.
        talk({"set", "videoBlackDuration", "6", "140"});
        // Input 5 loses its sound along with its picture. The long duration keeps that loss out of
        // table 505, where the silence of input 21 is to be the one change.
        for (const char* channel : {"0", "1"}) talk({"set", "audioLossDuration", channel, "4", "300"});
        sleep_ms(200);  // a count of frames starts anew with the next good one
        const std::string video = alarm_table(peer(), 501), audio = alarm_table(peer(), 505);

        for (const char* signal : {"5 off", "21 audio=-26,-90", "7 black"}) board::input_signal_set(signal);
        // Longer than the 2 seconds set for the silence, but too short for the black of input 7.
        // Table 501 has four entries for each input, so 4 * 6 + 1 is a different alarm of input 7
        // than the black at 4 * 6 + 2.
        sleep_ms(3800);
        EXPECT_EQ(raised(501, video), (Entries{4 * 4 + 0, 4 * 6 + 1}));
        EXPECT_EQ(raised(505, audio), (Entries{60 * 20 + 21}));
        EXPECT_NE(talk({"alarms"}).find("input 21, table 505, index 21: audio silence, channel 2\n"),
                  std::string::npos);

        // The resets were set to 2 seconds, so both alarms must still stand after 1.5 seconds and
        // be gone after 2.7. Input 7 stays black meanwhile.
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
    // Waits half a second for a change of reference to be noticed, then joins the three answers,
    // each with its own newline, into one text.
    const auto genlock = [] {
        sleep_ms(500);
        return talk({"get", "genlockReferencePresent"}) + talk({"get", "genlockReferenceStandard"}) +
               talk({"get", "genlockLocked"});
    };
    start([&] {
        EXPECT_EQ(genlock(), "0\nUNKNOWN\n0\n");
        board::connect_reference(1, FIELDS_OF_50_HZ);
        // The reference is recognised but not locked to, because the outputs do not have its rate
        // until outputRefreshRate is set.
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
        // One bit for each stream: moving the stream with index 3 to the second port sets bit 3
        // and leaves the others at zero.
        EXPECT_EQ(board::fpga_registers(0).written(PORTS_OF_STREAMS), 1u << 3);
    });
}

TEST_F(ControlledCard, CutAndRandomRequestsDoNoHarm) {
    start([] {
        // A reply has 521 bytes however short or long the request was: a head of 9 and room for a
        // value of 512. Byte 1 is the result as a signed number, and bytes 7 and 8 are the length
        // field.
        const auto result = [](const std::string& request) {
            const std::string reply = peer().ask(VARID_CHANNEL, request);
            EXPECT_EQ(reply.size(), 521u);
            return std::pair(int(s8(reply[1])), reply.substr(7, 2));
        };
        const std::string set_layout = "\1\0\7\0\xC9\0\0"s;
        EXPECT_EQ(result(set_layout + "\0\4\0\0\0\3"s), std::pair(0, "\0\5"s));
        // Here the length field says 5 but four bytes follow; the next request has a length of 3,
        // and the one after ends before its length. The layout must still be 3 after all of them.
        EXPECT_EQ(result(set_layout + "\0\5\0\0\0\1"s).first, -2);
        EXPECT_EQ(result(set_layout + "\0\3\0\0\0"s).first, -2);
        EXPECT_EQ(result(set_layout).first, -1);
        EXPECT_EQ(snmp_facade::getLayout(0), 3u);
        // Object 58 does not exist, and the length claims 0xFFFF bytes that are not there. The
        // length that comes back is 512, as it is below for a text of 0xF00 bytes.
        EXPECT_EQ(result("\0\0\0\0\x3A\0\0\xFF\xFF"s), std::pair(-1, "\2\0"s));
        EXPECT_EQ(result("\1\0\0\0\x97\0\0\x0F\0"s + std::string(0xF00, 'n')), std::pair(0, "\2\0"s));
        // An operation that is neither 0 for get nor 1 for set comes back as it was sent, and so
        // does a request for a table that does not exist.
        EXPECT_EQ(peer().ask(VARID_CHANNEL, "\2abc"), "\2abc");
        const std::string no_table = big_endian(517, 8) + "unchanged";
        EXPECT_EQ(peer().ask(TRAP_CHANNEL, no_table), no_table);

        // The fixed seed gives the same sequence of random numbers in each run.
        std::mt19937 random(1);
        for (int round = 0; round < 1500; ++round) {
            const bool trap = round % 8 == 0;
            // Messages start out well formed, 8 bytes for a table or 13 for a variable, so that
            // many get past the first checks. The operation is shifted by 16 to land in the first
            // of three bytes.
            std::string message = trap ? big_endian(500 + random() % 21, 8)
                                       : big_endian(random() % 2 << 16, 3) + big_endian(random() % 600, 2) +
                                             big_endian(random() % 80, 2) + big_endian(4, 2) +
                                             big_endian(random() % 9, 4);
            if (random() % 3 == 0) message[random() % message.size()] = char(random());
            // About a third are cut or lengthened, mostly to 16 bytes at most and sometimes up to
            // 4096. The length is at least 1, so no message is empty.
            if (random() % 3 == 0) message.resize(1 + random() % (random() % 4 ? 16 : 4096), 'x');
            peer().ask(trap ? TRAP_CHANNEL : VARID_CHANNEL, message);
        }
        // An ordinary get must still work after all the requests above.
        EXPECT_EQ(talk({"get", "55"}), "400\n");
    });
}

}  // namespace mv

/*
 * Drives VideoInput through its settings, labels, decoder data and faults, and checks what comes
 * out. Most tests take an input from video_input(), change it through ancillary(),
 * changeSettings() or changeLabels(), and read the result from a getter or from the packet that
 * status_of() returns. Fault tests follow the path from a raw condition through updateFaultState()
 * to the state and its reported changes. Inputs count from 0 here but from 1 in the board's signal
 * commands.
 */
#include <algorithm>
#include <cstring>

#include "board/fpga/inputs/input_signal.h"
#include "fs/streams/stream_buf.h"
#include "libvisin/audio/audio_input.h"
#include "qosl/writer.h"
#include "sw/sources/scaler_pkt_handler.h"
#include "tests/libvisin/inputs_test.h"
#include "tests/libvisin/one_input.h"

namespace mv {
namespace {

using namespace visin;
using VideoInputs = InputsTest;
constexpr u32 OFF = ASPECT_SOURCE_OFF, WSS = 1, INDEX = ASPECT_SOURCE_VIDEO_INDEX, AFD = ASPECT_SOURCE_AFD;
// The wide flag is bit 0 and the code sits above it, so afd(10, true) is 21.
constexpr u32 afd(u32 code, bool wide) { return code << 1 | wide; }

// Only the chosen source carries the word; the others would say 16:9.
VideoInput& carrying(u32 source, u32 word) {
    VideoInput& video = video_input(0);
    video.setAspectSource(source);
    const auto data = video.ancillary();
    data->wss[0] = source == WSS ? word : 6;
    data->videoIndex = source == INDEX ? word : 0x8600;
    data->afd = source == AFD ? word : afd(10, false);
    return video;
}

TEST_F(VideoInputs, TellTheShapeOfThePicture) {
    // The rectangles follow from the ratios. A 16:9 picture in a 4:3 frame of 576 lines is 576 *
    // 12 / 16 = 432 high, and centring it gives y = 72; code 2 puts the same height at the top. A
    // 4:3 picture in a wide frame of 720 is 540 across, which leaves 90 on the left.
    const struct {
        u32 source, word;
        bool perField;
        const char* shape;  // ratio, then x, y, w, h in 720 by 576; -1 and 1:1 are left as they were
    } cases[] = {
        {OFF, 0, false, "1:1 -1 -1 -1 -1"},
        {INDEX, 0x8500, false, "16:9 -1 -1 -1 -1"},
        {INDEX, 0x8100, false, "4:3 -1 -1 -1 -1"},
        {INDEX, 0, false, "1:1 -1 -1 -1 -1"},
        {AFD, afd(2, false), false, "16:9 -1 0 -1 432"},
        {AFD, afd(3, false), false, "14:9 -1 0 -1 494"},
        {AFD, afd(3, true), false, "14:9 45 -1 630 -1"},
        {AFD, afd(0, false), false, "1:1 -1 -1 -1 -1"},
        {AFD, afd(0, true), false, "16:9 -1 -1 -1 -1"},
        {AFD, afd(8, false), false, "1:1 -1 -1 -1 -1"},
        {AFD, afd(8, true), false, "16:9 -1 -1 -1 -1"},
        {AFD, afd(9, false), false, "4:3 -1 -1 -1 -1"},
        {AFD, afd(13, true), false, "4:3 90 -1 540 -1"},
        {AFD, afd(10, false), false, "16:9 -1 72 -1 432"},
        {AFD, afd(10, true), false, "16:9 -1 -1 -1 -1"},
        {AFD, afd(11, false), false, "14:9 -1 41 -1 494"},
        {WSS, 3, false, "4:3 -1 -1 -1 -1"},
        {WSS, 4, true, "14:9 -1 18 -1 540"},
        {WSS, 5, false, "14:9 -1 0 -1 504"},
        {WSS, 6, true, "16:9 -1 36 -1 504"},
        {WSS, 7, true, "16:9 -1 0 -1 504"},
        {WSS, 8, false, "16:9 -1 73 -1 430"},
        {WSS, 22, false, "1:1 -1 -1 -1 -1"},
    };
    run_inputs([&] {
        for (const auto& c : cases) {
            const VideoInput& video = carrying(c.source, c.word);
            // These start values show through wherever a call leaves its output alone, so 1:1 and
            // -1 in the table mean "not written".
            u32 numerator = 1, denominator = 1;
            Rect r = {-1, -1, -1, -1};
            video.getAspectRatio(numerator, denominator);
            video.getAfdCropRect(c.perField, r, 720, 576);
            char shape[64];
            snprintf(shape, sizeof shape, "%u:%u %d %d %d %d", numerator, denominator, r.x, r.y, r.w, r.h);
            EXPECT_STREQ(shape, c.shape) << c.source << " " << c.word;
        }
    });
}

TEST_F(VideoInputs, NameTheirAspectMode) {
    // The word matters just in mode 2, where the chosen source decides the text; the other modes
    // have a fixed one. A size of 5 leaves room for "WSS/" and its terminator, so a long text is
    // cut and not run over.
    const struct {
        u32 mode, source, word;
        const char* text;
        u32 size = 64;
    } cases[] = {
        {0, AFD, 0, "Disabled"},
        {1, AFD, 0, "Auto Format 4:3"},
        {2, OFF, 0, "WSS/VIDIDX/AFD Decoder Off"},
        {2, OFF, 0, "WSS/", 5},
        {2, AFD, afd(9, true), "4:3 plbox centre"},
        {2, WSS, 10, "16:9 anamorphic"},
        {2, WSS, 16, ""},
        {2, INDEX, 0x8000 | 3 << 11, "14:9"},
        {7, AFD, 0, "free form"},
    };
    run_inputs([&] {
        for (const auto& c : cases) {
            VideoInput& video = carrying(c.source, c.word);
            video.changeSettings()->aspectMode = c.mode;
            char text[64];
            video.getAspectModeText(text, c.size);
            EXPECT_STREQ(text, c.text);
        }
    });
}

TEST_F(VideoInputs, PacketCarriesWhatTheDecodersFound) {
    run_inputs([] {
        VideoInput& video = video_input(20);
        {
            const auto data = video.ancillary();
            // The last two values end up in one byte of the packet: 0x80 from the time of day and
            // 0x45 after it give the 0xC5 expected in timeOfDay[4].
            data->xds = {"Show", "Network", "ABCD",    {1, 4, 8},          0x01020304,
                         77,     0x18,      {1, 2, 3}, {9, 8, 7, 6, 0x80}, 0x45};
            data->wss[0] = 3;
            data->wss[1] = 4;
            data->wss[2] = 5;
            data->afd = afd(10, true);
            data->sourceIdText[15] = 'S';
            data->vitcText[0] = 'V';
            data->clip.clipCount = 12;
        }
        scaler_pkt_set_global(0x1234);
        input_status_t p = status_of(20);
        EXPECT_EQ(std::string(p.programName) + p.networkName + p.callLetters, "ShowNetworkABCD");
        EXPECT_EQ(std::vector<u32>({p.contentAdvisory[1], p.programLength, p.tsid, p.cgmsA, p.programId[2],
                                    p.timeOfDay[0], p.timeOfDay[4]}),
                  std::vector<u32>({4, 0x01020304, 77, 0x18, 3, 9, 0xC5}));
        EXPECT_EQ(std::vector<u32>({p.sourceIdText[15], p.vitcText[0], p.clip.clipCount, p.input,
                                    p.scalerPktValue, p.tag}),
                  std::vector<u32>({'S', 'V', 12, 20, 0x1234, 0xFFFF}));
        EXPECT_EQ(std::vector(p.wssAfd, p.wssAfd + 3), std::vector<u8>({3, 4, 5}));
        // With AFD as the source the first byte is the AFD word, 21, and the other two are
        // cleared, although the WSS words are still set.
        video.setAspectSource(AFD);
        p = status_of(20);
        EXPECT_EQ(std::vector(p.wssAfd, p.wssAfd + 3), std::vector<u8>({21, 0, 0}));
    });
}

TEST_F(VideoInputs, PacketShowsEachTextAndAPauseInTurn) {
    run_inputs([] {
        VideoInput& video = video_input(1);
        video.changeLabels()->setTextSlot(2, {'b'});
        video.changeLabels()->setTextSlot(7, {'h'});
        // Slots run from 0 to 7, so 8 is refused and must leave the mask at 0x84, which is bits 2
        // and 7.
        EXPECT_EQ(video.changeLabels()->setTextSlot(8, {'x'}), -1);
        std::string shown;
        // Each turn lasts 51 packets, and five turns show a pause, slot 2, slot 7, and then the
        // pause and slot 2 again.
        for (u32 n = 0; n < 5 * 51; ++n) {
            const input_status_t p = status_of(1);
            u_int32 first;
            // A slot's text has 32-bit characters, so the first is copied out whole; 0 means the
            // pause.
            memcpy(&first, p.text, sizeof first);
            shown += first ? char(first) : '.';
            ASSERT_EQ(p.textSlotMask, 0x84);
            // Turns the letter into its slot: 'h' is 7 places after 'a', while 'b' is one place
            // after and needs one more to make 2. The pause reports slot 0.
            ASSERT_EQ(p.textSlot, first ? first - 'a' + (first == 'b') : 0);
        }
        const auto turn = [](char c) { return std::string(51, c); };
        EXPECT_EQ(shown, turn('.') + turn('b') + turn('h') + turn('.') + turn('b'));

        // An IP stream's text is in plain bytes. It takes the place of the slots at once, without
        // waiting for a turn, and is reported as slot 16.
        video.changeLabels()->sourceType = InputLabels::SOURCE_IP_STREAM;
        strcpy(video.changeLabels()->ipStreamText, "239.1.1.1");
        EXPECT_STREQ(status_of(1).text, "239.1.1.1");
        EXPECT_EQ(status_of(1).textSlot, 16);
    });
}

TEST_F(VideoInputs, TalliesAndTriggersLeaveTheirNeighboursAlone) {
    run_inputs([] {
        VideoInput& video = video_input(2);
        video.updateFaultState(FAULT_AFD_CHANGE, true);
        video.changeLabels()->tallies = 0xA5;
        video.changeLabels()->setTriggerType(0, 5);
        video.changeLabels()->setTriggerType(1, 6);
        video.changeLabels()->setTriggerOverride(1, 3);
        const input_status_t p = status_of(2);
        // The fault and the tallies share a word: the fault is bit 23, the tallies are the low
        // eight bits, and neither may disturb the other.
        EXPECT_EQ(p.faults.words[3], 1u << 23 | 0xA5);
        // The override of trigger 1 takes the place of its type 6 and shows as bit 25 with 2 below
        // it. Triggers 0 and 2 keep 5 and 0.
        EXPECT_EQ(std::vector(p.triggerTypes, p.triggerTypes + 3), std::vector<u32>({5, 1 << 25 | 2, 0}));
    });
}

TEST_F(VideoInputs, TellAChangeOfStandardFromTheFirstSignal) {
    run_inputs([] {
        VideoInput& video = video_input(4);
        std::string changes;
        // The standard first received, 525i, is the one to compare with. Losing it and getting it
        // back is no change, 625i gives the single 1, and the return to 525i gives 0 again.
        for (const char* signal : {"off", "on 525i59.94", "off", "on", "off", "on 625i50", "525i59.94"}) {
            board::input_signal_set("5 " + std::string(signal));
            video.updateStandard();
            changes += '0' + video.isStandardChanged();
        }
        EXPECT_EQ(changes, "0000010");
    });
}

TEST_F(VideoInputs, DisabledOneKeepsItsFaults) {
    run_inputs([] {
        VideoInput& video = video_input(3);
        video.setEnabled(false);
        // A disabled input refuses the update with -1 and leaves both the raw condition and the
        // state as they were; once enabled, the same call returns 0 and raises the fault.
        EXPECT_EQ(video.updateFaultState(FAULT_VIDEO_LOSS, true), -1);
        EXPECT_FALSE(video.getFaultPresent(FAULT_VIDEO_LOSS) || video.getFaultState(FAULT_VIDEO_LOSS));
        video.setEnabled(true);
        EXPECT_EQ(video.updateFaultState(FAULT_VIDEO_LOSS, true), 0);
        EXPECT_TRUE(video.getFaultState(FAULT_VIDEO_LOSS));
    });
}

TEST_F(VideoInputs, AChangeIsLatchedUntilItsFaultHasRisen) {
    run_inputs([] {
        VideoInput& video = video_input(3);
        ChangeLatch latch;
        std::string raw;
        // The first value just sets the reference. The step to 4 marks a change, which has to last
        // through the next pass although the value no longer moves, and clears on the fourth.
        for (const u32 value : {0, 4, 4, 4, 4}) {
            // This call refreshes the latch, so it must come before updateFaultState(), which
            // takes its result.
            video.getFaultPresent(FAULT_RATING_CHANGE, latch, value);
            video.updateFaultState(FAULT_RATING_CHANGE, latch.changed);
            raw += '0' + latch.changed;
        }
        EXPECT_EQ(raw, "01100");
        EXPECT_TRUE(video.getFaultState(FAULT_RATING_CHANGE));
    });
}

TEST_F(VideoInputs, AScanReportsEachChangeOnceByItsId) {
    // Collects the callbacks as text: the id, then + for a fault that rises or - for one that
    // clears.
    struct Scanned : VideoInput {
        void onFaultChange(visin_fault_id_t id, u32, u32, bool state) override {
            seen += std::to_string(id) + (state ? "+ " : "- ");
        }
        std::string seen;
    };
    run_inputs([] {
        // Built by hand, since the callback can't be overridden on an input from video_input().
        // The parts are declared first and so outlive the input that is given them.
        OneInput parts(0);
        Scanned video;
        video.init(0, parts.pages, *visinit_get_fault_mgr(0), parts.apl, parts.detection);
        video.setFaultState(FAULT_MACROBLOCKING, true);
        video.scanFaultChanges();
        // Nothing has changed since the scan before, so this one must add nothing to the text.
        video.scanFaultChanges();
        video.setFaultState(FAULT_VIDEO_LOSS, true);
        video.setFaultState(FAULT_MACROBLOCKING, false);
        video.scanFaultChanges();
        EXPECT_EQ(video.seen, "153+ 2+ 153- ");
    });
}

TEST_F(VideoInputs, OneThatIsNotInitialisedStopsTheCard) {
    // Default construction alone is not enough: without init() the first update has to end in the
    // assertion.
    expect_panic("abort", [] { VideoInput().updateFaultState(FAULT_VIDEO_LOSS, true); });
    EXPECT_TRUE(printed("assertion \"_initialized\" failed"));
}

TEST_F(VideoInputs, WriteTheirSettings) {
    run_inputs([] {
        // The values all differ, so two settings written under each other's names would be
        // noticed. The names in the text are not always those of the fields: aspectSource appears
        // as WSSType.
        VideoInput& video = video_input(5);
        *video.changeSettings() = {.aspectMode = 2,
                                   .aspectSource = 4,
                                   .vitcLine = 14,
                                   .ccLine = 21,
                                   .wssLine = 23,
                                   .hideCC = 1,
                                   .ccChanDecSD = 3,
                                   .ccChanDecHD = 10,
                                   .wstDecEnable = 5,
                                   .palMode = 6,
                                   .stereoscopicMode = 7,
                                   .scte104TrigType = 8};
        video.changeLabels()->trapTag[0] = 0x20AC;
        video.changeLabels()->setProtocolId(3, 99);
        video.changeLabels()->setTriggerType(2, 9);
        // A text that fills the whole slot leaves no terminating zero, so the writer has to stop
        // at the end of the array.
        InputLabels::Text full;
        std::ranges::fill(full, 'A');
        video.changeLabels()->setTextSlot(7, full);

        // The stream writes straight into this string, so its 4096 bytes must hold all the
        // settings.
        std::string text(4096, 0);
        EMemBuf stream;
        QoslWriter writer;
        writer.setStream(stream.attach(text.data(), u32(text.size())));
        video.writeSettings(writer);
        // With line breaks turned into blanks, each piece below can span several lines of the
        // text.
        std::ranges::replace(text, '\n', ' ');
        // These pieces cover the start of the object, entries that were set beside ones left
        // alone, such as PcolId 65535, and the end of the full text, where 'A' is written as 0041
        // just before the closing braces.
        for (const char* piece :
             {"obj Video() { VITCLine=14 CCLine=21 HideCC=1 CCChanDecSD=3 CCChanDecHD=10 WSTDecEnable=5 "
              "AspectMode=2 WSSLine=23 WSSType=4 PALMode=6 StereoScopicMode=7 WSTPage=136 DesiredVidStd=2 "
              "Scte104TrigType=8 traptagselect=0 TrapTag=\"<u32>20ac \" obj UMDPcol(0) { PcolId=65535 } ",
              "obj UMDPcol(3) { PcolId=99 } obj TrigSrc(0) ",
              "obj TrigSrc(2) { TrigType=9 } obj Zaqid(0) { ZaqidVal=\"<u32>\" } ",
              "0041 \" } } obj Audio() {"})
            EXPECT_NE(text.find(piece), std::string::npos) << piece << "\n" << text;
    });
}

}  // namespace
}  // namespace mv

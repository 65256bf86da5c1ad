/*
 * Checks how fault names, ids and bits belong together, how a list of conditions is evaluated, and
 * what objects bound to a driver make of the result. The first two tests walk through the fault
 * tables. The others set faults or VGPI states, let a frame pass, and read back a level, a label's
 * text or the output bits. Alarm lists from three_levels() look at window 1, so a test that uses
 * them creates that window first. State carries over from step to step within a body, so the order
 * of the checks matters.
 */
#include <cstring>
#include <iterator>
#include <set>
#include <sstream>

#include "layout/objects/gpo_obj.h"
#include "layout/objects/rect_obj.h"
#include "libmv/protocols/gpo_mgr.h"
#include "libmv/protocols/names.h"
#include "libmv/protocols/vgpi_store.h"
#include "libvisin/faults/fault_names.h"
#include "tests/layout/drivers/driver_test.h"
#include "tests/support/video/fault_log.h"

namespace mv {
namespace {

// These are positions for frame_with_faults, not visin_fault_id_t values. Their order says nothing
// about rank: a fault's level comes from the list that names it, so in three_levels() bit 2 is
// critical and bit 9 only minor.
constexpr u32 LOSS = 2, FROZEN = 9, BLACK = 13;  // bits

// Ids and bits are numbered apart, and each has its own table. Here is every fault, by the first key of a
// run.
TEST_F(DriverTest, AFaultsNameMeansTheBitThatTheInputSets) {
    run([] {
        const struct {
            const char* key;
            visin_fault_id_t first;
            // Over this many entries the rows and the ids must both go up by one. Where either of
            // them jumps, a new run has to begin, as for FAULT_AUDIO_LOSS with eight from [0] and
            // eight from [8].
            u32 count = 1;
        } runs[] = {
            {"vid_loss", FAULT_VIDEO_LOSS},
            {"vid_std_chg", FAULT_VIDEO_TYPE_CHANGE},
            {"vid_frozen", FAULT_VIDEO_FROZEN},
            {"vid_black", FAULT_VIDEO_BLACK},
            {"motion", FAULT_MOTION},
            {"loss_of_cc1", FAULT_CC_LOSS[0], 4},
            {"loss_of_t1", FAULT_CC_TEXT_LOSS[0], 4},
            {"loss_of_service_1", FAULT_708_SERVICE_LOSS[0], 16},
            {"smpte_afd_chg", FAULT_AFD_CHANGE},
            {"loss_of_smpte_afd", FAULT_AFD_LOSS},
            {"loss_of_cc_wave", FAULT_CC_WAVEFORM_LOSS},
            {"loss_of_pgm_rating", FAULT_RATING_LOSS},
            {"pgm_rating_chg", FAULT_RATING_CHANGE},
            {"loss_of_src_id", FAULT_SOURCE_ID_LOSS},
            {"loss_of_vitc", FAULT_VITC_LOSS},
            {"loss_of_vitc_wave", FAULT_VITC_WAVEFORM_LOSS},
            {"loss_of_wss", FAULT_WSS_LOSS},
            {"loss_of_xds", FAULT_XDS_LOSS},
            {"loss_of_world_std_teletext", FAULT_TELETEXT_LOSS},
            {"macroblock_detected", FAULT_MACROBLOCKING},
            {"scte104_gpi_1", FAULT_SCTE104_GPI[0], 6},
            {"rctl_timecode_gpi_1", FAULT_TIMECODE_GPI[0], 6},
            {"loss_of_naes_src", FAULT_NAES_SOURCE_LOSS},
            {"loss_of_naes_data", FAULT_NAES_DATA_LOSS},
            {"loss_of_amol_src", FAULT_AMOL_SOURCE_LOSS},
            {"loss_of_amol_data", FAULT_AMOL_DATA_LOSS},
            {"loss_of_watermark", FAULT_WATERMARK_LOSS},
            {"naes_code_mismatch", FAULT_NAES_MISMATCH},
            {"amol_code_mismatch", FAULT_AMOL_MISMATCH},
            {"watermark_code_mismatch", FAULT_WATERMARK_MISMATCH},
            {"video_standard_mismatch", FAULT_VIDEO_TYPE_MISMATCH},
            {"scte104_program_start", FAULT_SCTE104_EVENT[0], 10},
            {"scte104_web_restrict", FAULT_SCTE104_EVENT[10], 7},
            {"scte104_break_start", FAULT_SCTE104_EVENT[17], 2},
            {"aud_loss_g1_c1", FAULT_AUDIO_LOSS[0], 8},
            {"aud_loss_g3_c1", FAULT_AUDIO_LOSS[8], 8},
            {"aud_low_g1_c1", FAULT_AUDIO_TOO_QUIET[0], 8},
            {"aud_low_g3_c1", FAULT_AUDIO_TOO_QUIET[8], 8},
            {"aud_high_g1_c1", FAULT_AUDIO_TOO_LOUD[0], 8},
            {"aud_high_g3_c1", FAULT_AUDIO_TOO_LOUD[8], 8},
            {"comp_aud_loss_g1_c12", FAULT_NON_PCM_LOSS[0], 4},
            {"comp_aud_loss_g3_c12", FAULT_NON_PCM_LOSS[4], 4},
            {"aud_type_chg_g1_c12", FAULT_NON_PCM_CHANGE[0], 4},
            {"aud_type_chg_g3_c12", FAULT_NON_PCM_CHANGE[4], 4},
            {"aud_loud_over_1", FAULT_LOUDNESS_OVER[0], 8},
            {"aud_loud_over_9", FAULT_LOUDNESS_OVER[8], 8},
            {"aud_loud_low_1", FAULT_LOUDNESS_SILENCE[0], 8},
            {"aud_loud_low_9", FAULT_LOUDNESS_SILENCE[8], 8},
        };
        const IFaultMgr& faults = video_input(0).getFaultMgr();
        // One set is filled from the input and the other from the runs above. Comparing them at
        // the end finds a registered fault that no run covers, as well as a run for an id that the
        // input doesn't have.
        std::set<u32> registered, named;
        for (u32 id = 0; id < MAX_FAULTS; ++id)
            if (faults.isRegistered(visin_fault_id_t(id))) registered.insert(id);
        for (const auto& run : runs) {
            for (u32 n = 0; n < run.count; ++n) {
                // The key leads to a row and the row to a bit, which faultIdAt takes as word and
                // position: bit 45 would be word 1, position 13. The id found there must be the
                // one that the run has counted up to.
                const u32 row = faultKeyIndex(run.key) + n, bit = u32(faultBit(row));
                EXPECT_EQ(faults.faultIdAt(bit / 32, bit % 32), run.first + n)
                    << faultKeyName(row) << " has the bit of another fault";
                named.insert(run.first + n);
            }
        }
        EXPECT_EQ(named, registered);
        // This round trip would hold for any order of the rows, so the two checks after it tie
        // names to fixed row numbers.
        for (u32 row = 0; row < NUM_FAULT_KEYS; ++row) EXPECT_EQ(faultIndexFromName(faultKeyName(row)), row);
        EXPECT_EQ(faultIndexFromName("phaserev"), 3u);
        EXPECT_EQ(faultIndexFromName("other"), 0u);
    });
}

// What a fault's name says, whichever of the tables it comes from.
std::multiset<std::string> meaning(std::string text) {
    // clang-format off
    const std::pair<const char*, const char*> same[] = {
        {"Gr. A", "Gr. 1"}, {"Gr. B", "Gr. 2"}, {"Gr. C", "Gr. 3"}, {"Gr. D", "Gr. 4"}, {"Gr. ", "Gr."},
        {"Ch. 12", "Ch. 1/2"}, {"Ch. 34", "Ch. 3/4"}, {"Ch. ", "Ch."},
        {"GPI", "GPI "}, {" 0", " "}, {"SCTE", "Scte"}, {"Std.", "Standard"}, {"(AP)", ""},
        {"Loss of", "Loss"}, {"Loud Over", "Loudness Over"}, {"Loud Silence", "Loudness Low"},
        {"Video Type", "Video Standard"}, {"PR", "Program Rating"}, {"Code Mismatch", "Mismatch"},
    };
    // clang-format on
    for (const auto& [from, to] : same)
        if (const size_t at = text.find(from); at != text.npos) text.replace(at, strlen(from), to);
    // The replacements run in order and each changes the first match only, so a later pair sees
    // what an earlier one wrote: "GPI01" becomes "GPI 01" and then "GPI 1". Likewise "Gr. A Ch.
    // 12" ends as "Gr.1 Ch.1/2". Splitting the result into a multiset makes word order irrelevant,
    // while a repeated word still counts twice.
    std::istringstream words(text);
    return {std::istream_iterator<std::string>(words), {}};
}

TEST_F(DriverTest, AFaultIsTheSameByItsBitInAllTables) {
    run([] {
        fault_names_init();
        const IFaultMgr& faults = video_input(0).getFaultMgr();
        u32 compared = 0;
        for (u32 id = 0; id < MAX_FAULTS; ++id) {
            if (!faults.isRegistered(visin_fault_id_t(id))) continue;
            // Joins word and position into one number again, the reverse of the division in the
            // test before: word 1, position 13 gives 45.
            const u32 bit = faults.wordOf(visin_fault_id_t(id)) * 32 + faults.bitOf(visin_fault_id_t(id));
            std::vector<std::string> texts;
            for (u32 row = 0; row < NUM_FAULT_KEYS; ++row)
                if (u32(faultBit(row)) == bit) texts.push_back(faultDisplayName(row));
            // Exactly one row may have this bit. It is an ASSERT because texts[0] is read below,
            // which an empty list doesn't have.
            ASSERT_EQ(texts.size(), 1u) << "layouts can't name fault " << id;
            const fault_name_t& name = fault_name_table[bit];
            if (!name.length) continue;  // the newer ones have none
            EXPECT_EQ(meaning({name.text, name.text + name.length}), meaning(texts[0])) << texts[0];
            ++compared;
        }
        // Faults without a text are skipped above, so an empty table would pass unnoticed if
        // nothing were counted. The runs of the first test add up to 177 faults, which leaves 35
        // that are not compared.
        EXPECT_EQ(compared, 142u);
    });
}

TEST_F(DriverTest, AListCombinesItsConditions) {
    run([] {
        VideoDisplay* const video = window(1, 0);
        VideoDisplay* const empty = window(2, VideoDisplay::NO_SOURCE);
        // With an audio but no video source, this window can make "aud_monit" true while
        // "vid_loss" stays false.
        empty->setAudio(1);
        // States count from 0 and conditions from 1, so these are vgpi(1), 77 and 4096. A dynamic
        // VGPI takes one more step: condition 2 reads entry 1 of the names set below, finds 77
        // there and so looks at state 76, which is on. Condition 1 finds 5, whose state 4 is off.
        for (u32 n : {0, 76, 4095}) vgpi_state_set(n, true);
        names_set_vgpi_id(0, 0, 5);
        names_set_vgpi_id(0, 1, 77);
        frame_with_faults({LOSS, BLACK});
        // Without an operator one true condition is enough: frozen is off but black is on, so that
        // list holds. With TRIGGER_AND all must be true, yet an empty list is false, and a
        // TRIGGER_NONE entry makes the list false. Video faults and dynamic VGPIs are false
        // without a window or without a source in it, while plain VGPIs hold even for nullptr.
        // Numbers outside 1 to 4096 are false, too.
        const struct {
            FaultTrigger list;
            const VideoDisplay* video;
            bool result;
        } cases[] = {
            {list_of({}, TRIGGER_AND), video, false},
            {list_of({fault("vid_loss"), fault("vid_black")}, TRIGGER_AND), video, true},
            {list_of({fault("vid_loss"), fault("vid_frozen")}, TRIGGER_AND), video, false},
            {list_of({fault("vid_loss"), {TRIGGER_NONE, 0}}, TRIGGER_AND), video, false},
            {list_of({fault("vid_frozen"), fault("vid_black")}), video, true},
            {list_of({fault("vid_loss"), fault("aud_monit"), {TRIGGER_DYNAMIC_VGPI, 2}}), nullptr, false},
            {list_of({fault("vid_loss"), {TRIGGER_DYNAMIC_VGPI, 2}}), empty, false},
            {list_of({fault("aud_monit")}), empty, true},
            {list_of({fault("aud_monit"), {TRIGGER_VIDEO, 200}}), video, false},
            {list_of({vgpi(1), vgpi(4096)}, TRIGGER_AND), nullptr, true},
            {list_of({vgpi(0), vgpi(2), vgpi(4097)}), nullptr, false},
            {list_of({{TRIGGER_DYNAMIC_VGPI, 2}}), video, true},
            {list_of({{TRIGGER_DYNAMIC_VGPI, 0}, {TRIGGER_DYNAMIC_VGPI, 1}, {TRIGGER_DYNAMIC_VGPI, 3}}),
             video, false},
            {list_of({{TRIGGER_GPI, 1}, {TRIGGER_TALLY, 1}, {TRIGGER_AUDIO, 0}}), video, false},
        };
        for (const auto& c : cases) {
            // Each case gets a new state, so that nothing from one evaluation can reach the next.
            FaultTriggerState state;
            EXPECT_EQ(evaluateTrigger(state, c.list, c.video), c.result) << &c - cases;
        }
    });
}

// Every level has a fault of its own, so the level that comes out tells which list was true. The
// lists look at window 1, whichever object they are bound to.
DriverParams three_levels() {
    DriverParams params;
    params.win = 1;
    params.levels[MINOR] = list_of({fault("vid_frozen")});
    params.levels[MAJOR] = list_of({fault("vid_black")});
    params.levels[CRITICAL] = list_of({fault("vid_loss")});
    return params;
}

TEST_F(DriverTest, TheHighestTrueListIsTheAlarm) {
    run([] {
        VideoDisplay* const video = bordered(window(1, 0));
        bind(video, DRIVER_TRIGGER, three_levels());
        // The last label is bound to DRIVER_INPUT_NAME: its text has nothing to do with faults,
        // but its lists must raise the alarm all the same.
        const GraphicsNode* const objects[] = {
            video,
            bordered(bound<RectObj>(DRIVER_TRIGGER, three_levels(), nullptr, {400, 0, 90, 90})),
            bordered(bound<LabelObj>(DRIVER_TRIGGER, three_levels(), nullptr, {500, 0, 90, 90})),
            bordered(bound<LabelObj>(DRIVER_INPUT_NAME, three_levels(), nullptr, {600, 0, 90, 90})),
        };
        bound<GPOObj>(DRIVER_TRIGGER, three_levels())->gpoIndex = 2;
        GPOObj* const vgpo = bound<GPOObj>(DRIVER_TRIGGER, three_levels());
        vgpo->isVirtual = true;
        vgpo->gpoIndex = 5;

        // Most steps set one fault more than the expected level needs, to show that the higher
        // list wins. They go up to critical and then down to normal, so a level that stuck would
        // be seen.
        const std::pair<std::vector<u32>, u32> steps[] = {{{FROZEN, BLACK}, LEVEL_MAJOR},
                                                          {{LOSS, FROZEN}, LEVEL_CRITICAL},
                                                          {{FROZEN}, LEVEL_MINOR},
                                                          {{}, LEVEL_NORMAL}};
        for (const auto& [faults, level] : steps) {
            frame_with_faults(faults);
            draw();
            for (const GraphicsNode* object : objects) EXPECT_EQ(level_drawn(object), level) << object->id;
            // The outputs follow the critical list alone: LOSS gives 1 << 2 = 4 here and 1 << 5 =
            // 32 for the virtual one, while minor and major leave both at 0.
            EXPECT_EQ(GPOMgr::getGpoBits(), u32(level == LEVEL_CRITICAL) << 2);
            EXPECT_EQ(GPOMgr::getVgpoBits(), u32(level == LEVEL_CRITICAL) << 5);
        }
    });
}

TEST_F(DriverTest, ALabelTellsTheFaultsOfItsHighestLevelInTurn) {
    run([] {
        window(1, 0);
        names_set_vgpi_id(0, 2, 40);
        vgpi_state_set(39, true);
        DriverParams params = three_levels();
        // Condition 3 reads entry 2 of the names, which is 40, and state 39 is on. It therefore
        // stays true through the following calls, whatever faults they set.
        params.levels[CRITICAL] = list_of({fault("vid_loss"), fault("vid_black"), {TRIGGER_DYNAMIC_VGPI, 3}});
        LabelObj* const label = bound<LabelObj>(DRIVER_TRIGGER, params);
        LabelObj* const still = bound<LabelObj>(DRIVER_TRIGGER, params);
        label->setScrollMode(SCROLL_FLIP);
        // Three frames pass for each text, but the turn may go on by one entry only. If each frame
        // moved it, three frames would lead once around the list of three, and the same text would
        // come every time. Promoting the waiting text by hand replaces the label's own timing.
        const auto turns = [=](int count, std::vector<u32> faults) {
            std::string texts;
            while (count--) {
                frame_with_faults(faults);
                texts += text(label) + ";";
                frame_with_faults(faults);
                frame_with_faults(faults);  // this one finds a text waiting
                label->promoteNextText();
            }
            return texts;
        };
        EXPECT_EQ(turns(4, {LOSS, BLACK, FROZEN}), "Video Black;VGPI 40;Loss of Video;Video Black;");
        // The turn goes on from the last call, which ended with "Video Black". Black is off now
        // and is skipped, and FROZEN is not told because its list has a lower level.
        EXPECT_EQ(turns(3, {LOSS, FROZEN}), "VGPI 40;Loss of Video;VGPI 40;");
        // This label was left without a scroll mode, so no further text is queued for it.
        EXPECT_EQ(still->getNextText().length, 0u);

        bind(label, DRIVER_TRIGGER, three_levels());  // its list now ends before the last one told
        EXPECT_EQ(turns(2, {LOSS}), "Loss of Video;Loss of Video;");
        EXPECT_EQ(turns(1, {FROZEN}), "Video Frozen;");
        EXPECT_EQ(turns(1, {}), ";");
    });
}

TEST_F(DriverTest, AScrollingLabelStopsNamingAFaultThatHasEnded) {
    run([] {
        window(1, 0);
        LabelObj* const label = bound<LabelObj>(DRIVER_TRIGGER, three_levels());
        label->setTextUtf8("all well");
        label->setScrollMode(SCROLL_SCROLL);
        // Four updates of 1000 ms are enough for a queued text to wait and scroll in, so the fault
        // has become the label's current text and is not just pending.
        for (u32 n = 0; n < 4; ++n) {
            frame_with_faults({LOSS});
            label->update(1000, 1);
        }
        EXPECT_EQ(text(label), "Loss of Video");
        frame_with_faults({});
        EXPECT_EQ(text(label), "all well");
        // Gives a pending text ample time to arrive. The ended fault must not come back from the
        // queue.
        label->update(5000, 5);
        EXPECT_EQ(text(label), "all well");
    });
}

TEST_F(DriverTest, AnOutputIsOnWhileAnObjectAsksForIt) {
    run([] {
        DriverParams params;
        params.levels[CRITICAL] = list_of({vgpi(1)});
        vgpi_state_set(0, true);
        GPOMgr::setVgpoBit(7, true);  // by hand
        GPOObj* outputs[] = {bound<GPOObj>(DRIVER_TRIGGER, params), bound<GPOObj>(DRIVER_TRIGGER, params)};
        for (GPOObj* output : outputs) {
            output->isVirtual = true;
            output->gpoIndex = 3;
        }
        const auto on = [] {
            frame();
            return GPOMgr::getVgpoBits();
        };
        // Bit 7 was set by hand and bit 3 is wanted by both objects: 0x80 + 0x08. The hand-set bit
        // has to survive all the changes below.
        EXPECT_EQ(on(), 0x88u);
        // Moving one object to bit 10 must not switch off bit 3, which the other still asks for:
        // 0x400 + 0x80 + 0x08.
        outputs[0]->gpoIndex = 10;
        EXPECT_EQ(on(), 0x488u);
        bind(outputs[1], DRIVER_TRIGGER);  // without a condition
        EXPECT_EQ(on(), 0x480u);
        // There is no bit 40 in the 32 bits, so the object drives nothing, and its former bit 10
        // goes off.
        outputs[0]->gpoIndex = 40;
        EXPECT_EQ(on(), 0x80u);
        outputs[0]->gpoIndex = 4;
        EXPECT_EQ(on(), 0x90u);
        // Clearing the display leaves the bit of the deleted object on. It goes off in the next
        // frame, when no object has asked for it.
        LayoutMgr::clearDisplay(0);
        EXPECT_EQ(GPOMgr::getVgpoBits(), 0x90u);  // the next layout may want it, too
        EXPECT_EQ(on(), 0x80u);
    });
}

}  // namespace
}  // namespace mv

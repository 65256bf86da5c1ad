/*
 * Checks what labels show when they are bound to protocol records, input names and input statuses,
 * and which alarm level or border colour results. Records are filled with set_umd_text and
 * set_umd_tally, then frame updates the labels; where colours matter, pass also draws, and the
 * test reads pixels back. A dynamic binding goes from its window to the window's input and from
 * there to a name or a record, so changing the source changes the text. Several tests end the
 * chain early, with no record or no source, to see what the label falls back to.
 */
#include "libmv/protocols/names.h"
#include "libmv/protocols/vgpi_store.h"
#include "tests/layout/drivers/driver_test.h"

namespace mv {
namespace {

TEST_F(DriverTest, ALabelShowsASegmentOfItsRecord) {
    run([] {
        DriverParams params;
        params.protId = 12;
        params.segId = 1;
        LabelObj* const label = bordered(bound<LabelObj>(DRIVER_UMD_DATA, params));
        // Fills the neighbouring segment with another text and colour, neither of which may show
        // up in a label for segment 1.
        set_umd_text(12, 0, "first", 1 << 2);
        const Colour borders[] = {Colour(0, 0, 0, A_MAX), Colour(255, 0, 0, A_MAX), Colour(0, 255, 0, A_MAX),
                                  Colour(255, 255, 0, A_MAX)};
        for (u32 code : {3, 2, 1, 0}) {
            // The colour code sits in bits 2 and 3. The 0x33 sets the bits on both sides, which
            // must not matter: code 2 gives 8 | 0x33 = 0x3B and still a green border.
            set_umd_text(12, 1, "  CAM 1  ", code << 2 | 0x33);
            pass();
            EXPECT_EQ(text(label), "CAM 1");
            EXPECT_EQ(border_drawn(label), borders[code]);
        }
        // The blanks around the text are dropped for ordinary alignments but kept when the
        // protocol aligns the text.
        label->setHorzAlign(ALIGN_PROTOCOL);
        frame();
        EXPECT_EQ(text(label), "  CAM 1  ");

        // Without a record the label's own text shows, and the lists still count.
        label->setTextUtf8("own");
        params.levels[MAJOR] = list_of({vgpi(1)});
        for (bool dynamic : {false, true}) {
            params.dynamic = dynamic;
            // Two ways to have no record: UMD_IDS is just past the last valid id, and the dynamic
            // label lies in no window.
            params.protId = dynamic ? 11 : UMD_IDS;
            bind(label, DRIVER_UMD_DATA, params);
            // The VGPI is on in the first round and off in the second, so the level must follow
            // the major list although no text comes from a record.
            vgpi_state_set(0, !dynamic);
            pass();
            EXPECT_EQ(text(label), "own");
            EXPECT_EQ(level_drawn(label), dynamic ? LEVEL_NORMAL : LEVEL_MAJOR);
        }
    });
}

TEST_F(DriverTest, AProtocolMayAlignTheText) {
    run([] {
        LabelObj* const label = bordered(bound<LabelObj>(DRIVER_UMD_DATA, {}, nullptr, {0, 0, 300, 60}));
        label->setHorzAlign(ALIGN_PROTOCOL);
        // Small enough for the letter to lie within one third of the 300 pixels.
        label->setFontSize(6);
        label->setStyleText(LEVEL_NORMAL, Colour::GREEN);
        // Pairs of justification and the third in which the letter must begin: 0 is left, 2 right,
        // and both 3 and 4 land in the middle.
        for (const auto& [justification, third] : {std::pair{0, 0}, {3, 1}, {2, 2}, {4, 1}}) {
            set_umd_text(0, 0, "H", 0, justification);
            pass();
            // Looks for the first green pixel in the middle row. If there is none, x ends at 300
            // and the result 3 matches no case.
            s32 x = 0;
            while (x < 300 && drawn(x, 30) != Colour::GREEN) ++x;
            EXPECT_EQ(x / 100, third) << justification;
        }
    });
}

TEST_F(DriverTest, ATallysValueIsTheAlarmOfItsLamp) {
    run([] {
        DriverParams params;
        params.protId = 12;
        // Counts from 1, so this lamp reads tally[1].
        params.tallyIndex = 2;
        LabelObj* const lamp = bordered(bound<LabelObj>(DRIVER_UMD_DATA, params));
        lamp->setClass(CLASS_TALLY);
        set_umd_text(12, 0, "not for lamps", 0);
        // The tallies on either side stay at 4, so reading the wrong one would show as critical.
        set_umd_tally(12, 0, 4);
        set_umd_tally(12, 2, 4);
        // Begins with an alarm, so that the following 1 has to clear it. 5 is no known value and
        // counts as normal.
        for (const auto& [value, level] : {std::pair{2, LEVEL_MINOR},
                                           {1, LEVEL_NORMAL},
                                           {3, LEVEL_MAJOR},
                                           {4, LEVEL_CRITICAL},
                                           {5, LEVEL_NORMAL}}) {
            set_umd_tally(12, 1, value);
            pass();
            EXPECT_EQ(level_drawn(lamp), level) << value;
        }
        // The record has a text, but a label of the tally class does not take it.
        EXPECT_EQ(text(lamp), "");
    });
}

TEST_F(DriverTest, NamesFollowTheWindowsInput) {
    run([] {
        VideoDisplay* const video = window(1, 0);
        input_name_set(0, "Studio");
        input_name_set(3, "Van");
        // Gives each input its record at place 1, the place that protIdIdx selects below: input 0
        // leads to record 20 and input 3 to record 23.
        names_set_umd_id(0, 1, 20);
        names_set_umd_id(3, 1, 23);
        set_umd_text(20, 0, "ON AIR", 0);
        set_umd_text(23, 0, "NEXT", 0);
        DriverParams params;
        params.dynamic = true;
        params.protIdIdx = 1;
        DriverParams of_source = params;
        of_source.nameMode = NAME_SOURCE;
        LabelObj* const labels[] = {bound<LabelObj>(DRIVER_UMD_DATA, params, video),
                                    bound<LabelObj>(DRIVER_INPUT_NAME, params, video),
                                    bound<LabelObj>(DRIVER_INPUT_NAME, params, video),
                                    bound<LabelObj>(DRIVER_INPUT_NAME, of_source, video)};
        labels[2]->setText("mine");
        // An overridden text stays whatever the input is, even without one.
        labels[2]->setTextOverride(true);
        // The texts of the four labels in order, each followed by a bar. The fourth asks for the
        // source name, which is not set here, and stays empty. Input -1 means no source.
        for (const auto& [input, texts] :
             {std::pair{0, "ON AIR|Studio|mine||"}, {3, "NEXT|Van|mine||"}, {-1, "||mine||"}}) {
            video->setSource(input, false);
            frame();
            std::string shown;
            for (const LabelObj* label : labels) shown += text(label) + "|";
            EXPECT_EQ(shown, texts);
        }
    });
}

// Record 0 is an ordinary one, and not that of a window without an input.
TEST_F(DriverTest, LabelsAreEmptyAndDarkWithoutASource) {
    run([] {
        // Records 0 and 20 get the same content, so a label that took record 0 for want of a
        // source would show "CAM" and fail.
        for (u32 id : {0, 20}) {
            set_umd_text(id, 0, "CAM", 1 << 2);
            set_umd_tally(id, 0, 4);
        }
        names_set_umd_id(0, 0, 20);
        input_name_set(0, "Studio");
        DriverParams params;
        params.dynamic = true;
        params.tallyIndex = 1;
        params.statusMode = statusModeFromName("vpid");
        VideoDisplay* const video = window(1, 0);
        std::vector<LabelObj*> labels;
        for (u32 driver : {DRIVER_UMD_DATA, DRIVER_INPUT_NAME, DRIVER_STATUS})
            labels.push_back(bound<LabelObj>(driver, params, video));
        LabelObj* const lamp = bound<LabelObj>(DRIVER_UMD_DATA, params, video);
        lamp->setClass(CLASS_TALLY);
        // With input 0 the three labels have text and the lamp an alarm, since its tally is 4;
        // without a source both must go. The order matters, as the second round also shows that
        // old content is cleared.
        for (const s32 input : {0, VideoDisplay::NO_SOURCE}) {
            video->setSource(input, false);
            frame();
            for (const LabelObj* label : labels) EXPECT_EQ(text(label).empty(), input != 0) << label->id;
            EXPECT_EQ(lamp->noAlarm(), input != 0);
        }
    });
}

TEST_F(DriverTest, AStatusLabelRemembersOnlyItsOwnCode) {
    run([] {
        VideoDisplay* const video = window(1, 0);
        DriverParams params;
        params.statusMode = statusModeFromName("naes_pc");
        LabelObj* const label = bound<LabelObj>(DRIVER_STATUS, params, video);
        for (bool anew : {false, true}) {
            // Sets a code for one frame; the next frame has an empty status again, and the label
            // must still show the code. The 60 appears as 00:01:00 and the 77 as the number after
            // "PC:".
            frame([](input_status_t& status) { status.naes = {60, 77, 1, 0}; });
            frame();
            EXPECT_EQ(text(label), "PC: 77 01/ 1/1995 00:01:00 S");
            if (anew) bind(label, NO_DRIVER);  // it gets the same place of the pool again
            // Binding again must forget the code, whether it replaces the old binding directly, as
            // in the first round, or follows an unbinding.
            bind(label, DRIVER_STATUS, params);
            frame();
            EXPECT_EQ(text(label), "PC:");
        }
    });
}

}  // namespace
}  // namespace mv

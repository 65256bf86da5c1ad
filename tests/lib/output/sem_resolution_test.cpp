/*
 * Feeds short texts through the QOSL parser to the editor of raster timings and compares the whole
 * raster table with what it should hold. A Resolution object names a raster, its assignments are
 * collected, and they are committed when the object ends. Mistakes are reported on the console and
 * do not make the parse fail. Edits stay in the table, so later expectations in a test build on
 * earlier ones.
 */
#include "lib/output/sem_resolution.h"

#include "tests/qosl/call_log.h"
#include "tests/support/card_test.h"

namespace mv {
namespace {

class TimingEditor : public CardTest {
  protected:
    static void edit(const std::string& text) {
        // One editor serves all the calls, so a context left over from one text would show in the
        // next.
        static SemResolution editor;
        TextStream stream(text);
        QoslStreamInput input;
        input.attachInput(&stream);
        clear_console();
        EXPECT_EQ(QoslParser(&input, &editor).parse(), 0);
    }

    using Row = std::pair<std::string, std::vector<u32>>;
    // The tests address these numbers by position, so their order matters: 0 is tspl and 15 is
    // vsync_polarity.
    static std::vector<Row> table() {
        std::vector<Row> rows;
        for (u32 i = 0; i < RASTERS; ++i) {
            const RasterStd& r = raster_std_entry(i);
            rows.push_back({r.name,
                            {r.tspl, r.aspl, r.tlpf[0], r.tlpf[1], r.alpf[0], r.alpf[1], r.hsync_start,
                             r.hsync_stop, r.vsync_start[0], r.vsync_start[1], r.vsync_stop[0],
                             r.vsync_stop[1], r.vsync_h_pos[0], r.vsync_h_pos[1], r.hsync_polarity,
                             r.vsync_polarity, r.interlaced, r.pixels_per_clock, r.frame_rate}});
        }
        return rows;
    }
};

TEST_F(TimingEditor, ChangesTheNamedRastersAndNothingElse) {
    run([] {
        std::vector<Row> expected = table();
        edit(R"(object Resolution("1080P_60") {
                    tspl = 65537  aspl = 2  tlpf1 = 3  tlpf2 = 4  alpf1 = 5  alpf2 = 6  hsyncstart = 7  hsyncstop = 8
                    vsyncstart1 = 9000  vsyncstart2 = 9000  vsyncstop1 = 11  vsyncstop2 = 65548
                    vsynchpos1 = "13th"  vsynchpos2 = 14  hsyncpolarity = true  interlaced = 256
                })");
        // 65537 keeps its low 16 bits and becomes 1, but vsyncstop2 is limited to 8191 before any
        // such cut, which would have made 65548 into 12. The first field's start keeps its 9000.
        // "13th" reads as 13, the word true as 0, and 256 as true. The copy covers 17 of the 19
        // numbers, so pixels_per_clock and frame_rate must survive.
        std::ranges::copy(std::vector<u32>{1, 2, 3, 4, 5, 6, 7, 8, 9000, 8191, 11, 8191, 13, 14, 0, 1, 1},
                          expected[RASTER_1080P60].second.begin());
        EXPECT_EQ(table(), expected);
        for (const char* text :
             {"Modifiying resolution 1080P_60\nGetting properties for resolution 1080P_60 (16)\ntspl 2200\n",
              "ASSIGN vsyncstart2 = 9000\nWARNING: vsyncstart2 9000 beyond max of 8191 - correcting\n"
              "Setting vsyncstart2 = 9000\n",
              "Committing changes to resolution 1080P_60\nSetting properties for resolution 1080P_60 (16)\n"
              "tspl 1\naspl 2\ntlpf(3,4)\nalpf(5,6)\nhsync_start 7\nhsync_stop 8\nvsync_start(9000,8191)\n"
              "vsync_stop(11,8191)\nvsync_h_pos (13,14)\nhsync_polarity false\nvsync_polarity true\n"
              "interlaced true\n"})
            EXPECT_NE(lines().find(text), std::string::npos) << text;

        // Two objects in one text are committed separately, to entries 0 and 29.
        edit(
            R"(object Resolution("XGA") { vsyncpolarity = 1 } object Resolution("1400X1366") { tspl = 1600 })");
        expected[0].second[15] = 1;
        expected[29].second[0] = 1600;
        EXPECT_EQ(table(), expected);
    });
}

TEST_F(TimingEditor, ReportsAndSkipsWhatItDoesNotKnow) {
    // The editor has its own spelling of names: it knows "XGA" but not "xga", although the table
    // calls the entry that. The unknown name still goes through assigning and committing on the
    // console, so only the unchanged table proves that nothing was stored.
    const std::pair<const char*, const char*> cases[] = {
        {"tspl = 1", "Trying to assign a value with no context\n"},
        {R"(object Window("XGA") { tspl = 1 })",
         "Entering invalid context\nASSIGN tspl = 1\nInvalid context for assignment\nLeaving invalid "
         "context\n"},
        {R"(object Resolution("xga") { tspl = 1 })",
         "Invalid resolution xga, not retrieving current properties\nASSIGN tspl = 1\nSetting tspl = 1\n"
         "Committing changes to resolution xga\nInvalid resolution xga, not committing current properties\n"},
        {R"(object Resolution("XGA") { width = 1 })", "Invalid assign width = 1\nCommitting"},
    };
    run([&] {
        const std::vector<Row> before = table();
        for (const auto& [text, report] : cases) {
            edit(text);
            EXPECT_NE(lines().find(report), std::string::npos) << lines();
            EXPECT_EQ(table(), before) << text;
        }
    });
}

}  // namespace
}  // namespace mv

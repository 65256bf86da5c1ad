/*
 * Scans a fake receiver eye and checks the printed maps, the openings, the rate band and the
 * handling of a controller that is busy or in error. The fake keeps the controller's registers and
 * channel fields, and answers each error check from the picture point that the scan has selected.
 */
#include "sw/links/StratixV_AltXcvrReconfig.h"
#include "tests/support/card_test.h"

namespace mv {

// A controller whose channel 5 has the eye of a picture: '#' no errors, '*' errors, '.' no link.
class PicturedEye final : public StratixV_AltXcvrReconfig {
  public:
    PicturedEye(const std::vector<std::string>& picture, u32 h_step, u32 v_step)
        : _picture(picture), _h_step(h_step), _v_step(v_step) {}
    ~PicturedEye() = default;

    // Channel, offset and data are set first, then the control word acts on them: 1 stores the
    // data in the field, 2 fetches it. Looking up the field creates it as zero if it is new.
    void write(u32 reg, u32 value) override {
        words[reg] = value;
        u32& field = fields[words[CHANNEL]][words[OFFSET]];
        if (reg == CONTROL && value == 1) field = words[DATA];
        if (reg == CONTROL && value == 2) words[DATA] = field;
    }
    u32 read(u32 reg) override { return reg == DATA ? words[DATA] : status; }
    s32 channelPortCheck(u32 channel) override {
        EXPECT_EQ(channel, 5u);
        EXPECT_EQ(getEyeEnable(5), 1u);
        // The height is held as magnitude and sign. Row 0 is height 63, so with steps of 16 the
        // height -49 gives row 112 / 16 = 7.
        const s32 height = s32(getEyeVHeight(5)) * (getEyeVPolarity(5) ? 1 : -1);
        const char point = _picture[u32(63 - height) / _v_step][getEyeHPhase(5) / _h_step];
        return point == '#' ? 0 : point == '*' ? 7 : -1;
    }

    u32 status = 0;
    std::map<u32, std::map<u32, u32>> fields;  // of a channel, by offset

  private:
    enum : u32 { CHANNEL = 16, CONTROL = 18, OFFSET = 19, DATA = 20 };
    std::map<u32, u32> words;
    const std::vector<std::string> _picture;
    const u32 _h_step, _v_step;
};

using EyeScan = CardTest;

TEST_F(EyeScan, PrintsMapsAndOpenings) {
    run([] {
        PicturedEye eye({"****************",  //
                         "**####*****##***",  // counts with 2
                         "*###****.###****",  //
                         "*##*****.##*****",  //
                         "*##**#***#######",  // the last run has no end
                         "**#*************",  //
                         "**#*************",  //
                         "................"},
                        4, 16);
        eye.fields[5][3] = 1 << 2 | 1 << 13 | 1 << 9;
        clear_console();
        eye.eyeScan(5, 4, 16, 2970);
        // The horizontal opening comes from the superimposed map: three good columns of 4 make 12,
        // ending before H = 16. The vertical one comes from the full map, where column 2 is good
        // in six rows of 16, so 96, ending before V = -49.
        EXPECT_EQ(lines(),
                  "........\n"
                  "****************63\n"
                  "**####*****##***47\n"
                  "*###****.###****31\n"
                  "*##*****.##*****15\n"
                  "*##**#***#######01\n"
                  "**#*************17\n"
                  "**#*************33\n"
                  "................49\n"
                  "Superimposed Eye\n"
                  "********63\n"
                  "***##***47\n"
                  ".###****31\n"
                  ".##*****15\n"
                  "*##**#**01\n"
                  "********17\n"
                  "********33\n"
                  "........49\n"
                  "Largest H Opening 12/32  at H = 16, V = 31\n"
                  "Largest V Opening 96/128 at H = 8, V = -49\n");
        // The last point stays selected, phase 60 and height 49. Bit 13 is kept while the band
        // goes from 1 to 2.
        EXPECT_EQ(eye.fields[5], (std::map<u32, u32>{{0, 0}, {1, 60}, {2, 49}, {3, 1 << 13 | 2 << 9}}));
    });
}

TEST_F(EyeScan, ChoosesTheBandOfTheRate) {
    run([] {
        // Pairs on both sides of the limits 7500, 2500 and 1000.
        const struct {
            u32 rate, band;
        } cases[] = {{10000, 3}, {7500, 3}, {7499, 2}, {5940, 2}, {2500, 2}, {2499, 1}, {1000, 1}, {999, 0}};
        for (const auto& c : cases) {
            PicturedEye eye({"#", "#"}, 64, 128);
            eye.eyeScan(5, 64, 128, c.rate);
            EXPECT_EQ(eye.getEyeRateBand(5), c.band) << c.rate;
        }
    });
}

TEST_F(EyeScan, AControllerThatStaysBusyIsGivenUp) {
    run([] {
        PicturedEye eye({}, 1, 1);
        eye.status = 0x300;  // an error counts only once it has ended
        clear_console();
        eye.setRxEqCtrl(5, 3);
        EXPECT_EQ(lines(), "Transceiver channel 5 stays busy\n");
        eye.writeWord(20, 9);
        EXPECT_EQ(eye.readWord(20), 9u);
    });
}

TEST_F(EyeScan, AnErrorOfTheControllerStopsTheCard) {
    expect_panic("abort", [] {
        PicturedEye eye({}, 1, 1);
        // Bit 9 without the busy bit 8 is an operation that ended with an error.
        eye.status = 0x200;
        eye.getRxEqCtrl(5);
    });
    EXPECT_TRUE(printed("FATAL:sw/links/StratixV_AltXcvrReconfig.cpp["));
}

}  // namespace mv

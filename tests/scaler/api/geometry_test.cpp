/*
 * Turns requests for a scaled picture into pipeline settings and checks the settings held in the
 * scaler's shadow. calculate() sends a request to one of four calculations: a single pipeline, a
 * down and up pair, or a picture split into halves on reading or writing. Fixed cases compare the
 * settings as text made by reading(), shaping(), framing() and writing(). Random requests have no
 * known answer, so is_sound() checks instead that the stages fit together, and a last test feeds
 * extreme values to odd builds.
 */
#include <cmath>
#include <random>

#include "tests/scaler/api/scaler_test.h"

namespace mv {

using Request = SimpleScaleSettings;
using Numbers = std::vector<u32>;

// The fold streams the parts in order without separators, so callers put the spaces and signs in
// themselves.
static std::string text_of(auto... parts) {
    std::ostringstream text;
    (text << ... << parts);
    return text.str();
}

// Lengths as counts: first burst and line + bursts x lines; columns / of how many, lines; sizes; and so on.
static std::string reading(const Shadow& s) {
    return text_of("read ", s.InHStart, ",", s.InVStart, "+", s.SDRAMRportLength + 1, "x",
                   s.xformVLength + 1);
}
// A right edge of 0 stands for the end of the line, so "crop 0-0/1920" keeps the full line. An "i"
// marks an interlaced side.
static std::string shaping(const Shadow& s) {
    return text_of("crop ", s.CropHLeft, "-", s.CropHRight, "/", s.CropHTotal + 1, ",", s.CropVTop, "-",
                   s.CropVBottom, " scale ", s.InHLength + 1, "x", s.InVLines + 1,
                   s.InterlacedIn ? "i>" : ">", s.OutHLength + 1, "x", s.OutVLines + 1,
                   s.InterlacedOut ? "i" : "");
}
static std::string framing(const Shadow& s) {
    return text_of("border ", s.BorderHLeft, "-", s.BorderHRight, "/", s.BorderHTotal + 1, ",", s.BorderVTop,
                   "/", s.BorderVTotal + 1);
}
static std::string writing(const Shadow& s) { return text_of("write ", s.SDRAMWportLength + 1); }
static std::string whole(const Shadow& s) {
    return reading(s) + " " + shaping(s) + " " + framing(s) + " " + writing(s);
}

class ScalerGeometry : public ScalerTest {
  protected:
    // The wild test casts i % 4 to this type, so the values must stay four in number and start
    // from 0.
    enum Form { SINGLE, DOWN_UP, SPLIT_READ, SPLIT_WRITE };

    // On pipeline 1 of `scaler` and 2 of `other`.
    void calculate(Form form, const Request& r) {
        if (form == SINGLE) scaler.calcScaleSettings(1, &r);
        // The up scaler is the object called here and the down scaler is passed in. For the split
        // forms it is the first half's scaler that is called.
        if (form == DOWN_UP) other.calcDownUpScaleSettings(&r, 1, 2, &scaler, false);
        if (form == SPLIT_READ) scaler.calcSplitReadScaleSettings(&r, 1, 2, &other, true);
        if (form == SPLIT_WRITE) scaler.calcSplitWriteScaleSettings(&r, 1, 2, &other, true);
    }
    void start_both(void (*change)(Config&)) {
        scaler.start(change);
        other.start(change);
    }

    // A build that has all that pairs need.
    static void complete(Config& c) {
        // Rotation and split writes depend on these settings; a pair started without them refuses
        // a quarter turn.
        c.HFiltDepth = 4;
        c.SampleWidth = 8;
        c.SDRAMRportPixelsPerBurst = c.SDRAMWportPixelsPerBurst = 128;
        c.SDRAMWportHFlipSupported = c.SDRAMWportHCropSupported = c.SDRAMRportTransformSupported = true;
        c.RotateBurstCount = 1;
        c.RotateBRAMWidth = 4;
    }

    static inline const std::string BAD_SIZE = "ERROR Invalid input or window size! Exiting!\n";
};

TEST_F(ScalerGeometry, CropsAreBroughtWithinThePicture) {
    run_started([&] {
        using Crop = std::array<double, 4>;  // width, height, left, top
        constexpr Crop ALL{100, 100, 0, 0};
        // A crop that sticks out keeps its position and loses size: top 75 with height 50 becomes
        // height 25. A position without a size, one size alone, or a start at 100 discards the
        // whole crop instead.
        const struct {
            Crop asked, result;
            const char* said = "";
        } cases[] = {
            {ALL, ALL},
            {{}, ALL},
            {{100, 50, 1, 0}, {99, 50, 1, 0}, "WARNING Adjusting crop width so that left+width = 100.\n"},
            {{10, 50, 0, 75}, {10, 25, 0, 75}, "WARNING Adjusting crop height so that top+height = 100.\n"},
            {{0, 0, 10, 0},
             ALL,
             "WARNING Crop top and crop left will be ignored if crop width and/or crop height are zero.\n"},
            {{50, 0, 0, 0},
             ALL,
             "WARNING Crop width and crop height need to be set together.  Crop settings will be ignored.\n"},
            {{50, 50, 100, 0},
             ALL,
             "WARNING One or more crop settings are too large.  Crop settings will be ignored.\n"},
        };
        for (const auto& [a, result, text] : cases) {
            Crop c;
            MVScalerTop::calcCropPercent(a[0], a[1], a[2], a[3], &c[0], &c[1], &c[2], &c[3]);
            EXPECT_EQ(c, result);
            EXPECT_EQ(said(), text);
        }
    });
}

TEST_F(ScalerGeometry, PrecropsAndAddresses) {
    run_started([&] {
        scaler.start([](Config& c) {
            c.IncPrecrop = true;
            c.InPixelsPerClock = 4;
        });
        // Positions count in clocks of four pixels, so the last one in a line of 1920 is 1916, and
        // the left half ends at 956. An overlap of 100 moves the start of the right half from 960
        // back to 860. The last case is refused and expects what the case before it left, so the
        // order of the two matters.
        const struct {
            SimpleInputSettings input;
            InputSettings result;
            const char* said = "";
        } cases[] = {
            {{}, {1916, 1916, 0, 0}},
            {{1920, 1080, 2}, {1916, 956, 0, 960}},
            {{1920, 1080, 3}, {1916, 1916, 960, 0}},
            {{1920, 1080, 4}, {1916, 1020, 0, 1024}},
            {{1920, 1080, 5, 100}, {1916, 1916, 860, 0}},
            {{1918}, {1914, 1914, 0, 0}, "WARNING Input width is not divisible by in_pixels_per_clock\n"},
            {{720, 0}, {1914, 1914, 0, 0}, "ERROR Invalid input size! Exiting!\n"},
        };
        for (const auto& c : cases) {
            // With a third argument the settings go to that scaler and follow its build, not the
            // one of the object called.
            other.calcInputSettings(4, &c.input, &scaler);
            EXPECT_TRUE(scaler.getSameInputSettings(4, &c.result)) << &c - cases;
            EXPECT_EQ(said(), c.said);
        }
        // Without it the object uses its own build, which has neither setting. One pixel a clock
        // then makes the last position 1919.
        other.calcInputSettings(0, &cases[1].input);
        EXPECT_EQ(other.getPrecropHTotal(0), 1919u);
        EXPECT_EQ(said(),
                  "WARNING Scaler Config has INC_PRECROP == false and precrop_mode != FULL!\n"
                  "WARNING Scaler Config has IN_PIXELS_PER_CLOCK == 0! Will treat as 1.\n");

        const Config config{.SDRAMNumWPageBits = 16};
        WritePortSettings port{.AddressOffsetBursts = 16};
        // The page is shifted up by 16 bits and the burst offset added. The top 1 of 0x10003 falls
        // out of the 32 bits, leaving 0x30000 + 0x10.
        MVScalerTop::calcWportAddr(0x10003, &config, &port);
        EXPECT_EQ(port.SDRAMWportAddr, 0x30010u);

        const Request plain, flagged{.Flag4 = true}, turned{.Angle = ANGLE_90};
        // Flag4 does not count as a difference between requests, while the angle does.
        EXPECT_TRUE(MVScalerTop::getSameSimpleScaleSettings(&plain, &flagged));
        EXPECT_FALSE(MVScalerTop::getSameSimpleScaleSettings(&plain, &turned));
        // The calculations change the shadow; nothing has reached the registers.
        EXPECT_EQ(scaler.writes(), "");
    });
}

TEST_F(ScalerGeometry, OnePipeline) {
    run_started([&] {
        // This build reads bursts of 32 pixels and writes bursts of 24, rounded up: 1920 columns
        // are 60 and 80 bursts, and a window 800 wide takes 34, because 800 / 24 is 33.3.
        const struct {
            // ASPECT_FILL trims the picture to the shape of the window: 1440 columns at 16:9 use
            // 810 of 1080 lines. Half of the spare 270 is 135, and the top edge comes out as the
            // even 136.
            Request request;
            // A left edge is split into whole bursts and a crop. ASPECT_SOURCE_SIZE centres 800 of
            // 1920 columns, which puts the edge at 560, or 17 x 32 + 16. So 26 bursts are read
            // from number 17, and columns 16 to 816 of those 832 are kept.
            const char* settings;
            void (*config)(Config&) = nullptr;
        } cases[] = {
            {{},
             "read 0,0+60x1080 crop 0-0/1920,0-1080 scale 1920x1080>1920x1080 border 0-0/1920,0/1080 write "
             "80"},
            {{.InWidth = 1440},
             "read 0,0+45x1080 crop 0-0/1440,0-1080 scale 1440x1080>1440x1080 border 240-1680/1920,0/1080 "
             "write 80"},
            {{.InWidth = 1440, .AspectMode = ASPECT_FILL},
             "read 0,136+45x810 crop 0-0/1440,0-810 scale 1440x810>1920x1080 border 0-0/1920,0/1080 write "
             "80"},
            {{.InWidth = 1440, .AspectMode = ASPECT_FILL},
             "read 0,0+45x1080 crop 0-0/1440,136-946 scale 1440x810>1920x1080 border 0-0/1920,0/1080 write "
             "80",
             [](Config& c) { c.OSDBeforeScale = true; }},
            {{.OutWidth = 800, .OutHeight = 600, .AspectMode = ASPECT_SOURCE_SIZE},
             "read 17,240+26x600 crop 16-816/832,0-600 scale 800x600>800x600 border 0-0/800,0/600 write 34"},
            {{.InHeight = 540, .OutWidth = 641, .OutHeight = 360, .InterlacedIn = true, .AspectMode = 9},
             "read 0,0+60x540 crop 0-0/1920,0-540 scale 1920x540i>640x360 border 0-0/641,0/360 write 27"},
            {{.InHeight = 540, .OutHeight = 270, .InterlacedIn = true, .InterlacedOut = true},
             "read 0,0+60x540 crop 0-0/1920,0-540 scale 1920x540i>960x270i border 480-1440/1920,0/270 write "
             "80"},
            {{.CropTop = 25, .CropLeft = 11, .CropHeight = 50, .CropWidth = 25},
             "read 6,270+16x540 crop 20-500/512,0-540 scale 480x540>960x1080 border 480-1440/1920,0/1080 "
             "write 80"},
            {{.OutWidth = 400,
              .OutHeight = 401,
              .AspectMode = ASPECT_FIT_CUSTOM,
              .AspectNum = 4,
              .AspectDen = 3},
             "read 0,0+60x1080 crop 0-0/1920,0-1080 scale 1920x1080>400x300 border 0-0/400,50/401 write 17"},
            {{.AspectMode = ASPECT_FILL_CUSTOM, .AspectNum = 4, .AspectDen = 3},
             "read 0,136+60x810 crop 0-0/1920,0-810 scale 1920x810>1920x1080 border 0-0/1920,0/1080 write "
             "80"},
            {{.AspectMode = ASPECT_FILL_CUSTOM_SIDES, .AspectNum = 4, .AspectDen = 3},
             "read 0,0+60x1080 crop 0-0/1920,0-1080 scale 1920x1080>1920x1080 border 0-0/1920,0/1080 write "
             "80"},
            {{.OutWidth = 1440, .AspectMode = ASPECT_FILL_CUSTOM_SIDES},
             "read 7,0+46x1080 crop 16-1456/1472,0-1080 scale 1440x1080>1440x1080 border 0-0/1440,0/1080 "
             "write 60"},
            // A fitted side rounds to 0; a crop lies between two pixels; a sliver's area overflows 32 bits.
            {{.OutWidth = 1, .OutHeight = 90},
             "read 0,0+60x1080 crop 0-0/1920,0-1080 scale 1920x1080>2x2 border 0-0/2,44/90 write 1"},
            {{.CropTop = 51,
              .CropLeft = 51,
              .CropHeight = 1,
              .CropWidth = 1,
              .InWidth = 32,
              .InHeight = 32,
              .AspectMode = ASPECT_STRETCH},
             "read 0,18+1x2 crop 18-20/32,0-2 scale 2x2>1920x1080 border 0-0/1920,0/1080 write 80"},
            {{.InWidth = 2, .InHeight = 512, .OutWidth = 4096},
             "read 0,0+1x512 crop 0-2/32,0-512 scale 2x512>4x1080 border 2046-2050/4096,0/1080 write 171"},
        };
        for (const auto& c : cases) {
            scaler.start(c.config);
            calculate(SINGLE, c.request);
            EXPECT_EQ(whole(scaler.shadow(1)), c.settings) << &c - cases;
        }
        EXPECT_EQ(scaler.writes(), "");
    });
}

TEST_F(ScalerGeometry, AnInputScalerCropsTheLineAsItArrives) {
    run_started([&] {
        scaler.start(as_input_scaler);
        calculate(SINGLE, {.InWidth = 720,
                           .InHeight = 243,
                           .OutWidth = 181,
                           .OutHeight = 122,
                           .AspectMode = ASPECT_STRETCH});
        // The odd window width of 181 is scaled to an even 180.
        EXPECT_EQ(shaping(scaler.shadow(1)), "crop 0-0/720,0-243 scale 720x243>180x122");
        EXPECT_EQ(writing(scaler.shadow(1)), "write 6");
        calculate(SINGLE, {.CropTop = 10, .CropLeft = 10, .CropHeight = 50, .CropWidth = 50});
        // No memory is read here, so the crop counts from the start of the full line: 10 percent
        // of 1920 is 192, and 50 percent adds 960.
        EXPECT_EQ(shaping(scaler.shadow(1)), "crop 192-1152/1920,108-648 scale 960x540>1920x1080");
    });
}

TEST_F(ScalerGeometry, LeavesTheOtherSettingsAlone) {
    run_started([&] {
        scaler.calcFieldIn(1, true);
        scaler.calcBorderColour(1, 64, 512, 513);
        scaler.calcWportAddr(1, 160);
        scaler.calcRportAddr(1, 13);
        // Turns set earlier are the exception among the other settings: a request without an angle
        // has to clear them.
        scaler.setTransform(1, true, true, true);
        scaler.setHFlipIn(1, true);
        calculate(SINGLE, {.Flag4 = true});
        const Shadow s = scaler.shadow(1);
        // The field, border colour and addresses come from the calls above and must survive the
        // calculation, while Flag4 is taken from the request.
        EXPECT_EQ((Numbers{s.FieldIn, s.Flag4, s.BorderCRR, s.SDRAMWportAddr, s.SDRAMRportAddr}),
                  (Numbers{1, 1, 513, 160 << 18, 13 << 17}));
        EXPECT_FALSE(s.HFlipIn || s.HFlipOut || s.VFlip || s.Rotate);
    });
}

TEST_F(ScalerGeometry, ARefusedRequestChangesNothing) {
    run_started([&] {
        // The complete build supports turning and split writes, so a refusal comes from the
        // request itself.
        start_both(complete);
        const std::string bad_aspect = "ERROR Invalid custom aspect ratio! Exiting!\n";
        const std::string bad_angle = "ERROR Rotation not supported! Exiting!\n";
        // The first request has two faults, an unsupported angle and an empty window. Its one
        // expected message shows that the size is checked first.
        const struct {
            Form form;
            Request request;
            std::string said;
        } cases[] = {
            {SINGLE, {.Angle = ANGLE_90, .OutHeight = 0}, BAD_SIZE},
            {SINGLE, {.AspectMode = 5, .AspectNum = 0}, bad_aspect},
            {SINGLE, {.AspectMode = 6, .AspectDen = 0}, bad_aspect},
            {SINGLE, {.Angle = ANGLE_90}, bad_angle},
            {DOWN_UP, {.AspectMode = 7, .AspectNum = 0}, bad_aspect},
            {DOWN_UP, {.Angle = ANGLE_90, .MaxIntWidthRot = 100}, BAD_SIZE},
            {SPLIT_READ, {.Angle = ANGLE_180}, bad_angle},
            {SPLIT_READ, {.OutWidth = 1}, BAD_SIZE},
            {SPLIT_READ, {.InWidth = 3}, BAD_SIZE},
            {SPLIT_WRITE, {}, "ERROR User crop not supported! Exiting!\n"},
            {SPLIT_WRITE, {.CropHeight = 100, .CropWidth = 100, .InWidth = 2}, BAD_SIZE},
        };
        for (const auto& c : cases) {
            calculate(c.form, c.request);
            EXPECT_EQ(said(), c.said) << &c - cases;
        }
        const Request good;
        // Pipeline 10 does not exist. The pair calculations check both of their indexes and name
        // the side that is wrong.
        scaler.calcScaleSettings(10, &good);
        scaler.calcDownUpScaleSettings(&good, 1, 10, &other, true);
        scaler.calcSplitWriteScaleSettings(&good, 10, 2, &other, true);
        EXPECT_EQ(said(),
                  OUT_OF_BOUNDS +
                      "ERROR US Pipeline index out of bounds!\nERROR ScA Pipeline index out of bounds!\n");

        start_both(nullptr);  // has no rotation buffer
        calculate(DOWN_UP, {.Angle = ANGLE_90});
        EXPECT_EQ(
            said(),
            "WARNING Down Scaler will pack pixels into memory differently than Up Scaler unpacks them!\n"
            "WARNING Up Scaler Config has TRANSFORM_SUPPORTED == false, and Angle is not 0!\n" +
                BAD_SIZE);
        // The warnings alone do not stop the calculation, but the size error does, and both
        // shadows must still read like one without settings.
        EXPECT_EQ(whole(scaler.shadow(1)), whole({}));
        EXPECT_EQ(whole(other.shadow(2)), whole({}));
    });
}

// ---- Pairs

TEST_F(ScalerGeometry, OverlapsScaleToEvenPixels) {
    run_started([&] {
        // The overlap should scale to a whole, even number of output pixels: from 960 to 360, 16
        // pixels become exactly 6. Under a limit of 15 no such pair is found, so 10 and a rounded
        // 4 are used and appear in the second pair of results too. The second pair is 0 when the
        // first is exact.
        const struct {
            u32 in, out, limit;
            Numbers overlap;
        } cases[] = {
            {960, 480, 64, {8, 4, 0, 0}},   {960, 640, 64, {12, 8, 0, 0}},    {960, 360, 64, {16, 6, 0, 0}},
            {960, 360, 15, {10, 4, 10, 4}}, {960, 502, 64, {42, 22, 42, 22}}, {960, 480, 6, {0, 0, 0, 0}},
            {0, 480, 64, {0, 0, 0, 0}},     {960, 0, 64, {0, 0, 0, 0}},
        };
        for (const auto& c : cases) {
            Numbers o(4);
            MVScalerTop::calcSplitOverlap(4, c.in, c.out, c.limit, &o[0], &o[1], &o[2], &o[3]);
            EXPECT_EQ(o, c.overlap) << &c - cases;
            // No overlap, whether through a low limit or an empty side, goes with the warning.
            EXPECT_EQ(said(), o[0] ? ""
                                   : "WARNING Maximum allowed overlap is less than the minimum required "
                                     "overlap, no overlap will be added!\n");
        }
    });
}

TEST_F(ScalerGeometry, DownAndUpTurnThePicture) {
    run_started([&] {
        start_both(complete);
        // The picture passes through memory: the first pipeline shrinks and writes it, the second
        // reads, turns and enlarges it. What the first writes must therefore match what the second
        // reads, such as 606 lines in the 90 degree case, which become 606 columns after the turn.
        const struct {
            Request request;
            const char *down, *up;
            // A half turn is made of both flips on reading. The quarter turns share the turn and
            // differ in the flip: 90 degrees flips on reading, 270 on writing.
            Numbers flips;  // on writing with its two offsets; on reading: horizontal, vertical, turn
        } cases[] = {
            {{.InHeight = 540, .InterlacedIn = true, .MaxIntWidth = 1001},
             "crop 0-0/1920,0-0 scale 1920x540i>1000x540i write 8",
             "read 0,0+8x540 crop 0-1000/1024,0-540 scale 1000x540i>1920x1080 border 0-0/1920,0/1080",
             {0, 0, 0, 0, 0, 0}},
            {{.Angle = ANGLE_90},
             "crop 0-0/1920,0-0 scale 1920x1080>1024x606 write 8",
             "read 0,0+5x606 crop 2-0/608,0-1024 scale 606x1024>606x1080 border 656-1262/1920,0/1080",
             {0, 0, 0, 1, 0, 1}},
            {{.Angle = ANGLE_180, .CropTop = 25, .CropLeft = 25, .CropHeight = 25, .CropWidth = 50},
             "crop 480-1440/1920,270-0 scale 960x270>960x270 write 8",
             "read 0,0+8x270 crop 64-0/1024,0-270 scale 960x270>1920x540 border 0-0/1920,269/1080",
             {0, 0, 0, 1, 1, 0}},
            {{.Angle = ANGLE_270},
             "crop 0-0/1920,0-0 scale 1920x1080>1080x606 write 9",
             "read 0,0+5x606 crop 2-0/608,0-1080 scale 606x1080>606x1080 border 656-1262/1920,0/1080",
             {1, 8, 3, 0, 0, 1}},
        };
        for (const auto& c : cases) {
            calculate(DOWN_UP, c.request);
            const Shadow down = scaler.shadow(1), up = other.shadow(2);
            EXPECT_EQ(shaping(down) + " " + writing(down), c.down);
            // Lines read from memory are padded to a multiple of 32 columns: 606 becomes 608, and
            // the crop removes the other 2. They are cut on the left if the picture was flipped,
            // otherwise on the right.
            EXPECT_EQ(reading(up) + " " + shaping(up) + " " + framing(up), c.up);
            EXPECT_EQ((Numbers{down.HFlipIn, down.HFlipOffsetWord, down.HFlipOffsetRam, up.HFlipOut, up.VFlip,
                               up.Rotate}),
                      c.flips);
        }
    });
}

TEST_F(ScalerGeometry, HalvesMeetAtTheSeam) {
    run_started([&] {
        start_both([](Config& c) {
            complete(c);
            // Small bursts let the halves meet close to the middle: 960 is burst 120.
            c.SDRAMRportPixelsPerBurst = c.SDRAMWportPixelsPerBurst = 8;
        });
        auto read = [](const Shadow& s) { return reading(s) + " " + shaping(s) + " " + framing(s); };
        // The left half reads one burst beyond the middle, 121 x 8 = 968 columns, and the right
        // half starts exactly at the middle.
        calculate(SPLIT_READ, {});
        EXPECT_EQ(read(scaler.shadow(1)),
                  "read 0,0+121x1 crop 0-0/968,0-1080 scale 968x1080>968x1080 border 0-0/968,0/1080");
        EXPECT_EQ(read(other.shadow(2)),
                  "read 120,0+120x1 crop 0-0/960,0-1080 scale 960x1080>960x1080 border 0-0/960,0/1080");
        // The picture fits as 1004 x 565, so each half is 502 wide, with an overlap of 42 columns
        // that scale to 22. That gives 1002 columns scaled to 524. The right half starts at 960 -
        // 42 = 918, which is burst 114 and 6 columns. Half of the window, 601, plus 22 makes 623,
        // leaving a border of 99 on the outer side.
        calculate(SPLIT_READ, {.OutWidth = 1202, .OutHeight = 565});
        EXPECT_EQ(said(), "WARNING Left half will be chroma swapped!\n\n");
        EXPECT_EQ(read(scaler.shadow(1)),
                  "read 0,0+126x1 crop 0-1002/1008,0-1080 scale 1002x1080>524x565 border 99-0/623,0/565");
        EXPECT_EQ(read(other.shadow(2)),
                  "read 114,0+126x1 crop 6-0/1008,0-1080 scale 1002x1080>524x565 border 0-524/623,0/565");

        auto written = [](const Shadow& s) {
            return text_of(shaping(s), " ", writing(s), " of ", s.WportCropHLeft, "-", s.WportCropHRight, "/",
                           s.WportCropHTotal + 1, " at ", s.AddressOffsetBursts);
        };
        // Set on the first pipeline alone; the split must carry it over to the second, as checked
        // below.
        scaler.calcFieldIn(1, true);
        // Each half writes 60 bursts of 8 pixels, and the right one starts at burst 60. The left
        // one scales 4 pixels more, 484, and the crop at the write port drops them after 480.
        calculate(SPLIT_WRITE, {.CropHeight = 100,
                                .CropWidth = 100,
                                .OutWidth = 950,
                                .OutHeight = 540,
                                .AspectMode = ASPECT_STRETCH});
        EXPECT_EQ(written(scaler.shadow(1)),
                  "crop 0-968/1024,0-1080 scale 968x1080>484x540 write 60 of 0-480/484 at 0");
        EXPECT_EQ(written(other.shadow(2)),
                  "crop 64-0/1024,0-1080 scale 960x1080>480x540 write 60 of 0-0/480 at 60");
        EXPECT_TRUE(other.getFieldIn(2));

        // Builds that differ cause warnings, not a refusal.
        other.start([](Config& c) { c.IncBorder = false; });
        calculate(SPLIT_READ, {});
        EXPECT_EQ(said(),
                  "WARNING Scaler Configs don't match!\nWARNING Scaler Config has INC_BORDER == false!\n");
    });
}

// ---- Random requests

struct Dice {
    // The fixed seed repeats the same requests on each run, so the index in a failure message
    // leads back to its request.
    std::mt19937 engine{8};

    // Gives 0 to n - 1; n must not be 0.
    u32 below(u32 n) { return engine() % n; }
    // One side in three is at most 8 pixels, where rounding matters most; the others go up to
    // 4096.
    u32 side() { return 1 + below(below(3) ? 4096 : 8); }
    Request plausible() {
        Request r{.InWidth = side(),
                  .InHeight = side(),
                  .OutWidth = side(),
                  .OutHeight = side(),
                  .InterlacedIn = !below(3),
                  .InterlacedOut = !below(3),
                  .AspectMode = below(9),
                  .AspectNum = 1 + below(20),
                  .AspectDen = 1 + below(20)};
        // Half of the crops start at 0, the others anywhere up to 99.9 percent.
        r.CropLeft = below(2) * below(1000) / 10.0;
        // Takes a part of what remains to the right. The divisor is at least 1.01, so the crop
        // ends before 100: from 40 the width is at most 59.4. Large divisors leave slivers.
        r.CropWidth = (100 - r.CropLeft) / (1.01 + below(2) * below(200));
        r.CropTop = below(2) * below(1000) / 10.0;
        r.CropHeight = (100 - r.CropTop) / (1.01 + below(2) * below(200));
        return r;
    }
    Request wild() {
        // Zero, tiny numbers and those around the signed and unsigned limits, where sums and
        // products of 32 bits wrap.
        const u32 numbers[] = {0, 1, 2, 3, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFE, 0xFFFFFFFF};
        const double percents[] = {0, 100, -1, 1e-300, -1e300, 1e300, NAN, -INFINITY};
        Request r = plausible();
        // Half of the requests keep the whole picture, so that the other odd values are also tried
        // without a crop.
        if (below(2)) {
            r.CropLeft = r.CropTop = 0;
            r.CropWidth = r.CropHeight = 100;
        }
        if (below(2)) r.Angle = below(6);
        r.MaxOverlap = below(200);
        for (u32* v : {&r.InWidth, &r.InHeight, &r.OutWidth, &r.OutHeight, &r.AspectNum, &r.AspectDen,
                       &r.MaxIntWidth, &r.MaxIntHeightRot}) {
            // About one field in eight is replaced, so a request usually has a few bad values
            // among plausible ones.
            if (!below(8)) *v = numbers[below(8)];
        }
        for (double* v : {&r.CropLeft, &r.CropTop, &r.CropWidth, &r.CropHeight}) {
            if (!below(12)) *v = percents[below(8)];
        }
        return r;
    }
};

// No stage takes a pixel that the one before has not delivered, and the whole window is written.
static bool is_sound(const Request& r, const Shadow& s, const MVScalerTop& scaler) {
    const bool reads = scaler.getIncSDRAMRport(), frames = scaler.getIncBorder();
    // What arrives at the crop stage: whole bursts of 32 columns if the build reads from memory,
    // otherwise the input line itself.
    const u32 columns = reads ? (s.SDRAMRportLength + 1) * 32 : r.InWidth,
              lines = reads ? s.xformVLength + 1 : r.InHeight;
    // A right edge of 0 means the end of the line.
    const u32 right = s.CropHRight ? s.CropHRight : s.CropHTotal + 1;
    // With a border stage the window is what leaves that stage; without one it is the scaler's own
    // output.
    const u32 width = frames ? s.BorderHTotal + 1 : s.OutHLength + 1,
              height = frames ? s.BorderVTotal + 1 : s.OutVLines + 1;
    const u32 burst = scaler.getSDRAMWportPixelsPerBurst();
    // The picture limit uses the right edge of the crop, not the columns read, because the last
    // burst may be padding: a picture 2 wide is read as 32 columns and cropped at 2. An odd last
    // index means an even width. A window side of 1 counts as 2. The last line asks for just
    // enough bursts: for 1920 at 24 pixels, 79 are too few and 80 suffice.
    return s.CropHTotal + 1 == columns && s.CropHLeft < right && right <= columns &&
           s.CropVTop < s.CropVBottom && s.CropVBottom <= lines && s.InHStart * 32 + right <= r.InWidth &&
           s.InVStart + lines <= r.InHeight && s.InHLength + 1 == right - s.CropHLeft &&
           s.InVLines + 1 == s.CropVBottom - s.CropVTop && s.OutHLength % 2 == 1 && s.OutVLines >= 1 &&
           (!frames || (s.BorderHLeft + s.OutHLength < width && s.BorderVTop + s.OutVLines < height &&
                        width == std::max(r.OutWidth, 2u) && height == std::max(r.OutHeight, 2u))) &&
           s.SDRAMWportLength * burst < width && width <= (s.SDRAMWportLength + 1) * burst;
}

TEST_F(ScalerGeometry, EveryStageGetsWhatItTakes) {
    run_started([&] {
        Dice dice;
        // Builds that read from memory, take the line as it arrives, and trim at the crop stage
        // instead of on reading.
        void (*builds[])(Config&) = {nullptr, as_input_scaler, [](Config& c) { c.OSDBeforeScale = true; }};
        for (auto build : builds) {
            scaler.start(build);
            for (int i = 0; i < 20000; ++i) {
                // The dice run on from build to build, so each build gets requests of its own.
                const Request r = dice.plausible();
                calculate(SINGLE, r);
                ASSERT_TRUE(is_sound(r, scaler.shadow(1), scaler)) << i << ": " << whole(scaler.shadow(1));
            }
        }
    });
}

// The sanitizers judge this one.
TEST_F(ScalerGeometry, WildRequestsAndBuildsAreHarmless) {
    run([&] {
        Dice dice;
        for (int i = 0; i < 3000; ++i) {
            // Both scalers start afresh because the round before may have left them with an odd
            // build.
            start_both(complete);
            Config c;
            scaler.getConfiguration(&c);
            for (u32* v : {&c.HFiltDepth, &c.SampleWidth, &c.SDRAMWidth, &c.SDRAMRportWidth,
                           &c.SDRAMWportWidth, &c.RotateBurstCount, &c.RotateBRAMWidth,
                           &c.SDRAMRportPixelsPerBurst, &c.SDRAMWportPixelsPerBurst}) {
                // One value in twenty changes, and at least half of the new ones are 0, which
                // matters wherever a build value is a divisor.
                if (!dice.below(20)) *v = dice.below(2) * dice.below(2048);
            }
            // Any number but 0 becomes true, so three builds in four can turn the picture.
            c.SDRAMRportTransformSupported = dice.below(4);
            scaler.setConfiguration(&c);
            // In one round out of eight the other scaler keeps the complete build, so that pairs
            // with different builds are tried too.
            if (dice.below(8)) other.setConfiguration(&c);
            // The remainder takes the four forms in turn, 750 rounds each.
            calculate(Form(i % 4), dice.wild());
        }
    });
}

}  // namespace mv

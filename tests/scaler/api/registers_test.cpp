/*
 * Exercises a scaler's register interface by preparing the values its registers return and then
 * checking which registers were read or written and what was printed. The flow is to start the
 * scaler, call setters, dumps or uploads, and compare the text from writes() and said(). In
 * writes() each entry is a decimal register number, an equals sign and a hexadecimal value, in the
 * order written. Both writes() and said() hand over only what has gathered since they were last
 * asked, so the order of calls and checks matters. The uploads at the end follow the same pattern,
 * with calls recording which transfer route was used.
 */
#include <functional>

#include "tests/scaler/api/scaler_test.h"

namespace mv {

using ScalerRegisters = ScalerTest;

// "Label=value ..." of a dump's lines.
static std::string values(const std::string& dump) {
    // Drops every space and turns each newline into one space, so the dump line "  Version   = 7"
    // becomes "Version=7 ". Column padding therefore can't break a comparison, and the result ends
    // in a space when the dump ends in a newline.
    std::string text;
    for (char c : dump) {
        if (c != ' ') text += c == '\n' ? ' ' : c;
    }
    return text;
}

TEST_F(ScalerRegisters, ConfigurationIsDecodedAndDumped) {
    run([&] {
        // The upper half is all ones, yet Version is expected to be 7, so only the low 32 bits of
        // a register read may count.
        scaler.readable[0] = 0xFFFFFFFF00000007;
        // Several fields share one register: here the low half gives HLengthBits 13 and the high
        // half VLengthBits 12. In the next value the low byte 0x20 gives SDRAMNumAddrBits 32, and
        // the rest, 0x12345, gives SDRAMMaxLength 74565.
        scaler.readable[4] = 0x000C000D;
        scaler.readable[5] = 0x1234520;
        scaler.readable[3] = 0x00800100;
        scaler.readable[6] = 0x4003500;
        scaler.readable[7] = 0xBE028F3E;
        scaler.readable[8] = 0x19402018;
        // One field per byte, lowest first: 0x18, 0x20, 0x40 and 0x19 are the character width 24,
        // character height 32, window width 64 and window height 25.
        scaler.readable[11] = 0x280;
        scaler.readable[15] = 0xFC050408;
        scaler.readable[16] = 1;
        clear_console();
        scaler.init();
        EXPECT_EQ(scaler.reads.size(), 55u);
        scaler.dumpConfiguration();
        // Checks the raw padded line, because values() would hide a change in the column layout.
        EXPECT_TRUE(printed("  Version                      = 7\r"));
        EXPECT_EQ(
            values(said()),
            "Configuration: Version=7 WideCPUBus=1 IncPrecrop=0 IncCrop=1 IncVCropBot=1 IncScaler=1 "
            "IncBorder=1 IncOutputFIFO=1 HFiltDepth=8 VFiltDepth=4 FiltPhasesBits=5 IncPrescaler=1 "
            "StepFracBits=1 FiltGainBits=13 FiltCoefWidth=16 DmaUserProgram=1 IncOSD=1 OSDBeforeScale=1 "
            "IncColouredFonts=1 MaxCharWidth=24 MaxCharHeight=32 MaxCharWinWidth=64 MaxCharWinHeight=25 "
            "MaxCharsPerFont=128 IncVidInputPort=0 IncSDRAMRport=1 IncSDRAMWport=1 IncPipeline=1 "
            "PipelineDepth=6 IncNowNext=0 InPixelsPerClock=2 SampleWidth=10 SamplesPerPixel=2 "
            "YCbCrNotRGB=1 VidInHLengthBits=14 VidInVLengthBits=11 HLengthBits=13 VLengthBits=12 "
            "FrameSyncType=2 SDRAMWidth=256 SDRAMBL=8 SDRAMRportWidth=256 SDRAMWportWidth=128 "
            "SDRAMNumAddrBits=32 SDRAMNumWPageBits=18 SDRAMNumRPageBits=17 SDRAMMaxLength=74565 "
            "SDRAMWportPixelsPerBurst=24 SDRAMRportPixelsPerBurst=32 SDRAMWportHFlipSupported=0 "
            "SDRAMWportHCropSupported=1 SDRAMRportTransformSupported=1 RotateBurstCount=3 "
            "RotateBRAMWidth=64 ");

        // Changing the register after init() separates the two accessors: the read form goes back
        // to the register and sees the flag gone, while the get form still returns what init()
        // stored.
        scaler.readable[7] = 3 << 5;
        EXPECT_FALSE(scaler.readIncOutputFIFO());
        EXPECT_TRUE(scaler.getIncOutputFIFO());

        Config config;
        scaler.getConfiguration(&config);
        // These two flags may differ and the configurations still count as the same; OSDUploadDma,
        // changed below, is one that has to match.
        config.IncOutputFIFO = config.OSDBeforeScale = false;
        EXPECT_TRUE(scaler.getSameConfiguration(&config));
        config.OSDUploadDma = true;
        EXPECT_FALSE(scaler.getSameConfiguration(&config));
    });
}

TEST_F(ScalerRegisters, ConfigurationTellsTheHighestPipeline) {
    run_started([&] {
        // The highest pipeline is an index, so depth 6 gives 5, and a depth of 0 with IncPipeline
        // set wraps to 0xFFFFFFFF. IncNowNext alone gives 1. The two options exclude each other:
        // setting both prints the error and yields 0.
        const struct {
            Config config;
            u32 highest;
            const char* said = "";
        } cases[] = {
            {{}, 0},
            {{.IncNowNext = true}, 1},
            {{.IncPipeline = true, .PipelineDepth = 6}, 5},
            {{.IncPipeline = true}, 0xFFFFFFFF},
            {{.IncPipeline = true, .PipelineDepth = 6, .IncNowNext = true},
             0,
             "ERROR Invalid Pipeline Configuration!\n"},
        };
        for (const auto& c : cases) {
            EXPECT_EQ(MVScalerTop::calcMaxPipeline(&c.config), c.highest);
            EXPECT_EQ(said(), c.said);
        }
        // Values between powers of two round up, so 64 gives 6 but 65 gives 7. Zero has no
        // logarithm and is expected to give 0.
        for (auto [v, bits] : {std::pair{0u, 0u}, {1, 0}, {2, 1}, {64, 6}, {65, 7}, {0xFFFFFFFF, 31}}) {
            EXPECT_EQ(MVScalerTop::ceilLog2(v), bits);
        }
    });
}

// With no readable registers, init() only reports the failure and returns, and a getter still
// answers 0. The panic comes from the first setter, whose getInitDone() assertion fires before
// anything reaches a register.
TEST_F(ScalerRegisters, AScalerThatDoesNotAnswerPanicsAtItsFirstSetter) {
    expect_panic("abort", [&] {
        scaler.readable.clear();
        clear_console();
        scaler.init();
        EXPECT_EQ(scaler.getOutHLength(0), 0u);
        EXPECT_EQ(said(), "ERROR Scaler interface not responding!\n");
        scaler.setCropSettings(0);
    });
    EXPECT_TRUE(printed("assertion \"getInitDone()\" failed"));
    EXPECT_EQ(scaler.writes(), "");
}

// Nearly all numbers differ, so a field that lands in the wrong register or bit position shows up
// in the expected text. The groups follow the order of the dumps below: crop, scaler, border,
// write port, read port, OSD, pipeline, input.
static Shadow numbered_settings() {
    return {{1, 2, 3, 4, 5},
            {6, 7, 8, 9, true, false, true, true},
            {0xA, 0xB, 0xC, 0xD, 0xE, 0x40, 0x200, 0x201},
            {true, 0x11, 0x12, 0x13, 0x80000014, 7, 0x15, 0x16, 0x17},
            {0x21, 0x22, false, true, false, 0x23, 0x24, 3, 0x26},
            {true, 0x31, 0x32, 0x33, 0x14, 0x15, 0x16, 0x17, 1, 2},
            {0x13},
            {0x41, 0x42, 0x43, 0x44}};
}

TEST_F(ScalerRegisters, StagesAreWrittenInOrderAndDumped) {
    run_started([&] {
        scaler.start([](Config& c) {
            c.HLengthBits = 12;
            c.VLengthBits = 16;
            c.VidInHLengthBits = 20;
        });
        Shadow s = numbered_settings();
        FullScaleSettings stages = s.stages();
        scaler.setFullScaleSettings(0, &stages);
        scaler.setPipelineSettings(0, &s);
        scaler.setInputSettings(0, &s);
        // Registers 41 and 51 are shared between stages, so a later stage must keep the bits set
        // earlier. Register 51 goes from 1 to 5 when the read port adds VFlipOut, and 41 goes from
        // 15 to 1d when OSDEnable is added.
        EXPECT_EQ(scaler.writes(),
                  "38=2001 39=4003 56=5 "
                  "32=7006 33=90008 41=15 "
                  "34=b00a 35=c 36=e000d 37=20180040 "
                  "51=1 53=120011 44=13 43=80000014 60=15 60=160015 61=17 "
                  "40=21 54=22 51=5 52=24023 50=3 42=26 "
                  "41=1d 45=32031 46=533 47=2d5 48=17 62=11 "
                  "49=13 57=4200041 58=4400043");

        // The burst lengths are held as one less than the count, which the pixel figures show: (19
        // + 1) * 24 = 480 for writing and (3 + 1) * 32 = 128 for reading.
        scaler.dumpCropSettings(0);
        scaler.dumpScalerSettings(0);
        scaler.dumpBorderSettings(0);
        scaler.dumpWritePortSettings(0);
        scaler.dumpReadPortSettings(0);
        scaler.dumpOSDSettings(0);
        scaler.dumpPipelineSettings(0);
        scaler.dumpInputSettings(0);
        EXPECT_TRUE(printed("Read Port Settings:\r"));
        EXPECT_EQ(
            values(said()),
            "CropSettings: CropHLeft=1 CropHRight=2 CropHTotal=3 CropVTop=4 CropVBottom=5 "
            "ScalerSettings: InHLength=6 OutHLength=7 InVLines=8 OutVLines=9 FieldIn=1 InterlacedIn=0 "
            "InterlacedOut=1 "
            "BorderSettings: BorderHLeft=10 BorderHRight=11 BorderHTotal=12 BorderVTop=13 BorderVTotal=14 "
            "BorderYG=64 BorderCBB=512 BorderCRR=513 "
            "WritePortSettings: HFlipIn=1 HFlipOffsetWord=17 HFlipOffsetRam=18 SDRAMWriteLength=19 "
            "SDRAMWriteLength(Pixels)=480 SDRAMWriteAddress=80000014 AddressOffsetBursts=0 CropHLeft=21 "
            "CropHRight=22 CropHTotal=23 "
            "ReadPortSettings: InHStart=33 InVStart=34 HFlipOut=0 VFlipOut=1 Rotate=0 xformHLength=35 "
            "xformVLength=36 SDRAMReadLength=3 SDRAMReadLength(Pixels)=128 SDRAMReadAddress=00000026 "
            "OSDSettings: OSDEnable=1 CharWinHStart=49 CharWinVStart=50 CharWinHLength=51 CharWinVLines=20 "
            "FontHLength=21 FontVLines=22 FontVStart=23 FontHScale=1 FontVScale=2 "
            "PipelineSettings: RportScIndex=19 "
            "InputSettings: PrecropHTotal=65 PrecropEOL=66 PrecropLeft=67 PrecropRight=68 ");

        // The stages refer to s rather than holding copies, so the edits to s below change what is
        // compared, and s has to outlive them. The scaler holds 0 for AddressOffsetBursts although
        // 7 was passed in, hence the first mismatch.
        EXPECT_FALSE(scaler.getSameFullScaleSettings(0, &stages)) << "AddressOffsetBursts is compared";
        s.AddressOffsetBursts = 0;
        s.Flag4 = false;
        EXPECT_TRUE(scaler.getSameFullScaleSettings(0, &stages)) << "Flag4 is not";
        s.FontVScale = 3;
        EXPECT_FALSE(scaler.getSameFullScaleSettings(0, &stages));
        EXPECT_TRUE(scaler.getSameCropSettings(0, &s));

        // Copying a stage from another scaler repacks it with the receiver's own widths. The
        // default start uses 13 bits here, so lengths 6 and 7 become 7 << 13 | 6 = 0xe006 instead
        // of 0x7006.
        other.start();
        other.setScalerSettings(0, &scaler);
        EXPECT_EQ(other.writes(), "32=e006 33=12008 41=15");
    });
}

TEST_F(ScalerRegisters, SettersWriteAtOnceAndCheckTheirPipeline) {
    run_started([&] {
        auto& s = scaler;

        // The cases build on each other and must stay in this order. The first cuts 0x3FFF to 13
        // bits in the register, but the getter in the second still returns the full value, and the
        // output length joins it as 1 << 13 | 0x1fff = 0x3fff. Pipelines 6 and 9 are reported as
        // unsupported yet still written, whereas from 10 on nothing is written and getters return
        // 0.
        const struct {
            std::function<void()> call;
            const char* writes;
            std::string said = "";
        } cases[] = {
            {[&] { s.setInHLength(1, 0x3FFF); }, "64=1fff"},
            {[&] {
                 s.setOutHLength(1, 1);
                 EXPECT_EQ(s.getInHLength(1), 0x3FFFu);
             },
             "64=3fff"},
            {[&] {
                 // Oversized values are cut to their field: 0xFF keeps 5 bits as 0x1f, and scales
                 // 9 and 10 keep 3 bits each, 1 and 2, packed as 1 | 2 << 3 = 0x11.
                 s.setRportScIndex(5, 0xFF);
                 s.setFontScale(5, 9, 10);
             },
             "209=1f 222=11"},
            {[&] {
                 s.setHFlipOut(0, true);
                 s.setRotate(0, true);
                 s.setInterlacedIn(0, true);
             },
             "51=2 51=a 41=2"},
            {[&] {
                 // The calc calls only store an address; the next case writes it. Page 3 becomes 3
                 // << 18 = 0xc0000 on the write port and page 5 becomes 5 << 17 = 0xa0000 on the
                 // read port.
                 s.calcWportAddr(2, 3);
                 s.calcRportAddr(2, 5);
             },
             ""},
            {[&] {
                 s.setSDRAMWportAddr(2);
                 s.setSDRAMRportAddr(2);
                 s.setInStarts(2);
             },
             "107=c0000 106=a0000 104=0 118=0"},
            {[&] { s.setOutHLength(9, 1); }, "320=2000", UNSUPPORTED},
            {[&] { s.setCropSettings(6); }, "230=0 231=0 248=0",
             UNSUPPORTED + UNSUPPORTED + UNSUPPORTED + UNSUPPORTED},
            {[&] { s.getCropHLeft(9); }, ""},
            {[&] { s.setOutHLength(10, 1); }, "", OUT_OF_BOUNDS},
            {[&] { s.setCropSettings(10); }, "", OUT_OF_BOUNDS},
            {[&] { s.setFullScaleSettings(10); }, "", OUT_OF_BOUNDS},
            {[&] { s.setScalerSettings(10, &other); }, "", OUT_OF_BOUNDS},
            {[&] { s.shadow(10); }, "", OUT_OF_BOUNDS},
            {[&] { s.dumpCropSettings(10); }, "", OUT_OF_BOUNDS},
            {[&] { s.dumpPipelineDebugRegisters(10, true); }, "", OUT_OF_BOUNDS},
            {[&] { s.calcWportAddr(10, 1); }, "", OUT_OF_BOUNDS},
            {[&] { EXPECT_EQ(s.getCropHLeft(12), 0u); }, "", OUT_OF_BOUNDS},
            {[&] { EXPECT_EQ(s.getSDRAMRportLengthPixels(10), 0u); }, "", OUT_OF_BOUNDS},
            {[&] { EXPECT_FALSE(s.getSameCropSettings(10, nullptr)); }, "", OUT_OF_BOUNDS},
            {[&] {
                 // The register takes 16 bits, 0x2345, while the status dump at the end still
                 // shows the full 0x12345 as 74565.
                 s.setPipelineDepth(0x12345);
                 s.setVrst();
                 s.setVrst();
             },
             "4=2345 5=0 5=0"},
            {[&] {
                 // In register 6, bit 0 enables the read port and bit 1 the write port. The state
                 // carries through the remaining cases: a masked port ends with its bit clear even
                 // though an enable is requested, and each later pair of calls causes a single
                 // write.
                 s.setWportEnableIfUnmasked(true);
                 s.setRportEnableIfUnmasked(true);
             },
             "6=2 6=3"},
            {[&] {
                 s.setRportMask(true);
                 s.setRportEnableIfUnmasked(true);
             },
             "6=2"},
            {[&] {
                 s.setRportEnable(true);
                 s.setRportMask(false);
             },
             "6=3"},
            {[&] {
                 s.setWportMask(true);
                 s.setWportEnableIfUnmasked(true);
             },
             "6=1"},
        };
        for (const auto& c : cases) {
            // Names the index of the failing case; this works because c is a reference into the
            // array, so a copy here would break the subtraction.
            SCOPED_TRACE(&c - cases);
            c.call();
            EXPECT_EQ(s.writes(), c.writes);
            EXPECT_EQ(said(), c.said);
        }
        s.dumpStatus();
        EXPECT_EQ(
            values(said()),
            "Status: VrstCount=2 SDRAMRportEnable=1 SDRAMRportMask=0 SDRAMWportEnable=0 SDRAMWportMask=1 "
            "PipelineDepth=74565 ");
    });
}

TEST_F(ScalerRegisters, DebugRegistersAreReadLive) {
    run_started([&] {
        // Bit 32 is set in each value to show that only the low 32 bits are used: register 58
        // holds 0x10000001C and is reported as 28. Numbers mean different things by direction,
        // since register 56 is a debug value when read but takes a crop setting when written.
        for (u32 k = 0; k < 6; ++k) scaler.readable[56 + k] = 0x10000001A + k;
        scaler.readable[17] = 9;
        scaler.readable[18] = 0b0101;
        scaler.dumpPipelineDebugRegisters(3, false);
        scaler.dumpSharedDebugRegisters(false);
        // Pins the read order too: register 18 is read afresh for each of its four flags instead
        // of once for all.
        EXPECT_EQ(scaler.reads, (std::vector<u32>{58, 59, 60, 61, 57, 56, 17, 18, 18, 18, 18}));
        EXPECT_EQ(values(said()),
                  "PipelineDebugRegisters: VideoCount=28 ScalerCount=29 WportCount=30 RportCount=31 "
                  "LastWriteAddress=0000001b LastReadAddress=0000001a SharedDebugRegisters: AbortCount=9 "
                  "RportUnderflow=1 RportOverflow=0 WportStarved=1 RportIPR=0 ");
        scaler.dumpPipelineDebugRegisters(3, true);
        scaler.dumpSharedDebugRegisters(true);
        EXPECT_EQ(said(),
                  "pipeline 3 (in sc wport rport waddr raddr) 28 29 30 31 0000001b 0000001a\n"
                  "abort 9 rport uflow 1 oflow 0 ipr 1 wport starve 0\n");
    });
}

// ---- Uploads

TEST_F(ScalerRegisters, CellsAndFontsGoUpOnEitherBusAndEitherWay) {
    run_started([&] {
        // A wide bus sends address and data in one 64-bit write, a narrow one sends the address
        // first and then the data. With OSDUploadDma both go to a single register, 360 for cells
        // and 489 for fonts.
        const struct {
            void (*config)(Config&);
            const char *calls, *cells, *font;
        } cases[] = {
            {nullptr, "fifo fifo ", "1=20000000002c1 1=20001000003c2",
             "3=1000000000005 3=1000100000006 3=1002000000007 3=10021ffffffff"},
            {[](Config& c) { c.OSDUploadDma = true; }, "dma128 dma128 ",
             "360=20000000002c1 360=20001000003c2",
             "489=1000000000005 489=1000100000006 489=1002000000007 489=10021ffffffff"},
            {[](Config& c) { c.WideCPUBus = false; }, "block block ", "0=20000 1=2c1 0=20001 1=3c2",
             "2=10000 3=5 2=10001 3=6 2=10020 3=7 2=10021 3=ffffffff"},
            {[](Config& c) {
                 c.WideCPUBus = false;
                 c.OSDUploadDma = true;
             },
             "dma128 dma128 ", "360=20000 360=2c1 360=20001 360=3c2",
             "489=10000 489=5 489=10001 489=6 489=10020 489=7 489=10021 489=ffffffff"},
        };
        const u32 glyphs[] = {5, 6, 7, 0xFFFFFFFF};
        for (const auto& c : cases) {
            scaler.start(c.config);
            // The address is pipeline << 16 plus the cell index. A cell keeps 7 bits of the first
            // string and 3 bits of the second, so 0xC1 and 0x05 give 5 << 7 | 0x41 = 0x2c1, and
            // 0x42 and 0xFF give 0x3c2.
            scaler.writeOSDCharBlock(2, 2, "\xC1\x42", "\x05\xFF");
            EXPECT_EQ(scaler.writes(), c.cells);
            // Glyphs start 32 lines apart whatever their height, so the second two-line glyph goes
            // to 0x10020 and not to 0x10002.
            scaler.writeOSDFontBlock(1, 2, 2, glyphs);
            EXPECT_EQ(scaler.writes(), c.font);
            EXPECT_EQ(std::exchange(scaler.calls, ""), c.calls);

            // A full font is 128 glyphs of 32 lines, 4096 entries, which doubles to 8192 writes on
            // a narrow bus.
            const std::vector<u32> largest(128 * 32);
            scaler.writeOSDFontBlock(0, 32, 128, largest.data());
            EXPECT_EQ(scaler.written.size(), scaler.getWideCPUBus() ? 4096u : 8192u);
            scaler.written.clear();
            scaler.calls.clear();
        }
        // Still in the last case's setup, narrow with OSDUploadDma, yet single entries go to the
        // plain registers 0 to 3. Both indices lose their bits above 16, so 0x10002 and 0x10045
        // address 0x20045.
        scaler.writeOSDCharData(0x10002, 0x10045, 0xFFFF);
        scaler.writeOSDFontData(1, 69, 8);
        scaler.start();
        scaler.writeOSDCharData(2, 0x45, 0xFFFF);
        scaler.writeOSDFontData(1, 69, 8);
        EXPECT_EQ(scaler.writes(), "0=20045 1=ffff 2=10045 3=8 1=200450000ffff 3=1004500000008");
    });
}

TEST_F(ScalerRegisters, AnEmptyBlockIsAPanic) {
    scaler.start();
    expect_panic("abort", [&] { scaler.writeOSDCharBlock(0, 0, "", ""); });
    EXPECT_TRUE(printed("\"addr_max>0\""));
}

// 1101 cells are refused through an assertion on block_size, although a font block of 4096 entries
// is accepted above, so the two kinds of upload don't share one limit.
TEST_F(ScalerRegisters, ABlockThatIsTooLargeIsAPanic) {
    scaler.start();
    const std::string cells(1101, 'x');
    expect_panic("abort", [&] { scaler.writeOSDCharBlock(0, 1101, cells.data(), cells.data()); });
    EXPECT_TRUE(printed("block_size"));
}

}  // namespace mv

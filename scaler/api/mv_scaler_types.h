// What a scaler block can do, what its pipelines are set to, and the simple requests that settings are worked
// out from. Settings hold lengths, line counts and burst counts as the count minus one; requests hold counts.
// `{}` is each type's default.
#pragma once
#include "lib/util/types.h"

namespace mv::MVScalerTopConsts {

constexpr u32 MAX_PIPELINES = 10;
constexpr u32 OSD_MAX_CELLS = 25 * 44;
constexpr u32 OSD_MAX_FONT_CHARS = 128;
constexpr u32 OSD_MAX_FONT_VSIZE = 32;
constexpr u32 OSD_MAX_FONT_WORDS = OSD_MAX_FONT_CHARS * OSD_MAX_FONT_VSIZE;
constexpr u32 MAX_COEF_BLOCK = 256;

}  // namespace mv::MVScalerTopConsts

namespace mv::MVScalerTopType {

// How the FPGA was built.
struct Config {
    u32 Version = 0;  // 0: no scaler answers
    bool WideCPUBus = false;
    bool IncPrecrop = false, IncCrop = false, IncVCropBot = false, IncScaler = false, IncBorder = false;
    bool IncOutputFIFO = false;

    u32 HFiltDepth = 0, VFiltDepth = 0, FiltPhasesBits = 0;
    bool IncPrescaler = false;
    u32 StepFracBits = 0, FiltGainBits = 0, FiltCoefWidth = 0;
    bool DmaUserProgram = false;  // coefficients go up by DMA

    bool IncOSD = false, IncColouredFonts = false;
    u32 MaxCharWidth = 0, MaxCharHeight = 0, MaxCharWinWidth = 0, MaxCharWinHeight = 0, MaxCharsPerFont = 0;

    bool IncVidInputPort = false, IncSDRAMRport = false, IncSDRAMWport = false, IncPipeline = false;
    u32 PipelineDepth = 0;
    bool IncNowNext = false;  // a build with two pipelines

    u32 InPixelsPerClock = 0, SampleWidth = 0, SamplesPerPixel = 0;
    bool YCbCrNotRGB = false;
    u32 VidInHLengthBits = 0, VidInVLengthBits = 0, HLengthBits = 0, VLengthBits = 0, FrameSyncType = 0;

    u32 SDRAMWidth = 0, SDRAMBL = 0, SDRAMRportWidth = 0, SDRAMWportWidth = 0, SDRAMNumAddrBits = 0;
    u32 SDRAMNumWPageBits = 0, SDRAMNumRPageBits = 0;  // shifts from a page to its address
    u32 SDRAMMaxLength = 0, SDRAMWportPixelsPerBurst = 0, SDRAMRportPixelsPerBurst = 0;
    bool SDRAMWportHFlipSupported = false, SDRAMWportHCropSupported = false;
    bool SDRAMRportTransformSupported = false;
    u32 RotateBurstCount = 0, RotateBRAMWidth = 0;

    bool OSDUploadDma = false, OSDBeforeScale = false;

    bool operator==(const Config&) const = default;
};

struct Status {
    u32 VrstCount = 0;
    bool SDRAMRportEnable = false, SDRAMRportMask = false, SDRAMWportEnable = false, SDRAMWportMask = false;
    u32 PipelineDepth = 0;
};

// ---- The stages of a pipeline

struct CropSettings {
    u32 CropHLeft = 0;
    u32 CropHRight = 0;  // the first column that is cut off; 0: none is
    u32 CropHTotal = 0;  // of the line that arrives
    u32 CropVTop = 0;
    u32 CropVBottom = 0;  // the first line that is cut off

    bool operator==(const CropSettings&) const = default;
};

struct ScalerSettings {
    u32 InHLength = 0, OutHLength = 0, InVLines = 0, OutVLines = 0;
    bool FieldIn = false, InterlacedIn = false, InterlacedOut = false;
    bool Flag4 = false;  // also chooses the vertical filter as for half the output lines

    bool operator==(const ScalerSettings&) const = default;
};

struct BorderSettings {
    u32 BorderHLeft = 0;
    u32 BorderHRight = 0;  // the first column after the picture; 0: no margin there
    u32 BorderHTotal = 0, BorderVTop = 0, BorderVTotal = 0;
    u32 BorderYG = 0, BorderCBB = 0, BorderCRR = 0;

    bool operator==(const BorderSettings&) const = default;
};

struct WritePortSettings {
    bool HFlipIn = false;
    u32 HFlipOffsetWord = 0, HFlipOffsetRam = 0;
    u32 SDRAMWportLength = 0, SDRAMWportAddr = 0;
    u32 AddressOffsetBursts = 0;  // has no register: calcWportAddr adds it to a page's address
    u32 WportCropHLeft = 0, WportCropHRight = 0, WportCropHTotal = 0;

    bool operator==(const WritePortSettings&) const = default;
};

struct ReadPortSettings {
    u32 InHStart = 0;  // in bursts
    u32 InVStart = 0;
    bool HFlipOut = false, VFlip = false, Rotate = false;
    u32 xformHLength = 0, xformVLength = 0;
    u32 SDRAMRportLength = 0, SDRAMRportAddr = 0;

    bool operator==(const ReadPortSettings&) const = default;
};

struct OSDSettings {
    bool OSDEnable = false;
    u32 CharWinHStart = 0, CharWinVStart = 0, CharWinHLength = 0, CharWinVLines = 0;
    u32 FontHLength = 0, FontVLines = 0, FontVStart = 0, FontHScale = 0, FontVScale = 0;

    bool operator==(const OSDSettings&) const = default;
};

struct FullScaleSettings {
    CropSettings* crop = nullptr;
    ScalerSettings* scaler = nullptr;
    BorderSettings* border = nullptr;
    WritePortSettings* wport = nullptr;
    ReadPortSettings* rport = nullptr;
    OSDSettings* osd = nullptr;
};

// An entry of the list of pipelines that a vertical reset runs.
struct PipelineSettings {
    u32 RportScIndex = 0;

    bool operator==(const PipelineSettings&) const = default;
};

struct InputSettings {
    u32 PrecropHTotal = 0, PrecropEOL = 0, PrecropLeft = 0, PrecropRight = 0;

    bool operator==(const InputSettings&) const = default;
};

// All that one pipeline is set to.
struct Shadow : CropSettings,
                ScalerSettings,
                BorderSettings,
                WritePortSettings,
                ReadPortSettings,
                OSDSettings,
                PipelineSettings,
                InputSettings {
    FullScaleSettings stages() { return {this, this, this, this, this, this}; }
};

// Names a number or a flag of a record.
template <class Record>
struct Member {
    u32 Record::*number = nullptr;
    bool Record::*flag = nullptr;

    template <class Stage>
    constexpr Member(u32 Stage::*member) : number(member) {}
    template <class Stage>
    constexpr Member(bool Stage::*member) : flag(member) {}
    bool operator==(const Member&) const = default;

    u32 get(const Record& record) const { return flag ? record.*flag : record.*number; }
    void set(Record& record, u32 value) const {
        flag ? void(record.*flag = value) : void(record.*number = value);
    }
};

// ---- Requests

enum : u32 { ANGLE_0 = 1, ANGLE_90, ANGLE_180, ANGLE_270 };

// To fit is to show the whole picture, to fill is to cover the window and cut off what overflows.
enum : u32 {
    ASPECT_IGNORE,       // stretches, as do all values above the last
    ASPECT_SOURCE_SIZE,  // not scaled, only cut
    ASPECT_FIT,
    ASPECT_FILL,
    ASPECT_STRETCH,
    ASPECT_FIT_CUSTOM,         // custom: the picture counts as AspectNum : AspectDen
    ASPECT_FILL_CUSTOM_SIDES,  // cuts at the sides only
    ASPECT_FILL_CUSTOM,
};

struct SimpleScaleSettings {
    static constexpr u32 NO_LIMIT = 0xFFFFFFFF;

    u32 Angle = ANGLE_0;
    double CropTop = 0, CropLeft = 0, CropHeight = 0, CropWidth = 0;  // percent; all 0: the whole picture
    u32 InWidth = 1920, InHeight = 1080;                              // an interlaced side counts field lines
    u32 OutWidth = 1920, OutHeight = 1080;
    bool InterlacedIn = false, InterlacedOut = false;
    u32 AspectMode = ASPECT_FIT;
    u32 MaxIntWidth = NO_LIMIT, MaxIntHeight = NO_LIMIT;  // of the picture between a down and an up scaler
    u32 MaxIntWidthRot = NO_LIMIT, MaxIntHeightRot = NO_LIMIT;
    u32 AspectNum = 16, AspectDen = 9;
    u32 MaxOverlap = 64;  // of the halves of a split picture
    bool Flag4 = false;

    bool operator==(const SimpleScaleSettings&) const = default;
};

enum : u32 { PRECROP_FULL = 1, PRECROP_LEFT, PRECROP_RIGHT, PRECROP_LEFT_OVERLAP, PRECROP_RIGHT_OVERLAP };

struct SimpleInputSettings {
    u32 Width = 1920, Height = 1080;
    u32 PrecropMode = PRECROP_FULL;
    u32 PrecropOffset = 64;  // pixels of overlap
};

// How large a picture is shown, and how much of it is cut off for that.
struct AspectResult {
    u32 InWidth = 0, InHeight = 0;
    u32 HCut = 0, VCut = 0;                 // of the source, both sides together
    u32 ScaledWidth = 0, ScaledHeight = 0;  // before the picture is turned
    u32 ShownWidth = 0, ShownHeight = 0;    // and after
};

}  // namespace mv::MVScalerTopType

// The register map of a scaler block: where each field of the configuration is read and each field of a
// pipeline is written, and what the dumps call it. For this folder only.
#pragma once
#include "scaler/api/mv_scaler_types.h"

namespace mv::scaler_fields {

using MVScalerTopType::Config;
using MVScalerTopType::Member;
using MVScalerTopType::Shadow;

// Shifting by 32 would be undefined, so a full width returns the value untouched. A count of 8
// makes 0x34 of 0x1234, and a count of 0 gives 0.
constexpr u32 low_bits(u32 value, u32 count) { return count < 32 ? value & ((1u << count) - 1) : value; }

// Ties a member of `Config` to the bits that hold it. `MVScalerTop::read` shifts the register down
// by `position`, keeps `width` bits and adds `bias`. If register 15 ends in 0x0408, HFiltDepth is
// 8 and VFiltDepth is 4.
struct ConfigField {
    Member<Config> member;
    // Positions count from the lowest bit, and a field has to end within its 32-bit register.
    u32 reg, position, width;
    const char* label;  // null: not in its place in the dump
    // With a bias of 1, four bits stand for 1 to 16 instead of 0 to 15. Flags ignore it.
    u32 bias = 0;       // added to what is read
};

// Rows may stand in any order as far as reading goes, since each field reads its register anew. A
// member without a row keeps its default in `readConfiguration`, and must not be passed to `read`,
// which searches for the row.
inline constexpr ConfigField CONFIG_FIELDS[] = {
    {&Config::Version, 0, 0, 32, "Version"},
    {&Config::WideCPUBus, 7, 11, 1, "WideCPUBus"},
    {&Config::IncPrecrop, 7, 13, 1, "IncPrecrop"},
    {&Config::IncCrop, 7, 2, 1, "IncCrop"},
    {&Config::IncVCropBot, 7, 3, 1, "IncVCropBot"},
    {&Config::IncScaler, 1, 0, 1, "IncScaler"},
    {&Config::IncBorder, 7, 4, 1, "IncBorder"},
    {&Config::IncOutputFIFO, 7, 5, 3, "IncOutputFIFO"},
    {&Config::HFiltDepth, 15, 0, 8, "HFiltDepth"},
    {&Config::VFiltDepth, 15, 8, 8, "VFiltDepth"},
    {&Config::FiltPhasesBits, 15, 16, 4, "FiltPhasesBits"},
    {&Config::IncPrescaler, 7, 15, 1, "IncPrescaler"},
    {&Config::StepFracBits, 15, 20, 4, "StepFracBits", 1},
    {&Config::FiltGainBits, 15, 24, 4, "FiltGainBits", 1},
    {&Config::FiltCoefWidth, 15, 28, 4, "FiltCoefWidth", 1},
    {&Config::DmaUserProgram, 16, 0, 1, "DmaUserProgram"},
    {&Config::IncOSD, 7, 9, 1, "IncOSD"},
    {&Config::IncColouredFonts, 7, 10, 1, "IncColouredFonts"},
    {&Config::MaxCharWidth, 8, 0, 8, "MaxCharWidth"},
    {&Config::MaxCharHeight, 8, 8, 8, "MaxCharHeight"},
    {&Config::MaxCharWinWidth, 8, 16, 8, "MaxCharWinWidth"},
    {&Config::MaxCharWinHeight, 8, 24, 8, "MaxCharWinHeight"},
    {&Config::MaxCharsPerFont, 11, 0, 8, "MaxCharsPerFont"},
    {&Config::IncVidInputPort, 1, 1, 1, "IncVidInputPort"},
    {&Config::IncSDRAMRport, 1, 2, 1, "IncSDRAMRport"},
    {&Config::IncSDRAMWport, 1, 3, 1, "IncSDRAMWport"},
    {&Config::IncPipeline, 1, 4, 1, "IncPipeline"},
    {&Config::PipelineDepth, 1, 5, 11, "PipelineDepth"},
    {&Config::IncNowNext, 7, 12, 1, "IncNowNext"},
    {&Config::InPixelsPerClock, 7, 16, 8, "InPixelsPerClock"},
    {&Config::SampleWidth, 1, 16, 8, "SampleWidth"},
    {&Config::SamplesPerPixel, 1, 24, 8, "SamplesPerPixel"},
    {&Config::YCbCrNotRGB, 7, 8, 1, "YCbCrNotRGB"},
    {&Config::VidInHLengthBits, 7, 24, 4, "VidInHLengthBits"},
    {&Config::VidInVLengthBits, 7, 28, 4, "VidInVLengthBits"},
    {&Config::HLengthBits, 4, 0, 16, "HLengthBits"},
    {&Config::VLengthBits, 4, 16, 16, "VLengthBits"},
    {&Config::FrameSyncType, 7, 0, 2, "FrameSyncType"},
    {&Config::SDRAMWidth, 2, 0, 11, "SDRAMWidth"},
    {&Config::SDRAMBL, 2, 16, 5, "SDRAMBL"},
    {&Config::SDRAMRportWidth, 3, 0, 11, "SDRAMRportWidth"},
    {&Config::SDRAMWportWidth, 3, 16, 11, "SDRAMWportWidth"},
    {&Config::SDRAMNumAddrBits, 5, 0, 8, "SDRAMNumAddrBits"},
    {&Config::SDRAMNumWPageBits, 12, 0, 16, "SDRAMNumWPageBits"},
    {&Config::SDRAMNumRPageBits, 12, 16, 16, "SDRAMNumRPageBits"},
    {&Config::SDRAMMaxLength, 5, 8, 20, "SDRAMMaxLength"},
    {&Config::SDRAMWportPixelsPerBurst, 13, 0, 16, "SDRAMWportPixelsPerBurst"},
    {&Config::SDRAMRportPixelsPerBurst, 13, 16, 16, "SDRAMRportPixelsPerBurst"},
    {&Config::SDRAMWportHFlipSupported, 6, 9, 1, "SDRAMWportHFlipSupported"},
    {&Config::SDRAMWportHCropSupported, 6, 10, 1, "SDRAMWportHCropSupported"},
    {&Config::SDRAMRportTransformSupported, 6, 8, 1, "SDRAMRportTransformSupported"},
    {&Config::RotateBurstCount, 6, 12, 8, "RotateBurstCount"},
    {&Config::RotateBRAMWidth, 6, 20, 8, "RotateBRAMWidth"},
    {&Config::OSDUploadDma, 11, 8, 1, nullptr},
    {&Config::OSDBeforeScale, 11, 9, 1, nullptr},
};

// The stage plays no part in packing, and stages do share registers: 9 holds flags of the scaler
// and OSDEnable, 19 holds flags of both ports. A write on behalf of one stage therefore sends the
// other's bits again, as the shadow has them.
enum Stage : u32 { CROP, SCALER, BORDER, WRITE_PORT, READ_PORT, OSD, PIPELINE, INPUT };

// A position or a width is a number of bits, or one of these, which depend on the configuration.
enum Size : u32 {
    // Starting at 64 keeps these apart from plain numbers, which `MVScalerTop::bitsOf` returns as
    // they are. As a position, `H` means right behind a field of that width: with 12 length bits,
    // a field at `H` of width `H` takes bits 12 to 23. A new size needs its case in `bitsOf`, or
    // its own number would be taken for the count of bits.
    H = 64,
    V,
    SAMPLE,
    TWO_SAMPLES,
    VID_IN_H,
    CHAR_WIN_H,
    CHAR_WIN_V,
    FONT_H,
    FONT_V,
    LIST_ENTRY
};

// `MVScalerTop::pack` does not look at the style, so it has no effect on the bits written.
enum Style { NUMBER, ADDRESS, READ_BURSTS, WRITE_BURSTS };

// Marks a member that lives in the shadow only. `MVScalerTop::set` begins with this as the
// register last written, so such a field causes no write at the head of a list; it has to stand
// there, ahead of fields that have a register.
constexpr u32 NO_REGISTER = 0xFFFFFFFF;

// Ties a member of `Shadow` to its place in a pipeline's register. `reg` counts within the
// pipeline, and `MVScalerTop::pipelineReg` makes the real register number of it. `position` and
// `width` may each be a `Size`, so the same row serves cards with different field widths.
struct PipelineField {
    Stage stage;
    Member<Shadow> member;
    u32 reg, position, width;
    const char* label;  // null: not dumped
    Style style = NUMBER;
};

// Rows with the same `reg` are combined by OR into one value, so their bits must not overlap under
// any configuration. With 8-bit samples the three border colours of register 5 lie at bits 0, 8
// and 16; with 10-bit samples at 0, 10 and 20. With 16-bit samples they need 48 bits, more than 32
// bits could hold. Labels are not unique, CropHLeft for one stands here twice, so rows are to be
// found by member.
inline constexpr PipelineField PIPELINE_FIELDS[] = {
    {CROP, &Shadow::CropHLeft, 6, 0, H, "CropHLeft"},
    {CROP, &Shadow::CropHRight, 6, H, H, "CropHRight"},
    {CROP, &Shadow::CropHTotal, 7, 0, H, "CropHTotal"},
    {CROP, &Shadow::CropVTop, 7, H, V, "CropVTop"},
    {CROP, &Shadow::CropVBottom, 24, 0, V, "CropVBottom"},

    {SCALER, &Shadow::InHLength, 0, 0, H, "InHLength"},
    {SCALER, &Shadow::OutHLength, 0, H, H, "OutHLength"},
    {SCALER, &Shadow::InVLines, 1, 0, V, "InVLines"},
    {SCALER, &Shadow::OutVLines, 1, V, V, "OutVLines"},
    {SCALER, &Shadow::FieldIn, 9, 0, 1, "FieldIn"},
    {SCALER, &Shadow::InterlacedIn, 9, 1, 1, "InterlacedIn"},
    {SCALER, &Shadow::InterlacedOut, 9, 2, 1, "InterlacedOut"},
    {SCALER, &Shadow::Flag4, 9, 4, 1, nullptr},

    {BORDER, &Shadow::BorderHLeft, 2, 0, H, "BorderHLeft"},
    {BORDER, &Shadow::BorderHRight, 2, H, H, "BorderHRight"},
    {BORDER, &Shadow::BorderHTotal, 3, 0, H, "BorderHTotal"},
    {BORDER, &Shadow::BorderVTop, 4, 0, V, "BorderVTop"},
    {BORDER, &Shadow::BorderVTotal, 4, V, V, "BorderVTotal"},
    {BORDER, &Shadow::BorderYG, 5, 0, SAMPLE, "BorderYG"},
    {BORDER, &Shadow::BorderCBB, 5, SAMPLE, SAMPLE, "BorderCBB"},
    {BORDER, &Shadow::BorderCRR, 5, TWO_SAMPLES, SAMPLE, "BorderCRR"},

    {WRITE_PORT, &Shadow::HFlipIn, 19, 0, 1, "HFlipIn"},
    {WRITE_PORT, &Shadow::HFlipOffsetWord, 21, 0, 16, "HFlipOffsetWord"},
    {WRITE_PORT, &Shadow::HFlipOffsetRam, 21, 16, 16, "HFlipOffsetRam"},
    {WRITE_PORT, &Shadow::SDRAMWportLength, 12, 0, 32, "SDRAMWriteLength", WRITE_BURSTS},
    {WRITE_PORT, &Shadow::SDRAMWportAddr, 11, 0, 32, "SDRAMWriteAddress", ADDRESS},
    {WRITE_PORT, &Shadow::AddressOffsetBursts, NO_REGISTER, 0, 0, "AddressOffsetBursts"},
    {WRITE_PORT, &Shadow::WportCropHLeft, 28, 0, 16, "CropHLeft"},
    {WRITE_PORT, &Shadow::WportCropHRight, 28, 16, 16, "CropHRight"},
    {WRITE_PORT, &Shadow::WportCropHTotal, 29, 0, 16, "CropHTotal"},

    {READ_PORT, &Shadow::InHStart, 8, 0, 32, "InHStart"},
    {READ_PORT, &Shadow::InVStart, 22, 0, 32, "InVStart"},
    {READ_PORT, &Shadow::HFlipOut, 19, 1, 1, "HFlipOut"},
    {READ_PORT, &Shadow::VFlip, 19, 2, 1, "VFlipOut"},
    {READ_PORT, &Shadow::Rotate, 19, 3, 1, "Rotate"},
    {READ_PORT, &Shadow::xformHLength, 20, 0, H, "xformHLength"},
    {READ_PORT, &Shadow::xformVLength, 20, H, V, "xformVLength"},
    {READ_PORT, &Shadow::SDRAMRportLength, 18, 0, 32, "SDRAMReadLength", READ_BURSTS},
    {READ_PORT, &Shadow::SDRAMRportAddr, 10, 0, 32, "SDRAMReadAddress", ADDRESS},

    {OSD, &Shadow::OSDEnable, 9, 3, 1, "OSDEnable"},
    {OSD, &Shadow::CharWinHStart, 13, 0, H, "CharWinHStart"},
    {OSD, &Shadow::CharWinVStart, 13, H, V, "CharWinVStart"},
    {OSD, &Shadow::CharWinHLength, 14, 0, CHAR_WIN_H, "CharWinHLength"},
    {OSD, &Shadow::CharWinVLines, 14, CHAR_WIN_H, CHAR_WIN_V, "CharWinVLines"},
    {OSD, &Shadow::FontHLength, 15, 0, FONT_H, "FontHLength"},
    {OSD, &Shadow::FontVLines, 15, FONT_H, FONT_V, "FontVLines"},
    {OSD, &Shadow::FontVStart, 16, 0, FONT_V, "FontVStart"},
    {OSD, &Shadow::FontHScale, 30, 0, 3, "FontHScale"},
    {OSD, &Shadow::FontVScale, 30, 3, 3, "FontVScale"},

    {PIPELINE, &Shadow::RportScIndex, 17, 0, LIST_ENTRY, "RportScIndex"},

    {INPUT, &Shadow::PrecropHTotal, 25, 0, VID_IN_H, "PrecropHTotal"},
    {INPUT, &Shadow::PrecropEOL, 25, VID_IN_H, VID_IN_H, "PrecropEOL"},
    {INPUT, &Shadow::PrecropLeft, 26, 0, VID_IN_H, "PrecropLeft"},
    {INPUT, &Shadow::PrecropRight, 26, VID_IN_H, VID_IN_H, "PrecropRight"},
};

// Every member has its row.
template <class Row, size_t N>
const Row& row_of(const Row (&table)[N], const decltype(Row::member)& member) {
    // The loop has no check for the table's end and relies on the member being there: add the row
    // before any code asks for a new member. The table's type alone decides `Row`, so a plain
    // pointer to a member is converted to the row's `Member` type on the way in.
    const Row* row = table;
    while (row->member != member) ++row;
    // The reference points into the table itself, so it stays valid as long as the table does.
    return *row;
}

}  // namespace mv::scaler_fields

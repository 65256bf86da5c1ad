// One scaler block of the FPGA: up to ten pipelines that each read, crop, scale, frame, overlay and write a
// picture. Each setting has a shadow here: calc... changes shadows only, set... writes registers at once,
// get... answers from the shadows and read... asks the hardware. Call init first; there is no lock.
//     scaler.calcScaleSettings(p, &request);
//     scaler.setFullScaleSettings(p);
//     scaler.setScalerCoefficients(p, blur);
// A pipeline p above 9 is reported and nothing is done; one that this block lacks only draws a warning.
#pragma once
#include <initializer_list>

#include "scaler/api/mv_scaler_types.h"

namespace mv {

// The two helper classes are only named here, since this header handles them through pointers
// alone. A source file that calls their methods needs their full definitions.
class MVScalerCoefIf;
class MVScalerLnLut;

// A derived class supplies the bus: the pure virtual register, FIFO, block and DMA calls, and
// everything else here is built on top of them. The usual path runs from a request through
// calc..., which works out sizes, steps and addresses into m_shadow, to set..., which packs shadow
// fields into register words and writes them. m_config says what the hardware block was built
// with, m_status what the block as a whole has been told, and m_shadow what each pipeline has been
// told. The shadows belong to the object, so a second object driving the same block would not see
// its changes.
class MVScalerTop {
  public:
    using Config = MVScalerTopType::Config;
    using Status = MVScalerTopType::Status;
    using CropSettings = MVScalerTopType::CropSettings;
    using ScalerSettings = MVScalerTopType::ScalerSettings;
    using BorderSettings = MVScalerTopType::BorderSettings;
    using WritePortSettings = MVScalerTopType::WritePortSettings;
    using ReadPortSettings = MVScalerTopType::ReadPortSettings;
    using OSDSettings = MVScalerTopType::OSDSettings;
    using PipelineSettings = MVScalerTopType::PipelineSettings;
    using InputSettings = MVScalerTopType::InputSettings;
    using FullScaleSettings = MVScalerTopType::FullScaleSettings;
    using Shadow = MVScalerTopType::Shadow;
    using SimpleScaleSettings = MVScalerTopType::SimpleScaleSettings;
    using SimpleInputSettings = MVScalerTopType::SimpleInputSettings;
    using AspectResult = MVScalerTopType::AspectResult;

    // Virtual so that an implementation can be deleted through a pointer to this class. The
    // default body frees nothing: the objects given to setCoefIntf and setLnIntf stay the
    // caller's.
    virtual ~MVScalerTop() = default;

    // ---- The way to the hardware. Register n read is not register n written.
    virtual void writeReg(u32 reg, u64 value) = 0;
    virtual void writeRegFifo(u32 reg, u32 count, const u64* words) = 0;  // all to that one register
    // To reg .. reg + wrap in turn.
    virtual void writeRegBlock(u32 reg, u32 count, const u32* words, u32 wrap) = 0;
    // `count` native 64-bit words, at most `chunk` in one transfer.
    virtual void dmaWriteMVScalerBlock(u32 reg, u32 count, void* words, u32 chunk) = 0;
    // Not const, so no const method of this class can reach the hardware. That divides the
    // interface: the const getters and dumps work from memory, while whatever reads a register has
    // to be non-const.
    virtual u64 readReg(u32 reg) = 0;
    virtual bool capabilityFlag() = 0;

    // Each pipeline has a group of 32 registers, and the groups start at register 32. Pipeline 2
    // with k = 3 gives 32 + 64 + 3 = 99. Keep k below 32: k = 32 for pipeline 2 is already
    // register 0 of pipeline 3. Neither argument is checked here.
    static constexpr u32 pipelineReg(u32 p, u32 k) { return 32 + (p << 5) + k; }  // written
    // The groups are only 8 registers wide on the read side, so pipeline 2 with k = 5 is 32 + 16 +
    // 5 = 53. The same number can mean two things: 40 is pipelineReg(0, 8) when written and
    // debugReg(1, 0) when read. Keep k below 8, or the answer comes from the next pipeline.
    static constexpr u32 debugReg(u32 p, u32 k) { return 32 + p * 8 + k; }        // read

    // ---- Start and configuration (mv_scaler_top.cpp)
    void init();  // if no scaler answers, says so and stays uninitialised
    // False until init has found a scaler. The checks behind the setters and the comparisons
    // depend on init, whereas the plain getters do not ask for it.
    bool getInitDone() const { return m_initDone; }
    // Only the pointer is kept, so the object must live as long as this scaler uses it. It is null
    // until this call, so make the call before programming any coefficients.
    void setCoefIntf(MVScalerCoefIf* filters) { m_coefIntf = filters; }
    // The same terms hold as for the filters: the pointer is borrowed, and it is null until set.
    void setLnIntf(MVScalerLnLut* logarithms) { m_lnIntf = logarithms; }
    void readConfiguration(Config* out);
    void setConfiguration(const Config* c);
    // Hands out a copy, so changing *out has no effect on the scaler. Use setConfiguration to make
    // a change count.
    void getConfiguration(Config* out) const { *out = m_config; }
    // IncOutputFIFO and OSDBeforeScale are not compared.
    static bool isSameConfiguration(const Config* a, const Config* b);
    bool getSameConfiguration(const Config* c) const;
    static u32 calcMaxPipeline(const Config* c);
    // m_maxPipeline is the highest index and not a count: 3 means that pipelines 0 to 3 exist,
    // which is four of them. It starts at 0, so until a configuration is known only pipeline 0
    // passes. This is a narrower test than the size of the shadow array, which is the same for
    // every block.
    bool isPipelineSupported(u32 p) const { return p <= m_maxPipeline; }
    static u32 ceilLog2(u32 v);  // at most 31

    // These getters copy a field out of m_config without touching the bus and without any check.
    // Before a configuration has been stored they return whatever a fresh Config holds, so an
    // early answer says nothing about the hardware.
    u32 getVersion() const { return m_config.Version; }
    bool getWideCPUBus() const { return m_config.WideCPUBus; }
    bool getIncPrecrop() const { return m_config.IncPrecrop; }
    bool getIncCrop() const { return m_config.IncCrop; }
    bool getIncVCropBot() const { return m_config.IncVCropBot; }
    bool getIncScaler() const { return m_config.IncScaler; }
    bool getIncBorder() const { return m_config.IncBorder; }
    bool getIncOutputFIFO() const { return m_config.IncOutputFIFO; }
    u32 getHFiltDepth() const { return m_config.HFiltDepth; }
    u32 getVFiltDepth() const { return m_config.VFiltDepth; }
    u32 getFiltPhasesBits() const { return m_config.FiltPhasesBits; }
    bool getIncPrescaler() const { return m_config.IncPrescaler; }
    u32 getStepFracBits() const { return m_config.StepFracBits; }
    u32 getFiltGainBits() const { return m_config.FiltGainBits; }
    u32 getFiltCoefWidth() const { return m_config.FiltCoefWidth; }
    bool getDmaUserProgram() const { return m_config.DmaUserProgram; }
    bool getIncOSD() const { return m_config.IncOSD; }
    bool getIncColouredFonts() const { return m_config.IncColouredFonts; }
    u32 getMaxCharWidth() const { return m_config.MaxCharWidth; }
    u32 getMaxCharHeight() const { return m_config.MaxCharHeight; }
    u32 getMaxCharWinWidth() const { return m_config.MaxCharWinWidth; }
    u32 getMaxCharWinHeight() const { return m_config.MaxCharWinHeight; }
    u32 getMaxCharsPerFont() const { return m_config.MaxCharsPerFont; }
    bool getIncVidInputPort() const { return m_config.IncVidInputPort; }
    bool getIncSDRAMRport() const { return m_config.IncSDRAMRport; }
    bool getIncSDRAMWport() const { return m_config.IncSDRAMWport; }
    bool getIncPipeline() const { return m_config.IncPipeline; }
    // The depth in the configuration. The depth in use, as part of the status, comes from
    // getStatusPipelineDepth, so take care which of the two a caller needs.
    u32 getPipelineDepth() const { return m_config.PipelineDepth; }
    bool getIncNowNext() const { return m_config.IncNowNext; }
    u32 getInPixelsPerClock() const { return m_config.InPixelsPerClock; }
    u32 getSampleWidth() const { return m_config.SampleWidth; }
    u32 getSamplesPerPixel() const { return m_config.SamplesPerPixel; }
    bool getYCbCrNotRGB() const { return m_config.YCbCrNotRGB; }
    u32 getVidInHLengthBits() const { return m_config.VidInHLengthBits; }
    u32 getVidInVLengthBits() const { return m_config.VidInVLengthBits; }
    u32 getHLengthBits() const { return m_config.HLengthBits; }
    u32 getVLengthBits() const { return m_config.VLengthBits; }
    u32 getFrameSyncType() const { return m_config.FrameSyncType; }
    u32 getSDRAMWidth() const { return m_config.SDRAMWidth; }
    u32 getSDRAMBL() const { return m_config.SDRAMBL; }
    u32 getSDRAMRportWidth() const { return m_config.SDRAMRportWidth; }
    u32 getSDRAMWportWidth() const { return m_config.SDRAMWportWidth; }
    u32 getSDRAMNumAddrBits() const { return m_config.SDRAMNumAddrBits; }
    u32 getSDRAMNumWPageBits() const { return m_config.SDRAMNumWPageBits; }
    u32 getSDRAMNumRPageBits() const { return m_config.SDRAMNumRPageBits; }
    u32 getSDRAMMaxLength() const { return m_config.SDRAMMaxLength; }
    u32 getSDRAMWportPixelsPerBurst() const { return m_config.SDRAMWportPixelsPerBurst; }
    // The read and the write port each have their own number of pixels per burst. A length in
    // bursts must be converted with the figure of the port it belongs to, or the length in pixels
    // comes out wrong wherever the two differ.
    u32 getSDRAMRportPixelsPerBurst() const { return m_config.SDRAMRportPixelsPerBurst; }
    bool getSDRAMWportHFlipSupported() const { return m_config.SDRAMWportHFlipSupported; }
    bool getSDRAMWportHCropSupported() const { return m_config.SDRAMWportHCropSupported; }
    bool getSDRAMRportTransformSupported() const { return m_config.SDRAMRportTransformSupported; }
    u32 getRotateBurstCount() const { return m_config.RotateBurstCount; }
    u32 getRotateBRAMWidth() const { return m_config.RotateBRAMWidth; }
    bool getOSDUploadDma() const { return m_config.OSDUploadDma; }
    bool getOSDBeforeScale() const { return m_config.OSDBeforeScale; }

    // All of these go through one private function that takes a pointer to a Config member, so the
    // member named here decides what is fetched. A new Config field needs its get and read lines
    // here as well as support in that function.
    u32 readVersion() { return read(&Config::Version); }
    // The private read returns a u32 for flags too. The conversion to bool turns any nonzero value
    // into true.
    bool readWideCPUBus() { return read(&Config::WideCPUBus); }
    bool readIncPrecrop() { return read(&Config::IncPrecrop); }
    bool readIncCrop() { return read(&Config::IncCrop); }
    bool readIncVCropBot() { return read(&Config::IncVCropBot); }
    bool readIncScaler() { return read(&Config::IncScaler); }
    bool readIncBorder() { return read(&Config::IncBorder); }
    bool readIncOutputFIFO() { return read(&Config::IncOutputFIFO); }
    u32 readHFiltDepth() { return read(&Config::HFiltDepth); }
    u32 readVFiltDepth() { return read(&Config::VFiltDepth); }
    u32 readFiltPhasesBits() { return read(&Config::FiltPhasesBits); }
    bool readIncPrescaler() { return read(&Config::IncPrescaler); }
    u32 readStepFracBits() { return read(&Config::StepFracBits); }
    u32 readFiltGainBits() { return read(&Config::FiltGainBits); }
    u32 readFiltCoefWidth() { return read(&Config::FiltCoefWidth); }
    bool readDmaUserProgram() { return read(&Config::DmaUserProgram); }
    bool readIncOSD() { return read(&Config::IncOSD); }
    bool readIncColouredFonts() { return read(&Config::IncColouredFonts); }
    u32 readMaxCharWidth() { return read(&Config::MaxCharWidth); }
    u32 readMaxCharHeight() { return read(&Config::MaxCharHeight); }
    u32 readMaxCharWinWidth() { return read(&Config::MaxCharWinWidth); }
    u32 readMaxCharWinHeight() { return read(&Config::MaxCharWinHeight); }
    u32 readMaxCharsPerFont() { return read(&Config::MaxCharsPerFont); }
    bool readIncVidInputPort() { return read(&Config::IncVidInputPort); }
    bool readIncSDRAMRport() { return read(&Config::IncSDRAMRport); }
    bool readIncSDRAMWport() { return read(&Config::IncSDRAMWport); }
    bool readIncPipeline() { return read(&Config::IncPipeline); }
    u32 readPipelineDepth() { return read(&Config::PipelineDepth); }
    bool readIncNowNext() { return read(&Config::IncNowNext); }
    u32 readInPixelsPerClock() { return read(&Config::InPixelsPerClock); }
    u32 readSampleWidth() { return read(&Config::SampleWidth); }
    u32 readSamplesPerPixel() { return read(&Config::SamplesPerPixel); }
    bool readYCbCrNotRGB() { return read(&Config::YCbCrNotRGB); }
    u32 readVidInHLengthBits() { return read(&Config::VidInHLengthBits); }
    u32 readVidInVLengthBits() { return read(&Config::VidInVLengthBits); }
    u32 readHLengthBits() { return read(&Config::HLengthBits); }
    u32 readVLengthBits() { return read(&Config::VLengthBits); }
    u32 readFrameSyncType() { return read(&Config::FrameSyncType); }
    u32 readSDRAMWidth() { return read(&Config::SDRAMWidth); }
    u32 readSDRAMBL() { return read(&Config::SDRAMBL); }
    u32 readSDRAMRportWidth() { return read(&Config::SDRAMRportWidth); }
    u32 readSDRAMWportWidth() { return read(&Config::SDRAMWportWidth); }
    u32 readSDRAMNumAddrBits() { return read(&Config::SDRAMNumAddrBits); }
    u32 readSDRAMNumWPageBits() { return read(&Config::SDRAMNumWPageBits); }
    u32 readSDRAMNumRPageBits() { return read(&Config::SDRAMNumRPageBits); }
    u32 readSDRAMMaxLength() { return read(&Config::SDRAMMaxLength); }
    u32 readSDRAMWportPixelsPerBurst() { return read(&Config::SDRAMWportPixelsPerBurst); }
    u32 readSDRAMRportPixelsPerBurst() { return read(&Config::SDRAMRportPixelsPerBurst); }
    bool readSDRAMWportHFlipSupported() { return read(&Config::SDRAMWportHFlipSupported); }
    bool readSDRAMWportHCropSupported() { return read(&Config::SDRAMWportHCropSupported); }
    bool readSDRAMRportTransformSupported() { return read(&Config::SDRAMRportTransformSupported); }
    u32 readRotateBurstCount() { return read(&Config::RotateBurstCount); }
    u32 readRotateBRAMWidth() { return read(&Config::RotateBRAMWidth); }
    bool readOSDUploadDma() { return read(&Config::OSDUploadDma); }
    bool readOSDBeforeScale() { return read(&Config::OSDBeforeScale); }

    // ---- The block as a whole (mv_scaler_top_settings.cpp, as are the pipelines' settings)
    void setVrst();                    // runs the listed pipelines once
    void setPipelineDepth(u32 depth);  // the length of that list
    void setRportEnable(bool on);
    void setWportEnable(bool on);
    void setRportMask(bool masked);  // a mask switches the port off and holds it so against ...IfUnmasked
    void setWportMask(bool masked);
    // With the mask set this request does not switch the port on, so code that enables ports as
    // routine can call it without undoing a mask that someone else has placed.
    void setRportEnableIfUnmasked(bool on);
    void setWportEnableIfUnmasked(bool on);

    // A copy of what this object has recorded, taken without asking the hardware. It does not
    // follow later changes.
    void getStatus(Status* out) const { *out = m_status; }
    u32 getVrstCount() const { return m_status.VrstCount; }
    bool getSDRAMRportEnable() const { return m_status.SDRAMRportEnable; }
    bool getSDRAMRportMask() const { return m_status.SDRAMRportMask; }
    bool getSDRAMWportEnable() const { return m_status.SDRAMWportEnable; }
    bool getSDRAMWportMask() const { return m_status.SDRAMWportMask; }
    // Taken from m_status, unlike getPipelineDepth, which answers from m_config.
    u32 getStatusPipelineDepth() const { return m_status.PipelineDepth; }

    // ---- A pipeline's settings, a stage at a time
    void setCropSettings(u32 p, const CropSettings* s);
    void setScalerSettings(u32 p, const ScalerSettings* s);
    void setBorderSettings(u32 p, const BorderSettings* s);
    void setWritePortSettings(u32 p, const WritePortSettings* s);
    void setReadPortSettings(u32 p, const ReadPortSettings* s);
    void setOSDSettings(u32 p, const OSDSettings* s);
    void setPipelineSettings(u32 p, const PipelineSettings* s);
    void setInputSettings(u32 p, const InputSettings* s);
    // Takes settings that were worked out elsewhere, for example by the static
    // calcFullScaleSettings. The form with p alone sends what calcScaleSettings has left in the
    // shadow of p.
    void setFullScaleSettings(u32 p, const FullScaleSettings* s);
    void setScalerSettings(u32 p, MVScalerTop* other);  // as the other's pipeline p has them

    // From the shadow.
    void setCropSettings(u32 p) { setCropSettings(p, own(p)); }
    // own(p) yields the shadow itself as the source, which converts to the stage's type because
    // Shadow derives from each stage. So the form called here must cope with s being the very
    // object it stores into. For p above 9 the pointer is null, which means that p has to be
    // tested before s is looked at.
    void setScalerSettings(u32 p) { setScalerSettings(p, own(p)); }
    void setBorderSettings(u32 p) { setBorderSettings(p, own(p)); }
    void setWritePortSettings(u32 p) { setWritePortSettings(p, own(p)); }
    void setReadPortSettings(u32 p) { setReadPortSettings(p, own(p)); }
    void setOSDSettings(u32 p) { setOSDSettings(p, own(p)); }
    void setPipelineSettings(u32 p) { setPipelineSettings(p, own(p)); }
    void setInputSettings(u32 p) { setInputSettings(p, own(p)); }
    void setFullScaleSettings(u32 p);
    // Without a value, set sends what the shadow already holds. This is the second half of moving
    // a buffer: calcRportAddr(p, page) puts the address in the shadow, then this call writes it,
    // with no need to send the other stages again.
    void setSDRAMRportAddr(u32 p) { set(p, {&Shadow::SDRAMRportAddr}); }
    void setSDRAMWportAddr(u32 p) { set(p, {&Shadow::SDRAMWportAddr}); }
    void setSDRAMRportLength(u32 p) { set(p, {&Shadow::SDRAMRportLength}); }
    void setxformSizes(u32 p) { set(p, {&Shadow::xformHLength, &Shadow::xformVLength}); }
    void setInStarts(u32 p) { set(p, {&Shadow::InHStart, &Shadow::InVStart}); }

    // If p is out of range, *out is left as it was, so give it a value beforehand if it will be
    // used regardless. Only the range is tested: a pipeline that this block lacks still gives its
    // shadow, and so does a call before init.
    void getCropSettings(u32 p, CropSettings* out) const { copy(p, out); }
    void getScalerSettings(u32 p, ScalerSettings* out) const { copy(p, out); }
    void getBorderSettings(u32 p, BorderSettings* out) const { copy(p, out); }
    void getWritePortSettings(u32 p, WritePortSettings* out) const { copy(p, out); }
    void getReadPortSettings(u32 p, ReadPortSettings* out) const { copy(p, out); }
    void getOSDSettings(u32 p, OSDSettings* out) const { copy(p, out); }
    void getPipelineSettings(u32 p, PipelineSettings* out) const { copy(p, out); }
    void getInputSettings(u32 p, InputSettings* out) const { copy(p, out); }
    void getFullScaleSettings(u32 p, FullScaleSettings* out) const;

    // Flag4 is not compared.
    bool getSameCropSettings(u32 p, const CropSettings* s) const { return same(p, s); }
    // False means either that the settings differ or that p was refused. Code that skips a write
    // when the settings match will therefore go on to the setter for a bad p, and the setter
    // reports it again.
    bool getSameScalerSettings(u32 p, const ScalerSettings* s) const { return same(p, s); }
    bool getSameBorderSettings(u32 p, const BorderSettings* s) const { return same(p, s); }
    bool getSameWritePortSettings(u32 p, const WritePortSettings* s) const { return same(p, s); }
    bool getSameReadPortSettings(u32 p, const ReadPortSettings* s) const { return same(p, s); }
    bool getSameOSDSettings(u32 p, const OSDSettings* s) const { return same(p, s); }
    bool getSamePipelineSettings(u32 p, const PipelineSettings* s) const { return same(p, s); }
    bool getSameInputSettings(u32 p, const InputSettings* s) const { return same(p, s); }
    bool getSameFullScaleSettings(u32 p, const FullScaleSettings* s) const;

    // ---- A register at a time
    void setHLengths(u32 p, u32 in, u32 out);
    void setVLines(u32 p, u32 in, u32 out);
    // Flag4 has no setter of its own among the field setters below. To change it alone, pass the
    // other three as getFieldIn, getInterlacedIn and getInterlacedOut return them.
    void setMisc(u32 p, bool fieldIn, bool interlacedIn, bool interlacedOut, bool flag4);
    // BorderHTotal is not among the arguments. When the framed width changes as well,
    // setBrdrHTotal has to be called too.
    void setBrdrHBounds(u32 p, u32 left, u32 right);
    void setBrdrVBounds(u32 p, u32 top, u32 total);
    void setBrdrColour(u32 p, u32 yg, u32 cbb, u32 crr);
    void setCropHBounds(u32 p, u32 left, u32 right);
    // This pairs a horizontal value with a vertical one: the total width and the top line. A crop
    // set by hand takes three calls, setCropHBounds for left and right, this one, and setCropVBot
    // for the bottom, which neither of the other two takes.
    void setCropMBounds(u32 p, u32 htotal, u32 vtop);
    void setInStarts(u32 p, u32 hstart, u32 vstart);
    void setTransform(u32 p, bool hflipOut, bool vflip, bool rotate);
    void setxformSizes(u32 p, u32 hlength, u32 vlength);
    void setTransformOffsets(u32 p, u32 word, u32 ram);
    void setOSDCharStarts(u32 p, u32 hstart, u32 vstart);
    void setOSDCharSizes(u32 p, u32 hlength, u32 vlines);
    void setOSDFontSizes(u32 p, u32 hlength, u32 vlines);
    void setFontScale(u32 p, u32 hscale, u32 vscale);
    void setPrecropHSizes(u32 p, u32 htotal, u32 eol);
    void setPrecropHBounds(u32 p, u32 left, u32 right);

    // ---- A field at a time. Too wide a value loses its high bits in the register, not in the shadow.
    void setCropHLeft(u32 p, u32 v) { set(p, {&Shadow::CropHLeft}, {v}); }
    // Each of these calls writes to the hardware straight away. Moving left and right with two
    // calls leaves a moment with the new left and the old right, which setCropHBounds avoids by
    // taking both at once.
    void setCropHRight(u32 p, u32 v) { set(p, {&Shadow::CropHRight}, {v}); }
    void setCropHTotal(u32 p, u32 v) { set(p, {&Shadow::CropHTotal}, {v}); }
    void setCropVTop(u32 p, u32 v) { set(p, {&Shadow::CropVTop}, {v}); }
    void setCropVBot(u32 p, u32 v) { set(p, {&Shadow::CropVBottom}, {v}); }
    void setInHLength(u32 p, u32 v) { set(p, {&Shadow::InHLength}, {v}); }
    void setOutHLength(u32 p, u32 v) { set(p, {&Shadow::OutHLength}, {v}); }
    void setInVLines(u32 p, u32 v) { set(p, {&Shadow::InVLines}, {v}); }
    void setOutVLines(u32 p, u32 v) { set(p, {&Shadow::OutVLines}, {v}); }
    // A bool fits into the list of u32 values without a narrowing error, so true is stored and
    // sent as 1 and false as 0.
    void setFieldIn(u32 p, bool v) { set(p, {&Shadow::FieldIn}, {v}); }
    void setInterlacedIn(u32 p, bool v) { set(p, {&Shadow::InterlacedIn}, {v}); }
    void setInterlacedOut(u32 p, bool v) { set(p, {&Shadow::InterlacedOut}, {v}); }
    // The setters say Brdr where the fields and the getters say Border. They mean the same
    // members.
    void setBrdrHLeft(u32 p, u32 v) { set(p, {&Shadow::BorderHLeft}, {v}); }
    void setBrdrHRight(u32 p, u32 v) { set(p, {&Shadow::BorderHRight}, {v}); }
    void setBrdrHTotal(u32 p, u32 v) { set(p, {&Shadow::BorderHTotal}, {v}); }
    void setBrdrVTop(u32 p, u32 v) { set(p, {&Shadow::BorderVTop}, {v}); }
    void setBrdrVTotal(u32 p, u32 v) { set(p, {&Shadow::BorderVTotal}, {v}); }
    void setBrdrYG(u32 p, u32 v) { set(p, {&Shadow::BorderYG}, {v}); }
    void setBrdrCBB(u32 p, u32 v) { set(p, {&Shadow::BorderCBB}, {v}); }
    void setBrdrCRR(u32 p, u32 v) { set(p, {&Shadow::BorderCRR}, {v}); }
    void setHFlipIn(u32 p, bool v) { set(p, {&Shadow::HFlipIn}, {v}); }
    void setHFlipOffsetWord(u32 p, u32 v) { set(p, {&Shadow::HFlipOffsetWord}, {v}); }
    void setHFlipOffsetRam(u32 p, u32 v) { set(p, {&Shadow::HFlipOffsetRam}, {v}); }
    void setSDRAMWportLength(u32 p, u32 v) { set(p, {&Shadow::SDRAMWportLength}, {v}); }
    void setSDRAMWportAddr(u32 p, u32 v) { set(p, {&Shadow::SDRAMWportAddr}, {v}); }
    void setWportCropHLeft(u32 p, u32 v) { set(p, {&Shadow::WportCropHLeft}, {v}); }
    void setWportCropHRight(u32 p, u32 v) { set(p, {&Shadow::WportCropHRight}, {v}); }
    void setWportCropHTotal(u32 p, u32 v) { set(p, {&Shadow::WportCropHTotal}, {v}); }
    void setInHStart(u32 p, u32 v) { set(p, {&Shadow::InHStart}, {v}); }
    void setInVStart(u32 p, u32 v) { set(p, {&Shadow::InVStart}, {v}); }
    void setHFlipOut(u32 p, bool v) { set(p, {&Shadow::HFlipOut}, {v}); }
    void setVFlip(u32 p, bool v) { set(p, {&Shadow::VFlip}, {v}); }
    void setRotate(u32 p, bool v) { set(p, {&Shadow::Rotate}, {v}); }
    void setxformHLength(u32 p, u32 v) { set(p, {&Shadow::xformHLength}, {v}); }
    void setxformVLength(u32 p, u32 v) { set(p, {&Shadow::xformVLength}, {v}); }
    void setSDRAMRportLength(u32 p, u32 v) { set(p, {&Shadow::SDRAMRportLength}, {v}); }
    // Takes a finished address and stores it as given. To name a buffer by its page number, use
    // calcRportAddr followed by the form with p alone.
    void setSDRAMRportAddr(u32 p, u32 v) { set(p, {&Shadow::SDRAMRportAddr}, {v}); }
    void setOSDEnable(u32 p, bool v) { set(p, {&Shadow::OSDEnable}, {v}); }
    void setCharWinHStart(u32 p, u32 v) { set(p, {&Shadow::CharWinHStart}, {v}); }
    void setCharWinVStart(u32 p, u32 v) { set(p, {&Shadow::CharWinVStart}, {v}); }
    void setCharWinHLength(u32 p, u32 v) { set(p, {&Shadow::CharWinHLength}, {v}); }
    void setCharWinVLines(u32 p, u32 v) { set(p, {&Shadow::CharWinVLines}, {v}); }
    void setFontHLength(u32 p, u32 v) { set(p, {&Shadow::FontHLength}, {v}); }
    void setFontVLines(u32 p, u32 v) { set(p, {&Shadow::FontVLines}, {v}); }
    void setFontVStart(u32 p, u32 v) { set(p, {&Shadow::FontVStart}, {v}); }
    void setFontHScale(u32 p, u32 v) { set(p, {&Shadow::FontHScale}, {v}); }
    void setFontVScale(u32 p, u32 v) { set(p, {&Shadow::FontVScale}, {v}); }
    void setRportScIndex(u32 p, u32 v) { set(p, {&Shadow::RportScIndex}, {v}); }
    void setPrecropHTotal(u32 p, u32 v) { set(p, {&Shadow::PrecropHTotal}, {v}); }
    void setPrecropEOL(u32 p, u32 v) { set(p, {&Shadow::PrecropEOL}, {v}); }
    void setPrecropLeft(u32 p, u32 v) { set(p, {&Shadow::PrecropLeft}, {v}); }
    void setPrecropRight(u32 p, u32 v) { set(p, {&Shadow::PrecropRight}, {v}); }

    // A result of 0 can be a real setting or the answer for a pipeline that does not exist, which
    // differs only in that it is reported. The value may also be ahead of the hardware, when a
    // calc... call has changed the shadow and no set... call has followed.
    u32 getCropHLeft(u32 p) const { return shown(p).CropHLeft; }
    u32 getCropHRight(u32 p) const { return shown(p).CropHRight; }
    u32 getCropHTotal(u32 p) const { return shown(p).CropHTotal; }
    u32 getCropVTop(u32 p) const { return shown(p).CropVTop; }
    u32 getCropVBottom(u32 p) const { return shown(p).CropVBottom; }
    u32 getInHLength(u32 p) const { return shown(p).InHLength; }
    u32 getOutHLength(u32 p) const { return shown(p).OutHLength; }
    u32 getInVLines(u32 p) const { return shown(p).InVLines; }
    u32 getOutVLines(u32 p) const { return shown(p).OutVLines; }
    bool getFieldIn(u32 p) const { return shown(p).FieldIn; }
    bool getInterlacedIn(u32 p) const { return shown(p).InterlacedIn; }
    bool getInterlacedOut(u32 p) const { return shown(p).InterlacedOut; }
    bool getFlag4(u32 p) const { return shown(p).Flag4; }
    u32 getBorderHLeft(u32 p) const { return shown(p).BorderHLeft; }
    u32 getBorderHRight(u32 p) const { return shown(p).BorderHRight; }
    u32 getBorderHTotal(u32 p) const { return shown(p).BorderHTotal; }
    u32 getBorderVTop(u32 p) const { return shown(p).BorderVTop; }
    u32 getBorderVTotal(u32 p) const { return shown(p).BorderVTotal; }
    u32 getBorderYG(u32 p) const { return shown(p).BorderYG; }
    u32 getBorderCBB(u32 p) const { return shown(p).BorderCBB; }
    u32 getBorderCRR(u32 p) const { return shown(p).BorderCRR; }
    bool getHFlipIn(u32 p) const { return shown(p).HFlipIn; }
    u32 getHFlipOffsetWord(u32 p) const { return shown(p).HFlipOffsetWord; }
    u32 getHFlipOffsetRam(u32 p) const { return shown(p).HFlipOffsetRam; }
    u32 getSDRAMWportLength(u32 p) const { return shown(p).SDRAMWportLength; }
    u32 getSDRAMWportAddr(u32 p) const { return shown(p).SDRAMWportAddr; }
    // There is no single-field setter for this one. It changes only together with other settings.
    u32 getAddressOffsetBursts(u32 p) const { return shown(p).AddressOffsetBursts; }
    u32 getWportCropHLeft(u32 p) const { return shown(p).WportCropHLeft; }
    u32 getWportCropHRight(u32 p) const { return shown(p).WportCropHRight; }
    u32 getWportCropHTotal(u32 p) const { return shown(p).WportCropHTotal; }
    u32 getInHStart(u32 p) const { return shown(p).InHStart; }
    u32 getInVStart(u32 p) const { return shown(p).InVStart; }
    bool getHFlipOut(u32 p) const { return shown(p).HFlipOut; }
    bool getVFlip(u32 p) const { return shown(p).VFlip; }
    bool getRotate(u32 p) const { return shown(p).Rotate; }
    u32 getxformHLength(u32 p) const { return shown(p).xformHLength; }
    u32 getxformVLength(u32 p) const { return shown(p).xformVLength; }
    u32 getSDRAMRportLength(u32 p) const { return shown(p).SDRAMRportLength; }
    u32 getSDRAMRportAddr(u32 p) const { return shown(p).SDRAMRportAddr; }
    bool getOSDEnable(u32 p) const { return shown(p).OSDEnable; }
    u32 getCharWinHStart(u32 p) const { return shown(p).CharWinHStart; }
    u32 getCharWinVStart(u32 p) const { return shown(p).CharWinVStart; }
    u32 getCharWinHLength(u32 p) const { return shown(p).CharWinHLength; }
    u32 getCharWinVLines(u32 p) const { return shown(p).CharWinVLines; }
    u32 getFontHLength(u32 p) const { return shown(p).FontHLength; }
    u32 getFontVLines(u32 p) const { return shown(p).FontVLines; }
    u32 getFontVStart(u32 p) const { return shown(p).FontVStart; }
    u32 getFontHScale(u32 p) const { return shown(p).FontHScale; }
    u32 getFontVScale(u32 p) const { return shown(p).FontVScale; }
    u32 getRportScIndex(u32 p) const { return shown(p).RportScIndex; }
    u32 getPrecropHTotal(u32 p) const { return shown(p).PrecropHTotal; }
    u32 getPrecropEOL(u32 p) const { return shown(p).PrecropEOL; }
    u32 getPrecropLeft(u32 p) const { return shown(p).PrecropLeft; }
    u32 getPrecropRight(u32 p) const { return shown(p).PrecropRight; }
    u32 getSDRAMRportLengthPixels(u32 p) const;
    u32 getSDRAMWportLengthPixels(u32 p) const;
    // Port lengths are stored as the number of bursts less one, so 0 stands for one burst. With 16
    // pixels per burst a stored 119 gives 120 * 16 = 1920 pixels. The result is a whole number of
    // bursts and can therefore be more than the picture's width: a stored 120 gives 1936, even if
    // only 1930 of those pixels are wanted.
    static u32 lengthInPixels(u32 pixelsPerBurst, u32 bursts) { return (bursts + 1) * pixelsPerBurst; }

    // ---- Small calculations (mv_scaler_top_calc.cpp): on settings handed in, on the shadow of pipeline p,
    // or on that of another scaler
    static void calcInputSettings(const SimpleInputSettings* s, const Config* c, InputSettings* out);
    static void calcWportAddr(u32 page, const Config* c, WritePortSettings* w);
    static void calcRportAddr(u32 page, const Config* c, ReadPortSettings* r);
    // Changes the caller's structure and nothing else. It takes effect once the structure is
    // handed to setScalerSettings. The form with p below changes the shadow instead.
    static void calcFieldIn(bool v, ScalerSettings* s) { s->FieldIn = v; }
    static void calcRportScIndex(u32 v, PipelineSettings* s) { s->RportScIndex = v; }
    static void calcBorderColour(u32 yg, u32 cbb, u32 crr, BorderSettings* b);
    static void calcOSDEnable(const bool* enable, const Config* c, OSDSettings* o);

    void calcInputSettings(u32 p, const SimpleInputSettings* s);
    // Takes the page size from this scaler's own configuration, and uses the write port's figure.
    // The read port has a separate one, SDRAMNumRPageBits, so the same page number need not give
    // the same address on both ports.
    void calcWportAddr(u32 p, u32 page) { calcWportAddr(p, page, m_config.SDRAMNumWPageBits); }
    // For pages of another size than the configured one: shift is the page size as a power of two.
    // Write a zero shift as 0u, because a plain 0 would suit the overload that ends in a pointer
    // just as well, and the call would be ambiguous.
    void calcWportAddr(u32 p, u32 page, u32 shift);
    void calcRportAddr(u32 p, u32 page);
    void calcFieldIn(u32 p, bool v);
    void calcRportScIndex(u32 p, u32 v);
    void calcBorderColour(u32 p, u32 yg, u32 cbb, u32 crr);

    static void calcInputSettings(u32 p, const SimpleInputSettings* s, MVScalerTop* other);
    // Runs on the other scaler, so the page size comes from its configuration and the result lands
    // in its shadow. The pointer is followed at once and must not be null.
    static void calcWportAddr(u32 p, u32 page, MVScalerTop* other) { other->calcWportAddr(p, page); }
    static void calcRportAddr(u32 p, u32 page, MVScalerTop* other) { other->calcRportAddr(p, page); }
    static void calcFieldIn(u32 p, bool v, MVScalerTop* other) { other->calcFieldIn(p, v); }
    static void calcRportScIndex(u32 p, u32 v, MVScalerTop* other) { other->calcRportScIndex(p, v); }
    static void calcBorderColour(u32 p, u32 yg, u32 cbb, u32 crr, MVScalerTop* other);

    // The address is page * 2^shift + base: shift 8, page 3 and base 16 give 768 + 16 = 784.
    // Shifting a 32-bit value by 32 or more is undefined in C++, hence the test, and such a shift
    // leaves just the base. Nothing guards against overflow: with shift 24, page 256 loses its
    // only set bit and gives the same address as page 0.
    static u32 calcSDRAMAddr(u32 shift, u32 page, u32 base) {
        return (shift < 32 ? page << shift : 0) + base;
    }
    // Brings a crop within the picture; one that makes no sense becomes the whole picture.
    static void calcCropPercent(double width, double height, double left, double top, double* outWidth,
                                double* outHeight, double* outLeft, double* outTop);
    static bool getSameSimpleScaleSettings(const SimpleScaleSettings* a, const SimpleScaleSettings* b);

    // ---- From a request to the shadows of one pipeline (mv_scaler_top_geometry.cpp). Addresses, the
    // border's colour, FieldIn and the OSD stay as they are; a request that is refused is reported and
    // changes nothing.
    void calcScaleSettings(u32 p, const SimpleScaleSettings* s);
    // The static form for a caller that holds the target as a pointer. It is the shadow of
    // pipeline p in `other` that changes, and `other` still needs a set... call before its
    // hardware follows.
    static void calcScaleSettings(u32 p, const SimpleScaleSettings* s, MVScalerTop* other);
    // Needs no scaler object: the request and the configuration go in, and the result comes back
    // in *out. This makes it possible to work out settings for a block without disturbing any
    // shadow. Pass the result to setFullScaleSettings(p, out) to use it.
    static void calcFullScaleSettings(const SimpleScaleSettings* s, const Config* cfg,
                                      FullScaleSettings* out);
    static void calcAspectWindow(const SimpleScaleSettings* s, double widthPercent, double heightPercent,
                                 AspectResult* out);
    static void fitToAspect(u32 width, u32 height, u32 num, u32 den, u32* outWidth, u32* outHeight,
                            bool fill);
    // The counterpart of lengthInPixels, in the form that the port length fields hold. 1920 pixels
    // at 16 per burst are 120 bursts, so the value is 119.
    static u32 burstCountMinusOne(u32 pixelsPerBurst, u32 pixels);
    static u32 rportBurstCountMinusOne(const Config* cfg, u32 pixels);
    static u32 wportBurstCountMinusOne(const Config* cfg, u32 pixels);

    // ---- The same for two pipelines that share a picture (mv_scaler_top_pairs.cpp)
    // One shrinks it into memory, the other reads it back, turns it and scales it to the window.
    static void calcDownUpScaleSettings(const SimpleScaleSettings* s, MVScalerTop* down, u32 pDown,
                                        MVScalerTop* up, u32 pUp);
    // The flag says which part this scaler plays, and `other` takes the remaining one. The
    // pipeline numbers go with the parts and not with the objects: with thisIsDown false, pUp is a
    // pipeline of this scaler and pDown one of `other`. Both shadows change, so both pipelines
    // need their set... calls afterwards.
    void calcDownUpScaleSettings(const SimpleScaleSettings* s, u32 pDown, u32 pUp, MVScalerTop* other,
                                 bool thisIsDown);
    // A reads and scales the left half, B the right half.
    static void calcSplitReadScaleSettings(const SimpleScaleSettings* s, MVScalerTop* a, u32 pA,
                                           MVScalerTop* b, u32 pB);
    // As with the down and up pair, pA belongs to whichever scaler is A. With thisIsA false that
    // is `other`, although pA comes first in the argument list.
    void calcSplitReadScaleSettings(const SimpleScaleSettings* s, u32 pA, u32 pB, MVScalerTop* other,
                                    bool thisIsA);
    // Each scales a half of the input's line, and they write side by side.
    static void calcSplitWriteScaleSettings(const SimpleScaleSettings* s, MVScalerTop* a, u32 pA,
                                            MVScalerTop* b, u32 pB);
    // The pipeline numbers follow the parts here too. Each half has its own settings, so writing
    // only one of the two pipelines would leave the halves out of step.
    void calcSplitWriteScaleSettings(const SimpleScaleSettings* s, u32 pA, u32 pB, MVScalerTop* other,
                                     bool thisIsA);
    // The pixels that each half takes in and puts out beyond the seam.
    static void calcSplitOverlap(u32 filtDepth, u32 inHalf, u32 outHalf, u32 maxOverlap, u32* inA, u32* outA,
                                 u32* inB, u32* outB);

    // ---- Filters, steps and phases for the sizes in the shadow (mv_scaler_top_filters.cpp)
    void setScalerCoefficients(u32 p, bool blur);
    // Halves `in` up to three times while in / out exceeds maxRatio; returns the step.
    static u32 calcPrescaleStep(u32 in, u32 out, u32 fracBits, u32 maxRatio, u32* prescaledIn, u32* prescale,
                                u32* stepInt, u32* stepFrac);
    u32 calcLogFilterIndex(u32 in, u32 out, u32 maxRatio, u32 maxIndex) const;
    // stepInt and stepFrac together form one fixed-point number with fracBits bits after the
    // point. A step of 1.5 with 20 such bits is stepInt 1 and stepFrac 524288, which is half of
    // 2^20. Pass the same fracBits that the step was made with, or the fraction is misread.
    static u32 calcLinearFilterIndex(u32 stepInt, u32 stepFrac, u32 fracBits, u32 numFilters);
    // Where the first output pixel lies among the input's. Returns the fraction, or -1 when in < out.
    static int calcInitialPhase(u32 in, u32 out, u32 fracBits, u32* phaseInt, u32* phaseFrac);
    // A is that phase, C lies half a line before it, B and D half a step after A and C.
    static void calcFieldPhases(u32 in, u32 out, u32 fracBits, u32* aInt, u32* aFrac, u32* bInt, u32* bFrac,
                                u32* cInt, u32* cFrac, u32* dInt, u32* dFrac);
    static void packParamBits(u32* words, u32 numWords, u32 value, u32 firstBit, u32 lastBit);

    // ---- Uploads (mv_scaler_top_upload.cpp). ...64 is the form for a wide bus, ...32 that for a narrow one;
    // the plain name chooses. Blocks keep within MVScalerTopConsts and are built on the stack: up to 32 KiB,
    // on a narrow bus with DMA twice that.
    void writeOSDCharData(u32 p, u32 addr, u32 data);
    void writeOSDCharData64(u32 p, u32 addr, u32 data);
    void writeOSDCharData32(u32 p, u32 addr, u32 data);
    void writeOSDFontData(u32 p, u32 addr, u32 data);
    void writeOSDFontData64(u32 p, u32 addr, u32 data);
    void writeOSDFontData32(u32 p, u32 addr, u32 data);
    void writeOSDCharBlock(u32 p, u32 count, const char* codes, const char* colours);
    void writeOSDCharBlock64(u32 p, u32 count, const char* codes, const char* colours);
    void writeOSDCharBlock32(u32 p, u32 count, const char* codes, const char* colours);
    void writeOSDFontBlock(u32 p, u32 lines, u32 chars, const u32* data);  // data[character * lines + line]
    void writeOSDFontBlock64(u32 p, u32 lines, u32 chars, const u32* data);
    void writeOSDFontBlock32(u32 p, u32 lines, u32 chars, const u32* data);
    void writeCoefBlock(u32 addr, const s16* luma, const s16* chroma, u32 count, u32 width);
    void writeCoefBlock64(u32 addr, const s16* luma, const s16* chroma, u32 count, u32 width);
    void writeCoefBlock32(u32 addr, const s16* luma, const s16* chroma, u32 count, u32 width);

    // ---- For the engineer at the console (mv_scaler_top_dump.cpp)
    void dumpConfiguration() const;
    // Const like the dumps of the settings, so it prints what this object remembers. To see what
    // the hardware itself reports, use the two debug register dumps at the end of this group.
    void dumpStatus() const;
    void dumpCropSettings(u32 p) const;
    void dumpScalerSettings(u32 p) const;
    void dumpBorderSettings(u32 p) const;
    void dumpWritePortSettings(u32 p) const;
    void dumpReadPortSettings(u32 p) const;
    void dumpOSDSettings(u32 p) const;
    void dumpPipelineSettings(u32 p) const;
    void dumpInputSettings(u32 p) const;
    // Not const, because it has to read registers. Unlike the dumps above, this one causes bus
    // traffic.
    void dumpSharedDebugRegisters(bool compact);
    void dumpPipelineDebugRegisters(u32 p, bool compact);

    // A register read gives 64 bits, of which the low 32 are kept.
    u32 readAbortCount() { return u32(readReg(ABORT_COUNT)); }
    // Each of these four flags is one bit of the same register: a word of 6, binary 0110, means
    // overflow and flag 2 set, underflow and flag 3 clear. Each call reads the register afresh, so
    // two flags fetched by two calls come from different moments.
    bool readRportUnderflow() { return readReg(DEBUG_FLAGS) & 1; }
    // The shift binds more tightly than the &, so this moves bit 1 down to bit 0 first and then
    // masks it.
    bool readRportOverflow() { return readReg(DEBUG_FLAGS) >> 1 & 1; }
    bool readDebugFlag2() { return readReg(DEBUG_FLAGS) >> 2 & 1; }
    bool readDebugFlag3() { return readReg(DEBUG_FLAGS) >> 3 & 1; }
    // The second argument picks one of the eight read registers in the pipeline's group. The
    // methods here use numbers 0 to 5.
    u32 readLastReadAddress(u32 p) { return readDebug(p, 0); }
    u32 readLastWriteAddress(u32 p) { return readDebug(p, 1); }
    u32 readVideoCount(u32 p) { return readDebug(p, 2); }
    u32 readScalerCount(u32 p) { return readDebug(p, 3); }
    u32 readWportCount(u32 p) { return readDebug(p, 4); }
    u32 readRportCount(u32 p) { return readDebug(p, 5); }

  private:
    using Field = MVScalerTopType::Member<Shadow>;
    // Numbers for reading only. They lie below 32, where the pipelines' debug groups begin, so
    // they concern the block as a whole.
    enum : u32 { ABORT_COUNT = 17, DEBUG_FLAGS = 18 };

    u32 read(MVScalerTopType::Member<Config> member);
    u32 readDebug(u32 p, u32 k);

    // These report what is wrong with p; false: stop.
    static bool inBounds(u32 p);
    bool accepts(u32 p) const;  // also warns of a pipeline that this block lacks
    // The answer must be tested before the shadow is indexed or a settings pointer is followed,
    // since a false result can mean that p lies beyond the array.
    bool maySet(u32 p) const;   // and these two panic before init
    bool mayCompare(u32 p) const;

    // Stores the values, if any, and writes the fields' registers.
    void set(u32 p, std::initializer_list<Field> fields, std::initializer_list<u32> values = {});
    // Builds a whole register word from the shadow. Fields that share a register therefore go out
    // together: setting one of them also sends its neighbours as the shadow has them, including
    // values that a calc... call has changed and nobody has written yet.
    u64 pack(const Shadow& shadow, u32 k) const;
    u32 bitsOf(u32 size) const;
    void writePortEnables();

    // The range test keeps the pointer inside the array. Null is what a bad p turns into on its
    // way to the setter that refuses it.
    const Shadow* own(u32 p) const { return p < MVScalerTopConsts::MAX_PIPELINES ? &m_shadow[p] : nullptr; }
    const Shadow& shown(u32 p) const;  // zeros, after a report, if there is no such pipeline
    template <class Stage>
    void copy(u32 p, Stage* out) const {
        // Shadow derives from the stage structures, so this assignment takes only the part that
        // belongs to Stage. The type of `out` alone decides which part that is.
        if (inBounds(p)) *out = m_shadow[p];
    }
    // Indexes the shadow without testing p, so the caller must have done so, as same does. The
    // settings come by value because Flag4 is overwritten below, and the caller's structure must
    // not change.
    template <class Stage>
    bool holds(u32 p, Stage s) const {
        // Refers to the Stage part of the shadow in place, without a copy.
        const Stage& shadow = m_shadow[p];
        // Leaves Flag4 out of the comparison by making both sides equal. The requires test picks
        // the stages that have such a member. For the others this statement is dropped at compile
        // time, and without that the template would not compile for them.
        if constexpr (requires { s.Flag4; }) s.Flag4 = shadow.Flag4;
        // Compares with the shadow and not with the registers. A match after a calc... call does
        // not show that the hardware has these values.
        return s == shadow;
    }
    template <class Stage>
    bool same(u32 p, const Stage* s) const {
        // The order matters: if p is refused, && stops before the array is indexed and before s is
        // followed. The answer is then false.
        return mayCompare(p) && holds(p, *s);
    }

    void dump(u32 p, u32 stage, const char* title) const;
    void programScalerCoefficients(u32 p, bool blur);
    void writeFilter(u32 addr, const s16* luma, const s16* chroma, u32 count);
    void writeParameter(u32 addr, u32 word);

    bool m_initDone = false;
    // The widths, limits and page sizes used by the calculations come from here. Shadows worked
    // out under one configuration are not bound to suit another, so calculate again after changing
    // it.
    Config m_config;
    Status m_status;
    // Room for every pipeline a block may have, whatever this block has. Both calc... and set...
    // write here, so the latest call wins, and with no lock two threads on one object need their
    // own arrangement.
    Shadow m_shadow[MVScalerTopConsts::MAX_PIPELINES];
    // Borrowed, not owned, and the same goes for the logarithm table below.
    MVScalerCoefIf* m_coefIntf = nullptr;
    MVScalerLnLut* m_lnIntf = nullptr;
    // An index and not a count, and therefore compared with <= in isPipelineSupported.
    u32 m_maxPipeline = 0;
    u32 m_charWinHBits = 0, m_charWinVBits = 0, m_fontHBits = 0, m_fontVBits = 0, m_pipelineBits = 0;
};

}  // namespace mv

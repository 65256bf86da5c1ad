// Setters and getters that span several fields, and those of the block as a whole.
#include <assert.h>

#include "scaler/api/mv_scaler_top.h"

namespace mv {

// ---- The block

enum : u32 { PIPELINE_DEPTH = 4, VERTICAL_RESET = 5, PORT_ENABLES = 6 };

void MVScalerTop::setVrst() {
    assert(getInitDone());
    ++m_status.VrstCount;
    writeReg(VERTICAL_RESET, 0);
}

void MVScalerTop::setPipelineDepth(u32 depth) {
    assert(getInitDone());
    // The status keeps the depth as given, while the register gets only its low 16 bits: 0x10002
    // is remembered whole but written as 2.
    m_status.PipelineDepth = depth;
    writeReg(PIPELINE_DEPTH, depth & 0xFFFF);
}

// Both ports share one register, so a change to either has to send the state of both. The read
// port is bit 0 and the write port bit 1: read off and write on gives 2, both on gives 3. The
// setters must update m_status before they call this.
void MVScalerTop::writePortEnables() {
    assert(getInitDone());
    writeReg(PORT_ENABLES, u32(m_status.SDRAMRportEnable) | u32(m_status.SDRAMWportEnable) << 1);
}

void MVScalerTop::setRportEnable(bool on) {
    m_status.SDRAMRportEnable = on;
    writePortEnables();
}
void MVScalerTop::setWportEnable(bool on) {
    m_status.SDRAMWportEnable = on;
    writePortEnables();
}

// Masking also switches the port off at once. Unmasking does not switch it on again: the earlier
// state is not kept, so an enable setter has to be called afterwards. setRportEnable itself does
// not look at the mask.
void MVScalerTop::setRportMask(bool masked) {
    m_status.SDRAMRportMask = masked;
    if (masked) setRportEnable(false);
}
void MVScalerTop::setWportMask(bool masked) {
    m_status.SDRAMWportMask = masked;
    if (masked) setWportEnable(false);
}

// While the mask is set the request is dropped, not stored, so it has to be made again after
// unmasking.
void MVScalerTop::setRportEnableIfUnmasked(bool on) {
    if (!m_status.SDRAMRportMask) setRportEnable(on);
}
void MVScalerTop::setWportEnableIfUnmasked(bool on) {
    if (!m_status.SDRAMWportMask) setWportEnable(on);
}

// ---- Registers

void MVScalerTop::setHLengths(u32 p, u32 in, u32 out) {
    set(p, {&Shadow::InHLength, &Shadow::OutHLength}, {in, out});
}
void MVScalerTop::setVLines(u32 p, u32 in, u32 out) {
    set(p, {&Shadow::InVLines, &Shadow::OutVLines}, {in, out});
}
// Members and values pair up by position, so both lists have to keep the same order; with four
// bools side by side, a swap would still compile.
void MVScalerTop::setMisc(u32 p, bool fieldIn, bool interlacedIn, bool interlacedOut, bool flag4) {
    set(p, {&Shadow::FieldIn, &Shadow::InterlacedIn, &Shadow::InterlacedOut, &Shadow::Flag4},
        {fieldIn, interlacedIn, interlacedOut, flag4});
}
void MVScalerTop::setBrdrHBounds(u32 p, u32 left, u32 right) {
    set(p, {&Shadow::BorderHLeft, &Shadow::BorderHRight}, {left, right});
}
void MVScalerTop::setBrdrVBounds(u32 p, u32 top, u32 total) {
    set(p, {&Shadow::BorderVTop, &Shadow::BorderVTotal}, {top, total});
}
void MVScalerTop::setBrdrColour(u32 p, u32 yg, u32 cbb, u32 crr) {
    set(p, {&Shadow::BorderYG, &Shadow::BorderCBB, &Shadow::BorderCRR}, {yg, cbb, crr});
}
void MVScalerTop::setCropHBounds(u32 p, u32 left, u32 right) {
    set(p, {&Shadow::CropHLeft, &Shadow::CropHRight}, {left, right});
}
void MVScalerTop::setCropMBounds(u32 p, u32 htotal, u32 vtop) {
    set(p, {&Shadow::CropHTotal, &Shadow::CropVTop}, {htotal, vtop});
}
void MVScalerTop::setInStarts(u32 p, u32 hstart, u32 vstart) {
    set(p, {&Shadow::InHStart, &Shadow::InVStart}, {hstart, vstart});
}
void MVScalerTop::setTransform(u32 p, bool hflipOut, bool vflip, bool rotate) {
    set(p, {&Shadow::HFlipOut, &Shadow::VFlip, &Shadow::Rotate}, {hflipOut, vflip, rotate});
}
void MVScalerTop::setxformSizes(u32 p, u32 hlength, u32 vlength) {
    set(p, {&Shadow::xformHLength, &Shadow::xformVLength}, {hlength, vlength});
}
// These offsets belong to the write port's stage and go with HFlipIn, not with the read port's
// flips in setTransform.
void MVScalerTop::setTransformOffsets(u32 p, u32 word, u32 ram) {
    set(p, {&Shadow::HFlipOffsetWord, &Shadow::HFlipOffsetRam}, {word, ram});
}
void MVScalerTop::setOSDCharStarts(u32 p, u32 hstart, u32 vstart) {
    set(p, {&Shadow::CharWinHStart, &Shadow::CharWinVStart}, {hstart, vstart});
}
void MVScalerTop::setOSDCharSizes(u32 p, u32 hlength, u32 vlines) {
    set(p, {&Shadow::CharWinHLength, &Shadow::CharWinVLines}, {hlength, vlines});
}
void MVScalerTop::setOSDFontSizes(u32 p, u32 hlength, u32 vlines) {
    set(p, {&Shadow::FontHLength, &Shadow::FontVLines}, {hlength, vlines});
}
void MVScalerTop::setFontScale(u32 p, u32 hscale, u32 vscale) {
    set(p, {&Shadow::FontHScale, &Shadow::FontVScale}, {hscale, vscale});
}
void MVScalerTop::setPrecropHSizes(u32 p, u32 htotal, u32 eol) {
    set(p, {&Shadow::PrecropHTotal, &Shadow::PrecropEOL}, {htotal, eol});
}
void MVScalerTop::setPrecropHBounds(u32 p, u32 left, u32 right) {
    set(p, {&Shadow::PrecropLeft, &Shadow::PrecropRight}, {left, right});
}

// ---- Stages

void MVScalerTop::setCropSettings(u32 p, const CropSettings* s) {
    // The check comes before s is touched, so nothing is read through s for a refused pipeline.
    // The other stage setters keep the same order.
    if (!maySet(p)) return;
    setCropHBounds(p, s->CropHLeft, s->CropHRight);
    setCropMBounds(p, s->CropHTotal, s->CropVTop);
    setCropVBot(p, s->CropVBottom);
}

void MVScalerTop::setScalerSettings(u32 p, const ScalerSettings* s) {
    if (!maySet(p)) return;
    setHLengths(p, s->InHLength, s->OutHLength);
    setVLines(p, s->InVLines, s->OutVLines);
    setMisc(p, s->FieldIn, s->InterlacedIn, s->InterlacedOut, s->Flag4);
}

void MVScalerTop::setScalerSettings(u32 p, MVScalerTop* other) { setScalerSettings(p, other->own(p)); }

void MVScalerTop::setBorderSettings(u32 p, const BorderSettings* s) {
    if (!maySet(p)) return;
    setBrdrHBounds(p, s->BorderHLeft, s->BorderHRight);
    setBrdrHTotal(p, s->BorderHTotal);
    setBrdrVBounds(p, s->BorderVTop, s->BorderVTotal);
    setBrdrColour(p, s->BorderYG, s->BorderCBB, s->BorderCRR);
}

// AddressOffsetBursts is not sent, as it has no register; to count, it has to be part of
// SDRAMWportAddr already.
void MVScalerTop::setWritePortSettings(u32 p, const WritePortSettings* s) {
    if (!maySet(p)) return;
    setHFlipIn(p, s->HFlipIn);
    setTransformOffsets(p, s->HFlipOffsetWord, s->HFlipOffsetRam);
    setSDRAMWportLength(p, s->SDRAMWportLength);
    setSDRAMWportAddr(p, s->SDRAMWportAddr);
    setWportCropHLeft(p, s->WportCropHLeft);
    setWportCropHRight(p, s->WportCropHRight);
    setWportCropHTotal(p, s->WportCropHTotal);
}

void MVScalerTop::setReadPortSettings(u32 p, const ReadPortSettings* s) {
    if (!maySet(p)) return;
    setInStarts(p, s->InHStart, s->InVStart);
    setTransform(p, s->HFlipOut, s->VFlip, s->Rotate);
    setxformSizes(p, s->xformHLength, s->xformVLength);
    setSDRAMRportLength(p, s->SDRAMRportLength);
    setSDRAMRportAddr(p, s->SDRAMRportAddr);
}

void MVScalerTop::setOSDSettings(u32 p, const OSDSettings* s) {
    if (!maySet(p)) return;
    setOSDEnable(p, s->OSDEnable);
    setOSDCharStarts(p, s->CharWinHStart, s->CharWinVStart);
    setOSDCharSizes(p, s->CharWinHLength, s->CharWinVLines);
    setOSDFontSizes(p, s->FontHLength, s->FontVLines);
    setFontVStart(p, s->FontVStart);
    setFontScale(p, s->FontHScale, s->FontVScale);
}

// Not one of the six stages of setFullScaleSettings, so it has to be called on its own, as does
// setInputSettings.
void MVScalerTop::setPipelineSettings(u32 p, const PipelineSettings* s) {
    if (maySet(p)) setRportScIndex(p, s->RportScIndex);
}

void MVScalerTop::setInputSettings(u32 p, const InputSettings* s) {
    if (!maySet(p)) return;
    setPrecropHSizes(p, s->PrecropHTotal, s->PrecropEOL);
    setPrecropHBounds(p, s->PrecropLeft, s->PrecropRight);
}

void MVScalerTop::setFullScaleSettings(u32 p, const FullScaleSettings* s) {
    if (!maySet(p)) return;
    // The stage setters read through these pointers, so once maySet(p) agrees, all six must lead
    // to a record. They may lead to the same Shadow, as each setter reads only the fields of its
    // own stage.
    setCropSettings(p, s->crop);
    setScalerSettings(p, s->scaler);
    setBorderSettings(p, s->border);
    setWritePortSettings(p, s->wport);
    setReadPortSettings(p, s->rport);
    setOSDSettings(p, s->osd);
}

void MVScalerTop::setFullScaleSettings(u32 p) {
    // Without a record for p the six pointers stay null, and the call below relies on maySet(p) to
    // refuse before they are read. Otherwise they lead into the pipeline's own shadow, so the
    // setters are given the values already stored there.
    const FullScaleSettings stages = own(p) ? m_shadow[p].stages() : FullScaleSettings{};
    setFullScaleSettings(p, &stages);
}

void MVScalerTop::getFullScaleSettings(u32 p, FullScaleSettings* out) const {
    // An out-of-range p leaves the caller's records as they were and reports nothing, so the
    // caller has to check p or fill them beforehand.
    if (!inBounds(p)) return;
    copy(p, out->crop);
    copy(p, out->scaler);
    copy(p, out->border);
    copy(p, out->wport);
    copy(p, out->rport);
    copy(p, out->osd);
}

bool MVScalerTop::getSameFullScaleSettings(u32 p, const FullScaleSettings* s) const {
    // mayCompare has to come first, as the stage pointers are dereferenced right after it. The
    // chain stops at the first stage that differs, so false can mean either a mismatch or a
    // pipeline that may not be compared.
    return mayCompare(p) && holds(p, *s->crop) && holds(p, *s->scaler) && holds(p, *s->border) &&
           holds(p, *s->wport) && holds(p, *s->rport) && holds(p, *s->osd);
}

// The stored length is in bursts minus one, and the read port's own pixels per burst turn it into
// pixels. An out-of-range p gives 0 without touching m_shadow.
u32 MVScalerTop::getSDRAMRportLengthPixels(u32 p) const {
    return inBounds(p) ? lengthInPixels(m_config.SDRAMRportPixelsPerBurst, m_shadow[p].SDRAMRportLength) : 0;
}
u32 MVScalerTop::getSDRAMWportLengthPixels(u32 p) const {
    return inBounds(p) ? lengthInPixels(m_config.SDRAMWportPixelsPerBurst, m_shadow[p].SDRAMWportLength) : 0;
}

}  // namespace mv

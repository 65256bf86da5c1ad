// Small calculations between a request and the settings. None writes a register.
#include "scaler/api/mv_scaler_messages.h"
#include "scaler/api/mv_scaler_top.h"

namespace mv {

using namespace MVScalerTopType;

// What keeps a crop from being used, if anything.
static const char* crop_fault(double width, double height, double left, double top) {
    // A start at 100 percent would leave nothing to show, so it is refused, while a size of
    // exactly 100 passes.
    if (width > 100 || height > 100 || left >= 100 || top >= 100) {
        return "One or more crop settings are too large.  Crop settings will be ignored.";
    }
    if ((width == 0) != (height == 0)) {
        return "Crop width and crop height need to be set together.  Crop settings will be ignored.";
    }
    // Height is 0 here too, since the test above has dealt with a single zero. A start without a
    // size has nothing to apply to.
    if (width == 0 && (left != 0 || top != 0)) {
        return "Crop top and crop left will be ignored if crop width and/or crop height are zero.";
    }
    return nullptr;
}

void MVScalerTop::calcCropPercent(double width, double height, double left, double top, double* outWidth,
                                  double* outHeight, double* outLeft, double* outTop) {
    const char* fault = crop_fault(width, height, left, top);
    if (fault) scaler_warning(fault);
    // Without a fault, a width of 0 means that all four values are 0. That is a request for no
    // crop, so the whole picture is taken without a warning.
    if (fault || width == 0) {
        width = height = 100;
        left = top = 0;
    }
    // The start is below 100 by now, so the trimmed size stays above 0: left 30 with width 80
    // becomes width 70.
    if (left + width > 100) {
        scaler_warning("Adjusting crop width so that left+width = 100.");
        width = 100 - left;
    }
    if (top + height > 100) {
        scaler_warning("Adjusting crop height so that top+height = 100.");
        height = 100 - top;
    }
    *outWidth = width;
    *outHeight = height;
    *outLeft = left;
    *outTop = top;
}

// Tells whether two requests agree in all that == compares, apart from Flag4. The copy takes over
// b's Flag4, so neither request is changed.
bool MVScalerTop::getSameSimpleScaleSettings(const SimpleScaleSettings* a, const SimpleScaleSettings* b) {
    SimpleScaleSettings compared = *a;
    compared.Flag4 = b->Flag4;
    return compared == *b;
}

// ---- On settings handed in

void MVScalerTop::calcInputSettings(const SimpleInputSettings* s, const Config* c, InputSettings* out) {
    const u32 width = s->Width, half = width / 2;
    // Refused before *out is written, so the settings keep what they held. The width is also the
    // divisor at the end.
    if (!scaler_require(width != 0 && s->Height != 0, "Invalid input size! Exiting!")) return;
    if (!c->IncPrecrop && s->PrecropMode != PRECROP_FULL) {
        scaler_warning("Scaler Config has INC_PRECROP == false and precrop_mode != FULL!");
    }
    u32 per_clock = c->InPixelsPerClock;
    if (per_clock == 0) {
        scaler_warning("Scaler Config has IN_PIXELS_PER_CLOCK == 0! Will treat as 1.");
        per_clock = 1;
    }
    if (width % per_clock != 0) scaler_warning("Input width is not divisible by in_pixels_per_clock");

    *out = {.PrecropHTotal = width - per_clock};
    if (s->PrecropMode == PRECROP_LEFT) out->PrecropRight = half;
    if (s->PrecropMode == PRECROP_RIGHT) out->PrecropLeft = half;
    // PrecropOffset moves the edge past the middle, so that the two halves overlap. It must not
    // exceed half the width, or the subtraction for the right half wraps.
    if (s->PrecropMode == PRECROP_LEFT_OVERLAP) out->PrecropRight = half + s->PrecropOffset;
    if (s->PrecropMode == PRECROP_RIGHT_OVERLAP) out->PrecropLeft = half - s->PrecropOffset;
    // A right edge of 0 stands for the end of the line. With width 1920 and 2 pixels per clock,
    // PRECROP_LEFT gives (960 + 1918) % 1920 = 958, and a right edge of 0 gives 1918. Adding the
    // width first keeps the unsigned sum from wrapping.
    out->PrecropEOL = (out->PrecropRight + width - per_clock) % width;
}

// AddressOffsetBursts has to be set before this, for example by calcSplitWriteScaleSettings, which
// makes the second half start further along the line.
void MVScalerTop::calcWportAddr(u32 page, const Config* c, WritePortSettings* w) {
    w->SDRAMWportAddr = calcSDRAMAddr(c->SDRAMNumWPageBits, page, w->AddressOffsetBursts);
}

// The offset is 0 because a read port gets its starting point through InHStart and InVStart
// instead.
void MVScalerTop::calcRportAddr(u32 page, const Config* c, ReadPortSettings* r) {
    r->SDRAMRportAddr = calcSDRAMAddr(c->SDRAMNumRPageBits, page, 0);
}

void MVScalerTop::calcBorderColour(u32 yg, u32 cbb, u32 crr, BorderSettings* b) {
    b->BorderYG = yg;
    b->BorderCBB = cbb;
    b->BorderCRR = crr;
}

void MVScalerTop::calcOSDEnable(const bool* enable, const Config* c, OSDSettings* o) {
    if (!c->IncOSD) scaler_warning("Configuration has INC_OSD == false!");
    o->OSDEnable = *enable;
}

// ---- On a shadow

void MVScalerTop::calcInputSettings(u32 p, const SimpleInputSettings* s) {
    if (inBounds(p)) calcInputSettings(s, &m_config, &m_shadow[p]);
}
// Unlike the form above, this one takes the page shift from the caller and not from the
// configuration.
void MVScalerTop::calcWportAddr(u32 p, u32 page, u32 shift) {
    if (inBounds(p)) m_shadow[p].SDRAMWportAddr = calcSDRAMAddr(shift, page, m_shadow[p].AddressOffsetBursts);
}
void MVScalerTop::calcRportAddr(u32 p, u32 page) {
    if (inBounds(p)) calcRportAddr(page, &m_config, &m_shadow[p]);
}
void MVScalerTop::calcFieldIn(u32 p, bool v) {
    if (inBounds(p)) calcFieldIn(v, &m_shadow[p]);
}
void MVScalerTop::calcRportScIndex(u32 p, u32 v) {
    if (inBounds(p)) calcRportScIndex(v, &m_shadow[p]);
}
void MVScalerTop::calcBorderColour(u32 p, u32 yg, u32 cbb, u32 crr) {
    if (inBounds(p)) calcBorderColour(yg, cbb, crr, &m_shadow[p]);
}

// Works on the other scaler's configuration and shadow. The object it is called on plays no part.
void MVScalerTop::calcInputSettings(u32 p, const SimpleInputSettings* s, MVScalerTop* other) {
    other->calcInputSettings(p, s);
}
void MVScalerTop::calcBorderColour(u32 p, u32 yg, u32 cbb, u32 crr, MVScalerTop* other) {
    other->calcBorderColour(p, yg, cbb, crr);
}

}  // namespace mv

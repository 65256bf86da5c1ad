#include "lib/scale/tav_vid_scaler.h"

#include <assert.h>

#include <cstring>
#include <tuple>

#include "lib/util/number.h"
#include "sw/tav_dma.h"
#include "zyk/kprintf.h"

namespace mv {

TAVScaler::TAVScaler() : _isInit(true) {}

bool TAVScaler::bind(const Binding& binding) {
    _binding = binding;
    if (!_isInit) kprintf("TAVScaler:ERROR:%s:%d scaler  NOT already initilized \n", __FILE__, __LINE__);
    return _isInit;
}

// ---- Registers

void TAVScaler::writeRegFifo(u32 reg, u32 count, const u64* words) {
    for (u32 i = 0; i < count; ++i) writeReg(reg, words[i]);
}

void TAVScaler::writeRegBlock(u32 reg, u32 count, const u32* words, u32 wrap) {
    for (u32 i = 0, k = 0; i < count; ++i, k = k == wrap ? 0 : k + 1) writeReg(reg + k, words[i]);
}

void TAVScaler::dmaWriteMVScalerBlock(u32 reg, u32 count, void* words, u32 chunk) {
    constexpr u32 MAX_CHUNK = 256;  // registers in the largest of a block's windows for DMA
    const u32 address_end = count;
    // clang-format off
    assert(address_end>0);
    // clang-format on
    assert(chunk > 0 && chunk <= MAX_CHUNK);
    alignas(32) u64 bounce[MAX_CHUNK];
    for (u32 sent = 0; sent < count; sent += chunk) {
        const u32 bytes = min(chunk, count - sent) * u32(sizeof(u64));
        std::memcpy(bounce, static_cast<const u64*>(words) + sent, bytes);
        dma0_reg_write(at(reg), bounce, bytes);
    }
}

// ---- Requests

void TAVScaler::calcScaleSettings(u32 p, const SimpleScaleSettings* s) {
    assert(_isInit);
    MVScalerTop::calcScaleSettings(p, s);
}

void TAVScaler::calcInputSettings(u32 p, const SimpleInputSettings* s) {
    assert(_isInit);
    MVScalerTop::calcInputSettings(p, s);
}

TAVScaler::LastRequest* TAVScaler::last(u32 p) {
    if (p < MVScalerTopConsts::MAX_PIPELINES) return &_last[p];
    kprintf("Scaler:ERROR:%s:%d Pipeline index out of bounds!\n", __FILE__, __LINE__);
    return nullptr;
}

static auto compared(const TAVScaler::SimpleScaleSettings& s) {
    return std::tie(s.InWidth, s.InHeight, s.CropLeft, s.CropTop, s.CropWidth, s.CropHeight, s.OutWidth,
                    s.OutHeight, s.AspectDen, s.AspectNum, s.AspectMode, s.InterlacedIn, s.InterlacedOut,
                    s.Flag4);
}
static auto compared(const TAVScaler::SimpleInputSettings& s) {
    return std::tie(s.Width, s.Height, s.PrecropMode);
}

bool TAVScaler::updateLastSimpSettings(u32 p, const SimpleScaleSettings* s, bool blur) {
    LastRequest* const request = last(p);
    if (!request || (compared(request->scale) == compared(*s) && request->blur == blur)) return false;
    request->scale = *s;
    request->blur = blur;
    return true;
}

bool TAVScaler::updateLastInputSettings(u32 p, const SimpleInputSettings* s) {
    LastRequest* const request = last(p);
    if (!request || compared(request->input) == compared(*s)) return false;
    request->input = *s;
    return true;
}

void TAVScaler::setLastSimpSettings(u32 p, const SimpleScaleSettings* s) {
    assert(getInitDone());
    if (LastRequest* const request = last(p)) request->scale = *s;
}

}  // namespace mv

#include "lib/scale/tav_scaler_container.h"

#include <assert.h>

#include "lib/util/number.h"
#include "scaler/api/coef_impl/mv_scaler_coef_lut.h"
#include "scaler/api/coef_impl/mv_scaler_ln_lut.h"
#include "sw/cardinfo.h"
#include "sw/sdi/visin/scalers.h"
#include "zyk/kprintf.h"

namespace mv {

using Container = ScalerContainer_t;

constexpr u32 _maxInScalers = MAX_VID_INPUTS, _maxOutScalers = MAX_SCALERS, _maxThumbScalers = MAX_BANKS;

static bool _isInit;
static TAVScaler in_scalers[_maxInScalers], out_scalers[_maxOutScalers], multiplexers[_maxOutScalers],
    thumb_scalers[_maxThumbScalers];
static MVScalerCoefLut in_filters, out_filters, thumb_filters;
static MVScalerLnLut logarithms;

// ---- How many there are, and where

u32 Container::getNumInScalers() { return cardinfo_num_video_inputs(); }
u32 Container::getNumInScalersPerBank() { return getNumInScalers() / cardinfo_num_banks(); }
u32 Container::getNumOutScalers() { return cardinfo_num_scalers(); }
u32 Container::getNumOutScalersPerBank() { return getNumOutScalers() / cardinfo_num_banks(); }
u32 Container::getNumThumbScalers() {
    constexpr hw_reg HAS_THUMBNAILS = {0, 280};
    return fpga_read(HAS_THUMBNAILS) & 1 ? cardinfo_num_banks() : 0;
}

struct Place {
    u32 bank, local;
};
static Place spread(u32 index, u32 per_bank) {
    return {index / max(per_bank, 1u), index % max(per_bank, 1u)};
}

static Place in_place(u32 index) {
    assert(index < _maxInScalers);
    return spread(index, Container::getNumInScalersPerBank());
}
static Place out_place(u32 index) {
    assert(index < _maxOutScalers);
    return spread(index, Container::getNumOutScalersPerBank());
}
static Place thumb_place(u32 index) {
    assert(index < _maxThumbScalers);
    return {index, 0};
}

u32 Container::getBankFromInScaler(u32 index) { return in_place(index).bank; }
u32 Container::getIndexFromInScaler(u32 index) { return in_place(index).local; }
u32 Container::getBankFromOutScaler(u32 index) { return out_place(index).bank; }
u32 Container::getIndexFromOutScaler(u32 index) { return out_place(index).local; }
u32 Container::getBankFromThumbScalers(u32 index) { return thumb_place(index).bank; }
u32 Container::getIndexFromThumbScalers(u32 index) { return thumb_place(index).local; }

// ---- Start. A bank's slots hold its output scalers, then as many multiplexers, then the thumbnail scaler.

static TAVScaler::Binding in_slot(u32 bank, u32 slot, u32 index) {
    return {bank, SCALER_REGS | slot << SCALER_SHIFT, index, slot};
}

static TAVScaler::Binding in_binding(u32 index) {
    const auto [bank, local] = in_place(index);
    return {bank, IN_PAGE_REGS | local << IN_SHIFT, index, local};
}
static TAVScaler::Binding out_binding(u32 index) {
    const auto [bank, local] = out_place(index);
    return in_slot(bank, local, index);
}
static TAVScaler::Binding multiplexer_binding(u32 index) {
    const auto [bank, local] = out_place(index);
    return in_slot(cardinfo_num_banks() - 1 - bank, Container::getNumOutScalersPerBank() + local, index);
}
static TAVScaler::Binding thumb_binding(u32 index) {
    return in_slot(thumb_place(index).bank, 2 * Container::getNumOutScalersPerBank(), index);
}

static constexpr struct {
    const char* name;
    TAVScaler* scalers;
    u32 (*count)();
    TAVScaler::Binding (*binding)(u32 index);
    MVScalerCoefLut* filters;
} roles[] = {
    {"In scaler", in_scalers, Container::getNumInScalers, in_binding, &in_filters},
    {"out scaler", out_scalers, Container::getNumOutScalers, out_binding, &out_filters},
    {"Read Port MUX", multiplexers, Container::getNumOutScalers, multiplexer_binding, nullptr},
    {"Thumbnail Scaler", thumb_scalers, Container::getNumThumbScalers, thumb_binding, &thumb_filters},
};

int scaler_container_init() {
    if (_isInit) {
        puts("ERROR: Scalers are already initialized!");
        return -1;
    }
    for (const auto& role : roles) {
        for (u32 index = 0, count = role.count(); index < count; ++index) {
            const TAVScaler::Binding binding = role.binding(index);
            TAVScaler& scaler = role.scalers[index];
            if (!scaler.bind(binding)) {
                kprintf("Error validating %s init!\n", role.name);
                return -1;
            }
            scaler.init();
            if (!role.filters) continue;
            scaler.setCoefIntf(role.filters);
            scaler.setLnIntf(&logarithms);
        }
    }
    _isInit = true;
    return 0;
}

// ---- Handing them out

static TAVScaler* get(TAVScaler* scalers, u32 index, u32 count, Place (*place)(u32), const char* name) {
    if (index >= count) kprintf("Bad attempt to access %s!\n", name);
    if (!_isInit) puts("Scalers have not been initialized yet!");
    assert(_isInit);
    place(index);  // panics for one that no card has
    return index < count ? &scalers[index] : nullptr;
}

TAVScaler* Container::getInScaler(u32 index) {
    return get(in_scalers, index, getNumInScalers(), in_place, "in scalers");
}
TAVScaler* Container::getOutScaler(u32 index) {
    return get(out_scalers, index, getNumOutScalers(), out_place, "out scalers");
}
TAVScaler* Container::getOutScalerRport(u32 index) {
    return get(multiplexers, index, getNumOutScalers(), out_place, "read port mux");
}
TAVScaler* Container::getThumbScaler(u32 index) {
    return get(thumb_scalers, index, cardinfo_num_banks(), thumb_place, "thumbnail scaler");
}

}  // namespace mv

#include "lib/avm/picture_monitors.h"

#include <algorithm>
#include <utility>

#include "libvisin/faults/fault_hysteresis.h"
#include "libvisin/input_objects.h"
#include "sw/sdi/visin/picture.h"
#include "sw/sdi/visin_counts.h"

namespace mv {
namespace {

using namespace visin;

constexpr u32 FIELDS = 4, WHOLE = 1000;

struct MacroblockWatch {
    MacroblockRatios history[FIELDS];
    u32 fields;
    FaultHysteresis* wait;
    bool blocky;
};
MacroblockWatch watches[MAX_VID_INPUTS];

u32 edge_ratio(u32 onGrid, u32 all) { return all && all >= onGrid ? onGrid * WHOLE / (all + 1) : 0; }

MacroblockRatios measure(u32 input) {
    const u32 flat = hw_get_macroblk_flat(input), total = hw_get_macroblk_total(input);
    const u32 qxs = hw_get_macroblk_qxs(input), qhvss = hw_get_macroblk_qhvss(input);
    const u32 qxl = hw_get_macroblk_qxl(input), qhvsl = hw_get_macroblk_qhvsl(input);
    return {total ? flat * WHOLE / total : WHOLE + 1, edge_ratio(qxs, qhvss), edge_ratio(qxl, qhvsl)};
}

// Only a change is told, since a menu sets the input's byte too.
void report(u32 input, bool blocky) {
    if (std::exchange(watches[input].blocky, blocky) != blocky)
        video_input_of(input).setMacroblocking(blocky);
}

}  // namespace

void avm_video_detect_init() {
    constexpr u32 NOISE = 2, TOLERANCE = 75;
    for (u32 input = 0; input < visinit_num_video_inputs(); ++input) {
        hw_set_frzblk_noise_threshold(input, NOISE);
        hw_set_frzblk_nomo_black_tolerance(input, TOLERANCE, TOLERANCE);
    }
}

void avm_macroblock_init() {
    constexpr u32 THRESHOLD = 5000;
    for (u32 input = 0; input < visinit_num_video_inputs(); ++input) {
        for (const u32 selector : {0, 1}) hw_set_macroblk_src_thresh(input, THRESHOLD, selector);
        watches[input].wait = new FaultHystTime(visinit_aux_object());
        assert(watches[input].wait);
    }
}

MacroblockRatios avm_macroblock_ratios(u32 input) {
    const auto mean = [input](u32 MacroblockRatios::*ratio) {
        u64 sum = 0;
        for (const MacroblockRatios& field : watches[input].history) sum += field.*ratio;
        return u32(sum / FIELDS);
    };
    return {mean(&MacroblockRatios::flat), mean(&MacroblockRatios::shortEdges),
            mean(&MacroblockRatios::longEdges)};
}

void avm_macroblock_detect(u32 input) {
    constexpr s64 A_LEVEL = 50;
    MacroblockWatch& watch = watches[input];
    const IFaultMgr& faults = video_input_of(input).getFaultMgr();
    watch.history[watch.fields++ % FIELDS] = measure(input);

    const MacroblockRatios ratios = avm_macroblock_ratios(input);
    const s64 limit = WHOLE - A_LEVEL * faults.getLevel(FAULT_MACROBLOCKING);
    watch.wait->test(ratios.shortEdges > limit && ratios.longEdges > limit,
                     faults.getWait(FAULT_MACROBLOCKING));
    report(input, watch.wait->isSet());
}

void avm_macroblock_clear(u32 input) {
    std::ranges::fill(watches[input].history, MacroblockRatios{});
    watches[input].wait->test(false, 0);
    report(input, false);
}

}  // namespace mv

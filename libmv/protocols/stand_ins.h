// Stands in for the control protocols with their stores of labels, tallies and names, and for the clocks that
// they set. Whoever builds a piece of them takes its names out of here.
#pragma once
#include "libmv/protocols/umd_store.h"
#include "zyk/kprintf.h"

namespace mv {

constexpr void ltc_init() {}
constexpr void names_init() {}
constexpr void names_snapshot() {}
constexpr void sntp_set_enabled(int /*on*/) {}
constexpr void global_timers_init() {}
constexpr void vgpi_store_init() {}
constexpr void vgpi_store_clear() {}

// ---- The under-monitor displays: their records are empty and stay so.
inline void say_no_umds() { puts("Under-monitor displays are not there yet"); }
inline int umd_record_get(u32 id, UmdRecord* record, bool) {
    if (id >= UMD_IDS) return 1;
    say_no_umds();
    *record = {};
    return 0;
}
inline void umd_update_clear_flags(UmdUpdateFields*) {}
inline void umd_update_init(UmdUpdateFields* update) {
    *update = {};
    update->color = update->justification[0] = -1;
}
// A colour or justification comes with the text that was read before, and the read has said it.
inline void umd_apply_update(const UmdUpdate* update, u32, const u8*) {
    if (update->color == -1 && update->justification[0] == -1) say_no_umds();
}

}  // namespace mv

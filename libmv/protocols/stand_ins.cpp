// Stands in for the store of under-monitor displays: its records are empty and stay so. Whoever builds it
// deletes this.
#include "libmv/protocols/umd_store.h"
#include "zyk/kprintf.h"

namespace mv {

static void say() { puts("Under-monitor displays are not there yet"); }

int umd_record_get(u32 id, UmdRecord* record, bool) {
    if (id >= UMD_IDS) return 1;
    say();
    *record = {};
    return 0;
}
void umd_update_clear_flags(UmdUpdate*) {}
void umd_update_init(UmdUpdate* update) { *update = {}; }
void umd_select_set(u32, u8, u8*) {}
void umd_apply_update(const UmdUpdate*, u32, const u8*) { say(); }

}  // namespace mv

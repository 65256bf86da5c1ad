#include "sw/sdi/reference/genlock.h"

#include "lib/output/output_calls.h"
#include "libvisout/wall/wall_calls.h"
#include "sw/cardinfo.h"
#include "sw/sdi/reference/genlock_hooks.h"
#include "sw/sdi/reference/tav_reference.h"
#include "sw/sdi/spartan_words.h"
#include "sw/sdi/tav_hardware.h"
#include "zyk/kprintf.h"

namespace mv {

struct field_rate {
    u32 numerator, denominator;
    bool operator==(const field_rate&) const = default;
};
enum reference_standard : u32 { PAL, NTSC, NTSC_60, NO_REFERENCE };
static constexpr struct {
    const char* name;
    field_rate rate;
} standards[] = {{"PAL", {50000, 1000}}, {"NTSC", {60000, 1001}}, {"NTSC/60", {}}, {"UNKNOWN", {}}};

static u32 source;
static u32 ref_select;
static u32 standard = NTSC;
static field_rate output_rate;
static bool present, locked, forced;

// ---- Outputs that are synchronised anew

bool genlock_resync_request[MAX_VID_OUTPUTS];
static bool resynchronising[MAX_VID_OUTPUTS];

static void resync_outputs() {
    for (u32 out = 0; out < cardinfo_num_video_outputs(); ++out) {
        bool& request = genlock_resync_request[out];
        if (request && resynchronising[out]) {
            hw_set_output_genlock(out, false);
            request = false;
        } else if (request) {
            hw_set_output_genlock(out, true);
            kprintf("Forcing Genlock re-sync on output %d\n", out);
        }
        resynchronising[out] = request;
    }
}

// ---- The analog reference

static u32 measured_standard() {
    const u32 measure = hw_get_genlock_word();
    return measure >= 9566 && measure <= 12991 ? PAL : NTSC;
}

static bool rates_match(bool rate_changed) {
    if (output_rate != standards[standard].rate) {
        puts("Genlock : Disabled. Output rate doesn't match genlock rate.");
        return false;
    }
    if (rate_changed && present) puts("Genlock : Re-enabled. Output rate now matches genlock rate.");
    return true;
}

void genlock_monitor() {
    static u32 calls;
    if (++calls < 6) return;
    calls = 0;

    const bool found = hw_get_clock_mode_bit();
    const u32 found_standard = measured_standard();
    const field_rate rate = {output_frame_rate_num(), output_frame_rate_den()};
    const bool changed = found != present || found_standard != standard, rate_changed = rate != output_rate;
    if (found && changed)
        kprintf("Genlock : %s present on Ref %d\n", standards[found_standard].name, ref_select + 1);
    if (!found && present) puts("Genlock : lost lock");
    if (!found) hw_set_genlock_ref_select(ref_select ^= 1);

    if (changed || rate_changed || forced) {
        standard = found_standard;
        present = found;
        output_rate = rate;
        locked = rates_match(rate_changed) && found;
        hw_set_genlock_word(locked);
        forced = false;
    }
    resync_outputs();
}

// ---- The source

void tav_reference_init() {
    for (u32 out = 0; out < MAX_VID_OUTPUTS; ++out)
        genlock_resync_request[out] = resynchronising[out] = false;
    tav_reference().init(6);
    source = 0;
    hw_genlock_hook_a(source);
}

void genlock_service() {
    if (source == 0) genlock_monitor();
    if (source != 1) return;
    tav_reference().update();
    if (tav_reference().referencePresent()) tav_reference().timeMonitor();
}

void genlock_set_source(u32 new_source) {
    if (new_source > 3) return;
    const bool changed = new_source != source;
    source = new_source;
    hw_genlock_hook_a(source);
    if (source == 0) forced = true;
    if (changed) wall_set_dirty();
    tav_reference().reset();
}

u32 genlock_source() { return source; }
void genlock_force_update() { forced = true; }
bool genlock_is_locked() { return locked; }
bool genlock_ref_present() { return present; }
u32 genlock_ref_select() { return ref_select; }
u32 genlock_ref_standard() { return present ? standard : u32(NO_REFERENCE); }
void genlock_ref_standard_text(char* buffer, u32 size) {
    ksnprintf(buffer, size, "%s", standards[genlock_ref_standard()].name);
}

}  // namespace mv

// The virtual inputs and the general-purpose outputs, as rows of bits.
#include "libmv/protocols/gpo_mgr.h"
#include "libmv/protocols/vgpi_store.h"
#include "sw/menus/engineering/actions.h"
#include "sw/menus/menu.h"
#include "zyk/kprintf.h"

namespace mv {

constexpr u32 BITS = 32;

// Between the numbers of its last and its first bit, which count from 1.
static void print_row(u32 word, u32 first, u32 digits) {
    kprintf("%0*u |", digits, first + BITS - 1);
    for (u32 bit = BITS; bit--;) kprintf("%c%s", word >> bit & 1 ? 'X' : '-', bit && bit % 4 == 0 ? " " : "");
    kprintf("| %0*u\n", digits, first);
}

// ---- Inputs

void vgpi_group_dump(bool hexadecimal) {
    u32 words[VGPI_WORDS];
    vgpi_states_copy(words);
    for (u32 group = 0; group < VGPI_WORDS; ++group) {
        if (hexadecimal)
            kprintf("VGPI Group %2d = %08x\n", group, words[group]);
        else
            print_row(words[group], BITS * group + 1, 4);
    }
}
void vgpi_show_prompt() { vgpi_group_dump(menu_prompt_yes_no("View in hex")); }

s32 vgpi_set_checked(s32 number, s32 value) {
    if (vgpi_state_set(u32(number), value != 0) == 0) return 0;
    kprintf("Vgpi %d out of range\n", number);
    return -1;
}

s32 vgpi_set_prompt() {
    const u32 number = menu_prompt_setting("Vgpi # (0 based)\n"), value = menu_prompt_setting("0 or 1\n");
    return value == NO_NUMBER ? -1 : vgpi_set_checked(s32(number), s32(value));
}

// ---- Outputs

void gpo_menu_show_gpo() { print_row(GPOMgr::getGpoBits(), 1, 2); }
void gpo_menu_show_vgpo() { print_row(GPOMgr::getVgpoBits(), 1, 2); }

static s32 output_prompt(const char* name, void (*set)(u32, bool)) {
    kprintf("%s # (0 based)\n", name);
    const u32 number = menu_prompt_setting(nullptr), value = menu_prompt_setting("0 or 1\n");
    if (number >= BITS) {
        kprintf("%s %d out of range\n", name, number);
        return -1;
    }
    if (value == NO_NUMBER) return -1;
    set(number, value != 0);
    return 0;
}
s32 gpo_menu_set_gpo() { return output_prompt("GPO", GPOMgr::setGpoBit); }
s32 gpo_menu_set_vgpo() { return output_prompt("VGPO", GPOMgr::setVgpoBit); }

}  // namespace mv

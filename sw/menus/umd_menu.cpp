// Under-monitor displays: who sets them, and what they show.
#include <iterator>

#include "lib/util/unicode/utf8.h"
#include "libmv/protocols/umd_store.h"
#include "mpi/services/prot_shm.h"
#include "sw/menus/main_menu.h"
#include "zyk/kprintf.h"

namespace mv {

// The code is the index, so the order of the names matters. The nine names cover codes 0 to 8;
// from 9 up the answer is "unknown" and the table isn't read.
static const char* protocol_name(u32 code) {
    static constexpr const char* names[] = {"Image Video", "Philips ASCII", "XY Integrator",      "TSL 3.1",
                                            "Echo",        "TSL 4.0",       "Harris Image Video", "TSL 5.0",
                                            "None"};
    return code < std::size(names) ? names[code] : "unknown";
}

static s32 show_readers(const MenuItem*) {
    static constexpr char RULE[] = " ------------------------------------------------ ";
    puts(RULE);
    u32 number = 0;
    for (const u8 protocol : umd_reader_protocols) {
        // The count goes up after the test, so the first reader gets no dividing line, and the
        // number printed below already starts at 1.
        if (number++) puts(" --------------");
        kprintf(" UMD Reader[%d]:\n", number);
        kprintf(" Protocol: %s\n", protocol_name(protocol));
    }
    puts(RULE);
    return 0;
}

// False when there is none like it.
static bool ask_id(u32& id) {
    // The answer is stored even when it is refused, so a caller may use id only after true.
    id = menu_prompt_setting("Protocol id (zero based) > ");
    if (id < UMD_IDS) return true;
    puts("Invalid protocol id!");
    return false;
}

static s32 print_state(const MenuItem*) {
    u32 id;
    UmdRecord record;
    if (!ask_id(id)) return -1;
    umd_record_get(id, &record, true);
    kprintf("\nUMD %d\n\n", id);
    kprintf("flash period:       %d\n", record.flash_period);
    kprintf("tally flash period: %d\n", record.tally_flash_period);
    // The tallies are counted from 1 on screen: tally[0] is printed as "tally 1".
    for (u32 i = 0; i < 4; ++i) kprintf("tally %d state: %d\n", i + 1, record.tally[i]);
    u32 number = 0;
    for (const auto* line : {&record.umd_line0, &record.umd_line1, &record.umd_line2}) {
        kprintf("umd line %d\n", ++number);
        kprintf("  color:  %08X\n", record.color[0]);
        kprintf("  color2: %08X\n", record.color2[0]);
        kprintf("  just:   %d\n", record.justification[0]);
        kprintf("  text:   \"");
        ustr_print(UMD_LINE_CELLS, *line);
        puts("\"");
    }
    return 0;
}

// The common start of the changes made here: it selects the first line and leaves the text to the
// caller. set_line reads a new text from the console; the overload below copies the present one.
static UmdUpdate first_line_update() {
    UmdUpdate update;
    umd_update_clear_flags(&update);
    umd_update_init(&update);
    update.line_select[0] = 1;
    return update;
}

// An update always writes the text, so this one has what is there.
static UmdUpdate first_line_update(u32 id) {
    UmdRecord record;
    umd_record_get(id, &record, true);
    UmdUpdate update = first_line_update();
    const int length = u32_array_length(record.umd_line0, UMD_LINE_CELLS);
    // The record keeps a character per cell and an update takes UTF-8, so the two lengths can
    // differ: an "é" is one cell but two bytes. The length given to the update is therefore the
    // converter's result, not the count of cells.
    update.text_length = u32(utf32_to_utf8(record.umd_line0, length, update.text, sizeof update.text));
    return update;
}

static s32 set_line(const MenuItem*) {
    u32 id;
    if (!ask_id(id)) return -1;
    UmdUpdate update = first_line_update();
    kprintf("\nText > ");
    update.text_length = menu_read_line(update.text, sizeof update.text);
    umd_apply_update_one(&update, id);
    return 0;
}

static s32 set_colour(const MenuItem*) {
    u32 id;
    if (!ask_id(id)) return -1;
    const u32 colour = menu_prompt_setting("Colour > ");
    if (colour == NO_NUMBER) return -1;
    // The record is read only after both prompts are answered, so the text written back is the one
    // there now, not one from before the operator started typing.
    UmdUpdate update = first_line_update(id);
    // 0x55 has bits 0, 2, 4 and 6 set, so a two-bit code is repeated without overlap: 2 becomes
    // 0xAA and 3 becomes 0xFF.
    update.color = s32(colour * 0x55);  // the same code four times
    umd_apply_update_one(&update, id);
    return 0;
}

static s32 set_justification(const MenuItem*) {
    u32 id;
    if (!ask_id(id)) return -1;
    const u32 justification = menu_prompt_setting("Justification > ");
    // Without a number the item ends here, before the record is read or an update is applied.
    if (justification == NO_NUMBER) return -1;
    UmdUpdate update = first_line_update(id);
    update.justification[0] = s32(justification);
    umd_apply_update_one(&update, id);
    return 0;
}

static constexpr MenuItem items[] = {
    {"Print UMD State", MenuItem::ACTION, print_state},
    {"Set UMD Line", MenuItem::ACTION, set_line},
    {"Set UMD Colour", MenuItem::ACTION, set_colour},
    {"Set UMD Justification", MenuItem::ACTION, set_justification},
};
// The children are listed by hand, so a new row in the table above shows up only when its pointer
// is added here too.
constexpr MenuItem umd_menu = {.label = "Under Monitor Display Setup",
                               .handler = show_readers,
                               .children = {&items[0], &items[1], &items[2], &items[3]}};

}  // namespace mv

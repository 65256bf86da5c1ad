/*
 * Finds the card's row in board_table from the boot environment and answers questions about it.
 * The row itself stays unchanged, while units is a copy that fpga_debug_build_check may lower, so
 * getters differ in which of the two they read. board_identity_init has to run first, then the
 * check once the FPGAs can be asked. Nothing is locked, so both belong before the threads that use
 * the counts.
 */
#include "sw/cardinfo.h"

#include <cstring>

#include "bsp/boot_env.h"
#include "lib/util/images/kobu.h"
#include "lib/util/number.h"
#include "sw/sdi/fpga/fpga_capabilities.h"
#include "zyk/kprintf.h"
#include "zyk/panic.h"

namespace mv {

// What a board may call itself in BRD.
static constexpr const char *PROCESSOR_BOARD = "processor", *MULTIVIEWER_BOARD = "multiviewer";

// Indexes the units of a table row, the lowered copy and the list in fpga_debug_build_check; a new
// kind needs its place in all of them, in this order.
enum unit_kind { INPUTS, SCALERS, OUTPUTS, DATA_PORTS, ENCODERS, UNIT_KINDS };

struct BoardTableEntry {
    u32 product;
    const char* name;  // in PROD, and on the card's edge
    // banks must not be 0, since per_bank divides by it; this is why even the unidentified row has
    // 1.
    u32 fpgas, banks;
    u32 units[UNIT_KINDS];
};
// clang-format off
static constexpr BoardTableEntry board_table[] = {
    //             FPGAs banks inputs scalers outputs ports encoders
    { 2, "MV-2",   2, 1, {32,  8, 2,  2, 2}},
    { 3, "MV-3",   2, 1, {18,  8, 2,  2, 2}},
    { 4, "MV-4",   2, 1, {32,  8, 2,  2, 2}},
    { 5, "MV-5",   2, 2, {36,  8, 4, 24, 2}},
    { 6, "MV-6",   2, 2, { 8, 12, 2, 16, 0}},
    { 7, "MV-7",   1, 1, { 4,  6, 1,  8, 0}},
    { 8, "MV-8",   2, 2, {36, 12, 4,  0, 0}},
    { 9, "MV-9",   2, 2, {32, 12, 4,  0, 0}},
    {10, "MV-10",  1, 1, {16,  6, 2,  0, 0}},
    {11, "MV-11",  2, 2, {32, 12, 4,  0, 0}},
    {12, "MV-12",  2, 2, {36, 12, 4,  0, 0}},
    {13, "MV-13",  2, 2, {32, 12, 4,  0, 0}},
    {14, "MV-14",  1, 1, {16,  6, 2,  0, 0}},
    {15, "MV-15",  2, 2, {32, 12, 4,  0, 0}},
    {16, "MV-16",  2, 2, {36,  8, 4, 24, 2}},
    {17, "MV-17",  2, 2, {16, 12, 2,  0, 0}},
    {19, "MV-19",  2, 2, {36,  8, 4, 24, 2}},
    {20, "MV-20",  2, 1, {32,  8, 2,  2, 2}},
};
// clang-format on
static constexpr BoardTableEntry unidentified = {0, nullptr, 0, 1, {}};

// Never null: it points to the unidentified row until board_identity_init has accepted a product,
// so getters need no check.
static const BoardTableEntry* board = &unidentified;
static u32 units[UNIT_KINDS];  // what is left of the board's
static const char *product_name, *serial_number;
static u32 boot_version, boot_revision;

// ---- Start

static const char* required(const char* name) {
    // The text is not copied, and product_name and serial_number keep such pointers, so it has to
    // stay in place for as long as the program runs.
    const char* value = boot_getenv(name);
    if (!value) panic("WARNING:  %s NOT SET - HALTING!", name);
    return value;
}

static const BoardTableEntry* find_product(const char* name) {
    // The whole name must match, case included: "MV-1" does not find the row of "MV-10".
    for (const BoardTableEntry& row : board_table)
        if (!std::strcmp(row.name, name)) return &row;
    return nullptr;
}

void board_identity_init() {
    const char* board_name = required("BRD");
    const bool multiviewer = !std::strcmp(board_name, MULTIVIEWER_BOARD);
    if (!multiviewer && std::strcmp(board_name, PROCESSOR_BOARD))
        panic("WARNING:  UNRECOGNIZED BRD \"%s\" - HALTING!", board_name);
    product_name = required("PROD");
    // A processor board passes the check above but is not looked up in the table, so it ends in
    // the panic below, as an unknown product does.
    const BoardTableEntry* found = multiviewer ? find_product(product_name) : nullptr;
    if (!found) panic("WARNING:  UNRECOGNIZED PROD AND/OR BRD %s on %s - HALTING!", product_name, board_name);
    // The value is not used, but the variable has to be there.
    required("BRDBLD");
    // Base 10 is given explicitly, so a leading zero does not make the number octal.
    boot_version = strtoul(required("BOOTVER"), nullptr, 10);
    boot_revision = strtoul(required("BOOTREV"), nullptr, 10);
    serial_number = required("SN");
    // Set only after every variable has been found, so identified() does not turn true for a
    // half-read environment.
    board = found;
    std::memcpy(units, found->units, sizeof units);
}

void fpga_debug_build_check() {
    static constexpr struct {
        const char* name;
        u32 (*in_fpgas)();
    } kinds[UNIT_KINDS] = {{"Inputs", hw_fpga_num_inputs},
                           {"Scalers", hw_fpga_num_scalers},
                           {"Outputs", hw_fpga_num_outputs},
                           {"Data Ports", hw_fpga_num_data_ports},
                           {"Encoders", hw_fpga_num_encoders}};
    for (u32 kind = 0; kind < UNIT_KINDS; ++kind) {
        // The comparison is with the table's row, not with a count lowered before.
        const u32 found = kinds[kind].in_fpgas(), expected = board->units[kind];
        if (found == expected) continue;
        // Counts only go down. If an MV-5 with 36 inputs in its row finds 32, units gets 32; if it
        // finds 40, units stays at 36, though the message is printed all the same.
        units[kind] = min(found, expected);
        kprintf("FPGA Debug Build Detected!\nNumber of %s has been changed to %d\n", kinds[kind].name,
                units[kind]);
    }
}

// ---- Getters

static bool identified() { return board != &unidentified; }

u32 cardinfo_board_id() { return board->product; }
u32 cardinfo_board_flags() { return identified() ? 0 : 1; }
const char* cardinfo_family_name() { return identified() ? "MULTIVIEWER" : nullptr; }
const char* cardinfo_family_short_name() { return identified() ? "multiviewer" : nullptr; }
const char* cardinfo_code0_family_name() { return identified() ? nullptr : "MULTIVIEWER"; }
const char* cardinfo_model_name() { return board->name; }
const char* cardinfo_product_name() { return product_name; }
u32 cardinfo_product_option() { return identified() ? 0 : 1; }
const char* cardinfo_serial_number() { return serial_number; }
u32 cardinfo_boot_version() { return boot_version; }
u32 cardinfo_boot_revision() { return boot_revision; }

u32 cardinfo_num_fpgas() { return board->fpgas; }
u32 cardinfo_num_banks() { return board->banks; }

// Rounds down: 35 inputs in 2 banks give 17 for each, so banks times this may be less than the
// total.
static u32 per_bank(u32 count) { return count / board->banks; }

u32 cardinfo_num_scalers() { return units[SCALERS]; }
u32 cardinfo_scalers_per_bank() { return per_bank(units[SCALERS]); }
u32 cardinfo_num_video_inputs() { return units[INPUTS]; }
// The argument is ignored; the answer is the total for the card.
u32 cardinfo_num_video_inputs_of(u32) { return units[INPUTS]; }
// Comes from the table's row. On an MV-5 lowered to 32 inputs this still gives 36, and the kept
// number per bank is 18 where the other is 16.
u32 cardinfo_num_video_inputs_kept() { return board->units[INPUTS]; }
u32 cardinfo_inputs_per_bank() { return per_bank(units[INPUTS]); }
u32 cardinfo_inputs_per_bank_kept() { return per_bank(board->units[INPUTS]); }
u32 cardinfo_inputs_per_bank_computed() { return per_bank(units[INPUTS]); }
u32 cardinfo_num_video_outputs() { return units[OUTPUTS]; }
u32 cardinfo_num_video_outputs_kept() { return board->units[OUTPUTS]; }
u32 cardinfo_outputs_per_bank() { return per_bank(units[OUTPUTS]); }
u32 cardinfo_num_data_ports() { return units[DATA_PORTS]; }
u32 cardinfo_num_data_port_pairs() { return units[DATA_PORTS] / 2; }
u32 cardinfo_data_ports_per_bank() { return per_bank(units[DATA_PORTS]); }
// Rounds down twice: 24 ports in 2 banks are 12 each and so 6 pairs, but 2 ports in 2 banks would
// be 1 each and no pair, although the card's total is 1 pair.
u32 cardinfo_data_port_pairs_per_bank() { return per_bank(units[DATA_PORTS]) / 2; }
u32 cardinfo_num_encoders() { return units[ENCODERS]; }

const char* cardinfo_build_date() { return kobu_get_date(); }
const char* cardinfo_build_version() { return kobu_get_version(); }
u32 cardinfo_build_major() { return kobu_get_major(); }
u32 cardinfo_build_minor() { return kobu_get_minor(); }
u32 cardinfo_build_point() { return kobu_get_point(); }
u32 cardinfo_build_number() { return kobu_get_build(); }

}  // namespace mv

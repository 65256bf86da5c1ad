// Reading and writing the hardware by number, past everybody who owns it.
#include "bsp/board_support.h"
#include "bsp/spartan.h"
#include "fs/flash/flash.h"
#include "lib/util/bytes.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/menus/engineering/actions.h"
#include "sw/menus/engineering/prompts.h"
#include "sw/sdi/visin/scalers.h"
#include "sw/sdi/visin_counts.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- By device and index

constexpr u32 PROJECT_REGISTERS = 128;  // that are listed
static constexpr char NO_DEVICE[] = "Device not available", NO_INDEX[] = "Index not available",
                      NO_REGISTER[] = "Register not available";

static bool bank_exists(u32 bank) { return fpga_has({bank, 0}); }  // none does in safe mode
static bool device_exists(u32 device) { return device == SPARTAN_DEVICE || bank_exists(device); }

static s32 check_register(u32 device, u32 index) {
    if (!device_exists(device)) return menu_refuse(NO_DEVICE);
    const bool exists = device == SPARTAN_DEVICE ? index < SPARTAN_WORDS : fpga_has({device, index});
    return exists ? 0 : menu_refuse(NO_REGISTER);
}

s32 hardware_register_write(u32 device, u32 index, u64 value) {
    if (check_register(device, index) < 0) return -1;
    device == SPARTAN_DEVICE ? spartan_write(index, u32(value)) : fpga_write({device, index}, value);
    return 0;
}

s32 hardware_register_read(u32 device, u32 index, u64* value) {
    if (check_register(device, index) < 0) return -1;
    *value = device == SPARTAN_DEVICE ? spartan_read(index) : fpga_read({device, index});
    return 0;
}

static s32 register_show(u32 device, u32 index) {
    u64 value;
    if (hardware_register_read(device, index, &value) < 0) return -1;
    kprintf("0x%08x%08x\n", u32(value >> 32), u32(value));
    return 0;
}

s32 project_registers_dump(u32 bank) {
    if (!bank_exists(bank)) return menu_refuse(NO_DEVICE);
    for (u32 r = 0; r < PROJECT_REGISTERS; ++r) {
        kprintf("%02d ", r);
        register_show(bank, r);
    }
    return 0;
}

// ---- By interface, unit and register

struct Interface {
    u32 number;
    const char* name;
    u32 base, shift;
    u32 (*units)();           // of a bank
    const char* unit_prompt;  // of reads
    u32 listed = 32;          // registers of a unit
    bool first_only = false;  // of the units can be read

    bool has_register(u32 r) const { return r < (base ? 1u << shift : WINDOW_REGISTERS); }
    u32 index(u32 unit, u32 r) const { return base | unit << shift | r; }
};
static constexpr char SCALER_PROMPT[] = "Which Scaler index (0) (or all)? > ";
// clang-format off
static constexpr Interface interfaces[] = {
    {0, "Project",   0,            0,            nullptr,                        nullptr},
    {1, "Output",    OUT_REGS,     OUT_SHIFT,    cardinfo_outputs_per_bank,      "Which output index (decimal) (or all)? > "},
    {2, "Input",     IN_REGS,      IN_SHIFT,     visinit_scaler_inputs_per_bank, "Which input index (decimal) (or all)? > ", 29},
    {3, "Scaler",    SCALER_REGS,  SCALER_SHIFT, [] { return MAX_SCALERS; },     SCALER_PROMPT, 32, true},
    {4, "XGE",       PORT_REGS,    PORT_SHIFT,   cardinfo_data_ports_per_bank,   "Which xge index (decimal) (or all)? > "},
    {7, "In-Scaler", IN_PAGE_REGS, IN_SHIFT,     visinit_scaler_inputs_per_bank, SCALER_PROMPT, 32, true},
};
// clang-format on

static bool prompt_device(u32* device) {
    *device = prompt_decimal("Which Hardware Device [0 = FPGA[0], 1 = FPGA[1], 2 = Spartan]? > ", 2);
    return device_exists(*device) || !menu_refuse(NO_DEVICE);
}

static const Interface* prompt_interface() {
    puts("Which Interface?");
    for (const Interface& i : interfaces) kprintf("  %u - %s\n", i.number, i.name);
    const u32 number = prompt_decimal("> ", 2);
    for (const Interface& i : interfaces)
        if (i.number == number) return &i;
    puts("Interface not available");
    return nullptr;
}

static u32 prompt_register() { return prompt_decimal("Which register (decimal)? > ", 5); }

static u32 prompt_spartan_word() {
    const u32 r = prompt_register();
    const u32 sub = prompt_decimal("Which sub register (decimal)? > ", 5);
    return r < SPARTAN_WORDS ? r * 8 | sub : SPARTAN_WORDS;
}

static s32 prompt_bank_register(u32* index) {
    const Interface* const interface = prompt_interface();
    if (!interface) return -1;
    const u32 r = prompt_register();
    const u32 unit = interface->units ? prompt_decimal("Which index (decimal)? > ", 3) : 0;
    if (interface->units && unit >= interface->units()) return menu_refuse(NO_INDEX);
    if (!interface->has_register(r)) return menu_refuse(NO_REGISTER);
    *index = interface->index(unit, r);
    return 0;
}

s32 register_set_prompt() {
    u32 device, index = 0;
    if (!prompt_device(&device)) return -1;
    if (device == SPARTAN_DEVICE)
        index = prompt_spartan_word();
    else if (prompt_bank_register(&index) < 0)
        return -1;
    if (check_register(device, index) < 0) return -1;

    char text[25];
    u64 value;
    kprintf("What value (add prefix 0x for hexadecimal)? > ");
    if (!menu_read_line(text, sizeof text)) return -1;
    if (parse_number_text(text, &value)) return hardware_register_write(device, index, value);
    kprintf("%s is not a valid decimal or hexadecimal number\n", text);
    return -1;
}

static s32 unit_registers_prompt(u32 bank, const Interface& interface) {
    const u32 units = interface.first_only ? 1 : interface.units();
    const u32 unit = prompt_decimal_or_all(interface.unit_prompt, 5);
    if (unit == ALL ? !units : unit >= units) return menu_refuse(NO_INDEX);
    const u32 reg = prompt_decimal_or_all("Which register (decimal) (or all)? > ", 5);
    if (reg != ALL && !interface.has_register(reg)) return menu_refuse(NO_REGISTER);
    if (unit != ALL && reg != ALL) return register_show(bank, interface.index(unit, reg));

    for (u32 u = 0; u < units; ++u) {
        if (unit != ALL && u != unit) continue;
        for (u32 r = reg == ALL ? 0 : reg; r < (reg == ALL ? interface.listed : reg + 1); ++r) {
            kprintf("%02d %02d ", u, r);
            register_show(bank, interface.index(u, r));
        }
    }
    return 0;
}

s32 register_get_prompt() {
    u32 device;
    if (!prompt_device(&device)) return -1;
    if (device == SPARTAN_DEVICE) return register_show(device, prompt_spartan_word());
    const Interface* const interface = prompt_interface();
    if (!interface) return -1;
    if (interface->units) return unit_registers_prompt(device, *interface);
    const u32 r = prompt_decimal_or_all("Which project register (decimal) (or all)? >  ", 5);
    return r == ALL ? project_registers_dump(device) : register_show(device, r);
}

// ---- For the bench

static bool prompt_number_text(const char* prompt, u32 characters, u32 largest, u32* number) {
    char text[11];
    u64 value;
    kprintf("%s", prompt);
    menu_read_line(text, characters + 1);
    if (!parse_number_text(text, &value) || value > largest) return !menu_refuse("Invalid entry!");
    *number = u32(value);
    return true;
}

s32 flash_peek() {
    constexpr u32 LAST_WORD = 0x1FFFFFF;
    u32 first, count;
    if (!prompt_number_text("Enter a flash address to start reading from [0x0-0x1FFFFFF] > ", 10, LAST_WORD,
                            &first) ||
        !prompt_number_text("Enter number of words (32-bit) to read [0-128] > ", 4, 128, &count))
        return -1;
    if (first + count > LAST_WORD || first + count > flash_size() / 4)
        return menu_refuse("Illegal access range!");
    const u8* const words = flash_map(4 * first, 4 * count);
    for (u32 k = 0; k < count; ++k) kprintf("0x%07X: 0x%08X\n", first + k, load_be32(words + 4 * k));
    flash_unmap(words, 4 * count);
    return 0;
}

static void print_pcie_errors() {
    constexpr u32 PCIE2_BASE = 0x9000;
    static constexpr struct {
        const char* name;
        u32 offset;
    } registers[] = {
        {"PCIE2_BASE+PEX_ERR_DR", 0xE00},      {"PCIE2_BASE+PEX_ERR_EN", 0xE08},
        {"PCIE2_BASE+PEX_ERR_DISR", 0xE10},    {"PCIE2_BASE+PEX_ERR_CAP_STAT", 0xE20},
        {"PCIE2_BASE+PEX_ERR_CAP_R0", 0xE28},  {"PCIE2_BASE+PEX_ERR_CAP_R1", 0xE2C},
        {"PCIE2_BASE+PEX_ERR_CAP_R2", 0xE30},  {"PCIE2_BASE+PEX_ERR_CAP_R3", 0xE34},
        {"PCIE2_BASE+PEX_OTB_CPL_TOR", 0x00C},
    };
    for (const auto& r : registers) print_processor_register(r.name, PCIE2_BASE + r.offset);
}

// Before and after some reads over the bus.
void pcie_error_dump() {
    print_pcie_errors();
    for (u32 r = 0; r < PROJECT_REGISTERS; ++r) {
        const u64 value = fpga_read({0, r});
        kprintf("%03u:0x%08x : 0x%08x\n", r, u32(value >> 32), u32(value));
    }
    print_pcie_errors();
}

void fill_test_pattern() {
    enum : u32 { PIXEL_PAIR = 8, LINE_ADDRESS = 9, PAGE = 12, LINES = 1080, PAIRS = 960, LINE_PITCH = 64 };
    constexpr u64 GREY = 0x8080'8080'8080'8080;
    fpga_write({0, PAGE}, 0);
    for (u32 line = 0; line < LINES; ++line) {
        for (u32 pair = 0; pair < PAIRS; ++pair) fpga_write({0, PIXEL_PAIR}, GREY);
        fpga_write({0, LINE_ADDRESS}, line * LINE_PITCH);
        sleep_ms(100);
    }
}

}  // namespace mv

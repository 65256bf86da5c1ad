#include "tests/support/hardware_test.h"

#include "board/fpga/rule_registers.h"
#include "board/host/card_folder.h"
#include "bsp/cpld.h"
#include "bsp/spartan.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/fpga_windows.h"
#include "zyk/kernel.h"

namespace mv {

std::vector<std::string> HardwareTest::environment() {
    return board::card_environment(board::card_options());
}
void HardwareTest::set_environment(const std::vector<std::string>& lines) {
    boot_envp = board::card_low_copy(lines);
}

void HardwareTest::power_on() {
    set_environment(environment());
    board_identity_init();
    static space_t local_bus{"lbc", 0xE0100000, 0x07F00000};
    space_init(&local_bus);
    cpld_map(&local_bus);
    spartan_map(&local_bus);
    clear_console();
}

void HardwareTest::make_ready() {
    power_on();
    mpc86xx_pex_config(controller());
    for (u32 bank = cardinfo_num_banks(), n = 0; bank-- > 0; ++n) {  // the highest comes first
        const PCI::tag_t tag = find(0x1172, 0x0004, n);
        FPGA::set_tag(bank, tag);
        FPGA::map_space(bank, pci_map_bar(tag, 0x10));
        FPGA::map_buffer(bank, pci_map_bar_cached(tag, 0x18, 0, 1 << 20));
    }
    clear_console();
}

void HardwareTest::run_ready(Body body) {
    run([&] {
        make_ready();
        body();
    });
}

static std::string* written;

static void note(const board::RuleRegisters& registers, uint32_t index, uint64_t value) {
    char text[64];
    std::snprintf(text, sizeof text, index < 0x100 ? "%c:%u=" : "%c:%#x=", "01SC"[registers.number], index);
    *written += (written->empty() ? "" : " ") + std::string(text);
    std::snprintf(text, sizeof text, value < 10 ? "%llu" : "%#llx", static_cast<unsigned long long>(value));
    *written += text;
}

std::string HardwareTest::writes(const Body& call) {
    std::string text;
    written = &text;
    board::on_register_write = note;
    call();
    board::on_register_write = nullptr;
    return text;
}

void HardwareTest::expect_writes(std::initializer_list<WritingCall> calls) {
    for (const WritingCall& c : calls) EXPECT_EQ(writes(c.call), c.writes) << "row " << &c - calls.begin();
}

}  // namespace mv

#include "sw/menus/serial_menu.h"

#include <iterator>

#include "fs/settings/nv_ids.h"
#include "fs/settings/nvcfg.h"
#include "lib/util/bytes.h"
#include "libmv/protocols/serial/pipe_uart.h"
#include "zyk/kprintf.h"

namespace mv {

static SerialSettings& chosen() {
    static SerialSettings copy = aux_uart().settings();
    return copy;
}

static s32 serial_menu_show(const MenuItem*) {
    constexpr const char *RULE = "--------------------------------", *PARITIES[] = {"None", "Odd", "Even"};
    const SerialSettings& s = chosen();
    puts(RULE);
    kprintf("Baud Rate:    %8d\n", s.baud);
    kprintf("Data Bits:    %8d\n", s.data_bits);
    kprintf("Parity:       %8s\n", PARITIES[u32(s.parity) < std::size(PARITIES) ? s.parity : 0]);
    kprintf("Stop Bits:    %8d\n", s.stop_bits);
    puts(RULE);
    return 0;
}

static s32 serial_menu_apply() {
    constexpr s32 VERSION = 1;
    const SerialSettings& s = chosen();
    kprintf("Reconfiguring UART.. ");
    const s32 words[] = {VERSION, s.baud, s.data_bits, s.parity, s.stop_bits, 0, s.interface};
    u8 record[sizeof words];
    for (u32 n = 0; n < std::size(words); ++n) store_be32(record + 4 * n, u32(words[n]));
    nvcfg_store(NV.aux_serial, record, sizeof record);
    nvcfg_flush();
    aux_uart().configure(s.baud, s.data_bits, s.parity, s.stop_bits, 0, s.interface);
    puts("done");
    puts("Please reboot the system for the settings to take effect.");
    return 0;
}

template <u32 N>
static s32 choose(s32& setting, const char* prompt, const menu_choice (&choices)[N]) {
    puts(prompt);
    const s32 index = menu_select_item(choices, N);
    if (index < 0) return -1;
    setting = s32(choices[index].value);
    return 0;
}

static s32 set_baud(const MenuItem*) {
    return choose(chosen().baud, "Select baud rate:",
                  {{9600, "9600"},
                   {14400, "14400"},
                   {19200, "19200"},
                   {38400, "38400"},
                   {57600, "57600"},
                   {115200, "115200"}});
}
static s32 set_data_bits(const MenuItem*) {
    return choose(chosen().data_bits, "Select number of databits", {{7, "7"}, {8, "8"}});
}
static s32 set_parity(const MenuItem*) {
    return choose(chosen().parity, "Select parity",
                  {{SerialSettings::PARITY_NONE, "None"},
                   {SerialSettings::PARITY_EVEN, "Even"},
                   {SerialSettings::PARITY_ODD, "Odd"}});
}
static s32 set_stop_bits(const MenuItem*) {
    return choose(chosen().stop_bits, "Select number of stopbits", {{1, "1"}, {2, "2"}});
}
static s32 set_protocol(const MenuItem*) {
    return choose(chosen().interface, "Select Serial Interface Protocol",
                  {{SerialSettings::RS232, "RS232"}, {SerialSettings::RS422, "RS422"}});
}

static const MenuItem ITEMS[] = {
    {"Set baud rate", MenuItem::ACTION, set_baud},
    {"Set number of data bits", MenuItem::ACTION, set_data_bits},
    {"Set parity", MenuItem::ACTION, set_parity},
    {"Set number of stop bits", MenuItem::ACTION, set_stop_bits},
};
const MenuItem serial_protocol_item = {"Set protocol", MenuItem::ACTION, set_protocol};
const MenuItem serial_menu = {"Auxiliary Serial Port Setup",
                              MenuItem::SUB_MENU,
                              serial_menu_show,
                              serial_menu_apply,
                              {&ITEMS[0], &ITEMS[1], &ITEMS[2], &ITEMS[3]}};

}  // namespace mv

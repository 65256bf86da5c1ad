#include "sw/links/tav_sfp_hardware.h"

#include <assert.h>

#include <cmath>
#include <cstring>

#include "bsp/spartan.h"
#include "lib/util/number.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/links/retimers.h"
#include "sw/sdi/spartan_words.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- Cages

static u32 interface_mode = SFP_CAGES;

void sfp_set_interface_mode(u32 mode) {
    if (mode <= CXP_CAGES) interface_mode = mode;
}
u32 sfp_interface_mode() { return interface_mode; }

static u32 cage_of(u32 port) {
    if (interface_mode == CXP_CAGES) return port & 1;
    if (interface_mode == QSFP_CAGES) return port & ~6u;
    const u32 per_bank = cardinfo_data_ports_per_bank();
    return per_bank ? port / per_bank * 16 + port % per_bank : port;
}
// Ports that share a module take what the one with the cage's number has read.
static u32 reader_of(u32 port) { return interface_mode == SFP_CAGES ? port : cage_of(port); }
static u32 lane_of(u32 port) { return interface_mode == CXP_CAGES ? port >> 1 : port >> 1 & 3; }

// ---- Bytes of a module

static u32 bus_of(u32 cage) {
    const u32 pair = cage >> 1 & 3, side = (cage >> 2 & 2) | (cage & 1);
    return (cage >> 4 & 1) << 8 | (~(1u << pair) & 15) << 4 | 1u << side;
}

int sfp_i2c_read(u32 cage, u32 address, u32 reg) {
    const int result = hw_i2c_transfer(bus_of(cage), reg << 8 | address);
    if (result == HW_I2C_TIMEOUT) kprintf("i2c sfp timeout %d %d %d\n", cage, address, reg);
    return result;
}

static void select_page(u32 cage, u32 address, u32 page) {
    hw_i2c_transfer(bus_of(cage), page << 16 | 0x7F00 | address);
    sleep_ms(1);
}
int cxp_i2c_read(u32 cage, u32 address, u32 reg, u32 mem_page) {
    assert(mem_page < 2);
    if (mem_page) select_page(cage, address, 1);
    const int result = hw_i2c_transfer(bus_of(cage), reg << 8 | (address + 1));
    if (result == HW_I2C_TIMEOUT) kprintf("i2c cxp timeout %d %d %d\n", cage, address, reg);
    if (mem_page) select_page(cage, address, 0);
    return result;
}

struct module_byte {
    u32 address, reg, page = 0;
};
static int read(u32 port, module_byte b) {
    const u32 cage = cage_of(port);
    return interface_mode == CXP_CAGES ? cxp_i2c_read(cage, b.address, b.reg, b.page)
                                       : sfp_i2c_read(cage, b.address | 1, b.reg);
}

// Where the modules have things, by interface mode.
static constexpr struct {
    u32 connector, vendor, part_number;  // at 0xA0
} layouts[] = {{2, 20, 40}, {0x82, 0x98, 0xAB}, {0x82, 0x98, 0xAB}};

static module_byte power_byte(u32 port) {  // the upper one
    switch (interface_mode) {
        case SFP_CAGES:
            return {0xA2, 104};
        case QSFP_CAGES:
            return {0xA0, 0x22 + 2 * lane_of(port)};
        default:
            return {0xA8, 0xE4 - 2 * lane_of(port), 1};
    }
}

// ---- What the polls find

struct module_texts {
    char vendor[16], part_number[16];
};
struct port_module {
    u32 connector, type;
    s32 rx_power;
    u32 connector_events, type_changes;
    module_texts texts;
};
static port_module modules[MAX_XGE_PORTS];
static u32 identifier;  // of the first cage's module, for all

static port_module& module_of(u32 data_port) {
    assert(data_port < MAX_XGE_PORTS);
    return modules[data_port];
}

void sfp_tables_init() {
    identifier = 0;
    for (port_module& m : modules) {
        m = {};
        m.rx_power = -99;
        memset(&m.texts, ' ', sizeof m.texts);
    }
}

static u32 type_of(u32 connector) {
    static constexpr struct {
        u8 connector, type;
    } types[] = {{0x07, SFP_FIBER}, {0x0B, SFP_FIBER},  {0x21, SFP_COPPER}, {0x32, CXP_FIBER},
                 {0x33, CXP_FIBER}, {0x30, CXP_COPPER}, {0x31, CXP_COPPER}, {0x0C, QSFP_FIBER}};
    for (const auto& t : types)
        if (t.connector == connector) return t.type;
    return SFP_UNKNOWN;
}

// Data ports and retimers: four cages have a pair of them, one to send and one to receive.
struct retimer_path {
    u32 retimer, channel;
};
static retimer_path tx_path(u32 port) {
    const u32 cage = cage_of(port);
    return {cage / 4 * 2, 3 - cage % 4};
}
static retimer_path rx_path(u32 port) {
    const auto [retimer, channel] = tx_path(port);
    return {retimer + 1, channel};
}

void sfp_poll_module_type(u32 port) {
    if (port == 0) identifier = u32(max(sfp_i2c_read(0, 0xA1, 0), 0));
    port_module& m = module_of(port);
    const u32 reader = reader_of(port);
    const int found = reader == port ? read(port, {0xA0, layouts[interface_mode].connector})
                                     : int(module_of(reader).connector);
    if (found < 0 || u32(found) != m.connector) ++m.connector_events;
    m.connector = u32(max(found, 0));

    const u32 type = type_of(m.connector);
    if (type == m.type) return;
    kprintf("sfp%d type change to %d %02x\n", port, type, m.connector);
    m.type = type;
    ++m.type_changes;
    const auto [retimer, channel] = rx_path(port);
    retimer_table().setCtle(retimer, channel, type != SFP_FIBER);
}

static s32 read_power(u32 port) {  // in dBm; modules count 0.1 uW
    constexpr s32 NONE = -99;
    if (interface_mode == CXP_CAGES) {
        if (module_of(port).type == CXP_COPPER) return 8;
        if (port >= 24) return NONE;
    }
    const u32 reader = reader_of(port);
    if (reader != port && module_of(reader).rx_power == HW_I2C_TIMEOUT) return HW_I2C_TIMEOUT;
    module_byte b = power_byte(port);
    const int high = read(port, b);
    if (high < 0) return high;
    ++b.reg;
    const int low = read(port, b);
    return low > 0 ? to_integer<s32>(10 * std::log10(high * 256 + low) - 40) : NONE;
}
void sfp_poll_rx_power(u32 port) { module_of(port).rx_power = read_power(port); }

// False: the module hangs, and each further byte would take a tenth of a second.
static bool read_text(u32 port, u32 reg, char (&text)[16]) {
    for (char& c : text) {
        const int byte = read(port, {0xA0, reg++});
        if (byte == HW_I2C_TIMEOUT) return false;
        if (byte >= 0) c = char(byte);
    }
    return true;
}
static module_texts read_texts(u32 port) {
    module_texts texts;
    memset(&texts, ' ', sizeof texts);
    const auto& at = layouts[interface_mode];
    if (read_text(port, at.vendor, texts.vendor)) read_text(port, at.part_number, texts.part_number);
    return texts;
}
void sfp_poll_vendor(u32 port) {
    const u32 reader = reader_of(port);
    module_of(port).texts = reader == port ? read_texts(port) : module_of(reader).texts;
}

// ---- Who asks

u32 sfp_module_media(u32 port) { return module_of(port).type; }
s32 sfp_rx_power(u32 port) { return module_of(port).rx_power; }
u32 sfp_type_change_count(u32 port) { return module_of(port).type_changes; }
u32 sfp_connector_event_count(u32 port) { return module_of(port).connector_events; }

void sfp_module_info(u32 port, u32& id, u32& connector, char (&vendor)[16], char (&part_number)[16]) {
    const port_module& m = module_of(port);
    id = identifier;
    connector = m.connector;
    memcpy(vendor, m.texts.vendor, sizeof vendor);
    memcpy(part_number, m.texts.part_number, sizeof part_number);
}

void sfp_print_module(u32 port) {
    static constexpr const char* names[] = {"Unknown",    "SFP Fiber",  "SFP Copper", "CXP Fiber",
                                            "CXP Copper", "QSFP Fiber", "QSFP Copper"};
    const port_module& m = module_of(port);
    kprintf("%s\t(PWR: %i ID: %02d Con: 0x%04x Vendor: %.16sPart Num: %.16s)\n", names[m.type], m.rx_power,
            identifier, m.connector, m.texts.vendor, m.texts.part_number);
}

// ---- Retimers

struct retimer_losses {
    u32 tx_cdr, tx_signal, rx_cdr, rx_signal;
};
static retimer_losses losses[MAX_XGE_PORTS];

static retimer_losses& losses_of(u32 data_port) {
    assert(data_port < MAX_XGE_PORTS);
    return losses[data_port];
}

void hw_update_retimer_status(u32 data_port) {
    retimer_losses& l = losses_of(data_port);
    DS100DF410Dev& retimers = retimer_table();
    const retimer_path tx = tx_path(data_port), rx = rx_path(data_port);
    l.tx_cdr += retimers.takeLockLost(tx.retimer, tx.channel);
    l.tx_signal += retimers.takeSignalLost(tx.retimer, tx.channel);
    l.rx_cdr += retimers.takeLockLost(rx.retimer, rx.channel);
    l.rx_signal += retimers.takeSignalLost(rx.retimer, rx.channel);
}
void hw_update_all_retimer_status() { retimer_table().updateStatus(); }
void hw_clear_retimer_status(u32 data_port) { losses_of(data_port) = {}; }
void hw_get_retimer_status(u32 data_port, u32& tx_cdr_loss, u32& tx_signal_loss, u32& rx_cdr_loss,
                           u32& rx_signal_loss) {
    const retimer_losses& l = losses_of(data_port);
    tx_cdr_loss = l.tx_cdr;
    tx_signal_loss = l.tx_signal;
    rx_cdr_loss = l.rx_cdr;
    rx_signal_loss = l.rx_signal;
}

void hw_config_retimer_rate(u32 port, bool tx, bool rx, u32 rate, u32 flag) {
    const retimer_path sends = tx_path(port), receives = rx_path(port);
    if (tx) retimer_table().configureRate(sends.retimer, sends.channel, rate, flag);
    if (rx) retimer_table().configureRate(receives.retimer, receives.channel, rate, flag);
}

// ---- LEDs

void hw_set_sfp_led(u32 led, bool on) {
    static constexpr u8 bits[] = {2, 0, 4, 6, 7, 5, 1, 3};
    static u32 lit;
    constexpr u32 SFP_LEDS = 50;
    assert(led < 64);
    if (led >= sizeof bits) return;
    set_field(lit, bits[led], 1, on);
    spartan_write(SFP_LEDS, lit);
}
void hw_set_port_sfp_led(u32 port, bool on) {
    const u32 cage = cage_of(port);
    if (interface_mode == SFP_CAGES && cage < 8) hw_set_sfp_led(cage, on);
}

}  // namespace mv

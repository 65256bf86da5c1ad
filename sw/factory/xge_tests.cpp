// The data ports: each has a generator that sends a pattern, and a checker that counts what comes back.
#include <assert.h>

#include "lib/output/ip/tav_udpip_encap.h"
#include "lib/util/number.h"
#include "net/netutil.h"
#include "sw/card_status.h"
#include "sw/factory/tav_fpga_test.h"
#include "sw/factory/test_config.h"
#include "sw/fpga_reg_if.h"
#include "sw/links/retimers.h"
#include "sw/sdi/tav_xcvr_reconfig.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

constexpr const char* NO_PORTS = "No XGE ports detected on this build. Bypassing test";

// ---- One port

enum : u32 { FIRST_PORT = 0x200, PORT_BLOCK_SHIFT = 5 };
// LINK has two uses: a read gives the state of the link, a write sets the group to receive.
enum : u32 { LINK = 0, PORT_ERRORS = 1, CLEAR_ERRORS = 6 };                      // registers of a port
// WORDS and BAD_WORDS are the low halves of 64-bit counts; the high half is in the register after
// each.
enum : u32 { CONTROL = 0, PATTERN = 1, COMMAND = 2, WORDS = 3, BAD_WORDS = 5 };  // of a checker
constexpr u32 GENERATOR_OPTIONS = 3;             // a generator has the first two, and this one
enum : u32 { STOP = 0, START = 1, LOCKED = 2 };  // in CONTROL
enum : u32 { LATCH = 1, CLEAR = 2 };             // commands

// Even retimers transmit, odd ones receive, and on each the channels count down as the ports count
// up. Paired, port 5 is "3B" on retimers 2 and 3, channel 2; unpaired, port 3 is "4" on retimers 2
// and 3, channel 0. The layout comes from test_config, so the set-up must have filled it in.
struct wiring {  // of port n, over all banks
    explicit wiring(u32 n) {
        const u32 channels = test_config.paired_ports ? 4 : 2;
        tx_retimer = n / channels * 2;
        rx_retimer = tx_retimer + 1;
        channel = channels - 1 - n % channels;
        if (test_config.paired_ports)
            ksnprintf(name, sizeof name, "%u%c", n / 2 + 1, n % 2 ? 'B' : 'A');
        else
            ksnprintf(name, sizeof name, "%u", n + 1);
    }
    char name[4];
    u32 tx_retimer, rx_retimer, channel;
};

// Port n counts through the banks, xge_ports to each. Building one divides by that count, so it
// must not be 0; for_each_port builds none in that case.
struct xge_port : wiring {
    explicit xge_port(u32 n)
        : wiring(n), index(n), bank(n / test_config.xge_ports), port(n % test_config.xge_ports) {}

    // Each port has 32 registers: register 1 of port 3 is 0x200 + 0x60 + 1 = 0x261.
    hw_reg reg(u32 r) const { return {bank, FIRST_PORT + (port << PORT_BLOCK_SHIFT) + r}; }
    void clear_errors() const {
        for (const u32 level : {1, 0}) fpga_write(reg(CLEAR_ERRORS), level);
    }
    void tell_generator(u32 r, u32 value) const {
        hw_indirect_write(bank, test_config.patgen_base + port, r, value);
    }
    u32 checker() const { return test_config.patchk_base + port; }
    void tell_checker(u32 r, u32 value) const { hw_indirect_write(bank, checker(), r, value); }
    u32 checker_status() const { return hw_indirect_read(bank, checker(), CONTROL); }
    // The callers send LATCH first, as the two halves come in separate reads and must belong to
    // the same moment.
    u64 latched(u32 r) const {
        const u32 low = hw_indirect_read(bank, checker(), r);
        return u64(hw_indirect_read(bank, checker(), r + 1)) << 32 | low;
    }

    const u32 index, bank, port;
};

template <class Action>
void for_each_port(Action action) {
    for (u32 n = 0; n < fpga_test_banks() * test_config.xge_ports; ++n) action(xge_port(n));
}

// ---- The set-up

void select_pattern(const xge_port& p) {
    p.tell_generator(CONTROL, STOP);
    p.tell_generator(PATTERN, test_config.pattern_select);
    p.tell_generator(GENERATOR_OPTIONS, 0);
    p.tell_checker(CONTROL, STOP);
    p.tell_checker(PATTERN, test_config.pattern_select);
    p.tell_checker(COMMAND, CLEAR);
}

// The port sends to a group that it subscribes to itself. 0: it has all its headers.
u32 address_stream(const xge_port& p) {
    constexpr u32 UDP_PORT = 1234, TTL = 64, PAYLOAD = 1320, SUBSCRIBE = 0x01000000;
    u32 source, destination, not_ready = 0;
    inet_aton("192.168.0.1", &source);
    inet_aton("239.0.0.1", &destination);
    TAVUDPIPEncap& encap = *TAVUDPIPEncap::get(p.index);
    encap.init(p.bank, p.index, p.port);
    encap.setEnableRegParams(0x204, 0x205, p.port, PORT_BLOCK_SHIFT, 0x207, 0x20a);
    for (u32 channel = 0; channel < UDPIP_ENCAP_MAX_CHANNELS; ++channel) {
        encap.setSourceIP(channel, source);
        encap.setDestinationIP(channel, destination);
        encap.setDestinationPort(channel, UDP_PORT);
        encap.setTTL(channel, TTL);
        encap.setPayloadLength(channel, PAYLOAD);
        encap.setRTPEnable(channel, true);
        // The results are summed over the channels, and xge_test_start goes on only if the sum
        // over all ports is 0.
        not_ready += encap.commitHeader(channel);
    }
    // The upper half is the subscribe bit with the UDP port, 0x010004D2; the lower half is the
    // group's address.
    fpga_write(p.reg(LINK), u64(SUBSCRIBE | UDP_PORT) << 32 | destination);
    return not_ready;
}

// ---- A pass of the test

enum count : u32 { PHY, CRC, UNLOCKED, NO_DATA, BAD_PATTERN, RX_CDR, TX_CDR, RX_SIGNAL, TX_SIGNAL, COUNTS };
constexpr const char* count_names[COUNTS] = {
    "PHY error",           "CRC error",         "Unlocked",          "No Data",
    "Pattern error",       "DS100 RX CDR loss", "DS100 TX CDR loss", "DS100 RX signal loss",
    "DS100 TX signal loss"};
using port_counts = u32[COUNTS];

// Takes the losses recorded so far and drops the results, so that a pass does not count what came
// before it.
void forget_retimer_losses() {
    DS100DF410Dev& retimers = retimer_table();
    for (u32 retimer = 0; retimer < test_config.retimer_count; ++retimer) {
        retimers.pollChannelStatus(retimer);
        for (u32 channel = 0; channel < 4; ++channel) {
            retimers.takeLockLost(retimer, channel);
            retimers.takeSignalLost(retimer, channel);
        }
    }
}

bool begin_pass(const xge_port& p, u32 pass) {  // false: it has no link
    constexpr u32 LINK_STATE = 7, LINK_GOOD = 1, LOCK_POLLS = 5000;
    p.clear_errors();
    const u64 link = fpga_read(p.reg(LINK));
    kprintf("ls %lu %lu %lu %llu\n", p.bank, p.port, p.index, link);
    if (const u32 state = link & LINK_STATE; state != LINK_GOOD) {
        kprintf("ERROR (%lu)!\nPort[%s] link error! Status = 0x%x\n", pass, p.name, state);
        return false;
    }
    u32 status = p.checker_status();
    // Up to 5000 looks a millisecond apart, so about five seconds. A port that stays unlocked is
    // reported but still tested, and only a missing link takes it out of the pass.
    for (u32 polls = 1; polls < LOCK_POLLS && !(status & LOCKED); ++polls) {
        sleep_ms(1);
        status = p.checker_status();
    }
    if (!(status & LOCKED))
        kprintf("ERROR (%lu)!\n%lu %lu %lu\nPort[%s] Can not lock! \n", pass, p.bank, p.checker(), status,
                p.name);
    p.tell_checker(COMMAND, CLEAR);
    return true;
}

void count_errors(const xge_port& p, port_counts& counts) {
    // PHY errors are in the low 16 bits and CRC errors in the next 16: 0x00020005 adds 5 and 2.
    // The clear lets the next cycle add new errors only.
    if (const u64 errors = fpga_read(p.reg(PORT_ERRORS))) {
        counts[PHY] += u16(errors);
        counts[CRC] += u16(errors >> 16);
        p.clear_errors();
    }
    counts[UNLOCKED] += !(p.checker_status() & LOCKED);
    // The order is latch, read, clear, so that each cycle judges the words since the last one.
    // UNLOCKED and NO_DATA go up by one a cycle, so they count cycles and not errors.
    p.tell_checker(COMMAND, LATCH);
    counts[NO_DATA] += !p.latched(WORDS);
    counts[BAD_PATTERN] += u32(p.latched(BAD_WORDS));
    DS100DF410Dev& retimers = retimer_table();
    counts[RX_CDR] += retimers.takeLockLost(p.rx_retimer, p.channel);
    counts[TX_CDR] += retimers.takeLockLost(p.tx_retimer, p.channel);
    counts[RX_SIGNAL] += retimers.takeSignalLost(p.rx_retimer, p.channel);
    counts[TX_SIGNAL] += retimers.takeSignalLost(p.tx_retimer, p.channel);
    p.tell_checker(COMMAND, CLEAR);
}

void report(const xge_port& p, const port_counts& counts) {  // the retimers' losses alone are no error
    constexpr const char* RULE = "-----------------------------------";
    if (!(counts[PHY] | counts[CRC] | counts[UNLOCKED] | counts[NO_DATA] | counts[BAD_PATTERN])) return;
    kprintf("\n%s\nPort[%s] errors detected!\n", RULE, p.name);
    for (u32 i = 0; i < COUNTS; ++i) kprintf("%s count = %lu\n", count_names[i], counts[i]);
    puts(RULE);
}

// Twenty cycles of five seconds, and five seconds more after the retimers' reset, make at least
// 105 seconds. The arrays are indexed by the port's number over all banks, which the set-up keeps
// within MAX_XGE_PORTS. A port without a link is not counted, and its zeros keep report() silent.
void run_pass(u32 pass) {
    constexpr u32 CYCLES = 20, PAUSE_S = 5;
    port_counts counts[MAX_XGE_PORTS] = {};
    bool active[MAX_XGE_PORTS] = {};
    kprintf("Pass %lu", pass);
    forget_retimer_losses();
    for_each_port([&](const xge_port& p) { active[p.index] = begin_pass(p, pass); });
    for (u32 cycle = 0; cycle < CYCLES; ++cycle) {
        putchar('.');
        // Polled once a cycle for all ports, before any of them takes its losses, since several
        // ports share a retimer.
        for (u32 retimer = 0; retimer < test_config.retimer_count; ++retimer)
            retimer_table().pollChannelStatus(retimer);
        for_each_port([&](const xge_port& p) {
            if (active[p.index]) count_errors(p, counts[p.index]);
        });
        sleep_s(PAUSE_S);
    }
    putchar('\n');
    for_each_port([&](const xge_port& p) { report(p, counts[p.index]); });
    retimer_table().resetAllCdr();
    sleep_s(PAUSE_S);
}

// Port 11, side 1 is in bank 1, pair 3, and so is port 2 * 3 + 1 = 7 of that bank.
u32 bank_of(u32 port) { return port >> 3; }
u32 port_in_bank(u32 port, u32 side) { return 2 * (port & 7) + side; }

}  // namespace

// Goes through all ports once for each step, so that no stream starts before every port has its
// pattern, headers and group.
void xge_test_start() {
    for_each_port([](const xge_port& p) { TavXcvrReconfig_instance().setXgeRxEq(p.index, 10, 4); });
    for_each_port(select_pattern);
    u32 udpip_not_ready = 0;
    for_each_port([&](const xge_port& p) { udpip_not_ready += address_stream(p); });
    assert_in("init_fpga_test", udpip_not_ready == 0);
    sleep_ms(10);
    for_each_port([](const xge_port& p) {
        // The checker is started first, so that it is running when its generator begins to send.
        p.tell_checker(CONTROL, START);
        p.tell_generator(CONTROL, START);
    });
    sleep_ms(100);
    retimer_table().resetAllCdr();
    sleep_s(1);
}

void fpga_test_xge() {
    constexpr u32 PASSES = 6;
    puts("Running XGE test.....");
    if (!test_config.xge_ports) return void(puts(NO_PORTS));
    // Paused for the passes, which poll the retimers themselves. The return for a card without
    // ports stands before this line, so it cannot leave the polling off.
    card_status_polling_disable();
    for (u32 pass = 1; pass <= PASSES; ++pass) run_pass(pass);
    card_status_polling_enable();
    puts("DONE");
}

// ---- Single ports

void fpga_test_line_loopback(u32 port, u32 side, u32 enable) {
    enum : u32 { CHANNEL = 8, GO = 10, OFFSET = 11, DATA = 12 };  // of a transceivers' controller
    constexpr u32 LOOPBACK = 0x20;
    // Pairs 0 to 3 of a bank are on controller 0, pairs 4 to 7 on controller 1. Port 5, side 1
    // gives controller 1, port 11 in the bank and channel 15 + 2 * 3 = 21.
    const u32 bank = bank_of(port), controller = port >> 2 & 1;
    hw_indirect_write(bank, controller, CHANNEL, (controller ? 15 : 20) + 2 * (port_in_bank(port, side) & 7));
    hw_indirect_write(bank, controller, OFFSET, LOOPBACK);
    hw_indirect_write(bank, controller, DATA, enable);
    // Written last, since the channel, offset and data must be in place when the controller is set
    // going.
    hw_indirect_write(bank, controller, GO, 1);
}

void fpga_test_xge_port_status(u32 port, u32 side) {
    if (!test_config.xge_ports) return void(puts(NO_PORTS));
    if (bank_of(port) >= fpga_test_banks() || port_in_bank(port, side) >= test_config.xge_ports)
        return void(puts("Invalid parameters"));
    // With 16 ports to a bank, port 9, side 0 is port 2 of bank 1, so number 18, named "10A".
    const xge_port p(bank_of(port) * test_config.xge_ports + port_in_bank(port, side));
    const u32 errors = u32(fpga_read(p.reg(PORT_ERRORS)));
    kprintf("Port[%s] PHY error count = %u\n", p.name, errors & 0xFFFF);
    kprintf("Port[%s] CRC error count = %u\n", p.name, errors >> 16);
    // Cleared once they are read, so a second call shows only the errors that came in between.
    p.clear_errors();
    if (const u32 status = p.checker_status(); !(status & LOCKED))
        return void(kprintf("Port[%s] Unlocked (%lu)!\n", p.name, status));
    p.tell_checker(COMMAND, LATCH);
    if (!p.latched(WORDS)) return void(kprintf("Port[%s] No data received.\n", p.name));
    kprintf("Port[%s] Pattern detect error count = %llu\n", p.name, p.latched(BAD_WORDS));
    p.tell_checker(COMMAND, CLEAR);
}

void fpga_test_set_retimer_rate(u32 mode, u32 rate_select, u32 receive_side, u32 count) {
    // Goes by the wiring and not by the ports found, so it works without data ports in the FPGA.
    // Before the set-up wired_ports is 0, and nothing is done.
    for (u32 n = 0; n < min(count, test_config.wired_ports); ++n) {
        const wiring w(n);
        retimer_table().configureRate(receive_side ? w.rx_retimer : w.tx_retimer, w.channel,
                                      rate_select ? 12 : 10, rate_select && mode == 1);
    }
}

}  // namespace mv

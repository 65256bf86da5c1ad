/*
 * Builds the tree of the hardware test menu and carries out its entries, which measure and adjust
 * the card's serial links and run the factory tests. An entry first asks its questions, and a
 * refused answer ends it before any hardware is touched. Ports are handled as sides numbered from
 * 0, two to a port, and this number indexes the retimer wiring and is passed to the transceivers.
 * Retimer work goes through helpers that pause the polling and select the channel before they act.
 * The eye scans step through equalizer settings, let each one settle, and then measure. The tree
 * itself is put together at compile time from a table of items, with the DisplayPort menu set in
 * between.
 */
#include "sw/menus/hardware_test_menu.h"

#include <iterator>

#include "bsp/board_support.h"
#include "lib/util/number.h"
#include "sw/cardinfo.h"
#include "sw/factory/tav_fpga_test.h"
#include "sw/links/retimers.h"
#include "sw/links/tav_sfp_hardware.h"
#include "sw/menus/engineering/engineering_menu.h"
#include "sw/menus/engineering/pages.h"
#include "sw/menus/engineering/prompts.h"
#include "sw/sdi/interlinks.h"
#include "sw/sdi/reference/genlock.h"
#include "sw/sdi/tav_xcvr_reconfig.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

constexpr const char* INVALID_ENTRY = "Invalid Entry";

// False: there is no number up to `most`, and the refusal has been printed.
bool ask(const char* prompt, u32 most, u32* number, const char* refusal = INVALID_ENTRY, u32 characters = 4) {
    *number = prompt_setting(prompt, characters);
    // The number is stored even when refused, so callers may use it only after a true.
    if (*number > most) puts(refusal);
    return *number <= most;
}

// ---- SDI

void test_sdi_inputs() {
    u32 rate;
    if (ask("Select input data rate (0 = SD, 1 = HD, 2 = 3G) > ", SDI_IN_3G, &rate, "Invalid entry"))
        fpga_test_sdi_inputs(rate, FPGA_TEST_SDI_PORTS);
}

void test_sdi_outputs() {
    constexpr const char* REFUSAL = "Invalid entry";
    u32 video, frames, pattern;
    // The chain stops at the first refusal, so the output is set only when all three answers are
    // good.
    if (ask("Select output video rate (0 = HD, 1 = 3G) > ", SDI_OUT_3G, &video, REFUSAL) &&
        ask("Select output frame rate (0 = 60 Hz, 1 = 59.94 Hz, 2 = 50 Hz) > ", SDI_OUT_50, &frames,
            REFUSAL) &&
        ask("Select output test pattern (0 = Colour Bars, 1 = Checkfield, 2 = PLL , 3 = EQ) > ", 3, &pattern,
            REFUSAL))
        fpga_test_set_sdi_output(video, frames, pattern);
}

// ---- Retimers

constexpr u32 PORTS = 2;
// These are both the columns of the wiring table and the answers that ask_direction offers, 0 for
// Tx and 1 for Rx, so neither may be renumbered alone.
enum : u32 { TX, RX };
// Indexed by side and direction, each entry a retimer and a channel on it. Side 2, which is 2A,
// transmits through channel 1 of retimer 0 and receives through channel 2 of retimer 1. Here
// retimer 0 carries the Tx direction with channels running down, and retimer 1 the Rx direction
// with channels running up.
constexpr RetimerChannel wiring[2 * PORTS][2] = {
    {{0, 3}, {1, 0}},  // 1A
    {{0, 2}, {1, 1}},  // 1B
    {{0, 1}, {1, 2}},  // 2A
    {{0, 0}, {1, 3}},  // 2B
};

// In order of growing de-emphasis, which is not the order of the register values. The position is
// the number the operator types: 2 writes 0x11 for -1.5 dB. A new entry therefore renumbers those
// after it and shifts the steps of scan_everything.
constexpr struct {
    u8 value;
    const char* db;
} de_emphases[] = {{0x50, "0"},    {0x51, "-0.9"}, {0x11, "-1.5"}, {0x52, "-2.0"}, {0x53, "-2.8"},
                   {0x54, "-3.3"}, {0x12, "-3.5"}, {0x55, "-3.9"}, {0x56, "-4.5"}, {0x13, "-5.0"},
                   {0x57, "-5.6"}, {0x14, "-6.0"}, {0x15, "-7.5"}, {0x16, "-9.0"}, {0x17, "-12.0"}};

// Another ending lets the caller go on with the same line, as settle_port does.
void print_side(u32 side, const char* end = "\n") {
    kprintf("Port %d%s%s", port_of_side(side), side_letter(side), end);
}

bool ask_direction(u32* direction) {
    return ask("Tx or Rx (Enter 0 for Tx, 1 for Rx)? > ", RX, direction, "Invalid selection!");
}

// Calls `action(retimer, channel)` with that channel selected.
template <class Action>
void with_channel(RetimerChannel at, Action action) {
    // Lives until the action has returned, so the polling it holds off cannot come between the
    // selection and the accesses that depend on it.
    const PollingPause pause;
    retimer_table().selectChannel(at.retimer, at.channel);
    action(at.retimer, at.channel);
}
template <class Action>
void with_channels(const PortSides& sides, u32 direction, Action action) {
    // The pause is taken afresh for every side, so polling can run in between them.
    for (u32 side = sides.first; side < sides.end; ++side) with_channel(wiring[side][direction], action);
}

void show_retimer_eyes(u32 side, bool among_others) {
    // One pause spans the readings of both directions.
    const PollingPause pause;
    retimer_eyes_show(side, among_others, wiring[side][TX], wiring[side][RX]);
}

void retimer_eye_monitor() {
    PortSides sides;
    if (!prompt_port(PORTS, true, &sides)) return;
    // The flag tells the display that this side is one of several.
    for (u32 side = sides.first; side < sides.end; ++side) show_retimer_eyes(side, sides.all);
}

void print_channel_status(const char* direction, RetimerChannel at) {
    // The names stand in the order in which the status flags are filled in, and the size of the
    // flag array follows from them.
    static constexpr const char* names[] = {"PPM Count Met", "Auto Adapt Complete", "Fail Lock Check",
                                            "Lock",          "Single Bit Limit",    "Comp LPF High",
                                            "Comp LPF Low"};
    u8 flags[std::size(names)];
    retimer_table().getChannelStatus(at.retimer, at.channel, flags);
    for (u32 i = 0; i < std::size(names); ++i) kprintf("\t%s %s %d\n", direction, names[i], flags[i]);
}

void retimer_status() {  // of the first port
    const PollingPause pause;
    DS100DF410Dev& retimers = retimer_table();
    // Refreshes the state once, before the losses and flags of either side are read from it.
    retimers.updateStatus();
    // Sides 0 and 1 are 1A and 1B.
    for (const u32 side : {0, 1}) {
        // Takes the row apart in the order of TX and RX.
        const auto [tx, rx] = wiring[side];
        retimer_losses_print(side, retimers.takeLockLost(tx.retimer, tx.channel),
                             retimers.takeSignalLost(tx.retimer, tx.channel),
                             retimers.takeLockLost(rx.retimer, rx.channel),
                             retimers.takeSignalLost(rx.retimer, rx.channel));
        print_channel_status("TX", tx);
        print_channel_status("RX", rx);
    }
}

// Reading and writing ask the same questions save for the value, and both work on one side at a
// time.
template <bool WRITE>
void retimer_register() {
    u32 direction;
    PortSides sides;
    if (!ask_direction(&direction) || !prompt_port(PORTS, false, &sides)) return;
    // The register is asked for before the value. A read asks for no value and puts 0 in its
    // place, which passes the check below.
    const u32 reg = prompt_retimer_register(), value = WRITE ? prompt_retimer_value() : 0;
    if (value == NO_NUMBER) return;
    // Register accesses name only the retimer and reach whichever channel is selected, so they
    // must run inside with_channels.
    with_channels(sides, direction, [&](u32 retimer, u32) {
        return WRITE ? retimer_table().write(retimer, reg, value) : retimer_register_show(retimer, reg);
    });
}

// The shared second half of the output settings: the caller has the value, and this asks where to
// put it and calls the setter for each chosen side.
void set_output(void (DS100DF410Dev::*set)(u32, u32, u32), u32 value) {
    u32 direction;
    PortSides sides;
    if (!ask_direction(&direction) || !prompt_port(PORTS, true, &sides)) return;
    with_channels(sides, direction,
                  [&](u32 retimer, u32 channel) { (retimer_table().*set)(retimer, channel, value); });
}

void retimer_voltage() {
    const u32 millivolts = prompt_setting("Voltage Setting (600-1300 mv)? > ", 5);
    // The number goes on in millivolts, just as typed.
    if (millivolts != NO_NUMBER) set_output(&DS100DF410Dev::setVod, millivolts);
}

void retimer_de_emphasis() {
    puts("De-emphasis Setting? > ");
    for (u32 i = 0; i < std::size(de_emphases); ++i) kprintf("%-2u = %sdB\n", i, de_emphases[i].db);
    u32 setting;
    // The table is printed first, since the positions it shows are the valid answers; the bound
    // follows its length.
    if (ask(" > ", std::size(de_emphases) - 1, &setting, INVALID_ENTRY, 5))
        set_output(&DS100DF410Dev::writeReg2d, de_emphases[setting].value);
}

void retimer_ctle() {
    PortSides sides;
    if (!prompt_port(PORTS, true, &sides)) return;
    const bool enable = menu_prompt_yes_no("Do you want to enable CTLE");
    // Only the receive direction is touched, so no direction is asked for.
    with_channels(sides, RX,
                  [&](u32 retimer, u32 channel) { retimer_table().setCtle(retimer, channel, enable); });
}

void retimer_prbs() {
    const bool enable = menu_prompt_yes_no("Do you want to enable PRBS Generator");
    // The pattern matters only when the generator is turned on; turning it off asks nothing and
    // passes false.
    const bool prbs31 =
        enable && prompt_decimal("Which PRBS Pattern? (Enter 0 for PRBS-9, 1 for PRBS-31) > ", 4);
    PortSides sides;
    if (!prompt_port(PORTS, true, &sides)) return;
    // Always the transmit direction, again without a question.
    with_channels(sides, TX, [&](u32 retimer, u32 channel) {
        retimer_table().setPrbsGenerator(retimer, channel, enable, prbs31);
    });
}

// ---- The transceivers of the data ports

constexpr u32 DWELL_MS = 40, MAX_GAIN = 4, MAX_EQ = 15;
// Also used as a template argument, so it must stay a plain structure with public members.
struct EyeSteps {
    u32 horizontal, vertical;
};
// Larger steps measure fewer points: QUICK doubles one step and takes four times the other, which
// leaves about an eighth of the points of FINE.
constexpr EyeSteps FINE = {1, 4}, QUICK = {2, 16}, QUICK_INTERLINK = {1, 16};

TavXcvrReconfig& transceivers() { return TavXcvrReconfig_instance(); }

bool card_has(u32 side) { return side < cardinfo_num_data_ports(); }

// Asks for a side of this card, or for all that it has, and calls `action(side, all)`.
template <class Action>
void with_sides(bool offer_all, Action action) {
    PortSides sides;
    if (!prompt_port(PORTS, offer_all, &sides)) return;
    // A single side that the card lacks is refused, and the loop below then does nothing, as
    // card_has fails at once.
    if (!sides.all && !card_has(sides.first)) puts(INVALID_ENTRY);
    // With all sides chosen, those the card lacks are left out without a message: with two data
    // ports only 1A and 1B are visited.
    for (u32 side = sides.first; side < sides.end && card_has(side); ++side) action(side, sides.all);
}

void check_eye(u32 side, EyeSteps steps) {
    transceivers().CheckEye(side, DWELL_MS, steps.horizontal, steps.vertical);
}

void adjust_equalizer() {
    u32 gain, eq;
    // A refused gain ends the questions, and no side is asked for.
    if (!ask("Gain (0-4)? > ", MAX_GAIN, &gain) || !ask("Equalization (0-15)? > ", MAX_EQ, &eq)) return;
    with_sides(true, [&](u32 side, bool all) {
        if (all) print_side(side);
        // The equalization comes before the gain here, the reverse of the order asked. Both are
        // plain numbers, so the compiler would not notice a swap.
        transceivers().setXgeRxEq(side, eq, gain);
    });
}

template <EyeSteps STEPS>
void port_eye_monitor() {
    with_sides(true, [](u32 side, bool all) {
        if (all) print_side(side);
        check_eye(side, STEPS);
    });
}

template <class Action>
void scan_equalizer(Action try_setting) {
    // Goes from the strongest setting down, 5 gains times 11 equalizations, 55 calls in all. The
    // counters are signed because an unsigned one would never fall below 0 and the loops would not
    // end. The equalization starts at 10, not at MAX_EQ.
    for (s32 gain = MAX_GAIN; gain >= 0; --gain)
        for (s32 eq = 10; eq >= 0; --eq) try_setting(gain, eq);
}

void settle_port(u32 side, u32 gain, u32 eq) {  // and begins the line that says so
    transceivers().setXgeRxEq(side, eq, gain);
    // Gives the receiver time to settle on the new setting before the caller measures the eye.
    sleep_s(1);
    print_side(side, " ");
    kprintf("Gain = %d Eq = %d", gain, eq);
}

template <EyeSteps STEPS>
void port_scan() {
    // All sides at once is not offered: one side already takes 55 seconds of settling, with the
    // measurements on top.
    with_sides(false, [](u32 side, bool) {
        scan_equalizer([&](u32 gain, u32 eq) {
            settle_port(side, gain, eq);
            putchar('\n');
            check_eye(side, STEPS);
        });
    });
}

void scan_with_output(u32 side, RetimerChannel at, u32 millivolts, u32 setting) {
    // A coarser grid than scan_equalizer: gains 4, 2, 0 and equalizations 15, 12, 9, 6, 3, 0, so
    // 18 measurements for each output setting.
    for (s32 gain = MAX_GAIN; gain >= 0; gain -= 2)
        for (s32 eq = MAX_EQ; eq >= 0; eq -= 3) {
            // The polling pause ends with this block, ahead of the second of settling, so polling
            // is not held off during the wait or the eye check.
            with_channel(at, [&](u32 retimer, u32 channel) {
                retimer_table().setVod(retimer, channel, millivolts);
                retimer_table().writeReg2d(retimer, channel, de_emphases[setting].value);
            });
            settle_port(side, gain, eq);
            kprintf(" Vod = %dmV Deemph = %s\n", millivolts, de_emphases[setting].db);
            check_eye(side, FINE);
        }
}

void scan_everything() {
    static constexpr struct {
        u32 side;
        // Side 8 lies beyond the wiring table, so its retimer channel is written out; side 0 takes
        // its own from the table.
        RetimerChannel at;
    } passes[] = {{8, {4, 3}}, {0, wiring[0][RX]}};
    for (const auto& [side, at] : passes) {
        // Side 8 is scanned only on a card with at least nine data ports.
        if (!card_has(side)) continue;
        // Voltages 600, 800, 1000 and 1200 mV, since the next step passes 1300, with every third
        // de-emphasis, positions 0, 3, 6, 9 and 12. That is 20 output settings of 18 measurements,
        // 360 a side, or six minutes of settling alone.
        for (u32 millivolts = 600; millivolts <= 1300; millivolts += 200)
            for (u32 setting = 0; setting < std::size(de_emphases); setting += 3)
                scan_with_output(side, at, millivolts, setting);
    }
}

void debug_capture() {
    // Runs first, so its results head the capture.
    fpga_test_xge();
    for (u32 side = 0; side < 2 * PORTS; ++side) {
        print_side(side);
        show_retimer_eyes(side, true);
        // The retimer eyes are shown for all four sides, but the transceiver's eye only for sides
        // that the card has.
        if (card_has(side)) check_eye(side, FINE);
    }
}

void line_loopback() {
    const bool enable = menu_prompt_yes_no("Do you want to enable line loopback");
    // Turns a side back into port and half, both from 0: side 3 becomes 1 and 1, which is 2B.
    with_sides(true, [&](u32 side, bool) { fpga_test_line_loopback(side / 2, side % 2, enable); });
}

void check_errors() {
    PortSides sides;
    if (!prompt_port(PORTS, true, &sides)) return;
    for (u32 side = sides.first; side < sides.end; ++side) fpga_test_xge_port_status(side / 2, side % 2);
}

// ---- The transceivers of interlinks and inputs

constexpr u32 MOST_INTERLINKS = 26, MOST_INPUTS = 36;
// Each channel counts as two interlinks.
u32 interlinks() { return 2 * hw_num_interlink_channels(); }

// Counted from 0, with the end left out; equal bounds mean none.
struct Units {
    u32 first, end;
};
// One or all of those that the card has; none after a refusal.
Units ask_units(const char* name, u32 most, u32 present) {
    kprintf("Which %s (1-%d or all)? > ", name, most);
    // The question names the most that a card can have, but the answer is held to what is present.
    // With 16 present, 3 gives {2, 3}, all gives {0, 16}, and 17 is refused.
    const u32 unit = prompt_decimal_or_all(nullptr, 4), count = min(most, present);
    if (unit == ALL) return {0, count};
    if (unit >= 1 && unit <= count) return {unit - 1, unit};
    puts(INVALID_ENTRY);
    // Both bounds are 0, so the callers' loops run no round and they need no check of their own.
    return {};
}

template <EyeSteps STEPS>
void interlink_eye_monitor() {
    const auto [first, end] = ask_units("Interlink", MOST_INTERLINKS, interlinks());
    // Done once ahead of the measurements, and not at all after a refusal.
    if (first < end) hw_check_interlinks();
    for (u32 link = first; link < end; ++link) {
        kprintf("ICON %d\n", link + 1);
        transceivers().iconCheckEye(link, DWELL_MS, STEPS.horizontal, STEPS.vertical);
    }
}

template <EyeSteps STEPS>
s32 interlink_scan() {
    kprintf("Which Icon (1-%d)? > ", MOST_INTERLINKS);
    // Typing 0 wraps round to the largest u32, which the check below refuses.
    const u32 link = prompt_decimal(nullptr, 4) - 1;
    if (link >= min(MOST_INTERLINKS / 2, interlinks())) return menu_refuse(INVALID_ENTRY);
    hw_check_interlinks();
    scan_equalizer([&](u32 gain, u32 eq) {
        // As with the ports, the equalization goes before the gain, and a second of settling
        // follows before the eye is measured.
        transceivers().setIconRxEq(link, eq, gain);
        sleep_s(1);
        kprintf("Icon %d Gain = %d Eq = %d\n", link + 1, gain, eq);
        transceivers().iconCheckEye(link, DWELL_MS, STEPS.horizontal, STEPS.vertical);
    });
    return 0;
}

void sdi_eye_monitor() {
    const auto [first, end] = ask_units("SDI", MOST_INPUTS, cardinfo_num_video_inputs());
    for (u32 input = first; input < end; ++input) {
        kprintf("SDI-RX %d\n", input + 1);
        transceivers().sdiCheckEye(input, DWELL_MS, FINE.horizontal, FINE.vertical);
    }
}

// ---- The rest of the board

void genlock_debug() {  // a minute of frames
    // One round per frame at 60 Hz: 3600 waits of 16667 microseconds make 60 seconds, and the time
    // spent in the monitor comes on top.
    for (u32 frame = 0; frame < 3600; ++frame) {
        genlock_monitor();
        sleep_us(16667);
    }
}

void test_sfp_leds() {
    constexpr u32 EVERY_LED = ~0u;
    // Four LEDs to a bank; each has one bit in the mask below, so there may be at most 32.
    const u32 leds = 4 * cardinfo_num_banks();
    const auto light = [&](u32 which, u32 ms) {
        // Sets every LED on each call, so those whose bit is clear go dark and no step has to put
        // out the one before.
        for (u32 led = 0; led < leds; ++led) hw_set_sfp_led(led, which >> led & 1);
        if (ms) sleep_ms(ms);
    };
    puts("Up...");
    // The test comes before the decrement, so the body sees leds - 1 down to 0 and the unsigned
    // counter is never used after it wraps.
    for (u32 led = leds; led-- > 0;) light(1u << led, 500);
    puts("Down...");
    for (u32 led = 0; led < leds; ++led) light(1u << led, 500);
    // Flashes twice. The first flash is followed by a second of darkness; the 0 after the last one
    // skips the wait but still leaves the LEDs dark.
    for (const u32 dark_ms : {1000, 0}) {
        puts("Flash...");
        light(EVERY_LED, 1000);
        light(0, dark_ms);
    }
    puts("Done");
}

s32 read_i2c_register() {  // only asks
    constexpr const char* REFUSAL = "Invalid selection";
    const u32 device = prompt_decimal("Select device: 0 = MCDP2850, 1 = DS100DF410, 2 = SFP > ", 8);
    if (device > 2) return menu_refuse(REFUSAL);
    if (device != 0) return 0;
    const u32 converter = prompt_decimal("Which MCDP2850 (1 - 4): ", 8);
    if (converter < 1 || converter > 4) return menu_refuse(REFUSAL);
    kprintf("I2C Addr: ");
    return 0;
}

void reboot() {
    if (menu_prompt_yes_no("Do you really want to reboot")) board_reset2();
}

// ---- The tree

constexpr MenuItem i2c_items[] = {
    {"Read I2C Register", MenuItem::ACTION, run<read_i2c_register>},
    {"Write I2C Register", MenuItem::ACTION, [](const MenuItem*) { return 0; }},
};

constexpr u32 DISPLAYPORT_POSITION = 6;  // its menu is listed between these
// The order here is the order in the menu. Entries 0 to 5 keep their positions, and those from the
// interrupt test on move down by one to make room for the DisplayPort menu.
constexpr MenuItem items[] = {
    {"Perform PCIE test", MenuItem::ACTION, run<[] { fpga_test_pcie(); }>},
    {"Perform XGE test", MenuItem::ACTION, run<fpga_test_xge>},
    {"Perform Inter-FPGA test", MenuItem::ACTION, run<[] { fpga_test_interlinks(); }>},
    {"Perform SDRAM test", MenuItem::ACTION, run<[] { fpga_test_memory(); }>},
    {"Perform SDI Rx Test", MenuItem::ACTION, run<test_sdi_inputs>},
    {"Perform SDI Tx Test", MenuItem::ACTION, run<test_sdi_outputs>},
    {"Perform FPGA Interrupt Test", MenuItem::ACTION, run<fpga_test_interrupts>},
    {"XGE Retimer Eye Monitor", MenuItem::ACTION, run<retimer_eye_monitor>},
    {"XGE Retimer Status", MenuItem::ACTION, run<retimer_status>},
    {"XGE Retimer Register Write", MenuItem::ACTION, run<retimer_register<true>>},
    {"XGE Retimer Register Read", MenuItem::ACTION, run<retimer_register<false>>},
    {"XGE Retimer Output Voltage", MenuItem::ACTION, run<retimer_voltage>},
    {"XGE Retimer De-emphasis", MenuItem::ACTION, run<retimer_de_emphasis>},
    {"XGE Retimer CTLE enable/disable", MenuItem::ACTION, run<retimer_ctle>},
    {"XGE Retimer PRBS enable/disable", MenuItem::ACTION, run<retimer_prbs>},
    {"XGE Transceiver Adjust Equalization/Gain", MenuItem::ACTION, run<adjust_equalizer>},
    {"XGE Transceiver Eye Monitor", MenuItem::ACTION, run<port_eye_monitor<FINE>>},
    {"XGE Transceiver Eye Monitor (Quick)", MenuItem::ACTION, run<port_eye_monitor<QUICK>>},
    {"XGE Transceiver Scan EQ/Gain", MenuItem::ACTION, run<port_scan<FINE>>},
    {"XGE Transceiver Scan EQ/Gain (Quick)", MenuItem::ACTION, run<port_scan<QUICK>>},
    {"XGE Transceiver Scan Infinite", MenuItem::ACTION, run<scan_everything>},
    {"XGE Debug Capture", MenuItem::ACTION, run<debug_capture>},
    {"XGE Line Loopback (RX to TX)", MenuItem::ACTION, run<line_loopback>},
    {"XGE Check Errors", MenuItem::ACTION, run<check_errors>},
    {"Inter-FPGA Eye Monitor", MenuItem::ACTION, run<interlink_eye_monitor<FINE>>},
    {"Inter-FPGA Transceiver Scan EQ/Gain", MenuItem::ACTION, run<interlink_scan<FINE>>},
    {"Inter-FPGA Eye Monitor (Quick)", MenuItem::ACTION, run<interlink_eye_monitor<QUICK_INTERLINK>>},
    {"Inter-FPGA Transceiver Scan EQ/Gain (Quick)", MenuItem::ACTION, run<interlink_scan<QUICK_INTERLINK>>},
    {"Genlock Debug", MenuItem::ACTION, run<genlock_debug>},
    {"Test SFP LED", MenuItem::ACTION, run<test_sfp_leds>},
    {"SDI Transceiver Eye Monitor", MenuItem::ACTION, run<sdi_eye_monitor>},
    {.label = "I2C Debug", .children = {&i2c_items[0], &i2c_items[1]}},
    {"Check Device Temperatures", MenuItem::ACTION, run<temperatures_measure>},
    {"Reboot the Card", MenuItem::ACTION, run<reboot>},
};

}  // namespace

// Holds pointers to the items, which therefore have to be static objects. Since this is evaluated
// at compile time, more items than the children can take stops the build instead of overrunning at
// run time.
constexpr MenuItem hardware_test_menu = [] {
    MenuItem menu = {"Hardware Test Menu"};
    u32 position = 0;
    for (const MenuItem& item : items) {
        // Tested before an item is placed: when the position reaches 6 the submenu takes it, and
        // the item at hand goes to 7. The table must hold more than six items, or the submenu
        // would never be added.
        if (position == DISPLAYPORT_POSITION) menu.children[position++] = &displayport_menu;
        menu.children[position++] = &item;
    }
    return menu;
}();

}  // namespace mv

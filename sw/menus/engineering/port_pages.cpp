// The data ports: their streams, their modules and the retimers between the two.
#include "lib/input/input_ip.h"
#include "lib/output/ip/tav_udpip_encap.h"
#include "lib/util/text.h"
#include "mpeg2/mpeg2_ts_mgr.h"
#include "net/netutil.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/links/retimers.h"
#include "sw/links/tav_sfp_hardware.h"
#include "sw/menus/engineering/actions.h"
#include "sw/menus/engineering/prompts.h"
#include "sw/sdi/data_ports.h"
#include "sw/sdi/visin_counts.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- Streams that come in

void ip_config_dump() {
    const u32 group = hw_xge_streams_per_group();
    puts("\n  IP Inputs");
    puts("  SRC ACT SEL ADDRESS0        PORT IDX ADDRESS1        PORT IDX ");
    puts("  --- --- --- --------------- ---- --- --------------- ---- --- ");
    for (u32 i = 0; i < visinit_num_inputs(); ++i) {
        kprintf("  %-3d %c   %-3d %-15s %-4d %-3d", i, input_ip_stream_get_enable(i) ? 'Y' : 'N',
                input_ip_stream_get_port_select(i), inet_ntoa(input_ip_stream_get_addr(i, 0)),
                input_ip_stream_get_udp_port(i, 0), i % group);
        kprintf("   %-15s %-4d  %-3d\n", inet_ntoa(input_ip_stream_get_addr(i, 1)),
                input_ip_stream_get_udp_port(i, 1), i % group);
    }
}

enum ip_command_error : u32 { BAD_ADDRESS = 1, BAD_PORT, BAD_STREAM, BAD_ANSWER };

static u64 refuse(ip_command_error error) {
    static constexpr const char* texts[] = {"Invalid IP address", "Invalid port number", "Invalid stream ID",
                                            "Invalid entry!"};
    puts(texts[error - BAD_ADDRESS]);
    return error;
}

u64 menu_ip_command_word(bool with_port, const char* address_text, u32 port, u32 stream, bool subscribe) {
    constexpr u32 LAST_PORT = 9999, STREAMS = 8, SUBSCRIBE = 1 << 24, UNSUBSCRIBE = 2 << 24;
    u32 address;
    if (!inet_aton(address_text, &address)) return refuse(BAD_ADDRESS);
    kprintf("IP address (hex) = 0x%08X\n", address);
    if (with_port && port > LAST_PORT) return refuse(BAD_PORT);
    if (with_port) kprintf("Port number (hex) = 0x%04X\n", port);
    if (stream >= STREAMS) return refuse(BAD_STREAM);
    return u64((subscribe ? SUBSCRIBE : UNSUBSCRIBE) | stream << 16 | (with_port ? port : 0)) << 32 | address;
}

void ip_command_write(bool with_port, u64 word) {
    if (word > BAD_ANSWER) fpga_write({0, PORT_REGS + !with_port}, word);
}

u64 ip_subscribe_prompt(bool with_port) {
    char address[17], answer[2];
    kprintf("Enter IP address > ");
    menu_read_line(address, sizeof address);
    const u32 port = with_port ? menu_prompt_uint("Enter port number > ") : 0;
    const u32 stream = menu_prompt_uint("Enter stream ID > ");
    kprintf("Subscribe (y/n) > ");
    menu_read_line(answer, sizeof answer);
    const bool subscribe = ascii_upper(answer[0]) == 'Y';
    if (!subscribe && ascii_upper(answer[0]) != 'N') return refuse(BAD_ANSWER);
    const u64 word = menu_ip_command_word(with_port, address, port, stream, subscribe);
    if (word > BAD_ANSWER)
        kprintf("%s address %s \n", subscribe ? "Subscribed to" : "Unsubscribed from", address);
    return word;
}

s32 ip_subscribe_write(bool with_port) {
    ip_command_write(with_port, ip_subscribe_prompt(with_port));
    return 1;
}

// ---- Streams that go out

void j2k_output_stream_dump() {
    for (u32 output = 0; output < cardinfo_num_video_outputs(); ++output) {
        kprintf("Output %u\n", output);
        const MPEG2Stream* const stream = MPEG2TSMgr::getInstance().getOutputStream(output);
        if (stream) stream->dump();
        J2KVideoInfo info;
        if (!stream || !MPEG2StreamMgr::getJ2KVideoInfo(stream, &info)) {
            puts("\nError reading J2K video information.");
            continue;
        }
        puts("\nJ2K Video Information:");
        kprintf("Width: %u\nLines: %u + %u\n", info.width, info.lines[0], info.lines[1]);
        kprintf("Frame Rate: %u.%02u\n", info.frameRate / 100, info.frameRate % 100);
        kprintf("Number of Tiles: %lu\n\n", info.tiles);
    }
}

void rtp_enable_prompt() {
    const bool on = menu_prompt_yes_no("Enable RTP");
    for (u32 channel = 0; channel < 2; ++channel) TAVUDPIPEncap::get(0)->setRTPEnable(channel, on);
}

// ---- Modules

void sfp_types_dump() {
    for (u32 port = 0; port < MAX_XGE_PORTS; ++port) {
        const u32 media = sfp_module_media(port);
        const bool copper = media == SFP_COPPER || media == CXP_COPPER || media == QSFP_COPPER;
        kprintf(" %d %s\n", port, media == SFP_UNKNOWN ? "" : copper ? "Copper" : "Fiber");
    }
}

static void print_diagnostics(u32 first_byte, void (*print)(u16 value)) {
    constexpr u32 CAGES = 32, DIAGNOSTICS_READ = 0xA3;
    const PollingPause pause;
    for (u32 cage = 0; cage < CAGES; ++cage) {
        const int high = sfp_i2c_read(cage, DIAGNOSTICS_READ, first_byte);
        const int low = high < 0 ? high : sfp_i2c_read(cage, DIAGNOSTICS_READ, first_byte + 1);
        if (low < 0) {
            puts("i2c read error");
            continue;
        }
        kprintf("SFP %s%02u ", side_letter(cage), port_of_side(cage));
        print(u16(high << 8 | low));
    }
}
void sfp_vcc_dump() {
    constexpr u32 SUPPLY = 98;  // in 0.1 mV
    print_diagnostics(SUPPLY, [](u16 v) { kprintf("VCC = %u.%02u\n", v / 10'000, v / 100 % 100); });
}
void sfp_temperature_dump() {
    constexpr u32 TEMPERATURE = 96;  // in 1/256 degrees, with a sign
    print_diagnostics(TEMPERATURE, [](u16 t) { kprintf("Temperature = %d C\n", s16(t) / 256); });
}

// ---- Retimers

void retimer_losses_print(u32 side, u32 tx_cdr, u32 tx_signal, u32 rx_cdr, u32 rx_signal) {
    kprintf("Port %d%s\n", port_of_side(side), side_letter(side));
    kprintf("\tTX CDR Loss %d\n\tTX Signal Loss %d\n", tx_cdr, tx_signal);
    kprintf("\tRX CDR Loss %d\n\tRX Signal Loss %d\n", rx_cdr, rx_signal);
}

void retimer_status_show() {
    for (u32 side = 0; side < cardinfo_num_data_ports(); ++side) {
        u32 tx_cdr, tx_signal, rx_cdr, rx_signal;
        hw_get_retimer_status(side, tx_cdr, tx_signal, rx_cdr, rx_signal);
        retimer_losses_print(side, tx_cdr, tx_signal, rx_cdr, rx_signal);
        hw_clear_retimer_status(side);
    }
}

void retimer_eyes_show(u32 side, bool among_others, RetimerChannel tx, RetimerChannel rx) {
    const auto show = [&](const char* direction, RetimerChannel c) {
        if (among_others)
            kprintf("%s %d%s\n", direction, port_of_side(side), side_letter(side));
        else
            kprintf("%s Eye\n", direction);
        retimer_table().eomEyeMap(c.retimer, c.channel);
    };
    show("TX", tx);
    show("RX", rx);
}

static constexpr char NO_RETIMER[] = "Retimer not available";

s32 retimer_eye_prompt() {
    constexpr u32 PORTS = 16;
    PortSides sides;
    if (!prompt_port(PORTS, true, &sides)) return -1;
    const PollingPause pause;
    for (u32 side = sides.first; side < sides.end; ++side) {
        const u32 tx = side / 4 * 2, rx = tx + 1, channel = 3 - side % 4;
        if (rx >= DS100DF410Dev::RETIMERS) return sides.all ? 0 : menu_refuse(NO_RETIMER);
        retimer_eyes_show(side, sides.all, {tx, channel}, {rx, channel});
    }
    return 0;
}

s32 retimer_register_show(u32 retimer, u32 reg) {
    const int value = retimer_table().read(retimer, reg);
    if (value < 0) return menu_refuse(NO_RETIMER);
    kprintf("Register 0x%02X = 0x%02x\n", reg, value);
    return 0;
}

static bool prompt_retimer(u32* retimer) {
    *retimer = prompt_decimal("Which Retimer Index (0-3)? > ", 2);
    return *retimer < DS100DF410Dev::RETIMERS || !menu_refuse(NO_RETIMER);
}

s32 retimer_write_prompt() {
    u32 retimer;
    if (!prompt_retimer(&retimer)) return -1;
    const u32 reg = prompt_retimer_register(), value = prompt_retimer_value();
    if (value == NO_NUMBER) return -1;
    const PollingPause pause;
    return retimer_table().write(retimer, reg, value) < 0 ? -1 : 0;
}

s32 retimer_read_prompt() {
    u32 retimer;
    if (!prompt_retimer(&retimer)) return -1;
    const u32 reg = prompt_retimer_register();
    const PollingPause pause;
    return retimer_register_show(retimer, reg);
}

s32 retimer_dump_prompt() {
    u32 retimer;
    if (!prompt_retimer(&retimer)) return -1;
    const u32 channel = prompt_decimal("Which Channel (0-3)? > ", 2);
    if (channel >= DS100DF410Dev::CHANNELS) return menu_refuse("Invalid Entry");
    const PollingPause pause;
    retimer_table().dumpRegisters(retimer, channel);
    return 0;
}

void retimer_ctle_prompt() {
    const bool enable = menu_prompt_yes_no("Enable CTLE");
    const PollingPause pause;
    for (u32 rx = 1; rx < DS100DF410Dev::RETIMERS; rx += 2) {
        for (u32 channel = 0; channel < DS100DF410Dev::CHANNELS; ++channel)
            retimer_table().setCtle(rx, channel, enable);
        retimer_table().resetCdr(rx);
    }
}

}  // namespace mv
